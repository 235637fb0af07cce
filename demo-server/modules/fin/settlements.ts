/*
 * Joins receipts, payments and customer refunds to the rest of the demo server: HTTP routes, the
 * approval process for payments, dashboard to-dos, and listeners on the month-end check and on
 * order traces. The routes check rights and pick rows by kind and refund flag, then leave changes
 * of the books to settlementBook.ts. Reading goes through show and showItems, which look up
 * accounts, vouchers, advances and bills at the time of the call. A refund is stored with the kind
 * RECEIPT, so it shares the reading routes of receipts but has its own for writing.
 */
import type { PageResult } from '../../../src/api/client.ts'
import type {
  RefundPayload,
  Settlement,
  SettlementDetail,
  SettlementDiscount,
  SettlementKind,
  SettlementPayload,
} from '../../../src/api/fin/settlement.ts'
import { eachOf, Forbidden, NotFound, Refusal } from '../../answers.ts'
import { accounts } from '../../books/accounts.ts'
import { billTaken, bills } from '../../books/bills.ts'
import { expectUnbooked, voucherOf } from '../../books/vouchers.ts'
import { periodOf } from '../../clock.ts'
import { defineModule, type Api, type Call } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { codeRule } from '../../numbers.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import type { Database } from '../../state.ts'
import { orderTraced } from '../scm/orderTrace.ts'
import { approver, choose, flow, otherwise, role, rule, when } from '../workflow/design.ts'
import { advances } from './advanceBook.ts'
import { isPartners } from './bills.ts'
import { check, monthChecked } from './monthEnd.ts'
import type { Direction } from './partnerMoney.ts'
import {
  awaitsVoucher,
  cancelRefund,
  createRefund,
  createSettlement,
  keepPromised,
  makeSettlementVoucher,
  removeSettlement,
  settlements,
  type StoredSettlement,
} from './settlementBook.ts'

type Belongs = (row: StoredSettlement) => boolean

/**
 * Refunds have the kind RECEIPT too; without the second test they would be counted under receipts
 * as well as under refunds.
 */
const isReceipt: Belongs = ({ kind, refund }) => kind === 'RECEIPT' && !refund
const isPayment: Belongs = ({ kind }) => kind === 'PAYMENT'

