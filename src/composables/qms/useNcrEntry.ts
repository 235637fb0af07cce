import { useRoute } from 'vue-router'
import { getNcr, type Ncr } from '@/api/qms/ncr'
import { useUserStore } from '@/stores/user'
import { useLoader } from '../useLoader'

/** Starts a new record from the nonconformance report that the page's address names, for those who may add one. */
export function useNcrEntry(perm: string, start: (ncr: Ncr) => unknown): void {
  const route = useRoute()
  const { path } = route
  const { hasPerm } = useUserStore()
  const ncrId = () => (route.path === path && hasPerm(perm) && Number(route.query.ncrId)) || null
  useLoader(getNcr, ncrId, { onLoaded: start })
}
