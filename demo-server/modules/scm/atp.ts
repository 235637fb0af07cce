// Available to promise: free stock, with the open orders' supply and demand added day by day.
import type { AtpLine, AtpResult } from '../../../src/api/scm/planning.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import type { Actor } from '../../access.ts'
import { reservations, stock } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round4, sumOf } from '../../money.ts'
import { announce, defineSignal } from '../../signals.ts'
import type { Database } from '../../state.ts'
import { transfersUnderWay } from '../wms/docBook.ts'
import { warehouses } from '../wms/places.ts'
import { dueLines, isUnderWay, orders } from './orderBook.ts'
import { reservedLines } from './orderReservations.ts'

interface Question {
  materialId: number
  /** Without it, all warehouses but that of defective goods. */
  warehouseId?: number
}

/**
 * The quantity is signed: supply is positive and demand negative, so that a running balance can
 * simply add it up.
 */
type Expected = Omit<AtpLine, 'balance'>

/** Listeners push their own supply and demand onto `lines`. */
export const atpAsked = defineSignal<Question & { lines: Expected[] }>()

/**
 * Starts from the free stock, adds the expected lines day by day and looks for the first day from
 * which the balance stays at or above `wanted`.
 */
export function availableToPromise(by: Actor, question: Question, wanted = 0): AtpResult {
  const { db } = by
  const { materialId, warehouseId } = question
  // One test serves both stock and reservations, so the two sums cover the same warehouses and can
  // be subtracted.
  const counts = (row: Required<Question>) =>
    row.materialId === materialId &&
    (warehouseId ? row.warehouseId === warehouseId : db(warehouses).get(row.warehouseId).type !== 'DEFECT')
  const available = sumOf(db(stock).rows.filter(counts), ({ qty, frozenQty }) => qty - frozenQty)
  const reserved = sumOf(db(reservations).rows.filter(counts), ({ qty }) => qty)
  const free = round4(available - reserved)

  const expected: Expected[] = [
    ...openLines(db, 'purchase', question),
    ...openLines(db, 'sales', question),
    ...transfersUnderWay(db, materialId, warehouseId).map((line) => ({ ...line, type: 'TR' })),
  ]
  // Listeners push onto this very array, so they have to be asked before it is sorted and balanced
  // below. `toSorted` makes a copy, and a line pushed later would be missing from the result.
  announce(by, atpAsked, { ...question, lines: expected })
  const today = day()
  // Overdue lines count as due today, since a date in the past can no longer be met.
  const dueOn = ({ date }: Expected) => (date < today ? today : date)
  let balance = free
  // Within a day the larger quantity comes first, which puts supply before demand and avoids a
  // shortage that exists only by order of listing.
  const lines = expected
    .toSorted((a, b) => dueOn(a).localeCompare(dueOn(b)) || b.qty - a.qty)
    .map((line) => ({ ...line, balance: (balance = round4(balance + line.qty)) }))

  // The map keeps the last balance of each day. With 10 free, a demand of 8 tomorrow and a supply
  // of 20 the day after, the balances are 10, 2 and 22.
  const closing = [...new Map([[today, free], ...lines.map((line) => [dueOn(line), line.balance] as const)])]
  const leastFrom = (index: number) => Math.min(...closing.slice(index).map(([, left]) => left))
  // A day counts only if no later balance falls below `wanted`. In the example above, 5 can be
  // promised for the third day, as tomorrow's 2 is too little, while `atp` is 2. If even the last
  // balance is too low, the date is null.
  const promiseDate = closing.find((_, index) => leastFrom(index) >= wanted)?.[0] ?? null
  return { available, reserved, free, atp: Math.max(0, leastFrom(0)), promiseDate, lines }
}

/** What a sales order has reserved is out of the free stock already. */
function openLines(db: Database, kind: OrderKind, { materialId, warehouseId }: Question): Expected[] {
  return db(orders[kind])
    .rows.filter((order) => isUnderWay(order) && (!warehouseId || order.warehouseId === warehouseId))
    .flatMap((order) =>
      dueLines(order).flatMap(({ line, qty: open, date }) => {
        if (line.materialId !== materialId) return []
        const parts = kind === 'sales' ? reservedLines(db, order).filter((part) => part.line === line) : []
        // A sales line with 10 open and 4 reserved adds a demand of 6. One that is fully reserved
        // drops out.
        const qty = round4(open - sumOf(parts, (part) => part.qty))
        if (!qty) return []
        return {
          date,
          docNo: order.orderNo,
          ...(kind === 'sales' ? { type: 'SO', qty: -qty } : { type: 'PO', qty }),
        }
      }),
    )
}

export default defineModule({
  name: 'scm',
  routes({ get }) {
    get<AtpResult>('/scm/atp', (call) => {
      const { materialId, warehouseId, qty } = call.query
      // A missing or zero warehouse becomes undefined, which asks for the warehouses together.
      const question = { materialId: Number(materialId), warehouseId: Number(warehouseId) || undefined }
      return availableToPromise(call, question, Number(qty) || 0)
    })
  },
})
