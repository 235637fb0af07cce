/*
 * Takes the shared list of price levels through a failed load, two overlapping ones and a reload,
 * in steps that build on each other because the state lives in the module.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { listPriceLevels, type PriceLevel } from '@/api/scm/pricing'
import { deferred } from '@/composables/testing'
import { loadPriceLevels, usePriceLevels } from './usePriceLevels'

vi.mock('@/api/scm/pricing')

const list = vi.mocked(listPriceLevels)
const named = (name: string, status = 1): PriceLevel[] => [{ level: 3, name, status }]

it('asks once for all pages, again after a failure, and follows every later load', async () => {
  list.mockRejectedValueOnce(new Error())
  expect(usePriceLevels().levelName(3)).toBe('')
  await flushPromises()

  const first = deferred<PriceLevel[]>()
  list.mockReturnValueOnce(first.promise)
  const { enabledLevels, levelName, ready } = usePriceLevels()
  usePriceLevels()
  // One call for the failure and one for both pages: the second page finds the load under way.
  expect(list).toHaveBeenCalledTimes(2)

  list.mockResolvedValueOnce(named('大客户价'))
  await loadPriceLevels()
  // The older answer comes last and must not replace the newer names.
  first.resolve(named('批发价 3'))
  await flushPromises()
  expect(levelName(3)).toBe('大客户价')
  expect(enabledLevels.value).toEqual([{ ...named('大客户价')[0], field: 'wholesalePrice3' }])

  list.mockResolvedValueOnce(named('大客户价', 0))
  void loadPriceLevels()
  await ready()
  expect(enabledLevels.value).toEqual([])
})
