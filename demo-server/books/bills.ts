// Receivables and payables. They are raised, settled and taken back here and nowhere else.
import type { Bill } from '../../src/api/fin/bill.ts'
import type { ArApKind, BillSettleStatus, BillSourceType } from '../../src/enums.ts'
import { madeBy, type Actor, type Made } from '../access.ts'
import { Refusal } from '../answers.ts'
import { addDays, day, isDate } from '../clock.ts'
import { rateOn } from '../modules/fin/currency.ts'
import { customers, suppliers } from '../modules/scm/partners.ts'
import { round2, sumOf } from '../money.ts'
import { nextNo } from '../numbers.ts'
import { announce, defineSignal } from '../signals.ts'
import { defineTable, type Database, type Row } from '../state.ts'
import {
  attachVoucher,
  credit,
  debit,
  detachVoucher,
  voucherOf,
  type AccountRef,
  type EntryExtras,
  type StoredVoucher,
} from './vouchers.ts'

/** An account that a bill's amount without tax goes to; several share it by their weights, such as their lines' amounts. */
export interface BillShare {
  account: AccountRef
  weight?: number
  extras?: EntryExtras
}

/** Amounts include tax and are negative on a red bill. Those ending in Fc are in its own currency, the others in CNY. */
export interface StoredBill extends Row, Made {
  kind: ArApKind
  billNo: string
  partnerId: number
  sourceType: BillSourceType
  sourceId: number | null
  sourceNo: string | null
  billDate: string
  dueDate: string
  currency: string
  exchangeRate: number
  amount: number
  amountFc: number
  taxAmount: number
  /** With discounts and bad debt. */
  settledAmount: number
  settledFc: number
  discountAmount: number
  badDebtAmount: number
  /** Kept by the invoices' module. */
  invoicedAmount: number
  status: BillSettleStatus
  remark: string | null
  shares: BillShare[]
  voucherId: number | null
}

/** The document that settles: a receipt, the use of an advance, a note … */
export interface Settler {
  type: 'RECEIPT' | 'PAYMENT' | 'REFUND' | 'ADVANCE' | 'NOTE' | 'BAD_DEBT'
  /** With the type, it is how `writeOffsOf` finds them. */
  docNo: string
  kind: ArApKind
  partnerId: number
  date?: string
}

/** What one document took off one bill; the CNY amounts are at the bill's own rate. */
export interface WriteOff extends Row, Required<Settler> {
  billId: number
  amount: number
  amountFc: number
  discount: number
  discountFc: number
}

export const bills = defineTable<StoredBill>()
export const writeOffs = defineTable<Readonly<WriteOff>>()

/** This much is taken off a bill, in its currency: whoever has been promised it refuses. */
export const billTaken = defineSignal<{ bill: StoredBill; amountFc: number }>()

export const partnerOf = (db: Database, { kind, partnerId }: Pick<StoredBill, 'kind' | 'partnerId'>) =>
  kind === 'AR' ? db(customers).get(partnerId) : db(suppliers).get(partnerId)

/** The auxiliary item of an entry on the partner's account. */
export const partnerItem = ({ kind, partnerId }: Pick<StoredBill, 'kind' | 'partnerId'>): EntryExtras =>
  kind === 'AR' ? { customerId: partnerId } : { supplierId: partnerId }

/** In CNY. */
export const openAmount = (bill: StoredBill): number => round2(bill.amount - bill.settledAmount)

/** In the bill's own currency. */
export const openFc = (bill: StoredBill): number => round2(bill.amountFc - bill.settledFc)

/** Credit notes count, since they lower what is late. */
export const isOverdue = (bill: StoredBill, on = day(), open = openAmount(bill)): boolean =>
  bill.dueDate < on && open !== 0

export function showBill(
  db: Database,
  { shares: _shares, ...bill }: StoredBill,
): Bill & Omit<StoredBill, 'shares'> {
  const { name, code } = partnerOf(db, bill)
  return { ...bill, ...voucherOf(db, bill), partnerName: name, partnerCode: code }
}

export interface BillInput extends Pick<StoredBill, 'kind' | 'partnerId' | 'sourceType'> {
  sourceId?: number
  sourceNo?: string
  /** With tax, in the bill's currency like the tax; negative for a red bill. */
  amount: number
  taxAmount?: number
  /** CNY unless given; the rate on file unless given. */
  currency?: string | null
  exchangeRate?: number | null
  /** Today unless given; due after the partner's payment days unless given. */
  billDate?: string
  dueDate?: string | null
  remark?: string | null
  /** Revenue for a receivable and raw materials for a payable unless given. */
  shares?: BillShare[]
}

