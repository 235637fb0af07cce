/*
 * Lists the order lines that still have an open quantity, for sales or for purchases. A request
 * flattens the open orders that the caller may see into lines, sorts and filters them, and cuts
 * out one page. Only then are the stock figures of sales lines worked out. The dashboard counts
 * orders from the same source.
 */
import type { BackorderLine } from '../../../src/api/scm/planning.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import type { Actor } from '../../access.ts'
import { day } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { availableToPromise } from './atp.ts'
import { isUnderWay, openQty, orders } from './orderBook.ts'
import { reservedLines } from './orderReservations.ts'
import { lineMaterial } from './promotions.ts'

/**
 * The list and the dashboard figure both read orders through here, so the same data scope applies
 * to them.
 */
const openOrders = (by: Actor, kind: OrderKind) => seenBy(by)(orders[kind]).rows.filter(isUnderWay)

/** What is due first comes first. */
function openLines(by: Actor, kind: OrderKind): BackorderLine[] {
  const { db } = by
  // `openQty` serves as the filter too: a line with nothing left open gives 0 and drops out. Lines
  // with no date of their own or of their order sort last, because '9' comes after any current
  // year.
  return openOrders(by, kind)
    .flatMap(
      ({ id: orderId, orderNo, orderDate, deliveryDate, partnerId, partnerName, createByName, items }) =>
        items.filter(openQty).map((line): BackorderLine => ({
          ...lineMaterial(db, line.materialId),
          kind: kind === 'sales' ? 'SALES' : 'PURCHASE',
          orderItemId: line.id,
          orderId,
          orderNo,
          orderDate,
          partnerId,
          partnerName,
          createByName,
          qty: line.qty,
          doneQty: line.doneQty,
          openQty: openQty(line),
          deliveryDate: line.deliveryDate ?? deliveryDate,
        })),
    )
    .toSorted((a, b) => (a.deliveryDate ?? '9').localeCompare(b.deliveryDate ?? '9'))
}

/** What any order has reserved is not available. */
function withStock(by: Actor, row: BackorderLine): BackorderLine {
  // The order is looked up among the sales orders, so this must be called for sales lines only.
  const reserved = reservedLines(by.db, by.db(orders.sales).get(row.orderId))
  return {
    ...row,
    reservedQty: sumOf(reserved, ({ line, qty }) => (line.id === row.orderItemId ? qty : 0)),
    availableQty: availableToPromise(by, { materialId: row.materialId }).free,
  }
}

export default defineModule({
  name: 'scm',
  routes({ get }) {
    get(
      '/scm/backorder',
      (call) => {
        const { kind, partnerId, overdueOnly, keyword } = call.query
        // Any kind other than 'PURCHASE', a missing one included, shows sales.
        const isSales = kind !== 'PURCHASE'
        // Undated lines are never overdue, since '9' is not below today's date. A line due today
        // is not overdue either.
        const found = openLines(call, isSales ? 'sales' : 'purchase').filter(
          (row) =>
            (!partnerId || row.partnerId === Number(partnerId)) &&
            (overdueOnly !== 'true' || (row.deliveryDate ?? '9') < day()) &&
            isFound(keyword, row.orderNo, row.materialCode, row.materialName),
        )
        const { records, total } = toPage(found, call.query)
        // Stock is computed after paging because each row goes through the whole stock and order
        // calculation of its material.
        return { records: isSales ? records.map((row) => withStock(call, row)) : records, total }
      },
      { perm: 'scm:backorder:list' },
    )
  },

  dashboard(call) {
    const { hasRole, say } = call
    if (!hasRole('gm', 'sales', 'warehouse')) return {}
    const label = say('待发货订单', 'Orders to ship')
    // This counts orders and not lines, so it can be lower than the total of the list it links to.
    const value = openOrders(call, 'sales').length
    return {
      figures: [{ key: 'toShip', label, value, previous: null, kind: 'COUNT', link: '/scm/backorder' }],
    }
  },
})
