/*
 * Fetches the cashier's figures for a date range: totals per account, the journal rows behind
 * them, and the amounts still without a voucher. The daily and journal calls share CashierQuery,
 * so passing the same object keeps both views on the same range and posted filter. The unvouchered
 * call takes no range.
 */
import { apiClient } from '@/api/client'
import type { LedgerRowKind } from '@/enums'
import type { VoucherLink } from './voucher'

export interface CashierQuery {
  begin: string
  end: string
  /** Counts posted vouchers only. */
  posted?: boolean
}

export interface CashierTotals {
  open: number
  debit: number
  inCount: number
  credit: number
  outCount: number
  close: number
}

export interface CashierDailyRow extends CashierTotals {
  accountId: number
  code: string
  name: string
}

export interface CashierDaily {
  rows: CashierDailyRow[]
  total: CashierTotals
}

export interface CashierJournalRow extends VoucherLink {
  type: LedgerRowKind
  entryDate?: string | null
  summary: string
  accountCode?: string | null
  accountName?: string | null
  counterAccounts?: string | null
  debit?: number | null
  credit?: number | null
  balance: number
}

/** Receipts and payments that the journal lacks because they have no voucher yet. */
export type CashierUnvouchered = Partial<Record<'RECEIPT' | 'PAYMENT', { count: number; amount: number }>>

/**
 * Either key may be absent from the answer, so use a fallback before reading count or amount.
 */
export const getCashierUnvouchered = () => apiClient.get<CashierUnvouchered>('/fin/cashier/unvouchered')

export const getCashierDaily = (query: CashierQuery) =>
  apiClient.get<CashierDaily>('/fin/cashier/daily', { params: query })

/**
 * Without accountId the request names no account; the rows then tell their account by accountCode
 * and accountName.
 */
export const listCashierJournal = (query: CashierQuery & { accountId?: number | null }) =>
  apiClient.get<CashierJournalRow[]>('/fin/cashier/journal', { params: query })
