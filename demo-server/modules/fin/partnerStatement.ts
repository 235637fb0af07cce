/*
 * Builds a partner's statement of account: what bills added, what settlements and advances took
 * off, and the running balance over a range of dates. Three readers turn their own kind of record
 * into the same line shape. partnerStatement merges these lines by date, sums what lies before the
 * range into the opening and carries the balance through the rest. Nothing is stored, so each
 * request works it out afresh.
 */
import type {
  PartnerStatement,
  PartnerStatementLine,
  PartnerStatementQuery,
} from '../../../src/api/fin/partnerStatement.ts'
import { bills, partnerOf, writeOffs } from '../../books/bills.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { advances, applications } from './advanceBook.ts'
import { SIDES } from './partnerMoney.ts'
import { settlements } from './settlementBook.ts'

type Line = Omit<PartnerStatementLine, 'balance'>
type Partner = Pick<PartnerStatementQuery, 'kind' | 'partnerId'>

export default defineModule({
  name: 'fin',
  routes({ db, get }) {
    get<PartnerStatement>(
      '/fin/partner-statement',
      ({ query: { kind, partnerId, begin = '', end = '' } }) =>
        partnerStatement(db, { kind: kind === 'AP' ? 'AP' : 'AR', partnerId: Number(partnerId), begin, end }),
      { perm: 'fin:partnerStatement:list' },
    )
  },
})

/** It closes on the open bills less what is left of the advances. */
export function partnerStatement(
  db: Database,
  { begin, end, ...partner }: PartnerStatementQuery,
): PartnerStatement {
  // The sort is stable, so on the same day bills come before settlements and settlements before
  // advances.
  const lines = [
    ...billLines(db, partner),
    ...settlementLines(db, partner),
    ...advanceLines(db, partner),
  ].toSorted((a, b) => a.bizDate.localeCompare(b.bizDate))
  const change = ({ increase, decrease }: Line) => (increase ?? 0) - (decrease ?? 0)
  const opening = sumOf(
    lines.filter(({ bizDate }) => bizDate < begin),
    change,
  )
  let balance = opening
  // map runs in date order and moves balance along, so closing is the last row's balance, or the
  // opening when no row falls in the range. An opening of 100, a bill of 50 and a receipt of 120
  // give 150, then 30.
  const rows = lines
    .filter(({ bizDate }) => bizDate >= begin && bizDate <= end)
    .map((line) => ({ ...line, balance: (balance = round2(balance + change(line))) }))
  return {
    partnerName: partnerOf(db, partner).name,
    opening,
    increase: sumOf(rows, ({ increase }) => increase ?? 0),
    decrease: sumOf(rows, ({ decrease }) => decrease ?? 0),
    closing: balance,
    rows,
  }
}

/**
 * Both fields must match, as a customer and a supplier can carry the same id.
 */
const isOf = (partner: Partner) => (row: Partner) =>
  row.kind === partner.kind && row.partnerId === partner.partnerId

const billLines = (db: Database, partner: Partner): Line[] =>
  db(bills)
    .rows.filter(isOf(partner))
    .map(({ billDate, billNo, sourceType, sourceNo, amount, remark }) => {
      return {
        type: 'BILL',
        bizDate: billDate,
        docNo: billNo,
        sourceType,
        sourceNo,
        increase: amount,
        remark,
      }
    })

/** What each document took off the bills, discounts included. An advance has counted when it was paid. */
function settlementLines(db: Database, partner: Partner): Line[] {
  const lines = new Map<string, Line>()
  for (const { type, docNo, date, amount, discount } of db(writeOffs).rows.filter(isOf(partner))) {
    // The use of an advance is left out, since advanceLines already lowered the balance when the
    // advance was made. Counting both would take it off twice.
    if (type === 'ADVANCE') continue
    // A document that writes off several bills on one date becomes one line: 300 and 200 show as
    // 500.
    const key = `${type} ${docNo} ${date}`
    const document = db(settlements).rows.find(({ settleNo }) => settleNo === docNo)
    const earlier = lines.get(key)
    lines.set(key, {
      type: 'SETTLEMENT',
      bizDate: date,
      docNo,
      sourceType: type === 'NOTE' ? type : document?.method,
      decrease: round2((earlier?.decrease ?? 0) + amount + discount),
      remark: type === 'BAD_DEBT' ? '坏账核销' : discount ? '含折让' : (earlier?.remark ?? document?.remark),
    })
  }
  return [...lines.values()]
}

/**
 * An advance is stored by direction, so SIDES turns RECEIPT into AR and PAYMENT into AP before the
 * comparison.
 */
const advanceLines = (db: Database, partner: Partner): Line[] =>
  db(advances)
    .rows.filter(({ kind, partnerId }) => isOf(partner)({ kind: SIDES[kind].bills, partnerId }))
    .flatMap(({ id, advanceDate, advanceNo, method, amount, remark }) => {
      const head = { type: 'ADVANCE', docNo: advanceNo } as const
      // Where the bill gave up another amount than the advance held, the rest gets its own line:
      // 710 off the bill for 700 of advance lowers the balance by 10 more on the day of use.
      const differences = db(applications)
        .rows.filter((use) => use.advanceId === id && use.billAmount !== use.amount)
        .map((use) => ({
          ...head,
          bizDate: use.applyDate,
          decrease: round2(use.billAmount - use.amount),
          remark: '汇兑差额',
        }))
      return [{ ...head, bizDate: advanceDate, sourceType: method, decrease: amount, remark }, ...differences]
    })