export function raiseBill(by: Actor, input: BillInput): StoredBill {
  const { db } = by
  const { kind, partnerId, sourceType, billDate = day() } = input
  const { paymentDays } = partnerOf(db, input)
  const amountFc = round2(input.amount)
  if (!amountFc || !Number.isFinite(amountFc)) throw new Refusal('金额不能为 0', 'The amount must not be 0')
  if (!isDate(billDate) || (input.dueDate && !isDate(input.dueDate))) {
    throw new Refusal('单据日期无效', 'The date is not valid')
  }
  const currency = input.currency || 'CNY'
  const exchangeRate = currency === 'CNY' ? 1 : (input.exchangeRate ?? rateOn(db, currency, billDate) ?? 0)
  if (!(exchangeRate > 0)) throw new Refusal(`请填写 ${currency} 的汇率`, `Enter the rate of ${currency}`)
  return db(bills).insert({
    kind,
    billNo: nextNo(db, kind === 'AR' ? 'fin_ar' : 'fin_ap', billDate),
    partnerId,
    sourceType,
    sourceId: input.sourceId ?? null,
    sourceNo: input.sourceNo ?? null,
    billDate,
    dueDate: input.dueDate || addDays(billDate, paymentDays ?? 0),
    currency,
    exchangeRate,
    amount: round2(amountFc * exchangeRate),
    amountFc,
    taxAmount: round2((input.taxAmount ?? 0) * exchangeRate),
    settledAmount: 0,
    settledFc: 0,
    discountAmount: 0,
    badDebtAmount: 0,
    invoicedAmount: 0,
    status: 'UNSETTLED',
    remark: input.remark ?? null,
    shares: input.shares ?? [{ account: kind === 'AR' ? 'REVENUE' : 'INVENTORY' }],
    voucherId: null,
    ...madeBy(by),
  })
}

export const billsOf = (db: Database, sourceNo: string): StoredBill[] =>
  db(bills).rows.filter((bill) => bill.sourceNo === sourceNo)

/** Takes back a bill that nothing has been done with, and its draft voucher. */
export function cancelBill(by: Actor, id: number): void {
  const bill = by.db(bills).get(id)
  const { billNo } = bill
  if (by.db(writeOffs).rows.some(({ billId }) => billId === id)) {
    throw new Refusal(`往来单 ${billNo} 已有核销，不能撤销`, `Bill ${billNo} has been settled`)
  }
  if (bill.invoicedAmount) {
    throw new Refusal(`往来单 ${billNo} 已登记发票，不能撤销`, `Bill ${billNo} has been invoiced`)
  }
  announce(by, billTaken, { bill, amountFc: bill.amountFc })
  detachVoucher(by, bill)
  by.db(bills).remove([id])
}

/** In the bill's currency and with its sign. */
export interface SettleItem {
  billId: number
  amount: number
  discount?: number | null
}

/** Writes amounts off bills of one partner and one currency. The settling document makes its own voucher. */
export function settleBills(by: Actor, settler: Settler, items: SettleItem[]): WriteOff[] {
  const { db } = by
  const { type, docNo, kind, partnerId, date = day() } = settler
  if (new Set(items.map(({ billId }) => db(bills).get(billId).currency)).size > 1) {
    throw new Refusal(
      '不能混合核销不同币种的单据',
      'Bills of different currencies cannot be settled together',
    )
  }
  return items.map((item) => {
    const bill = db(bills).get(item.billId)
    if (bill.kind !== kind || bill.partnerId !== partnerId) {
      throw new Refusal(`往来单 ${bill.billNo} 不属于该往来单位`, `Bill ${bill.billNo} is another partner's`)
    }
    const values = { type, docNo, kind, partnerId, date, billId: bill.id, ...amountsOf(bill, item) }
    announce(by, billTaken, { bill, amountFc: round2(values.amountFc + values.discountFc) })
    const writeOff = Object.freeze(db(writeOffs).insert(values))
    apply(bill, writeOff, 1)
    return writeOff
  })
}

export const writeOffsOf = (db: Database, { type, docNo }: Pick<Settler, 'type' | 'docNo'>): WriteOff[] =>
  db(writeOffs).rows.filter((row) => row.type === type && row.docNo === docNo)

