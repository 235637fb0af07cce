/*
 * Loads one of three financial statements and lays it out in rows and columns. loadStatement asks
 * the API according to the kind and brings the answer into one shape, with its lines on the left.
 * pairRows joins the left and right halves into rows, columnsOf describes the columns, and
 * amountText formats a cell by the index that such a column carries. Only a balance sheet gets
 * columns for the right half.
 */
import {
  getBalanceSheet,
  getCashFlowStatement,
  getIncomeStatement,
  getIncomeTrend,
  type CashFlowLine,
  type IncomeTrendPoint,
  type ReportLine,
  type ReportMetric,
} from '@/api/fin/report'
import { loadAll } from '@/composables/useLoader'
import { formatPeriod, type Period } from '@/utils/fin/period'
import { translate } from '@/utils/i18n'
import { formatAmount } from '@/utils/scm/lines'

export const KINDS = {
  balance: { name: 'balanceSheet', tip: 'tipBalance' },
  income: { name: 'incomeStatement', tip: 'tipIncome' },
  cash: { name: 'cashFlow', tip: 'tipCash' },
} as const

export type StatementKind = keyof typeof KINDS

export interface StatementQuery {
  kind: StatementKind
  period: Period
  /** Only for the cash flow. */
  begin?: Period
}

/** Any of the three, with what it was asked for: its figures can't appear under another title or period. */
export interface Statement extends StatementQuery {
  left: ReportLine[]
  right?: ReportLine[]
  columns: string[]
  formNo?: string
  balanced?: boolean
  closingBalance?: number
  metrics?: ReportMetric[]
  trend?: IncomeTrendPoint[]
}

export type Side = 'left' | 'right'
export type StatementRow = { id: number } & Partial<Record<Side, ReportLine>>

export const text = (key: string, values?: Record<string, unknown>) => translate(`fin.report.${key}`, values)

export async function loadStatement(query: StatementQuery): Promise<Statement> {
  // Without a begin the range is the single month of the period.
  const { kind, period, begin = period } = query
  if (kind === 'cash') {
    const { lines, ...rest } = await getCashFlowStatement({ begin, end: period })
    const columns = [translate('common.field.amount')]
    return { ...query, ...rest, left: numberCashLines(lines), columns, formNo: text('cashFormNo') }
  }
  // Only an income statement has a trend, loaded together with its lines; a balance sheet leaves
  // that place undefined.
  const [{ rows, ...rest }, trend] = await loadAll([
    (kind === 'balance' ? getBalanceSheet : getIncomeStatement)(period),
    kind === 'income' ? getIncomeTrend(period) : undefined,
  ])
  return { ...query, ...rest, left: rows, trend }
}

export function numberCashLines(lines: CashFlowLine[]): ReportLine[] {
  let lineNo = 0
  return lines.map(({ amount, ...line }) =>
    amount == null ? { ...line, title: true, values: [] } : { ...line, lineNo: ++lineNo, values: [amount] },
  )
}

export const titleOf = (kind: StatementKind) => text(KINDS[kind].name)

export function periodText({ kind, period, begin = period }: StatementQuery): string {
  // A balance sheet is stated at the end of a period, so begin plays no part.
  if (kind === 'balance') return text('periodEnd', { period: formatPeriod(period) })
  if (begin === period) return formatPeriod(period)
  return text('periodRange', { begin: formatPeriod(begin), end: formatPeriod(period) })
}

/**
 * Titles, lines at level 0 and bold lines are kept whatever their values. For the rest one value
 * other than zero is enough to stay, and a line without values counts as zero.
 */
const isZeroLine = ({ title, level, bold, values }: ReportLine) =>
  !title && level > 0 && !bold && !values?.some(Number)

/**
 * Filters each half before pairing, so no gap is left where a line was hidden. Two lines on the
 * left and one on the right give two rows, the second without a right side. Ids are positions
 * after hiding, so a line may get another id when hideZero changes. A cash flow keeps its zero
 * lines, which have numbers of their own.
 */
export function pairRows({ kind, left, right = [] }: Statement, hideZero: boolean): StatementRow[] {
  const shown = (lines: ReportLine[]) =>
    hideZero && kind !== 'cash' ? lines.filter((line) => !isZeroLine(line)) : lines
  const [lefts, rights] = [shown(left), shown(right)]
  const length = Math.max(lefts.length, rights.length)
  return Array.from({ length }, (_, id) => ({ id, left: lefts[id], right: rights[id] }))
}

export function amountText(line: ReportLine | undefined, column: number): string {
  if (!line || line.title) return ''
  const value = line.values?.[column]
  // A zero is left blank on a plain line but written out on a bold one.
  return line.bold || Number(value) ? formatAmount(value) : ''
}

export interface StatementColumn {
  title: string
  side: Side
  role: 'name' | 'lineNo' | 'amount'
  /** Of an amount among the line's values. */
  index: number
}

/**
 * Cells are laid out in this order when printing and exporting. With two amounts a half has four
 * columns, so a balance sheet has eight; the other kinds have one half.
 */
export function columnsOf({ kind, columns }: Statement): StatementColumn[] {
  const half = (side: Side, name: string): StatementColumn[] => [
    { title: text(name), side, role: 'name', index: 0 },
    { title: text('lineNo'), side, role: 'lineNo', index: 0 },
    ...columns.map((title, index) => ({ title, side, role: 'amount' as const, index })),
  ]
  if (kind !== 'balance') return half('left', 'item')
  return [...half('left', 'assets'), ...half('right', 'liabilitiesEquity')]
}

export const ALIGNS = { name: undefined, lineNo: 'center', amount: 'right' } as const
