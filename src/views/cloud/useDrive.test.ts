/*
 * Checks when the drive keeps its target folder and ticked rows and when it lets go of them. The
 * API client is mocked, and the files answer is swapped between steps to hold a request open.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import { deferred, mountComposable } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import { useDrive } from './useDrive'

const FOLDER = { id: 7, spaceId: 3, permissions: { create: true } }
const page = (...ids: number[]) => ({
  records: ids.map((id) => ({ id })),
  total: 50,
  currentFolder: FOLDER,
})

it('keeps its target and the ticks while files are read again, filtered or paged, and drops them elsewhere', async () => {
  useUserStore().$patch({ user: { id: 5 } })
  let files = async (): Promise<unknown> => page(1, 2, 3)
  vi.spyOn(apiClient, 'get').mockImplementation(async (url) =>
    url === '/cloud/files' ? files() : { spaces: [{ id: 3, kind: 'COMPANY' }] },
  )
  const drive = mountComposable(useDrive).result
  await flushPromises()
  drive.showCategory('company')
  await flushPromises()
  const target = { spaceId: 3, parentId: 7 }
  expect(drive.target).toEqual(target)

  drive.selectedIds = [1, 2]
  const slow = deferred<unknown>()
  files = () => slow.promise
  void drive.refresh()
  await flushPromises()
  expect([drive.target, drive.selectedIds]).toEqual([target, [1, 2]])
  // Of the ticks 1 and 2, only 2 is among the new rows 2, 3 and 4.
  slow.resolve(page(2, 3, 4))
  await flushPromises()
  expect(drive.selectedIds).toEqual([2])

  // This never settles, so the ticks must go because of the page change itself and not because of
  // new rows.
  files = () => deferred<unknown>().promise
  drive.turnPage(2, 20)
  await flushPromises()
  expect([drive.target, drive.selectedIds]).toEqual([target, []])
  drive.showCategory('company', 4)
  // Nothing is awaited before this line: the target has to vanish in the same tick.
  expect(drive.target).toBeUndefined()
})
