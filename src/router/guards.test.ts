/*
 * Runs the real guards over the real static routes and checks at which address a navigation ends.
 * `open` signs in if a user is given, builds a new router and goes to the first address; `go`
 * continues with that same router, so a test can follow a session through several steps. The
 * server's answers are mocked, while the token lies in `localStorage`, which a test can change
 * behind the guards' back as another tab would.
 */
import { flushPromises } from '@vue/test-utils'
import { AxiosError } from 'axios'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createMemoryHistory, createRouter, type Router, type RouteRecordRaw } from 'vue-router'
import { getToken, removeToken, setToken } from '@/api/client'
import {
  getPublicConfig,
  getUserInfo,
  getUserMenus,
  type CurrentUser,
  type MenuRecord,
} from '@/api/system/auth'
import { deferred } from '@/composables/testing'
import { useAppStore } from '@/stores/app'
import { awaitedPage } from '@/stores/awaitedPage'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { installGuards } from './guards'
import { staticRoutes } from './routes'

// Nothing here asks a server; `beforeEach` and `open` supply the answers that the guards need.
vi.mock('@/api/system/auth')

/**
 * The child's relative path joins its parent's, which gives `/fin/voucher`. Other addresses under
 * `/fin` lead nowhere.
 */
const menus: MenuRecord[] = [
  {
    id: 9000,
    name: '财务',
    path: '/fin',
    type: 'M',
    visible: 1,
    children: [{ id: 9001, name: '凭证', path: 'voucher', component: 'error/404', type: 'C', visible: 0 }],
  },
]

beforeEach(() => {
  vi.clearAllMocks()
  // The router warns of every address that becomes a page only after signing in.
  vi.spyOn(console, 'warn').mockReturnValue()
  // The settings fail by default, so most tests also show that a navigation gets by without them.
  vi.mocked(getPublicConfig).mockRejectedValue(new Error('down'))
  vi.mocked(getUserMenus).mockResolvedValue(menus)
  localStorage.removeItem('kesto_erp_token')
})

/**
 * Keeps names, paths, redirects and meta, which the guards decide by, but puts an empty component
 * in place of each page, so that no page file has to load.
 */
const withoutPages = (routes: RouteRecordRaw[]): RouteRecordRaw[] =>
  routes.map(
    (route) =>
      ({
        ...route,
        ...(route.component && { component: {} }),
        ...(route.children && { children: withoutPages(route.children) }),
      }) as RouteRecordRaw,
  )

let router: Router

async function open(address: string, user?: Partial<CurrentUser>): Promise<string> {
  // Even `{}` signs in, with the default user below; leaving the argument out means that no token
  // is set.
  if (user) setToken('token')
  vi.mocked(getUserInfo).mockResolvedValue({
    user: { id: 1, username: 'u', ...user },
    chatAvailable: false,
    roles: [],
    perms: [],
  })
  // A new router for each call, since `addPages` adds the menu's pages to the router for good.
  router = createRouter({ history: createMemoryHistory(), routes: withoutPages(staticRoutes()) })
  installGuards(router)
  return go(address)
}

async function go(address: string): Promise<string> {
  await router.push(address)
  // The address alone wouldn't tell a page from the catch-all route, which keeps the address it
  // was given.
  const { fullPath, name } = router.currentRoute.value
  return name === 'NotFound' ? `${fullPath} is nowhere` : fullPath
}

// Private pages lead to sign-in and carry their full address along, while public ones open. The
// last rows check the spelling: `/Screen-Share/aBc/` is resolved again by its route name, which
// corrects the fixed part and drops the slash but leaves the parameter `aBc` alone. Query and hash
// survive this.
it.each([
  ['/fin/voucher?id=7', '/login?redirect=/fin/voucher?id=7'],
  ['/manuals', '/login?redirect=/manuals'],
  ['/screen/sales', '/login?redirect=/screen/sales'],
  ['/login', '/login'],
  ['/cloud-share/5', '/cloud-share/5'],
  ['/screen-share/abc', '/screen-share/abc'],
  ['/contract-sign#token=abc', '/contract-sign#token=abc'],
  ['/contract-sign/#token=abc', '/contract-sign#token=abc'],
  ['/Screen-Share/aBc/', '/screen-share/aBc'],
  ['/login/?redirect=/chat', '/login?redirect=/chat'],
])('without a session %s leads to %s', async (address, end) => {
  expect(await open(address)).toBe(end)
})

