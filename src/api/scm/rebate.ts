import { apiClient, type PageResult } from '@/api/client'
import type { RebateSettleMode, RebateStatus } from '@/enums'
import type { Created, DocumentQuery } from './recordTypes'

export interface RebateTierPayload {
  /** The period's sales from which the tier holds. */
  minAmount: number
  /** Percent. */
  rate: number
}

export interface RebateTier extends RebateTierPayload {
  id: number
}

export interface RebatePayload {
  customerId: number
  beginDate: string
  endDate: string
  settleMode: RebateSettleMode
  remark: string | null
  /** The server refuses a tier that lacks a value. */
  tiers: Partial<RebateTierPayload>[]
}

export interface RebateFigures {
  salesAmount: number
  /** Of the tier that was reached. */
  rate: number
  rebateAmount: number
}

export interface RebateRow extends Omit<RebatePayload, 'tiers'>, Created {
  id: number
  rebateNo: string
  customerName: string
  status: RebateStatus
  /** The figures are those of the settlement, and null before it. */
  salesAmount: number | null
  rate: number | null
  rebateAmount: number | null
  settleDate: string | null
  /** The credit note, where the settlement made one. */
  billNo: string | null
}

export interface RebateAgreement extends RebateRow {
  tiers: RebateTier[]
}

export interface RebateQuery extends DocumentQuery<RebateStatus> {
  /** Active although its period has ended. */
  due?: boolean
}

export const listRebates = (query: RebateQuery) =>
  apiClient.get<PageResult<RebateRow>>('/scm/rebate', { params: query })

export const getRebate = (id: number) => apiClient.get<RebateAgreement>(`/scm/rebate/${id}`)

/** What an active agreement has earned so far. */
export const calcRebate = (id: number) => apiClient.get<RebateFigures>(`/scm/rebate/${id}/calc`)

export const createRebate = (body: RebatePayload) => apiClient.post<number>('/scm/rebate', body)

export const updateRebate = (id: number, body: RebatePayload) => apiClient.put(`/scm/rebate/${id}`, body)

export const deleteRebate = (id: number) => apiClient.delete(`/scm/rebate/${id}`)

export const settleRebate = (id: number, settleDate?: string) =>
  apiClient.post<Pick<RebateFigures, 'rebateAmount'>>(`/scm/rebate/${id}/settle`, { settleDate })

export const unsettleRebate = (id: number) => apiClient.post(`/scm/rebate/${id}/unsettle`)

/** What the customer may set off against an order; what the excluded order uses counts as free. */
export const getRebateBalance = (query: { customerId: number; excludeOrderId?: number }) =>
  apiClient.get<number | null>('/scm/rebate/balance', { params: query })
