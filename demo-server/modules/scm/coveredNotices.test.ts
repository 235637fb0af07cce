// What becomes of notices when their order is changed, ends or has its goods taken another way.
import { expect, it } from 'vitest'
import { actor, type Actor } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { outgoing } from '../../books/opening.ts'
import { serialsAt } from '../../books/stock.ts'
import { addDays, day } from '../../clock.ts'
import { messages } from '../../messages.ts'
import { startServer } from '../../testing.ts'
import { warehouseIds } from '../wms/places.ts'
import { announceDelivery, confirmPicks, shipNotice, type StoredDelivery } from './deliveryBook.ts'
import { approveOrder, closeOrder, openQty, placeOrder, type StoredOrder } from './orderBook.ts'
import { changeOrder } from './orderChanges.ts'
import { materialByCode } from './pricing.ts'
import { receiveNotice, sendNotice, showNoticeLines, unannouncedQty } from './sourcing/shippingNotices.ts'
import { postTradeDoc } from './tradeBook.ts'

/**
 * Every code gets the same quantity at a price of 2, and the order comes back approved, because
 * announceDelivery takes only orders that are under way. The tests keep reading the returned order
 * and its lines after later postings.
 */
const placed = (by: Actor, kind: 'sales' | 'purchase', codes: string[], qty: number): StoredOrder => {
  const items = codes.map((code) => ({ materialId: materialByCode(by.db, code).id, qty, price: 2 }))
  const order = placeOrder(by, kind, { partnerId: 1, items, promotions: 'none' })
  approveOrder(by, kind, order)
  return order
}

/**
 * Acts on the first line only. The quantity is the new ordered total, not the part still open, and
 * 0 removes the line instead of changing it. The line's id has to be passed on as orderItemId,
 * while its other fields go along unchanged.
 */
function reduce(by: Actor, kind: 'sales' | 'purchase', order: StoredOrder, qty: number): void {
  const { id: orderItemId, ...line } = order.items[0]!
  const change = qty
    ? { ...line, action: 'MODIFY' as const, orderItemId, qty }
    : { action: 'REMOVE' as const, orderItemId }
  changeOrder(by, kind, order, { reason: '减少', wholeDiscount: null, lines: [change] })
}

/**
 * Posts a sales document straight from the order with no notice involved, so the notices learn of
 * it only through coverNotices and fitNotices.
 */
function handOver(by: Actor, { id: orderId, items: [line] }: StoredOrder, qty: number): void {
  const { finished: warehouseId } = warehouseIds
  const items = outgoing(by, line!.materialId, qty, warehouseId).map((pick) => {
    return { ...pick, orderItemId: line!.id, serialNos: null }
  })
  postTradeDoc(by, 'salesOut', { orderId, warehouseId, bizDate: day(), items } as never)
}

/**
 * Takes the suggested picks as they are. Without serial numbers this passes only for materials
 * that are not tracked by serial, since soundPick wants one serial for each piece of the others.
 */
const pickAll = (by: Actor, notice: StoredDelivery) =>
  confirmPicks(
    by,
    notice,
    notice.picks.map((pick) => ({ ...pick, serialNos: null })),
  )

/** Of 20 ordered pieces, 5 are on the cart, 5 are due today and 5 in three days. */
it.each<[string, (by: Actor, order: StoredOrder) => void, string[]]>([
  ['5 are handed over', (by, order) => handOver(by, order, 5), ['PICKED 5', 'SHIPPED 5', 'PENDING 5']],
  ['2 are handed over', (by, order) => handOver(by, order, 2), ['PICKED 5', 'PENDING 3', 'PENDING 5']],
  ['12 are handed over', (by, order) => handOver(by, order, 12), ['PICKED 5', 'SHIPPED 5', 'PENDING 3']],
  ['8 are wanted', (by, order) => reduce(by, 'sales', order, 8), ['PICKED 5', 'PENDING 3', 'CANCELLED 5']],
  ['3 are wanted', (by, order) => reduce(by, 'sales', order, 3), ['PICKED 3', 'CANCELLED 5', 'CANCELLED 5']],
  ['none are wanted', (by, order) => reduce(by, 'sales', order, 0), Array(3).fill('CANCELLED 5')],
  ['it is closed', (by, order) => closeOrder(by, 'sales', order), Array(3).fill('CANCELLED 5')],
])('an order leaves to its notices what can still be shipped when %s', async (_, act, expected) => {
  const { db } = (await startServer()).server
  const by = actor(db, 'admin')
  // The second material keeps the order from running empty when reduce removes the first line.
  const order = placed(by, 'sales', ['SEN-T01', 'VAC-020'], 20)
  const [line] = order.items
  outgoing(by, line!.materialId, 40, warehouseIds.finished)
  const notices = [day(), day(), addDays(day(), 3)].map((shipDate) => {
    const items = [{ orderItemId: line!.id, qty: 5, remark: null }]
    const head = { orderId: order.id, warehouseId: warehouseIds.finished, shipDate, remark: null }
    return announceDelivery(by, { ...head, items })
  })
  // Only the first notice is put on the cart. The second stays pending and due today, the third
  // pending and due later, so each case meets all three situations.
  pickAll(by, notices[0]!)
  act(by, order)
  // With 12 handed over, the second notice is covered by 5 of them. The order then has 8 open
  // against 5 + 5 announced, so the third notice drops by 2 to 3. A notice that ends keeps its old
  // quantity, which is why cancelled ones still show 5.
  expect(notices.map(({ status, totalQty }) => `${status} ${totalQty}`)).toEqual(expected)

  // A notice that was cut must still go through to shipping. confirmPicks accepts only picks that
  // match the remaining quantity exactly, and the status is read anew for the second check, so a
  // pending notice is picked and shipped in the same round.
  for (const notice of notices) {
    if (notice.status === 'PENDING') pickAll(by, notice)
    if (notice.status === 'PICKED') shipNotice(by, notice, day())
  }
  expect(auditBooks(db)).toEqual([])
})

