// Receipts, payments and refunds: money against a partner's open bills.
import type { BillAllocation } from '../../../src/api/fin/bill.ts'
import type { RefundPayload, SettlementPayload } from '../../../src/api/fin/settlement.ts'
import type { ApprovalStatus } from '../../../src/enums.ts'
import { madeBy, type Actor, type Made } from '../../access.ts'
import { expectDate, Refusal } from '../../answers.ts'
import {
  bills,
  openFc,
  partnerItem,
  partnerOf,
  settleBills,
  unsettleBills,
  writeOffsOf,
  type SettleItem,
  type StoredBill,
  type Settler,
  type WriteOff,
} from '../../books/bills.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import { attachVoucher, detachVoucher, voucherOf } from '../../books/vouchers.ts'
import { now } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { listed, startApproval } from '../workflow/start.ts'
import { advances, recordAdvance, removeAdvance } from './advanceBook.ts'
import { checkMoneyAccount, entriesOf, SIDES, soundRate, type Direction } from './partnerMoney.ts'

/**
 * One receipt, payment or refund, stored before it has a lasting effect on the bills. It begins as
 * APPROVING and turns APPROVED in takeEffect. An approval that fails leaves its own end status,
 * and a cancelled refund stays as CANCELED.
 */
export interface StoredSettlement extends Row, Made {
  kind: Direction
  settleNo: string
  partnerId: number
  partnerName: string
  settleDate: string
  /**
   * For a note this is the notes account instead of cash or bank.
   */
  accountId: number
  method: string
  currency: string
  exchangeRate: number
  /** The money in CNY, with the part that became an advance; negative for a refund. */
  amount: number
  /**
   * In the settlement's currency: what the items write off, without discounts, plus advanceAmount.
   */
  amountFc: number
  /** In its own currency. */
  advanceAmount: number
  /**
   * Set by takeEffect, so it is null while the settlement waits for approval.
   */
  advanceId: number | null
  /** What it takes off the bills once it is APPROVED. */
  items: WriteOff[]
  status: ApprovalStatus
  refund: boolean
  requestKey?: string
  remark: string | null
  voucherId: number | null
  flowInstanceId?: number | null
  cancelByName?: string
  cancelReason?: string
  cancelTime?: string
}

export const settlements = defineTable<StoredSettlement>()

type Input = Omit<SettlementPayload, 'items'> & { items: SettleItem[] }

/**
 * These checks run before draft draws a number and stores a row. Notes are turned away because
 * they enter through settleByNote, which skips submit.
 */
export function createSettlement(by: Actor, input: Input): StoredSettlement {
  checkMoneyAccount(by.db, input.accountId)
  if (input.method === 'NOTE')
    throw new Refusal('票据结算请在票据业务中登记', 'Notes are entered on their own page')
  if (!input.items?.length) throw new Refusal('请填写核销金额', 'Enter what is written off')
  return submit(by, draft(by, input))
}

/** The same request again answers the refund that it made. */
export function createRefund(
  by: Actor,
  { billId, amount, requestKey, ...head }: RefundPayload,
): StoredSettlement {
  const { db } = by
  // Without a requestKey there is nothing to compare, and each call makes a new refund.
  const earlier = requestKey && db(settlements).rows.find((row) => row.requestKey === requestKey)
  if (earlier) return earlier
  const bill = db(bills).get(billId)
  // A credit bill has a negative open amount. The negated test on amount refuses NaN as well.
  if (bill.kind !== 'AR' || openFc(bill) >= 0 || !(amount > 0)) {
    throw new Refusal('只能对有余额的红字应收单退款', 'Only an open credit receivable can be refunded')
  }
  checkMoneyAccount(db, head.accountId)
  // A refund is a receipt with its signs turned: 1200 paid back becomes an item of -1200 and a
  // total of -1200, so nothing is left over for an advance.
  const money = { items: [{ billId, amount: -amount }], totalAmount: -amount, toAdvance: false }
  const refund = draft(by, { ...head, ...money, kind: 'RECEIPT', partnerId: bill.partnerId }, true)
  return submit(by, Object.assign(refund, { requestKey }))
}

interface NoteSettlement {
  kind: Direction
  partnerId: number
  date: string
  noteNo: string
  items: BillAllocation[]
  amount: number
  /** Notes receivable or payable. */
  accountId: number
}

/** A note in place of money. It has had its own approval; what the bills leave becomes an advance. */
export function settleByNote(by: Actor, { date, noteNo, amount, ...rest }: NoteSettlement): StoredSettlement {
  // As no rate is given, soundRate lets only CNY bills through.
  const money = { totalAmount: amount, toAdvance: true, exchangeRate: null }
  const settlement = draft(by, {
    ...rest,
    ...money,
    settleDate: date,
    method: 'NOTE',
    remark: `票据 ${noteNo}`,
  })
  // This comes first, since makeSettlementVoucher refuses what isn't APPROVED and reads the
  // advance that takeEffect records.
  takeEffect(by, settlement)
  makeSettlementVoucher(by, settlement)
  return settlement
}

