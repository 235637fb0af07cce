// What ends a month: the VAT transfer, the checks and the carry-forward of profit and loss.
import type { CloseCheckItem, SurchargeRates, VatTransfer } from '../../../src/api/fin/period.ts'
import type { Actor } from '../../access.ts'
import { Refusal, type Text } from '../../answers.ts'
import type { AccountRole } from '../../books/accountRules.ts'
import { accountFor, accounts } from '../../books/accounts.ts'
import { bills, lacksVoucher, partnerOf } from '../../books/bills.ts'
import { partnerDifferences } from '../../books/partnerBalances.ts'
import { checkPeriodOpen, firstOpenPeriod, lockPeriod, monthText, unlockPeriod } from '../../books/periods.ts'
import {
  balanceOf,
  createVoucher,
  credit,
  debit,
  openingBalances,
  originOf,
  removeVoucher,
  stepVoucher,
  vouchers,
  type EntryInput,
  type StoredEntry,
} from '../../books/vouchers.ts'
import { day, period as thisPeriod, periodOf } from '../../clock.ts'
import { booksBegin } from '../../history.ts'
import { round2, sumOf } from '../../money.ts'
import { announce, defineSignal } from '../../signals.ts'
import type { Database } from '../../state.ts'
import { invoices } from './invoiceBook.ts'
import { net, postedVouchers, trialBalance } from './ledger.ts'
import { monthResult } from './statements.ts'

/**
 * Date.UTC counts months from 0, so the period's month already means the next one, and its day 0
 * is the last day of the month wanted: 202602 gives 2026-02-28. Staying in UTC keeps toISOString
 * from slipping to another day.
 */
export const lastDayOf = (period: number): string =>
  new Date(Date.UTC(Math.floor(period / 100), period % 100, 0)).toISOString().slice(0, 10)

/**
 * Takes vouchers of any status. The filter makes a new array, so callers may remove vouchers while
 * they go through it.
 */
export const vouchersOfPeriod = (db: Database, period: number) =>
  db(vouchers).rows.filter((voucher) => voucher.period === period)

export const billsWithoutVoucher = (db: Database, period: number) =>
  db(bills).rows.filter((bill) => periodOf(bill.billDate) === period && lacksVoucher(db, bill))

/**
 * A month's taxes, and what they leave to pay after those that earlier months couldn't deduct and what is transferred
 * already. What suppliers charge is deducted once their invoice is certified.
 */
function vatOf(db: Database, period: number): Pick<VatTransfer, 'output' | 'input' | 'payable'> {
  // The names follow the order of VAT_ROLES, so the two must be changed together.
  const [outputId, inputId, transferId] = VAT_ROLES.map((role) => accountFor(db, role).id)
  const months = new Map<number, { output: number; input: number; transferred: number }>()
  const add = (month: number, part: 'output' | 'input' | 'transferred', amount: number) => {
    const sums = months.get(month) ?? { output: 0, input: 0, transferred: 0 }
    months.set(month, { ...sums, [part]: round2(sums[part] + amount) })
  }
  // Gives the month an entry even if it has no tax at all; the lookup at the end relies on it.
  add(period, 'input', 0)
  // What the books began with counts as input tax of their first period. A debit balance can be
  // deducted, and a credit balance, being negative here, adds to what is due.
  for (const { id, ...balance } of db(openingBalances).rows)
    if (id === outputId || id === inputId || id === transferId)
      add(db(booksBegin).period, 'input', net(balance))
  for (const voucher of db(vouchers).rows) {
    const isPosted = voucher.status === 'POSTED'
    for (const entry of voucher.entries) {
      const { accountId } = entry
      // A transfer counts before it is posted, so that nobody makes it again.
      if (accountId === transferId) add(voucher.period, 'transferred', net(entry))
      // Output tax stands in credit, so the sign is turned to make it positive.
      if (accountId === outputId && isPosted) add(voucher.period, 'output', -net(entry))
      // Vouchers from suppliers' bills are passed over, since their tax comes in below with the
      // certified invoice and would otherwise count twice.
      if (accountId === inputId && isPosted && originOf(db, voucher) !== 'AP')
        add(voucher.period, 'input', net(entry))
    }
  }
  for (const { certifyPeriod, taxAmount } of db(invoices).rows)
    if (certifyPeriod) add(certifyPeriod, 'input', taxAmount)

  // Only a negative remainder passes to the next month. Output 100 and input 160 leave -60; with
  // output 200 and input 50 the month after owes -60 + 150 = 90. An earlier month that still owes
  // 90 passes on 0, as it has its own transfer.
  let due = 0
  for (const [month, { output, input, transferred }] of [...months].toSorted(([a], [b]) => a - b))
    if (month <= period) due = round2(Math.min(due, 0) + output - input - transferred)
  // These are the month's own sums, so output less input can differ from payable when something
  // was left over or is already transferred.
  const { output, input } = months.get(period)!
  return { output, input, payable: Math.max(due, 0) }
}

/**
 * vatOf takes the accounts apart in this order.
 */
