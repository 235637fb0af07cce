/*
 * Runs the end of a month against a started server and compares what different parts of the books
 * say about the same money. Calls go through the API as a signed-in user, while vouchers, bills
 * and balances are also made and read directly in the server's database. The date passed to
 * startServer decides which months are current, last and open. Within a test the steps build on
 * each other: vouchers are posted, transferred, closed and reopened in a fixed order, and later
 * amounts depend on earlier ones.
 */
import { expect, it } from 'vitest'
import type { InventoryAnalysis, StockAgeAnalysis } from '../../../src/api/fin/analysis.ts'
import type { PageResult } from '../../../src/api/client.ts'
import type { BillAging } from '../../../src/api/fin/bill.ts'
import type { CloseCheckItem, VatTransfer } from '../../../src/api/fin/period.ts'
import type { AuxLedgerRow } from '../../../src/api/fin/report.ts'
import { actor } from '../../access.ts'
import { accountFor } from '../../books/accounts.ts'
import { auditBooks } from '../../books/audit.ts'
import { bills, raiseBill } from '../../books/bills.ts'
import { firstOpenPeriod } from '../../books/periods.ts'
import { stockValues } from '../../books/stockTables.ts'
import {
  balanceOf,
  createVoucher,
  credit,
  debit,
  stepVoucher,
  type EntryInput,
} from '../../books/vouchers.ts'
import { day, monthDay, period, periodOf } from '../../clock.ts'
import { sumOf } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { rates } from './currency.ts'
import { invoices } from './invoiceBook.ts'
import { trialBalance } from './ledger.ts'
import { vouchersOfPeriod } from './monthEnd.ts'
import { balanceSheet, cashFlow, incomeStatement, monthResult } from './statements.ts'

/**
 * The statements want a way to choose the language; this one takes the Chinese text.
 */
const say = (zh: string) => zh

// The January date makes December the month to close, which also hands on the year's profit. The
// July date closes an ordinary month, from the 31st of a month that is longer than the one before.
it.each(['2027-01-02', '2027-07-31'])(
  'closes and reopens last month on %s, always in balance',
  async (now) => {
    const { server, call, signIn } = await startServer({ now })
    const { db } = server
    const [by, month] = [actor(db, 'accountant'), period(-1)]
    // Checks that all three statements balance, and returns the values of balance sheet and income
    // statement, so that they can be compared before the close, after it and after reopening.
    const figures = () => {
      const range = { begin: period(-14), end: month }
      const sheet = balanceSheet({ db, say }, month)
      expect([sheet, trialBalance(db, range), cashFlow({ db, say }, range)]).toMatchObject(
        Array.from({ length: 3 }, () => ({ balanced: true })),
      )
      return [...sheet.rows, ...sheet.right, ...incomeStatement({ db, say }, month).rows].map(
        ({ values }) => values,
      )
    }
    // Takes drafts through both steps at once; vouchers in any other status are left alone.
    const postDrafts = () => {
      for (const { id, status } of vouchersOfPeriod(db, month)) {
        if (status === 'DRAFT') stepVoucher(by, id, 'audit', 'post')
      }
    }
    // Within this test the name hides the imported table of currency rates.
    const rates = { cityRate: 7, eduRate: 3, localRate: 2 }
    const transfer = () => call<VatTransfer>(`POST /fin/period/${month}/vat`, rates)
    await signIn('accountant')

    expect(firstOpenPeriod(db)).toBe(month)
    expect(sumOf([-1, -2, -3, -4, -5, -6], (back) => monthResult(db, period(back)).net)).toBeGreaterThan(0)
    // A large output tax makes sure that there is something to pay, whatever the month's own bills
    // come to.
    const entries = [debit('CASH', 500_000), credit('OUTPUT_VAT', 500_000)]
    createVoucher(by, { sourceType: 'MANUAL', voucherDate: monthDay(-1, 5), entries })
    // Output tax counts only once its voucher is posted.
    postDrafts()
    // null is no number, so the transfer is refused before anything is booked.
    expect((await call(`POST /fin/period/${month}/vat`, { ...rates, eduRate: null })).code).toBe(400)
    const { payable, surcharge } = (await transfer()).data
    // 7, 3 and 2 percent make 12. Each levy is rounded by itself, so the sum may be a cent or so
    // off.
    expect(surcharge).toBeCloseTo(payable * 0.12, 1)
    // The first transfer is still a draft but already counts, so nothing is left for a second.
    expect((await transfer()).data.voucherId).toBeNull()
    // That same draft keeps the month from being closed until it is posted.
    expect((await call(`POST /fin/period/${month}/close`)).msg).toContain('未记账')
    postDrafts()
    // The account keeps the tax on suppliers' bills up to this month, less the tax on invoices
    // certified by then.
    expect(balanceOf(db, '222101', month), 'what is not certified yet').toBeCloseTo(
      sumOf(db(bills).rows, ({ kind, taxAmount, billDate }) =>
        kind === 'AP' && periodOf(billDate) <= month ? taxAmount : 0,
      ) -
        sumOf(db(invoices).rows, ({ certifyPeriod, taxAmount }) =>
          certifyPeriod && certifyPeriod <= month ? taxAmount : 0,
        ),
      2,
    )
    // Taken just before the close, as the state that reopening has to bring back.
    const [before, unclosed] = [figures(), balanceOf(db, '6', month)]

    // Months close in order: the current one has to wait for the last.
    expect((await call(`POST /fin/period/${period()}/close`)).msg).toContain('请先结账')
    await call(`POST /fin/period/${month}/close`)
    expect(balanceOf(db, '6', month)).toBe(0)
    // The year's profit stays on its account from month to month and leaves it only in December,
    // so it is zero just then.
    expect(balanceOf(db, '4103', month) === 0).toBe(month % 100 === 12)
    // The carry-forward empties the profit and loss accounts, yet no figure in the statements may
    // change.
    expect(figures()).toEqual(before)

    await call(`POST /fin/period/${month}/reopen`)
    expect(balanceOf(db, '6', month)).toBe(unclosed)
    expect(figures()).toEqual(before)
    expect(auditBooks(db)).toEqual([])
  },
)

