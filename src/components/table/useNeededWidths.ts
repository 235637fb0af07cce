import { useMutationObserver } from '@vueuse/core'
import { onScopeDispose, provide, shallowRef, watch, type Ref } from 'vue'
import { ROW_BUTTONS, type RowButtons } from './RowActions'

/** As in table.css. */
const MORE_WIDTH = { desktop: 32, phone: 40 }
/** A longer word, such as an address, ends in "…". */
const LONGEST_WORD = 240

export interface NeededWidths {
  /** What the widest row's buttons have needed, 0 when no row has had any. */
  actions: number
  /** What columns need that were too narrow for something that can't be broken, by their place among the page's columns. */
  columns: ReadonlyMap<number, number>
  /** What the kit's own columns take, for selecting and opening rows. */
  kitColumns: number
  /** What the scrollbar beside the rows takes. */
  scrollbar: number
}

interface Space {
  isMobile: Readonly<Ref<boolean>>
  tableWidth: Readonly<Ref<number>>
  isFolded: () => boolean
  /** What the data leaves to the buttons, by the widths noted so far. */
  actionRoom: () => number
}

/**
 * How wide the columns must be for a heading's longest word, figures, dates, numbers of documents, tags and switches. All is
 * read together after the table has changed, right before the browser paints, so that it is laid out only once more.
 */
export function useNeededWidths(
  element: Readonly<Ref<HTMLElement | null | undefined>>,
  { isMobile, tableWidth, isFolded, actionRoom }: Space,
) {
  const needed = shallowRef<NeededWidths>({ actions: 0, columns: new Map(), kitColumns: 0, scrollbar: 0 })
  const rows: RowButtons = new Map()
  provide(ROW_BUTTONS, rows)
  /** Hidden buttons have no width of their own. */
  const buttonWidths = new WeakMap<HTMLElement, number>()
  let frame = 0

  const schedule = () => (frame ||= requestAnimationFrame(measure))
  useMutationObserver(element as Ref<HTMLElement>, schedule, {
    childList: true,
    characterData: true,
    subtree: true,
  })
  watch([element, tableWidth], schedule)
  onScopeDispose(() => cancelAnimationFrame(frame))

  function measure(): void {
    frame = 0
    const root = element.value
    if (!root?.offsetWidth) return
    if (isFolded()) {
      for (const row of rows.keys()) showButtons(row, [])
      return
    }
    noteColumns(root, [...headingNeeds(root), ...cellNeeds(root)])
    const shares = shareRoom()
    for (const { row, hidden } of shares) showButtons(row, hidden)
    const kept = needed.value.actions <= actionRoom() ? needed.value.actions : 0
    const actions = Math.max(kept, ...shares.map(({ width }) => Math.round(width)))
    if (actions !== needed.value.actions) needed.value = { ...needed.value, actions }
  }

  function shareRoom() {
    const shown = [...rows.keys()].filter((row) => row.offsetWidth)
    const padding = shown[0] ? paddingOf(shown[0].parentElement!) : 0
    const room = actionRoom() - padding - 1
    return shown.map((row) => {
      const { width, hidden } = share(row, room)
      return { row, hidden, width: width + padding + 1 }
    })
  }

  /** The last buttons give way to a menu until the others fit. */
  function share(row: HTMLElement, room: number): { width: number; hidden: HTMLElement[] } {
    const more = isMobile.value ? MORE_WIDTH.phone : MORE_WIDTH.desktop
    const buttons = [...row.querySelectorAll<HTMLElement>(':scope > :is(button, a):not([aria-haspopup])')]
    for (const button of buttons)
      if (!button.hidden) buttonWidths.set(button, button.getBoundingClientRect().width)
    const widthOf = (button: HTMLElement) => buttonWidths.get(button) ?? 0
    const gone = buttons.filter((button) => button.hidden)
    let width = row.getBoundingClientRect().width + gone.reduce((sum, button) => sum + widthOf(button), 0)
    if (row.querySelector(':scope > .more-actions')) width -= more
    if (width <= Math.max(room, more) || !buttons.length) return { width, hidden: [] }
    const hidden: HTMLElement[] = []
    // A row with a menu of its own puts them there.
    const hasMenu = row.querySelector(':scope > .row-menu')
    for (width += hasMenu ? 0 : more; width > room && buttons.length;) {
      hidden.unshift(buttons.pop()!)
      width -= widthOf(hidden[0]!)
    }
    return { width, hidden }
  }

  function showButtons(row: HTMLElement, hidden: readonly HTMLElement[]): void {
    const known = rows.get(row)!
    if (hidden.length === known.value.length && hidden.every((button, at) => button === known.value[at]))
      return
    for (const button of known.value) button.hidden = false
    for (const button of hidden) button.hidden = true
    known.value = hidden
  }

  /** Columns stay as wide as they had to be, so that they don't move from page to page. */
  function noteColumns(root: HTMLElement, found: Need[]): void {
    const before = needed.value
    const columns = new Map(before.columns)
    const kitHeadings = [...root.querySelectorAll<HTMLElement>(KIT_HEADINGS)]
    for (const [place, width] of found) {
      const column = place - kitHeadings.length
      if (width > (columns.get(column) ?? 0)) columns.set(column, Math.ceil(width))
    }
    const kitColumns = kitHeadings.reduce((sum, { offsetWidth }) => sum + offsetWidth, 0)
    const rows = root.querySelector<HTMLElement>('.ant-table-body')
    const scrollbar = Math.max(before.scrollbar, rows ? rows.offsetWidth - rows.clientWidth : 0)
    const isWider = [...columns].some(([column, width]) => width !== before.columns.get(column))
    if (scrollbar !== before.scrollbar || kitColumns !== before.kitColumns || isWider)
      needed.value = { ...before, columns, kitColumns, scrollbar }
  }

  return {
    needed: needed as Readonly<Ref<NeededWidths>>,
    /** Other columns need other widths. */
    forget: () => (needed.value = { ...needed.value, columns: new Map() }),
  }
}

