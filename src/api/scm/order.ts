import { apiClient, idPath, type PageResult } from '@/api/client'
import type { OrderSource, OrderStatus, SupplierConfirm } from '@/enums'
import type { ImportError, ImportRow } from '@/utils/importRows'
import type { OrderKind } from '@/utils/scm/kinds'
import type { AxiosRequestConfig } from 'axios'
import type {
  Approved,
  Created,
  DocumentQuery,
  LineMaterial,
  LineTracking,
  SentToApproval,
} from './recordTypes'

export interface OrderLinePayload {
  materialId: number
  salesContractItemId: number | null
  /** The line of the purchase contract. */
  contractItemId: number | null
  qty: number
  /** As entered: the server works promotions, the rebate and the whole discount into it. */
  price: number
  /** The unit that the line was entered in; null for the base unit. */
  unitName: string | null
  /** Base units in one `unitName` when the line was entered: the material's pack may have another size by now. */
  unitRatio: number | null
  taxRate: number
  deliveryDate: string | null
  remark: string | null
}

export interface OrderPayload {
  partnerId: number
  orderDate: string
  deliveryDate: string | null
  warehouseId: number | null
  currency: string
  /** Base currency for one unit of the order's. */
  exchangeRate: number
  /** The purchase contract. */
  contractId: number | null
  salesContractId: number | null
  /** Sales only. */
  rebateAmount: number | null
  wholeDiscount: number | null
  remark: string | null
  items: OrderLinePayload[]
}

export interface OrderLine extends OrderLinePayload, LineMaterial, LineTracking {
  id: number
  /** After all discounts. */
  price: number
  /** The price as entered; null when nothing was taken off. */
  origPrice: number | null
  amount: number
  gift: boolean
  promotionName: string | null
  /** The line's part of the whole discount. */
  discountShare: number | null
  /** Received or shipped, returns not deducted. */
  doneQty: number
  returnQty: number
  /** The part of the returns that is to be received or shipped again. */
  replenishQty: number
  /** The amount and the discount share of the done quantity. */
  doneAmount: number | null
  doneShare: number | null
}

export interface OrderRow extends Omit<OrderPayload, 'items'>, Created, Approved {
  id: number
  orderNo: string
  /** The number in the shop or system that the order was imported from. */
  externalNo: string | null
  /** From 1; every applied change adds one. */
  version: number
  status: OrderStatus
  source: OrderSource
  partnerCode: string
  partnerName: string
  warehouseName: string | null
  contractNo: string | null
  salesContractNo: string | null
  salesmanId: number | null
  salesmanName: string | null
  totalAmount: number
  taxAmount: number
  /** What promotions took off. */
  discountAmount: number | null
  /** The rounding difference that was billed when the order was closed. */
  closeAdjust: number | null
  totalQty: number
  doneQty: number
  /** Null until the supplier has answered. */
  supplierConfirm: SupplierConfirm | null
  promisedDate: string | null
  confirmRemark: string | null
}

export interface Order extends OrderRow {
  items: OrderLine[]
}

export interface OrderQuery extends DocumentQuery<OrderStatus> {
  /** A part of the number. */
  orderNo?: string
  exactOrderNo?: string
  partnerId?: number
  beginDate?: string
  endDate?: string
  /** Only purchase orders with something still to receive. */
  receivable?: boolean
  /** Only sales orders for which something has to be made that nobody has planned. */
  short?: boolean
}

export const listOrders = (kind: OrderKind, query: OrderQuery) =>
  apiClient.get<PageResult<OrderRow>>(`/scm/${kind}/order`, { params: query })

export const getOrder = (kind: OrderKind, id: number, options: { silent?: boolean } = {}) =>
  apiClient.get<Order>(`/scm/${kind}/order/${id}`, options)

export const createOrder = (kind: OrderKind, body: OrderPayload) =>
  apiClient.post<number>(`/scm/${kind}/order`, body)

export const updateOrder = (kind: OrderKind, id: number, body: OrderPayload) =>
  apiClient.put(`/scm/${kind}/order/${id}`, body)

export const deleteOrders = (kind: OrderKind, ids: number | number[]) =>
  apiClient.delete(`/scm/${kind}/order/${idPath(ids)}`)

export const approveOrder = (kind: OrderKind, id: number) =>
  apiClient.post<SentToApproval>(`/scm/${kind}/order/${id}/approve`)

export const withdrawOrder = (kind: OrderKind, id: number) =>
  apiClient.post(`/scm/${kind}/order/${id}/withdraw`)

export const unapproveOrder = (kind: OrderKind, id: number) =>
  apiClient.post(`/scm/${kind}/order/${id}/unapprove`)

export const closeOrder = (kind: OrderKind, id: number) => apiClient.post(`/scm/${kind}/order/${id}/close`)

export const updateOrderSalesman = (id: number, salesmanId: number | null) =>
  apiClient.put(`/scm/sales/order/${id}/salesman`, { salesmanId })

export interface SalesImportResult {
  /** How many drafts were made. */
  orders: number
  /** External numbers that had been imported before. */
  skipped: string[]
  errors: ImportError[]
}

/** Rows of the same external number become one order. */
export const importSalesOrders = (
  body: { rows: ImportRow[] },
  settings?: Pick<AxiosRequestConfig, 'timeout' | 'onUploadProgress'>,
) => apiClient.post<SalesImportResult>('/scm/sales/import', body, settings)
