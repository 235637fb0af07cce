import { computed, watch, type Ref } from 'vue'
import type { Order } from '@/api/scm/order'
import { useLoader } from '@/composables/useLoader'
import { OrderStatus, SupplierConfirm } from '@/enums'
import { translate } from '@/utils/i18n'
import type { OrderKind } from '@/utils/scm/kinds'
import { isOpenOrder } from '@/utils/scm/orderStatus'
import { lackOf, missingParts, partsText, readParts, unneededParts } from './outsourceLines'

/**
 * The next step of a purchase order whose subcontractor still lacks parts: without them nothing can be received. What was
 * received all the same has used up parts that are in stock by the books. Once nothing more is made, the rest comes back.
 */
export function useOutsourceHint(kind: () => OrderKind, order: Ref<Order | undefined>) {
  const isOver = () =>
    order.value?.status === OrderStatus.COMPLETED || order.value?.status === OrderStatus.CLOSED
  const parts = useLoader(readParts, () => {
    const { id, supplierConfirm } = order.value ?? {}
    const isUnderWay = order.value && isOpenOrder(order.value) && supplierConfirm !== SupplierConfirm.REJECTED
    return kind() === 'purchase' && (isUnderWay || isOver()) && id
  })
  watch(order, (now, before) => now?.id === before?.id && void parts.reload())
  return computed(() => {
    const rows = parts.lastRead.value?.rows ?? []
    if (!isOver())
      return rows.some((row) => lackOf(row) > 0) ? translate('scm.outsource.nextIssue') : undefined
    const missing = missingParts(rows)
    if (missing.length) return translate('scm.outsource.issueLate', { parts: partsText(missing) })
    const left = partsText(unneededParts(rows))
    return left ? translate('scm.outsource.leftAtSupplier', { parts: left }) : undefined
  })
}
