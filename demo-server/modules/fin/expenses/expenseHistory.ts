/*
 * Fills the demo with loans and claims by playing them out on a timeline around today. The
 * builders return functions that take the actor, so a whole story can be handed to the scheduler
 * as one step, and that step schedules the approval and the payment that follow. Rows pass through
 * the same book functions that the routes call, so no status or voucher is written by hand here.
 */
import type { Actor } from '../../../access.ts'
import { accountByCode } from '../../../books/accounts.ts'
import { day } from '../../../clock.ts'
import type { Story } from '../../../story.ts'
import { approveFully } from '../../workflow/start.ts'
import { draftClaim, payClaim, submitClaim } from './claimBook.ts'
import { draftLoan, payLoan, repayLoan, submitLoan, type StoredLoan } from './loanBook.ts'

type Expense = [code: string, amount: number, remark: string]

const OWN = { userId: null, deptId: null }

export function expenseHistory({ db, on, after }: Story): void {
  // A function, not a constant, so that the date is the one on which the payment step runs.
  const payment = () => ({ accountId: accountByCode(db, '100201').id, date: day() })

  const enter = (by: Actor, remark: string, expenses: Expense[], loanId: number | null = null) =>
    draftClaim(by, {
      ...OWN,
      claimDate: day(),
      loanId,
      remark,
      items: expenses.map(([code, amount, text]) => ({
        expenseDate: day(-2),
        accountId: accountByCode(db, code).id,
        projectId: null,
        amount,
        remark: text,
      })),
    })

  const claim = (remark: string, expenses: Expense[], loanId?: number) => (by: Actor) => {
    const row = enter(by, remark, expenses, loanId)
    submitClaim(by, row)
    after(1, 'plan', 'accountant', () => approveFully(db, row))
    after(4, 'settle', 'shixin', (cashier) => payClaim(cashier, row, payment()))
  }

  const borrow = (amount: number, purpose: string, later?: (loan: StoredLoan) => void) => (by: Actor) => {
    const loan = draftLoan(by, { ...OWN, loanDate: day(), amount, purpose })
    submitLoan(by, loan)
    // payLoan refuses a loan that is not APPROVED, so the approval must be scheduled before the
    // payout.
    after(1, 'plan', 'accountant', () => approveFully(db, loan))
    after(3, 'settle', 'shixin', (cashier) => payLoan(cashier, loan, payment()))
    // Runs at once, while the loan is still unpaid, so whatever it schedules needs a delay longer
    // than the 3 days to the payout.
    later?.(loan)
  }

  // A trip of 640 for the fare and 2 nights gives two lines on the same account, 640 and 2 × 360 =
  // 720.
  const trip = (city: string, fare: number, nights: number, code = '660105'): Expense[] => [
    [code, fare, `${city}往返高铁票`],
    [code, nights * 360, `住宿 ${nights} 晚`],
  ]
  const repay = (days: number, loan: StoredLoan, amount: number) =>
    after(days, 'settle', 'shixin', (by) => repayLoan(by, loan, { ...payment(), amount }))
  // The trip costs 1410 + 3 × 360 = 2490, and the 510 repaid on day 20 makes up the 3000 borrowed.
  // The claim, entered on day 12, is paid 4 days later, ahead of that repayment.
  const settleTrip = (loan: StoredLoan) => {
    after(12, 'plan', 'weiran', claim('成都项目现场调试差旅费', trip('成都', 1410, 3, '660203'), loan.id))
    repay(20, loan, 510)
  }

  on(-75, 'plan', 'weiran', borrow(3000, '成都项目现场调试备用金', settleTrip))
  on(
    -25,
    'plan',
    'sales',
    borrow(5000, '行业展会备用金', (loan) => repay(14, loan, 2000)),
  )
  on(-2, 'plan', 'buyer', borrow(1500, '零星采购备用金'))
  on(-130, 'plan', 'huangzt', claim('南宁客户拜访差旅费', trip('南宁', 640, 2)))
  on(-52, 'plan', 'sales', claim('杭州客户拜访差旅费', trip('杭州', 242, 1)))
  on(-33, 'plan', 'zhouming', claim('经销商来访招待费', [['660204', 1280, '工作晚餐 6 人']]))
  on(-16, 'plan', 'maoyi', claim('办公用品', [['660202', 436.5, '打印纸和硒鼓']]))
  on(-2, 'plan', 'chenyue', claim('南京客户拜访差旅费', trip('南京', 199, 1)))
  on(0, 'plan', 'longfei', claim('合肥项目验收差旅费', trip('合肥', 356, 2, '660203')))
  // Entered but not submitted, which leaves one claim as a draft.
  on(0, 'sell', 'sales', (by) => enter(by, '宁波客户拜访差旅费', trip('宁波', 348, 1)))
}
