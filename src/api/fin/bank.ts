import { apiClient, idPath } from '@/api/client'
import type { Importer } from '@/utils/importRows'

export interface BankTransaction {
  txnDate: string
  /** Money going out is negative. */
  amount: number
  summary: string | null
  refNo: string | null
}

export interface BankStatementLine extends BankTransaction {
  id: number
  /** The book entry that it is matched with; empty while the line is open. */
  entryId?: number | null
  voucherNo?: string | null
  voucherDate?: string | null
}

export interface BankBookEntry {
  entryId: number
  voucherId: number
  voucherNo: string
  voucherDate: string
  summary?: string | null
  /** Money going out is negative. */
  amount: number
  matched: boolean | number
}

export interface BankQuery {
  accountId: number
  begin?: string
  end?: string
}

export interface BankReconciliation {
  asOf: string
  balanced: boolean
  bookBalance: number
  bankBalance: number
  /** What the bank has and the books lack. */
  bankIn: number
  bankOut: number
  bankOnly: BankStatementLine[]
  /** What the books have and the bank lacks. */
  bookIn: number
  bookOut: number
  bookOnly: BankBookEntry[]
  adjustedBook: number
  adjustedBank: number
}

export const listBankStatements = (query: BankQuery) =>
  apiClient.get<BankStatementLine[]>('/fin/bank/statement', { params: query })

export const listBankBookEntries = (query: BankQuery) =>
  apiClient.get<BankBookEntry[]>('/fin/bank/entries', { params: query })

/** Answers the number of lines imported; the rest was skipped. */
export const importBankStatements = (
  body: { accountId: number; rows: BankTransaction[] },
  settings?: Parameters<Importer>[1],
) => apiClient.post<number>('/fin/bank/statement/import', body, settings)

/** Answers the number of lines matched. */
export const autoMatchBankStatements = (query: BankQuery) =>
  apiClient.post<number>('/fin/bank/auto-match', undefined, { params: query })

export const matchBankStatement = (id: number, entryId: number) =>
  apiClient.post(`/fin/bank/statement/${id}/match/${entryId}`)

export const unmatchBankStatement = (id: number) => apiClient.post(`/fin/bank/statement/${id}/unmatch`)

export const deleteBankStatements = (ids: number | number[]) =>
  apiClient.delete(`/fin/bank/statement/${idPath(ids)}`)

export const getBankReconciliation = (query: {
  accountId: number
  asOf: string
  bankBalance?: number | null
}) => apiClient.get<BankReconciliation>('/fin/bank/reconcile', { params: query })
