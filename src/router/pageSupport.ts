import { loadRouteLocation, type Router } from 'vue-router'
import { getToken } from '@/api/client'
import { loadServerNames } from '@/utils/i18n'
import './serverNames'

/** What every page but the sign-in form needs. */
export async function loadPageSupport(): Promise<void> {
  await Promise.all([loadServerNames(), import('virtual:kit-rest.css')])
}

/** Fetches ahead what the address will show. A failure shows when the router asks for the same files. */
export function loadFirstScreen(router: Router): void {
  const wanted = router.resolve(location.pathname)
  const { isPublic } = wanted.meta
  const signedIn = Boolean(getToken())
  const first = isPublic ? wanted : router.resolve(signedIn ? '/dashboard' : '/login')
  loadRouteLocation(first).catch(() => undefined)
  if (signedIn || isPublic) loadPageSupport().catch(() => undefined)
}
