/*
 * Covers a tender from its draft to the award: it is written, published to the invited suppliers,
 * bid on, opened and awarded, or cancelled. Each of these steps is a post of its own, because the
 * payload holds only the content and no status. List rows and the full record share a head; the
 * row counts suppliers and bids where the record lists them. The award leaves its contract or
 * order number on that head.
 */
import { apiClient, type PageResult } from '@/api/client'
import type { TenderAwardTarget, TenderStatus } from '@/enums'
import type { Created, DocumentQuery, LineMaterial } from './recordTypes'

export interface TenderLinePayload {
  materialId: number
  qty: number
  requiredDate: string | null
  remark: string | null
}

export interface TenderPayload {
  title: string
  /** Sent as "YYYY-MM-DDTHH:mm:ss", but answered with a blank in place of the T. */
  deadline: string
  remark: string | null
  /**
   * These are the suppliers' own ids. A tender that is read answers TenderSupplier objects
   * instead, so an edit form has to collect their `supplierId`, not their `id`.
   */
  supplierIds: number[]
  items: TenderLinePayload[]
}

export interface TenderLine extends TenderLinePayload, LineMaterial {
  id: number
}

export interface TenderSupplier {
  id: number
  supplierId: number
  supplierCode: string
  supplierName: string
  /** Whether it has bid. */
  bid: boolean
}

/**
 * Refers to the `id` of a TenderLine rather than to a material, which keeps two lines of the same
 * material apart.
 */
export interface TenderBidLine {
  tenderItemId: number
  price: number
}

export interface TenderBid {
  id: number
  supplierId: number
  supplierName: string
  /** Null, and without items, until the bids are opened. */
  totalAmount: number | null
  deliveryDays: number | null
  remark: string | null
  items: TenderBidLine[]
}

/**
 * Shares its head fields with the bid that is read, but the lines carry more: `label` and
 * `taxRate` are not among the fields of a TenderBidLine, so a bid read back cannot fill them.
 */
export interface TenderBidPayload extends Pick<TenderBid, 'supplierId' | 'deliveryDays' | 'remark'> {
  /** Every line of the tender. */
  items: (TenderBidLine & { label: string; taxRate: number | null })[]
}

/**
 * One body for every target, so the compiler does not notice a warehouse missing from an order;
 * the caller must check that.
 */
export interface TenderAward {
  supplierId: number
  target: TenderAwardTarget
  /** Needed for an order. */
  warehouseId?: number | null
  /** The term of a contract. */
  startDate?: string | null
  endDate?: string | null
  reason?: string | null
}

interface TenderHead extends Pick<TenderPayload, 'title' | 'deadline' | 'remark'>, Created {
  id: number
  tenderNo: string
  status: TenderStatus
  openTime: string | null
  awardSupplierName: string | null
  awardReason: string | null
  /** What the award made. */
  contractNo: string | null
  orderNo: string | null
}

export interface TenderRow extends TenderHead {
  supplierCount: number
  bidCount: number
}

export interface Tender extends TenderHead {
  suppliers: TenderSupplier[]
  items: TenderLine[]
  bids: TenderBid[]
}

export interface TenderQuery extends DocumentQuery<TenderStatus> {
  /** Its bids can be opened now. */
  canOpen?: boolean
}

export const listTenders = (query: TenderQuery) =>
  apiClient.get<PageResult<TenderRow>>('/scm/tender', { params: query })

export const getTender = (id: number) => apiClient.get<Tender>(`/scm/tender/${id}`)

export const createTender = (body: TenderPayload) => apiClient.post('/scm/tender', body)

export const updateTender = (id: number, body: TenderPayload) => apiClient.put(`/scm/tender/${id}`, body)

export const deleteTender = (id: number) => apiClient.delete(`/scm/tender/${id}`)

export const publishTender = (id: number) => apiClient.post(`/scm/tender/${id}/publish`)

export const cancelTender = (id: number) => apiClient.post(`/scm/tender/${id}/cancel`)

/** Enters a bid on a supplier's behalf. */
export const bidTender = (id: number, body: TenderBidPayload) => apiClient.post(`/scm/tender/${id}/bid`, body)

/**
 * Until this has been called, the bids show who has bid but not the prices.
 */
export const openTender = (id: number) => apiClient.post(`/scm/tender/${id}/open`)

export const awardTender = (id: number, body: TenderAward) => apiClient.post(`/scm/tender/${id}/award`, body)
