/*
 * Tests orders from entry to completion, partly through the HTTP routes and partly by calling the
 * order book directly. Each test starts its own server through start, which signs a user in and
 * gives an actor for the same user. Much of the checking is arithmetic: how promotions, rebates
 * and whole-order discounts are shared out over deliveries, returns and later changes, with
 * expected sums given to the cent. The rest covers limits, approval, imports and foreign
 * currencies.
 */
import { expect, it } from 'vitest'
import type { Order, SalesImportResult } from '../../../src/api/scm/order.ts'
import type { PromotionPreview } from '../../../src/api/scm/promotion.ts'
import { openPrice } from '../../../src/utils/scm/openPart.ts'
import { actor } from '../../access.ts'
import { day } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { contractFromOrder } from '../crm/contractBook.ts'
import { materials } from '../wms/catalogue.ts'
import { approve, instances, openTasks } from '../workflow/engine.ts'
import {
  approveOrder,
  closeOrder,
  orders,
  placeOrder,
  recordProgress,
  reviseOrder,
  submitOrder,
  unapproveOrder,
  type OrderInput,
} from './orderBook.ts'
import { customers } from './partners.ts'
import { defaultPrice, materialByCode } from './pricing.ts'
import { promotions } from './promotions.ts'
import { rebateBalance } from './rebates.ts'
import { carryOut } from './tradeSeeds.ts'

/**
 * Gives a test both ways in: call goes through the routes as the signed-in user, while by is
 * handed straight to order book functions. Materials are looked up by code, so tests do not depend
 * on their ids.
 */
async function start(user: string) {
  const started = await startServer()
  await started.signIn(user)
  const { db } = started.server
  return { ...started, db, by: actor(db, user), idOf: (code: string) => materialByCode(db, code).id }
}

it('works promotions, the rebate and the discount into an order, and keeps the prices as entered', async () => {
  const { call, idOf } = await start('sales')
  const items = [
    { materialId: idOf('THA-110'), qty: 100, price: 100 },
    { materialId: idOf('VAC-020'), qty: 45, price: 100 },
  ]
  const body = { partnerId: 9, rebateAmount: 280, wholeDiscount: 20, items }
  const { data: id } = await call<number>('POST /scm/sales/order', body)
  // Saving the same body again must not deduct anything twice. The goods come to 10,000 + 4,500 =
  // 14,500; less 500 for promotions, 280 rebate and 20 whole discount, that is 13,700 after both
  // saves.
  await call(`PUT /scm/sales/order/${id}`, body)

  const { data: order } = await call<Order>(`GET /scm/sales/order/${id}`)
  expect(order).toMatchObject({ discountAmount: 500, totalAmount: 13_700 })
  expect(order.items).toMatchObject([
    { origPrice: 100 },
    { origPrice: 100 },
    { gift: true, qty: 2, amount: 0 },
  ])
  // The balance fell by 280 once, although the order was saved twice. The 3,740 left do not cover
  // the 4,000 asked for next.
  expect((await call('GET /scm/rebate/balance?customerId=9')).data).toBe(4020 - 280)
  expect((await call('POST /scm/sales/order', { ...body, rebateAmount: 4000 })).msg).toContain('返利余额')
})

it('prices by the closest agreement and refuses what is below a blocking limit', async () => {
  const { db, call, idOf } = await start('sales')
  // The quantity alone decides here: at 99 pieces the price comes from the customer's level, from
  // 100 on the price list takes over.
  const sourceAt = (qty: number) =>
    defaultPrice(db, 'sales', { partnerId: 2, materialId: idOf('THA-100'), qty }).source
  expect([sourceAt(99), sourceAt(100)]).toEqual(['PRICE_LEVEL', 'PRICE_LIST'])
  const items = [{ materialId: idOf('GTW-500'), qty: 1, price: 10 }]
  expect((await call('POST /scm/sales/order', { partnerId: 2, items })).msg).toContain('最低销售价')
})

