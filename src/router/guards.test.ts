import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter, type RouteRecordRaw } from 'vue-router'
import { getToken, setToken } from '@/api/client'
import {
  getPublicConfig,
  getUserInfo,
  getUserMenus,
  type CurrentUser,
  type MenuRecord,
} from '@/api/system/auth'
import { installGuards } from './guards'
import { staticRoutes } from './routes'

vi.mock('@/api/system/auth')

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
  vi.mocked(getPublicConfig).mockRejectedValue(new Error('down'))
  vi.mocked(getUserMenus).mockResolvedValue(menus)
  localStorage.removeItem('kesto_erp_token')
})

const withoutPages = (routes: RouteRecordRaw[]): RouteRecordRaw[] =>
  routes.map(
    (route) =>
      ({
        ...route,
        ...(route.component && { component: {} }),
        ...(route.children && { children: withoutPages(route.children) }),
      }) as RouteRecordRaw,
  )

async function open(address: string, user?: Partial<CurrentUser>): Promise<string> {
  if (user) setToken('token')
  vi.mocked(getUserInfo).mockResolvedValue({
    user: { id: 1, username: 'u', ...user },
    chatAvailable: false,
    roles: [],
    perms: [],
  })
  const router = createRouter({ history: createMemoryHistory(), routes: withoutPages(staticRoutes()) })
  installGuards(router)
  await router.push(address)
  const { fullPath, name } = router.currentRoute.value
  return name === 'NotFound' ? `${fullPath} is nowhere` : fullPath
}

it.each([
  ['/fin/voucher?id=7', '/login?redirect=/fin/voucher?id=7'],
  ['/manuals', '/login?redirect=/manuals'],
  ['/screen/sales', '/login?redirect=/screen/sales'],
  ['/login', '/login'],
  ['/cloud-share/5', '/cloud-share/5'],
  ['/screen-share/abc', '/screen-share/abc'],
  ['/contract-sign#token=abc', '/contract-sign#token=abc'],
])('without a session %s leads to %s', async (address, end) => {
  expect(await open(address)).toBe(end)
})

it.each<[string, Partial<CurrentUser>, string]>([
  ['/', {}, '/dashboard'],
  ['/login', {}, '/dashboard'],
  ['/fin/voucher?id=7#lines', {}, '/fin/voucher?id=7#lines'],
  ['/fin/nothing', {}, '/fin/nothing is nowhere'],
  ['/chat', {}, '/dashboard'],
  ['/cloud/chat?reference=abc&x=1', {}, '/cloud/index?reference=abc&x=1 is nowhere'],
  ['/', { supplierId: 3, customerId: 4 }, '/portal/order is nowhere'],
  ['/login', { supplierId: 0, customerId: 4 }, '/dealer/order is nowhere'],
])('signed in, %s of %j leads to %s', async (address, user, end) => {
  expect(await open(address, user)).toBe(end)
})

it.each(['/contract-sign', '/im-callback', '/screen-share/abc'])(
  '%s never asks who is signed in',
  async (path) => {
    expect(await open(path, {})).toBe(path)
    expect(getUserInfo).not.toHaveBeenCalled()
  },
)

it('signs out when the menus cannot be loaded', async () => {
  vi.mocked(getUserMenus).mockRejectedValue(Object.assign(new Error('down'), { handled: true }))
  expect(await open('/fin/voucher', {})).toBe('/login?redirect=/fin/voucher')
  expect(getToken()).toBeNull()
})
