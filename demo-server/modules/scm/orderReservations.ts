/*
 * Keeps stock reservations of sales orders in step with what the orders still have open. The books
 * hold reservations by order and material, not by order line, so reservedLines spreads them over
 * the lines, and the listing, the automatic reserving and the release of surplus rely on that
 * split. Reserving runs through reserveLines for chosen quantities or reserveFreeStock for
 * whatever is free. Listeners on saved sales orders and posted sales deliveries then cut back what
 * exceeds the open quantity.
 */
import type { OrderReservation, ReservationPayload } from '../../../src/api/scm/reservation.ts'
import { actor, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import {
  reduceReservation,
  releaseReservations,
  reservationsOf,
  reserveStock,
} from '../../books/reservations.ts'
import { freeQty } from '../../books/stockTables.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { round4, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { warehouses } from '../wms/places.ts'
import {
  expectUnderWay,
  isUnderWay,
  openQty,
  orders,
  orderSaved,
  type StoredLine,
  type StoredOrder,
} from './orderBook.ts'
import { lineMaterial } from './promotions.ts'
import { tradePosted } from './tradeBook.ts'

const sourceOf = ({ id, orderNo }: StoredOrder) => ({
  sourceType: 'SALES' as const,
  sourceId: id,
  sourceNo: orderNo,
})

/** The books reserve by material; the order's lines of that material are served in their order. */
export function reservedLines(db: Database, order: StoredOrder) {
  const needs = new Map(order.items.map((line) => [line, openQty(line)]))
  return reservationsOf(db, sourceOf(order)).flatMap((reservation) => {
    let left = reservation.qty
    return [...needs].flatMap(([line, need]) => {
      const qty = line.materialId === reservation.materialId ? Math.min(left, need) : 0
      left = round4(left - qty)
      needs.set(line, round4(need - qty))
      return qty > 0 ? { reservation, line, qty } : []
    })
  })
}

/** Of all lines with this line's material. */
function unreservedQty(db: Database, order: StoredOrder, { materialId }: StoredLine): number {
  // Both sums run over the material, as a reservation does not say which line it is for. The
  // result falls below zero while more is reserved than is open.
  const open = sumOf(order.items, (line) => (line.materialId === materialId ? openQty(line) : 0))
  const own = reservationsOf(db, sourceOf(order)).filter((row) => row.materialId === materialId)
  return round4(open - sumOf(own, ({ qty }) => qty))
}

function reserveLines(by: Actor, order: StoredOrder, { lines }: ReservationPayload): void {
  expectUnderWay(order)
  for (const { orderItemId, warehouseId, qty } of lines) {
    const line = order.items.find(({ id }) => id === orderItemId)
    if (!line) throw new Refusal('订单明细不存在', 'The order has no such line')
    // Asked of the books anew for each entry, so entries for the same material add up: with 10
    // open, 6 followed by another 6 is refused, because 4 are left by then.
    if (qty > unreservedQty(by.db, order, line)) {
      throw new Refusal(
        '预留数量不能超过未出库且未预留的数量',
        'That is more than the order has left to reserve',
      )
    }
    reserveStock(by, sourceOf(order), { warehouseId, materialId: line.materialId, qty })
  }
}

/** Answers how many lines got stock. */
export function reserveFreeStock(by: Actor, order: StoredOrder, warehouseId = order.warehouseId): number {
  expectUnderWay(order)
  // The default parameter steps in for undefined alone, so an order whose own warehouse is empty
  // ends here too.
  if (!warehouseId)
    throw new Refusal('订单没有发货仓库，请选择仓库', 'The order has no warehouse: select one')
  let count = 0
  for (const line of order.items) {
    const { materialId } = line
    // Worked out again for each line, since the reservation made for an earlier line of the same
    // material changes how the stock is spread.
    const reserved = sumOf(reservedLines(by.db, order), (part) => (part.line === line ? part.qty : 0))
    const qty = Math.min(round4(openQty(line) - reserved), freeQty(by.db, materialId, warehouseId))
    // Nothing open or nothing free leaves the line out of the count; a line that gets part of its
    // need still counts.
    if (qty <= 0) continue
    reserveStock(by, sourceOf(order), { warehouseId, materialId, qty, remark: '一键预留' })
    count += 1
  }
  return count
}

/** After a change, or a delivery from another warehouse, more may be reserved than is open. */
function releaseSurplus(by: Actor, order: StoredOrder): void {
  // Taken before the first reduction, so the rows are compared with one consistent split. The
  // match below is by object identity, which needs reservationsOf to hand out the same row objects
  // both times.
  const needed = reservedLines(by.db, order)
  for (const row of reservationsOf(by.db, sourceOf(order))) {
    // The part that no line takes up: a reservation of 10 of which the lines need 7 is reduced by
    // 3.
    const qty = round4(row.qty - sumOf(needed, (part) => (part.reservation === row ? part.qty : 0)))
    if (qty > 0) reduceReservation(by, row, { ...row, qty })
  }
}

export default defineModule({
  name: 'scm',
  listeners: [
    orderSaved.listen((by, { kind, order }) => kind === 'sales' && releaseSurplus(by, order)),
    tradePosted.listen((by, { doc, order }) => doc.kind === 'salesOut' && releaseSurplus(by, order)),
  ],

  history({ db, on }) {
    on(0, 'close', 'sales', () => {
      // Acts in the name of whoever created the order. Orders without a warehouse are passed over,
      // as reserveFreeStock would refuse them.
      for (const order of db(orders.sales).rows.filter(isUnderWay).slice(0, 2)) {
        if (order.warehouseId) reserveFreeStock(actor(db, order.createBy), order)
      }
    })
  },

  routes({ db, get, post, del }) {
    const path = '/scm/sales/order/:id/reservation'
    const reserving = { perm: 'scm:sales:reserve' }
    const orderOf = (call: Call<unknown>) => seenBy(call)(orders.sales).get(call.id)

    // One reservation can serve several lines and one line can draw on several reservations, so
    // rows are numbered by position. The id and qty after the spread replace those of the
    // reservation.
    get<OrderReservation[]>(
      path,
      (call) =>
        reservedLines(db, orderOf(call)).map(({ reservation, line, qty }, index) => ({
          ...reservation,
          ...lineMaterial(db, line.materialId),
          id: index + 1,
          sourceItemId: line.id,
          warehouseName: db(warehouses).get(reservation.warehouseId).name,
          qty,
        })),
      { perm: ['scm:sales:list', 'scm:delivery:add'] },
    )
    post<void, ReservationPayload>(path, (call) => reserveLines(call, orderOf(call), call.body), reserving)
    // A missing or non-numeric warehouseId becomes NaN and then undefined, which lets the order's
    // own warehouse apply.
    post<number>(
      `${path}/auto`,
      (call) => reserveFreeStock(call, orderOf(call), Number(call.query.warehouseId) || undefined),
      reserving,
    )
    del(path, (call) => releaseReservations(call, sourceOf(orderOf(call))), reserving)
  },
})
