/*
 * Checks the dictionary store against a mocked `getDictData`, whose answer switches from the label
 * 旧 to 新 so that each test can tell kept words from fetched ones. Each test starts with a new
 * Pinia and a mock that answers 旧. Together they follow a type from its first load through
 * clearing, ageing and renewal to what the next page recalls from `localStorage`.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { getDictData, type DictItem } from '@/api/system/dict'
import { deferred } from '@/composables/testing'
import { useDictStore } from './dict'

vi.mock('@/api/system/dict')

const labelled = (label: string) => [{ value: 'A', label }]

beforeEach(() => {
  setActivePinia(createPinia())
  vi.mocked(getDictData).mockReset().mockResolvedValue(labelled('旧'))
})

it.each([undefined, ''])('clear(%j) forgets every type, while open pages keep their labels', async (none) => {
  const dicts = useDictStore()
  await Promise.all([dicts.load('a'), dicts.load('b')])
  vi.mocked(getDictData).mockResolvedValue(labelled('新'))
  dicts.clear(none)
  // Clearing only marks the types as forgotten when no request is under way, so the count stays at
  // the two first loads until `load` is called again.
  expect(getDictData).toHaveBeenCalledTimes(2)
  expect(dicts.cache.a).toEqual(labelled('旧'))
  expect(await Promise.all([dicts.load('a'), dicts.load('b')])).toEqual([labelled('新'), labelled('新')])
})

it('asks again in a window that stays open for days, and lets nobody wait for it', async () => {
  // Only the clock is faked. The store sees its answer age by a day, while promises settle as
  // usual.
  vi.useFakeTimers({ toFake: ['performance'] })
  const dicts = useDictStore()
  await dicts.load('a')
  vi.mocked(getDictData).mockResolvedValue(labelled('新'))
  vi.advanceTimersByTime(24 * 3600_000)
  expect(await dicts.load('a')).toEqual(labelled('旧'))
  await flushPromises()
  expect([dicts.cache.a, vi.mocked(getDictData).mock.calls.length]).toEqual([labelled('新'), 2])
  vi.useRealTimers()
})

it('drops an answer that was asked for before a change', async () => {
  const dicts = useDictStore()
  const slow = deferred<DictItem[]>()
  // The first call gets the answer that hangs, and the one that `renew` causes gets 新 at once. The
  // late 旧 then finds that its request no longer counts.
  vi.mocked(getDictData).mockReturnValueOnce(slow.promise).mockResolvedValue(labelled('新'))
  void dicts.load('a')
  dicts.renew('a')
  await flushPromises()
  slow.resolve(labelled('旧'))
  await flushPromises()
  expect(dicts.cache.a).toEqual(labelled('新'))
})

it('shows what the last page knew until it is renewed, and to nobody else', async () => {
  vi.useFakeTimers()
  const first = useDictStore()
  first.recall(1, '甲公司')
  await first.load('a')
  // The store writes 500 ms after a change, so this brings the words into `localStorage` before
  // the next page looks there.
  vi.runAllTimers()
  vi.useRealTimers()
  const start = (userId: number, company: string) => {
    setActivePinia(createPinia())
    const dicts = useDictStore()
    dicts.recall(userId, company)
    return dicts
  }

  const next = start(1, '甲公司')
  expect(next.cache.a).toEqual(labelled('旧'))
  vi.mocked(getDictData).mockResolvedValue(labelled('新'))
  await next.load('a')
  expect(next.cache.a).toEqual(labelled('新'))

  // A recall for another owner deletes the entry, so it is kept here and put back before each
  // further start.
  const stored = localStorage.getItem('tavora_dicts')!
  expect(start(1, '乙公司').cache).toEqual({})
  localStorage.setItem('tavora_dicts', stored)
  expect(start(2, '甲公司').cache).toEqual({})
  localStorage.setItem('tavora_dicts', stored)
  start(1, '甲公司').reset()
  expect(start(1, '甲公司').cache).toEqual({})
})
