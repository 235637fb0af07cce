// The history of receipts, deliveries and returns, which follows that of the orders.
import type { TradeDocLinePayload } from '../../../src/api/scm/trade.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import type { Actor } from '../../access.ts'
import { incoming, outgoing } from '../../books/opening.ts'
import { pickStock, type Picked, type StockLine } from '../../books/stock.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { sumOf } from '../../money.ts'
import type { Story } from '../../story.ts'
import { warehouseIds } from '../wms/places.ts'
import { isUnderWay, openQty, orderFallsDue, orders, type StoredOrder } from './orderBook.ts'
import { materialByCode } from './pricing.ts'
import { postTradeDoc, tradeDocs, TRADES, type StoredTradeDoc } from './tradeBook.ts'

/**
 * Partner ids from which the history draws one for each counter sale.
 */
const WALK_IN_CUSTOMERS = [6, 13, 20]

/**
 * Turns a stock line into a document line; orderItemId is null for a sale that has no order.
 * Serials become one comma-separated string, which takeBack splits again. An empty list joins to
 * '' and is stored as null, as a missing list is.
 */
const itemOf = (orderItemId: number | null, line: StockLine): TradeDocLinePayload => ({
  orderItemId,
  locationId: line.locationId ?? null,
  batchNo: line.batchNo ?? null,
  productionDate: line.productionDate,
  expiryDate: line.expiryDate,
  qty: line.qty,
  serialNos: line.serials?.join() || null,
})

/** For seeds and tests: receives or ships this share of what the order has open, today. */
export function carryOut(by: Actor, kind: OrderKind, order: StoredOrder, share = 1): StoredTradeDoc {
  const { db } = by
  const warehouseId = order.warehouseId ?? (kind === 'sales' ? warehouseIds.finished : warehouseIds.raw)
  // openQty doubles as the test here: a line with 0 open is falsy and drops out.
  const due = order.items.filter(openQty).map((line) => {
    // Rounding up keeps a small share from becoming 0, and the minimum keeps it within what is
    // open. With 5 open, a share of 0.5 gives 2.5 and so 3; with 2.5 open, a share of 1 would
    // round to 3 but stays 2.5.
    const qty = Math.min(openQty(line), Math.ceil(openQty(line) * share))
    return { id: line.id, materialId: line.materialId, warehouseId, qty }
  })
  const head = { orderId: order.id, warehouseId, bizDate: day() }
  if (kind === 'purchase') {
    const items = due.map(({ id, materialId, qty }) =>
      itemOf(id, incoming(db, materialId, qty, { warehouseId })),
    )
    return postTradeDoc(by, 'purchaseIn', { ...head, items })
  }

  // Lines of one material are added up first, so quantities of 4 and 6 ask for 10 in one call. The
  // picks themselves are chosen further down, line by line.
  for (const id of new Set(due.map(({ materialId }) => materialId))) {
    const total = sumOf(due, ({ materialId, qty }) => (materialId === id ? qty : 0))
    outgoing(by, id, total, warehouseId)
  }
  // Nothing is posted until every line has its picks, so pickStock is handed what earlier lines
  // took. One order line may end up as several document lines with the same orderItemId.
  const taken: Picked[] = []
  const items = due.flatMap((wanted) => {
    const picks = pickStock(db, wanted, taken)
    taken.push(...picks)
    return picks.map((pick) => itemOf(wanted.id, pick))
  })
  return postTradeDoc(by, 'salesOut', { ...head, items })
}

/** A little of a recent document goes back; every other time it is replaced some days later. */
function takeBack({ after }: Story, by: Actor, kind: 'purchaseReturn' | 'salesReturn', turn: number): void {
  const { db } = by
  const { orderKind } = TRADES[kind]
  const sourceKind = orderKind === 'sales' ? 'salesOut' : 'purchaseIn'
  // The search runs from the end of the table and wants a document at least three days old.
  const source = db(tradeDocs).rows.findLast(
    (doc) => doc.kind === sourceKind && doc.orderSource !== 'DIRECT' && doc.bizDate <= day(-3),
  )
  if (!source) return
  const { orderId, warehouseId } = source
  const line = source.items[0]!
  // A twenty-fifth, rounded up: 60 gives 2.4 and so 3. A line of 0.5 would round to 1, so the
  // minimum holds it at 0.5.
  const qty = Math.min(line.qty, Math.ceil(line.qty / 25))
  // Goods going back to a supplier leave stock, so outgoing names the places. Goods from a
  // customer return with the place, batch and first serials of the line they were delivered on.
  const places =
    kind === 'purchaseReturn'
      ? outgoing(by, line.materialId, qty, warehouseId)
      : [{ ...line, warehouseId, qty, serials: line.serialNos?.split(',').slice(0, qty) }]
  postTradeDoc(by, kind, {
    orderId,
    warehouseId,
    bizDate: day(),
    replenish: turn % 2,
    remark: kind === 'purchaseReturn' ? '来料外观不良' : '运输途中包装破损',
    items: places.map((place) => itemOf(line.orderItemId, place)),
  })
  // The order is looked up when the follow-up runs, so its state at that time decides. The odd
  // turns tested here are those that set replenish to 1 above.
  after(4, orderKind === 'sales' ? 'sell' : 'buy', 'warehouse', (then) => {
    const order = db(orders[orderKind]).get(orderId)
    if (turn % 2 && isUnderWay(order)) carryOut(then, orderKind, order)
  })
}

/**
 * With no order behind it, the document has to name the partner itself, and each line its
 * material.
 */
function sellOverTheCounter(by: Actor, partnerId: number, qty: number): void {
  const { id: materialId } = materialByCode(by.db, 'SEN-T01')
  const warehouseId = warehouseIds.finished
  const items = outgoing(by, materialId, qty, warehouseId).map((pick) => ({
    ...itemOf(null, pick),
    materialId,
  }))
  postTradeDoc(by, 'salesOut', {
    orderId: null,
    partnerId,
    warehouseId,
    bizDate: day(),
    remark: '客户自提',
    items,
  })
}

export default defineModule({
  name: 'scm',
  listeners: [orderFallsDue.listen((by, { kind, order, share }) => void carryOut(by, kind, order, share))],
  history(story) {
    const { every, pick, between } = story
    every(26, 'sell', 'warehouse', (by, turn) => takeBack(story, by, 'salesReturn', turn))
    every(34, 'buy', 'warehouse', (by, turn) => takeBack(story, by, 'purchaseReturn', turn))
    every(19, 'sell', 'sales', (by) => sellOverTheCounter(by, pick(WALK_IN_CUSTOMERS), between(2, 12)))
  },
})
