/*
 * Connects the payroll with the rest of the server: menu, numbering, approval process, month-end
 * check, to-do list, demo history and routes. Reading goes through `seenBy`, so rows and totals
 * cover the people within the caller's data scope. Actions on a whole run pass through `whole`,
 * which refuses anybody who can't see everyone on it. The calculation, the status checks and the
 * payroll's own vouchers are left to the functions of the payroll book.
 */
import type { PayrollAdjustment, PayrollPayment, PayrollRun } from '../../../src/api/hr/payroll.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { accountByCode } from '../../books/accounts.ts'
import { createVoucher, credit, debit, voucherOf, voucherUndone } from '../../books/vouchers.ts'
import { day, period } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { codeRule } from '../../numbers.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { check, monthChecked } from '../fin/monthEnd.ts'
import { approver, flow, role, user } from '../workflow/design.ts'
import { payGroup } from './menuGroups.ts'
import {
  accruePayroll,
  adjustItem,
  confirmPayroll,
  generatePayroll,
  itemsOf,
  monthText,
  payPayroll,
  payrollItems,
  payrolls,
  removePayroll,
  showPayroll,
  unconfirmPayroll,
  unpayPayroll,
  type StoredPayroll,
} from './payrollBook.ts'
import { refuseOwnPay } from './salaryBook.ts'
import { employeeRemoving, employees } from './staff.ts'

const needs = (action: string) => ({ perm: `hr:payroll:${action}` })

export default defineModule({
  name: 'hr',
  menus: {
    '/hr': [
      payGroup({
        id: 8301,
        name: ['工资核算', 'Payroll'],
        path: 'payroll',
        component: 'hr/payroll/index',
        icon: 'AccountBookOutlined',
        perms: 'hr:payroll:list',
        roles: ['hr', 'gm', 'cashier'],
        buttons: {
          'hr:payroll:add': ['生成工资表', 'Generate'],
          'hr:payroll:edit': ['调整', 'Adjust'],
          'hr:payroll:confirm': ['确认', 'Confirm'],
          'hr:payroll:pay': ['发放', 'Pay'],
          'hr:payroll:remove': ['删除', 'Delete'],
        },
        buttonRoles: {
          'hr:payroll:add': ['hr'],
          'hr:payroll:edit': ['hr'],
          'hr:payroll:confirm': ['hr'],
          'hr:payroll:pay': ['hr', 'cashier'],
          'hr:payroll:remove': ['hr'],
        },
      }),
    ],
  },
  codeRules: {
    hr_payroll: codeRule(['工资表', 'Payroll'], 'GZ', {
      dateFormat: 'YYYYMM',
      seqLength: 2,
      resetCycle: 'MONTH',
    }),
  },
  processes: [
    {
      key: 'hr_payroll',
      name: '工资表审批',
      category: 'HR',
      icon: 'AccountBookOutlined',
      document: '工资表',
      perm: 'hr:payroll:list',
      unpublished: true,
      variables: [
        { field: 'headcount', label: '人数', type: 'NUMBER' },
        { field: 'grossTotal', label: '应发合计', type: 'NUMBER' },
        { field: 'netTotal', label: '实发合计', type: 'NUMBER' },
      ],
      flow: flow(approver('财务复核', user('yuhong')), approver('总经理审批', role('gm'))),
    },
  ],

  listeners: [
    voucherUndone.listen(unpayPayroll),
    monthChecked.listen(({ db }, { period: month, checks }) => {
      const run = db(payrolls).rows.find((each) => each.period === month)
      // A month without a run counts as not accrued, just like one whose run has no voucher yet.
      const isAccrued = run && voucherOf(db, run.accrual).voucherId
      checks.push(
        check(
          'WARN',
          ['工资计提', 'Payroll accrual'],
          !isAccrued && ['本期工资尚未计提', "The month's pay is not accrued"],
        ),
      )
    }),
    employeeRemoving.listen(({ db }, { id }) => {
      // Items of drafts count too. `accruePayroll` looks up the employee of each item to find the
      // department, so a person on a payroll has to remain.
      if (db(payrollItems).rows.some(({ employeeId }) => employeeId === id)) {
        throw new Refusal('员工已有工资记录，不能删除', 'The employee is on a payroll')
      }
    }),
  ],

  // Plays the past months through the same functions as the routes, so the demo data get real
  // items and vouchers.
  history({ monthly, after }) {
    const thisMonth = period()
    monthly(31, 'book', 'hr', (by, turn) => {
      // Trade begins with the second month, and this month's payroll is left to whoever tries the page.
      if (!turn || period() === thisMonth) return
      const run = generatePayroll(by, period())
      confirmPayroll(by, run)
      // The payment is put off to a later step by another user; by then the run has to be
      // confirmed, or `payPayroll` refuses it.
      after(10, 'settle', 'shixin', (cashier) => payOut(cashier, run))
    })
  },

  dashboard({ db, can, say }) {
    const steps = [
      ['DRAFT', 'hr:payroll:confirm', say('工资表待确认', 'Payrolls to confirm')],
      ['CONFIRMED', 'hr:payroll:pay', say('工资待发放', 'Payrolls to pay')],
    ] as const
    return {
      todos: steps.flatMap(([status, perm, title]) => {
        // A count of 0 is falsy, so a step with nothing waiting gives no entry, and neither does
        // one the user has no permission for.
        const count = db(payrolls).rows.filter((run) => run.status === status).length
        return count && can(perm)
          ? { module: say('人事', 'HR'), title, count, level: 'normal' as const, link: '/hr/payroll' }
          : []
      }),
    }
  },

  routes({ db, get, post, put, del }) {
    get(
      '/hr/payroll',
      (call) => {
        const { query } = call
        // The year is matched as the beginning of the period: 2025 finds 202501 to 202512. Without
        // a year all runs stay in.
        const runs = db(payrolls).rows.filter((each) => String(each.period).startsWith(query.year ?? ''))
        // The totals are worked out from the visible items before the items themselves are dropped
        // from the list.
        const shown = runs.map((each) => ({ ...showPayroll(seenBy(call), each), items: undefined }))
        return toPage(
          shown.sort((a, b) => b.period - a.period),
          query,
        )
      },
      needs('list'),
    )
    get<PayrollRun>(
      '/hr/payroll/:id',
      (call) => {
        const shown = showPayroll(seenBy(call), db(payrolls).get(call.id))
        // The keyword narrows the items alone; headcount and totals still stand for everybody the
        // caller may see.
        const items = shown.items.filter((item) => isFound(call.query.keyword, item.empNo, item.employeeName))
        return { ...shown, items }
      },
      needs('list'),
    )
    // The check of the data scope follows the generation here, because the items it counts don't
    // exist earlier.
    post<number>(
      '/hr/payroll/generate',
      (call) => whole(call, generatePayroll(call, Number(call.body.period))).id,
      needs('add'),
    )
    put<void, PayrollAdjustment>(
      '/hr/payroll/item/:id',
      (call) => {
        // Read through the narrowed database, so the item of somebody outside the data scope can't
        // be reached by its id.
        const item = seenBy(call)(payrollItems).get(call.id)
        // Has to come before `adjustItem`, which writes to the item straight away. An employee
        // without an account never matches the caller.
        if (db(employees).find(item.employeeId)?.userId === call.user.id) refuseOwnPay()
        adjustItem(db, item, call.body)
      },
      needs('edit'),
    )
    // `whole(call)` is evaluated as an argument, so its refusal comes before anything is changed.
    // The same holds for the routes below.
    post<boolean>('/hr/payroll/:id/confirm', (call) => confirmPayroll(call, whole(call)), needs('confirm'))
    post('/hr/payroll/:id/unconfirm', (call) => unconfirmPayroll(call, whole(call)), needs('confirm'))
    post('/hr/payroll/:id/accrual', (call) => accruePayroll(call, whole(call)), needs('confirm'))
    post<void, PayrollPayment>(
      '/hr/payroll/:id/pay',
      (call) => payPayroll(call, whole(call), call.body),
      needs('pay'),
    )
    del('/hr/payroll/:id', (call) => removePayroll(db, whole(call)), needs('remove'))
  },
})

