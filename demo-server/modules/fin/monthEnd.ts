// What ends a month: the VAT transfer, the checks and the carry-forward of profit and loss.
import type { CloseCheckItem, SurchargeRates, VatTransfer } from '../../../src/api/fin/period.ts'
import type { Actor } from '../../access.ts'
import { Refusal, type Text } from '../../answers.ts'
import type { AccountRole } from '../../books/accountRules.ts'
import { accountFor, accounts } from '../../books/accounts.ts'
import { bills, lacksVoucher } from '../../books/bills.ts'
import { checkPeriodOpen, firstOpenPeriod, lockPeriod, monthText, unlockPeriod } from '../../books/periods.ts'
import {
  balanceOf,
  createVoucher,
  credit,
  debit,
  openingBalances,
  removeVoucher,
  stepVoucher,
  vouchers,
  type EntryInput,
  type StoredEntry,
} from '../../books/vouchers.ts'
import { period as thisPeriod, periodOf } from '../../clock.ts'
import { booksBegin } from '../../history.ts'
import { round2, sumOf } from '../../money.ts'
import { announce, defineSignal } from '../../signals.ts'
import type { Database } from '../../state.ts'
import { net, postedVouchers, trialBalance } from './ledger.ts'

export const lastDayOf = (period: number): string =>
  new Date(Date.UTC(Math.floor(period / 100), period % 100, 0)).toISOString().slice(0, 10)

export const vouchersOfPeriod = (db: Database, period: number) =>
  db(vouchers).rows.filter((voucher) => voucher.period === period)

export const billsWithoutVoucher = (db: Database, period: number) =>
  db(bills).rows.filter((bill) => periodOf(bill.billDate) === period && lacksVoucher(db, bill))

/** The month's output less its input tax, what earlier months left to deduct and what is transferred already. */
function vatDue(db: Database, period: number): number {
  const [transferId, ...taxIds] = VAT_ROLES.map((role) => accountFor(db, role).id)
  const isVat = ({ accountId }: { accountId: number }) =>
    accountId === transferId || taxIds.includes(accountId)
  const opening = db(openingBalances).rows.filter(({ id }) => isVat({ accountId: id }))
  const months = new Map([
    [period, 0],
    [db(booksBegin).period, -sumOf(opening, net)],
  ])
  for (const { period: month, status, entries } of db(vouchers).rows) {
    if (month > period) continue
    // A transfer counts before it is posted, so that nobody makes it again.
    const counted = entries.filter(status === 'POSTED' ? isVat : ({ accountId }) => accountId === transferId)
    months.set(month, (months.get(month) ?? 0) - sumOf(counted, net))
  }
  let due = 0
  for (const month of [...months.keys()].toSorted((a, b) => a - b)) {
    due = round2(Math.min(due, 0) + months.get(month)!)
  }
  return Math.max(due, 0)
}

const VAT_ROLES: AccountRole[] = ['VAT_TRANSFER', 'OUTPUT_VAT', 'INPUT_VAT']

export function transferVat(by: Actor, period: number, rates: SurchargeRates): VatTransfer {
  const { db } = by
  const voucherDate = lastDayOf(period)
  checkPeriodOpen(db, voucherDate)
  const { cityRate, eduRate, localRate } = rates
  if (![cityRate, eduRate, localRate].every((rate) => typeof rate === 'number' && rate >= 0 && rate <= 100)) {
    throw new Refusal('请填写 0 至 100 之间的税率', 'Enter rates from 0 to 100')
  }
  const turnover = (role: AccountRole) => {
    const { code } = accountFor(db, role)
    return balanceOf(db, code, period) - balanceOf(db, code, period - 1)
  }
  const payable = vatDue(db, period)
  const levy = (role: AccountRole, rate: number) => credit(role, round2((payable * rate) / 100))
  const levies = [
    levy('CITY_TAX', cityRate),
    levy('EDUCATION_SURCHARGE', eduRate),
    levy('LOCAL_SURCHARGE', localRate),
  ]
  const surcharge = sumOf(levies, (entry) => entry.credit!)
  const entries = [
    debit('VAT_TRANSFER', payable),
    credit('VAT_PAYABLE', payable),
    debit('SURCHARGE_EXPENSE', surcharge),
    ...levies,
  ]
  const summary = '结转未交增值税并计提附加税费'
  return {
    output: round2(-turnover('OUTPUT_VAT')),
    input: round2(turnover('INPUT_VAT')),
    payable,
    surcharge,
    voucherId: payable ? createVoucher(by, { sourceType: 'TAX', voucherDate, summary, entries }).id : null,
  }
}

