/*
 * Puts the loan book on the web: employees ask for loans and follow them, and those with the
 * payment permission pay out and collect. Routes pick the row and pass the call on as the actor,
 * leaving status and amount checks to the book. Two events also reach the loans: an undone voucher
 * takes back a payout or repayment, and the handover of somebody's work stops that person's unpaid
 * loans.
 */
import type { EmployeeLoanDetail, LoanPayload } from '../../../../src/api/fin/loan.ts'
import { voucherOf, voucherUndone } from '../../../books/vouchers.ts'
import { seenBy } from '../../../dataScope.ts'
import { defineModule, type Call } from '../../../module.ts'
import { codeRule } from '../../../numbers.ts'
import { workHandedOver } from '../../hr/staff.ts'
import { asAllowed, ownDraft } from './applicants.ts'
import {
  draftLoan,
  loans,
  payLoan,
  repayLoan,
  showLoan,
  stopLoans,
  submitLoan,
  undoLoanPayment,
  type Payment,
} from './loanBook.ts'
import { expenseMenu } from './menu.ts'

const [adding, paying] = [{ perm: 'fin:loan:add' }, { perm: 'fin:loan:pay' }]
/** The claim form offers one's loans. */
const READ = ['fin:loan:list', 'fin:claim:add']

export default defineModule({
  name: 'fin',
  menus: expenseMenu({
    id: 7202,
    name: ['员工借款', 'Employee Loans'],
    path: 'loan',
    icon: 'PayCircleOutlined',
    perms: 'fin:loan:list',
    roles: ['staff', 'accountant', 'cashier'],
    buttons: {
      [adding.perm]: ['申请借款', 'Ask for loans'],
      [paying.perm]: ['付款和还款', 'Pay and collect'],
    },
    buttonRoles: { [paying.perm]: ['accountant', 'cashier'] },
  }),
  codeRules: { fin_loan: codeRule(['借款单', 'Employee loan'], 'LN') },
  listeners: [
    voucherUndone.listen(undoLoanPayment),
    workHandedOver.listen((by, { fromUserId }) => stopLoans(by, fromUserId)),
  ],

  // Without the payment permission the count is 0, whatever is waiting.
  dashboard: ({ db, can, say }) => ({
    todos: [
      {
        module: say('财务', 'Finance'),
        title: say('待付款的借款单', 'Loans to pay out'),
        count: can(paying.perm) ? db(loans).rows.filter(({ status }) => status === 'APPROVED').length : 0,
        level: 'normal',
        link: '/fin/loan?status=APPROVED',
      },
    ],
  }),

  routes({ db, get, post, del, resource }) {
    // Deleting and submitting both start here, so they share one check that the loan is visible to
    // the caller and passes as the caller's own draft.
    const draft = (call: Call) => ownDraft(call, 'loan', seenBy(call)(loans).get(call.id))
    resource('/fin/loan', loans, {
      only: ['list'],
      perms: { read: READ, write: adding.perm },
      search: ['loanNo', 'userName', 'purpose'],
      show: (loan) => showLoan(db, loan),
    })
    get<EmployeeLoanDetail>(
      '/fin/loan/:id',
      (call) => {
        const loan = seenBy(call)(loans).get(call.id)
        // The id is written last so that the position, counted from 1, wins over any id in the
        // spread parts. Each repayment shows its own voucher, not that of the payout.
        const repays = loan.repays.map((each, index) => ({ ...each, ...voucherOf(db, each), id: index + 1 }))
        return { ...showLoan(db, loan), repays }
      },
      { perm: READ },
    )
    post<number, LoanPayload>('/fin/loan', (call) => draftLoan(call, asAllowed(call, 'loan')).id, adding)
    // The draft check runs while the argument is built, so a refusal comes before anything is
    // removed.
    del('/fin/loan/:id', (call) => db(loans).remove([draft(call).id]), adding)
    // The answer is submitLoan's: true while the loan waits for approval, false when it was
    // approved at once.
    post<boolean>('/fin/loan/:id/submit', (call) => submitLoan(call, draft(call)), adding)
    // The payer acts on other people's loans, so the row comes from the whole table; payLoan
    // itself insists on APPROVED.
    post<void, Payment>(
      '/fin/loan/:id/pay',
      (call) => payLoan(call, db(loans).get(call.id), call.body),
      paying,
    )
    post<void, Payment & { amount: number }>(
      '/fin/loan/:id/repay',
      (call) => repayLoan(call, db(loans).get(call.id), call.body),
      paying,
    )
  },
})
