import { loadRouteLocation, type Router } from 'vue-router'
import { getToken } from '@/api/client'
import { loadServerNames } from '@/utils/i18n'
import { SCREEN_SHARE_PREFIX } from './routes'

const PUBLIC_PATHS = ['/contract-sign', '/im-callback', '/im-login']

/** What every page but the sign-in form needs. */
export async function loadPageSupport(): Promise<void> {
  await Promise.all([loadServerNames(), import('virtual:kit-rest.css')])
}

/** Whether a page opens with or without a token and never loads the user. */
export const isPublic = (path: string): boolean =>
  path.startsWith(SCREEN_SHARE_PREFIX) ||
  /^\/cloud-share\/[^/]+\/?$/.test(path) ||
  PUBLIC_PATHS.includes(path)

/** Fetches ahead what the address will show. A failure shows when the router asks for the same files. */
export function loadFirstScreen(router: Router): void {
  const { pathname } = location
  const signedIn = Boolean(getToken())
  const first = router.resolve(isPublic(pathname) ? pathname : signedIn ? '/dashboard' : '/login')
  loadRouteLocation(first).catch(() => undefined)
  if (signedIn || isPublic(pathname)) loadPageSupport().catch(() => undefined)
}
