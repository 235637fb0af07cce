import { round4 } from '../../money.ts'

interface Goods {
  orderItemId: number | null
  qty: number
  batchNo?: string | null
}

export interface NoticeLine extends Goods {
  /** What has come or gone of it without the notice, by phone or with the order in hand. */
  coveredQty?: number
}

const restOf = ({ qty, coveredQty = 0 }: NoticeLine) => round4(qty - coveredQty)

/**
 * Notes goods that came or went without a notice in those of their order that wait, and answers which of these are over. The
 * smallest rest gets them first: it is the likeliest to be all there.
 */
export function coverNotices<Own extends { items: NoticeLine[] }>(waiting: Own[], goods: Goods[]): Own[] {
  const lines = waiting.flatMap(({ items }) => items)
  for (const { orderItemId, batchNo, qty } of goods) {
    let left = qty
    const own = lines.filter(
      (line) => line.orderItemId === orderItemId && !(batchNo && line.batchNo && line.batchNo !== batchNo),
    )
    for (const line of own.toSorted((one, other) => restOf(one) - restOf(other))) {
      const part = Math.min(left, restOf(line))
      line.coveredQty = round4(line.qty - restOf(line) + part)
      left = round4(left - part)
    }
  }
  return waiting.filter(({ items }) => !items.some(restOf))
}
