/*
 * Measures, at most once per frame, how wide a table cell must be for the widest row of buttons in
 * sight. Each container joins a shared set through vnode hooks when mounted and leaves it before
 * unmounting; both, like any resize the observer sees, ask for a new measurement, whose result
 * lands in the returned ref.
 */
import { onScopeDispose, ref, type Ref, type VNode } from 'vue'

/** The width that the widest visible row's buttons need, 0 when no row has any. */
export function useActionColumnWidth(isMobile: Readonly<Ref<boolean>>) {
  const width = ref(0)
  const containers = new Set<HTMLElement>()
  const sizes = new ResizeObserver(schedule)
  let frame = 0

  function schedule(): void {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      // On a phone the ref keeps its last value, 0 at first.
      if (!isMobile.value) width.value = neededWidth([...containers])
    })
  }

  onScopeDispose(() => {
    sizes.disconnect()
    cancelAnimationFrame(frame)
  })

  return {
    width: width as Readonly<Ref<number>>,
    /** For the elements that hold a row's buttons: they report themselves. */
    containerHooks: {
      onVnodeMounted({ el }: VNode) {
        containers.add(el as HTMLElement)
        sizes.observe(el as HTMLElement)
        schedule()
      },
      onVnodeBeforeUnmount({ el }: VNode) {
        containers.delete(el as HTMLElement)
        sizes.unobserve(el as HTMLElement)
        schedule()
      },
    },
  }
}

function neededWidth(containers: HTMLElement[]): number {
  // An element under `display: none` has no `offsetParent`, so hidden rows don't count.
  const shown = containers.filter((container) => container.offsetParent)
  const cell = shown[0]?.parentElement
  if (!cell) return 0
  const { paddingLeft, paddingRight } = getComputedStyle(cell)
  const padding = parseFloat(paddingLeft) + parseFloat(paddingRight)
  // Buttons of 80.4px with 8px of padding on either side give 80.4 + 16 + 1 = 97.4, so 98.
  return Math.ceil(
    Math.max(...shown.map((container) => container.getBoundingClientRect().width)) + padding + 1,
  )
}
