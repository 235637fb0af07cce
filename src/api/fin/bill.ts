import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { ArApKind, BillSettleStatus, BillSourceType } from '@/enums'
import type { ForeignAmount } from './currency'
import type { VoucherLink } from './voucher'

/** Receivables or payables, as paths name them. */
export type BillKind = Lowercase<ArApKind>

export interface Bill extends ForeignAmount, VoucherLink {
  id: number
  billNo: string
  partnerId: number
  partnerName: string
  partnerCode: string
  sourceType: BillSourceType
  sourceNo?: string | null
  billDate: string
  dueDate?: string | null
  /** In the base currency, tax included; negative on a red bill. */
  amount: number
  taxAmount?: number | null
  settledAmount: number
  settledFc?: number | null
  discountAmount?: number | null
  badDebtAmount?: number | null
  invoicedAmount?: number | null
  status: BillSettleStatus
  remark?: string | null
}

/** The part of a bill that a document settles or matches, signed like the bill's open amount. */
export interface BillAllocation {
  billId: number
  amount: number
}

export interface BillPayload {
  kind: ArApKind
  partnerId: number
  billDate: string
  dueDate: string | null
  amount: number
  remark: string
}

export interface BillQuery extends PageQuery {
  partnerId?: number | null
  status?: BillSettleStatus
  keyword?: string
  overdue?: boolean
  /** Still without the voucher that it needs. */
  unbooked?: boolean
}

/** A partner's open balance by days overdue. */
export interface BillAging {
  partnerId: number
  partnerName: string
  partnerCode: string
  balance: number
  notDue: number
  d30: number
  d60: number
  d90: number
  over90: number
}

export interface BadDebtPayload {
  amount: number
  date: string
  reason: string | null
}

export const listBills = (kind: BillKind, query: BillQuery) =>
  apiClient.get<PageResult<Bill>>(`/fin/bill/${kind}`, { params: query })

export const listUnsettledBills = (kind: BillKind, partnerId: number) =>
  apiClient.get<Bill[]>(`/fin/bill/${kind}/unsettled`, { params: { partnerId } })

export const listBillAging = (kind: BillKind, query: PageQuery & { asOf?: string }) =>
  apiClient.get<PageResult<BillAging>>(`/fin/bill/${kind}/aging`, { params: query })

export const createBill = (kind: BillKind, body: BillPayload) => apiClient.post(`/fin/bill/${kind}`, body)

export const deleteBills = (kind: BillKind, ids: number | number[]) =>
  apiClient.delete(`/fin/bill/${kind}/${idPath(ids)}`)

/** Answers the number of vouchers generated. */
export const generateBillVouchers = (kind: BillKind, ids: number | number[]) =>
  apiClient.post<number>(`/fin/bill/${kind}/voucher/${idPath(ids)}`)

/** Answers the id of the voucher that books it. */
export const writeOffBadDebt = (kind: BillKind, id: number, body: BadDebtPayload) =>
  apiClient.post<number | null>(`/fin/bill/${kind}/${id}/bad-debt`, body)
