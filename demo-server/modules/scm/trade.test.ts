/*
 * Runs orders, receipts, deliveries, returns, reservations, order changes and subcontracting
 * through a demo server and checks what they leave in stock, bills and accounts. Each test calls
 * start for a server of its own, signed in as admin, with helpers that place approved orders and
 * post documents. Set-up mostly calls the modules directly, while the step under test often goes
 * through a route, so that refusals can be read from the reply. Rows taken from the database are
 * live, so an order can be checked again after later calls. Several tests end with an audit of the
 * books that must find nothing.
 */
import { expect, test } from 'vitest'
import type { OrderChange } from '../../../src/api/scm/orderChange.ts'
import type { OrderTrace } from '../../../src/api/scm/orderTrace.ts'
import type { OutsourceMaterial } from '../../../src/api/scm/outsource.ts'
import type { AtpResult } from '../../../src/api/scm/planning.ts'
import type { OrderReservation } from '../../../src/api/scm/reservation.ts'
import type { TradeDoc } from '../../../src/api/scm/trade.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import { actor } from '../../access.ts'
import { accountFor } from '../../books/accounts.ts'
import { auditBooks } from '../../books/audit.ts'
import { billsOf } from '../../books/bills.ts'
import { costsToBook } from '../../books/costs.ts'
import { outgoing } from '../../books/opening.ts'
import { moveStock } from '../../books/stock.ts'
import { movements, quantityOf, stockValues } from '../../books/stockTables.ts'
import { balanceOf } from '../../books/vouchers.ts'
import { addDays, day } from '../../clock.ts'
import { sumOf } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { blankMaterial, materials } from '../wms/catalogue.ts'
import { warehouseIds } from '../wms/places.ts'
import { processes } from '../workflow/models.ts'
import { approveFully } from '../workflow/start.ts'
import { approveOrder, orders, placeOrder, type OrderInput } from './orderBook.ts'
import { orderChanges } from './orderChanges.ts'
import { materialByCode } from './pricing.ts'
import { purchaseContracts } from './purchaseContracts.ts'
import { tradeDocs } from './tradeBook.ts'
import { carryOut } from './tradeSeeds.ts'

const warehouseId = warehouseIds.finished

async function start(now?: string) {
  const { server, call, signIn } = await startServer({ now })
  await signIn('admin')
  const { db } = server
  const by = actor(db, 'admin')
  const materialId = materialByCode(db, 'SEN-T01').id
  // What is in `more` wins over the defaults. A test that passes its own items replaces the
  // default line, and `qty` then counts for nothing, which is why such calls give 0.
  function approved(kind: OrderKind, qty: number, more?: Partial<OrderInput>) {
    const items = [{ materialId, qty, price: 50 }]
    const order = placeOrder(by, kind, { partnerId: 1, warehouseId, promotions: 'none', items, ...more })
    approveOrder(by, kind, order)
    return order
  }
  // The body comes last, so a test can override the warehouse and the date.
  const post = (kind: string, body: object) =>
    call<TradeDoc>(`POST /scm/${kind}`, { warehouseId, bizDate: day(), ...body })
  // Turns a quantity into document lines, one for each pick from stock, with the serial numbers
  // joined by commas as the payload wants them. `more` is copied onto every line.
  const picks = (id: number, qty: number, more: object) =>
    outgoing(by, id, qty, warehouseId).map((pick) => ({ ...pick, serialNos: pick.serials.join(), ...more }))
  return { db, by, call, materialId, approved, post, picks }
}

test('a receipt shows the agreed price, however little its amount tells of it', async () => {
  const { db, by, approved } = await start()
  const materialId = materialByCode(db, 'SEN-T01').id
  const items = [{ materialId, qty: 1000, price: 0.0088 }]
  const order = approved('purchase', 0, { currency: 'USD', exchangeRate: 7, items })
  // 150 pieces at 0.0088 USD are 1.32 USD, and at a rate of 7 that makes 9.24 CNY, or 0.0616 each.
  expect(carryOut(by, 'purchase', order, 0.15).items).toMatchObject([
    { qty: 150, price: 0.0616, amount: 9.24 },
  ])
  // So few pieces come to a few cents, and dividing the rounded amount by the quantity would miss
  // the agreed price.
  expect(carryOut(by, 'purchase', order, 0.009).items).toMatchObject([{ price: 0.0616 }])
})