/**
 * draft, takeEffect and takeBack all name the document in this one way, so the write-offs made
 * under it can be found again when it is undone.
 */
const settlerOf = (
  row: Pick<StoredSettlement, 'kind' | 'refund' | 'settleNo' | 'partnerId' | 'settleDate'>,
): Settler => ({
  type: row.refund ? 'REFUND' : row.kind,
  docNo: row.settleNo,
  kind: SIDES[row.kind].bills,
  partnerId: row.partnerId,
  date: row.settleDate,
})

function draft(by: Actor, input: Input, refund = false): StoredSettlement {
  const { db } = by
  const { kind, partnerId, settleDate, accountId, method } = input
  expectDate(settleDate)
  checkPeriodOpen(db, settleDate)
  const key = refund ? 'fin_refund' : kind === 'RECEIPT' ? 'fin_receipt' : 'fin_payment'
  const head = { kind, refund, partnerId, settleDate, settleNo: nextNo(db, key, settleDate) }
  const settler = settlerOf(head)
  // A trial, which refuses what can't be settled and gives the amounts in CNY.
  const items = settleBills(by, settler, input.items)
  unsettleBills(by, items)

  // Without bills, as when a whole note becomes an advance, the currency is CNY.
  const currency = items[0] ? db(bills).get(items[0].billId).currency : 'CNY'
  const exchangeRate = soundRate(currency, input.exchangeRate)
  const [amountFc, settled] = [round2(input.totalAmount), sumOf(items, (item) => item.amountFc)]
  // Discounts aren't part of settled, as no money pays them. 1000 paid with 800 on bills leaves
  // 200, which is refused unless toAdvance is set.
  const advanceAmount = round2(amountFc - settled)
  // Only a refund may settle less than zero in total. The negated comparison refuses NaN too.
  if ((settled < 0 && !refund) || !(advanceAmount >= 0) || (advanceAmount && !input.toAdvance)) {
    throw new Refusal('核销合计与本次金额不符', 'The write-offs do not add up to the amount')
  }
  // The money is valued at the settlement's own rate, while the items carry the CNY that
  // settleBills gave. entriesOf later books what lies between as exchange.
  return db(settlements).insert({
    ...head,
    partnerName: partnerOf(db, settler).name,
    accountId,
    method,
    currency,
    exchangeRate,
    amount: round2(amountFc * exchangeRate),
    amountFc,
    advanceAmount,
    advanceId: null,
    items,
    status: 'APPROVING',
    remark: input.remark || null,
    voucherId: null,
    ...madeBy(by),
  })
}

/** What waits for approval isn't settled a second time, nor cancelled. */
export function keepPromised(
  { db }: Actor,
  { bill, amountFc }: { bill: StoredBill; amountFc: number },
): void {
  const waiting = db(settlements).rows.flatMap(({ status, items }) =>
    status === 'APPROVING' ? items.filter(({ billId }) => billId === bill.id) : [],
  )
  // Absolute values let one test serve credit bills too. With 1000 open and 700 waiting, another
  // 300 passes and 400 is refused.
  const taken = round2(amountFc + sumOf(waiting, (item) => item.amountFc + item.discountFc))
  if (!waiting[0] || Math.abs(taken) <= Math.abs(openFc(bill))) return
  const [billNo, docNo] = [bill.billNo, waiting[0].docNo]
  throw new Refusal(
    `往来单 ${billNo} 已在审批中的 ${docNo} 里核销`,
    `Bill ${billNo} is part of ${docNo}, which is in approval`,
  )
}

/**
 * Money that goes out is put up for approval, money that comes in is not. Where startApproval
 * starts none, the settlement takes effect at once.
 */
function submit(by: Actor, settlement: StoredSettlement): StoredSettlement {
  const goesOut = settlement.kind === 'PAYMENT' || settlement.refund
  // A refund's amount is negative, so the approval gets the absolute value as paidAmount.
  const isInApproval =
    goesOut &&
    startApproval(by.db, {
      kind: 'fin_payment',
      record: Object.assign(settlement, { paidAmount: Math.abs(settlement.amount) }),
      documentNo: settlement.settleNo,
      link: `/fin/${settlement.kind.toLowerCase()}?id=${settlement.id}`,
      userId: by.user.id,
      details: [
        listed([
          ...settlement.items.map((item) => itemText(by.db, settlement, item)),
          ...(settlement.advanceAmount
            ? [`转为预付款 ${settlement.currency} ${settlement.advanceAmount.toFixed(2)}`]
            : []),
        ]),
      ],
      // Runs when the approval ends, with last as the one who acts. Another outcome only sets the
      // status, because draft has already taken its trial write-offs back.
      ended: ({ status }, last) => {
        if (status === 'APPROVED') takeEffect(last, settlement)
        else settlement.status = status
      },
    })
  if (!isInApproval) takeEffect(by, settlement)
  return settlement
}

