import { apiClient, idPath, type PageResult } from '@/api/client'
import type { InquiryStatus } from '@/enums'
import type { Created, DocumentQuery, LineMaterial } from './recordTypes'

export interface InquiryLinePayload {
  materialId: number
  qty: number
  requiredDate: string | null
  remark: string | null
}

export interface InquiryPayload {
  inquiryDate: string
  /** The last day for quotes. */
  deadline: string | null
  remark: string | null
  items: InquiryLinePayload[]
}

export interface InquiryLine extends InquiryLinePayload, LineMaterial {
  id: number
  selectedQuoteId: number | null
  /** The purchase order that the line went into. */
  orderId: number | null
  orderNo: string | null
}

export interface InquiryQuoteLine {
  /** The inquiry's line. */
  itemId: number
  price: number
  taxRate: number
  leadDays: number | null
  remark: string | null
}

export interface InquiryQuotePayload {
  supplierId: number
  /** Only those with a price. */
  lines: InquiryQuoteLine[]
}

/** One supplier's price for one line. */
export interface InquiryQuote extends InquiryQuoteLine {
  id: number
  supplierId: number
  supplierName: string
  supplierLevel: string | null
}

interface InquiryHead extends Omit<InquiryPayload, 'items'>, Created {
  id: number
  inquiryNo: string
  status: InquiryStatus
}

export interface InquiryRow extends InquiryHead {
  itemCount: number
  /** How many have quoted. */
  supplierCount: number
}

export interface Inquiry extends InquiryHead {
  items: InquiryLine[]
  quotes: InquiryQuote[]
}

export interface InquiryAward {
  /** The chosen quote's id by the line's; lines without a choice are left out. */
  selections: Record<number, number>
  /** The chosen prices become the suppliers' prices. */
  updatePrice: boolean
  createOrder: boolean
  warehouseId: number | null
}

export type InquiryQuery = DocumentQuery<InquiryStatus>

export const listInquiries = (query: InquiryQuery) =>
  apiClient.get<PageResult<InquiryRow>>('/scm/inquiry', { params: query })

export const getInquiry = (id: number) => apiClient.get<Inquiry>(`/scm/inquiry/${id}`)

export const createInquiry = (body: InquiryPayload) => apiClient.post<number>('/scm/inquiry', body)

export const updateInquiry = (id: number, body: InquiryPayload) => apiClient.put(`/scm/inquiry/${id}`, body)

export const deleteInquiries = (ids: number | number[]) => apiClient.delete(`/scm/inquiry/${idPath(ids)}`)

/** Replaces what the supplier has quoted before. */
export const saveInquiryQuote = (id: number, body: InquiryQuotePayload) =>
  apiClient.post(`/scm/inquiry/${id}/quote`, body)

/** Takes the supplier's prices of all lines away. */
export const deleteInquiryQuote = (id: number, supplierId: number) =>
  apiClient.delete(`/scm/inquiry/${id}/quote/${supplierId}`)

/** Answers the ids of the purchase orders, if any were made. */
export const finishInquiry = (id: number, body: InquiryAward) =>
  apiClient.post<number[]>(`/scm/inquiry/${id}/finish`, body)

export const closeInquiry = (id: number) => apiClient.post(`/scm/inquiry/${id}/close`)