// Null means that the contract says nothing and 30 days apply; 0 is a term of its own and makes
// the bill due on the day of the receipt.
test.each([
  [null, 30],
  [0, 0],
  [90, 90],
])("a contract's days to pay (%s) make its bills due after %d days", async (paymentDays, days) => {
  const { db, by, approved } = await start()
  const contract = db(purchaseContracts).get(1)
  Object.assign(contract, { paymentDays })
  // The order must name the contract, because the due date is worked out from the order's
  // contractId when the receipt is posted.
  const { id: contractItemId, materialId } = contract.items[0]!
  const items = [{ materialId, contractItemId, qty: 10, price: 5 }]
  const order = approved('purchase', 0, { contractId: 1, items })
  const receipt = carryOut(by, 'purchase', order, 0.5)
  expect(billsOf(db, receipt.docNo)).toMatchObject([{ dueDate: addDays(receipt.bizDate, days) }])
})

test('a foreign order is received in parts and partly replaced, and its bills add up to it', async () => {
  const { db, by, call, materialId, approved, post } = await start()
  // 3 pieces at 50 less 50 off the whole are 100 USD, which is 712.34 CNY at this rate. A third of
  // 100 does not come out even, so rounding shows up in the parts.
  const order = approved('purchase', 3, { currency: 'USD', exchangeRate: 7.1234, wholeDiscount: 50 })
  const before = quantityOf(db, materialId)
  const first = carryOut(by, 'purchase', order, 0.3)
  // One piece of three carries a third of the discount too: 33.33 USD, or 237.42 CNY.
  expect(first).toMatchObject({ amountFc: 33.33, totalAmount: 237.42, totalQty: 1 })
  // With replenish set, the returned quantity may be received once more.
  const giveBack = (qty: number) =>
    post('purchaseReturn', { orderId: order.id, replenish: 1, items: [{ ...first.items[0], qty }] })

  // One piece has been received, so two cannot go back, and the message names the limit.
  expect((await giveBack(2)).msg).toContain('不超过 1')
  await giveBack(1)
  // Three are open again: two never received and one to be replaced.
  expect(carryOut(by, 'purchase', order).totalQty).toBe(3)
  expect(order.status).toBe('COMPLETED')
  // One in, one out and three in leave three more than before.
  expect(quantityOf(db, materialId)).toBe(before + 3)

  const { data: trace } = await call<OrderTrace>(`GET /bi/trace/order/purchase/${order.id}`)
  expect(trace.tradeDocs!.map(({ kind }) => kind)).toEqual(['PURCHASE_IN', 'PURCHASE_RETURN', 'PURCHASE_IN'])
  expect(sumOf(trace.bills!, ({ amount }) => amount)).toBe(712.34)
  expect(auditBooks(db)).toEqual([])
})

test('goods come back at the cost at which they left, though the shelf is empty since', async () => {
  const { db, by, approved, post } = await start()
  // A new material has no stock or value from the seeds, so the figures below come from this test
  // alone.
  const { id: materialId } = db(materials).insert({ ...blankMaterial(), code: 'NEW-1', name: '样机' })
  const receipt = { bizType: 'IN', docBizType: 'OTHER', docNo: 'T1' } as const
  moveStock(by, receipt, [{ materialId, warehouseId, qty: 10, cost: 7 }])
  // Sells all ten, so that no stock is left from which a cost for the return could be taken.
  const order = approved('sales', 0, { items: [{ materialId, qty: 10, price: 50 }] })
  const { items } = carryOut(by, 'sales', order)
  await post('salesReturn', { orderId: order.id, items: [{ ...items[0], qty: 4 }] })
  // The ten left at 7 each, so four come back as 28, whatever the selling price.
  expect(db(stockValues).get(materialId)).toMatchObject({ qty: 4, amount: 28 })
  expect(auditBooks(db)).toEqual([])
})