it("transfers each month's own tax once, less what an earlier month left to deduct", async () => {
  const { server, call, signIn } = await startServer({ now: '2026-12-27' })
  const { db } = server
  const [by, thisMonth, lastMonth] = [actor(db, 'accountant'), period(), period(-1)]
  const transfer = async (month: number) => {
    const rates = { cityRate: 7, eduRate: 3, localRate: 2 }
    return (await call<VatTransfer>(`POST /fin/period/${month}/vat`, rates)).data
  }
  // Makes a voucher and posts it at once, as only posted tax counts in the next transfer.
  const post = (voucherDate: string, entries: EntryInput[]) =>
    stepVoucher(by, createVoucher(by, { sourceType: 'MANUAL', voucherDate, entries }).id, 'audit', 'post')
  await signIn('accountant')

  // The later month goes first, while the earlier one still has tax to pay. That tax must not slip
  // into the later month's amount.
  for (const month of [thisMonth, lastMonth]) {
    const { output, input, payable } = await transfer(month)
    expect(payable).toBeGreaterThan(0)
    expect(payable).toBeCloseTo(output - input, 2)
  }
  for (const month of [thisMonth, lastMonth]) expect((await transfer(month)).voucherId).toBeNull()

  // Last month now has 1000 more to deduct than it owes. It pays 0, and this month pays 1500 -
  // 1000 = 500.
  post(monthDay(-1, 5), [debit('INPUT_VAT', 1000), credit('CASH', 1000)])
  post(monthDay(0, 5), [debit('CASH', 1500), credit('OUTPUT_VAT', 1500)])
  expect((await transfer(lastMonth)).payable).toBe(0)
  expect((await transfer(thisMonth)).payable).toBe(500)

  const invoice = {
    kind: 'INPUT',
    partnerId: 1,
    invoiceNo: '9',
    invoiceType: 'E_SPECIAL',
    invoiceDate: day(),
  }
  // The invoice alone changes nothing in the tax due; its 130 can be deducted only after it is
  // certified for this month.
  const { data: id } = await call<number>('POST /fin/invoice', { ...invoice, amount: 1130, taxAmount: 130 })
  post(monthDay(0, 6), [debit('CASH', 200), credit('OUTPUT_VAT', 200)])
  await call('POST /fin/invoice/certify', { ids: [id], period: thisMonth })
  // The 500 are transferred already, so only the new entries count: 200 - 130 = 70.
  expect((await transfer(thisMonth)).payable).toBe(70)
  expect(auditBooks(db)).toEqual([])
})

