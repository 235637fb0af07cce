// Delivery notices: what is to be shipped of a sales order, and from which shelves it is picked.
import type {
  DeliveryItemPayload,
  DeliveryPackagePayload,
  DeliveryPayload,
  DeliveryPickPayload,
  DeliveryRow,
} from '../../../src/api/scm/delivery.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { pickStock, serialsAt, type Picked } from '../../books/stock.ts'
import { isSameSlot, materialText, stockAt } from '../../books/stockTables.ts'
import { now } from '../../clock.ts'
import { partOf } from '../../dataScope.ts'
import { notify } from '../../messages.ts'
import { round4, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { locations, warehouses } from '../wms/places.ts'
import { standIn } from '../workflow/approvers.ts'
import { smallestFirst, surplusOf, takeOff } from './coveredNotices.ts'
import { expectUnderWay, openQty, orders, partnerOfOrder, type StoredOrder } from './orderBook.ts'
import { postTradeDoc, type StoredTradeDoc } from './tradeBook.ts'

/**
 * Points to a line of the notice by its id, so one line can be picked from several places or
 * batches.
 */
export type StoredPick = Picked & { deliveryItemId: number }

export type StoredBox = DeliveryPackagePayload & { id: number; boxNo: string }

/**
 * Line ids count from 1 within the notice, and picks and boxes refer to them. pickBy keeps the
 * user's id beside the shown name, because messages about goods to put back are addressed by it.
 */
export interface StoredDelivery extends DeliveryRow {
  items: (DeliveryItemPayload & { id: number; materialId: number })[]
  picks: StoredPick[]
  boxes: StoredBox[]
  pickBy: number | null
}

export const deliveries = defineTable<StoredDelivery>()

// A notice is visible to whoever may see its sales order.
partOf(deliveries, ({ orderId }, seen) => seen(orders.sales).find(orderId))

const isOpen = ({ status }: StoredDelivery) => status === 'PENDING' || status === 'PICKED'

/**
 * These are the stored rows themselves, not copies; the functions below change notices by writing
 * to them.
 */
export const openNotices = (db: Database): StoredDelivery[] => db(deliveries).rows.filter(isOpen)

export const pickedQty = (picks: StoredPick[], itemId: number): number =>
  sumOf(picks, ({ deliveryItemId, qty }) => (deliveryItemId === itemId ? qty : 0))

/** Makes a notice with its pick suggestion. */
export function announceDelivery(by: Actor, payload: DeliveryPayload): StoredDelivery {
  const { db } = by
  const { orderId, warehouseId, shipDate = null, remark = null } = payload
  const order = db(orders.sales).get(orderId)
  expectUnderWay(order)
  if (!payload.items?.length) throw new Refusal('请填写发货数量', 'Enter the quantities to ship')
  // The new payload counts along with the open notices, so two of its lines for the same order
  // line are added up. With 20 open and 15 announced, 3 + 3 makes 21 and is refused, though each 3
  // alone would fit.
  const announced = [...openNotices(db).filter((other) => other.orderId === orderId), payload].flatMap(
    ({ items }) => items,
  )
  const items = payload.items.map((item, index) => {
    const line = order.items.find(({ id }) => id === item.orderItemId)
    const total = sumOf(announced, ({ orderItemId, qty }) => (orderItemId === item.orderItemId ? qty : 0))
    // Written as a negation so that a missing quantity is refused as well. Rounding keeps
    // fractions that do not add up exactly from tipping the comparison.
    if (!line || !(item.qty > 0) || round4(total) > openQty(line)) {
      throw new Refusal(
        '发货数量超出订单的可通知数量',
        'The quantity is more than the order has left to announce',
      )
    }
    return { ...item, id: index + 1, materialId: line.materialId }
  })
  const notice = db(deliveries).insert({
    deliveryNo: nextNo(db, 'scm_delivery'),
    orderId,
    orderNo: order.orderNo,
    customerName: partnerOfOrder(db, 'sales', order.partnerId).name,
    warehouseId,
    warehouseName: db(warehouses).get(warehouseId).name,
    shipDate,
    remark,
    status: 'PENDING',
    totalQty: sumOf(items, ({ qty }) => qty),
    waveNo: null,
    pickBy: null,
    pickByName: null,
    pickTime: null,
    tradeDocId: null,
    tradeDocNo: null,
    items,
    picks: [],
    boxes: [],
    ...madeBy(by),
  })
  // The notice is inserted first, with no picks, because suggestPicks looks for what is taken
  // among the stored open notices, this one included.
  suggestPicks(db, notice)
  return notice
}

/** Leaves to other notices what they are to pick; it covers less than the notice when stock is short. */
export function suggestPicks(db: Database, notice: StoredDelivery): void {
  expectPending(notice)
  // The old suggestion must go first, or the notice would find its own stock taken when it asks
  // again.
  notice.picks = []
  for (const { id, materialId, qty } of notice.items) {
    // Read anew for each line, so that two lines of the same material are not sent to the same
    // pieces.
    const taken = openNotices(db).flatMap(({ picks }) => picks)
    const found = pickStock(db, { warehouseId: notice.warehouseId, materialId, qty }, taken)
    // A suggestion names no serials; those are given when the picking is confirmed.
    notice.picks.push(...found.map((pick) => ({ ...pick, deliveryItemId: id, serials: [] })))
  }
}

/** Notes what was taken from where. The stock moves only when the notice is shipped. */
export function confirmPicks(
  { db, user }: Actor,
  notice: StoredDelivery,
  given: DeliveryPickPayload[],
): void {
  expectOpen(notice)
  // Only what others have really picked counts as taken. A mere suggestion on a pending notice
  // does not stop anyone. The notice's own picks are left out too, so a picked notice can be
  // confirmed again with other picks.
  const taken = openNotices(db).flatMap((other) =>
    other !== notice && other.status === 'PICKED' ? other.picks : [],
  )
  const picks = given.map((pick) => {
    const sound = soundPick(db, notice, pick, taken)
    // Later picks of the same request see the earlier ones. With 5 in a place, picks of 3 and 3
    // fail at the second, which finds only 2 left.
    taken.push(sound)
    return sound
  })
  for (const { id, materialId, qty } of notice.items) {
    // Neither less nor more will do. Nothing is written to the notice until all lines have passed,
    // so a refusal leaves the former picks in place.
    if (pickedQty(picks, id) === round4(qty)) continue
    const name = materialText(db, materialId)
    throw new Refusal(`${name} 的拣货数量应为 ${qty}`, `${qty} of ${name} must be picked`)
  }
  const picked = { pickBy: user.id, pickByName: user.nickname, pickTime: now() }
  Object.assign(notice, { picks, status: 'PICKED', ...picked })
}

/** Makes the sales delivery, which moves the stock and raises the receivable. */
export function shipNotice(by: Actor, notice: StoredDelivery, bizDate: string): StoredTradeDoc {
  if (notice.status !== 'PICKED') throw new Refusal('确认拣货后才能出库', 'Confirm the picking first')
  const { orderId, warehouseId, remark } = notice
  // The document gets one line for each pick, not for each notice line, so that the stock leaves
  // the very place and batch it was taken from.
  const items = notice.picks.map(({ deliveryItemId, locationId, batchNo, qty, serials }) => {
    const { orderItemId } = notice.items.find(({ id }) => id === deliveryItemId)!
    return { orderItemId, locationId, batchNo, qty, serialNos: serials.join() || null }
  })
  // Must happen before posting. Shipped without a document is how coverNotices recognises the
  // notice being shipped, and fitNotices would otherwise still count it as open and cut it, since
  // its goods are no longer open on the order.
  notice.status = 'SHIPPED'
  const doc = postTradeDoc(by, 'salesOut', { orderId, warehouseId, bizDate, remark, items })
  Object.assign(notice, { tradeDocId: doc.id, tradeDocNo: doc.docNo })
  return doc
}

/**
 * Goods that left without a notice may be those of one that is due. What others are picking, or will pick on a later day, stays
 * theirs until somebody cancels it.
 */
export function coverNotices(db: Database, doc: StoredTradeDoc): void {
  // The notice that is being shipped has no document yet.
  if (db(deliveries).rows.some(({ status, tradeDocId }) => status === 'SHIPPED' && !tradeDocId)) return
  // A notice without a ship date counts as due. One that belongs to a wave is left alone, as are
  // those already picked.
  const waiting = openNotices(db).filter(
    ({ orderId, status, waveNo, shipDate }) =>
      orderId === doc.orderId && status === 'PENDING' && !waveNo && !(shipDate && shipDate > doc.bizDate),
  )
  for (const warehouseId of new Set(waiting.map((notice) => notice.warehouseId))) {
    // A line may name its own warehouse; otherwise the document's applies. Goods from one
    // warehouse do not cover a notice for another.
    const gone = doc.items.filter((line) => (line.warehouseId ?? doc.warehouseId) === warehouseId)
    const here = waiting.filter((notice) => notice.warehouseId === warehouseId)
    // With notices of 5 and 3 and 3 pieces gone, the smaller one is finished and the larger stays
    // whole. takeOff answers only the finished ones and lowers the lines of the others itself.
    for (const notice of takeOff(here.toSorted(smallestFirst), gone)) {
      Object.assign(notice, { status: 'SHIPPED', tradeDocId: doc.id, tradeDocNo: doc.docNo })
    }
  }
  fitPicks(db, waiting)
}

/** Nobody is led to pick what the order no longer has. What is on the cart is kept longest, what was announced last goes first. */
export function fitNotices(db: Database, order: StoredOrder): void {
  // Pending notices give way first, and the surplus is worked out again for the second round. With
  // 3 open and notices of 5 picked and 5 + 5 pending, the surplus of 12 cancels both pending ones,
  // and the remaining 2 come off the cart.
  for (const status of ['PENDING', 'PICKED']) {
    const open = openNotices(db).filter(({ orderId }) => orderId === order.id)
    const waiting = open.filter((notice) => notice.status === status)
    // The surplus is measured over all open notices of the order but taken only from those of this
    // round's status. Reversing puts the notice stored last in front.
    takeOff(waiting.toReversed(), surplusOf(order, open)).forEach((notice) => cancelNotice(db, notice))
    fitPicks(db, waiting)
  }
}

/** What is left of a notice gets a new suggestion, or stays on the cart when it has been picked. */
function fitPicks(db: Database, notices: StoredDelivery[]): void {
  // takeOff may have finished some of them a moment ago, and those have been shipped or cancelled
  // since.
  for (const notice of notices.filter(isOpen)) {
    const totalQty = sumOf(notice.items, ({ qty }) => qty)
    // The stored total is still the old one, so a difference from the sum of the lines shows that
    // the notice was cut.
    if (totalQty === notice.totalQty) continue
    // The boxes may hold more than is left, or lines that are gone, so packing starts over.
    Object.assign(notice, { totalQty, boxes: [] })
    if (notice.status === 'PENDING') suggestPicks(db, notice)
    else askToPutBack(db, notice, takeSurplus(notice))
  }
}

export function cancelNotice(db: Database, notice: StoredDelivery): void {
  expectOpen(notice)
  const wasPicked = notice.status === 'PICKED'
  // Set before the message is written, since its title depends on the status. The picks stay on
  // the cancelled notice as a record.
  notice.status = 'CANCELLED'
  if (wasPicked) askToPutBack(db, notice, notice.picks)
}

/** Takes off the picks, and answers, what the notice no longer wants. */
function takeSurplus(notice: StoredDelivery): StoredPick[] {
  // Picks are kept in their order until the line's quantity is used up. If a line wants 2 and has
  // picks of 1 and 2, the first stays whole, while the second keeps 1 and gives back 1.
  const rests = new Map(notice.items.map(({ id, qty }) => [id, qty]))
  const surplus: StoredPick[] = []
  notice.picks = notice.picks.flatMap((pick) => {
    // takeOff drops lines that have nothing left, so a pick without a line is given back whole.
    const rest = rests.get(pick.deliveryItemId) ?? 0
    const kept = Math.min(rest, pick.qty)
    rests.set(pick.deliveryItemId, round4(rest - kept))
    if (kept < pick.qty) {
      // Serials are split at the same point as the quantity, so each one is either kept or given
      // back. For goods without serials both parts are empty.
      surplus.push({ ...pick, qty: round4(pick.qty - kept), serials: pick.serials.slice(kept) })
    }
    return kept ? { ...pick, qty: kept, serials: pick.serials.slice(0, kept) } : []
  })
  return surplus
}

function askToPutBack(db: Database, notice: StoredDelivery, goods: StoredPick[]): void {
  const { id, deliveryNo, status, pickBy } = notice
  const picker = standIn(db, pickBy)
  if (!picker) return
  const lines = goods.map(({ materialId, qty, locationId, batchNo, serials }) => {
    const place = db(locations).find(locationId)?.code
    const what = `${materialText(db, materialId)} ${qty} ${db(materials).get(materialId).unit}`
    // Parts that are missing, such as a place or a batch, are left out with their labels.
    return [what, place && `库位 ${place}`, batchNo && `批次 ${batchNo}`, serials.join('、')]
      .filter(Boolean)
      .join('，')
  })
  notify(db, [picker.id], {
    title: `发货通知 ${deliveryNo} ${status === 'CANCELLED' ? '已取消' : '已减少'}，请放回下列货物`,
    content: lines.join('；'),
    category: 'REMIND',
    link: `/scm/delivery?id=${id}`,
    // The next one asks for other goods, and replaces none.
    matter: null,
  })
}

/** A new box, or other contents for one of the notice's. */
export function packBox(notice: StoredDelivery, input: DeliveryPackagePayload, box?: StoredBox): void {
  if (notice.status !== 'PICKED' && notice.status !== 'SHIPPED') {
    throw new Refusal('确认拣货后才能装箱', 'Confirm the picking before packing')
  }
  const { weight = null, volume = null, remark = null, items } = input
  if (!items?.length) throw new Refusal('请填写装入数量', 'Enter the quantities to pack')
  // When a box is changed, its old contents are left out of the count. With 5 on the notice and 4
  // in the box, changing it to 5 gives a total of 5, not 9.
  const packed = [...notice.boxes.filter((other) => other !== box), input].flatMap((each) => each.items)
  for (const { deliveryItemId, qty } of items) {
    const line = notice.items.find(({ id }) => id === deliveryItemId)
    const total = sumOf(packed, (item) => (item.deliveryItemId === deliveryItemId ? item.qty : 0))
    if (!line || !(qty > 0) || total > line.qty) {
      throw new Refusal('装箱数量超过通知数量', 'More would be packed than the notice holds')
    }
  }
  const contents = { weight, volume, remark, items }
  // A changed box keeps its id and its number.
  if (box) return void Object.assign(box, contents)
  // Counts on from the last box, not from how many there are: with boxes 1 and 3 left, the next is
  // 4. The number ends in at least two digits, as in -04.
  const id = (notice.boxes.at(-1)?.id ?? 0) + 1
  notice.boxes.push({ id, boxNo: `${notice.deliveryNo}-${String(id).padStart(2, '0')}`, ...contents })
}

function soundPick(
  db: Database,
  notice: StoredDelivery,
  pick: DeliveryPickPayload,
  taken: Picked[],
): StoredPick {
  const { deliveryItemId, locationId = null, batchNo = null, qty } = pick
  const item = notice.items.find(({ id }) => id === deliveryItemId)
  if (!item || !(qty > 0)) throw new Refusal('拣货明细有误', 'The pick is not valid')
  const slot = { warehouseId: notice.warehouseId, locationId, materialId: item.materialId, batchNo }
  const name = materialText(db, item.materialId)
  const row = stockAt(db, slot)
  const gone = taken.filter((other) => isSameSlot(other, slot))
  // Frozen stock cannot be picked, nor can what is already taken from the same place and batch.
  // With 10 there, 2 frozen and 5 taken, a pick of 4 is refused.
  if (!row || round4(row.qty - row.frozenQty - sumOf(gone, (other) => other.qty)) < qty) {
    throw new Refusal(`${name} 在所选库位或批次的库存不足`, `Not enough of ${name} in this place or batch`)
  }
  const serials = pick.serialNos ? pick.serialNos.split(',') : []
  const free = serialsAt(db, slot).filter((serial) => !gone.some((other) => other.serials.includes(serial)))
  // For materials that are not tracked by serial this is 0, so serials given for them are refused
  // too.
  const pieces = db(materials).get(item.materialId).serialEnabled ? qty : 0
  // Both counts are needed. Giving the same serial twice for 2 pieces passes the first, but only
  // one free serial matches, so the second refuses it.
  if (serials.length !== pieces || free.filter((serial) => serials.includes(serial)).length !== pieces) {
    throw new Refusal(
      `${name} 需要 ${pieces} 个在库的序列号`,
      `${name} needs ${pieces} serial numbers in stock`,
    )
  }
  return {
    ...slot,
    deliveryItemId,
    qty,
    serials,
    productionDate: row.productionDate,
    expiryDate: row.expiryDate,
  }
}

function expectOpen(notice: StoredDelivery): void {
  // Picked notices pass as well, unlike in expectPending, as picking may be confirmed again and a
  // picked notice may be cancelled.
  if (!isOpen(notice)) throw new Refusal('发货通知已出库或已取消', 'The notice is shipped or cancelled')
}

function expectPending({ status }: StoredDelivery): void {
  // A new suggestion would overwrite the picks of goods that are already on the cart.
  if (status !== 'PENDING')
    throw new Refusal('发货通知不是待拣货状态', 'The notice is not waiting to be picked')
}