function itemText(db: Database, { currency }: StoredSettlement, item: WriteOff): string {
  const { billNo, sourceNo } = db(bills).get(item.billId)
  const discount = item.discountFc ? `，折让 ${item.discountFc.toFixed(2)}` : ''
  return `${billNo} ${sourceNo ?? ''} ${currency} ${item.amountFc.toFixed(2)}${discount}`
}

/** Its month may have been closed while it waited. */
function takeEffect(by: Actor, settlement: StoredSettlement): void {
  const { items, advanceAmount, settleNo, settleDate } = settlement
  checkPeriodOpen(by.db, settleDate)
  // Only amounts in the settlement's currency go in. settleBills works out the CNY again, as the
  // bills may have changed since the draft.
  const wanted = items.map(({ billId, amountFc, discountFc }) => ({
    billId,
    amount: amountFc,
    discount: discountFc,
  }))
  // From here on keepPromised no longer sees these items as waiting, so they don't count beside
  // the write-offs made next.
  settlement.status = 'APPROVED'
  settlement.items = settleBills(by, settlerOf(settlement), wanted)
  if (!advanceAmount) return
  // The spread hands on partner, account, currency and rate. amount has to be replaced, or the
  // advance would get the whole sum in CNY.
  const advance = {
    ...settlement,
    advanceDate: settleDate,
    amount: advanceAmount,
    remark: `${settleNo} 转入`,
  }
  settlement.advanceId = recordAdvance(by, advance, settleNo).id
}

/**
 * A settlement without money still needs a voucher if it gave a discount.
 */
export const awaitsVoucher = (db: Database, settlement: StoredSettlement): boolean =>
  settlement.status === 'APPROVED' &&
  Boolean(settlement.amount || sumOf(settlement.items, ({ discount }) => discount)) &&
  !voucherOf(db, settlement).voucherId

/** Answers whether there was anything to book: red bills netted against blue ones move nothing. */
export function makeSettlementVoucher(by: Actor, settlement: StoredSettlement): boolean {
  const { kind, refund, settleNo, items } = settlement
  if (settlement.status !== 'APPROVED')
    throw new Refusal(`${settleNo} 尚未生效`, `${settleNo} is not in effect`)
  const side = SIDES[kind]
  const partner = partnerItem(settlerOf(settlement))
  const advance = by.db(advances).find(settlement.advanceId)
  // Amounts are written as for a receipt: 950 received and a discount of 50 take 1000 off the
  // bills. A refund needs no case of its own, as its negative amounts swap the sides: 1200 is
  // credited to the account and debited to the receivable.
  const entries = entriesOf(kind, [
    [settlement.accountId, settlement.amount],
    [side.discount, sumOf(items, ({ discount }) => discount)],
    [side.bills, -sumOf(items, ({ amount, discount }) => amount + discount), partner],
    [side.advance, -(advance?.amount ?? 0), partner],
  ])
  if (!entries.length) return false
  const { id } = attachVoucher(by, settlement, {
    sourceType: refund ? 'PAYMENT' : kind,
    sourceNo: settleNo,
    voucherDate: settlement.settleDate,
    summary: `${refund ? '退款' : kind === 'RECEIPT' ? '收款' : '付款'} ${settlement.partnerName}`,
    attachmentCount: 1,
    entries,
  })
  // The advance is booked within this voucher, so it carries the same id.
  if (advance) advance.voucherId = id
  return true
}

function takeBack(by: Actor, settlement: StoredSettlement): void {
  const { settleNo, status } = settlement
  // The approval still holds the settlement and would put it into effect on ending, even if the
  // row were gone by then.
  if (status === 'APPROVING') throw new Refusal(`${settleNo} 正在审批`, `${settleNo} is in approval`)
  const advance = by.db(advances).find(settlement.advanceId)
  if (advance) removeAdvance(by, advance)
  detachVoucher(by, settlement)
  // The write-offs are looked up by document, not taken from items: after a failed approval, items
  // still lists amounts that aren't on the bills.
  unsettleBills(by, writeOffsOf(by.db, settlerOf(settlement)))
}

/** Opens the bills again; its advance and its draft voucher go with it. */
export function removeSettlement(by: Actor, id: number): void {
  // If takeBack refuses, the row stays.
  takeBack(by, by.db(settlements).get(id))
  by.db(settlements).remove([id])
}

/**
 * Unlike removeSettlement it keeps the row, with who cancelled it, when and why. A second call is
 * refused, as it would overwrite these.
 */
export function cancelRefund(by: Actor, refund: StoredSettlement, cancelReason: string): void {
  if (refund.status === 'CANCELED') throw new Refusal('退款已撤销', 'The refund has been cancelled')
  takeBack(by, refund)
  Object.assign(refund, {
    status: 'CANCELED',
    cancelReason,
    cancelByName: by.user.nickname,
    cancelTime: now(),
  })
}
