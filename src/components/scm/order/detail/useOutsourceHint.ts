import { computed, watch, type Ref } from 'vue'
import type { Order } from '@/api/scm/order'
import { listOutsourceMaterials } from '@/api/scm/outsource'
import { useLoader } from '@/composables/useLoader'
import { SupplierConfirm } from '@/enums'
import { translate } from '@/utils/i18n'
import type { OrderKind } from '@/utils/scm/kinds'
import { isOpenOrder } from '@/utils/scm/orderStatus'
import { lackOf } from './outsourceLines'

/** The next step of a purchase order whose subcontractor still lacks parts: without them nothing can be received. */
export function useOutsourceHint(kind: () => OrderKind, order: Ref<Order | undefined>) {
  const parts = useLoader(listOutsourceMaterials, () => {
    const { id, supplierConfirm } = order.value ?? {}
    const isUnderWay = order.value && isOpenOrder(order.value) && supplierConfirm !== SupplierConfirm.REJECTED
    return kind() === 'purchase' && isUnderWay && id
  })
  watch(order, parts.reload)
  return computed(() =>
    parts.lastRead.value?.some((row) => lackOf(row) > 0) ? translate('scm.outsource.nextIssue') : undefined,
  )
}
