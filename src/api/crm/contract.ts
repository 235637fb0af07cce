import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { ContractType, OrderStatus, SalesContractStatus } from '@/enums'

interface SalesContractHead {
  name: string
  customerId: number
  opportunityId: number | null
  quotationId: number | null
  signDate: string
  startDate: string | null
  endDate: string | null
  contractType: ContractType
  currency: string
  exchangeRate: number
  /** Tax included. A framework contract's is its limit, and 0 is none. */
  amount: number
  wholeDiscount: number
  companyName?: string | null
  terms?: string | null
  remark: string | null
  /** Null makes the sender the owner. */
  ownerId: number | null
}

export interface SalesContractLinePayload {
  /** Absent on a new line. */
  id?: number
  materialId: number
  /** Null in a framework contract. */
  qtyLimit: number | null
  /** Tax included; a stored price has its share of the whole discount taken off. */
  price: number
  taxRate: number
  deliveryDate?: string | null
  remark?: string | null
}

export interface CollectionPlanPayload {
  planDate: string
  amount: number
  remark: string | null
}

export interface SalesContractPayload extends SalesContractHead {
  items: SalesContractLinePayload[]
  plans: CollectionPlanPayload[]
}

export interface SalesContractRow extends SalesContractHead {
  id: number
  contractNo: string
  customerName: string
  opportunityName?: string | null
  quoteNo?: string | null
  ownerName?: string | null
  discountAmount?: number | null
  rebateAmount?: number | null
  receivedAmount?: number | null
  status: SalesContractStatus
  /** Its own sales order, or the one that it was made from. */
  orderId?: number | null
  orderNo?: string | null
  terminateReason?: string | null
}

export interface SalesContractLine extends SalesContractLinePayload {
  id: number
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
  serialEnabled?: number
  /** Before the whole discount. */
  origPrice?: number | null
  amount: number
  /** What can still be ordered. */
  remainingQty?: number | null
}

export type CollectionStatus = 'RECEIVED' | 'PARTIAL' | 'OVERDUE' | 'PENDING'

export interface CollectionPlan extends CollectionPlanPayload {
  seq: number
  receivedAmount: number
  collectStatus: CollectionStatus
}

export interface SalesContract extends SalesContractRow {
  items: SalesContractLine[]
  plans: CollectionPlan[]
}

export type ActiveSalesContract = Pick<
  SalesContract,
  'id' | 'contractNo' | 'name' | 'currency' | 'exchangeRate' | 'contractType' | 'items'
>

export interface SalesContractOrder {
  id: number
  orderNo: string
  orderDate: string
  totalAmount: number
  currency?: string | null
  status: OrderStatus
}

export interface SalesContractQuery extends PageQuery {
  keyword?: string
  status?: SalesContractStatus
  customerId?: number | null
}

export const listSalesContracts = (query: SalesContractQuery) =>
  apiClient.get<PageResult<SalesContractRow>>('/crm/contract', { params: query })

export const getSalesContract = (id: number) => apiClient.get<SalesContract>(`/crm/contract/${id}`)

export const createSalesContract = (body: SalesContractPayload) => apiClient.post('/crm/contract', body)

export const updateSalesContract = (id: number, body: SalesContractPayload) =>
  apiClient.put(`/crm/contract/${id}`, body)

export const deleteSalesContract = (id: number) => apiClient.delete(`/crm/contract/${id}`)

/** The answer is truthy when an approval was started; else the contract awaits our signature. */
export const submitSalesContract = (id: number) => apiClient.post(`/crm/contract/${id}/submit`)

export const linkSalesContractOrder = (id: number, orderId: number) =>
  apiClient.post(`/crm/contract/${id}/order/${orderId}`)

/** Answers the new order's id. */
export const createOrderFromSalesContract = (id: number, warehouseId?: number | null) =>
  apiClient.post<number>(`/crm/contract/${id}/to-order`, undefined, { params: { warehouseId } })

export const completeSalesContract = (id: number) => apiClient.post(`/crm/contract/${id}/complete`)

export const terminateSalesContract = (id: number, reason: string) =>
  apiClient.post(`/crm/contract/${id}/terminate`, undefined, { params: { reason } })

/** The customer's contracts in force on that date; the order being edited doesn't count against their quantities. */
export const listActiveContracts = (customerId: number, date: string, excludeOrderId?: number | null) =>
  apiClient.get<ActiveSalesContract[]>('/crm/contract/active', {
    params: { customerId, date, excludeOrderId },
  })

/** Answers the new contract's id. */
export const createContractFromOrder = (orderId: number) =>
  apiClient.post<number>(`/crm/contract/from-order/${orderId}`)

export const listSalesContractOrders = (id: number) =>
  apiClient.get<SalesContractOrder[]>(`/crm/contract/${id}/orders`)

export const closeSalesContract = (id: number, reason?: string) =>
  apiClient.post(`/crm/contract/${id}/close`, { reason })
