/** What the client posts to be printed. */
export interface PrintJob {
  type?: string
  title: string
  layout: PrintLayout
  docs: PrintJobDoc[]
}

export interface PrintLayout {
  /** Millimetres, the margin too. */
  width: number
  height: number
  margin: number
  /** Points. */
  fontSize: number
  theme: string
}

export interface PrintJobDoc {
  title: string
  no?: string | null
  companyName?: string | null
  note?: string | null
  slip?: boolean
  fields: { key: string; label: string; value: string | null; wide?: boolean }[]
  columns: PrintJobColumn[]
  rows: PrintJobRow[]
  totals?: Record<string, string>
  signs: { key: string; label: string; value: string | null }[]
  sections?: { title: string; columns: PrintJobColumn[]; rows: PrintJobRow[] }[]
}

export interface PrintJobColumn {
  key: string
  title: string
  right?: boolean
  /** Millimetres; absent when the content decides. */
  width?: number
}

export type PrintJobRow = Record<string, string | null>
