/*
 * Lets a table, a list of options and a dictionary fail at their first request and checks that one
 * press on the retry button brings back all of them. Each failure is noted under its owner, and
 * the button asks every owner that is still there. A second test covers answers that are only of
 * use together.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { getDictData } from '@/api/system/dict'
import LoadFailed from '@/components/common/LoadFailed.vue'
import { mountComposable } from '@/composables/testing'
import { loadAll, useLoader } from '@/composables/useLoader'
import { useTable } from '@/composables/useTable'
import { useDictStore } from '@/stores/dict'
import { hasFailedLoads } from './failedLoads'

vi.mock('@/api/system/dict')

test('one retry asks once for everything that failed, and not for what has been left', async () => {
  setActivePinia(createPinia())
  // A function, so that each rejection arises only when a request is made; one made up front would
  // go unhandled.
  const down = () => Promise.reject(new Error('down'))
  const listRows = vi.fn(async () => ({ records: [{ id: 1 }], total: 1 })).mockImplementationOnce(down)
  const listOptions = vi.fn(async () => ['甲']).mockImplementationOnce(down)
  const leftPage = vi.fn(down)
  vi.mocked(getDictData)
    .mockImplementationOnce(down)
    .mockResolvedValue([{ value: 'A', label: '甲' }])
  vi.spyOn(console, 'error').mockReturnValue(undefined)

  const { result } = mountComposable(() => ({ table: useTable(listRows), options: useLoader(listOptions) }))
  const left = mountComposable(() => useLoader(leftPage))
  // Waits for both requests whether or not they reject; the options load without being asked here.
  await Promise.allSettled([result.table.load(), useDictStore().load('kind')])
  // Leaving the page must withdraw its failed request, or the retry would ask for something that
  // nobody sees any more.
  left.wrapper.unmount()

  await mount(LoadFailed, { props: { retry: result.table.load } })
    .get('button')
    .trigger('click')
  await flushPromises()
  expect(result.table.list.value).toEqual([{ id: 1 }])
  expect(result.options.data.value).toEqual(['甲'])
  expect(useDictStore().cache.kind).toEqual([{ value: 'A', label: '甲' }])
  // Two calls each are the failure and one retry: the table is both the button's own `retry` and a
  // noted failure, yet is asked only once. The page that was left stays at its first call.
  expect([listRows, listOptions, leftPage].map(({ mock }) => mock.calls.length)).toEqual([2, 2, 1])
  expect(hasFailedLoads()).toBe(false)
})

test('answers that count together fail together when one is null', async () => {
  // A missing request is allowed and leaves undefined in its place, whereas an answer of null
  // makes the whole set fail.
  expect(await loadAll([Promise.resolve([1]), undefined])).toEqual([[1], undefined])
  await expect(loadAll([Promise.resolve([1]), Promise.resolve(null)])).rejects.toThrow()
})