// `/chat` leads home because `open` reports chat as unavailable. A supplier comes before a
// customer, so ids 3 and 4 lead to the supplier's orders, while a supplier id of 0 counts as none.
// The partner pages are nowhere because the mocked menu lacks them; what counts is the address.
it.each<[string, Partial<CurrentUser>, string]>([
  ['/', {}, '/dashboard'],
  ['/login', {}, '/dashboard'],
  ['/fin/voucher?id=7#lines', {}, '/fin/voucher?id=7#lines'],
  ['/Fin/voucher/?id=7', {}, '/fin/voucher?id=7'],
  ['/fin/nothing', {}, '/fin/nothing is nowhere'],
  ['/fin/Nothing/', {}, '/fin/Nothing/ is nowhere'],
  ['/chat', {}, '/dashboard'],
  ['/cloud/chat?reference=abc&x=1', {}, '/cloud/index?reference=abc&x=1 is nowhere'],
  ['/', { supplierId: 3, customerId: 4 }, '/portal/order is nowhere'],
  ['/login/', { supplierId: 0, customerId: 4 }, '/dealer/order is nowhere'],
  ['/Dashboard', { supplierId: 3 }, '/portal/order is nowhere'],
])('signed in, %s of %j leads to %s', async (address, user, end) => {
  expect(await open(address, user)).toBe(end)
})

it.each(['/contract-sign', '/im-callback', '/screen-share/abc'])(
  '%s never asks who is signed in',
  async (path) => {
    // There is a token here, so it is the route's `isPublic` that keeps the guard from loading the
    // user.
    expect(await open(path, {})).toBe(path)
    expect(getUserInfo).not.toHaveBeenCalled()
  },
)

it('asks who is there while the settings are still due', async () => {
  const settings = deferred<never>()
  vi.mocked(getPublicConfig).mockReturnValue(settings.promise)
  const opening = open('/fin/voucher', {})
  await flushPromises()
  // The settings are still pending, so the user was requested beside them and not after them.
  expect(getUserInfo).toHaveBeenCalledOnce()
  settings.reject(new Error('down'))
  expect(await opening).toBe('/fin/voucher')
  // Still one call: the guard awaits the request it began earlier instead of making another.
  expect(getUserInfo).toHaveBeenCalledOnce()
})

it('says after a moment which page is on its way, and no longer once it is there or has failed', async () => {
  await open('/dashboard', {})
  // Set after `open`, so that the first navigation runs on the real clock.
  vi.useFakeTimers()
  const files = deferred<object>()
  router.addRoute({ path: '/slow', component: () => files.promise as never })
  const slow = router.push('/slow')
  await vi.advanceTimersByTimeAsync(100)
  // Nothing is announced after 100 ms, but it is by 200 ms, so a quick page change shows no
  // notice.
  expect(awaitedPage.value).toBeUndefined()
  await vi.advanceTimersByTimeAsync(100)
  expect(awaitedPage.value).toBe('/slow')
  // Another choice replaces it, and the end of the first says nothing about the second.
  const again = deferred<object>()
  router.addRoute({ path: '/broken', component: () => again.promise as never })
  const broken = router.push('/broken').catch(() => undefined)
  // The first page arrives after the second was chosen. Its navigation ends with `/slow`, which
  // must not clear the notice for `/broken`.
  files.resolve({ render: () => null })
  await slow
  expect(awaitedPage.value).toBe('/broken')
  vi.spyOn(console, 'error').mockReturnValue()
  // A failed import reaches `router.onError`, which has to end the waiting, or the notice would
  // stay for a page that never comes.
  again.reject(new Error('offline'))
  await broken
  expect(awaitedPage.value).toBeUndefined()
  vi.useRealTimers()
})

it('signs out when the server says that the session has ended', async () => {
  vi.mocked(getUserMenus).mockImplementation(async () => {
    // The missing token is how the guard tells an ended session from other failures, so the mock
    // removes it before it throws.
    removeToken()
    throw new Error('expired')
  })
  expect(await open('/fin/voucher', {})).toBe('/login?redirect=/fin/voucher')
})

// Both failures leave the token in place, so neither may end the session. The first navigation
// rejects, the sign-in page still opens despite a second failure, and the third gets the menus and
// shows the page.
it.each([
  ['no answer comes', new AxiosError('down')],
  ['the server refuses to tell', Object.assign(new Error('down'), { code: 403 })],
])('keeps the session when %s, and lets its user sign in again', async (_case, failure) => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(getUserMenus).mockRejectedValueOnce(failure)
  await expect(open('/fin/voucher', {})).rejects.toThrow('down')
  // Fails just the next call, which the visit to `/login` uses up; after it the menus from
  // `beforeEach` answer again.
  vi.mocked(getUserMenus).mockRejectedValueOnce(failure)
  expect(await go('/login')).toBe('/login')
  expect(getToken()).toBe('token')
  expect(await go('/fin/voucher')).toBe('/fin/voucher')
})