it.each([
  ['sales/order', 'partnerId', 'approve'],
  ['quotation', 'customerId', 'submit'],
])(
  'a draft of %s can be edited though its partner and goods are off, but not submitted',
  async (path, partner, submit) => {
    const { db, call, idOf } = await start('admin')
    const [own, other] = [idOf('THA-100'), idOf('THA-110')]
    const bodyOf = (partnerId: number, ...ids: number[]) => ({
      [partner]: partnerId,
      remark: '加急',
      items: ids.map((materialId) => ({ materialId, qty: 1, price: 500 })),
    })
    const { data: id } = await call<number>(`POST /scm/${path}`, bodyOf(2, own))
    // Switched off after the draft was made, so the draft already holds a partner and a material
    // that may no longer be chosen.
    for (const row of [...db(customers).rows, ...db(materials).rows]) row.status = 0

    // What the draft already had passes. A different partner or an added material is refused, and
    // so are submitting the draft and entering a new one with the same content.
    expect(await call(`PUT /scm/${path}/${id}`, bodyOf(2, own))).toMatchObject({ code: 200 })
    expect((await call(`PUT /scm/${path}/${id}`, bodyOf(3, own))).msg).toContain('已停用')
    expect((await call(`PUT /scm/${path}/${id}`, bodyOf(2, own, other))).msg).toContain('THA-110')
    expect((await call(`POST /scm/${path}/${id}/${submit}`)).msg).toContain('已停用')
    expect((await call(`POST /scm/${path}`, bodyOf(2, own))).msg).toContain('已停用')
  },
)

it('takes a purchase order to approval and back, and keeps it within its contract', async () => {
  const { db, call, idOf } = await start('buyer')
  const line = { materialId: idOf('MOT-001'), contractItemId: 11, qty: 3000, price: 18.5 }
  const body = { partnerId: 6, contractId: 2, items: [line] }
  const { data: id } = await call<number>('POST /scm/purchase/order', body)
  // The same body fitted the contract a moment ago, so the first order counts against the limit
  // while it is still a draft.
  expect((await call('POST /scm/purchase/order', body)).msg).toContain('合同数量上限')

  expect((await call(`POST /scm/purchase/order/${id}/approve`)).data).toBe(true)
  // Once submitted, the order is no draft and cannot be deleted; withdrawing makes it one again.
  expect((await call(`DELETE /scm/purchase/order/${id}`)).msg).toContain('草稿')
  await call(`POST /scm/purchase/order/${id}/withdraw`)
  expect(db(orders.purchase).get(id).status).toBe('DRAFT')
})

it('follows receipts, returns and a change to the cent', async () => {
  const { by, idOf } = await start('buyer')
  const terms = { materialId: idOf('MOT-001'), price: 10, taxRate: 13, deliveryDate: null }
  const order = placeOrder(by, 'purchase', { partnerId: 6, wholeDiscount: 1, items: [{ ...terms, qty: 3 }] })
  approveOrder(by, 'purchase', order)
  // Books a quantity on the order's one line and gives back the amount that falls to it, so the
  // shares can be compared.
  const book = (qty: number, more = {}) =>
    recordProgress(by, 'purchase', order, order.items[0]!, { qty, ...more }).amount
  const changeTo = (qty: number) =>
    reviseOrder(by, 'purchase', order, {
      lines: [{ ...terms, action: 'MODIFY', orderItemId: order.items[0]!.id, qty }],
      wholeDiscount: null,
    })

  // The order comes to 3 × 10 − 1 = 29. One piece is 9.67 and two are 19.33, so the second gets
  // 9.66: amounts follow the running total, and no cent is lost to rounding.
  expect([book(1), book(1)]).toEqual([9.67, 9.66])
  // Two pieces have been received, so the line cannot shrink to one.
  expect(() => changeTo(1)).toThrow('已完成数量')
  order.supplierConfirm = 'ACCEPTED'
  changeTo(5)
  // The new total is 5 × 10 − 1 = 49. The supplier accepted the earlier version, so the
  // confirmation is cleared by the change.
  expect(order).toMatchObject({ version: 2, totalAmount: 49, status: 'PARTIAL', supplierConfirm: null })
  expect(() => book(4)).toThrow('不超过 3')
  // The last receipt takes what remains of the total, 49 − 19.33 = 29.67, not three times a
  // rounded price.
  expect([book(3), order.status]).toEqual([29.67, 'COMPLETED'])
  // A return to be replenished opens the quantity again, which takes a completed order back to
  // PARTIAL. One of five pieces is worth 49 / 5 = 9.80.
  expect([book(1, { returns: true, replenish: true }), order.status]).toEqual([9.8, 'PARTIAL'])
  closeOrder(by, 'purchase', order)
  // Five were received and one went back, so four can still be returned, even after the order is
  // closed.
  expect(() => book(5, { returns: true })).toThrow('不超过 4')
})

