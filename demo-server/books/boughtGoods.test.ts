/*
 * Runs two purchasing stories against a started demo server, partly through its HTTP routes and
 * partly by calling the order book directly. The first follows one material from order through
 * supplier confirmation, shipping notices, receipt, inspection and scrapping, then checks stock,
 * value, open quantities and to-do counts together. The second checks when receipts that name no
 * notice use up the waiting ones. Calls act as whoever signed in last, so each step depends on the
 * sign-in before it, and the quantities build on earlier steps.
 */
import { expect, it } from 'vitest'
import { actor } from '../access.ts'
import { day } from '../clock.ts'
import type { DashboardTodo } from '../module.ts'
import { onOrderQty } from '../modules/mes/supply.ts'
import { ncrs } from '../modules/qms/tables.ts'
import { availableToPromise } from '../modules/scm/atp.ts'
import { approveOrder, placeOrder } from '../modules/scm/orderBook.ts'
import { shippingNotices } from '../modules/scm/sourcing/shippingNotices.ts'
import { tradeDocs } from '../modules/scm/tradeBook.ts'
import { blankMaterial, materials } from '../modules/wms/catalogue.ts'
import { stockDocs } from '../modules/wms/docBook.ts'
import { locations, warehouseIds } from '../modules/wms/places.ts'
import { approveFully } from '../modules/workflow/start.ts'
import { startServer } from '../testing.ts'
import { auditBooks } from './audit.ts'
import { freeQty, stock, stockValues } from './stockTables.ts'

const warehouseId = warehouseIds.raw

it('carries bought goods from desk to desk, and each counts what the one before has left', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const [shelf] = db(locations).rows.filter((row) => row.warehouseId === warehouseId)
  const knob = { code: 'KNB-040', name: '旋钮', unit: '个', category: 'RAW', iqcRequired: 1, batchEnabled: 1 }
  // The receipt against a notice sends no location, yet batch B2 is expected on this same shelf at
  // the end.
  const home = { defaultWarehouseId: warehouseId, defaultLocationId: shelf!.id }
  const { id: materialId } = db(materials).insert({ ...blankMaterial(), ...knob, ...home })
  async function todos() {
    const counts: [title: string, count: number][] = []
    for (const username of ['buyer', 'warehouse', 'tangli']) {
      await signIn(username)
      const { data } = await call<DashboardTodo[]>('GET /dashboard/todos')
      counts.push(...data.map(({ title, count }) => [`${username}: ${title}`, count] as [string, number]))
    }
    return Object.fromEntries(counts)
  }
  // Taken before any order exists, so the final check compares differences and doesn't depend on
  // the seeded data. It leaves tangli signed in; the orders below use the buyer's actor instead of
  // the session.
  const before = await todos()

  const buyer = actor(db, 'buyer')
  const [kept, refused] = [100, 50].map((qty) => {
    const items = [{ materialId, qty, price: 2.26 }]
    const order = placeOrder(buyer, 'purchase', { partnerId: 1, warehouseId, deliveryDate: day(5), items })
    approveOrder(buyer, 'purchase', order)
    return order
  })
  const orderItemId = kept!.items[0]!.id
  await signIn('supplier')
  const answer = { promisedDate: day(9), remark: '停产' }
  await call(`POST /portal/order/${kept!.id}/confirm`, { ...answer, accept: true })
  await call(`POST /portal/order/${refused!.id}/confirm`, { ...answer, accept: false })
  // A function, because it is asked again after the receipts and must then see the new state.
  const expected = () => availableToPromise(buyer, { materialId }).lines
  // The single line shows two things: the refused 50 don't count as expected, and the supplier's
  // promised day 9 replaces the requested day 5.
  expect(expected()).toMatchObject([{ docNo: kept!.orderNo, qty: 100, date: day(9) }])
  const notices: number[] = []
  for (const [batchNo, qty] of [
    ['B1', 40],
    ['B2', 30],
  ]) {
    const items = [{ orderItemId, batchNo, qty }]
    notices.push((await call<number>('POST /portal/asn', { orderId: kept!.id, items })).data)
  }

  await signIn('warehouse')
  const receipt = { warehouseId, bizDate: day() }
  const byPhone = [{ orderItemId, batchNo: 'B1', qty: 40, locationId: shelf!.id }]
  // Names the order but no notice, although the 40 of B1 are exactly what the first notice
  // announced.
  await call('POST /scm/purchaseIn', { ...receipt, orderId: kept!.id, items: byPhone })
  const receive = (id: number) => {
    const lines = db(shippingNotices)
      .get(id)
      .items.map((line) => ({ asnItemId: line.id, qty: line.qty }))
    return call(`POST /scm/asn/${id}/receive`, { ...receipt, lines })
  }
  // The first notice is refused because its goods are already in; the second brings in the 30 of
  // B2. Promise.all keeps the results in the order of the notices.
  expect(await Promise.all(notices.map(receive))).toMatchObject([{ code: 400 }, { code: 200 }])
  const receipts = db(tradeDocs).rows.slice(-2)
  expect(notices.map((id) => db(shippingNotices).get(id).tradeDocNo)).toEqual(
    receipts.map(({ docNo }) => docNo),
  )

  // 70 pieces have arrived, but until they are inspected the whole 100 still count as on order.
  expect(onOrderQty(db, materialId)).toBe(100)

  await signIn('tangli')
  // `lot` picks the receipt: 0 for B1, 1 for B2. The returned row is simply the newest report, so
  // it means something only after a FAIL.
  async function inspect(lot: number, inspectQty: number, result: 'PASS' | 'FAIL') {
    const goods = { type: 'IQC', sourceNo: receipts[lot]!.docNo, materialId, inspectQty, inspectDate: day() }
    const { data } = await call('POST /mes/inspection', { ...goods, sampleQty: 5, defectQty: 1, result })
    await call(`POST /mes/inspection/${data}/confirm`)
    return db(ncrs).rows.at(-1)!
  }
  async function decide(ncr: { id: number; flowInstanceId?: number | null }, disposition: string) {
    await call(`POST /qms/ncr/${ncr.id}/review`, { disposition, responsibility: 'SUPPLIER' })
    approveFully(db, ncr)
  }
  await inspect(0, 40, 'PASS')
  // Sorting splits the failed 30 into 25 that pass and 5 that fail again, both inspected against
  // the same receipt.
  await decide(await inspect(1, 30, 'FAIL'), 'SORT')
  await inspect(1, 25, 'PASS')
  await decide(await inspect(1, 5, 'FAIL'), 'SCRAP')
  // 40 + 25 are free even before the warehouse confirms that the 5 scrapped pieces leave.
  expect(freeQty(db, materialId, warehouseId)).toBe(65)
  await signIn('warehouse')
  // Relies on the scrap decision having added the newest stock document.
  await call(`POST /wms/out/${db(stockDocs).rows.at(-1)!.id}/confirm`)

  const here = db(stock).rows.filter((row) => row.materialId === materialId)
  expect(here).toMatchObject([
    { batchNo: 'B1', qty: 40, frozenQty: 0, locationId: shelf!.id },
    { batchNo: 'B2', qty: 25, frozenQty: 0, locationId: shelf!.id },
  ])
  expect(expected()).toMatchObject([{ qty: 30 }])
  expect(onOrderQty(db, materialId)).toBe(30)
  // 65 remaining pieces at 2 each; the 5 scrapped ones no longer carry value.
  expect(db(stockValues).get(materialId).amount).toBe(130)
  const toReceive = '待收货的采购订单'
  // The kept order still waits for 30 pieces, hence one more for buyer and warehouse. Every other
  // count must be back where it began.
  expect(await todos()).toEqual({
    ...before,
    [`buyer: ${toReceive}`]: before[`buyer: ${toReceive}`]! + 1,
    [`warehouse: ${toReceive}`]: before[`warehouse: ${toReceive}`]! + 1,
  })
  expect(auditBooks(db)).toEqual([])
})

