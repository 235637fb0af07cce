import { useResizeObserver } from '@vueuse/core'
import { ref, watch, type Ref } from 'vue'

/** The width that an element has for its content, and what is expected until it is measured. */
export function useElementWidth(
  element: Readonly<Ref<Element | null | undefined>>,
  expected = 0,
): Readonly<Ref<number>> {
  const width = ref(expected)
  useResizeObserver(element as Ref<HTMLElement | undefined>, (entries) => {
    width.value = entries.at(-1)!.contentRect.width
  })
  // The observer answers only after the first picture, which would be one for no width at all.
  watch(element, (current) => current && (width.value = contentWidth(current)), {
    immediate: true,
    flush: 'post',
  })
  return width
}

function contentWidth(element: Element): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element)
  return Math.max(0, element.clientWidth - (parseFloat(paddingLeft) || 0) - (parseFloat(paddingRight) || 0))
}
