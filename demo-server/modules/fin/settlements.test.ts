/*
 * Runs settlements on a started demo server, from the bill that is owed to the statements, traces
 * and plans that read the payment. Requests go through HTTP after signIn, while setup and
 * approvals call the book functions on the same db. Rows held from before, such as bill and
 * payment, are read again later, so the tests count on the books changing those very objects.
 */
import { expect, it } from 'vitest'
import type { FundPlan } from '../../../src/api/fin/fundPlan.ts'
import type { OrderTrace } from '../../../src/api/scm/orderTrace.ts'
import { actor } from '../../access.ts'
import { accountByCode } from '../../books/accounts.ts'
import { auditBooks } from '../../books/audit.ts'
import { bills, makeBillVoucher, openAmount, raiseBill } from '../../books/bills.ts'
import { stepVoucher } from '../../books/vouchers.ts'
import { day, period } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { placeOrder } from '../scm/orderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { approveFully } from '../workflow/start.ts'
import { advances } from './advanceBook.ts'
import { addAsset, assets } from './assets/assetBook.ts'
import { partnerStatement } from './partnerStatement.ts'
import { createSettlement, makeSettlementVoucher, settlements } from './settlementBook.ts'
import { cashFlow } from './statements.ts'

it('pays a foreign bill once, after approval, keeps the statement true and restores the bill on deletion', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const partner = { kind: 'AP', partnerId: 3 } as const
  const owed = { ...partner, sourceType: 'MANUAL', amount: 10_000, currency: 'USD', exchangeRate: 7 } as const
  const bill = raiseBill(actor(db, 'accountant'), owed)
  const head = {
    partnerId: 3,
    settleDate: day(),
    method: 'TRANSFER',
    accountId: accountByCode(db, '100201').id,
  }
  // 9990 paid and 10 of discount clear the bill of 10,000. The total of 10,090 leaves 100 over,
  // which at 7.1 makes the advance of 710 expected below.
  const items = [{ billId: bill.id, amount: 9990, discount: 10 }]
  const pay = (change = {}) =>
    call<number>('POST /fin/settlement/payment', {
      ...head,
      items,
      exchangeRate: 7.1,
      totalAmount: 10_090,
      toAdvance: true,
      ...change,
    })
  await signIn('accountant')

  // A rate of zero, an excess of 100 with nowhere to go, and a total one cent short of the 9990
  // are each refused.
  for (const fault of [{ exchangeRate: 0 }, { toAdvance: false }, { totalAmount: 9989.99 }]) {
    expect((await pay(fault)).code).toBe(400)
  }
  const { data: id } = await pay()
  // While the first payment is in approval, a second one for the same bill is refused, and the
  // first can be neither deleted nor given a voucher.
  expect((await pay()).msg).toContain('审批中')
  expect((await call(`DELETE /fin/settlement/payment/${id}`)).code).toBe(400)
  expect((await call(`POST /fin/settlement/payment/voucher/${id}`)).code).toBe(400)
  expect(bill.status).toBe('UNSETTLED')

  approveFully(db, db(settlements).get(id))
  expect([bill.status, db(advances).rows.at(-1)!.amount]).toEqual(['SETTLED', 710])
  const open = sumOf(db(bills).rows, (row) =>
    row.kind === 'AP' && row.partnerId === 3 ? openAmount(row) : 0,
  )
  const paidAhead = db(advances).rows.filter((row) => row.kind === 'PAYMENT' && row.partnerId === 3)
  // The statement sets what is still owed against money paid ahead and not yet used, so the excess
  // has to lower the closing figure too.
  expect(partnerStatement(db, { ...partner, begin: day(-30), end: day() }).closing).toBe(
    round2(open - sumOf(paidAhead, (row) => row.amount - row.usedAmount)),
  )

  // Once approved, the payment can be deleted, which must reopen the bill and take the advance
  // away with it.
  await call(`DELETE /fin/settlement/payment/${id}`)
  expect([bill.status, db(advances).find(paidAhead.at(-1)!.id)]).toEqual(['UNSETTLED', undefined])
  expect(auditBooks(db)).toEqual([])
})

it("shows an order's trace the part of a receipt that paid that order", async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const by = actor(db, 'admin')
  const paid = [1080.41, 357.01, 424.8].map((amount) => {
    const items = [{ materialId: materialByCode(db, 'THA-100').id, qty: 1, price: amount }]
    const order = placeOrder(by, 'sales', { partnerId: 1, items, promotions: 'none' })
    const owed = { kind: 'AR', partnerId: 1, sourceType: 'MANUAL', sourceNo: order.orderNo, amount } as const
    return { order, amount, billId: raiseBill(by, owed).id }
  })
  createSettlement(by, {
    kind: 'RECEIPT',
    partnerId: 1,
    settleDate: day(),
    method: 'TRANSFER',
    accountId: accountByCode(db, '100201').id,
    remark: '',
    items: paid.map(({ billId, amount }) => ({ billId, amount })),
    exchangeRate: null,
    totalAmount: 1862.22,
    toAdvance: false,
  })
  await signIn('admin')
  for (const { order, amount } of paid) {
    const { data } = await call<OrderTrace>(`GET /bi/trace/order/sales/${order.id}`)
    // toMatchObject also compares the length of an array, so each order must show exactly one
    // settlement, with its own share and not the 1862.22 of the whole receipt.
    expect(data.settlements).toMatchObject([{ amount }])
  }
})

it('knows the money for a machine before and after it is booked, and what it was for', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const by = actor(db, 'accountant')
  await signIn('admin')
  const { id: _id, charges: _charges, disposal: _disposal, billId: _billId, ...card } = db(assets).rows[0]!
  const machine = {
    ...card,
    code: 'ZZ',
    originalValue: 10_000,
    openingMonths: null,
    openingAccumulated: null,
  }
  // 10,000 for the machine and 1300 of tax make the bill of 11,300 that is paid below.
  const bill = db(bills).get(addAsset(by, { ...machine, supplierId: 1, taxAmount: 1300 }).billId!)
  makeBillVoucher(by, bill.id)
  const figures = async () => {
    const { data: plan } = await call<FundPlan>('GET /fin/fund-plan')
    const { lines } = cashFlow({ db, say: (zh) => zh }, { begin: period(), end: period() })
    const spent = lines.find(({ name }) => name.startsWith('购建长期资产'))!
    return { closing: plan.periods.at(-1)!.closing, spent: spent.amount! }
  }

  const before = await figures()
  const payment = createSettlement(by, {
    kind: 'PAYMENT',
    partnerId: 1,
    settleDate: day(),
    method: 'TRANSFER',
    accountId: accountByCode(db, '100201').id,
    exchangeRate: null,
    items: [{ billId: bill.id, amount: 11_300 }],
    totalAmount: 11_300,
    toAdvance: false,
    remark: '',
  })
  approveFully(db, payment)
  expect(await figures()).toEqual(before)
  makeSettlementVoucher(by, payment)
  // The cash flow statement reads posted vouchers, so the 11,300 shows after both steps and not
  // before. The plan's closing figure stays put throughout, because it had counted the unpaid bill
  // already.
  stepVoucher(by, payment.voucherId!, 'audit', 'post')
  expect(await figures()).toEqual({ ...before, spent: before.spent + 11_300 })
})
