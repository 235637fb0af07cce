import type { RouteLocationNormalized, Router } from 'vue-router'
import { getToken } from '@/api/client'
import type { CurrentUser } from '@/api/system/auth'
import { useAppStore } from '@/stores/app'
import { useConfigStore } from '@/stores/config'
import { canLeaveAllForms } from '@/stores/unsavedForms'
import { useUserStore } from '@/stores/user'
import { withdrawQuestions } from '@/ui'
import { buildMenuRoutes } from './menu'
import { isPublic, loadPageSupport } from './pageSupport'
import { notFoundRoute } from './routes'

export function portalHome(user: CurrentUser | null): string | undefined {
  if (user?.supplierId) return '/portal/order'
  return user?.customerId ? '/dealer/order' : undefined
}

const toLogin = ({ fullPath }: RouteLocationNormalized) => ({ path: '/login', query: { redirect: fullPath } })

/** Loads the signed-in user once and turns the menus into pages. */
async function loadSession(router: Router): Promise<void> {
  const user = useUserStore()
  // The dialogs must open without a connection, too.
  await Promise.all([user.loadUser(), loadPageSupport(), import('@/modalKit')])
  for (const route of [...buildMenuRoutes(user.menus), notFoundRoute()]) router.addRoute('Layout', route)
  user.routesLoaded = true
  useAppStore().retitleTabs((path) => router.resolve(path).meta.title)
}

async function checkAccess(router: Router, to: RouteLocationNormalized) {
  await useConfigStore()
    .load(false, false, isPublic(to.path))
    .catch(() => undefined)
  if (isPublic(to.path)) {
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
  // Back may close just a detail, without changing the page.
  router.options.history.listen(withdrawQuestions)
  router.afterEach((to, from, failure) => {
    if (failure) return
    if (to.path !== from.path) withdrawQuestions()
    const { systemName } = useConfigStore()
    const { title } = router.resolve(to.fullPath).meta
    document.title = title ? `${title} - ${systemName}` : systemName
  })
}
