import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { OrderKind } from '@/utils/scm/kinds'
import type { LineMaterial } from './recordTypes'

/** For one customer, for a level of customers or, with neither, for all. */
export interface PriceListEntryPayload {
  materialId: number
  customerId: number | null
  customerLevel: string | null
  /** 0 for any quantity. */
  minQty: number
  price: number
  taxRate: number
  validFrom: string | null
  validTo: string | null
  remark: string | null
}

export interface PriceListEntry extends PriceListEntryPayload, LineMaterial {
  id: number
  customerName: string | null
}

export interface PriceListQuery extends PageQuery {
  keyword?: string
  /** The customers' level. */
  level?: string
}

export const listPriceListEntries = (query: PriceListQuery) =>
  apiClient.get<PageResult<PriceListEntry>>('/scm/price-list', { params: query })

export const createPriceListEntry = (body: PriceListEntryPayload) => apiClient.post('/scm/price-list', body)

export const updatePriceListEntry = (id: number, body: PriceListEntryPayload) =>
  apiClient.put(`/scm/price-list/${id}`, body)

export const deletePriceListEntries = (ids: number | number[]) =>
  apiClient.delete(`/scm/price-list/${idPath(ids)}`)

export interface PastPrice {
  price: number
  taxRate: number | null
  /** Empty for the base currency. */
  currency: string | null
  orderDate: string
}

/** What the material was traded at with the partner, the newest first. */
export const listPriceHistory = (query: {
  kind: OrderKind
  partnerId: number
  materialId: number
  limit?: number
}) => apiClient.get<PastPrice[]>('/scm/price-list/history', { params: query })