// Each case gives its title, the terms, the quantity shipped beforehand, the changes, the total
// after each change and the rebate still used at the end. In the first, 5 of 10 are shipped at 100
// and the open 5 drop to 80, which makes 500 + 400 = 900; raising the quantity to 11 adds one more
// at 80 for 980. In the last, halving the order halves the 120 of deductions to 60: the whole
// discount keeps its 20 and the rebate falls to 40.
it.each<[string, Partial<OrderInput>, number, { qty?: number; price?: number }[], number[], number?]>([
  ['a price of its own for what is open', {}, 5, [{ price: 80 }, { qty: 11 }], [900, 980]],
  ['a rebate that stays one sum', { rebateAmount: 100 }, 0, [{ qty: 20 }, { price: 95 }], [1900, 1800], 100],
  ['what is left of a rebate back', { rebateAmount: 100 }, 5, [{ qty: 5 }], [450], 50],
  [
    'a rebate before the whole discount',
    { rebateAmount: 100, wholeDiscount: 20 },
    5,
    [{ qty: 5 }],
    [440],
    40,
  ],
])('gives a changed order %s', async (_, terms, shipped, changes, totals, rebate = 0) => {
  const { by, db, call, idOf } = await start('sales')
  const balance = rebateBalance(db, 9)
  const items = [{ materialId: idOf('SEN-T01'), qty: 10, price: 100 }]
  const order = placeOrder(by, 'sales', { partnerId: 9, ...terms, items })
  approveOrder(by, 'sales', order)
  if (shipped) recordProgress(by, 'sales', order, order.items[0]!, { qty: shipped })
  const seen = changes.map((change) => {
    const [line] = order.items
    // Starts from the price of the open part, so that a change naming just a quantity keeps the
    // price set by the change before it.
    const revised = { ...line!, price: openPrice(line!), ...change, orderItemId: line!.id }
    reviseOrder(by, 'sales', order, { lines: [{ ...revised, action: 'MODIFY' }], wholeDiscount: null })
    return order.totalAmount
  })
  expect(seen).toEqual(totals)
  // The rebate is measured by the customer's balance, which shows whether the unused part really
  // went back.
  expect(round2(balance - rebateBalance(db, 9))).toBe(rebate)
  if (shipped) return

  // Opened again, it loses nothing twice.
  unapproveOrder(by, 'sales', order)
  // Sends the prices as they were entered, with origPrice where the line has one, so that saving
  // starts from the same figures as the first entry.
  const entered = order.items.map((line) => ({ ...line, price: line.origPrice ?? line.price }))
  await call(`PUT /scm/sales/order/${order.id}`, { ...order, items: entered })
  expect(order.totalAmount).toBe(totals.at(-1))
})

// The columns are the changed line's index, its new quantity, the discount left on the order and
// the discount of each promotion still in use. Halving 600 pieces halves that line's 3,000 to
// 1,500, and with the other 1,000 this leaves 2,500. A gift counts as a use with a discount of 0,
// so taking it off shortens the list but not the sum.
it.each([
  ['half of what is sold at 95 %', 0, 300, 2500, [1500, 1000, 0]],
  ['all of it', 0, 0, 1000, [1000, 0]],
  ['the gift', 2, 0, 4000, [3000, 1000]],
])('a change that takes off %s takes off its promotion', async (_, index, qty, discountAmount, uses) => {
  const { db, by, idOf } = await start('sales')
  db(customers).get(9).level = 'VIP'
  const items = Object.entries({ 'THA-110': 600, 'VAC-020': 45 }).map(([code, pieces]) => {
    return { materialId: idOf(code), qty: pieces, price: 100 }
  })
  const order = placeOrder(by, 'sales', { partnerId: 9, rebateAmount: 100, wholeDiscount: 20, items })
  approveOrder(by, 'sales', order)
  expect(order.discountAmount).toBe(4000)
  // Renamed after the order was placed, so the change has to manage without matching the
  // promotions' present names.
  for (const offer of db(promotions).rows) offer.name = '往期促销'
  const line = order.items[index]!
  const change = { ...line, qty, price: openPrice(line), orderItemId: line.id }
  // A quantity of 0 in the table stands for removing the line.
  const lines = [{ ...change, action: qty ? ('MODIFY' as const) : ('REMOVE' as const) }]
  reviseOrder(by, 'sales', order, { lines, wholeDiscount: null })
  expect(order).toMatchObject({ discountAmount, promotionUses: uses.map((off) => ({ discountAmount: off })) })
})

