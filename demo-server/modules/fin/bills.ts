/*
 * Serves receivables and payables with one set of routes: serveKind runs once for AR and once for
 * AP, and both runs share one table of bills, filtered by kind. Raising, cancelling and settling
 * is left to the book of bills, while the ageing list is computed here from bills and write-offs.
 * Writing off a bad debt settles the bill first and then creates a voucher for the same amount.
 * When that voucher is undone, the listener finds the write-off by bill number, date and amount
 * and takes it back.
 */
import type { PageResult } from '../../../src/api/client.ts'
import type { BadDebtPayload, Bill, BillAging, BillKind, BillPayload } from '../../../src/api/fin/bill.ts'
import type { ArApKind } from '../../../src/enums.ts'
import type { Actor } from '../../access.ts'
import { eachOf, expectDate, NotFound, Refusal } from '../../answers.ts'
import {
  bills,
  cancelBill,
  isOverdue,
  lacksVoucher,
  makeBillVoucher,
  openAmount,
  openFc,
  partnerItem,
  partnerOf,
  raiseBill,
  settleBills,
  showBill,
  unsettleBills,
  writeOffs,
  writeOffsOf,
  type StoredBill,
} from '../../books/bills.ts'
import { createVoucher, voucherUndone } from '../../books/vouchers.ts'
import { addDays, day } from '../../clock.ts'
import { defineModule, type Api, type Call, type DashboardFigure } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import type { Database } from '../../state.ts'
import { entriesOf } from './partnerMoney.ts'

export default defineModule({
  name: 'fin',
  routes(api) {
    serveKind(api, 'ar', 'AR')
    serveKind(api, 'ap', 'AP')
  },
  listeners: [
    voucherUndone.listen((by, { sourceType, sourceNo, voucherDate, totalDebit }) => {
      if (sourceType !== 'BAD_DEBT') return
      // A bill can be written off in several parts under the same number, so date and amount pick
      // the part that this voucher booked. This works because writeOffBadDebt gives the voucher
      // the date and sum of its write-off.
      const lost = writeOffsOf(by.db, { type: 'BAD_DEBT', docNo: sourceNo! })
      const own = lost.find(({ date, amount }) => date === voucherDate && amount === totalDebit)
      if (own) unsettleBills(by, [own])
    }),
  ],
  dashboard({ db, can, say }) {
    // Without permission for the list the figure is left out altogether, whereas the to-dos below
    // stay and show 0.
    const balance = (key: 'receivable' | 'payable', kind: ArApKind, label: string): DashboardFigure[] => {
      const page = kind.toLowerCase()
      if (!can(`fin:${page}:list`)) return []
      const value = sumOf(ofKind(db, kind), openAmount)
      return [{ key, label, value, previous: null, kind: 'MONEY', link: `/fin/${page}` }]
    }
    const overdue = (name: BillKind, kind: ArApKind, perm: string, title: string) => ({
      module: say('财务', 'Finance'),
      title,
      count: can(perm) ? ofKind(db, kind).filter(isLate).length : 0,
      level: 'warning' as const,
      link: `/fin/${name}?overdue=true`,
    })
    const unbooked = (name: BillKind, kind: ArApKind, title: string) => ({
      module: say('财务', 'Finance'),
      title,
      count: can(`fin:${name}:voucher`)
        ? ofKind(db, kind).filter((bill) => lacksVoucher(db, bill)).length
        : 0,
      level: 'normal' as const,
      link: `/fin/${name}?unbooked=1`,
    })
    return {
      figures: [
        ...balance('receivable', 'AR', say('应收余额', 'Receivables')),
        ...balance('payable', 'AP', say('应付余额', 'Payables')),
      ],
      todos: [
        overdue('ar', 'AR', 'fin:ar:add', say('逾期的应收单', 'Overdue receivables')),
        overdue('ap', 'AP', 'fin:payment:add', say('逾期的应付单', 'Overdue payables')),
        unbooked('ar', 'AR', say('待生成凭证的应收单', 'Receivables without a voucher')),
        unbooked('ap', 'AP', say('待生成凭证的应付单', 'Payables without a voucher')),
      ],
    }
  },
})

