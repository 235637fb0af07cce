/*
 * Tells a supplier what to do next with an order, and fills the form for a shipment from what is
 * still open.
 */
import type { PortalOpenLine, PortalOrder, PortalOrderLine } from '@/api/portal/portal'
import { SupplierConfirm } from '@/enums'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { isOpenOrder } from '@/utils/scm/orderStatus'

/**
 * The first match wins, so the order of the checks matters: a finished order comes before all
 * else, and a rejected one is not to be shipped even by who may ship. Who may ship but not confirm
 * is told to send although the order is unconfirmed.
 */
export function orderNextHint(
  order: Pick<PortalOrder, 'status' | 'supplierConfirm'>,
  may: { confirm: boolean; ship: boolean },
): string {
  if (!isOpenOrder(order)) return translate('portal.order.nextFinished')
  if (order.supplierConfirm === SupplierConfirm.REJECTED) {
    return translate(may.confirm ? 'portal.order.nextReconfirm' : 'portal.order.nextWaitConfirm')
  }
  if (!order.supplierConfirm && may.confirm) return translate('portal.order.nextConfirm')
  if (may.ship) return translate('portal.order.nextSend')
  return translate(order.supplierConfirm ? 'portal.order.nextWaitReceive' : 'portal.order.nextWaitConfirm')
}

/**
 * The quantity is replaced by one that can be null, as a field can be emptied.
 */
export interface AsnFormLine extends Omit<PortalOrderLine, 'qty'> {
  key: number
  openQty: number
  qty: number | null
  batchNo: string
}

/** The lines with something left to ship, each filled with all of it. */
export function toAsnLines(items: PortalOrderLine[], openLines: PortalOpenLine[]): AsnFormLine[] {
  const open = new Map(openLines.map(({ orderItemId, openQty }) => [orderItemId, toNumber(openQty)]))
  return items.flatMap((item) => {
    // An item without an open line counts as 0 and is left out, like one that is fully shipped.
    const openQty = open.get(item.id) ?? 0
    return openQty > 0 ? { ...item, key: item.id, openQty, qty: openQty, batchNo: '' } : []
  })
}
