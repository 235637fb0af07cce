/*
 * Restates open foreign bills at a month's rate and books the difference as gain or loss on
 * exchange. positionsAt works out what each bill had open on the last day of the month. revalue
 * turns the differences into one voucher for that day and an opposite one for the day after, while
 * totalsOf sums them up for the answer. The month-end checks use the same positions to warn when
 * this is still to be done. Both vouchers share a source number, by which a later run finds and
 * replaces them.
 */
import type { RevaluationLine, RevaluationResult } from '../../../src/api/fin/currency.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { bills, partnerItem, writeOffs, type StoredBill } from '../../books/bills.ts'
import { checkPeriodOpen, monthText } from '../../books/periods.ts'
import { createVoucher, credit, debit, removeVoucher, vouchers } from '../../books/vouchers.ts'
import { addDays, firstDayOf, isDate } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { rates } from './currency.ts'
import { check, lastDayOf, monthChecked } from './monthEnd.ts'

type Position = RevaluationLine & Pick<StoredBill, 'partnerId'>

const sourceOf = (period: number) => `FX${period}`
/**
 * A reversed voucher no longer counts, so its month can become due again.
 */
const standing = (db: Database, period: number) =>
  db(vouchers).rows.filter((row) => row.sourceNo === sourceOf(period) && !row.reversed)

export default defineModule({
  name: 'fin',
  listeners: [
    monthChecked.listen(({ db }, { period, checks }) => {
      // A missing rate makes diff NaN, which also differs from 0, so the warning shows then too.
      const isDue = !standing(db, period).length && positionsAt(db, period).some(({ diff }) => diff !== 0)
      const finding = [
        '外币往来尚未按期末汇率调整',
        'Foreign receivables and payables are not revalued',
      ] as const
      checks.push(check('WARN', ['期末调汇', 'Revaluation'], isDue && [...finding]))
    }),
  ],
  routes({ post }) {
    post<RevaluationResult>(
      '/fin/currency/revalue/:period',
      (call) => revalue(call, Number(call.params.period)),
      {
        perm: 'fin:currency:edit',
      },
    )
  },
})

/** Bills keep their own rate, so the next month begins by taking the difference back. A second run replaces the drafts. */
function revalue(by: Actor, period: number): RevaluationResult {
  const { db } = by
  if (!isDate(firstDayOf(period))) throw new Refusal('期间无效', 'The period is not valid')
  const lastDay = lastDayOf(period)
  const nextMonth = addDays(lastDay, 1)
  checkPeriodOpen(db, lastDay)
  const positions = positionsAt(db, period)
  // Unknown rates are refused before the old vouchers are removed, so a refusal leaves those in
  // place.
  const unknown = positions.find(({ rate }) => !rate)?.currency
  if (unknown) {
    const month = monthText(period)
    throw new Refusal(
      `请先维护 ${unknown} ${month} 的汇率`,
      `Enter the rate of ${unknown} for ${month} first`,
    )
  }
  // This comes before the early return below: when nothing differs any more, the outdated vouchers
  // still have to go.
  for (const { id } of standing(db, period)) removeVoucher(by, id)
  const lines = totalsOf(positions)
  const changed = positions.filter(({ diff }) => diff)
  if (!changed.length) return { lines }
  // A receivable booked at 7100 and now worth 7200 has a diff of 100. The month's end debits AR
  // and credits FX with 100; the sign of -1 swaps the two for the next day.
  const book = (voucherDate: string, summary: string, sign: number) =>
    createVoucher(by, {
      sourceType: 'FX',
      sourceNo: sourceOf(period),
      voucherDate,
      summary,
      entries: changed.flatMap((position) => {
        const gain = sign * position.diff
        const [own, other] = gain > 0 ? [debit, credit] : [credit, debit]
        return [own(position.kind, Math.abs(gain), partnerItem(position)), other('FX', Math.abs(gain))]
      }),
    }).id
  return {
    lines,
    voucherId: book(lastDay, '期末调汇', 1),
    reverseVoucherId: book(nextMonth, '冲回上期调汇', -1),
  }
}

/** What was open of foreign bills at the month's end, at its own rates; an earlier month's tells nothing about it. */
const positionsAt = (db: Database, period: number): Position[] =>
  db(bills).rows.flatMap((bill) => {
    // Without a rate the position is kept with NaN instead of being dropped, so that revalue can
    // name the currency.
    const known = db(rates).rows.find((row) => row.currency === bill.currency && row.period === period)
    return positionOf(db, bill, lastDayOf(period), known?.rate ?? NaN) ?? []
  })

function positionOf(db: Database, bill: StoredBill, date: string, rate: number): Position | undefined {
  const { id, currency, kind, partnerId } = bill
  if (currency === 'CNY' || bill.billDate > date) return undefined
  // Later write-offs are ignored, so a run after the month's end still sees what was open then.
  const settled = db(writeOffs).rows.filter((row) => row.billId === id && row.date <= date)
  const remainingFc = round2(bill.amountFc - sumOf(settled, (row) => row.amountFc + row.discountFc))
  if (!remainingFc) return undefined
  const bookBase = round2(bill.amount - sumOf(settled, (row) => row.amount + row.discount))
  const newBase = round2(remainingFc * rate)
  // Positive means a gain: a receivable gains when it is worth more, a payable when it is worth
  // less.
  const diff = round2(kind === 'AR' ? newBase - bookBase : bookBase - newBase)
  return { currency, kind, partnerId, rate, remainingFc, bookBase, newBase, diff }
}

function totalsOf(positions: Position[]): RevaluationLine[] {
  const lines = new Map<string, RevaluationLine>()
  // The rest pattern makes a new object, so adding up below leaves the positions alone, from which
  // the voucher entries are still to be made.
  for (const { partnerId: _partner, ...line } of positions) {
    const key = `${line.currency} ${line.kind}`
    for (const field of ['remainingFc', 'bookBase', 'newBase', 'diff'] as const) {
      line[field] = round2(line[field] + (lines.get(key)?.[field] ?? 0))
    }
    lines.set(key, line)
  }
  return [...lines.values()]
}
