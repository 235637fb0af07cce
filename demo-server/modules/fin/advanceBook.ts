// Money that came or went before its bills.
import type { AdvanceApplication, AdvancePayload } from '../../../src/api/fin/advance.ts'
import type { BillAllocation } from '../../../src/api/fin/bill.ts'
import { madeBy, type Actor, type Made } from '../../access.ts'
import { expectDate, Refusal } from '../../answers.ts'
import { bills, partnerItem, partnerOf, settleBills, unsettleBills, writeOffs } from '../../books/bills.ts'
import { attachVoucher, createVoucher, detachVoucher, type StoredVoucher } from '../../books/vouchers.ts'
import { round2, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { defineTable, type Row } from '../../state.ts'
import { checkMoneyAccount, entriesOf, SIDES, soundRate } from './partnerMoney.ts'

export interface StoredAdvance extends Row, Made, Omit<AdvancePayload, 'exchangeRate'> {
  advanceNo: string
  partnerName: string
  exchangeRate: number
  /** `amount` is in CNY here. */
  amountFc: number
  usedAmount: number
  usedFc: number
  /** The receipt or payment that left it over; that one moved the money and has the voucher. */
  settleNo: string | null
  voucherId: number | null
}

interface StoredApplication extends Omit<AdvanceApplication, 'voucherNo'> {
  advanceId: number
  /** What the bill lost in CNY, at its own rate. */
  billAmount: number
  writeOffId: number
  voucherId: number
}

export const advances = defineTable<StoredAdvance>()
export const applications = defineTable<StoredApplication>()

const partnerKey = ({ kind, partnerId }: Pick<StoredAdvance, 'kind' | 'partnerId'>) => ({
  kind: SIDES[kind].bills,
  partnerId,
})

export function recordAdvance(
  by: Actor,
  input: AdvancePayload,
  settleNo: string | null = null,
): StoredAdvance {
  const { db } = by
  const { kind, partnerId, advanceDate, accountId, method } = input
  const [amountFc, currency] = [round2(input.amount), input.currency || 'CNY']
  if (!SIDES[kind] || !(amountFc > 0)) throw new Refusal('金额必须大于 0', 'The amount must be above 0')
  expectDate(advanceDate)
  const exchangeRate = soundRate(currency, input.exchangeRate)
  const advance = db(advances).insert({
    advanceNo: nextNo(db, kind === 'RECEIPT' ? 'fin_advance_receipt' : 'fin_advance_payment', advanceDate),
    kind,
    partnerId,
    partnerName: partnerOf(db, partnerKey(input)).name,
    advanceDate,
    accountId,
    method,
    currency,
    exchangeRate,
    amount: round2(amountFc * exchangeRate),
    amountFc,
    usedAmount: 0,
    usedFc: 0,
    remark: input.remark ?? null,
    settleNo,
    voucherId: null,
    ...madeBy(by),
  })
  if (!settleNo) book(by, advance)
  return advance
}

function book(by: Actor, advance: StoredAdvance): void {
  const { kind, accountId, amount } = advance
  checkMoneyAccount(by.db, accountId)
  attachVoucher(by, advance, {
    sourceType: 'ADVANCE',
    sourceNo: advance.advanceNo,
    voucherDate: advance.advanceDate,
    summary: `${kind === 'RECEIPT' ? '预收' : '预付'} ${advance.partnerName}`,
    entries: entriesOf(kind, [
      [accountId, amount],
      [SIDES[kind].advance, -amount, partnerItem(partnerKey(advance))],
    ]),
  })
}

export function applyAdvance(by: Actor, advance: StoredAdvance, date: string, items: BillAllocation[]): void {
  const { db } = by
  const { kind, advanceNo, currency } = advance
  const fits = ({ billId, amount }: BillAllocation) =>
    amount > 0 && db(bills).get(billId).currency === currency
  expectDate(date)
  if (!items?.length || !items.every(fits)) {
    throw new Refusal(`请填写 ${currency} 单据的核销金额`, `Enter amounts for bills in ${currency}`)
  }
  const available = round2(advance.amountFc - advance.usedFc)
  if (sumOf(items, ({ amount }) => round2(amount)) > available) {
    throw new Refusal(
      `核销合计超过可用余额 ${available.toFixed(2)}`,
      `Only ${available.toFixed(2)} is available`,
    )
  }
  const partner = partnerKey(advance)
  const parts = settleBills(by, { type: 'ADVANCE', docNo: advanceNo, date, ...partner }, items).map(
    (writeOff) => {
      const { billNo, sourceType, sourceNo } = db(bills).get(writeOff.billId)
      const { id: writeOffId, amountFc, amount: billAmount } = writeOff
      const amount = use(advance, amountFc)
      return { billNo, sourceType, sourceNo, amountFc, billAmount, amount, writeOffId }
    },
  )
  const voucher = createVoucher(by, {
    sourceType: 'ADVANCE',
    sourceNo: advanceNo,
    voucherDate: date,
    summary: `${kind === 'RECEIPT' ? '预收冲应收' : '预付冲应付'} ${advance.partnerName}`,
    entries: entriesOf(kind, [
      [SIDES[kind].advance, sumOf(parts, ({ amount }) => amount), partnerItem(partner)],
      [partner.kind, -sumOf(parts, ({ billAmount }) => billAmount), partnerItem(partner)],
    ]),
  })
  for (const part of parts) {
    db(applications).insert({ ...part, advanceId: advance.id, applyDate: date, voucherId: voucher.id })
  }
}

/** The voucher's use of an advance, or the advance itself, if nothing has used it. */
export function takeBackAdvance(by: Actor, { id: voucherId }: StoredVoucher): void {
  const { db } = by
  const uses = db(applications).rows.filter((row) => row.voucherId === voucherId)
  for (const { advanceId, amountFc } of uses) use(db(advances).get(advanceId), -amountFc!)
  unsettleBills(
    by,
    uses.map(({ writeOffId }) => db(writeOffs).get(writeOffId)),
  )
  db(applications).remove(uses.map(({ id }) => id))
  const advance = db(advances).rows.find((row) => row.voucherId === voucherId && !row.settleNo)
  if (advance) removeAdvance(by, advance)
}

/** Answers the CNY used; the last use takes what rounding has left. */
function use(advance: StoredAdvance, amountFc: number): number {
  const before = advance.usedAmount
  advance.usedFc = round2(advance.usedFc + amountFc)
  advance.usedAmount = round2(advance.usedFc * advance.exchangeRate)
  return round2(advance.usedAmount - before)
}

export function removeAdvance(by: Actor, advance: StoredAdvance): void {
  const { advanceNo } = advance
  if (advance.usedFc) {
    throw new Refusal(
      `${advanceNo} 已有核销，请先冲销其核销凭证`,
      `${advanceNo}: reverse its applications first`,
    )
  }
  if (!advance.settleNo) detachVoucher(by, advance)
  by.db(advances).remove([advance.id])
}
