import { apiClient, type PageResult } from '@/api/client'
import type { AsnStatus } from '@/enums'
import type { DocumentQuery, LineMaterial } from './recordTypes'

export interface AsnLine extends LineMaterial {
  id: number
  batchEnabled: number
  /** The supplier's batch. */
  batchNo: string | null
  /** As shipped. */
  qty: number
  remark: string | null
}

/** A supplier's notice that goods are on their way. */
export interface AsnRow {
  id: number
  asnNo: string
  supplierName: string
  orderNo: string
  status: AsnStatus
  shipDate: string
  expectedDate: string | null
  carrier: string | null
  trackingNo: string | null
  totalQty: number
  warehouseId: number | null
  /** The purchase receipt, once it is received. */
  tradeDocNo: string | null
  receivedTime: string | null
  remark: string | null
}

export interface Asn extends AsnRow {
  items: AsnLine[]
}

export interface AsnReceipt {
  warehouseId: number
  bizDate: string
  /** Every line of the notice, with 0 for what hasn't come. */
  lines: { asnItemId: number; qty: number; locationId: number | null; batchNo: string | null }[]
}

export type AsnQuery = DocumentQuery<AsnStatus>

export const listAsns = (query: AsnQuery) => apiClient.get<PageResult<AsnRow>>('/scm/asn', { params: query })

export const getAsn = (id: number) => apiClient.get<Asn>(`/scm/asn/${id}`)

export const receiveAsn = (id: number, body: AsnReceipt) => apiClient.post(`/scm/asn/${id}/receive`, body)