/** The columns for selecting and opening rows stand before the page's own. */
const KIT_HEADINGS = 'th:is(.ant-table-selection-column, .ant-table-row-expand-icon-cell)'

type Need = [column: number, width: number]

/** Headings may span columns and rows; those of one column count. */
function headingNeeds(root: HTMLElement): Need[] {
  const needs: Need[] = []
  const coveredUntil: number[] = []
  const rows = root.querySelector<HTMLTableSectionElement>('.ant-table-thead')?.rows ?? []
  for (const [at, row] of [...rows].entries()) {
    let column = 0
    for (const cell of row.cells) {
      while ((coveredUntil[column] ?? 0) > at) column++
      if (cell.colSpan === 1) needs.push(...needOf(column, cell))
      for (let end = column + cell.colSpan; column < end; column++) coveredUntil[column] = at + cell.rowSpan
    }
  }
  return needs
}

function cellNeeds(root: HTMLElement): Need[] {
  const body = root.querySelector<HTMLTableSectionElement>('.ant-table-tbody')
  const rows = [...(body?.rows ?? [])].filter((row) => row.matches('.ant-table-row'))
  const count = Math.max(0, ...rows.map(({ cells }) => cells.length))
  const needs: Need[] = []
  for (const { cells } of rows.filter((row) => row.cells.length === count)) {
    for (const cell of cells) {
      const { className, cellIndex, scrollWidth, clientWidth } = cell
      if (/cell-ellipsis|row-actions-cell/.test(className)) continue
      // A figure that reaches into the padding is cut, too, although nothing would scroll.
      const isFigure = cell.style.textAlign === 'right'
      if (isFigure || className.includes('fix-start-shadow')) needs.push(...needOf(cellIndex, cell))
      else if (scrollWidth > clientWidth) needs.push([cellIndex, scrollWidth])
    }
  }
  for (const part of body?.querySelectorAll<HTMLElement>('.ant-tag, .text-button') ?? []) {
    if (part.scrollWidth <= part.clientWidth) continue
    const cell = part.closest<HTMLTableCellElement>('td')
    const isOwn = cell?.parentElement?.parentElement === body
    if (cell && isOwn && !/cell-ellipsis|row-actions-cell/.test(cell.className))
      needs.push([cell.cellIndex, cell.clientWidth + part.scrollWidth - part.clientWidth])
  }
  return needs.map(([column, width]) => [column, Math.min(width, LONGEST_WORD)])
}

/** Shadows and lines beside a cell count as its overflow, not as its contents. */
function needOf(column: number, cell: HTMLElement): Need[] {
  const contents = document.createRange()
  contents.selectNodeContents(cell)
  const width = contents.getBoundingClientRect().width + paddingOf(cell)
  // The buttons' column will shrink to them, but not below its heading.
  const isTooWide = width > cell.clientWidth + 0.5 || cell.classList.contains('row-actions-cell')
  return isTooWide ? [[column, width]] : []
}

function paddingOf(cell: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(cell)
  return (parseFloat(paddingLeft) || 0) + (parseFloat(paddingRight) || 0)
}
