/*
 * Walks through four menus with a test router: which of them become modules, where each opens, and
 * where it reopens after a visit.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { useUserStore } from '@/stores/user'
import type { MenuRecord } from '@/utils/layout/menus'
import { mountComposable, testRouter } from '@/composables/testing'
import { useModuleNav } from './useModuleNav'

const menu = (id: number, path: string, children?: MenuRecord[]): MenuRecord => ({
  id,
  path,
  name: `菜单${id}`,
  type: children ? 'M' : 'C',
  visible: 1,
  children,
})

it('opens a module where it was left, and other sites beside this client', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  // Menu 6 has an empty list of children, which makes it a folder without pages, so it is missing
  // from the expected modules.
  useUserStore().menus = [
    menu(1, '/fin', [menu(2, 'voucher'), menu(3, 'claim')]),
    menu(4, '/scm', [menu(5, 'sales')]),
    menu(6, '/empty', []),
    menu(7, 'https://help.example/'),
  ]
  const router = testRouter()
  await router.push('/dashboard')
  const { modules, openModule } = mountComposable(useModuleNav, router).result
  expect(modules.value.map(({ key }) => key)).toEqual(['/fin', '/scm', 'https://help.example/'])

  const goTo = async (key: string) => {
    openModule(key)
    await flushPromises()
    return router.currentRoute.value.path
  }
  expect(await goTo('/fin')).toBe('/fin/voucher')
  await router.push('/fin/claim?status=1')
  expect(await goTo('/scm')).toBe('/scm/sales')
  // A foreign site goes to `window.open`, so the route stays on the sales page.
  expect(await goTo('https://help.example/')).toBe('/scm/sales')
  expect(open).toHaveBeenCalledExactlyOnceWith('https://help.example/', '_blank', 'noopener')
  // The module's first page is `/fin/voucher`; `/fin/claim` comes back because it was shown there
  // last.
  expect(await goTo('/fin')).toBe('/fin/claim')
})
