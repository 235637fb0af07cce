/*
 * Works out the one next step for a delivery from the parcels found under its document number. A
 * loader searches the shipments while the user has the shipment page and there is a delivery, and
 * a computed value turns its last answer into a text with a link, or into nothing.
 */
import { computed, onActivated } from 'vue'
import type { RouteLocationRaw } from 'vue-router'
import { listShipments } from '@/api/scm/shipment'
import { useHasPage } from '@/composables/useHasPage'
import { useLoader } from '@/composables/useLoader'
import { allPages } from '@/composables/listAnswer'
import { ShipmentStatus } from '@/enums'
import { useUserStore } from '@/stores/user'
import { translate } from '@/utils/i18n'

export interface NextStep {
  text: string
  link: string
  to: RouteLocationRaw
}

/** What is left to do once goods have left the shelf: their parcel is to be registered, or the customer hasn't signed for it. */
export function useParcelStep(
  delivery: () => { id: number; docNo: string } | null | undefined | false,
  /** Not every delivery needs a parcel: some are collected. */
  { isExpected }: { isExpected: boolean },
) {
  const path = '/scm/shipment'
  const hasPage = useHasPage()
  const { hasPerm } = useUserStore()
  const parcels = useLoader(
    ({ docNo: keyword }) => allPages((page) => listShipments({ keyword, ...page })),
    () => hasPage(path) && delivery(),
    { shared: true },
  )
  // Vue also calls this on the first mount inside KeepAlive, when the first read may still be
  // running; the check avoids a second one.
  onActivated(() => parcels.loading.value || parcels.reload())

  return computed((): NextStep | undefined => {
    const { answered, lastRead } = parcels
    if (!answered.value || !lastRead.value) return undefined
    const { id: tradeDocId, docNo } = answered.value
    // The search goes by keyword, so only parcels with exactly this document number count.
    const own = lastRead.value.filter(({ tradeDocNo }) => tradeDocNo === docNo)
    const open = own.find(({ status }) => status !== ShipmentStatus.SIGNED)
    if (open) {
      const text = translate('scm.shipment.nextSign', { no: open.shipNo })
      return { text, link: open.shipNo, to: { path, query: { id: open.id } } }
    }
    // Parcels that are all signed for leave nothing to do, and registering is offered only to
    // those who may add one.
    if (own.length || !isExpected || !hasPerm('scm:shipment:add')) return undefined
    const text = translate('scm.shipment.nextRegister')
    return { text, link: translate('scm.shipment.add'), to: { path, query: { tradeDocId } } }
  })
}