interface Check {
  level: CloseCheckItem['level']
  name: Text
  message?: Text
}

/** Whoever has something to do at a month's end adds a check. */
export const monthChecked = defineSignal<{ period: number; checks: Check[] }>()

export const check = (level: Check['level'], name: Text, finding: Text | false): Check =>
  finding ? { level, name, message: finding } : { level: 'OK', name }

export function closeChecks(by: Actor, period: number): Check[] {
  const { db } = by
  const first = firstOpenPeriod(db)
  const month = monthText(first)
  const unposted = vouchersOfPeriod(db, period).filter(({ status }) => status !== 'POSTED').length
  const unbooked = billsWithoutVoucher(db, period).length
  const vat = vatDue(db, period)
  const checks = [
    check('ERROR', ['期间状态', 'State of the period'], periodFinding(period, first, month)),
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
  ]
  announce(by, monthChecked, { period, checks })
  return checks
}

function periodFinding(period: number, first: number, month: string): Text | false {
  if (period < first) return ['该期间已结账或早于启用期间', 'It is closed, or before the books begin']
  if (period > first) return [`请先结账 ${month}`, `Close ${month} first`]
  return period > thisPeriod() && ['该期间尚未开始', 'The period has not begun']
}

export function closeMonth(by: Actor, period: number): void {
  const error = closeChecks(by, period).find(({ level }) => level === 'ERROR')
  if (error) throw new Refusal(...error.message!)
  const entries = carryForward(by.db, period)
  if (entries.some((entry) => entry.debit || entry.credit)) {
    const voucherDate = lastDayOf(period)
    const { id } = createVoucher(by, { sourceType: 'CLOSE', voucherDate, summary: '结转损益', entries })
    stepVoucher(by, id, 'audit', 'post')
  }
  lockPeriod(by, period)
}

export function reopenMonth(by: Actor, period: number): void {
  unlockPeriod(by, period)
  for (const { id, sourceType } of vouchersOfPeriod(by.db, period)) {
    if (sourceType !== 'CLOSE') continue
    stepVoucher(by, id, 'unpost', 'unaudit')
    removeVoucher(by, id)
  }
}

type Posting = Pick<StoredEntry, 'accountId' | 'debit' | 'credit'> & Partial<StoredEntry>

/** Empties the profit and loss accounts item by item; December also hands the year's profit on. */
function carryForward(db: Database, period: number): EntryInput[] {
  const postings: Posting[] = [
    ...db(openingBalances).rows.map((row) => ({ ...row, accountId: row.id })),
    ...postedVouchers(db, 0, period).flatMap(({ entries }) => entries),
  ]
  const balances = new Map<string, { posting: Posting; amount: number }>()
  for (const posting of postings) {
    const { accountId, deptId, customerId, supplierId, projectId, materialId } = posting
    if (db(accounts).get(accountId).category !== 'PROFIT') continue
    const key = [accountId, deptId, customerId, supplierId, projectId, materialId].join()
    balances.set(key, { posting, amount: round2((balances.get(key)?.amount ?? 0) + net(posting)) })
  }
  const profit = -sumOf([...balances.values()], ({ amount }) => amount)
  const yearProfit =
    period % 100 === 12 ? profit - balanceOf(db, accountFor(db, 'YEAR_PROFIT').code, period) : 0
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