const VAT_ROLES: AccountRole[] = ['OUTPUT_VAT', 'INPUT_VAT', 'VAT_TRANSFER']

export function transferVat(by: Actor, period: number, rates: SurchargeRates): VatTransfer {
  const { db } = by
  const voucherDate = lastDayOf(period)
  checkPeriodOpen(db, voucherDate)
  const { cityRate, eduRate, localRate } = rates
  // Checks the type as well, because null would pass a plain comparison with 0 and 100.
  if (![cityRate, eduRate, localRate].every((rate) => typeof rate === 'number' && rate >= 0 && rate <= 100)) {
    throw new Refusal('请填写 0 至 100 之间的税率', 'Enter rates from 0 to 100')
  }
  const taxes = vatOf(db, period)
  const { payable } = taxes
  // A payable of 1000 at a rate of 7 gives 70.
  const levy = (role: AccountRole, rate: number) => credit(role, round2((payable * rate) / 100))
  const levies = [
    levy('CITY_TAX', cityRate),
    levy('EDUCATION_SURCHARGE', eduRate),
    levy('LOCAL_SURCHARGE', localRate),
  ]
  // Adds up the rounded levies instead of rounding the whole once, so that the expense equals its
  // credits to the cent.
  const surcharge = sumOf(levies, (entry) => entry.credit!)
  // The debit on VAT_TRANSFER is what vatOf later counts as transferred, which makes a second call
  // come out at 0.
  const entries = [
    debit('VAT_TRANSFER', payable),
    credit('VAT_PAYABLE', payable),
    debit('SURCHARGE_EXPENSE', surcharge),
    ...levies,
  ]
  const summary = '结转未交增值税并计提附加税费'
  // With nothing to pay no voucher is made, and its id is null.
  return {
    ...taxes,
    surcharge,
    voucherId: payable ? createVoucher(by, { sourceType: 'TAX', voucherDate, summary, entries }).id : null,
  }
}

/**
 * The message is there only when the check found something.
 */
interface Check {
  level: CloseCheckItem['level']
  name: Text
  message?: Text
}

/** Whoever has something to do at a month's end adds a check. */
export const monthChecked = defineSignal<{ period: number; checks: Check[] }>()

/**
 * Lets a caller write a condition and its text joined by &&: false gives OK, a text gives the
 * level asked for.
 */
export const check = (level: Check['level'], name: Text, finding: Text | false): Check =>
  finding ? { level, name, message: finding } : { level: 'OK', name }

/**
 * Only reads the books, so it can be called at any time, for a mere look as well as by closeMonth.
 */
export function closeChecks(by: Actor, period: number): Check[] {
  const { db } = by
  const first = firstOpenPeriod(db)
  const month = monthText(first)
  const unposted = vouchersOfPeriod(db, period).filter(({ status }) => status !== 'POSTED').length
  const unbooked = billsWithoutVoucher(db, period).length
  const vat = vatOf(db, period).payable
  const profit = monthResult(db, period).net
  const differing = partnerDifferences(db, { month: period, byHand: true }).map(
    (each) => `${partnerOf(db, each).name} ${each.amount.toFixed(2)}`,
  )
  // closeMonth shows the first ERROR, so the order decides which message the user gets. The state
  // of the period comes first, before any errors in its vouchers.
  const checks = [
    check('ERROR', ['期间状态', 'State of the period'], periodFinding(period, first, month)),
    check(
      'WARN',
      ['期间结束', 'End of the period'],
      period === thisPeriod() &&
        day() < lastDayOf(period) && [
          '本月尚未结束，结账后不能再收发货',
          'The month is not over: nothing can be booked in it any more',
        ],
    ),
    check(
      'ERROR',
      ['凭证记账', 'Posting of vouchers'],
      unposted > 0 && [`还有 ${unposted} 张凭证未记账`, `Vouchers not yet posted: ${unposted}`],
    ),
    check(
      'ERROR',
      ['试算平衡', 'Trial balance'],
      !trialBalance(db, { begin: period, end: period }).balanced && ['借贷不相等', 'Debit and credit differ'],
    ),
    check(
      'WARN',
      ['应收应付凭证', 'Vouchers of receivables and payables'],
      unbooked > 0 && [`${unbooked} 张往来单未生成凭证`, `Bills without a voucher: ${unbooked}`],
    ),
    check(
      'WARN',
      ['增值税结转', 'VAT transfer'],
      vat > 0 && [`应交增值税 ${vat.toFixed(2)} 元尚未结转`, `VAT of ${vat.toFixed(2)} is not transferred`],
    ),
    check(
      'WARN',
      ['所得税计提', 'Income tax'],
      profit > 0 &&
        !isTaxed(db, period) && [
          `本期利润 ${profit.toFixed(2)} 元，尚未计提所得税`,
          `No income tax is accrued on the profit of ${profit.toFixed(2)}`,
        ],
    ),
    check(
      'WARN',
      ['往来与科目核对', 'Partners by bills and ledger'],
      differing.length > 0 && [
        `单据与科目相差：${differing.join('、')}`,
        `They differ: ${differing.join(', ')}`,
      ],
    ),
  ]
  // The listeners get the very array that is returned, so a check they push into it shows up in
  // the result and, at level ERROR, stops the close.
  announce(by, monthChecked, { period, checks })
  return checks
}

