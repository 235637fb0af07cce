import { apiClient } from '@/api/client'
import type { AuxItemType, BalanceDirection, LedgerRowKind } from '@/enums'
import type { Period } from '@/utils/fin/period'

export interface PeriodRange {
  begin: Period
  end: Period
}

export interface TrialBalanceRow {
  accountId: number
  code: string
  name: string
  /** 1 for a top-level account. */
  level: number
  direction: BalanceDirection
  openBalance: number
  debit: number
  credit: number
  closeBalance: number
}

export interface TrialBalance {
  rows: TrialBalanceRow[]
  balanced: boolean
  openDebit: number
  openCredit: number
  debit: number
  credit: number
  closeDebit: number
  closeCredit: number
}

export interface LedgerRow {
  type: LedgerRowKind
  entryDate?: string | null
  voucherId?: number | null
  voucherNo?: string | null
  summary: string
  accountCode?: string | null
  accountName?: string | null
  debit?: number | null
  credit?: number | null
  /** The balance's direction, in the server's words. */
  side: string
  balance: number
}

export interface AuxLedgerRow {
  auxCode?: string | null
  auxName: string
  accountCode: string
  accountName: string
  debit: number
  credit: number
  /** A credit balance is negative. */
  balance: number
}

export interface ReportAccount {
  accountId: number
  code: string
  name: string
  values: (number | null)[]
}

export interface ReportLine {
  name: string
  /** 0 for a top line. */
  level: number
  bold?: boolean
  /** A caption without amounts. */
  title?: boolean
  lineNo?: number | null
  /** One for each of the statement's columns. */
  values: (number | null)[]
  formula?: string | null
  accounts?: ReportAccount[] | null
}

export interface ReportMetric {
  name: string
  hint?: string | null
  value: number | null
  /** At the beginning of the year on the balance sheet, for the year to date on the income statement. */
  value2?: number | null
  /** "%" for a percentage; anything else is a ratio. */
  unit?: string | null
}

export interface IncomeStatement {
  rows: ReportLine[]
  columns: string[]
  formNo: string
  metrics: ReportMetric[]
}

/** Its rows are the assets. */
export interface BalanceSheet extends IncomeStatement {
  /** Liabilities and equity. */
  right: ReportLine[]
  balanced: boolean
}

export interface IncomeTrendPoint {
  period: Period
  revenue: number
  cost: number
  operating: number
  net: number
}

export interface CashFlowLine extends Pick<ReportLine, 'name' | 'level' | 'bold'> {
  /** Absent on a caption. */
  amount?: number | null
}

export interface CashFlowStatement {
  lines: CashFlowLine[]
  balanced: boolean
  closingBalance: number
}

export const getTrialBalance = (query: PeriodRange & { showZero?: boolean }) =>
  apiClient.get<TrialBalance>('/fin/report/trial-balance', { params: query })

export const getLedger = (query: PeriodRange & { accountId: number }) =>
  apiClient.get<LedgerRow[]>('/fin/report/ledger', { params: query })

export const getAuxLedger = (query: PeriodRange & { dimension: AuxItemType; accountId?: number | null }) =>
  apiClient.get<AuxLedgerRow[]>('/fin/report/aux', { params: query })

export const getBalanceSheet = (period: Period) =>
  apiClient.get<BalanceSheet>('/fin/report/balance-sheet', { params: { period } })

export const getIncomeStatement = (period: Period) =>
  apiClient.get<IncomeStatement>('/fin/report/income', { params: { period } })

/** The months of the period's year. */
export const getIncomeTrend = (period: Period) =>
  apiClient.get<IncomeTrendPoint[]>('/fin/report/income/trend', { params: { period } })

export const getCashFlowStatement = (range: PeriodRange) =>
  apiClient.get<CashFlowStatement>('/fin/report/cash-flow', { params: range })
