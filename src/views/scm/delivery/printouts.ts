/*
 * Builds two documents from a delivery notice, the pick list and the packing list, and hands each
 * to `printDocuments` with a title and a template key. Both first flatten their source into rows
 * that carry the item, from which the columns then read material and unit. The pick list has one
 * row for each pick, the packing list one for each item in a box.
 */
import type { DeliveryNotice, DeliveryPackage } from '@/api/scm/delivery'
import { printDocuments } from '@/composables/print/printDocuments'
import { DeliveryStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { round4, sumBy } from '@/utils/number'
import { inWalkingOrder } from '@/utils/scm/lines'
import { describeMaterial, formatLocation, formatSerials, qtyText } from '@/utils/wms/helpers'
import { measureText } from './packing'

/** The saved picks. */
export function printPickList(notice: DeliveryNotice): Promise<void> {
  const text = (key: string) => translate(`scm.delivery.${key}`)
  // Sorting comes first, so the index column numbers the rows in the order they are walked. Each
  // pick must belong to an item of the notice, as the columns read the item's material and unit
  // without a check.
  const rows = inWalkingOrder(notice.picks).map((pick) => ({
    ...pick,
    item: notice.items.find(({ id }) => id === pick.deliveryItemId)!,
  }))
  // A status that the enum doesn't know is printed as it is, because there may be no translation
  // for it.
  const status = notice.status in DeliveryStatus ? text(`status.${notice.status}`) : notice.status

  // The last argument names the registered print template. The keys of the fields, columns and
  // signs must agree with that template, in the same order, so a change to one of these lists
  // needs the same change there; the delivery tests compare them.
  return printDocuments<(typeof rows)[number]>(
    {
      title: text('pickList'),
      no: notice.deliveryNo,
      note: notice.remark,
      fields: [
        [text('salesOrder'), notice.orderNo],
        [text('customer'), notice.customerName],
        [text('shipWarehouse'), notice.warehouseName],
        [text('shipDate'), notice.shipDate],
        [text('prepared'), notice.createByName],
        [translate('common.field.status'), status],
      ],
      columns: [
        { title: translate('common.table.index'), value: (_, index) => index + 1 },
        { title: text('material'), value: ({ item }) => describeMaterial(item) },
        { title: text('location'), value: ({ locationCode }) => formatLocation(locationCode) },
        { title: text('batch'), key: 'batchNo' },
        { title: text('expiryDate'), key: 'expiryDate' },
        {
          title: translate('common.field.quantity'),
          key: 'qty',
          align: 'right',
          value: ({ qty, item }) => qtyText(qty, item.unit),
        },
        { title: text('serialNo'), value: ({ serialNos }) => formatSerials(serialNos) },
      ],
      rows,
      signs: [[text('prepared'), notice.createByName], text('picker'), text('reviewer')],
    },
    `${text('pickList')} ${notice.deliveryNo}`,
    'scm.pickList',
  )
}

/**
 * The box count is taken from the boxes and not from the rows, so a box without items is counted
 * although it prints no row. A total weight or volume of 0 becomes null, then an empty text and at
 * last a dash, so that "0 kg" is never shown as a total.
 */
export function printPackingList(notice: DeliveryNotice, boxes: DeliveryPackage[]): Promise<void> {
  const text = (key: string) => translate(`scm.deliveryPacking.${key}`)
  // Only a box's first row tells of the box itself.
  const rows = boxes.flatMap((box) =>
    box.items.map((item, index) => ({ item, box: index ? undefined : box })),
  )

  return printDocuments<(typeof rows)[number]>(
    {
      title: text('packingList'),
      no: notice.deliveryNo,
      note: notice.remark,
      fields: [
        [text('salesOrder'), notice.orderNo],
        [text('customer'), notice.customerName],
        [text('shipWarehouse'), notice.warehouseName],
        [text('shipDate'), notice.shipDate],
        [text('boxCount'), boxes.length],
        [text('totalWeight'), measureText(sumBy(boxes, 'weight', round4) || null, 'kg') || '-'],
        [text('totalVolume'), measureText(sumBy(boxes, 'volume', round4) || null, 'm³') || '-'],
      ],
      columns: [
        { title: text('boxNo'), value: ({ box }) => box?.boxNo },
        { title: text('material'), value: ({ item }) => describeMaterial(item) },
        {
          title: translate('common.field.quantity'),
          align: 'right',
          value: ({ item }) => qtyText(item.qty, item.unit),
        },
        {
          title: text('grossWeight'),
          align: 'right',
          // `box` is undefined from the second row of a box on, which leaves the cell empty. The
          // weight thus appears once for each box, and adding up the column gives no more than the
          // total above.
          value: ({ box }) => box && measureText(box.weight, 'kg'),
        },
        { title: text('volume'), align: 'right', value: ({ box }) => box && measureText(box.volume, 'm³') },
      ],
      rows,
      signs: [text('packer'), text('reviewer'), text('customerSign')],
    },
    `${text('packingList')} ${notice.deliveryNo}`,
    'scm.packingList',
  )
}
