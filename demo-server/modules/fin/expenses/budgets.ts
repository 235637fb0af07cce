/*
 * Plans yearly budgets by account and department and compares them with what vouchers have booked.
 * A budget holds twelve monthly amounts, kept as an array and served as separate month fields.
 * Both listings choose their budgets through asked, and the execution listing then adds the
 * actuals that actualsOf gathers. The control mode is only stored here; submitClaim applies it
 * when a claim is submitted.
 */
import type { BudgetExecutionRow, BudgetLine, BudgetMonth } from '../../../../src/api/fin/budget.ts'
import type { BudgetControl } from '../../../../src/enums.ts'
import { Refusal } from '../../../answers.ts'
import { accountByCode, accounts } from '../../../books/accounts.ts'
import { period } from '../../../clock.ts'
import { defineModule, type Call } from '../../../module.ts'
import { round2, sumOf } from '../../../money.ts'
import type { Database } from '../../../state.ts'
import { accountName, deptName } from '../names.ts'
import { actualsOf, budgets, type StoredBudget } from './budgetBook.ts'
import { spentIn } from './claimBook.ts'
import { expenseMenu } from './menu.ts'

const perms = { read: 'fin:budget:list', write: 'fin:budget:edit' }

/**
 * A null department makes a budget for the whole company. The monthly amount is repeated for each
 * of the twelve months.
 */
const PLANNED: [code: string, deptId: number | null, monthly: number, BudgetControl, remark?: string][] = [
  ['660103', null, 1800, 'WARN', '展会与线上推广'],
  ['660105', 2, 4200, 'WARN'],
  ['660202', null, 1500, 'WARN'],
  ['660203', 15, 1500, 'WARN', '项目现场实施'],
  ['660204', 2, 2000, 'BLOCK', '超出须先追加预算'],
  ['660206', null, 6800, 'NONE'],
  ['6603', null, 5000, 'NONE'],
]

export default defineModule({
  name: 'fin',
  menus: expenseMenu({
    id: 7203,
    name: ['费用预算', 'Budgets'],
    path: 'budget',
    icon: 'FundOutlined',
    perms: perms.read,
    buttons: { [perms.write]: ['编制预算', 'Plan budgets'] },
  }),

  seed(db) {
    const year = Math.floor(period() / 100)
    // Last year is planned too, so that its vouchers have budgets to be measured against.
    for (const budgetYear of [year - 1, year]) {
      for (const [code, deptId, monthly, controlMode, remark = null] of PLANNED) {
        const [accountId, months] = [accountByCode(db, code).id, Array.from({ length: 12 }, () => monthly)]
        db(budgets).insert({ budgetYear, deptId, accountId, months, controlMode, remark })
      }
    }
  },

  routes({ db, get, resource }) {
    const reading = { perm: perms.read }
    get<BudgetLine[]>('/fin/budget', (call) => asked(call).map((budget) => show(db, budget)), reading)
    get<BudgetExecutionRow[]>(
      '/fin/budget/execution',
      (call) => asked(call).map((budget) => execution(call, budget)),
      reading,
    )
    resource('/fin/budget', budgets, {
      only: ['create', 'update', 'remove'],
      perms,
      labels: { budgetYear: ['年度', 'The year'], accountId: ['科目', 'The account'] },
      required: ['budgetYear', 'accountId'],
      check({ budgetYear, deptId = null, accountId, months }, old) {
        db(accounts).get(accountId!)
        // The length is tested as well because every() accepts an empty array. Zero is a valid
        // month, and a missing array fails at the first test.
        if (months?.length !== 12 || !months.every((amount) => amount >= 0)) {
          throw new Refusal('请填写 12 个月的预算', 'Enter the amounts of twelve months')
        }
        // A department left out counts as null, so it matches another budget for the whole
        // company. A company budget and a department budget on the same account are no twins and
        // may stand side by side.
        const isTwin = (other: StoredBudget) =>
          other.budgetYear === budgetYear && other.deptId === deptId && other.accountId === accountId
        // The budget being updated is skipped, or it would be refused as its own twin. On creation
        // there is no old row and nothing is skipped.
        if (db(budgets).rows.some((other) => other.id !== old?.id && isTwin(other))) {
          throw new Refusal('该年度、部门和科目已有预算', 'This year, department and account have a budget')
        }
      },
    })
  },
})

/**
 * Without a year the comparison is with NaN, which equals nothing, so the list is empty. The
 * department must match exactly: asking for one leaves out the budgets of the whole company and of
 * its branches.
 */
const asked = ({ db, query }: Call) =>
  db(budgets)
    .rows.filter(({ budgetYear }) => budgetYear === Number(query.year))
    .filter(({ deptId }) => !query.deptId || deptId === Number(query.deptId))
    .toSorted((a, b) => a.accountId - b.accountId)

const accountOf = (db: Database, { accountId }: StoredBudget) => ({
  accountCode: db(accounts).get(accountId).code,
  accountName: accountName(db, accountId),
})

/**
 * Spreads the months into fields named m01 to m12, so index 0 becomes m01. A budget for the whole
 * company shows its null department as 0.
 */
function show(db: Database, budget: StoredBudget): BudgetLine {
  const { months, deptId, ...fields } = budget
  const amounts = months.map((amount, index) => [`m${String(index + 1).padStart(2, '0')}`, amount])
  return {
    ...fields,
    ...accountOf(db, budget),
    ...(Object.fromEntries(amounts) as Record<BudgetMonth, number>),
    deptId: deptId ?? 0,
    deptName: deptName(db, deptId),
    total: sumOf(months, Number),
  }
}

function execution({ db, say }: Call, budget: StoredBudget): BudgetExecutionRow {
  // Only posted vouchers count here, unlike the check at submission, which also counts unposted
  // ones. For other vouchers the callback yields false, which actualsOf skips. spentIn puts a
  // claim's voucher in the month of the claim, not of its payment.
  const actuals = actualsOf(db, budget, (voucher) => voucher.status === 'POSTED' && spentIn(db, voucher))
  // The rate is a percentage, so 4500 spent of 6000 gives 75. It is null when nothing is budgeted,
  // which avoids dividing by zero.
  const [totalBudget, totalActual] = [sumOf(budget.months, Number), sumOf(actuals, Number)]
  return {
    budgetId: budget.id,
    ...accountOf(db, budget),
    deptName: deptName(db, budget.deptId) ?? say('全公司', 'Whole company'),
    budgets: budget.months,
    actuals,
    totalBudget,
    totalActual,
    rate: totalBudget ? round2((totalActual / totalBudget) * 100) : null,
  }
}
