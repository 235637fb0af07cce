import type { VNodeChild } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { columnValue } from '@/composables/useTableColumns'
import { translate } from '@/utils/i18n'
import { slotNameOf } from './cellSlot'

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

/** A column of the kit, which hands on what `arrangeColumns` has noted. */
export type ArrangedColumn = TableColumn & {
  /** Noted, since the kit gives a column without a key one of its own. */
  slotName?: string
  holdsActions?: boolean
  neededWidth?: number
  /** The title where the kit adds a sorter to it. */
  heading?: string
}

export interface TableSpace {
  isMobile: boolean
  /** The width that the widest row's buttons need. */
  actionWidth: number
  /** The same with all that can be hidden in a menu. */
  leastActionWidth?: number
  /** What columns need for what can't be broken, by their place; see `useNeededWidths`. */
  columnWidths?: ReadonlyMap<number, number>
  tableWidth: number
  /** What the kit's columns before the page's own take. */
  kitColumns?: number
  /** A phone's table card grows with its rows instead of scrolling inside the page. */
  growsWithRows: boolean
  /** Its columns are as wide as they are told to be, whatever they hold. */
  isFixed?: boolean
}

/** Sizes the columns by what they hold and takes what that changes to the width that the table scrolls over. */
export function arrangeColumns(
  columns: readonly TableColumn[] | undefined,
  scroll: TableScroll | undefined,
  space: TableSpace,
): { columns: readonly TableColumn[] | undefined; scroll: TableScroll | undefined; actionRoom: number } {
  if (!columns?.length) return { columns, scroll, actionRoom: 0 }
  let saved = 0
  let place = 0
  const scrolls = space.tableWidth > 0 && Number(scroll?.x) > space.tableWidth

  const arrange = (given: TableColumn): ArrangedColumn => {
    if (given.children?.length) {
      const children = given.children.filter(({ hidden }) => !hidden).map(arrange)
      return { ...given, children }
    }
    const column = { ...given, slotName: slotNameOf(given) }
    const needed = space.columnWidths?.get(place++) ?? 0
    if (isActionColumn(column)) return { ...column, neededWidth: needed, holdsActions: true }
    return withKitRender(withSorter(withLeastWidth(column, needed)))
  }
  const all = columns.filter(({ hidden }) => !hidden).map(arrange)
  const actionRoom = roomForActions({ columns: all, scroll }, space)

  const sizeActions = (column: ArrangedColumn): ArrangedColumn => {
    if (column.children) return { ...column, children: column.children.map(sizeActions) }
    if (!column.holdsActions) return column
    const sized = sizedActions(column, space, actionRoom)
    saved += sized.saved
    // Out of sight, nobody would know of them.
    const fixed = column.fixed ?? (scrolls ? 'right' : undefined)
    return withKitRender({ ...column, ...sized.settings, fixed } as ArrangedColumn)
  }
  const sized = all.map(sizeActions).map(apartFromText)
  const arranged = { columns: sized, scroll: arrangeScroll(scroll, saved, space.growsWithRows) }
  return { ...shareRoom(space.isMobile ? pinName(arranged, space) : arranged, space), actionRoom }
}

/** A text close behind a number reads like its unit. */
function apartFromText(column: ArrangedColumn, index: number, all: ArrangedColumn[]): ArrangedColumn {
  const next = all[index + 1]
  const isApart = column.align !== 'right' || !next || next.align === 'right' || next.children
  return isApart ? column : { ...column, className: join(column.className, 'number-before-text') }
}

/** Declared widths have room to spare; giving some of it up shows another column or saves the scrolling. */
const LEAST_SHARE = 0.87

interface Arranged {
  columns: ArrangedColumn[]
  scroll: TableScroll | undefined
}

function withLeastWidth(column: ArrangedColumn, needed: number): ArrangedColumn {
  return needed && column.width !== undefined ? { ...column, neededWidth: needed } : column
}

function leastWidth({ width = 0, neededWidth = 0, holdsActions }: ArrangedColumn): number {
  return holdsActions ? width : Math.max(LEAST_SHARE * width, neededWidth)
}

/**
 * Browsers spread a wide table's spare room over all columns, so that the buttons' one would grow, too. Widths in percent
 * prevent it: they share what those in pixels leave.
 */
