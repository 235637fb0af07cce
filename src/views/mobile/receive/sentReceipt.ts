import type { Order } from '@/api/scm/order'
import { getTradeDoc, listTradeDocs, type TradeDocRow } from '@/api/scm/trade'
import { useUserStore } from '@/stores/user'
import { round4, toNumber } from '@/utils/number'
import { isSameContent } from '@/utils/sameContent'
import { calcOpenQty } from '@/utils/scm/lines'
import type { ReceivingLine } from './receiving'

/** What went out without an answer, and may be booked. */
export interface SentReceipt {
  lines: ReceivingLine[]
  /** Of the order's newest receipt before. */
  lastId: number
}

/** The order's newest receipts; undefined for whoever may not see them. */
export async function listReceipts(orderId: number): Promise<TradeDocRow[] | undefined> {
  if (!useUserStore().hasPerm('scm:purchaseIn:list')) return undefined
  return (await listTradeDocs('purchaseIn', { orderId, current: 1, size: 20 })).records
}

export async function isBooked(
  { lines, lastId }: SentReceipt,
  { items }: Order,
  receipts: TradeDocRow[] | undefined,
): Promise<boolean> {
  if (!receipts) {
    const openOf = (key: number) => calcOpenQty(items.find(({ id }) => id === key) ?? { qty: 0 })
    return lines.every(({ key, limit, qty }) => openOf(key) === round4(limit - toNumber(qty)))
  }
  const { user } = useUserStore()
  // Colleagues receive the same goods.
  const own = receipts.filter(({ id, createBy }) => id > lastId && createBy === user?.id)
  const docs = await Promise.all(own.map(({ id }) => getTradeDoc('purchaseIn', id)))
  const sent = Object.fromEntries(lines.map(({ key, qty }) => [key, toNumber(qty)]))
  return docs.some((doc) =>
    isSameContent(Object.fromEntries(doc.items.map((line) => [line.orderItemId, toNumber(line.qty)])), sent),
  )
}
