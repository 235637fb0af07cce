/*
 * Checks which rows the menu table opens after a search and after a reset.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { listMenus, type MenuNode } from '@/api/system/menu'
import { deferred, mountComposable } from '@/composables/testing'
import { useMenuTable } from './useMenuTable'

vi.mock('@/api/system/menu')

it('opens the parents of what was searched, even when the search was faster than the menus', async () => {
  // The answer is held back so that the search runs while there are no rows; the parent can then
  // open only once the menus arrive.
  const answer = deferred<MenuNode[]>()
  vi.mocked(listMenus).mockReturnValue(answer.promise)
  const { query, table } = mountComposable(useMenuTable).result
  void table.load()
  query.name = '组织'
  table.search()
  answer.resolve([{ id: 1, name: '系统', children: [{ id: 2, name: '组织架构' }] }] as unknown as MenuNode[])
  await flushPromises()
  expect(table.expandedKeys.value).toEqual([1])

  // Without a name or a status nothing is searched, so all rows close again.
  table.reset()
  expect(table.expandedKeys.value).toEqual([])
})
