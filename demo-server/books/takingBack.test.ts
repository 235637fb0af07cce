/*
 * Checks on a started demo server that whatever a booking put into the ledger can be reversed and
 * then booked again. Each entry of the table first prepares its documents and hands back a
 * function that books; the parameterised test calls that function three times on one database and
 * reverses its vouchers after the first two. The audit of the books must find nothing after each
 * booking and each round of reversals. The last test does the same for a bill whose month gets
 * locked in between.
 */
import { expect, it } from 'vitest'
import { actor, type Actor } from '../access.ts'
import { day, monthDay, period } from '../clock.ts'
import { applyAdvance, recordAdvance } from '../modules/fin/advanceBook.ts'
import { writeOffBadDebt } from '../modules/fin/bills.ts'
import { draftClaim, expenseClaims, payClaim } from '../modules/fin/expenses/claimBook.ts'
import { draftLoan, loans, payLoan, repayLoan } from '../modules/fin/expenses/loanBook.ts'
import { createSettlement, makeSettlementVoucher } from '../modules/fin/settlementBook.ts'
import { confirmPayroll, generatePayroll, payPayroll } from '../modules/hr/payrollBook.ts'
import { closeMonth } from '../modules/pm/accounting.ts'
import { startServer } from '../testing.ts'
import { accountByCode } from './accounts.ts'
import { auditBooks } from './audit.ts'
import { cancelBill, makeBillVoucher, raiseBill } from './bills.ts'
import { firstOpenPeriod, lockPeriod } from './periods.ts'
import { reverseVoucher, stepVoucher, vouchers } from './vouchers.ts'

const money = { partnerId: 1, method: 'BANK', currency: 'CNY', exchangeRate: null, remark: '' } as const

/** Each makes something ready and answers what is booked then, and taken back by its voucher. */
const BOOKINGS: Record<string, (by: Actor) => () => unknown> = {
  'a bill'(by) {
    const { id } = sale(by)
    return () => makeBillVoucher(by, id)
  },
  'a receipt with an advance'(by) {
    const row = receive(by, sale(by).id)
    return () => makeSettlementVoucher(by, row)
  },
  'a write-off'(by) {
    const bill = sale(by)
    // Posted during preparation, so the bill's own voucher is older than the ones the test counts
    // and reverses; only the write-off is taken back.
    stepVoucher(by, makeBillVoucher(by, bill.id).id, 'audit', 'post')
    return () => writeOffBadDebt(by, bill, { amount: 40, date: day(), reason: '破产' })
  },
  'an applied advance'(by) {
    const bill = sale(by)
    makeBillVoucher(by, bill.id)
    const advance = recordAdvance(by, {
      ...money,
      kind: 'RECEIPT',
      accountId: bank(by),
      advanceDate: day(),
      amount: 60,
    })
    return () => applyAdvance(by, advance, day(), [{ billId: bill.id, amount: 60 }])
  },
  'a paid claim that repays a loan'(by) {
    const { loan, payment } = borrow(by)
    // The claim of 150 is 50 more than the loan of 100, so the loan alone does not cover it.
    const item = { expenseDate: day(), accountId: accountByCode(by.db, '660203').id, projectId: null }
    const { id } = draftClaim(by, {
      ...OWN,
      claimDate: day(),
      loanId: loan.id,
      remark: null,
      items: [{ ...item, amount: 150, remark: null }],
    })
    // Sets the status straight in the table, without going through an approval.
    const claim = by.db(expenseClaims).update(id, { status: 'APPROVED' })
    return () => payClaim(by, claim, payment)
  },
  'a repaid loan'(by) {
    const { loan, payment } = borrow(by)
    return () => repayLoan(by, loan, { ...payment, amount: 100 })
  },
  'a paid payroll'(by) {
    const run = generatePayroll(by, period())
    confirmPayroll(by, run)
    return () => payPayroll(by, run, { payDate: day(), accountId: bank(by) })
  },
  "a project's month": (by) => () => closeMonth(by, period()),
}

/**
 * The table above reads this and the helpers below only inside functions that run after the module
 * has loaded; used directly in its literal, they would not be initialised yet.
 */
const OWN = { userId: null, deptId: null }
const bank = ({ db }: Actor) => accountByCode(db, '100201').id
const receivable = {
  kind: 'AR',
  partnerId: 1,
  sourceType: 'SALES_OUT',
  amount: 100,
  taxAmount: 11.5,
} as const
const sale = (by: Actor) => raiseBill(by, receivable)

/**
 * Of the 90 received, 70 settles the bill and the other 20 is left as an advance.
 */
const receive = (by: Actor, billId: number) =>
  createSettlement(by, {
    ...money,
    kind: 'RECEIPT',
    settleDate: day(),
    accountId: bank(by),
    items: [{ billId, amount: 70 }],
    totalAmount: 90,
    toAdvance: true,
  })

function borrow(by: Actor) {
  const draft = draftLoan(by, { ...OWN, loanDate: day(), amount: 100, purpose: '出差' })
  const loan = by.db(loans).update(draft.id, { status: 'APPROVED' })
  const payment = { accountId: bank(by), date: day() }
  payLoan(by, loan, payment)
  return { loan, payment }
}

it.each(Object.entries(BOOKINGS))('%s can be booked anew once its voucher is reversed', async (_, ready) => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const { db } = server
  const by = actor(db, 'admin')
  const book = ready(by)
  for (let turn = 0; turn < 2; turn++) {
    const before = db(vouchers).rows.length
    book()
    // A copy taken before the loop, so the reversals that the loop appends to the table are not
    // reversed themselves.
    const made = db(vouchers).rows.slice(before)
    // Without this, a booking that made no voucher would pass, as the loop below would have
    // nothing to do.
    expect(made).not.toEqual([])
    expect(auditBooks(db)).toEqual([])
    for (const { id } of made) {
      // Only a posted voucher can be reversed, and posting needs an audited one, hence both steps
      // in this order.
      stepVoucher(by, id, 'audit', 'post')
      reverseVoucher(by, id)
    }
    expect(auditBooks(db)).toEqual([])
  }
  // Deleting a reversal makes its original count again. The first one must be refused, because its
  // document has been booked anew since.
  const [mistake] = db(vouchers).rows.filter(({ reversalOf }) => reversalOf)
  expect(await call(`DELETE /fin/voucher/${mistake!.id}`)).toMatchObject({ code: 400 })
  book()
  expect(auditBooks(db)).toEqual([])
})

it('books a bill of a closed month anew in an open one', async () => {
  const { db } = (await startServer()).server
  const by = actor(db, 'admin')
  const bill = raiseBill(by, { ...receivable, sourceType: 'TICKET', billDate: monthDay(-1, 5) })
  const { id } = makeBillVoucher(by, bill.id)
  stepVoucher(by, id, 'audit', 'post')
  // Locks month after month, oldest first, until the current one is the first open, so today's
  // date can still be booked.
  while (firstOpenPeriod(db) < period()) lockPeriod(by, firstOpenPeriod(db))
  expect(() => cancelBill(by, bill.id)).toThrow('红字冲销')
  reverseVoucher(by, id)
  // The bill is dated last month, but its reversal is dated today, and a new voucher may not be
  // earlier than that reversal.
  expect(makeBillVoucher(by, bill.id).voucherDate).toBe(day())
  expect(auditBooks(db)).toEqual([])
})
