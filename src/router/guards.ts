import { toRaw } from 'vue'
import {
  isNavigationFailure,
  NavigationFailureType,
  type RouteLocationNormalized,
  type Router,
} from 'vue-router'
import { getToken, startRelogin, tokenToSend } from '@/api/client'
import type { CurrentUser } from '@/api/system/auth'
import { useAppStore } from '@/stores/app'
import { awaitPage, endAwaiting } from '@/stores/awaitedPage'
import { useConfigStore } from '@/stores/config'
import { canLeaveAllForms } from '@/stores/unsavedForms'
import { useUserStore } from '@/stores/user'
import { withdrawQuestions } from '@/ui'
import { buildMenuRoutes } from './menu'
import { loadPageSupport } from './pageSupport'
import { notFoundRoute } from './routes'

export function portalHome(user: CurrentUser | null): string | undefined {
  if (user?.supplierId) return '/portal/order'
  return user?.customerId ? '/dealer/order' : undefined
}

const toLogin = ({ fullPath }: RouteLocationNormalized) => ({ path: '/login', query: { redirect: fullPath } })

/** The address as the route table writes it, since it is found with a closing slash or capital letters, too. */
const spelledPath = (router: Router, { name, params, path }: RouteLocationNormalized): string =>
  name && name !== 'NotFound' ? router.resolve({ name, params }).path : path

/** Turns the signed-in user's menus into pages. */
function addPages(router: Router): void {
  const user = useUserStore()
  for (const route of [...buildMenuRoutes(toRaw(user.menus)), notFoundRoute()])
    router.addRoute('Layout', route)
  user.routesLoaded = true
  const app = useAppStore()
  // Stored tabs may be another user's.
  for (const { path } of app.tabs) if (router.resolve(path).name === 'NotFound') app.closeTab(path)
  app.retitleTabs((path) => router.resolve(path).meta.title)
}

async function checkAccess(router: Router, to: RouteLocationNormalized, from: RouteLocationNormalized) {
  const { query, hash } = to
  const path = spelledPath(router, to)
  if (path !== to.path) return { path, query, hash }

  const { isPublic } = to.meta
  const user = useUserStore()
  if (user.routesLoaded && !isPublic && !(await tokenToSend())) {
    // Signed out in another tab: whoever signs in next must find nothing of this user here.
    startRelogin(to.fullPath)
    return false
  }
  // Who is there is asked beside the settings, so that a start doesn't wait for both in turn.
  const session = isPublic || !getToken() || user.routesLoaded ? undefined : user.loadUser()
  session?.catch(() => undefined)
  await useConfigStore()
    .load(false, false, isPublic)
    .catch(() => undefined)
  if (isPublic) {
    await loadPageSupport()
    return true
  }
  if (!getToken() && !session) return path === '/login' || toLogin(to)

  if (user.routesLoaded) {
    if (path === '/login') return '/'
    if (to.name === 'Chat' && !user.chatAvailable) return '/dashboard'
    return (path === '/dashboard' && portalHome(user.user)) || true
  }
  const hasTab = () => useAppStore().tabs.some((tab) => tab.path === path)
  const hadTab = hasTab()
  // The dialogs must open without a connection, too.
  await Promise.all([loadPageSupport(), import('@/modalKit')])
  try {
    await (session ?? user.loadUser())
  } catch (error) {
    // Only the server's 401 ends a session, and has removed the token by now. After anything else the loading screen offers a
    // retry, and the sign-in page stays open to those for whom none helps.
    if (path === '/login') return true
    if (!getToken()) return toLogin(to)
    throw error
  }
  addPages(router)
  if (path === '/login') return '/'
  // Whoever signs in after somebody else may not have the page that was open.
  if (from.name === 'Login' && hadTab && !hasTab()) return { path: '/dashboard', replace: true }
  const home = path === '/dashboard' && portalHome(user.user)
  return home ? { path: home, replace: true } : { path, query, hash, replace: true }
}

/** Browsers keep a page that was left, and Back shows it as it was, even after its user has signed out. */
function guardReturn({ currentRoute }: Router): void {
  addEventListener('pageshow', ({ persisted }) => {
    const { name, meta } = currentRoute.value
    if (!persisted || meta.isPublic || name === 'Login') return
    if (getToken() && useUserStore().token) {
      // Somebody else may have signed in since.
      tokenToSend().catch(() => undefined)
      return
    }
    document.documentElement.hidden = true
    location.replace('/login')
  })
}

export function installGuards(router: Router): void {
  guardReturn(router)
  router.beforeEach((to, from) => {
    if (to.path === from.path) endAwaiting()
    else awaitPage(to.path)
    return checkAccess(router, to, from)
  })
  router.beforeResolve(async (to, from) => {
    endAwaiting(to.path)
    if (to.path === from.path) return true
    // The router calls guards inside the application's context, where the parts of a dialog can't find each other.
    await Promise.resolve()
    return canLeaveAllForms()
  })
  // Back may close just a detail, without changing the page.
  router.options.history.listen(withdrawQuestions)
  router.onError((_error, to) => endAwaiting(to.path))
  router.afterEach((to, from, failure) => {
    // Home, which leads a supplier to the page on the screen, is no other page.
    const isHere = isNavigationFailure(failure, NavigationFailureType.duplicated)
    endAwaiting(isHere ? undefined : to.path)
    if (failure) return
    if (to.path !== from.path) withdrawQuestions()
    const { systemName } = useConfigStore()
    const { title } = router.resolve(to.fullPath).meta
    document.title = title ? `${title} - ${systemName}` : systemName
  })
}