/** What is done with a payroll is done for all who are on it. */
function whole(call: Call<unknown>, run = call.db(payrolls).get(call.id)): StoredPayroll {
  // The narrowed view is a part of the full one, so comparing the counts is enough: with 12 of 30
  // items visible the action is refused.
  if (itemsOf(seenBy(call), run).length < itemsOf(call.db, run).length)
    throw new Refusal(
      '工资表包含你的数据权限以外的员工',
      'There are people outside your data scope on the payroll',
    )
  return run
}

/** The wages, and with them the insurance and the housing fund. */
function payOut(by: Actor, run: StoredPayroll): void {
  const accountId = accountByCode(by.db, '100201').id
  payPayroll(by, run, { payDate: day(), accountId })
  // Read after the payment, whose voucher has put the employees' share into withheld pay; the
  // debit of `personalTotal` below takes it out again.
  const { items, personalTotal, companyTotal } = showPayroll(by.db, run)
  // Settles what both vouchers of the run left owing. With 2,600 insurance and 500 housing fund
  // from the employer and 1,550 withheld from the employees, 4,650 leaves the account.
  createVoucher(by, {
    sourceType: 'MANUAL',
    summary: `缴纳 ${monthText(run)}社保和公积金`,
    attachmentCount: 2,
    entries: [
      debit(
        'SOCIAL_INSURANCE',
        sumOf(items, (item) => item.socialCompany),
      ),
      debit(
        'HOUSING_FUND',
        sumOf(items, (item) => item.housingCompany),
      ),
      debit('WITHHELD_PAY', personalTotal),
      credit(accountId, personalTotal + companyTotal),
    ],
  })
}
