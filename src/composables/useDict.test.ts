/*
 * Checks that a dictionary value is found by its text, that a value outside the dictionary can
 * still be chosen, and that a failed load leaves an empty list. The dictionary API is mocked, and
 * the last test gives it its answers.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { getDictData } from '@/api/system/dict'
import { mountComposable } from './testing'
import { dictOptions, dictOptionsWithValue, findDictItem, useDicts } from './useDict'

vi.mock('@/api/system/dict')

const items = [
  { value: '1', label: '一' },
  { value: '10', label: '十' },
]

test('a value finds its item whether it is a number or a text', () => {
  expect(findDictItem(items, 1)).toBe(items[0])
  expect(findDictItem(items, '10')).toBe(items[1])
  // Zero isn't taken for a missing value: it is looked up as '0', which neither item has.
  expect([findDictItem(items, null), findDictItem(items, 0), findDictItem(undefined, 1)].some(Boolean)).toBe(
    false,
  )
})

test('a value that has left the dictionary stays an option', () => {
  expect(dictOptions(items, true)[1]).toEqual({ label: '十', value: 10 })
  const values = (value: string | number | null) =>
    dictOptionsWithValue(items, value).map((option) => option.value)
  expect(values('10')).toEqual(['1', '10'])
  expect(values('X9')).toEqual(['1', '10', 'X9'])
  // The options hold the text '1', which isn't strictly equal to the number 1, so the number is
  // added as a third option.
  expect(values(1)).toEqual(['1', '10', 1])
  expect([values(''), values(null)]).toEqual([values('1'), values('1')])
})

test('dictionaries are empty until they arrive; one that fails stays empty', async () => {
  vi.mocked(getDictData).mockImplementation((type) =>
    type === 'bad' ? Promise.reject(new Error('down')) : Promise.resolve(items),
  )
  const { result: dicts } = mountComposable(() => useDicts('sys_region', 'bad'))
  expect(dicts.sys_region).toEqual([])
  await flushPromises()
  expect(dicts.sys_region.map(({ label }) => label)).toEqual(['一', '十'])
  expect(dicts.bad).toEqual([])
})
