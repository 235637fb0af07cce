import { getNcr, type Ncr } from '@/api/qms/ncr'
import { useUserStore } from '@/stores/user'
import { useRouteRequest } from '../useRouteRequest'

/** Starts a new record from the nonconformance report that the page's address names, for those who may add one. */
export function useNcrEntry(perm: string, start: (ncr: Promise<Ncr>) => unknown): void {
  const { hasPerm } = useUserStore()
  useRouteRequest(['ncrId'], ({ ncrId }) => hasPerm(perm) && Number(ncrId) && start(getNcr(Number(ncrId))))
}
