import { round2, toNumber } from '@/utils/number'

/** The accounts that carry a department's running costs: overhead, selling and administration. */
export const DEPARTMENT_ACCOUNT_PREFIXES = ['5101', '6601', '6602']

/** What employees may claim on: financial expenses too. */
export const EXPENSE_ACCOUNT_PREFIXES = [...DEPARTMENT_ACCOUNT_PREFIXES, '6603']

export const outstandingOf = (loan: { amount?: number | null; repaidAmount?: number | null }): number =>
  round2(toNumber(loan.amount) - toNumber(loan.repaidAmount))
