/*
 * Handles loans to employees: entry, submission, payout and repayment. A loan is created first,
 * and the later steps address it by its id. The list gives heads with the amount repaid so far,
 * and the detail adds the single repayments. Paying out and repaying in cash both name an account
 * and a date.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { LoanRepayMethod, LoanStatus } from '@/enums'
import type { VoucherLink } from './voucher'

export interface EmployeeLoan extends VoucherLink {
  id: number
  loanNo: string
  userId: number
  userName: string
  deptName?: string | null
  loanDate: string
  /**
   * The sum lent, which repayments do not reduce: with 1000 here and a repaidAmount of 300, 700 is
   * still owed.
   */
  amount: number
  /** In cash and through expense claims. */
  repaidAmount: number
  status: LoanStatus
  payByName?: string | null
  payTime?: string | null
  purpose?: string | null
}

/**
 * One repayment; claimNo may be empty, so use method to tell how it was made.
 */
export interface LoanRepayment {
  id: number
  repayDate: string
  amount: number
  method: LoanRepayMethod
  claimNo?: string | null
  voucherNo?: string | null
}

export interface EmployeeLoanDetail extends EmployeeLoan {
  repays: LoanRepayment[]
}

export interface LoanPayload {
  /** Null for one's own loan; only those who pay loans enter them for others. */
  userId: number | null
  deptId: number | null
  loanDate: string
  amount: number
  purpose: string | null
}

export interface LoanQuery extends PageQuery {
  keyword?: string
  status?: LoanStatus
  userId?: number | null
}

export const listLoans = (query: LoanQuery) =>
  apiClient.get<PageResult<EmployeeLoan>>('/fin/loan', { params: query })

export const getLoan = (id: number) => apiClient.get<EmployeeLoanDetail>(`/fin/loan/${id}`)

export const createLoan = (body: LoanPayload) => apiClient.post('/fin/loan', body)

export const deleteLoan = (id: number) => apiClient.delete(`/fin/loan/${id}`)

/** True when an approval was started. */
export const submitLoan = (id: number) => apiClient.post<boolean>(`/fin/loan/${id}/submit`)

export const payLoan = (id: number, body: { accountId: number; date: string }) =>
  apiClient.post(`/fin/loan/${id}/pay`, body)

/**
 * Unlike payLoan, this takes an amount, so a loan can be repaid in parts.
 */
export const repayLoan = (id: number, body: { accountId: number; amount: number; date: string }) =>
  apiClient.post(`/fin/loan/${id}/repay`, body)