it('makes a contract of all that an order comes to, at one price a line', async () => {
  const { by, idOf } = await start('sales')
  const items = ['SEN-T01', 'VAC-025'].map((code) => ({ materialId: idOf(code), qty: 10, price: 100 }))
  const order = placeOrder(by, 'sales', { partnerId: 9, rebateAmount: 100, wholeDiscount: 40, items })
  approveOrder(by, 'sales', order)
  const [first, back] = order.items
  recordProgress(by, 'sales', order, first!, { qty: 5 })
  recordProgress(by, 'sales', order, back!, { qty: 10 })
  // Everything delivered on this line comes back to be replenished, so nothing counts as done and
  // the line can be cut to 0 below.
  recordProgress(by, 'sales', order, back!, { qty: 10, returns: true, replenish: true })
  const changes = [
    { ...first!, price: 80 },
    { ...back!, qty: 0 },
  ]
  const lines = changes.map((line) => ({ ...line, action: 'MODIFY' as const, orderItemId: line.id }))
  reviseOrder(by, 'sales', order, { lines, wholeDiscount: null })
  // Five pieces went out at 100 and five are open at 80. The full 100 of rebate and 40 of whole
  // discount now rest on this one line.
  expect(order.totalAmount).toBe(500 + 400 - 140)
  const contract = contractFromOrder(by, order)
  // The contract allows one price a line, though half of this one was sold at 100 and half at 80.
  // Its worth less the contract's whole discount must still give the order's 760, and the emptied
  // line is left out.
  const worth = sumOf(contract.items, ({ qtyLimit, origPrice }) => qtyLimit! * origPrice!)
  expect([contract.items.length, worth - contract.wholeDiscount]).toEqual([1, order.totalAmount])
  const { wholeDiscount } = carryOut(by, 'sales', order)
  // The delivery of the rest bears the whole discount in proportion: of the 140 in deductions 40
  // are whole discount, so the same 40/140 applies to what the first delivery did not take.
  expect(wholeDiscount).toBe(round2((40 * (140 - first!.doneShare)) / 140))
})

it('leaves the agreed price alone when only the quantity or the discount changes', async () => {
  const { by, idOf } = await start('buyer')
  const terms = { materialId: idOf('MOT-001'), price: 0.0525, taxRate: 13, deliveryDate: null }
  const items = [
    { ...terms, qty: 3 },
    { ...terms, qty: 2000 },
  ]
  const order = placeOrder(by, 'purchase', { partnerId: 6, wholeDiscount: 20, items })
  approveOrder(by, 'purchase', order)
  const change = { ...terms, action: 'MODIFY' as const, orderItemId: order.items[0]!.id, qty: 5 }
  // A wholeDiscount of 0 removes the discount, whereas null, as used in other tests here, leaves
  // it as it is.
  reviseOrder(by, 'purchase', order, { lines: [change], wholeDiscount: 0 })
  // The four decimals must survive. Working the price back from the rounded amount would give 0.26
  // / 5 = 0.052.
  expect(order.items).toMatchObject([{ price: 0.0525, amount: 0.26 }, { price: 0.0525 }])
})

