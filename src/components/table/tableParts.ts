import type { ComputedRef, CSSProperties, InjectionKey, Ref, ShallowRef, VNodeChild } from 'vue'
import type { InputScope } from '@/composables/inputScope'
import type { TableColumn } from '@/composables/useTable'
import type { Ticks } from './useTicks'
import type { RowKey, ShownRow } from './useShownRows'

/** One column of cells, with what they have in common. */
export interface ShownColumn {
  column: TableColumn
  key: string
  slotName: string
  holdsActions: boolean
  tag: 'td' | 'th'
  /** Of its cells in the body. */
  attributes: Record<string, unknown>
  /** The class and style that headings and totals share with them. */
  className: string
  style: CSSProperties
  /** What it keeps when there isn't room for all; `--width` is that of contents without a width. */
  width: CSSProperties
}

export interface TableCell {
  column: TableColumn
  record: object
  index: number
  text: unknown
}

export interface Pinned {
  class: string
  style: CSSProperties
}

/** How rows open: `nest` shows the rows below one in a tree, `row` its details. */
export type Opening = 'nest' | 'row' | undefined

/** What the parts of one table share. */
export interface TableParts {
  columns: ComputedRef<readonly ShownColumn[]>
  ticks: Ticks
  /** What the cells of the boxes and toggles need to stay in sight with the columns behind them. */
  boxPins: ComputedRef<{ toggle?: Pinned; ticks?: Pinned }>
  opening: ComputedRef<Opening>
  openKeys: ComputedRef<ReadonlySet<RowKey>>
  canOpen: (record: object) => boolean
  toggle: (row: ShownRow) => void
  /** What stands below an open row. */
  details: (row: ShownRow) => VNodeChild
  /** Draws a cell's content. */
  content: (cell: TableCell, column: ShownColumn) => VNodeChild
  /** What the fields of the drawn rows hold up. */
  rowInputs: Map<RowKey, InputScope>
  rowClass: (row: ShownRow) => string
  rowAttributes: (record: object, index: number) => Record<string, unknown>
  /** Of a row with more, the others stand in its menu. */
  buttonsInRow: Readonly<Ref<number>>
  /** By column, the longest figure that a table of many rows has drawn: it keeps its width when the row goes. */
  longest: Map<string, Ref<string>>
  /** By column, the widths that such a table keeps while one scrolls. */
  held: Readonly<ShallowRef<ReadonlyMap<string, number> | undefined>>
}

export const TABLE_PARTS: InjectionKey<TableParts> = Symbol('table parts')

export const TICKS_WIDTH = 32
export const TOGGLE_WIDTH = 40
