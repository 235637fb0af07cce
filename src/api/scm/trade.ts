import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { OrderSource } from '@/enums'
import type { TradeDocKind } from '@/utils/scm/kinds'
import type { Created, LineMaterial } from './recordTypes'

export interface TradeDocLinePayload {
  orderItemId: number | null
  /** Without an order, like the price, the tax rate and the gift mark. */
  materialId?: number | null
  price?: number | null
  taxRate?: number | null
  gift?: boolean | null
  /** Only for a sales delivery, while lines may have warehouses of their own. */
  warehouseId?: number | null
  locationId: number | null
  batchNo: string | null
  productionDate?: string | null
  expiryDate?: string | null
  qty: number
  /** Joined by commas. */
  serialNos: string | null
}

export interface TradeDocPayload {
  /** Null for a direct document, which makes its order itself. */
  orderId: number | null
  /** Without an order, like the salesperson and the whole discount. */
  partnerId?: number | null
  salesmanId?: number | null
  wholeDiscount?: number | null
  warehouseId: number
  bizDate: string
  remark?: string | null
  /** 1 when a return opens the order's quantity again. */
  replenish?: number | null
  items: TradeDocLinePayload[]
}

export interface TradeDocLine extends LineMaterial {
  id: number
  orderItemId: number
  /** 1 for a promotion's gift. */
  gift: number
  /** Null for the document's own warehouse. */
  warehouseId: number | null
  warehouseName: string | null
  locationId: number | null
  locationCode: string | null
  batchNo: string | null
  productionDate: string | null
  expiryDate: string | null
  qty: number
  price: number
  taxRate: number
  amount: number
  serialNos: string | null
}

export interface TradeDocRow extends Created {
  id: number
  docNo: string
  orderId: number
  orderNo: string
  /** DIRECT for a document that was entered without an order. */
  orderSource: OrderSource
  partnerId: number
  partnerCode: string
  partnerName: string
  warehouseId: number
  warehouseName: string
  /** Where the lines have several. */
  warehouseNames?: string[] | null
  bizDate: string
  /** The stock document that was made with it. */
  wmsDocNo: string | null
  replenish: number | null
  totalQty: number
  totalAmount: number
  taxAmount: number
  wholeDiscount: number | null
  currency: string
  exchangeRate: number
  /** The total in the order's currency. */
  amountFc: number | null
  remark: string | null
}

export interface TradeDoc extends TradeDocRow {
  items: TradeDocLine[]
}

export interface TradeDocQuery extends PageQuery {
  docNo?: string
  orderNo?: string
  orderId?: number
  partnerId?: number
  warehouseId?: number
  beginDate?: string
  endDate?: string
}

export const listTradeDocs = (kind: TradeDocKind, query: TradeDocQuery) =>
  apiClient.get<PageResult<TradeDocRow>>(`/scm/${kind}`, { params: query })

export const getTradeDoc = (kind: TradeDocKind, id: number) => apiClient.get<TradeDoc>(`/scm/${kind}/${id}`)

/** Final once it is saved: a mistake is taken back by a return. */
export const createTradeDoc = (kind: TradeDocKind, body: TradeDocPayload) =>
  apiClient.post(`/scm/${kind}`, body)
