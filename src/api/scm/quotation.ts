/*
 * Reads, writes and moves on the quotations given to customers, each call being one request
 * through the shared client. What a user edits travels as a payload; the answers extend that
 * payload with number, status, totals and approval. The list answers rows without lines, and the
 * single read adds them. Status is not part of the payload, so submitting, converting and losing
 * have calls of their own.
 */
import { apiClient, idPath, type PageResult } from '@/api/client'
import type { QuotationStatus } from '@/enums'
import type { Approved, Created, DocumentQuery, LineMaterial, SentToApproval } from './recordTypes'

export interface QuotationLinePayload {
  materialId: number
  qty: number
  price: number
  taxRate: number
  remark: string | null
}

export interface QuotationPayload {
  customerId: number
  opportunityId: number | null
  quoteDate: string
  /** The last day on which it holds; null for no limit. */
  validTo: string | null
  remark: string | null
  wholeDiscount: number | null
  items: QuotationLinePayload[]
}

/**
 * The id exists only on lines that are read; the payload's line type has none, so an update
 * describes its lines without naming the stored ones.
 */
export interface QuotationLine extends QuotationLinePayload, LineMaterial {
  id: number
  listPrice: number | null
  amount: number
}

/**
 * Leaves out `items`, so that Quotation can add them again as the fuller QuotationLine.
 */
export interface QuotationRow extends Omit<QuotationPayload, 'items'>, Created, Approved {
  id: number
  quoteNo: string
  customerName: string
  status: QuotationStatus
  totalAmount: number
  taxAmount: number
  lostReason: string | null
  /** The sales order that was made of it. */
  orderId: number | null
  orderNo: string | null
}

export interface Quotation extends QuotationRow {
  items: QuotationLine[]
}

export interface QuotationQuery extends DocumentQuery<QuotationStatus> {
  customerId?: number
  opportunityId?: number
  /** Approved, and valid for no more than seven days. */
  endsSoon?: boolean
}

export const listQuotations = (query: QuotationQuery) =>
  apiClient.get<PageResult<QuotationRow>>('/scm/quotation', { params: query })

export const getQuotation = (id: number) => apiClient.get<Quotation>(`/scm/quotation/${id}`)

export const createQuotation = (body: QuotationPayload) => apiClient.post<number>('/scm/quotation', body)

export const updateQuotation = (id: number, body: QuotationPayload) =>
  apiClient.put(`/scm/quotation/${id}`, body)

export const deleteQuotations = (ids: number | number[]) => apiClient.delete(`/scm/quotation/${idPath(ids)}`)

/**
 * Look at the answer before telling the user the outcome: it separates a quotation that now waits
 * for approval from one that took effect at once.
 */
export const submitQuotation = (id: number) => apiClient.post<SentToApproval>(`/scm/quotation/${id}/submit`)

/** Answers the sales order's id. */
export const convertQuotationToOrder = (
  id: number,
  { warehouseId, deliveryDate }: { warehouseId?: number | null; deliveryDate?: string | null } = {},
) =>
  apiClient.post<number>(`/scm/quotation/${id}/to-order`, undefined, {
    params: { warehouseId, deliveryDate: deliveryDate || undefined },
  })

/**
 * The reason is a query parameter, so undefined holds the body's place. Both '' and null become
 * undefined, which makes an empty input the same as no reason.
 */
export const loseQuotation = (id: number, reason?: string | null) =>
  apiClient.post(`/scm/quotation/${id}/lose`, undefined, { params: { reason: reason || undefined } })
