/*
 * Runs the price, promotion, quotation and rebate rules against a started demo server. Each test
 * calls start() for its own server with the sales user signed in, then works through the routes
 * with call or directly on the tables and books. Rows changed by hand, such as an expiry date,
 * count as stored state for the calls that follow, so the order of steps within a test matters.
 */
import { expect, it } from 'vitest'
import type { PromotionPreview } from '../../../src/api/scm/promotion.ts'
import { actor } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { billsOf } from '../../books/bills.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { placeOrder, removeOrder } from './orderBook.ts'
import { defaultPrice, materialByCode } from './pricing.ts'
import { draftQuotation, orderQuotation, submitQuotation } from './quotationBook.ts'
import { rebates } from './rebates.ts'

async function start() {
  const started = await startServer()
  await started.signIn('sales')
  const { db } = started.server
  return { ...started, db, by: actor(db, 'sales'), materialId: materialByCode(db, 'THA-110').id }
}

it('orders a quotation once, at its own prices, and frees it when the order goes', async () => {
  const { by, materialId } = await start()
  // 100 × 90 less the whole discount of 50 gives the 8950 expected below. The seeded 5% promotion
  // on THA-110 from 50 pieces is not taken off as well.
  const quotation = draftQuotation(by, {
    customerId: 2,
    wholeDiscount: 50,
    items: [{ materialId, qty: 100, price: 90 }],
  })
  submitQuotation(by, quotation)
  const order = orderQuotation(by, quotation)
  expect(order).toMatchObject({ totalAmount: 8950, taxAmount: quotation.taxAmount })
  expect(() => orderQuotation(by, quotation)).toThrow('只有已审核')

  // Removing the order puts the quotation back to APPROVED, so the last refusal comes from the
  // expiry date and not from the status.
  removeOrder(by, 'sales', order)
  expect(quotation).toMatchObject({ status: 'APPROVED', orderId: null })
  quotation.validTo = day(-1)
  expect(() => orderQuotation(by, quotation)).toThrow('已过有效期')
})

it('takes only the largest reduction that is reached', async () => {
  const { call, materialId } = await start()
  for (const [thresholdAmount, reduceAmount] of [
    [100, 10],
    [500, 60],
    [5000, 900],
  ]) {
    const period = { beginDate: day(), endDate: day() }
    await call('POST /scm/promotion', {
      ...period,
      name: '满减',
      promoType: 'REDUCE',
      thresholdAmount,
      reduceAmount,
    })
  }
  // Ten at 100 make 1000, which reaches 100 and 500 but not 5000. The 900 is passed over, 60 is
  // taken and 10 is left out; adding up would give 70.
  const body = { customerId: 2, orderDate: day(), items: [{ materialId, qty: 10, price: 100 }] }
  const { data } = await call<PromotionPreview>('POST /scm/promotion/preview', body)
  expect(data.discountAmount).toBe(60)
})

it('takes a settlement back with its credit note, but not a balance that orders have used', async () => {
  const { call, db, by, materialId } = await start()
  const due = db(rebates).rows.find(({ status, endDate }) => status === 'ACTIVE' && endDate < day())!
  const path = `POST /scm/rebate/${due.id}`
  await call(`${path}/settle`, {})
  expect(billsOf(db, due.rebateNo)).toMatchObject([{ amount: -due.rebateAmount! }])
  await call(`${path}/unsettle`)
  expect(billsOf(db, due.rebateNo)).toEqual([])

  // In this mode the settlement becomes a balance for later orders. Once an order has used even 1
  // of it, taking it back must fail and leave the status as it was.
  due.settleMode = 'NEXT_ORDER'
  await call(`${path}/settle`, {})
  placeOrder(by, 'sales', { partnerId: due.customerId, rebateAmount: 1, items: [{ materialId, qty: 1 }] })
  expect((await call(`${path}/unsettle`)).msg).toContain('已被订单抵扣')
  expect(db(rebates).get(due.id).status).toBe('SETTLED')
  expect(auditBooks(db)).toEqual([])
})

it('buys at the price of the framework contract, else of the agreement, else at cost with its tax', async () => {
  const { db } = await start()
  const ask = (code: string, partnerId: number) =>
    defaultPrice(db, 'purchase', { partnerId, materialId: materialByCode(db, code).id })
  expect(ask('MCU-001', 1)).toMatchObject({ price: 6.8, taxRate: 13, source: 'CONTRACT_PRICE' })
  expect(ask('PWR-001', 1)).toMatchObject({ price: 1.155, taxRate: 13, source: 'SUPPLIER_PRICE' })
  // Supplier 2 has neither a contract nor an agreement for this material, so its cost of 1.1 is
  // raised by 13% tax to 1.243.
  expect(ask('PWR-001', 2)).toMatchObject({ price: 1.243, taxRate: 13, source: 'REF_COST' })
})

it('keeps a customer that has documents', async () => {
  const { call } = await start()
  expect((await call('DELETE /scm/customer/1')).msg).toContain('只能停用')
})