/**
 * Passes every row when no partner is asked for. The query holds text, hence the conversion.
 */
export const isPartners = ({ partnerId }: Call['query'], row: { partnerId: number }): boolean =>
  !partnerId || row.partnerId === Number(partnerId)

/** Credit notes lower what is overdue, but nobody has to pay them. */
const isLate = (bill: StoredBill) => isOverdue(bill) && openAmount(bill) > 0

const ofKind = (db: Database, kind: ArApKind) => db(bills).rows.filter((bill) => bill.kind === kind)

function serveKind({ db, get, post, del }: Api, name: BillKind, kind: ArApKind): void {
  const path = `/fin/bill/${name}`
  const needs = (action: string) => ({ perm: `fin:${name}:${action}` })
  const settlers = [name, kind === 'AR' ? 'receipt' : 'payment', 'advance', 'note', 'invoice']
  // An id of the other kind is answered as not found, so permission for receivables doesn't open
  // payables through these routes, nor the reverse.
  function find(id: number): StoredBill {
    const bill = db(bills).get(id)
    if (bill.kind !== kind) throw new NotFound()
    return bill
  }

  get<PageResult<Bill>>(
    path,
    ({ query }) => {
      const rows = ofKind(db, kind).filter(
        (bill) =>
          isPartners(query, bill) &&
          isFound(query.keyword, bill.billNo, bill.sourceNo) &&
          (!query.status || bill.status === query.status) &&
          (query.overdue !== 'true' || isLate(bill)) &&
          (query.unbooked !== 'true' || lacksVoucher(db, bill)),
      )
      // Reversed so that the bills added last come first. Only the records of the page asked for
      // go through showBill.
      const { records, total } = toPage(rows.toReversed(), query)
      return { records: records.map((bill) => showBill(db, bill)), total }
    },
    needs('list'),
  )
  // A request without a partnerId gets an empty list: the number becomes NaN, which equals no id.
  get<Bill[]>(
    `${path}/unsettled`,
    ({ query }) =>
      ofKind(db, kind)
        .filter((bill) => bill.partnerId === Number(query.partnerId) && bill.status !== 'SETTLED')
        .map((bill) => showBill(db, bill)),
    { perm: settlers.map((page) => `fin:${page}:list`) },
  )
  get<PageResult<BillAging>>(
    `${path}/aging`,
    ({ query }) => toPage(aging(db, kind, query.asOf || day()), query),
    needs('list'),
  )
  post<number, BillPayload>(
    path,
    (call) => {
      const { partnerId, billDate, dueDate, amount, remark } = call.body
      // MANUAL is what the delete route tests for, so only bills raised here can be deleted there.
      return raiseBill(call, { kind, partnerId, billDate, dueDate, amount, remark, sourceType: 'MANUAL' }).id
    },
    needs('add'),
  )
  del(
    `${path}/:ids`,
    (call) =>
      eachOf(call.ids.map(find), ({ id, sourceType }) => {
        if (sourceType !== 'MANUAL')
          throw new Refusal('只能删除手工录入的单据', 'Only manual bills can be deleted')
        cancelBill(call, id)
      }),
    needs('remove'),
  )
  post<number>(
    `${path}/voucher/:ids`,
    (call) => {
      // The ids are all looked up before the first voucher is made, so one of the wrong kind stops
      // the request early.
      eachOf(call.ids.map(find), ({ id }) => makeBillVoucher(call, id))
      return call.ids.length
    },
    needs('voucher'),
  )
  post<number, BadDebtPayload>(
    `${path}/:id/bad-debt`,
    (call) => writeOffBadDebt(call, find(call.id), call.body),
    needs('baddebt'),
  )
}

