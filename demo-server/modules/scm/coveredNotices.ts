import { round4 } from '../../money.ts'
import type { StoredTradeDoc } from './tradeBook.ts'

/** Of one notice or document, or of several. */
interface Goods {
  orderItemId: number | null
  qty: number
  batchNo?: string | null
}

/** Takes the goods out of what was booked, and answers whether they were all there. */
function takeFrom(booked: Goods[], { orderItemId, batchNo, qty }: Goods): boolean {
  let missing = qty
  for (const part of booked) {
    const isOther = batchNo && part.batchNo && part.batchNo !== batchNo
    if (part.orderItemId !== orderItemId || isOther) continue
    const found = Math.min(part.qty, missing)
    part.qty = round4(part.qty - found)
    missing = round4(missing - found)
  }
  return !missing
}

export interface Notice {
  items: Goods[]
  createTime: string
  /** It ended because its goods came or went without it. */
  isCovered?: boolean
}

/**
 * The waiting notices whose goods have all come or gone without them, by phone or with the order in hand and perhaps in parts.
 * All notices and documents are those of one order.
 */
export function coveredNotices<Own extends Notice>(
  notices: Own[],
  isWaiting: (notice: Own) => boolean,
  unnoticed: StoredTradeDoc[],
): Own[] {
  let booked = unnoticed.flatMap(({ items, createTime }) =>
    items.map(({ orderItemId, batchNo, qty }) => ({ orderItemId, batchNo, qty, createTime })),
  )
  for (const { items, isCovered } of notices) if (isCovered) items.forEach((line) => takeFrom(booked, line))
  return notices.filter(isWaiting).filter((notice) => {
    const rest = booked
      .filter(({ createTime }) => createTime >= notice.createTime)
      .map((part) => ({ ...part }))
    const isCovered = notice.items.every((line) => takeFrom(rest, line))
    if (isCovered) booked = rest
    return isCovered
  })
}