export default defineModule({
  name: 'fin',
  codeRules: {
    fin_receipt: codeRule(['收款单', 'Receipt'], 'SK'),
    fin_payment: codeRule(['付款单', 'Payment'], 'FK'),
    fin_refund: codeRule(['客户退款', 'Customer refund'], 'TK'),
  },
  processes: [
    {
      key: 'fin_payment',
      name: '付款审批',
      category: 'FINANCE',
      icon: 'PayCircleOutlined',
      document: '付款单',
      perm: 'fin:payment:list',
      variables: [
        { field: 'partnerName', label: '往来单位', type: 'INPUT' },
        { field: 'settleDate', label: '付款日期', type: 'DATE' },
        { field: 'paidAmount', label: '付款金额', type: 'NUMBER' },
        { field: 'remark', label: '备注', type: 'TEXTAREA' },
      ],
      flow: flow(
        choose(
          '金额判断',
          when('5 万元以上', [rule('paidAmount', 'GE', 50_000)], approver('总经理审批', role('gm'))),
          otherwise(),
        ),
      ),
    },
  ],
  dashboard({ db, can, say }) {
    // The count is 0 unless the user may make vouchers under all the names given, which for a
    // refund means receipts and payments. The first name also picks the page of the link, so
    // 'receipt' has to lead for refunds.
    const todo = (title: string, names: SettlementKind[], filter: string, belongs: Belongs) => ({
      module: say('财务', 'Finance'),
      title,
      count: names.every((name) => can(`fin:${name}:voucher`))
        ? db(settlements).rows.filter((row) => belongs(row) && awaitsVoucher(db, row)).length
        : 0,
      level: 'normal' as const,
      link: `/fin/${names[0]}?unbooked=1${filter}`,
    })
    return {
      todos: [
        todo(say('待生成凭证的收款单', 'Receipts without a voucher'), ['receipt'], '', isReceipt),
        todo(
          say('待生成凭证的客户退款', 'Customer refunds without a voucher'),
          ['receipt', 'payment'],
          '&type=refund',
          ({ refund }) => refund,
        ),
        todo(say('待生成凭证的付款单', 'Payments without a voucher'), ['payment'], '', isPayment),
      ],
    }
  },
  listeners: [
    billTaken.listen(keepPromised),
    monthChecked.listen(({ db }, { period, checks }) => {
      const own = db(settlements).rows.filter((row) => periodOf(row.settleDate) === period)
      // flatMap drops the empty arrays, which leaves the numbers of the settlements in approval.
      // If there are none, the check below gets false in place of its texts.
      const waiting = own.flatMap(({ status, settleNo }) => (status === 'APPROVING' ? settleNo : []))
      checks.push(
        check(
          'WARN',
          ['审批中的付款', 'Payments in approval'],
          waiting.length > 0 && [
            `${waiting.join('、')} 尚在审批，结账后不能再生效`,
            `In approval, and without effect once the month is closed: ${waiting.join(', ')}`,
          ],
        ),
      )
      const { length } = own.filter((row) => awaitsVoucher(db, row))
      checks.push(
        check(
          'WARN',
          ['收付款凭证', 'Vouchers of receipts and payments'],
          length > 0 && [
            `${length} 张收付款单未生成凭证`,
            `Receipts and payments without a voucher: ${length}`,
          ],
        ),
      )
    }),
    orderTraced.listen(({ db }, { bills: traced, trace }) => {
      // One settlement can pay the bills of several orders, so amount is set after the spread, to
      // the part paid on this order's bills. If a receipt of 1862.22 covers three orders, the one
      // that owed 357.01 shows 357.01. Discounts are not in that sum.
      const ids = new Set(traced.map(({ id }) => id))
      trace.settlements = db(settlements).rows.flatMap((row) => {
        const own = row.items.filter(({ billId }) => ids.has(billId))
        return own.length ? { ...show(db, row), amount: sumOf(own, ({ amount }) => amount) } : []
      })
    }),
  ],
  routes(api) {
    serveKind(api, 'receipt', 'RECEIPT')
    serveKind(api, 'payment', 'PAYMENT')
    serveRefunds(api)
  },
})

/**
 * Leaves out requestKey and the items, of which the two discount totals remain. advanceNo is
 * undefined for a row without an advance.
 */
function show(db: Database, { items, requestKey: _key, ...row }: StoredSettlement) {
  return {
    ...row,
    ...voucherOf(db, row),
    accountName: db(accounts).get(row.accountId).name,
    advanceNo: db(advances).find(row.advanceId)?.advanceNo,
    discountAmount: sumOf(items, ({ discount }) => discount),
    discountFc: sumOf(items, ({ discountFc }) => discountFc),
  } satisfies Settlement
}

const showItems = (db: Database, { items }: StoredSettlement): SettlementDetail['items'] =>
  items.map((item) => {
    // The item's own amount is what this settlement paid on the bill, so the amount of the bill
    // itself goes out as billAmount.
    const { billNo, sourceType, sourceNo, billDate, amount } = db(bills).get(item.billId)
    return { ...item, billNo, sourceType, sourceNo, billDate, billAmount: amount }
  })

/**
 * An id of the other kind counts as not found, so a route for receipts does not reach a payment.
 * If refund is omitted, the row's flag is compared with itself and both sorts pass.
 */
function find(db: Database, id: number, kind: Direction, refund?: boolean): StoredSettlement {
  const row = db(settlements).get(id)
  if (row.kind !== kind || row.refund !== (refund ?? row.refund)) throw new NotFound()
  return row
}

/**
 * makeSettlementVoucher runs inside the filter, so this makes the vouchers and counts the ids for
 * which it gave a truthy result.
 */
const makeVouchers = (call: Call, kind: Direction, refund: boolean): number =>
  call.ids.filter((id) => makeSettlementVoucher(call, find(call.db, id, kind, refund))).length