test('a direct delivery needs the gifts that are due, and a refusal leaves no order behind', async () => {
  const { db, post, picks } = await start()
  const sold = picks(materialByCode(db, 'VAC-020').id, 20, { price: 300, taxRate: 13 })
  const gifts = picks(materialByCode(db, 'THA-100').id, 1, { price: 0, gift: true })
  // Counted before the refused posting, to show that the order made for a direct delivery does not
  // outlive the refusal.
  const count = db(orders.sales).rows.length

  expect((await post('salesOut', { partnerId: 2, items: sold })).msg).toContain('赠品')
  expect(db(orders.sales).rows).toHaveLength(count)

  const { data: doc } = await post('salesOut', {
    partnerId: 2,
    wholeDiscount: 100,
    items: [...gifts, ...sold],
  })
  // 20 at 300 less 100 makes 5900; the gift adds one to the quantity and nothing to the amount.
  expect(doc).toMatchObject({ totalAmount: 5900, totalQty: 21, wholeDiscount: 100, orderSource: 'DIRECT' })
  expect(db(orders.sales).get(doc.orderId).status).toBe('COMPLETED')

  // Without an orderId this return gets an order of its own, not the one delivered above. It names
  // no discount, so the bill is the full 6000, negative because it is a return.
  const { data: back } = await post('salesReturn', { partnerId: 2, items: sold })
  expect(billsOf(db, back.docNo)).toMatchObject([{ kind: 'AR', amount: -6000 }])
  expect(auditBooks(db)).toEqual([])
})

test('reservations shrink with deliveries and changes, and count once in what can be promised', async () => {
  const { db, by, call, materialId, approved } = await start()
  outgoing(by, materialId, 500, warehouseId)
  const atp = async () => (await call<AtpResult>(`GET /scm/atp?materialId=${materialId}`)).data
  const order = approved('sales', 10)
  const path = `/scm/sales/order/${order.id}`
  const reserved = async () => (await call<OrderReservation[]>(`GET ${path}/reservation`)).data
  const line = { orderItemId: order.items[0]!.id, warehouseId }
  // Read after the order is approved, so its ten pieces already weigh on what can be promised.
  // Reserving them then lowers `free` and leaves `atp` as it was.
  const before = await atp()

  expect((await call(`POST ${path}/reservation`, { lines: [{ ...line, qty: 11 }] })).msg).toContain(
    '不能超过',
  )
  expect((await call(`POST ${path}/reservation/auto`)).data).toBe(1)
  expect(await atp()).toMatchObject({ free: before.free - 10, atp: before.atp })

  carryOut(by, 'sales', order, 0.4)
  // Four of the ten have gone out, and the reservation falls to the six still to deliver.
  expect(await reserved()).toMatchObject([{ sourceItemId: line.orderItemId, qty: 6 }])
  // Cut to five with four delivered, the line has one piece left to reserve. No process is
  // deployed for changes in this test, so the change takes effect at once.
  const lines = [{ ...order.items[0], ...line, action: 'MODIFY', qty: 5 }]
  await call(`POST ${path}/change`, { reason: '减量', lines, wholeDiscount: null })
  expect((await atp()).reserved).toBe(before.reserved + 1)
  expect(auditBooks(db)).toEqual([])
})

test('with a published process a change waits, blocks the next one and takes effect on approval', async () => {
  const { db, call, approved } = await start()
  // Other tests leave this model undeployed; deploying it makes the change wait for approval.
  const { id } = db(processes).rows.find(({ modelKey }) => modelKey === 'scm_order_change')!
  await call(`POST /workflow/model/${id}/deploy`)
  const order = approved('purchase', 10)
  const path = `/scm/purchase/order/${order.id}`
  const body = { reason: '让利', lines: [], wholeDiscount: 20 }

  const { data: changeId } = await call<number>(`POST ${path}/change`, body)
  expect((await call(`POST ${path}/change`, body)).msg).toContain('审批中')
  // The waiting change has touched neither the version nor the amount, which is still 10 at 50.
  expect(order).toMatchObject({ version: 1, totalAmount: 500 })
  // Approval applies the change to the same order row: 20 comes off 500 and the version goes up by
  // one.
  approveFully(db, db(orderChanges).get(changeId))
  expect(order).toMatchObject({ version: 2, totalAmount: 480 })
  expect((await call<OrderChange[]>(`GET ${path}/changes`)).data).toMatchObject([{ status: 'APPROVED' }])
})

