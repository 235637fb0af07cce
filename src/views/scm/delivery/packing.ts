/*
 * Works out how the lines of a delivery are spread over its boxes, and describes boxes for labels.
 * The sums match box items to lines by `deliveryItemId` and are rounded to four places, so that
 * 0.7 and 0.1 fully use up 0.8.
 */
import type { DeliveryItem, DeliveryNotice, DeliveryPackage } from '@/api/scm/delivery'
import type { LabelRecord } from '@/utils/label/types'
import { round4, sumBy } from '@/utils/number'
import { formatQty, qtyText } from '@/utils/wms/helpers'

export interface PackLine extends Pick<
  DeliveryItem,
  'materialCode' | 'materialName' | 'unit' | 'serialEnabled'
> {
  key: string
  deliveryItemId: number
  qty: number | null
}

export const packedQty = ({ id }: DeliveryItem, boxes: readonly DeliveryPackage[]): number =>
  sumBy(
    boxes.flatMap(({ items }) => items),
    (item) => (item.deliveryItemId === id ? item.qty : 0),
    round4,
  )

export const leftToPack = (item: DeliveryItem, boxes: readonly DeliveryPackage[]): number =>
  round4(item.qty - packedQty(item, boxes))

/** What the other boxes have left of each line. */
export function leftForBox(
  items: DeliveryItem[],
  boxes: DeliveryPackage[],
  boxId?: number,
): Map<number, number> {
  // Without a `boxId` no box is left out, so a new box sees what all the existing ones leave.
  const others = boxes.filter(({ id }) => id !== boxId)
  // A line packed beyond its quantity counts as having nothing left, not a negative rest.
  return new Map(items.map((item) => [item.id, Math.max(0, leftToPack(item, others))]))
}

/** A box keeps its contents; a new one proposes all that is left. */
export function toPackLines(
  items: DeliveryItem[],
  boxes: DeliveryPackage[],
  box?: DeliveryPackage,
): PackLine[] {
  const left = leftForBox(items, boxes, box?.id)
  return items.flatMap((item) => {
    const { id, materialCode, materialName, unit, serialEnabled } = item
    const qty = box ? packedQty(item, [box]) || null : left.get(id)!
    // A line appears when the other boxes leave some of it or this box already holds some. A line
    // that the box lacks is thus offered with an empty quantity.
    return left.get(id) || qty
      ? { key: `item-${id}`, deliveryItemId: id, materialCode, materialName, unit, serialEnabled, qty }
      : []
  })
}

export const measureText = (value: number | null, unit: 'kg' | 'm³'): string =>
  value == null ? '' : qtyText(value, unit)

export const toBoxLabels = (notice: DeliveryNotice, boxes: DeliveryPackage[]): LabelRecord[] =>
  boxes.map(({ boxNo, seq, items, weight }) => ({
    boxNo,
    customer: notice.customerName,
    deliveryNo: notice.deliveryNo,
    seq: `${seq} / ${boxes.length}`,
    contents: items.map(({ materialCode, qty }) => `${materialCode} × ${formatQty(qty)}`).join('、'),
    weight: measureText(weight, 'kg'),
  }))