function shareRoom({ columns, scroll }: Arranged, space: TableSpace): Arranged {
  const { isFixed, isMobile, tableWidth, kitColumns = 0 } = space
  const hasFixedLayout =
    isFixed || scroll?.y !== undefined || columns.some(({ fixed, ellipsis }) => fixed || ellipsis)
  if (typeof scroll?.x !== 'number' || !hasFixedLayout) return { columns, scroll }
  const isSized = columns.every(({ width, children }) => width !== undefined && !children)
  if (!isSized || isMobile) return widened({ columns, scroll })
  const others = columns.filter(({ holdsActions }) => !holdsActions)
  const least = others.reduce((sum, column) => sum + leastWidth(column), 0)
  const share = (column: ArrangedColumn) => `${(100 * leastWidth(column)) / least}%`
  const spare = widthOf(others) - least
  const room = tableWidth - kitColumns - widthOf(columns.filter(({ holdsActions }) => holdsActions))
  const whole = widthOfWhole(others, room)
  // A cut figure misleads: what scrolls takes back as much of its declared width as ends the first view with a whole column.
  const added = whole && whole < least && room * LEAST_SHARE <= whole ? (least * room) / whole - least : 0
  return {
    columns: columns.map((column) =>
      column.holdsActions ? column : ({ ...column, width: share(column) } as object),
    ),
    scroll: { ...scroll, x: Math.round(Math.max(scroll.x, widthOf(columns)) - spare + added) },
  }
}

/** Columns in groups and those without a width keep theirs, unless what they hold needs more. */
function widened({ columns, scroll }: Arranged): Arranged {
  let added = 0
  const widen = (column: ArrangedColumn): ArrangedColumn => {
    if (column.children) return { ...column, children: column.children.map(widen) }
    const { width = 0, neededWidth = 0 } = column
    if (neededWidth <= width) return column
    added += neededWidth - width
    return { ...column, width: neededWidth }
  }
  const wide = columns.map(widen)
  return { columns: wide, scroll: { ...scroll, x: Number(scroll?.x) + added } }
}

/** On phones, what a row is about stays in sight beside any other column, and leaves half of the table to it. */
const NAME_WIDTH = { least: 96, most: 120 }

function pinName({ columns, scroll }: Arranged, { tableWidth, kitColumns = 0 }: TableSpace): Arranged {
  const loose = columns.map((column) =>
    column.fixed && !column.holdsActions ? { ...column, fixed: undefined } : column,
  )
  const place = loose.findIndex(({ title, holdsActions }) => !holdsActions && title !== '#')
  const name = loose[place]
  const isWide = typeof scroll?.x === 'number' && scroll.x > tableWidth
  if (!isWide || !name?.width || name.children || place > 1) return { columns: loose, scroll }
  const others = loose.filter(({ holdsActions }, at) => at < place || holdsActions)
  const room = Math.max(NAME_WIDTH.least, Math.floor(tableWidth / 2) - kitColumns - widthOf(others))
  const width = Math.min(Math.max(name.neededWidth ?? 0, Math.min(name.width, NAME_WIDTH.most)), room)
  const pinned = loose.slice(0, place + 1).map((column) => ({ ...column, fixed: 'left' as const }))
  pinned[place] = { ...pinned[place]!, width, neededWidth: undefined }
  return {
    columns: [...pinned, ...loose.slice(place + 1)],
    scroll: { ...scroll, x: Number(scroll.x) - name.width + width },
  }
}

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

/** A row's buttons leave three quarters of the table to its data; a narrow one still shows two short ones. */
const ACTIONS_SHARE = 0.25
const LEAST_ACTIONS = 116

/** On desktops, buttons move into their menu when that lets one more column show whole. */
function roomForActions(
  { columns, scroll }: Arranged,
  { tableWidth, kitColumns = 0, isMobile, leastActionWidth = 0 }: TableSpace,
): number {
  if (!tableWidth) return Infinity
  const most = Math.floor(Math.max(ACTIONS_SHARE * tableWidth, isMobile ? 0 : LEAST_ACTIONS))
  if (isMobile || typeof scroll?.x !== 'number') return most
  const others = columns.filter(({ holdsActions }) => !holdsActions)
  const heading = columns.find(({ holdsActions }) => holdsActions)?.neededWidth ?? 0
  const least = Math.max(leastActionWidth, heading)
  const room = tableWidth - kitColumns
  return Math.min(most, Math.floor(room - widthOfWhole(others, room - least)))
}

/** What the columns take that show whole before the table is scrolled; the pinned ones always do. */
function widthOfWhole(columns: ArrangedColumn[], room: number): number {
  let whole = 0
  for (const column of [...columns.filter(({ fixed }) => fixed), ...columns.filter(({ fixed }) => !fixed)]) {
    const width = column.children ? widthOf(column.children) : leastWidth(column)
    if (whole + width > room) break
    whole += width
  }
  return whole
}

/** What the page declares serves until the buttons are measured, and keeps the column from moving with every page of rows. */
function sizedActions(column: ArrangedColumn, { actionWidth, isMobile }: TableSpace, room: number) {
  const declared = typeof column.width === 'number' ? column.width : 0
  const isSpare = actionWidth && (isMobile || declared > room)
  const width = Math.max(isSpare ? actionWidth : Math.min(declared, room), actionWidth, column.neededWidth!)
  const settings = {
    align: 'right',
    className: join(column.className, 'row-actions-cell'),
    ...(width && { width }),
  } as const
  return { settings, saved: declared - width }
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
  return { ...column, sorter, showSorterTooltip: false, heading: column.title } as TableColumn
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
