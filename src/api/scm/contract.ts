/*
 * Manages purchase contracts: their lines, limits, approval, closing and the orders placed under
 * them. The payload types hold what a client may write, and the row and line types extend them
 * with what is only read, such as numbers, status and quantities ordered so far. A contract starts
 * from a payload or from an existing order, and submitPurchaseContract sends it to approval. Order
 * entry uses listActivePurchaseContracts, which answers a slimmer shape.
 */
import { apiClient, type PageResult } from '@/api/client'
import type { ContractType, PurchaseContractStatus } from '@/enums'
import type { OrderRow } from './order'
import type { Approved, Created, DocumentQuery, LineMaterial, SentToApproval } from './recordTypes'

export interface PurchaseContractLinePayload {
  /** Of a line that was saved before. */
  id?: number
  materialId: number
  deliveryDate: string | null
  /** In the contract's currency. */
  price: number
  taxRate: number
  /** Null for no limit. */
  qtyLimit: number | null
  remark: string | null
}

export interface PurchaseContractPayload {
  name: string
  supplierId: number
  contractType: ContractType
  signDate: string
  startDate: string
  endDate: string
  currency: string
  wholeDiscount: number
  terms: string | null
  /** Null for no limit. */
  amountLimit: number | null
  /** Null for the supplier's own. */
  paymentDays: number | null
  paymentTerms: string | null
  remark: string | null
  items: PurchaseContractLinePayload[]
}

export interface PurchaseContractLine extends PurchaseContractLinePayload, LineMaterial {
  /**
   * Optional in the payload, where a new line has none yet, and narrowed to required here because
   * a line that is read has been saved.
   */
  id: number
  serialEnabled?: number
  orderedQty: number
  receivedQty: number
  orderedAmount: number
}

/**
 * Leaves out items, so a row from the list can't serve as a payload for updating. Read the
 * contract with getPurchaseContract first.
 */
export interface PurchaseContractRow extends Omit<PurchaseContractPayload, 'items'>, Created, Approved {
  id: number
  contractNo: string
  supplierCode: string
  supplierName: string
  status: PurchaseContractStatus
  totalAmount: number | null
  /**
   * Set against amountLimit it shows what is left: a limit of 1000 with 400 ordered leaves 600.
   * With a null limit there is no remainder to work out.
   */
  orderedAmount: number
  closeReason: string | null
  /** The purchase order or the tender that it was made of. */
  sourceOrderId: number | null
  sourceOrderNo: string | null
  tenderNo: string | null
}

export interface PurchaseContract extends PurchaseContractRow {
  items: PurchaseContractLine[]
}

export type PurchaseContractOrder = Pick<
  OrderRow,
  | 'id'
  | 'orderNo'
  | 'orderDate'
  | 'currency'
  | 'totalAmount'
  | 'totalQty'
  | 'doneQty'
  | 'supplierConfirm'
  | 'status'
>

/**
 * Carries what an order line needs to take over the agreed price and tax rate. qtyLimit and
 * orderedQty come together, so the open quantity can be worked out: 100 less 30 leaves 70, while a
 * null limit means no cap.
 */
export interface ActivePurchaseContract extends Pick<
  PurchaseContract,
  'id' | 'contractNo' | 'name' | 'endDate' | 'currency'
> {
  items: Pick<
    PurchaseContractLine,
    | 'id'
    | 'materialId'
    | 'materialCode'
    | 'materialName'
    | 'price'
    | 'taxRate'
    | 'qtyLimit'
    | 'orderedQty'
    | 'deliveryDate'
  >[]
}

export interface PurchaseContractQuery extends DocumentQuery<PurchaseContractStatus> {
  supplierId?: number
}

export const listPurchaseContracts = (query: PurchaseContractQuery) =>
  apiClient.get<PageResult<PurchaseContractRow>>('/scm/contract', { params: query })

export const getPurchaseContract = (id: number) => apiClient.get<PurchaseContract>(`/scm/contract/${id}`)

export const listPurchaseContractOrders = (id: number) =>
  apiClient.get<PurchaseContractOrder[]>(`/scm/contract/${id}/orders`)

/** Those in force on the day; the excluded order doesn't count as ordered. */
export const listActivePurchaseContracts = (query: {
  supplierId: number
  date?: string
  /**
   * Pass the order being edited, or its own quantity counts against it. With a limit of 100 and 40
   * ordered, 10 of them by this order, excluding it gives 30 ordered and 70 open instead of 60.
   */
  excludeOrderId?: number
}) => apiClient.get<ActivePurchaseContract[]>('/scm/contract/active', { params: query })

export const createPurchaseContract = (body: PurchaseContractPayload) => apiClient.post('/scm/contract', body)

/**
 * Takes the whole contract, not a patch. Lines saved before should keep their id in the payload,
 * and new ones go without.
 */
export const updatePurchaseContract = (id: number, body: PurchaseContractPayload) =>
  apiClient.put(`/scm/contract/${id}`, body)

export const deletePurchaseContract = (id: number) => apiClient.delete(`/scm/contract/${id}`)

export const submitPurchaseContract = (id: number) =>
  apiClient.post<SentToApproval>(`/scm/contract/${id}/submit`)

/**
 * The reason is required here, while closeReason on a contract that is read may be null.
 */
export const closePurchaseContract = (id: number, reason: string) =>
  apiClient.post(`/scm/contract/${id}/close`, { reason })

/** Answers the contract's id. */
export const createPurchaseContractFromOrder = (orderId: number) =>
  apiClient.post<number>(`/scm/contract/from-order/${orderId}`)
