// The last weeks' small orders on their way through picking, packing and transport.
import type { ShipmentAction, ShipmentEvent } from '../../../src/api/scm/shipment.ts'
import type { Actor } from '../../access.ts'
import { outgoing, plentiful } from '../../books/opening.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import type { Story } from '../../story.ts'
import { warehouseIds } from '../wms/places.ts'
import { announceDelivery, packBox, shipNotice, type StoredDelivery } from './deliveryBook.ts'
import { approveOrder, placeOrder } from './orderBook.ts'
import { customers } from './partners.ts'
import { prepareShipment, recordEvent } from './shipments.ts'
import { completeWave, startWave } from './waves.ts'

/**
 * A supplier's id: the freight of DEPPON shipments is owed to it.
 */
const HAULIER = 8
/**
 * This customer's parcels end in an exception instead of a signature.
 */
const HARD_TO_REACH = 5
const CARRIERS = ['SF', 'DEPPON', 'JD', 'ZTO']

/**
 * Makes an approved order and announces all of it for delivery, without picking anything. Goods
 * with serials are left out unless asked for.
 */
function noticeFor(by: Actor, partnerId: number, { withSerials = false } = {}): StoredDelivery {
  const warehouseId = warehouseIds.finished
  const wanted = plentiful(by.db, 'FINISHED')
    .filter(({ serialEnabled }) => withSerials || !serialEnabled)
    .filter((_, index) => index % 5 === partnerId % 5)
    .slice(0, 3)
    .map(({ id }, index) => ({ materialId: id, qty: 2 + index }))
  // Enough for the other open notices too.
  for (const { materialId, qty } of wanted) outgoing(by, materialId, qty * 4, warehouseId)
  const head = { partnerId, warehouseId, deliveryDate: day(3) }
  const order = placeOrder(by, 'sales', { ...head, items: wanted, promotions: 'none' })
  // The notice refers to order lines by id, so the order has to be placed and approved before it
  // is announced.
  approveOrder(by, 'sales', order)
  const items = order.items.map(({ id, qty }) => ({ orderItemId: id, qty, remark: null }))
  return announceDelivery(by, { orderId: order.id, warehouseId, shipDate: day(2), remark: null, items })
}

function pickAndPack(by: Actor, partnerIds: number[]): StoredDelivery[] {
  const notices = partnerIds.map((partnerId) => noticeFor(by, partnerId))
  // The wave is completed before the boxes are packed, since packing takes goods that have been
  // picked.
  completeWave(
    by,
    startWave(
      by,
      notices.map(({ id }) => id),
    ),
  )
  for (const notice of notices) {
    // Each notice goes into one box with its full quantities.
    const items = notice.items.map(({ id, qty }) => ({ deliveryItemId: id, qty }))
    packBox(notice, { weight: notice.totalQty * 0.5, volume: 0.036, remark: null, items })
  }
  return notices
}

function sendOff({ after, between }: Story, by: Actor, notice: StoredDelivery): void {
  const { id: tradeDocId, partnerId } = shipNotice(by, notice, day())
  const { contact, phone, address } = by.db(customers).get(partnerId)
  // The notice's id chooses the carrier: 5 % 4 is 1, which is DEPPON.
  const carrier = CARRIERS[notice.id % CARRIERS.length]!
  const shipment = prepareShipment(by, {
    tradeDocId,
    carrier,
    trackingNo: null,
    freight: between(3, 12) * 10,
    carrierSupplierId: carrier === 'DEPPON' ? HAULIER : null,
    receiver: contact,
    phone,
    address,
    remark: null,
  })
  // Each step runs some days after the shipment was prepared, with the actor of that later day
  // instead of today's `by`.
  const later = (days: number, action: ShipmentAction, event?: Partial<ShipmentEvent>) =>
    after(days, 'sell', 'warehouse', (then) => recordEvent(then, shipment, action, event))
  later(1, 'ship', { trackingNo: `${carrier}${between(100_000_000, 999_999_999)}` })
  later(2, 'track', { content: '已到达目的地转运中心' })
  if (partnerId === HARD_TO_REACH) later(3, 'exception', { content: '收货人电话无法接通，等待再次派送' })
  else later(4, 'sign')
}

export default defineModule({
  name: 'scm',
  history(story) {
    const { on } = story
    // Days count from today. In the round of -2, the signature would come at day 2, after today.
    const rounds: [days: number, partnerIds: number[]][] = [
      [-20, [1, 3]],
      [-6, [2, HARD_TO_REACH]],
      [-2, [7, 8]],
      [0, [3, 11]],
    ]
    for (const [days, partnerIds] of rounds) {
      on(days, 'sell', 'warehouse', (by) => {
        const notices = pickAndPack(by, partnerIds)
        // Day 0 is falsy, so today's round holds back its first notice, partner 3's, packed but
        // not shipped.
        const leaving = days ? notices : notices.slice(1)
        for (const notice of leaving) sendOff(story, by, notice)
      })
    }
    // These notices stay unpicked, and they are the only ones here that may hold goods with
    // serials.
    for (const partnerId of [1, 2, 4])
      on(-1, 'close', 'sales', (by) => noticeFor(by, partnerId, { withSerials: true }))
    // A wave that is started but not completed, so that there is one left to pick.
    on(0, 'close', 'warehouse', (by) =>
      startWave(
        by,
        [5, 7].map((partnerId) => noticeFor(by, partnerId).id),
      ),
    )
  },
})
