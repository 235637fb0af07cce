/** `id` gives the canonical print name where the title alone wouldn't tell it. */
export interface PrintColumn<Row extends object = object> {
  title: string
  /** The row's member to show; totals are found by it. */
  key?: string
  /** Computes the cell and wins over `key`; positions count from 0. */
  value?(row: Row, index: number): unknown
  align?: 'left' | 'center' | 'right'
  /** Millimetres. */
  width?: number
  id?: string
}

export type PrintField = readonly [label: string, value?: unknown, wide?: boolean, id?: string]
/** A label alone, or with the signer's name. */
export type PrintSign = string | readonly [label: string, value?: unknown, id?: string]

export interface PrintSection<Row extends object = object> {
  title: string
  columns: PrintColumn<Row>[]
  rows: readonly Row[]
}

/** A document as a page describes it, in the user's language. */
export interface PrintDoc<Row extends object = object> {
  title: string
  no?: unknown
  /** Stands above the title; without it the tenant's name does. */
  companyName?: string
  note?: unknown
  /** A slip, such as a payslip, has header fields only. */
  slip?: boolean
  fields: readonly PrintField[]
  columns?: PrintColumn<Row>[]
  rows?: readonly Row[]
  totals?: Record<string, unknown>
  signs?: readonly PrintSign[]
  sections?: PrintSection[]
}
