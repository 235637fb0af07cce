import type { VNode, VNodeChild } from 'vue'
import type { CustomFieldDef } from '@/api/system/customField'

/** A column of a table, and what exports and custom fields add to it. */
export interface TableColumn<Row extends object = object> {
  /** Names the column, also for the slot that draws its cells (`#cell.status`); by default its `dataIndex`. */
  key?: string
  title?: string
  dataIndex?: string | string[]
  /** Pixels that its texts need, more or less: the table shares its width by what the columns hold. */
  width?: number
  align?: 'left' | 'center' | 'right'
  /** A text that is too long ends in "…"; without this it wraps. */
  ellipsis?: boolean
  /** Stays in sight while the others scroll. */
  fixed?: 'left' | 'right' | false
  hidden?: boolean
  className?: string
  /** Its cells are the headings of their rows. */
  rowScope?: 'row'
  /** The dictionary whose labels stand for the values, as a tag in the table and as text in exports. */
  dict?: string
  /** What a click on the text opens; `detail.show` of `useDetail` makes the text a link. */
  open?(row: Row): unknown
  /** A second line in grey, such as the code below the name. */
  below?(row: Row): VNode | string | false | null | undefined
  /** Heads the second line's own column in exports. */
  belowTitle?: string
  /** What that column holds, where the second line says more than its value. */
  belowValue?(row: Row): unknown
  /** What exports have in place of a column with several values: a column for each. */
  exportAs?: TableColumn<Row>[]
  /** A click on the title orders the loaded rows by this column's values. */
  sortable?: boolean
  /** What stands under the column; the table has a total row when any column has this. */
  total?(rows: readonly Row[]): VNodeChild
  /** The definition that an administrator's own column comes from. */
  custom?: CustomFieldDef
  children?: TableColumn<Row>[]
  exportValue?(row: Row): unknown
  render?(value: never, row: Row, index: number): VNodeChild
}
