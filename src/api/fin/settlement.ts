import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { ApprovalStatus, BillSourceType } from '@/enums'
import type { BillAllocation } from './bill'
import type { ForeignAmount } from './currency'
import type { VoucherLink } from './voucher'

export type SettlementKind = 'receipt' | 'payment'

export interface Settlement extends ForeignAmount, VoucherLink {
  id: number
  settleNo: string
  partnerId: number
  partnerName: string
  settleDate: string
  /** In the base currency. A refund's amounts may come with a minus sign. */
  amount: number
  discountAmount?: number | null
  discountFc?: number | null
  /** The part that became an advance, in the settlement's currency. */
  advanceAmount?: number | null
  advanceNo?: string | null
  accountId?: number | null
  accountName?: string | null
  /** Dictionary fin_settle_method */
  method: string
  status: ApprovalStatus
  /** A receipt that pays a customer back. */
  refund?: boolean
  cancelByName?: string | null
  cancelReason?: string | null
  cancelTime?: string | null
  createBy?: number | null
  createByName?: string | null
  createTime?: string | null
  remark?: string | null
}

export interface SettlementItem extends BillAllocation {
  id: number
  billNo: string
  sourceType: BillSourceType
  sourceNo?: string | null
  billDate: string
  billAmount: number
  amountFc?: number | null
  discount?: number | null
  discountFc?: number | null
}

export interface SettlementDetail extends Settlement {
  items: SettlementItem[]
}

/** Its amounts are in the currency of the bills. */
export interface SettlementPayload {
  kind: Uppercase<SettlementKind>
  partnerId: number
  settleDate: string
  method: string
  accountId: number
  remark: string
  items: (BillAllocation & { discount: number | null })[]
  /** Null in the base currency. */
  exchangeRate: number | null
  totalAmount: number
  /** What the items leave of the total becomes an advance. */
  toAdvance: boolean
}

export interface SettlementQuery extends PageQuery {
  partnerId?: number | null
  keyword?: string
  refund?: boolean
  /** Still without the voucher that it needs. */
  unbooked?: boolean
}

export interface SettlementDiscount {
  id: number
  settlementId: number
  settleNo: string
  settleDate: string
  partnerName: string
  billNo: string
  sourceType: BillSourceType
  sourceNo?: string | null
  discount: number
  currency?: string | null
  discountFc?: number | null
  createByName?: string | null
  remark?: string | null
}

export interface SettlementDiscountQuery extends Omit<SettlementQuery, 'refund' | 'unbooked'> {
  beginDate?: string
  endDate?: string
}

export interface RefundPayload {
  /** The red receivable. */
  billId: number
  amount: number
  settleDate: string
  accountId: number
  method: string
  remark: string
  /** The same for every attempt from one opening of the form, so that the money goes out once. */
  requestKey: string
  exchangeRate: number | null
}

export const listSettlements = (kind: SettlementKind, query: SettlementQuery) =>
  apiClient.get<PageResult<Settlement>>(`/fin/settlement/${kind}`, { params: query })

export const getSettlement = (kind: SettlementKind, id: number, options: { silent?: boolean } = {}) =>
  apiClient.get<SettlementDetail>(`/fin/settlement/${kind}/${id}`, options)

/** Answers the new document's id. */
export const createSettlement = (kind: SettlementKind, body: SettlementPayload) =>
  apiClient.post<number>(`/fin/settlement/${kind}`, body)

export const deleteSettlements = (kind: SettlementKind, ids: number | number[]) =>
  apiClient.delete(`/fin/settlement/${kind}/${idPath(ids)}`)

/** Answers the number of vouchers generated. */
export const generateSettlementVouchers = (kind: SettlementKind, ids: number | number[]) =>
  apiClient.post<number>(`/fin/settlement/${kind}/voucher/${idPath(ids)}`)

export const listSettlementDiscounts = (kind: SettlementKind, query: SettlementDiscountQuery) =>
  apiClient.get<PageResult<SettlementDiscount>>(`/fin/settlement/${kind}/discounts`, { params: query })

/** Answers the refund's id, under which it is read as a receipt. */
export const createReceiptRefund = (body: RefundPayload) =>
  apiClient.post<number>('/fin/settlement/receipt/refund', body)

export const cancelReceiptRefund = (id: number, body: { reason: string; moneyReturned: true }) =>
  apiClient.post(`/fin/settlement/receipt/refund/${id}/cancel`, body)

/** Answers the number of vouchers generated. */
export const generateReceiptRefundVouchers = (ids: number | number[]) =>
  apiClient.post<number>(`/fin/settlement/receipt/refund/voucher/${idPath(ids)}`)
