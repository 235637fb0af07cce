import type { ExpenseClaim, ExpenseClaimItem, ExpenseClaimItemPayload } from '@/api/fin/claim'
import type { EmployeeLoan } from '@/api/fin/loan'
import { generateRowKey } from '@/composables/useLineItems'
import { getTodayDate } from '@/utils/date'
import { outstandingOf } from '@/utils/fin/expense'
import { formatMoney, numberOrNull } from '@/utils/number'
import { text } from './texts'

/** A stored line, or what AI has read; `aiText` names an account that it couldn't match. */
export type LineSource = Partial<ExpenseClaimItem> & { aiText?: string }

export type ClaimLine = Omit<LineSource, 'amount'> & { key: string; amount: number | null }

export type ClaimFields = Partial<Omit<ExpenseClaim, 'userId'>> & {
  userId?: number | null
  items: ClaimLine[]
}

export const toLine = (source: LineSource = {}): ClaimLine => ({
  expenseDate: getTodayDate(),
  ...source,
  key: generateRowKey(),
  amount: numberOrNull(source.amount),
})

const isFilled = ({ accountId, amount, projectId, remark }: ClaimLine) =>
  Boolean(accountId || amount || projectId || remark?.trim())

/** Blank lines are left out, but a claim needs one. */
export const mustBeFilled = (line: ClaimLine, lines: ClaimLine[]): boolean =>
  isFilled(line) || (line === lines[0] && !lines.some(isFilled))

export const toItems = (lines: ClaimLine[]): ExpenseClaimItemPayload[] =>
  lines.filter(isFilled).map((line) => ({
    expenseDate: line.expenseDate || null,
    accountId: line.accountId ?? undefined,
    projectId: line.projectId ?? null,
    amount: line.amount!,
    remark: line.remark || null,
  }))

/** The claim's own loan stays on offer when it is no longer outstanding. */
export function loanOptions(
  loans: EmployeeLoan[],
  { loanId, loanNo }: Pick<ClaimFields, 'loanId' | 'loanNo'>,
) {
  const options = loans.map((loan) => ({
    value: loan.id,
    label: text('loanOption', {
      no: loan.loanNo,
      date: loan.loanDate,
      amount: formatMoney(outstandingOf(loan)),
    }),
  }))
  const isOffered = !loanId || loans.some(({ id }) => id === loanId)
  return isOffered ? options : [{ value: loanId, label: loanNo || String(loanId) }, ...options]
}