it('keeps the size of a pack that the material no longer has', async () => {
  const { db, call, idOf } = await start('admin')
  const material = db(materials).get(idOf('RES-001'))
  const { unit: unitName, ratio: unitRatio } = material.units[0]!
  // The quantity is in base units, so two packs are entered as twice the ratio.
  const items = [{ materialId: material.id, qty: 2 * unitRatio, price: 0.01, unitName, unitRatio }]
  const body = { partnerId: 2, items }
  const { data: id } = await call<number>('POST /scm/purchase/order', body)
  // From here on the pack size is known from the order line alone, and saving again must not lose
  // it.
  material.units = []
  await call(`PUT /scm/purchase/order/${id}`, body)
  expect(db(orders.purchase).get(id).items).toMatchObject([{ qty: 2 * unitRatio, unitName, unitRatio }])
})

it.each([
  ['USD', 20_203, true],
  ['JPY', 765_432, false],
])('asks about %s %d as about so many yuan', async (currency, price, isLarge) => {
  const { db, by, idOf } = await start('buyer')
  // With a quantity of 1 the price is also the order's total. The yen figure is far the larger
  // number but the smaller sum in yuan, so a comparison without conversion would get both cases
  // wrong.
  const order = placeOrder(by, 'purchase', {
    partnerId: 2,
    currency,
    items: [{ materialId: idOf('RES-001'), qty: 1, price }],
  })
  submitOrder(by, 'purchase', order)
  const instance = db(instances).get(order.flowInstanceId!)
  const [first] = openTasks(db, instance)
  approve(db, first!, actor(db, first!.userId).user)
  // After the first approval the large order waits for another, while the smaller one is through.
  expect(order.status).toBe(isLarge ? 'APPROVING' : 'APPROVED')
  expect(instance.business).toContainEqual(
    expect.objectContaining({ value: `${currency} ${price.toFixed(2)}` }),
  )
})

it('imports external orders all or not at all, and each only once', async () => {
  const { call } = await start('sales')
  const send = async (...lines: string[][]) => {
    // Row numbers start at 2, so the unknown material in the second line is reported as row 3.
    const rows = lines.map(([externalNo, materialCode], index) => ({
      rowNum: index + 2,
      data: { externalNo, materialCode, customerCode: 'C0002', orderDate: day(), qty: 2 },
    }))
    return (await call<SalesImportResult>('POST /scm/sales/import', { rows })).data
  }
  expect(await send(['A', 'THA-100'], ['B', 'NONE'])).toMatchObject({ orders: 0, errors: [{ rowNum: 3 }] })
  // Order A goes through here as new, which shows that the failed import before left nothing
  // behind. Two rows with the same external number make one order.
  expect(await send(['A', 'THA-100'], ['A', 'THA-110'])).toEqual({ orders: 1, skipped: [], errors: [] })
  expect(await send(['A', 'THA-100'])).toEqual({ orders: 0, skipped: ['A'], errors: [] })
})

it('takes the previewed promotions off a foreign order, and none off agreed prices, however often it is saved', async () => {
  const { call, by, db, idOf } = await start('sales')
  db(customers).get(2).level = 'VIP'
  const items = [{ materialId: idOf('THA-110'), qty: 333, price: 59.5527 }]
  const body = { partnerId: 2, orderDate: day(), currency: 'USD', exchangeRate: 7.0437, items }
  // The preview is asked in yuan and the order is placed in dollars, so the prices are converted
  // first and the discount is converted back below.
  const inYuan = items.map((item) => ({ ...item, price: item.price * body.exchangeRate }))
  const question = { customerId: 2, orderDate: day(), items: inYuan }
  const { data: preview } = await call<PromotionPreview>('POST /scm/promotion/preview', question)
  const { data: id } = await call<number>('POST /scm/sales/order', body)
  const off = round2(preview.discountAmount / body.exchangeRate)
  // Makes sure that a promotion applies at all; with a discount of 0 the comparison that follows
  // would prove little.
  expect(preview.discountAmount).toBeGreaterThan(1000)
  expect(db(orders.sales).get(id)).toMatchObject({
    discountAmount: off,
    totalAmount: round2(round2(333 * 59.5527) - off),
  })

  // An order that came from a quotation has agreed prices. The save sends no source, and the total
  // must still stay free of promotions.
  const agreed = placeOrder(by, 'sales', { partnerId: 2, source: 'QUOTATION', items })
  await call(`PUT /scm/sales/order/${agreed.id}`, { ...body, currency: 'CNY' })
  expect(agreed.totalAmount).toBe(round2(333 * 59.5527))
})
