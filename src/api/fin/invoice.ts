/*
 * Registers invoices, matches them to bills, certifies them, and reports what is still uninvoiced.
 * Invoices come in singly through createInvoice or in bulk through one of two imports, as XML
 * files or as rows. Matching works with BillAllocation items, which can be sent along on creation
 * or later through matchInvoice; listInvoiceOpenBills supplies the bills to choose from.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { InvoiceKind, InvoiceSource, InvoiceStatus, InvoiceType } from '@/enums'
import type { Period } from '@/utils/fin/period'
import type { Importer, ImportResult } from '@/utils/importRows'
import type { Bill, BillAllocation } from './bill'

export interface Invoice {
  id: number
  kind: InvoiceKind
  invoiceNo: string
  invoiceType: InvoiceType
  partnerId: number
  partnerName: string
  invoiceDate: string
  /** Tax included; negative on a red invoice. */
  amount: number
  taxAmount: number
  status: InvoiceStatus
  matchedAmount?: number | null
  /** When an input invoice was certified. */
  certifyPeriod?: Period | null
  source?: InvoiceSource | null
  sellerName?: string | null
  sellerTaxNo?: string | null
  buyerName?: string | null
  buyerTaxNo?: string | null
  remark?: string | null
  createByName?: string | null
  createTime?: string | null
}

export interface InvoiceLine {
  id: number
  itemName: string
  spec?: string | null
  qty?: number | null
  unit?: string | null
  price?: number | null
  amount: number
  /** In percent. */
  taxRate?: number | null
  taxAmount: number
}

/**
 * The stored side of a BillAllocation: billAmount belongs to the bill as a whole, amount is the
 * part matched to this invoice.
 */
export interface InvoiceBillMatch {
  id: number
  billNo: string
  sourceNo?: string | null
  billAmount: number
  amount: number
}

export interface InvoiceDetail extends Invoice {
  lines: InvoiceLine[]
  items: InvoiceBillMatch[]
}

/**
 * Picks its fields from Invoice, so a type changed there changes here too. The status and the
 * matched amount are left out, as the client doesn't set them.
 */
export interface InvoicePayload extends Pick<
  Invoice,
  'kind' | 'partnerId' | 'invoiceNo' | 'invoiceType' | 'invoiceDate' | 'amount' | 'taxAmount' | 'remark'
> {
  items: BillAllocation[]
}

export interface InvoiceQuery extends PageQuery {
  kind?: InvoiceKind
  partnerId?: number | null
  status?: InvoiceStatus
  keyword?: string
  unmatched?: boolean
}

export interface InvoiceImportOptions {
  kind: InvoiceKind
  autoMatch?: boolean
}

export interface InvoiceImportResult extends ImportResult {
  total: number
  /** Their numbers had been registered before. */
  skipped: number
  matched: number
}

export interface UninvoicedRow {
  partnerId: number
  partnerName: string
  billCount: number
  amount: number
  invoiced: number
  /**
   * What is left to invoice: with an amount of 1000 and 600 invoiced, 400.
   */
  uninvoiced: number
  uninvoicedTax: number
}

export const listInvoices = (query: InvoiceQuery) =>
  apiClient.get<PageResult<Invoice>>('/fin/invoice', { params: query })

export const getInvoice = (id: number) => apiClient.get<InvoiceDetail>(`/fin/invoice/${id}`)

/** The partner's bills that are not fully invoiced. */
export const listInvoiceOpenBills = (kind: InvoiceKind, partnerId: number) =>
  apiClient.get<Bill[]>('/fin/invoice/open-bills', { params: { kind, partnerId } })

export const createInvoice = (body: InvoicePayload) => apiClient.post('/fin/invoice', body)

export const cancelInvoice = (id: number) => apiClient.post(`/fin/invoice/${id}/cancel`)

/**
 * Uploads the files in one multipart request with a timeout of two minutes. autoMatch is on unless
 * the caller passes false. An empty list still sends a request, so check for files beforehand.
 */
export function importInvoiceXml({ kind, autoMatch = true }: InvoiceImportOptions, files: File[]) {
  const body = new FormData()
  // Appending under the same name keeps every file; set would leave just the last one.
  for (const file of files) body.append('files', file)
  return apiClient.post<InvoiceImportResult>('/fin/invoice/import-xml', body, {
    params: { kind, autoMatch },
    timeout: 120_000,
  })
}

/**
 * The rest parameter takes its types from Importer, so once the options are bound, what remains
 * fits where an Importer is expected. The params come after the spread settings and therefore
 * replace any params in them, which keeps kind and autoMatch from being lost.
 */
export const importInvoices = (
  { kind, autoMatch = true }: InvoiceImportOptions,
  ...[body, settings]: Parameters<Importer>
) =>
  apiClient.post<InvoiceImportResult>('/fin/invoice/import', body, {
    ...settings,
    params: { kind, autoMatch },
  })

/**
 * Wraps the list in an object, so the body is { items } and not a bare array.
 */
export const matchInvoice = (id: number, items: BillAllocation[]) =>
  apiClient.post(`/fin/invoice/${id}/match`, { items })

export const unmatchInvoice = (id: number) => apiClient.post(`/fin/invoice/${id}/unmatch`)

/** A period of null withdraws the certification. */
export const certifyInvoices = (ids: number[], period: Period | null) =>
  apiClient.post('/fin/invoice/certify', { ids, period })

export const listUninvoiced = (query: { kind: InvoiceKind; asOf?: string }) =>
  apiClient.get<UninvoicedRow[]>('/fin/invoice/uninvoiced', { params: query })
