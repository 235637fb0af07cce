/*
 * Serves the signed-in dealer: a catalogue to order from, its orders, its rebate balance and its
 * monthly reports of sales and stock. No call names the dealer, so the server has to take it from
 * the session. Orders go out with materials and quantities only, and prices come back in
 * DealerOrderLine. The company reads the same reports through types that extend DealerReportRow.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { OrderLine, OrderRow } from './order'
import type { LineMaterial } from './recordTypes'

/** What the signed-in dealer may order, at its own prices. */
export interface DealerCatalogItem extends LineMaterial {
  price: number
  minOrderQty: number | null
  /**
   * Prices by quantity, each with the minQty it starts from, next to the plain price above.
   */
  tiers: { minQty: number; price: number }[]
}

export type DealerOrderRow = Pick<
  OrderRow,
  | 'id'
  | 'orderNo'
  | 'orderDate'
  | 'deliveryDate'
  | 'status'
  | 'totalQty'
  | 'totalAmount'
  | 'currency'
  | 'exchangeRate'
  | 'rebateAmount'
  | 'wholeDiscount'
  | 'discountAmount'
>

export type DealerOrderLine = LineMaterial &
  Pick<OrderLine, 'id' | 'qty' | 'price' | 'origPrice' | 'amount' | 'gift' | 'promotionName' | 'doneQty'>

export interface DealerOrder
  extends
    DealerOrderRow,
    Pick<OrderRow, 'remark' | 'source' | 'createTime' | 'createByName' | 'approveTime'> {
  items: DealerOrderLine[]
}

/**
 * Has no price field, so a total shown before ordering is the client's own estimate from the
 * catalogue.
 */
export interface DealerOrderPayload {
  deliveryDate: string | null
  remark: string | null
  rebateAmount: number | null
  items: { materialId: number; qty: number }[]
}

/**
 * An empty search text becomes undefined, so '' is never passed on as a filter value.
 */
export const listDealerCatalog = (keyword?: string) =>
  apiClient.get<DealerCatalogItem[]>('/dealer/catalog', { params: { keyword: keyword || undefined } })

export const listDealerOrders = (query: PageQuery) =>
  apiClient.get<PageResult<DealerOrderRow>>('/dealer/order', { params: query })

export const getDealerOrder = (id: number) => apiClient.get<DealerOrder>(`/dealer/order/${id}`)

export const createDealerOrder = (body: DealerOrderPayload) => apiClient.post<number>('/dealer/order', body)

/**
 * Cancelling goes out as a DELETE on the order itself, not as a POST to a cancel path.
 */
export const cancelDealerOrder = (id: number) => apiClient.delete(`/dealer/order/${id}`)

/**
 * May be null, so give it a default before comparing it with the rebateAmount of an order.
 */
export const getDealerRebateBalance = () => apiClient.get<number | null>('/dealer/rebate/balance')

export interface DealerReportLinePayload {
  materialId: number
  /** Sold in the month, and held at its end. */
  sellQty: number
  stockQty: number
}

/**
 * Must hold the month's complete lines, because saving replaces the earlier report and doesn't
 * merge into it.
 */
export interface DealerReportPayload {
  remark: string | null
  items: DealerReportLinePayload[]
}

export interface DealerReportLine extends DealerReportLinePayload, LineMaterial {
  id: number
}

export interface DealerReportRow {
  id: number
  /** The month as YYYYMM. */
  period: number
  itemCount: number
  sellTotal: number
  stockTotal: number
  remark: string | null
  reportByName: string
  reportTime: string
}

export interface DealerReport extends DealerReportRow {
  items: DealerReportLine[]
}

export const listDealerReports = (query: PageQuery) =>
  apiClient.get<PageResult<DealerReportRow>>('/dealer/report', { params: query })

/**
 * Takes the report's id, whereas saveDealerReport puts the period in the same place of the path.
 * Both are numbers, so the compiler won't notice a mix-up.
 */
export const getDealerReport = (id: number) => apiClient.get<DealerReport>(`/dealer/report/${id}`)

/** Replaces the month's report where there is one. */
export const saveDealerReport = (period: number, body: DealerReportPayload) =>
  apiClient.put(`/dealer/report/${period}`, body)
