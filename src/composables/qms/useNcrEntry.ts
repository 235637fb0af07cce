import { shallowRef } from 'vue'
import { getNcr, type Ncr } from '@/api/qms/ncr'
import { useUserStore } from '@/stores/user'
import { useLoader } from '../useLoader'
import { useRouteRequest } from '../useRouteRequest'

/** Starts a new record from the nonconformance report that the page's address names, for those who may add one. */
export function useNcrEntry(perm: string, start: (ncr: Ncr) => unknown): void {
  const { hasPerm } = useUserStore()
  const wantedId = shallowRef<number>()
  useLoader(getNcr, wantedId, { onLoaded: start })
  useRouteRequest(['ncrId'], ({ ncrId }) => (wantedId.value = (hasPerm(perm) && Number(ncrId)) || undefined))
}