/** The balances as they stood on that day. */
function aging(db: Database, kind: ArApKind, asOf: string): BillAging[] {
  // The status of a bill is of no use here, since it tells how things stand today. What was open
  // on asOf is the amount less the write-offs dated up to then.
  expectDate(asOf)
  const settled = new Map<number, number>()
  for (const { billId, date, amount, discount } of db(writeOffs).rows) {
    // A discount closes part of the bill just as money does: 300 paid with a discount of 20 leaves
    // 680 of 1000 open.
    if (date <= asOf) settled.set(billId, (settled.get(billId) ?? 0) + amount + discount)
  }
  // The order matters, as the search below takes the first limit that fits, from the latest date
  // to the earliest.
  const limits = (
    [
      ['notDue', 0],
      ['d30', 30],
      ['d60', 60],
      ['d90', 90],
    ] as const
  ).map(([bucket, days]) => ({
    bucket,
    since: addDays(asOf, -days),
  }))
  const rows = new Map<number, BillAging>()
  for (const bill of ofKind(db, kind)) {
    const open = round2(bill.amount - (settled.get(bill.id) ?? 0))
    // Only an exact zero is skipped. A negative rest, as of a credit note, stays in and lowers the
    // partner's balance.
    if (!open || bill.billDate > asOf) continue
    const { id: partnerId, name: partnerName, code: partnerCode } = partnerOf(db, bill)
    const nothing = { balance: 0, notDue: 0, d30: 0, d60: 0, d90: 0, over90: 0 }
    const row = rows.get(partnerId) ?? { partnerId, partnerName, partnerCode, ...nothing }
    // On 30 June, a bill due on 10 June misses notDue, whose limit is 30 June, but fits d30, whose
    // limit is 31 May. One due 100 days earlier fits none and goes to over90.
    const bucket = limits.find(({ since }) => bill.dueDate >= since)?.bucket ?? 'over90'
    rows.set(partnerId, { ...row, balance: round2(row.balance + open), [bucket]: round2(row[bucket] + open) })
  }
  return [...rows.values()].toSorted((a, b) => b.balance - a.balance)
}

/** The amount is in CNY. Answers the voucher's id. */
export function writeOffBadDebt(
  by: Actor,
  bill: StoredBill,
  { amount, date, reason }: BadDebtPayload,
): number {
  const { kind, partnerId, billNo } = bill
  expectDate(date)
  // Written this way round, the test also refuses a missing amount or NaN.
  if (!(amount > 0)) throw new Refusal('请填写核销金额', 'Enter the amount to write off')
  if (lacksVoucher(by.db, bill)) {
    throw new Refusal(`请先为 ${billNo} 生成凭证`, `Generate the voucher of ${billNo} first`)
  }
  // Writing off all that is open takes the open foreign amount as it stands, since dividing could
  // leave a cent behind. A part is converted: 300 at a rate of 7.5 is 40.
  const amountFc = amount === openAmount(bill) ? openFc(bill) : round2(amount / bill.exchangeRate)
  const settler = { type: 'BAD_DEBT', docNo: billNo, kind, partnerId, date } as const
  // The voucher uses the sum that was really settled, which may differ from the amount entered
  // after rounding to the foreign currency and back. The listener on undone vouchers relies on the
  // two being equal.
  const lost = sumOf(settleBills(by, settler, [{ billId: bill.id, amount: amountFc }]), (row) => row.amount)
  return createVoucher(by, {
    sourceType: 'BAD_DEBT',
    sourceNo: billNo,
    voucherDate: date,
    summary:
      `${kind === 'AR' ? '坏账核销' : '无法支付转销'} ${partnerOf(by.db, bill).name} ${reason ?? ''}`.trim(),
    entries: entriesOf(kind === 'AR' ? 'RECEIPT' : 'PAYMENT', [
      [kind === 'AR' ? 'BAD_DEBT' : 'OTHER_INCOME', lost],
      [kind, -lost, partnerItem(bill)],
    ]),
  }).id
}
