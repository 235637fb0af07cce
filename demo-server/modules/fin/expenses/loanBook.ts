/*
 * Keeps the employee loans and takes them from DRAFT through approval to PAID and finally CLEARED.
 * A loan is drafted, submitted, paid out and then repaid in one or more parts, and each step
 * checks the status it needs. Payout and cash repayment create vouchers whose ids stay on the loan
 * or the repayment, which is how an undone voucher finds what it has to take back. The repaid
 * total must equal the sum of the stored repayments, so both change together.
 */
import type { EmployeeLoan, LoanPayload, LoanRepayment } from '../../../../src/api/fin/loan.ts'
import { madeBy, userName, users, type Actor } from '../../../access.ts'
import { Refusal } from '../../../answers.ts'
import {
  attachVoucher,
  createVoucher,
  credit,
  debit,
  voucherOf,
  type StoredVoucher,
} from '../../../books/vouchers.ts'
import { isDate, now } from '../../../clock.ts'
import { limitSight } from '../../../dataScope.ts'
import { round2, sumOf } from '../../../money.ts'
import { nextNo } from '../../../numbers.ts'
import { defineTable, type Database } from '../../../state.ts'
import { instances, terminate } from '../../workflow/engine.ts'
import { startApproval } from '../../workflow/start.ts'
import { deptName } from '../names.ts'
import { moneyAccount } from '../treasury.ts'
import { applicantOf, expectStatus, ofApplicant } from './applicants.ts'

/**
 * Holds the voucher's id instead of its number, which is looked up when the loan is shown.
 */
type Repayment = Omit<LoanRepayment, 'id' | 'voucherNo'> & { voucherId: number }

export interface StoredLoan extends EmployeeLoan {
  repays: Repayment[]
  flowInstanceId?: number | null
}

export interface Payment {
  accountId: number | null
  date: string
}

export const loans = defineTable<StoredLoan>()

limitSight(loans, ofApplicant)

/**
 * Rounded because a raw difference carries floating-point noise: 1000.1 - 1000 comes out slightly
 * above 0.1, while callers compare the result with amounts and test it for zero.
 */
export const outstanding = ({ amount, repaidAmount }: StoredLoan) => round2(amount - repaidAmount)

export const showLoan = (db: Database, { repays: _repays, ...loan }: StoredLoan): EmployeeLoan => ({
  ...loan,
  ...voucherOf(db, loan),
})

export function draftLoan(by: Actor, input: LoanPayload): StoredLoan {
  const { db } = by
  const { loanDate, purpose } = input
  // Rounding comes before the check, so 0.004 becomes 0 and is refused. The negated comparison
  // also refuses NaN.
  const amount = round2(input.amount)
  if (!isDate(loanDate) || !(amount > 0))
    throw new Refusal('请填写日期和金额', 'Enter the date and the amount')
  const { userId, deptId } = applicantOf(by, input)
  return db(loans).insert({
    loanNo: nextNo(db, 'fin_loan'),
    userId,
    userName: userName(db, userId),
    deptName: deptName(db, deptId),
    loanDate,
    amount,
    purpose,
    repaidAmount: 0,
    repays: [],
    status: 'DRAFT',
    ...madeBy(by),
  })
}

/** Answers whether it waits for approval. */
export function submitLoan({ db }: Actor, loan: StoredLoan): boolean {
  if (!db(users).get(loan.userId).status) throw new Refusal('借款人已离职', 'The borrower has left')
  const submitted = startApproval(db, {
    kind: 'fin_loan',
    record: loan,
    documentNo: loan.loanNo,
    link: `/fin/loan?id=${loan.id}`,
    userId: loan.userId,
    details: [],
    // The row is fetched again by id when the approval ends; every outcome but APPROVED makes it a
    // draft that can be submitted anew.
    ended: ({ status }) => (db(loans).get(loan.id).status = status === 'APPROVED' ? 'APPROVED' : 'DRAFT'),
  })
  // Without an approval to wait for, the loan counts as approved at once and the caller gets
  // false.
  if (!submitted) loan.status = 'APPROVED'
  return loan.status === 'APPROVING'
}

