import { round4, sumOf } from '../../money.ts'
import { isUnderWay, openQty, type StoredOrder } from './orderBook.ts'

interface Goods {
  orderItemId: number | null
  qty: number
  batchNo?: string | null
}

/** Its lines tell what is still to come or to go by it. */
interface Notice {
  items: Goods[]
}

const sizeOf = ({ items }: Notice) => sumOf(items, ({ qty }) => qty)

/** For goods that have come or gone: the smallest notice is the likeliest to be all among them. */
export const smallestFirst = (one: Notice, other: Notice): number => sizeOf(one) - sizeOf(other)

/** Takes goods off the notices that wait for them, one after the other, and answers those that have nothing else left. */
export function takeOff<Own extends Notice>(waiting: Own[], goods: Goods[]): Own[] {
  const rests = new Map(waiting.flatMap(({ items }) => items).map((line) => [line, line.qty]))
  for (const { orderItemId, batchNo, qty } of goods) {
    let left = qty
    for (const [line, rest] of rests) {
      if (line.orderItemId !== orderItemId) continue
      if (batchNo && line.batchNo && line.batchNo !== batchNo) continue
      const part = Math.min(left, rest)
      rests.set(line, round4(rest - part))
      left = round4(left - part)
    }
  }
  const isOver = ({ items }: Notice) => !items.some((line) => rests.get(line))
  for (const notice of waiting.filter((each) => !isOver(each))) {
    for (const line of notice.items) line.qty = rests.get(line)!
    notice.items = notice.items.filter(({ qty }) => qty)
  }
  return waiting.filter(isOver)
}

/** What the notices hold beyond what their order has open: it was changed or has ended, or its goods took another way. */
export function surplusOf(order: StoredOrder, waiting: Notice[]): Goods[] {
  const lines = waiting.flatMap(({ items }) => items)
  return [...new Set(lines.map(({ orderItemId }) => orderItemId))].map((orderItemId) => {
    const ordered = order.items.find(({ id }) => id === orderItemId)
    const open = ordered && isUnderWay(order) ? openQty(ordered) : 0
    const noticed = sumOf(lines, (line) => (line.orderItemId === orderItemId ? line.qty : 0))
    return { orderItemId, qty: Math.max(0, round4(noticed - open)) }
  })
}
