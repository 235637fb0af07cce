// The accountant's months: running costs, posting, taxes and the close.
import type { Actor } from '../../access.ts'
import { accountByCode } from '../../books/accounts.ts'
import { makeBillVoucher } from '../../books/bills.ts'
import { makeCostVoucher } from '../../books/costs.ts'
import {
  balanceOf,
  createVoucher,
  credit,
  debit,
  stepVoucher,
  type EntryInput,
} from '../../books/vouchers.ts'
import { day, period, periodOf } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { approveFully } from '../workflow/start.ts'
import { billsWithoutVoucher, closeMonth, lastDayOf, transferVat, vouchersOfPeriod } from './monthEnd.ts'
import { monthResult } from './statements.ts'

/**
 * The other side of all running costs and payments below.
 */
const BANK = '100201'
/**
 * payEstimates clears from this account what the cost vouchers of the month before left on it.
 */
const ESTIMATED = '2204'
const DEPTS = { sales: 2, purchasing: 5, finance: 12, personnel: 13, development: 14 }
/**
 * The accounts that payDebts empties. accrue credits the last of them, 222107, with income tax.
 */
const TAXES = ['222102', '222103', '222104', '222105', '222106', '222107']

export default defineModule({
  name: 'fin',

  history({ on, monthly, between, pick }) {
    // Read once, when the history is set up. The tasks below call period(-1) again whenever they
    // run.
    const lastMonth = period(-1)
    // The amount is a function, so it is worked out anew at each run. Without departments the
    // entry carries none.
    const spend = (date: number, summary: string, code: string, amount: () => number, depts?: number[]) =>
      monthly(date, 'book', 'accountant', (by) =>
        book(by, summary, [code, BANK], amount(), { deptId: depts && pick(depts) }),
      )

    spend(3, '支付办公室房租及物业费', '660206', () => 6800)
    // The bounds are in hundredths, which gives amounts from 600 to 1600 with cents.
    spend(9, '购买办公用品', '660202', () => between(60_000, 160_000) / 100, Object.values(DEPTS))
    spend(14, '支付展会及推广费', '660103', () => between(10, 30) * 100)
    spend(17, '支付客户拜访差旅费', '660105', () => between(1200, 3200), [DEPTS.sales])
    spend(21, '支付短期借款利息', '660301', () => 4312.5)
    monthly(12, 'book', 'accountant', payDebts)
    monthly(25, 'book', 'accountant', payEstimates)

    // The order counts: bills and stock movements are booked first, the income tax is reckoned on
    // the result, and the last postAll takes in the tax voucher that accrue has just made.
    monthly(31, 'close', 'accountant', (by) => {
      keepBooks(by, day())
      accrue(by)
      postAll(by, period())
    })
    // Skips the first turn, and leaves the month before the set-up date open: only months earlier
    // than lastMonth are finished.
    monthly(8, 'close', 'yuhong', (by, turn) => turn > 0 && period(-1) < lastMonth && finish(by, period(-1)))
    // The last days' documents still wait for the accountant.
    on(-3, 'close', 'accountant', (by) => keepBooks(by, day()))
  },
})

function book(
  by: Actor,
  summary: string,
  [debited, credited]: [string, string],
  amount: number,
  { deptId, voucherDate }: { deptId?: number; voucherDate?: string } = {},
): void {
  // Nothing is booked for zero or less, so a month with a loss gets no income tax and a month
  // without estimates no payment.
  if (round2(amount) <= 0) return
  const idOf = (code: string) => accountByCode(by.db, code).id
  // The same amount stands on both sides, so the voucher balances. The department goes with the
  // debit only.
  const entries = [debit(idOf(debited), amount, { deptId }), credit(idOf(credited), amount)]
  createVoucher(by, { sourceType: 'MANUAL', voucherDate, summary, attachmentCount: 1, entries })
}

/** Brings the month's bills and stock movements into the ledger. */
function keepBooks(by: Actor, voucherDate: string): void {
  // Vouchers are made from the bills and the stock movements before anything is posted, so that
  // postAll finds them. It posts only what is dated up to voucherDate.
  const { db } = by
  const month = periodOf(voucherDate)
  for (const { id } of billsWithoutVoucher(db, month)) makeBillVoucher(by, id)
  makeCostVoucher(by, voucherDate)
  postAll(by, month, voucherDate)
}

/** The goods that came without a document. */
function payEstimates(by: Actor): void {
  const { id } = accountByCode(by.db, ESTIMATED)
  // Only cost vouchers count, so payments booked on the same account by hand don't reduce the sum.
  // Credits of 900 and debits of 200 lead to a payment of 700.
  const received = vouchersOfPeriod(by.db, period(-1)).filter(({ sourceType }) => sourceType === 'COST')
  const own = received.flatMap(({ entries }) => entries.filter(({ accountId }) => accountId === id))
  book(
    by,
    '支付上月暂估货款',
    [ESTIMATED, BANK],
    sumOf(own, (entry) => entry.credit - entry.debit),
  )
}

/**
 * The status is read anew at each step, so a voucher that one step has moved on can take the next
 * in the same pass. Posted vouchers match none of the steps. Dates are compared as text, which
 * works as they are written year first.
 */
function postAll(by: Actor, month: number, until = lastDayOf(month)): void {
  for (const voucher of vouchersOfPeriod(by.db, month)) {
    if (voucher.voucherDate > until) continue
    if (voucher.status === 'APPROVING') approveFully(by.db, voucher)
    if (voucher.status === 'DRAFT') stepVoucher(by, voucher.id, 'audit')
    if (voucher.status === 'AUDITED') stepVoucher(by, voucher.id, 'post')
  }
}

/**
 * Posts what is still waiting before it asks for the month's result, then books 15% of it: a net
 * of 10,000 gives 1,500.
 */
function accrue(by: Actor): void {
  postAll(by, period())
  book(by, '计提企业所得税', ['6801', '222107'], monthResult(by.db, period()).net * 0.15)
}

/**
 * Pays the credit balance of each tax account in one voucher. A balance of -120 is debited with
 * 120, and one on the debit side with 0, so that it doesn't lessen the payment of the others. If
 * nothing is owed, no voucher is made.
 */
function payDebts(by: Actor): void {
  const { db } = by
  const taxes: EntryInput[] = TAXES.map((code) =>
    debit(accountByCode(db, code).id, Math.max(0, -balanceOf(db, code))),
  )
  const total = sumOf(taxes, (entry) => entry.debit!)
  const entries = [...taxes, credit(accountByCode(db, BANK).id, total)]
  if (total) createVoucher(by, { sourceType: 'MANUAL', summary: '缴纳上月税费', attachmentCount: 1, entries })
}

/**
 * Each step needs the one before: the VAT transfer counts output tax only from posted vouchers,
 * the transfer itself must then be posted, and closeMonth refuses a month with unposted vouchers.
 */
function finish(by: Actor, month: number): void {
  keepBooks(by, lastDayOf(month))
  transferVat(by, month, { cityRate: 7, eduRate: 3, localRate: 2 })
  postAll(by, month)
  closeMonth(by, month)
}
