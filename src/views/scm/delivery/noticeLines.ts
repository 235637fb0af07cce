/*
 * Works out how much of a sales order can still go on a new delivery notice. The order and the
 * items of its open notices are loaded side by side; for each order line the announced quantity is
 * then taken off the open one. Lines with nothing left are dropped.
 */
import { getDelivery, listDeliveries, type DeliveryItem } from '@/api/scm/delivery'
import { getOrder, type Order } from '@/api/scm/order'
import type { LineMaterial } from '@/api/scm/recordTypes'
import { generateRowKey } from '@/composables/useLineItems'
import { allPages } from '@/composables/listAnswer'
import { round4, sumBy } from '@/utils/number'
import { calcOpenQty } from '@/utils/scm/lines'
import { isOpenNotice } from '@/utils/scm/orderStatus'

export interface NoticeLine extends LineMaterial {
  key: string
  orderItemId: number
  serialEnabled: number
  /** On other notices that have not been shipped yet. */
  notified: number
  limit: number
  qty: number | null
  remark: string
}

/** The order, and what of it is neither shipped nor on an open notice. */
export async function loadOpenLines(orderId: number): Promise<{ order: Order; lines: NoticeLine[] }> {
  const [order, announced] = await Promise.all([getOrder('sales', orderId), loadNotifiedItems(orderId)])
  const lines = order.items.map((line): NoticeLine => {
    const { id, materialId, materialCode, materialName, spec, unit, serialEnabled } = line
    const notified = sumBy(announced, (item) => (item.orderItemId === id ? item.qty : 0), round4)
    // With 7 open and 3 on other notices the limit is 4, which is also the quantity proposed.
    // Rounding matters, as a binary remainder above zero would keep a finished line in the list.
    const limit = round4(calcOpenQty(line) - notified)
    const material = { materialId, materialCode, materialName, spec, unit, serialEnabled }
    return { key: generateRowKey(), orderItemId: id, ...material, notified, limit, qty: limit, remark: '' }
  })
  return { order, lines: lines.filter(({ limit }) => limit > 0) }
}

/**
 * Goes through all pages of the order's notices, then loads each open one by its id to get its
 * items.
 */
async function loadNotifiedItems(orderId: number): Promise<DeliveryItem[]> {
  const all = await allPages((page) => listDeliveries({ orderId, ...page }))
  const notices = await Promise.all(all.filter(isOpenNotice).map(({ id }) => getDelivery(id)))
  return notices.flatMap(({ items }) => items)
}
