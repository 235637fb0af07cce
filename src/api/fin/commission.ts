/*
 * Maintains commission rules and the commission sheet of a period. A sheet has no id of its own:
 * it is read, generated, confirmed and unconfirmed by period. Its lines do have ids, and
 * getCommissionSheet supplies the ones that updateCommissionLine needs. Each line may carry a JSON
 * breakdown by rule.
 */
import { apiClient } from '@/api/client'
import type { CommissionBasis, CommissionSheetStatus } from '@/enums'
import type { Period } from '@/utils/fin/period'

export interface CommissionRulePayload {
  name: string
  basis: CommissionBasis
  /** Null for all salespeople. */
  salesmanId: number | null
  /** Dictionary wms_material_category; null for all. */
  materialCategory: string | null
  /** The performance from which the rule applies. */
  threshold: number
  /** In percent. */
  rate: number
  status: number
  remark: string | null
}

export interface CommissionRule extends CommissionRulePayload {
  id: number
  salesmanName?: string | null
}

/**
 * The part of a line that can be edited by hand; the computed amounts in CommissionLine are not
 * sent.
 */
export interface CommissionAdjustment {
  adjustAmount: number
  remark: string | null
}

export interface CommissionLine extends CommissionAdjustment {
  id: number
  salesmanName: string
  salesAmount: number
  profitAmount: number
  receiptAmount: number
  commissionAmount: number
  finalAmount: number
  /** A list of `CommissionLineDetail` as JSON, which may be unreadable. */
  detail?: string | null
}

/**
 * The shape to expect after parsing CommissionLine.detail. Parse it defensively, since the text
 * may be null or unreadable. With the rate in percent, as in the rules, a base of 20000 at a rate
 * of 3 gives 600.
 */
export interface CommissionLineDetail {
  basis: CommissionBasis
  category?: string | null
  /** The performance to which the rate was applied. */
  base: number
  ruleName: string
  rate: number
  amount: number
}

export interface CommissionSheet {
  status: CommissionSheetStatus
  totalAmount: number
  lines: CommissionLine[]
}

export const listCommissionRules = () => apiClient.get<CommissionRule[]>('/fin/commission/rule')

export const createCommissionRule = (body: CommissionRulePayload) =>
  apiClient.post('/fin/commission/rule', body)

export const updateCommissionRule = (id: number, body: CommissionRulePayload) =>
  apiClient.put(`/fin/commission/rule/${id}`, body)

export const deleteCommissionRule = (id: number) => apiClient.delete(`/fin/commission/rule/${id}`)

/** Null while the period has no sheet. */
export const getCommissionSheet = (period: Period) =>
  apiClient.get<CommissionSheet | null>(`/fin/commission/${period}`)

export const generateCommissionSheet = (period: Period) =>
  apiClient.post(`/fin/commission/${period}/generate`)

/**
 * Takes the id of a line, not of a sheet or a rule. Both fields of the body are required, so send
 * the existing remark along when just the amount changes.
 */
export const updateCommissionLine = (id: number, body: CommissionAdjustment) =>
  apiClient.put(`/fin/commission/line/${id}`, body)

export const confirmCommissionSheet = (period: Period) => apiClient.post(`/fin/commission/${period}/confirm`)

export const unconfirmCommissionSheet = (period: Period) =>
  apiClient.post(`/fin/commission/${period}/unconfirm`)
