import type { VNodeChild } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { columnValue } from '@/composables/useTableColumns'
import { translate } from '@/utils/i18n'

/** The fields that hold a person's name, each with the field that holds the person's user id. */
export const COLLEAGUE_NAME_COLUMNS: Readonly<Record<string, string>> = {
  createByName: 'createBy',
  approveByName: 'approveBy',
  confirmByName: 'confirmBy',
  receiveByName: 'receiveBy',
  ownerName: 'ownerId',
  managerName: 'managerId',
  assigneeName: 'assigneeId',
  startUserName: 'startUserId',
  reviewerName: 'reviewerId',
  userName: 'userId',
  operatorName: 'operatorId',
  employeeName: 'employeeUserId',
}

export interface TableScroll {
  x?: number | string | true
  y?: number | string
  scrollToFirstRowOnChange?: boolean
}

/** The column of a drawn cell; the kit hands on what `arrangeColumns` has noted. */
export type ArrangedColumn = TableColumn & { holdsActions?: boolean }

export interface TableSpace {
  isMobile: boolean
  /** The width that the widest row's buttons need. */
  actionWidth: number
  tableWidth: number
  /** A phone's table card grows with its rows instead of scrolling inside the page. */
  growsWithRows: boolean
}

/** Sizes the action columns and takes what that changes off the width that the table scrolls over. */
export function arrangeColumns(
  columns: readonly TableColumn[] | undefined,
  scroll: TableScroll | undefined,
  space: TableSpace,
): { columns: readonly TableColumn[] | undefined; scroll: TableScroll | undefined } {
  if (!columns?.length) return { columns, scroll }
  let saved = 0

  const arrange = (column: TableColumn): TableColumn => {
    if (column.children?.length) return { ...column, children: column.children.map(arrange) }
    if (!isActionColumn(column))
      return withKitRender(withSorter(space.isMobile ? unpinnedIfWide(column) : column))
    const sized = space.isMobile
      ? phoneActions(column, space.tableWidth)
      : desktopActions(column, space.actionWidth)
    saved += sized.saved
    return withKitRender({ ...column, ...sized.settings, holdsActions: true } as TableColumn)
  }

  const sized = columns
    .filter(({ hidden }) => !hidden)
    .map(arrange)
    .map(apartFromText)
  const arranged = { columns: sized, scroll: arrangeScroll(scroll, saved, space.growsWithRows) }
  return space.isMobile ? arranged : shareRoom(arranged)
}

/** A text close behind a number reads like its unit. */
function apartFromText(column: ArrangedColumn, index: number, all: ArrangedColumn[]): ArrangedColumn {
  const next = all[index + 1]
  const isApart = column.align !== 'right' || !next || next.align === 'right' || next.children
  return isApart ? column : { ...column, className: join(column.className, 'number-before-text') }
}

/** Declared widths have room to spare; giving some of it up shows another column or saves the scrolling. */
const LEAST_SHARE = 0.87

/**
 * Browsers spread a wide table's spare room over all columns, so that the buttons' one would grow, too. Widths in percent
 * prevent it: they share what those in pixels leave.
 */
function shareRoom(arranged: { columns: ArrangedColumn[]; scroll: TableScroll | undefined }) {
  const { columns, scroll } = arranged
  const hasFixedLayout = scroll?.y !== undefined || columns.some(({ fixed }) => fixed)
  const others = columns.filter(({ holdsActions }) => !holdsActions)
  const isSized = columns.every(({ width, children }) => width !== undefined && !children)
  if (typeof scroll?.x !== 'number' || !hasFixedLayout || !isSized || others.length === columns.length) {
    return arranged
  }
  const share = (width: number) => `${(100 * width) / widthOf(others)}%`
  const spare = (1 - LEAST_SHARE) * widthOf(others)
  return {
    columns: columns.map((column) =>
      column.holdsActions ? column : ({ ...column, width: share(column.width!) } as object),
    ),
    scroll: { ...scroll, x: Math.round(Math.max(scroll.x, widthOf(columns)) - spare) },
  }
}

/** Between a wide pinned column and the buttons, a phone would have no room for the others. */
const unpinnedIfWide = (column: TableColumn): TableColumn =>
  column.fixed && Number(column.width) > 150 ? { ...column, fixed: undefined } : column

/** The columns' widths together. */
export function widthOf<Row extends object>(columns: readonly TableColumn<Row>[], unsized = 0): number {
  return columns
    .filter(({ hidden }) => !hidden)
    .reduce(
      (sum, { width, children }) => sum + (children ? widthOf(children, unsized) : (width ?? unsized)),
      0,
    )
}

function isActionColumn({ key, title }: TableColumn): boolean {
  return key === 'action' && (!title || title === translate('common.action.operation'))
}

function desktopActions(column: TableColumn, needed: number) {
  const declared = typeof column.width === 'number' ? column.width : 0
  const width = Math.max(declared, needed)
  const settings = {
    align: 'right',
    className: join(column.className, 'row-actions-cell'),
    ...(width && { width }),
  } as const
  return { settings, saved: declared - width }
}

function phoneActions(column: TableColumn, tableWidth: number) {
  const cap = Math.round(Math.min(114, Math.max(78, 0.28 * tableWidth)))
  const declared = typeof column.width === 'number' ? column.width : cap
  const width = Math.min(declared, cap)
  const className = join(column.className, 'row-actions-cell row-actions-cell-phone')
  return { settings: { align: 'right', className, width } as const, saved: declared - width }
}

function arrangeScroll(scroll: TableScroll | undefined, saved: number, growsWithRows: boolean) {
  if (!scroll) return scroll
  const arranged = { ...scroll }
  if (growsWithRows && scroll.y === '100%') delete arranged.y
  if (saved && typeof scroll.x === 'number') arranged.x = Math.max(1, scroll.x - saved)
  return arranged
}

let textOrder: Intl.Collator | undefined

function withSorter(column: TableColumn): TableColumn {
  if (!column.sortable) return column
  const sorter = (one: object, other: object) => {
    const [a, b] = [columnValue(one, column) ?? '', columnValue(other, column) ?? '']
    if (a === '' || b === '') return Number(b === '') - Number(a === '')
    const difference = Number(a) - Number(b)
    if (!Number.isNaN(difference)) return difference
    textOrder ??= new Intl.Collator('zh-CN', { numeric: true })
    return textOrder.compare(String(a), String(b))
  }
  return { ...column, sorter, showSorterTooltip: false } as TableColumn
}

type KitRender = (value: unknown, record: object, index: number) => VNodeChild

/** One function per `customRender`, so that a column that hasn't changed stays equal. */
const kitRenders = new WeakMap<NonNullable<TableColumn['customRender']>, KitRender>()

function withKitRender(column: TableColumn): TableColumn {
  const { customRender } = column
  if (!customRender) return column
  let render = kitRenders.get(customRender)
  if (!render) {
    render = (value, record, index) =>
      customRender({ text: value as never, value: value as never, record, index })
    kitRenders.set(customRender, render)
  }
  return { ...column, render }
}

function join(...names: (string | undefined)[]): string {
  return names.filter(Boolean).join(' ')
}