it('tells before the close what a month lacks, until it is done', async () => {
  const { server, call, signIn } = await startServer({ now: '2027-03-12' })
  const month = period()
  // A bill raised by hand, with no voucher made for it here. Its 12.50 has to turn up as a
  // difference between bills and ledger.
  const owed = { kind: 'AP', partnerId: 1, sourceType: 'MANUAL', amount: 12.5 } as const
  raiseBill(actor(server.db, 'accountant'), { ...owed, remark: '价差' })
  await signIn('admin')
  // Gathers name and message of each warning. Errors are left out, as are checks that found
  // nothing.
  const lacking = async () => {
    const { data } = await call<CloseCheckItem[]>(`GET /fin/period/${month}/check`)
    return data.filter(({ level }) => level === 'WARN').map(({ name, message }) => `${name} ${message}`)
  }
  const before = (await lacking()).join()
  for (const wanted of ['所得税计提', '到期票据', '银行对账', '期末调汇', '项目月结', '有限公司 12.50'])
    expect(before).toContain(wanted)
  // Once revaluation and project close are done, their two warnings must be gone.
  await call(`POST /fin/currency/revalue/${month}`)
  await call('POST /pm/accounting/close', { period: month })
  expect((await lacking()).join()).not.toMatch('期末调汇|项目月结')

  const { rows } = server.db(rates)
  // Moves the dollar rate out of the month directly in the table, so the next revaluation finds
  // none and must name the currency and month it lacks.
  Object.assign(
    rows.find((rate) => rate.currency === 'USD' && rate.period === month)!,
    { period: 0 },
  )
  expect((await call(`POST /fin/currency/revalue/${month}`)).msg).toBe('请先维护 USD 2027-03 的汇率')
})

// The ledger counts debit as positive, so what is owed to suppliers is negative there. The sign
// turns it round to match the page.
it.each([
  ['ar', 'CUSTOMER', 'AR', 1],
  ['ap', 'SUPPLIER', 'AP', -1],
] as const)(
  'knows one balance for each partner, on the page %s and in the ledger',
  async (page, dimension, role, sign) => {
    const { server, call, signIn } = await startServer({ now: '2027-03-12' })
    await signIn('accountant')
    const { id } = accountFor(server.db, role)
    const month = period(-1)
    const { data: aging } = await call<PageResult<BillAging>>(
      `GET /fin/bill/${page}/aging?asOf=${monthDay(-1, 31)}&size=99`,
    )
    const { data: ledger } = await call<AuxLedgerRow[]>(
      `GET /fin/report/aux?dimension=${dimension}&begin=${month}&end=${month}&accountId=${id}`,
    )
    // The ledger also lists partners who had movements but owe nothing any more; these are dropped
    // before comparing.
    const owed = ledger.filter(({ balance }) => balance).map((row) => [row.auxName, sign * row.balance])
    // Comparing the length first matters, because fromEntries would merge two rows of the same
    // name without a word.
    expect(owed).toHaveLength(aging.records.length)
    expect(Object.fromEntries(owed)).toEqual(
      Object.fromEntries(aging.records.map(({ partnerName, balance }) => [partnerName, balance])),
    )
  },
)

// Sets three figures side by side: the amounts in the cost tables, their split by age and their
// split by account. The last two may differ from the first by less than 0.05.
it('finds the stock worth the same by its age as in the cost ledger', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('accountant')
  const worth = sumOf(server.db(stockValues).rows, ({ amount }) => amount)
  // The limits are given in falling order on purpose: the labels must still come out from young to
  // old.
  const { data: age } = await call<StockAgeAnalysis>('GET /fin/analysis/stock-age?buckets=90,30')
  const { data: inventory } = await call<InventoryAnalysis>(`GET /fin/analysis/inventory?period=${period()}`)

  expect(age.buckets.map(({ label }) => label)).toEqual(['0–30 天', '31–90 天', '90 天以上'])
  expect(sumOf(age.total.ages, ({ amount }) => amount)).toBeCloseTo(worth, 1)
  expect(sumOf(inventory.accounts, ({ costAmount }) => costAmount ?? 0)).toBeCloseTo(worth, 1)
  // A limit that is no number is refused.
  expect((await call('GET /fin/analysis/stock-age?buckets=x')).code).toBe(400)
})
