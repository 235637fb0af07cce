import { useMutationObserver } from '@vueuse/core'
import { provide, shallowRef, watch, type Ref } from 'vue'
import { ROW_BUTTONS, type RowButtons } from './RowActions'

/** As in table.css. */
const MORE_WIDTH = { desktop: 32, phone: 40 }
/** A longer word, such as an address, ends in "…". */
const LONGEST_WORD = 240

export interface NeededWidths {
  /** What the widest row's buttons have needed, 0 when no row has had any. */
  actions: number
  /** The same with all that can be hidden in a menu. */
  leastActions: number
  /** What columns need that were too narrow for something that can't be broken, by their place among the page's columns. */
  columns: ReadonlyMap<number, number>
  /** What the kit's own columns take, for selecting and opening rows. */
  kitColumns: number
  /** What the scrollbar beside the rows takes. */
  scrollbar: number
}

/** Not the pager's inputs and the rows' ticks: the rows that these bring must have their widths from the start. */
const TYPED_INTO = 'td :is(textarea, input:not([type=checkbox], [type=radio]))'

interface RowSize {
  row: HTMLElement
  buttons: HTMLElement[]
  width: number
  /** What the menu adds that takes buttons in. */
  menu: number
  least: number
}

const NOTHING: NeededWidths = { actions: 0, leastActions: 0, columns: new Map(), kitColumns: 0, scrollbar: 0 }

/** By page and columns, so that a table that is shown again has its widths from the start. */
const remembered = new Map<string, NeededWidths>()

interface Space {
  /** Tells its columns from others. */
  key: () => string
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
  { key, isMobile, tableWidth, isFolded, actionRoom }: Space,
): Readonly<Ref<NeededWidths>> {
  const needed = shallowRef(remembered.get(key()) ?? NOTHING)
  watch(key, (other) => (needed.value = remembered.get(other) ?? { ...needed.value, columns: new Map() }))
  watch(needed, (widths) => remembered.set(key(), widths), { flush: 'sync' })
  const rows: RowButtons = new Map()
  provide(ROW_BUTTONS, rows)
  /** Hidden buttons have no width of their own. */
  const buttonWidths = new WeakMap<HTMLElement, number>()
  let isAwaited = false

  function schedule(): void {
    if (isAwaited) return
    isAwaited = true
    const { activeElement } = document
    const isTyping = activeElement?.matches(TYPED_INTO) && element.value?.contains(activeElement)
    // What somebody types must show first.
    if (isTyping) requestIdleCallback(measure)
    else requestAnimationFrame(measure)
  }
  useMutationObserver(element as Ref<HTMLElement>, schedule, {
    childList: true,
    characterData: true,
    subtree: true,
  })
  watch([element, tableWidth, key], schedule)

  function measure(): void {
    isAwaited = false
    const root = element.value
    if (!root?.offsetWidth) return
    if (isFolded()) {
      for (const row of rows.keys()) showButtons(row, [])
      return
    }
    const sizes = [...rows.keys()].filter((row) => row.offsetWidth).map(sizeOf)
    const padding = sizes[0] ? paddingOf(sizes[0].row.parentElement!) + 1 : 0
    const columnFor = (widths: number[]) => Math.max(0, ...widths.map((width) => Math.round(width + padding)))
    noteColumns(root, [...headingNeeds(root), ...cellNeeds(root)], columnFor(sizes.map(({ least }) => least)))
    const room = actionRoom()
    const kept = needed.value.actions <= room ? needed.value.actions : 0
    const shares = sizes.map((size) => share(size, room - padding))
    for (const [at, { hidden }] of shares.entries()) showButtons(sizes[at]!.row, hidden)
    const actions = Math.max(kept, columnFor(shares.map(({ width }) => width)))
    if (actions !== needed.value.actions) needed.value = { ...needed.value, actions }
  }

  function sizeOf(row: HTMLElement): RowSize {
    const buttons = [...row.querySelectorAll<HTMLElement>(':scope > :is(button, a):not([aria-haspopup])')]
    for (const button of buttons)
      if (!button.hidden) buttonWidths.set(button, button.getBoundingClientRect().width)
    const more = isMobile.value ? MORE_WIDTH.phone : MORE_WIDTH.desktop
    const gone = widthOf(buttons.filter((button) => button.hidden))
    const shownMenu = row.querySelector(':scope > .more-actions') ? more : 0
    const width = row.getBoundingClientRect().width + gone - shownMenu
    // A row with a menu of its own puts them there.
    const menu = row.querySelector(':scope > .row-menu') ? 0 : more
    return { row, buttons, width, menu, least: Math.min(width, width - widthOf(buttons) + menu) }
  }

  const widthOf = (buttons: HTMLElement[]) =>
    buttons.reduce((sum, button) => sum + (buttonWidths.get(button) ?? 0), 0)

  /** The last buttons give way to a menu until the others fit. */
  function share({ buttons, width, menu, least }: RowSize, room: number) {
    const hidden: HTMLElement[] = []
    if (width <= Math.max(room, least)) return { width, hidden }
    const left = [...buttons]
    for (width += menu; width > room && left.length; width -= widthOf([hidden[0]!]))
      hidden.unshift(left.pop()!)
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
  function noteColumns(root: HTMLElement, found: Need[], leastActions: number): void {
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
    const least = Math.max(before.leastActions, leastActions)
    const isWider = [...columns].some(([column, width]) => width !== before.columns.get(column))
    const isOther =
      least !== before.leastActions || scrollbar !== before.scrollbar || kitColumns !== before.kitColumns
    if (isOther || isWider) needed.value = { ...before, columns, kitColumns, scrollbar, leastActions: least }
  }

  return needed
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