const INCOME_TAX = '6801'

/**
 * Accounts below 6801 count too, and so do vouchers not yet posted.
 */
const isTaxed = (db: Database, period: number) =>
  vouchersOfPeriod(db, period).some(({ entries }) =>
    entries.some(({ accountId }) => db(accounts).get(accountId).code.startsWith(INCOME_TAX)),
  )

/**
 * Only the first open month can be closed, and only once it has begun. If that is 202606, then
 * 202605 counts as closed and 202607 has to wait for it.
 */
function periodFinding(period: number, first: number, month: string): Text | false {
  if (period < first) return ['该期间已结账或早于启用期间', 'It is closed, or before the books begin']
  if (period > first) return [`请先结账 ${month}`, `Close ${month} first`]
  return period > thisPeriod() && ['该期间尚未开始', 'The period has not begun']
}

export function closeMonth(by: Actor, period: number): void {
  // Warnings don't stop the close, and an error is thrown before anything is written.
  const error = closeChecks(by, period).find(({ level }) => level === 'ERROR')
  if (error) throw new Refusal(...error.message!)
  const entries = carryForward(by.db, period)
  // A month in which all profit and loss accounts stand at zero is locked without a voucher.
  if (entries.some((entry) => entry.debit || entry.credit)) {
    const voucherDate = lastDayOf(period)
    const { id } = createVoucher(by, { sourceType: 'CLOSE', voucherDate, summary: '结转损益', entries })
    // Posted at once, while the period is still open; the lock comes last.
    stepVoucher(by, id, 'audit', 'post')
  }
  lockPeriod(by, period)
}

/**
 * Undoes closeMonth in reverse: the lock goes first, then each closing voucher is taken back from
 * posted to draft and removed. Other vouchers, the VAT transfer among them, stay as they are.
 */
export function reopenMonth(by: Actor, period: number): void {
  unlockPeriod(by, period)
  for (const { id, sourceType } of vouchersOfPeriod(by.db, period)) {
    if (sourceType !== 'CLOSE') continue
    stepVoucher(by, id, 'unpost', 'unaudit')
    removeVoucher(by, id)
  }
}

/**
 * Fits both a voucher's entry and an opening balance, which need not name a department, partner or
 * other item.
 */
type Posting = Pick<StoredEntry, 'accountId' | 'debit' | 'credit'> & Partial<StoredEntry>

/** Empties the profit and loss accounts item by item; December also hands the year's profit on. */
function carryForward(db: Database, period: number): EntryInput[] {
  // Takes in everything since the books began, not just this month. Months closed before have
  // already emptied their accounts, so what remains is what is still to be carried forward.
  const postings: Posting[] = [
    ...db(openingBalances).rows.map((row) => ({ ...row, accountId: row.id })),
    ...postedVouchers(db, 0, period).flatMap(({ entries }) => entries),
  ]
  const balances = new Map<string, { posting: Posting; amount: number }>()
  for (const posting of postings) {
    const { accountId, deptId, customerId, supplierId, projectId, materialId } = posting
    if (db(accounts).get(accountId).category !== 'PROFIT') continue
    // join writes null and undefined alike as nothing, so an opening balance without items and an
    // entry without items share one key.
    const key = [accountId, deptId, customerId, supplierId, projectId, materialId].join()
    balances.set(key, { posting, amount: round2((balances.get(key)?.amount ?? 0) + net(posting)) })
  }
  // Income stands in credit and is negative here: income of -1000 and costs of 700 sum to -300, a
  // profit of 300.
  const profit = -sumOf([...balances.values()], ({ amount }) => amount)
  // The account doesn't hold this month's profit yet, so it is added: with 2000 in credit from
  // earlier months, 300 + 2000 = 2300 go to the retained profit.
  const yearProfit =
    period % 100 === 12 ? profit - balanceOf(db, accountFor(db, 'YEAR_PROFIT').code, period) : 0
  // Each balance is booked with its sign turned, and booked has to be spread last to replace the
  // old debit and credit of the posting. In the example 1000 is debited to income, 700 credited to
  // costs and 300 to the year's profit. Outside December the last two lines are zero.
  return [
    ...[...balances.values()]
      .toSorted((a, b) => a.posting.accountId - b.posting.accountId)
      .map(({ posting, amount }) => ({ ...posting, summary: '', ...booked(posting.accountId, -amount) })),
    booked('YEAR_PROFIT', -profit),
    { ...booked('YEAR_PROFIT', yearProfit), summary: '结转本年利润' },
    { ...booked('RETAINED_PROFIT', -yearProfit), summary: '结转本年利润' },
  ]
}

/** A debit, or a credit when the amount is negative. */
const booked = (account: EntryInput['account'], amount: number): EntryInput => ({
  account,
  debit: Math.max(amount, 0),
  credit: Math.max(-amount, 0),
})