/** Nothing is lent to somebody who leaves: what wasn't paid out is a draft again. */
export function stopLoans(by: Actor, userId: number): void {
  const own = by.db(loans).rows.filter((loan) => loan.userId === userId)
  for (const loan of own) {
    if (loan.status === 'APPROVING')
      terminate(by.db, by.db(instances).get(loan.flowInstanceId!), by.user, '申请人已离职')
    // An approved loan has no running approval to terminate, so its status is set back directly.
    // PAID and CLEARED loans stay, since that money has gone out.
    if (loan.status === 'APPROVED') loan.status = 'DRAFT'
  }
}

export function payLoan(by: Actor, loan: StoredLoan, { accountId, date }: Payment): void {
  // Checked before the voucher is made, so a refused payment leaves no entry in the books.
  expectStatus(loan, 'APPROVED')
  attachVoucher(by, loan, {
    sourceType: 'LOAN',
    sourceNo: loan.loanNo,
    voucherDate: date,
    summary: `${loan.userName}借款`,
    entries: [debit('EMPLOYEE_LOAN', loan.amount), credit(moneyAccount(by.db, accountId).id, loan.amount)],
  })
  Object.assign(loan, { status: 'PAID', payByName: by.user.nickname, payTime: now() })
}

export function repayLoan(by: Actor, loan: StoredLoan, input: Payment & { amount: number }): void {
  const amount = round2(input.amount)
  const left = outstanding(loan)
  expectStatus(loan, 'PAID')
  // With 510 outstanding, 510 passes and 510.01 is refused. Written as a negation so that NaN is
  // refused too.
  if (!(amount > 0 && amount <= left)) {
    throw new Refusal(
      `还款金额应大于 0 且不超过未还金额 ${left.toFixed(2)}`,
      `Repay more than 0 and at most the outstanding ${left.toFixed(2)}`,
    )
  }
  // Uses createVoucher, not attachVoucher, because the loan's own voucherId must go on pointing at
  // the payout. The new id goes into the repayment.
  const { id: voucherId } = createVoucher(by, {
    sourceType: 'LOAN',
    sourceNo: loan.loanNo,
    voucherDate: input.date,
    summary: `${loan.userName}归还借款`,
    entries: [debit(moneyAccount(by.db, input.accountId).id, amount), credit('EMPLOYEE_LOAN', amount)],
  })
  recordRepayment(loan, { method: 'CASH', repayDate: input.date, amount, voucherId })
}

/**
 * Checks neither status nor amount, so the caller must have done so. With 2490 of 3000 repaid,
 * another 510 leaves 0 and clears the loan.
 */
export function recordRepayment(loan: StoredLoan, repayment: Repayment): void {
  loan.repays.push(repayment)
  loan.repaidAmount = round2(loan.repaidAmount + repayment.amount)
  if (!outstanding(loan)) loan.status = 'CLEARED'
}

/** Whether the voucher paid the loan out or repaid some of it. */
export function undoLoanPayment({ db }: Actor, { id }: StoredVoucher): void {
  for (const loan of db(loans).rows) {
    // A shorter list means that the voucher was a repayment. The total is summed anew from what
    // remains, and a cleared loan goes back to PAID because something is owed again.
    const repays = loan.repays.filter(({ voucherId }) => voucherId !== id)
    if (repays.length < loan.repays.length) {
      Object.assign(loan, { repays, repaidAmount: sumOf(repays, ({ amount }) => amount), status: 'PAID' })
    }
    if (loan.voucherId !== id) continue
    // A payout can't be undone under existing repayments, which would then pay back money that was
    // never lent.
    if (loan.repaidAmount) {
      const { loanNo } = loan
      throw new Refusal(`${loanNo} 已有还款，请先冲销还款凭证`, `${loanNo}: reverse its repayments first`)
    }
    // Back to APPROVED, the status payLoan asks for, so the loan can be paid out again.
    Object.assign(loan, { status: 'APPROVED', payByName: null, payTime: null })
  }
}
