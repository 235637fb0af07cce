import type { RouteLocationNormalized, Router } from 'vue-router'
import { getToken } from '@/api/client'
import type { CurrentUser } from '@/api/system/auth'
import { useAppStore } from '@/stores/app'
import { useConfigStore } from '@/stores/config'
import { canLeaveAllForms } from '@/stores/unsavedForms'
import { useUserStore } from '@/stores/user'
import { buildMenuRoutes } from './menu'
import { loadPageSupport } from './pageSupport'
import { notFoundRoute, SCREEN_SHARE_PREFIX } from './routes'

/** Pages that open with or without a token and never load the user. */
const NO_LOAD_PATHS = ['/contract-sign', '/im-callback', '/im-login']

export function portalHome(user: CurrentUser | null): string | undefined {
  if (user?.supplierId) return '/portal/order'
  return user?.customerId ? '/dealer/order' : undefined
}

const toLogin = ({ fullPath }: RouteLocationNormalized) => ({ path: '/login', query: { redirect: fullPath } })

/** Loads the signed-in user once and turns the menus into pages. */
async function loadSession(router: Router): Promise<void> {
  const user = useUserStore()
  await Promise.all([user.loadUser(), loadPageSupport()])
  for (const route of [...buildMenuRoutes(user.menus), notFoundRoute()]) router.addRoute('Layout', route)
  user.routesLoaded = true
  useAppStore().retitleTabs((path) => router.resolve(path).meta.title)
}

async function checkAccess(router: Router, to: RouteLocationNormalized) {
  await useConfigStore()
    .load()
    .catch(() => undefined)
  const isShared = to.path.startsWith(SCREEN_SHARE_PREFIX) || to.name === 'CloudPublicShare'
  if (isShared || NO_LOAD_PATHS.includes(to.path)) {
    await loadPageSupport()
    return true
  }
  if (!getToken()) return to.path === '/login' || toLogin(to)
  if (to.path === '/login') return '/'

  const user = useUserStore()
  if (user.routesLoaded) {
    if (to.name === 'Chat' && !user.chatAvailable) return '/dashboard'
    return (to.path === '/dashboard' && portalHome(user.user)) || true
  }
  try {
    await loadSession(router)
    const home = to.path === '/dashboard' && portalHome(user.user)
    const { path, query, hash } = to
    return home ? { path: home, replace: true } : { path, query, hash, replace: true }
  } catch (error) {
    if (!(error as { handled?: boolean }).handled) console.error(error)
    user.reset()
    return toLogin(to)
  }
}

export function installGuards(router: Router): void {
  router.beforeEach((to) => checkAccess(router, to))
  router.beforeResolve(async (to, from) => {
    if (to.path === from.path) return true
    // The router calls guards inside the application's context, where the parts of a dialog can't find each other.
    await Promise.resolve()
    return canLeaveAllForms()
  })
  router.afterEach((to, _from, failure) => {
    if (failure) return
    const { systemName } = useConfigStore()
    const { title } = router.resolve(to.fullPath).meta
    document.title = title ? `${title} - ${systemName}` : systemName
  })
}