/** Opens again what these had settled. */
export function unsettleBills({ db }: Actor, own: WriteOff[]): void {
  for (const writeOff of own) apply(db(bills).get(writeOff.billId), writeOff, -1)
  db(writeOffs).remove(own.map(({ id }) => id))
}

/** Opening bills need none. */
export const lacksVoucher = (db: Database, bill: StoredBill): boolean =>
  bill.sourceType !== 'MANUAL' && !voucherOf(db, bill).voucherId

/** The partner's account against the bill's shares and its tax. */
export function makeBillVoucher(by: Actor, id: number): StoredVoucher {
  const bill = by.db(bills).get(id)
  const { kind, billNo, amount, taxAmount } = bill
  if (bill.sourceType === 'MANUAL') {
    throw new Refusal(`期初单据 ${billNo} 不生成凭证`, `The opening bill ${billNo} has no voucher`)
  }
  const [own, other] = kind === 'AR' ? [debit, credit] : [credit, debit]
  const partner = own(kind, amount, partnerItem(bill))
  const others = [
    ...spread(round2(amount - taxAmount), bill.shares).map((part) =>
      other(part.account, part.amount, part.extras),
    ),
    other(kind === 'AR' ? 'OUTPUT_VAT' : 'INPUT_VAT', taxAmount),
  ]
  return attachVoucher(by, bill, {
    voucherDate: bill.billDate,
    sourceType: kind,
    sourceNo: billNo,
    summary: `${kind === 'AR' ? '应收' : '应付'} ${partnerOf(by.db, bill).name} ${bill.sourceNo ?? billNo}`,
    attachmentCount: 1,
    entries: kind === 'AR' ? [partner, ...others] : [...others, partner],
  })
}

/** Equal shares are joined; the last one takes the odd cent. */
function spread(total: number, shares: BillShare[]) {
  const joined = new Map<string, BillShare & { weight: number }>()
  for (const { account, extras, weight = 1 } of shares) {
    const key = JSON.stringify([account, extras])
    joined.set(key, { account, extras, weight: weight + (joined.get(key)?.weight ?? 0) })
  }
  const whole = sumOf([...joined.values()], ({ weight }) => weight) || 1
  const parts = [...joined.values()].map((share) => ({
    ...share,
    amount: round2((total * share.weight) / whole),
  }))
  parts.at(-1)!.amount += round2(total - sumOf(parts, ({ amount }) => amount))
  return parts
}

function amountsOf(bill: StoredBill, item: SettleItem) {
  const [amountFc, discountFc] = [round2(item.amount), round2(item.discount ?? 0)]
  const [totalFc, open, sign] = [round2(amountFc + discountFc), openFc(bill), Math.sign(bill.amountFc)]
  if (!(totalFc * sign > 0) || amountFc * sign < 0 || discountFc * sign < 0) {
    throw new Refusal(
      `往来单 ${bill.billNo} 的核销金额无效`,
      `The amount for bill ${bill.billNo} is not valid`,
    )
  }
  if (totalFc * sign > open * sign) {
    throw new Refusal(
      `往来单 ${bill.billNo} 的核销金额超过未核销余额 ${open.toFixed(2)}`,
      `Only ${open.toFixed(2)} of bill ${bill.billNo} is open`,
    )
  }
  // The last write-off takes what rounding has left, so that a foreign bill closes in both currencies.
  const total = totalFc === open ? openAmount(bill) : round2(totalFc * bill.exchangeRate)
  const discount = amountFc ? round2(discountFc * bill.exchangeRate) : total
  return { amountFc, discountFc, discount, amount: round2(total - discount) }
}

function apply(
  bill: StoredBill,
  { type, amount, amountFc, discount, discountFc }: WriteOff,
  sign: 1 | -1,
): void {
  bill.settledAmount = round2(bill.settledAmount + sign * (amount + discount))
  bill.settledFc = round2(bill.settledFc + sign * (amountFc + discountFc))
  bill.discountAmount = round2(bill.discountAmount + sign * discount)
  if (type === 'BAD_DEBT') bill.badDebtAmount = round2(bill.badDebtAmount + sign * amount)
  bill.status = !bill.settledFc ? 'UNSETTLED' : openFc(bill) ? 'PARTIAL' : 'SETTLED'
}