it('ends the notices whose goods have come without them, perhaps in parts, and leaves the others', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const buyer = actor(db, 'buyer')
  const items = ['KNB-041', 'KNB-042'].map((code) => {
    const { id: materialId } = db(materials).insert({ ...blankMaterial(), code, name: '旋钮' })
    return { materialId, qty: 100, price: 2 }
  })
  const order = placeOrder(buyer, 'purchase', { partnerId: 1, warehouseId, items })
  approveOrder(buyer, 'purchase', order)
  const [knob, other] = order.items.map(({ id }) => id)
  const receive = (orderItemId: number, qty: number) => {
    const parts = [{ orderItemId, qty }]
    return call('POST /scm/purchaseIn', { orderId: order.id, warehouseId, bizDate: day(), items: parts })
  }
  await signIn('warehouse')
  // Received before any notice exists, so these 20 must not use up a later one.
  await receive(knob!, 20)
  await signIn('supplier')
  await call(`POST /portal/order/${order.id}/confirm`, { accept: true, promisedDate: day() })
  for (const qty of [20, 20])
    await call('POST /portal/asn', { orderId: order.id, items: [{ orderItemId: knob, qty }] })
  await signIn('warehouse')
  const waiting = async (orderItemId: number, qty: number) => {
    await receive(orderItemId, qty)
    return db(shippingNotices).rows.filter((row) => row.orderId === order.id && row.status === 'SUBMITTED')
      .length
  }
  // The awaits run in sequence, so the counts build up: 15 leave both notices open, 5 more
  // complete the first 20, the other material changes nothing, and the last 20 end the second.
  expect([
    await waiting(knob!, 15),
    await waiting(knob!, 5),
    await waiting(other!, 1),
    await waiting(knob!, 20),
  ]).toEqual([2, 1, 1, 0])
})
