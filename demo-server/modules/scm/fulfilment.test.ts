/*
 * Drives one sales order over the server's HTTP calls from delivery notices to closing. Its four
 * lines get a notice each: one the wave can pick, one beyond the stock, one the wave leaves aside
 * as serial, and one picked by hand beforehand. The stages build on each other, since the wave's
 * pick has to come before packing and shipping, and the shipment refers to the document that
 * shipping makes. The stored rows are read once and looked at again after later calls, so the
 * expectations rely on the tables changing them in place.
 */
import { expect, it } from 'vitest'
import type { OrderTrace } from '../../../src/api/scm/orderTrace.ts'
import type { WaveCompletion, WavePickList } from '../../../src/api/scm/wave.ts'
import { actor } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { billsOf } from '../../books/bills.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { warehouseIds } from '../wms/places.ts'
import { deliveries } from './deliveryBook.ts'
import { approveOrder, placeOrder } from './orderBook.ts'
import { materialByCode } from './pricing.ts'
import { shipments } from './shipments.ts'
import { waves } from './waves.ts'

it('picks what a wave can, ships it, bills the freight once, and cancels the rest with the order', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('admin')
  const by = actor(db, 'sales')
  // The order of these entries matters: the index used by `announce` and the names plain, short,
  // serial and early follow it.
  const wanted = Object.entries({ 'SEN-T01': 0.8, 'THA-100': 900_000, 'GTW-300': 1, 'VAC-020': 2 })
  const items = wanted.map(([code, qty]) => ({ materialId: materialByCode(db, code).id, qty }))
  const order = placeOrder(by, 'sales', { partnerId: 2, items, promotions: 'none' })
  approveOrder(by, 'sales', order)
  const announce = (index: number, qty = items[index]!.qty) =>
    call<number>('POST /scm/delivery', {
      orderId: order.id,
      warehouseId: warehouseIds.finished,
      items: [{ orderItemId: order.items[index]!.id, qty }],
    })
  const deliveryIds: number[] = []
  for (const index of items.keys()) deliveryIds.push((await announce(index)).data)
  const [plain, short, serial, early] = deliveryIds.map((id) => db(deliveries).get(id))
  // The first notice has taken the whole 0.8 of its line, so even 0.0001 more is refused.
  expect((await announce(0, 0.0001)).msg).toContain('可通知数量')
  expect((await call(`POST /scm/sales/order/${order.id}/unapprove`)).msg).toContain('请先取消发货通知')

  const { data: waveId } = await call<number>('POST /scm/wave', { deliveryIds })
  // Nobody has to walk for what is on the cart already.
  await call(`POST /scm/delivery/${early!.id}/pick`, { picks: early!.picks })
  const { data: list } = await call<WavePickList>(`GET /scm/wave/${waveId}/pick-list`)
  expect(list.lines.map(({ materialCode }) => materialCode)).not.toContain('VAC-020')
  expect(list.shortages).toMatchObject([{ deliveryNo: short!.deliveryNo }])
  // Only the plain notice counts as picked here, as the early one was done by hand. Both stay in
  // the wave, while the other two lose their wave number.
  const { data: done } = await call<WaveCompletion>(`POST /scm/wave/${waveId}/complete`)
  expect(done).toEqual({ picked: 1, shortage: [short!.deliveryNo], serial: [serial!.deliveryNo] })
  const { waveNo, deliveryIds: picked } = db(waves).get(waveId)
  expect(picked).toEqual([plain!.id, early!.id])
  expect([plain, early, short, serial].map((notice) => notice!.waveNo)).toEqual([waveNo, waveNo, null, null])

  const pack = async (qty: number) =>
    (await call(`POST /scm/delivery/${plain!.id}/packages`, { items: [{ deliveryItemId: 1, qty }] })).code
  // 0.7 and 0.1 fill the 0.8 of the notice, so a further 0.0001 fails.
  expect([await pack(0.7), await pack(0.1), await pack(0.0001)]).toEqual([200, 200, 400])

  const { data: tradeDocId } = await call<number>(`POST /scm/delivery/${plain!.id}/ship?bizDate=${day()}`)
  const terms = { tradeDocId, carrier: 'SF', freight: 30, carrierSupplierId: 8 }
  const { data: id } = await call<number>('POST /scm/shipment', terms)
  expect((await call(`POST /scm/shipment/${id}/ship`, {})).msg).toContain('运单号')
  // Shipping again after an exception must not bill the freight twice, and raising it to 99
  // afterwards must leave the bill at 30.
  for (const action of ['ship', 'exception', 'ship']) {
    await call(`POST /scm/shipment/${id}/${action}`, { trackingNo: 'SF1', content: '说明' })
  }
  await call(`PUT /scm/shipment/${id}`, { ...terms, freight: 99 })
  expect(billsOf(db, db(shipments).get(id).shipNo)).toMatchObject([{ kind: 'AP', amount: 30 }])
  const { data: trace } = await call<OrderTrace>(`GET /bi/trace/order/sales/${order.id}`)
  expect(trace.shipments).toMatchObject([{ id, status: 'SHIPPED' }])

  // Closing the order cancels the notices that haven't left and keeps the shipped one as it is.
  await call(`POST /scm/sales/order/${order.id}/close`)
  expect([plain!.status, short!.status, serial!.status]).toEqual(['SHIPPED', 'CANCELLED', 'CANCELLED'])
  expect(auditBooks(db)).toEqual([])
})