function serveKind({ db, get, post, del }: Api, name: SettlementKind, kind: Direction): void {
  const path = `/fin/settlement/${name}`
  const needs = (action: string) => ({ perm: `fin:${name}:${action}` })
  const newest = (query: Call['query']) =>
    db(settlements)
      .rows.filter((row) => row.kind === kind && isPartners(query, row))
      .toReversed()

  get<PageResult<Settlement>>(
    path,
    ({ query }) => {
      // Query values are strings, so the flag is compared as 'true' or 'false'. An empty or absent
      // refund lets both sorts through.
      const rows = newest(query).filter(
        (row) =>
          isFound(query.keyword, row.settleNo) &&
          (!query.refund || query.refund === String(row.refund)) &&
          (query.unbooked !== 'true' || awaitsVoucher(db, row)),
      )
      const { records, total } = toPage(rows, query)
      // show looks into other tables, so it runs on the records of the page and not on all rows
      // found.
      return { records: records.map((row) => show(db, row)), total }
    },
    needs('list'),
  )
  get<PageResult<SettlementDiscount>>(
    `${path}/discounts`,
    ({ query }) => {
      const rows = newest(query)
        .filter(({ status, settleDate: date }) => {
          // An absent bound falls back on the row's own date, which makes its comparison true.
          return status === 'APPROVED' && date >= (query.beginDate || date) && date <= (query.endDate || date)
        })
        .flatMap((row) => {
          const { id: settlementId, settleNo, settleDate, partnerName, currency, createByName, remark } = row
          const head = { settlementId, settleNo, settleDate, partnerName, currency, createByName, remark }
          // Gives one row for each bill with a discount other than zero. The settlement's fields
          // are spread after the item's and win where names meet.
          return showItems(db, row).flatMap(({ discount, ...item }) =>
            discount ? { ...item, ...head, discount } : [],
          )
        })
      // The keyword may be the number of a bill or of its source, so the search waits until the
      // rows are spread out. The total therefore counts discounts, not settlements.
      return toPage(
        rows.filter((row) => isFound(query.keyword, row.settleNo, row.billNo, row.sourceNo)),
        query,
      )
    },
    needs('list'),
  )
  get<SettlementDetail>(
    `${path}/:id`,
    ({ id }) => ({ ...show(db, find(db, id, kind)), items: showItems(db, find(db, id, kind)) }),
    needs('list'),
  )
  // kind comes after the body, so the route decides it whatever the client sends.
  post<number, SettlementPayload>(
    path,
    (call) => createSettlement(call, { ...call.body, kind }).id,
    needs('add'),
  )
  post<number>(`${path}/voucher/:ids`, (call) => makeVouchers(call, kind, false), needs('voucher'))
  // The whole list is looked up before eachOf starts, so an id that is not found stops the call
  // before anything is removed. Refunds are not found here; they are cancelled through
  // serveRefunds.
  del(
    `${path}/:ids`,
    (call) =>
      eachOf(
        call.ids.map((id) => find(db, id, kind, false)),
        (row) => {
          if (row.method === 'NOTE')
            throw new Refusal('票据结算请在票据业务中撤销', 'Take this back on the notes page')
          expectUnbooked(db, row)
          removeSettlement(call, row.id)
        },
      ),
    needs('remove'),
  )
}

/** A refund is a receipt by its partner and a payment by its money, and needs the rights of both. */
function serveRefunds({ db, post }: Api): void {
  const path = '/fin/settlement/receipt/refund'
  // The perm option of the other routes holds a single right, so these pairs of rights are checked
  // inside the handlers.
  const demand = ({ can }: Pick<Call, 'can'>, ...perms: string[]) => {
    if (!perms.every(can)) throw new Forbidden()
  }
  post<number, RefundPayload>(path, (call) => {
    demand(call, 'fin:receipt:list', 'fin:payment:add')
    return createRefund(call, call.body).id
  })
  post<number>(`${path}/voucher/:ids`, (call) => {
    demand(call, 'fin:receipt:voucher', 'fin:payment:voucher')
    return makeVouchers(call, 'RECEIPT', true)
  })
  post<void, { reason?: string; moneyReturned?: boolean }>(`${path}/:id/cancel`, (call) => {
    demand(call, 'fin:receipt:list', 'fin:payment:remove')
    // A reason made of blanks trims to an empty string and is refused like a missing one.
    const reason = call.body.reason?.trim()
    if (!reason || !call.body.moneyReturned) {
      throw new Refusal('请填写撤销原因并确认款项已退回', 'Give a reason and confirm that the money is back')
    }
    cancelRefund(call, find(db, call.id, 'RECEIPT', true), reason)
  })
}