test("a subcontractor's parts end in its product or come back, though the order was closed halfway", async () => {
  // The clock is fixed because the accounting period is written out below and must match it.
  const { db, call, post } = await start('2026-05-20 09:00:00')
  const order = db(orders.purchase).rows.find(({ remark }) => remark === '主板委外贴片')!
  const product = order.items[0]!
  const parts = async () => (await call<OutsourceMaterial[]>(`GET /mes/outsource/${order.id}/materials`)).data
  // The parts sent to the subcontractor carry the order's number as their source. This is read
  // before the test moves anything, so it holds the seeded issues alone.
  const issued = db(movements).rows.filter(({ sourceNo }) => sourceNo === order.orderNo)
  const batchOf = (id: number) => issued.find(({ materialId }) => materialId === id)!.batchNo
  const move = (kind: 'issue' | 'return', items: object[]) =>
    call(`POST /mes/outsource/${order.id}/${kind}`, { warehouseId, bizDate: day(), items })
  // Issues have a negative cost, so the sign is turned to get the value sent.
  const sent = -sumOf(issued, ({ costAmount }) => costAmount)
  // The value of parts at the subcontractor: the ledger balance plus costs that still wait for a
  // voucher. Both are needed, as the result must not hang on whether costs have been booked yet.
  function atSupplier() {
    const { id, code } = accountFor(db, 'OUTSOURCE')
    const toBook = costsToBook(db, 202605).filter(({ account }) => account === id)
    return balanceOf(db, code, 202605) + sumOf(toBook, ({ debit, credit }) => (debit ?? 0) - (credit ?? 0))
  }
  // 40 of the 100 sets are used up in boards received, which leaves 60% of the value outside.
  expect(atSupplier()).toBeCloseTo(sent * 0.6, 1)
  const [first] = await parts()
  const { materialId } = first!
  const batchNo = batchOf(materialId)
  expect(first).toMatchObject({ issuedQty: 100, consumedQty: 40 })
  expect((await move('return', [{ materialId, batchNo, qty: 61 }])).msg).toContain('只结存 60')
  // A batch that was never issued is refused, and the message names the one that was.
  expect((await move('return', [{ materialId, batchNo: 'B1', qty: 1 }])).msg).toContain(batchNo)

  const received = db(tradeDocs).rows.find(
    ({ orderId, kind }) => orderId === order.id && kind === 'purchaseIn',
  )!
  // The boards must leave from the warehouse that received them, which need not be the default one
  // of these tests.
  const { warehouseId: from } = received
  await post('purchaseReturn', {
    orderId: order.id,
    warehouseId: from,
    items: [{ ...received.items[0], qty: 4 }],
  })
  // Closing stops further issues, but parts that are still outside can come back.
  await call(`POST /scm/purchase/order/${order.id}/close`)
  expect((await move('issue', [{ materialId, batchNo, qty: 1 }])).msg).toContain('已关闭')
  const left = (await parts()).map((row) => {
    const qty = row.issuedQty - row.consumedQty
    return { materialId: row.materialId, batchNo: batchOf(row.materialId), qty }
  })
  // Four boards returned lower the parts used from 40 to 36, so 64 of the 100 are left.
  expect(left[0]).toMatchObject({ qty: 64 })
  await move('return', left)
  for (const { issuedQty, returnedQty, consumedQty } of await parts())
    expect(returnedQty).toBeCloseTo(issuedQty - consumedQty)

  // The prefix takes in receipts and purchase returns alike, so the sum is the net value of the
  // boards kept.
  const boards = db(movements).rows.filter(
    (row) => row.materialId === product.materialId && row.docBizType?.startsWith('PURCHASE'),
  )
  // Each of the 36 boards kept costs its fee of 6.5 without the 13% tax, about 5.75, plus a
  // hundredth of the parts sent.
  expect(sumOf(boards, ({ costAmount }) => costAmount)).toBeCloseTo(36 * (6.5 / 1.13 + sent / 100), 1)
  expect(atSupplier()).toBeCloseTo(0, 1)
  expect(auditBooks(db)).toEqual([])
})