it.each([
  ['is cut twice', [2, 1], [1, 1]],
  ['is cut, and then dropped', [2, 0], [1, 2]],
])(
  'whoever has picked three is told piece by piece what to put back when the order %s',
  async (_, steps, back) => {
    const { db } = (await startServer()).server
    // Two users, so that the test can tell that the message goes to whoever picked and not to
    // whoever changed the order.
    const [seller, picker] = [actor(db, 'admin'), actor(db, 'fangmin')]
    const order = placed(seller, 'sales', ['GTW-300', 'VAC-020'], 3)
    const [line] = order.items
    const { finished: warehouseId } = warehouseIds
    outgoing(seller, line!.materialId, 3, warehouseId)
    const items = [{ orderItemId: line!.id, qty: 3, remark: null }]
    const notice = announceDelivery(seller, {
      orderId: order.id,
      warehouseId,
      shipDate: null,
      remark: null,
      items,
    })
    const picked: string[] = []
    const picks = notice.picks.map((pick) => {
      // This material is tracked by serial, so each pick names as many serials as it has pieces.
      const serials = serialsAt(db, pick).slice(0, pick.qty)
      picked.push(...serials)
      return { ...pick, serialNos: serials.join() }
    })
    confirmPicks(picker, notice, picks)

    for (const qty of steps) reduce(seller, 'sales', order, qty)
    // Both messages must still be unread: the second asks for other goods and may not replace the
    // first.
    const told = db(messages).rows.filter(
      ({ userId, title, readFlag }) =>
        userId === picker.user.id && !readFlag && title.includes(notice.deliveryNo),
    )
    const named = told.map(({ content }) => picked.filter((serial) => content.includes(serial)))
    expect(named.map(({ length }) => length)).toEqual(back)
    // A cancelled notice keeps its picks on record although they were all to be put back, so they
    // must not count as kept.
    const kept = notice.status === 'PICKED' ? notice.picks.flatMap(({ serials }) => serials) : []
    // Each picked serial turns up exactly once, either in a message or on the notice. Cut to 2 and
    // then 1, that is 1 + 1 told and 1 kept; cut to 2 and then dropped, 1 + 2 told and none kept.
    expect([...named.flat(), ...kept].toSorted()).toEqual(picked.toSorted())
    if (kept.length) shipNotice(seller, notice, day())
    expect(auditBooks(db)).toEqual([])
  },
)

it('awaits only the rest of a notice that has come in part, and no more than is still ordered', async () => {
  const { db } = (await startServer()).server
  const by = actor(db, 'admin')
  const order = placed(by, 'purchase', ['MCU-001'], 1000)
  const [line] = order.items
  const { raw: warehouseId } = warehouseIds
  const announce = (qty: number) =>
    sendNotice(by, { orderId: order.id, items: [{ orderItemId: line!.id, qty, batchNo: 'B1' }] })
  const notice = announce(500)
  // These 200 arrive without reference to the notice but in the same batch, so they come off its
  // 500 and leave it waiting for 300.
  const byPhone = [{ orderItemId: line!.id, qty: 200, batchNo: 'B1' }]
  postTradeDoc(by, 'purchaseIn', { orderId: order.id, warehouseId, bizDate: day(), items: byPhone } as never)
  // Of 1000 ordered, 800 are open and 300 of those are still awaited by the notice, which leaves
  // 500 to announce.
  expect(unannouncedQty(db, line!)).toBe(500)

  const lines = showNoticeLines(db, notice).map(({ id: asnItemId, qty }) => {
    return { asnItemId, qty, locationId: null, batchNo: null }
  })
  receiveNotice(by, notice, { warehouseId, bizDate: day(), lines })
  expect(openQty(line!)).toBe(500)

  const next = announce(500)
  // 500 have come in by now, so an order cut to 800 has 300 open, and the new notice of 500 must
  // shrink to that.
  reduce(by, 'purchase', order, 800)
  expect(showNoticeLines(db, next)).toMatchObject([{ qty: 300 }])
  expect(auditBooks(db)).toEqual([])
})
