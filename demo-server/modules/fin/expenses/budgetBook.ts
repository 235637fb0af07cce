import type { BudgetPayload } from '../../../../src/api/fin/budget.ts'
import { accounts } from '../../../books/accounts.ts'
import { originOf, vouchers, type StoredVoucher } from '../../../books/vouchers.ts'
import { isWithinDept } from '../../../dataScope.ts'
import { round2 } from '../../../money.ts'
import { defineTable, type Database, type Row } from '../../../state.ts'

export type StoredBudget = Row & BudgetPayload

export const budgets = defineTable<StoredBudget>()

/** A budget covers its account's subaccounts and its department's branches. */
export const covers = (db: Database, budget: StoredBudget, accountId: number, deptId?: number | null) =>
  db(accounts).get(accountId).code.startsWith(db(accounts).get(budget.accountId).code) &&
  (!budget.deptId || isWithinDept(db, deptId ?? null, budget.deptId))

/** What vouchers have booked on the budget, month by month. `periodOf` gives the one that bears a voucher, if any does. */
export function actualsOf(
  db: Database,
  budget: StoredBudget,
  periodOf: (voucher: StoredVoucher) => number | false,
): number[] {
  const sign = db(accounts).get(budget.accountId).direction === 'DEBIT' ? 1 : -1
  const months = budget.months.map(() => 0)
  for (const voucher of db(vouchers).rows) {
    const { sourceType, entries } = voucher
    const period = sourceType !== 'CLOSE' && periodOf(voucher)
    if (!period || Math.floor(period / 100) !== budget.budgetYear) continue
    for (const { accountId, deptId, debit, credit } of entries) {
      // What a project takes over was spent all the same, also when the project gives it back.
      if (credit && originOf(db, voucher) === 'PROJECT') continue
      if (covers(db, budget, accountId, deptId)) months[(period % 100) - 1]! += sign * (debit - credit)
    }
  }
  return months.map(round2)
}
