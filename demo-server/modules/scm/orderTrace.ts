/*
 * Gathers what followed from a purchase or sales order: its trade documents and the bills raised
 * on it. The route looks the order up within the caller's data scope, builds the trace from both
 * lists and then announces it, so that listeners can write further sections into the same object
 * before it is returned.
 */
import type { OrderTrace } from '../../../src/api/scm/orderTrace.ts'
import { bills as allBills, showBill, type StoredBill } from '../../books/bills.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule } from '../../module.ts'
import { announce, defineSignal } from '../../signals.ts'
import type { Database } from '../../state.ts'
import { orders, type OrderNews } from './orderBook.ts'
import { tradeDocsOf, TRADES, type StoredTradeDoc } from './tradeBook.ts'

/** Listeners add their own section to `trace`. */
export const orderTraced = defineSignal<
  OrderNews & { docs: StoredTradeDoc[]; bills: StoredBill[]; trace: OrderTrace }
>()

/** What its partner was charged, and what adjusted that. */
export function billsOfOrder(db: Database, { kind, order }: OrderNews): StoredBill[] {
  // Bills are tied to their origin by number, not by id, so the order's own number and those of
  // its trade documents are matched together.
  const numbers = [order.orderNo, ...tradeDocsOf(db, kind, order.id).map(({ docNo }) => docNo)]
  // Bills without a source number are left out before the comparison.
  return db(allBills).rows.filter(({ sourceNo }) => sourceNo && numbers.includes(sourceNo))
}

export default defineModule({
  name: 'scm',
  routes({ db, get }) {
    for (const kind of ['purchase', 'sales'] as const) {
      get<OrderTrace>(
        `/bi/trace/order/${kind}/:id`,
        (call) => {
          const order = seenBy(call)(orders[kind]).get(call.id)
          const docs = tradeDocsOf(db, kind, order.id)
          const bills = billsOfOrder(db, { kind, order })
          // The document kind is turned into its TRADES code. For bills, voucherNo starts as null
          // and gives way to a value from showBill, if that supplies one.
          const trace: OrderTrace = {
            tradeDocs: docs.map(({ id, docNo, bizDate, totalAmount, wmsDocNo, ...doc }) => {
              return { id, docNo, kind: TRADES[doc.kind].code, bizDate, totalAmount, wmsDocNo }
            }),
            bills: bills.map((bill) => ({ voucherNo: null, ...showBill(db, bill) })),
          }
          // Has to come before the return: listeners change this very object, and its result is
          // not awaited, so a section added later could miss the answer.
          announce(call, orderTraced, { kind, order, docs, bills, trace })
          return trace
        },
        { perm: `scm:${kind}:list` },
      )
    }
  },
})