it('begins anew when its user has signed out in another tab', async () => {
  // Fakes `setTimeout` alone, since the test moves just the delay before the page reloads.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const assign = vi.spyOn(location, 'assign').mockReturnValue()
  await open('/dashboard', {})
  // Goes round the client's own functions, as a sign-out in another tab does.
  localStorage.removeItem('kesto_erp_token')
  // The guard refuses the navigation, so the old page stays until the browser leaves for the
  // sign-in page.
  expect(await go('/fin/voucher?id=7')).toBe('/dashboard')
  vi.advanceTimersByTime(800)
  // The full address travels along encoded, so its own `?id=7` stays part of `redirect`.
  expect(assign.mock.calls).toEqual([['/login?redirect=%2Ffin%2Fvoucher%3Fid%3D7']])
})

// For a supplier `/dashboard` redirects to `/portal/order`. From that very address the router
// reports a duplicate, and `afterEach` must end the waiting for `/dashboard`. From `?id=3` it is a
// real navigation on the same path, which `beforeEach` handles. Missing either would announce a
// page that never arrives.
it('waits for no page when Home leads a partner to the page on the screen', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const opening = open('/portal/order', { supplierId: 3 })
  // While it polls, `vi.waitFor` also moves the fake clock, so timers that the opening depends on
  // can fire.
  await vi.waitFor(() => opening)
  for (const address of ['/portal/order', '/portal/order?id=3']) {
    await go(address)
    await go('/dashboard')
    // Well past the delay of the notice, so one that was still pending would show by now.
    vi.advanceTimersByTime(1000)
    expect(awaitedPage.value).toBeUndefined()
  }
})

it('signs out only the user who was shown', async () => {
  await open('/fin/voucher', {})
  // Somebody else's token replaces the one that this session began with, and signing out here must
  // leave it alone.
  setToken('another')
  await useUserStore().logout()
  expect(getToken()).toBe('another')
  await open('/fin/voucher', {})
  await useUserStore().logout()
  expect(getToken()).toBeNull()
})

// The guard imports the dialogs before it awaits the user, so a failed file rejects the navigation
// without touching the token. Once the file can be fetched, the same address opens without a new
// sign-in.
it('keeps the session when a file cannot be fetched', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.doMock('@/modalKit', () => Promise.reject(new Error('offline')))
  await expect(open('/fin/voucher', {})).rejects.toThrow()
  expect(getToken()).toBe('token')
  vi.doUnmock('@/modalKit')
  expect(await go('/fin/voucher')).toBe('/fin/voucher')
})

// Both tabs exist before the second user signs in, whose menu has no `/fin/cash`. Adding the pages
// closes that tab, and because the navigation comes from the sign-in page, it ends at home instead
// of at a missing page. The voucher tab stays and takes its title from the route in place of `x`.
it('closes the tabs of another user, who had more pages, and starts at home instead of in one of them', async () => {
  const app = useAppStore()
  for (const path of ['/fin/voucher', '/fin/cash']) app.addTab({ path, fullPath: path, meta: { title: 'x' } })
  expect(await open('/login')).toBe('/login')
  setToken('token')
  expect(await go('/fin/cash')).toBe('/dashboard')
  expect(app.tabs.map(({ title }) => title)).toEqual(['首页', '凭证'])
})

it('leaves a page that the browser has kept from before its user signed out', async () => {
  await open('/fin/voucher', {})
  const replace = vi.spyOn(location, 'replace').mockReturnValue()
  // Imitates the browser showing a kept page again; `persisted` is what tells this from an
  // ordinary load.
  const comeBack = () => dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
  comeBack()
  // With the user still signed in, coming back must not lead away.
  expect(replace).not.toHaveBeenCalled()
  // Clears the user without navigating, so the router still stands on the private page when it is
  // shown again.
  useUserStore().reset()
  comeBack()
  expect(replace).toHaveBeenCalledWith('/login')
  // The guard hides the whole document before it leaves, and the replaced `location` call never
  // reloads it, so the test undoes this itself.
  document.documentElement.hidden = false
})
