import { apiClient } from '../client'

/** One header field, column or signature box of a saved template, under its canonical print name. */
export interface PrintTemplateItem {
  /** The name of a field or signature box. */
  label?: string
  /** The name of a column. */
  title?: string
  alias?: string
  hidden?: boolean
  /** Millimetres; only columns have one. */
  width?: number
}

export interface PrintTemplateSettings {
  title?: string
  orientation?: 'portrait' | 'landscape'
  paper?: string
  /** Millimetres, like the height and the margin. */
  paperWidth?: number | string | null
  paperHeight?: number | string | null
  margin?: number | null
  /** Points. */
  fontSize?: number | null
  theme?: string
  showCompany?: boolean
  showNote?: boolean
  fields?: PrintTemplateItem[]
  columns?: PrintTemplateItem[]
  signs?: PrintTemplateItem[]
  /** An uploaded design takes the place of these settings, except for the page layout. */
  jrxml?: boolean
  /** Only in the record that all documents share. */
  companyName?: string
}

export type PrintTemplates = Record<string, PrintTemplateSettings | undefined>

export interface PrintLayout {
  width: number
  height: number
  margin: number
  fontSize: number
  theme: string
}

export interface PrintJobColumn {
  key: string
  title: string
  right: boolean
  width?: number
}

export interface PrintJobField {
  key: string
  label: string
  value: string | null
  wide: boolean
}

export interface PrintJobSign {
  key: string
  label: string
  value: string | null
}

export type PrintJobRow = Record<string, string | null>

export interface PrintJobSection {
  title: string
  columns: PrintJobColumn[]
  rows: PrintJobRow[]
}

export interface PrintJobDoc extends PrintJobSection {
  no: string | null
  companyName?: string
  note?: string | null
  slip: boolean
  fields: PrintJobField[]
  totals: Record<string, string>
  signs: PrintJobSign[]
  sections: PrintJobSection[]
}

export interface PrintJob {
  type?: string
  title: string
  layout: PrintLayout
  docs: PrintJobDoc[]
}

const templatePath = (key: string) => `/system/print-template/${encodeURIComponent(key)}`

const RENDERED = { responseType: 'blob', onlyReads: true } as const

export const renderPrintPdf = (job: PrintJob) =>
  apiClient.post<Blob>('/system/print/pdf', job, { ...RENDERED, timeout: 120_000 })
/** The design that the server would print the job with, for a start in the report designer. */
export const exportPrintJrxml = (job: PrintJob) =>
  apiClient.post<Blob>('/system/print/jrxml', job, { ...RENDERED, timeout: 60_000 })

export const getPrintTemplates = () => apiClient.get<PrintTemplates | null>('/system/print-template')
export const updatePrintTemplate = (key: string, settings: PrintTemplateSettings) =>
  apiClient.put(templatePath(key), settings)
export const deletePrintTemplate = (key: string) => apiClient.delete(templatePath(key))

export const downloadTemplateJrxml = (key: string) =>
  apiClient.get<Blob>(`${templatePath(key)}/jrxml`, { responseType: 'blob' })
export const uploadTemplateJrxml = (key: string, file: File) => {
  const form = new FormData()
  form.append('file', file)
  return apiClient.post(`${templatePath(key)}/jrxml`, form, { timeout: 60_000 })
}
export const deleteTemplateJrxml = (key: string) => apiClient.delete(`${templatePath(key)}/jrxml`)
