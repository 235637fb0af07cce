import { useEventListener } from '@vueuse/core'
import {
  cloneVNode,
  defineComponent,
  h,
  onBeforeUnmount,
  onMounted,
  onUpdated,
  ref,
  type PropType,
  type VNode,
} from 'vue'
import type { RowKey, ShownRow } from './useShownRows'

/** Pixels that are drawn beyond what shows, so that scrolling and the Tab key find rows. */
const MARGIN = 160
const ROWS_BEFORE_MEASURING = 16
const USUAL_HEIGHT = 47
/** Of so many rows, those away from the screen stand there as text, where the browser's search finds them. */
const FINDABLE = 300
const TEXT_INPUT = 'input:not([type=checkbox], [type=radio])'

/**
 * The rows of a table's body; of a long one only those near the screen, with empty space for the others. Rows may differ in
 * height, and it doesn't matter whether the table, a drawer or the page scrolls.
 */
export const RowWindow = defineComponent({
  name: 'RowWindow',
  props: {
    rows: { type: Array as PropType<readonly ShownRow[]>, required: true },
    draw: { type: Function as PropType<(row: ShownRow) => VNode>, required: true },
    /** Draws no more than the row's texts, in this height; nothing where there is no place for them. */
    drawText: {
      type: Function as PropType<(row: ShownRow, height: number) => VNode | undefined>,
      required: true,
    },
    /** Up to so many rows are all drawn. */
    limit: { type: Number, required: true },
    /** A row that is drawn wherever it is. */
    wanted: [String, Number],
    /** Rows with something typed that isn't settled yet: it would be lost with its field. */
    unsettled: { type: Array as PropType<readonly RowKey[]>, required: true },
    /** Such rows that stand on other pages. */
    aside: { type: Array as PropType<readonly ShownRow[]>, required: true },
    body: { type: Function as PropType<() => HTMLTableSectionElement | undefined>, required: true },
  },
  setup(props) {
    const start = ref(0)
    const end = ref(ROWS_BEFORE_MEASURING)
    const usualHeight = ref<number>()
    /** The row that was last worked in keeps its inputs and their popups. */
    const focused = ref<RowKey>()
    const heights = new Map<RowKey, number>()
    let drawnKeys: RowKey[] = []
    let frame = 0
    let growing: number[] = []

    const isPrinting = ref(false)
    const isLong = () => props.rows.length > props.limit && !isPrinting.value
    const heightOf = ({ key }: ShownRow) => heights.get(key) ?? usualHeight.value ?? USUAL_HEIGHT
    const drawnRows = () => [
      ...(props.body()?.querySelectorAll<HTMLElement>(':scope > [data-row-key]:not([hidden])') ?? []),
    ]

    function measure(): void {
      if (heights.size > 2 * props.rows.length) heights.clear()
      const measured = drawnRows().map((row, at) => {
        const next = row.nextElementSibling
        const details = next?.matches('.ant-table-expanded-row') ? (next as HTMLElement).offsetHeight : 0
        heights.set(drawnKeys[at]!, row.offsetHeight + details)
        return row.offsetHeight
      })
      usualHeight.value ??= measured.sort((a, b) => a - b)[measured.length >> 1]
    }

    function follow(): void {
      frame = 0
      const body = props.body()
      if (!isLong() || !body?.offsetHeight) return
      measure()
      const { top } = body.getBoundingClientRect()
      const view = body.closest('table')!.parentElement!.getBoundingClientRect()
      const from = Math.max(0, view.top) - top
      const to = Math.min(innerHeight, view.bottom) - top
      const [first, last] = rowsBetween(from - MARGIN, to + MARGIN)
      stopGrowing()
      if (!body.querySelector(TEXT_INPUT)) {
        ;[start.value, end.value] = [first, last]
        return
      }
      const isNear = start.value < last && first < end.value
      if (!isNear) {
        const [firstSeen] = rowsBetween(from, to)
        ;[start.value, end.value] = [firstSeen, firstSeen + 1]
      }
      growTo(first, last)
    }

    function rowsBetween(from: number, to: number): [first: number, end: number] {
      const { rows } = props
      let index = 0
      let offset = 0
      while (index < rows.length - 1 && offset + heightOf(rows[index]!) < from)
        offset += heightOf(rows[index++]!)
      const first = index
      do offset += heightOf(rows[index++]!)
      while (index < rows.length && offset < to)
      return [first, index]
    }

    /** Rows of inputs are slow to draw: each gets a task of its own, so that no frame waits for them. */
    function growTo(first: number, last: number): void {
      start.value = Math.max(start.value, first)
      end.value = Math.min(end.value, last)
      const missing = start.value - first + (last - end.value)
      const addRow = () => (end.value < last ? end.value++ : start.value--)
      growing = Array.from({ length: missing }, () => window.setTimeout(addRow))
    }

    function stopGrowing(): void {
      for (const timer of growing) clearTimeout(timer)
    }

    function schedule(): void {
      if (isLong()) frame ||= requestAnimationFrame(follow)
    }

    function noteFocus({ target }: Event): void {
      const at = drawnRows().findIndex((row) => row.contains(target as Node))
      if (at >= 0 && isLong()) focused.value = drawnKeys[at]!
    }

    // Empty space comes into view without scrolling, too: when a tab is shown again or something above it folds.
    const gaps = new IntersectionObserver(schedule)
    const gapHooks = {
      onVnodeMounted: ({ el }: VNode) => gaps.observe(el as Element),
      onVnodeBeforeUnmount: ({ el }: VNode) => gaps.unobserve(el as Element),
    }
    const gap = (key: string, height: number) =>
      h('tr', { key, class: 'table-spacer', 'aria-hidden': true, ...gapHooks }, [
        h('td', { style: { height: `${height}px` } }),
      ])

    useEventListener(['scroll', 'resize'], schedule, { capture: true, passive: true })
    useEventListener(props.body, 'focusin', noteFocus)
    useEventListener('beforeprint', () => (isPrinting.value = true))
    useEventListener('afterprint', () => (isPrinting.value = false))
    onMounted(schedule)
    onUpdated(schedule)
    onBeforeUnmount(() => {
      cancelAnimationFrame(frame)
      stopGrowing()
      gaps.disconnect()
    })

    function nearRange(): [first: number, end: number] {
      const { length } = props.rows
      if (!isLong()) return [0, length]
      const last = Math.min(end.value, length)
      return [Math.max(0, last - (end.value - start.value)), last]
    }

    return () => {
      const [first, last] = nearRange()
      const kept = new Set([focused.value, props.wanted, ...props.unsettled])
      const drawn: VNode[] = []
      let skipped = 0
      // A kept row would lose the focus if it were moved because the same gap stands on its other side now.
      const closeGap = (end: number) => {
        const isFirst = !drawn.length
        if (skipped) drawn.push(gap(isFirst ? 'gap' : `gap to ${end}`, skipped))
        skipped = 0
      }
      drawnKeys = []
      props.rows.forEach((row, index) => {
        if ((index >= first && index < last) || kept.has(row.key)) {
          closeGap(index)
          drawn.push(props.draw(row))
          drawnKeys.push(row.key)
          return
        }
        const text = props.rows.length <= FINDABLE && props.drawText(row, heightOf(row))
        if (text) drawn.push(cloneVNode(text, gapHooks))
        else skipped += heightOf(row)
      })
      closeGap(props.rows.length)
      return [...drawn, ...props.aside.map(props.draw)]
    }
  },
})
