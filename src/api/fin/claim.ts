/*
 * Handles expense claims from entry through submission to payment. The list gives heads, while the
 * detail adds the items that an edit form needs. Submission answers with a ClaimSubmission that
 * the caller has to look at, and payment names the account and the date. A claim may be tied to a
 * loan, part of which it then repays.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { ClaimStatus } from '@/enums'
import type { VoucherLink } from './voucher'

export interface ExpenseClaim extends VoucherLink {
  id: number
  claimNo: string
  userId: number
  userName: string
  deptId?: number | null
  deptName?: string | null
  claimDate: string
  /**
   * The whole claim, loan part included: with 500 here and a loanOffset of 200, 200 goes against
   * the loan and 300 remains.
   */
  amount: number
  loanId?: number | null
  loanNo?: string | null
  /** The part that repays the loan. */
  loanOffset?: number | null
  status: ClaimStatus
  payDate?: string | null
  payByName?: string | null
  payTime?: string | null
  remark?: string | null
}

export interface ExpenseClaimItemPayload {
  expenseDate: string | null
  accountId?: number | null
  projectId: number | null
  amount: number
  remark: string | null
}

/**
 * Makes accountId required again; in the payload it may be left out.
 */
export interface ExpenseClaimItem extends ExpenseClaimItemPayload {
  id: number
  accountId: number
  accountCode: string
  accountName: string
}

export interface ExpenseClaimDetail extends ExpenseClaim {
  items: ExpenseClaimItem[]
}

export interface ExpenseClaimPayload {
  /** Null for one's own claim; only those who pay claims enter them for others. */
  userId: number | null
  deptId: number | null
  claimDate: string
  loanId: number | null
  remark: string | null
  items: ExpenseClaimItemPayload[]
}

export interface ExpenseClaimQuery extends PageQuery {
  keyword?: string
  status?: ClaimStatus
  mine?: boolean
}

export interface ClaimSubmission {
  /** An approval was started. */
  flow: boolean
  /** Budgets that the claim overruns. */
  warnings: string[]
}

export const listExpenseClaims = (query: ExpenseClaimQuery) =>
  apiClient.get<PageResult<ExpenseClaim>>('/fin/claim', { params: query })

export const getExpenseClaim = (id: number) => apiClient.get<ExpenseClaimDetail>(`/fin/claim/${id}`)

export const createExpenseClaim = (body: ExpenseClaimPayload) => apiClient.post('/fin/claim', body)

export const updateExpenseClaim = (id: number, body: ExpenseClaimPayload) =>
  apiClient.put(`/fin/claim/${id}`, body)

export const deleteExpenseClaim = (id: number) => apiClient.delete(`/fin/claim/${id}`)

/**
 * Budget overruns arrive as warnings in a normal answer, not as a failed request, so the caller
 * has to show them itself.
 */
export const submitExpenseClaim = (id: number) => apiClient.post<ClaimSubmission>(`/fin/claim/${id}/submit`)

export const payExpenseClaim = (id: number, body: { accountId: number | null; date: string }) =>
  apiClient.post(`/fin/claim/${id}/pay`, body)
