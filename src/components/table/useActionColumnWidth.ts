import { onBeforeUnmount, onMounted, onUpdated, ref, type Ref } from 'vue'

const CONTAINER = '.row-actions'
const TABLE = '.ant-table-wrapper'

/** The width that the widest visible row's buttons need in this table, 0 when no row has any. */
export function useActionColumnWidth(
  table: Readonly<Ref<{ nativeElement?: HTMLElement } | null | undefined>>,
  isMobile: Readonly<Ref<boolean>>,
): Readonly<Ref<number>> {
  const width = ref(0)
  const sizes = new ResizeObserver(schedule)
  let frame = 0

  function containers(): HTMLElement[] {
    const root = table.value?.nativeElement
    return root ? [...root.querySelectorAll<HTMLElement>(CONTAINER)].filter((found) => found.closest(TABLE) === root) : []
  }

  function schedule(): void {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      if (!isMobile.value) width.value = neededWidth(containers())
    })
  }

  function observe(): void {
    sizes.disconnect()
    for (const container of containers()) sizes.observe(container)
    schedule()
  }

  onMounted(observe)
  onUpdated(observe)
  onBeforeUnmount(() => {
    sizes.disconnect()
    cancelAnimationFrame(frame)
  })
  return width
}

function neededWidth(containers: HTMLElement[]): number {
  const shown = containers.filter((container) => container.offsetParent)
  const cell = shown[0]?.parentElement
  if (!cell) return 0
  const { paddingLeft, paddingRight } = getComputedStyle(cell)
  const padding = parseFloat(paddingLeft) + parseFloat(paddingRight)
  return Math.ceil(Math.max(...shown.map((container) => container.getBoundingClientRect().width)) + padding + 1)
}
