/*
 * Checks how long an answer is shared, and when it is dropped, on a clock that the tests move by
 * hand. The entries outlive a test, so each test uses keys of its own.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { cache, clearCache } from './cache'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('shares one request while it is fresh enough for the caller', async () => {
  const load = vi.fn(async () => 'list')
  expect(await Promise.all([cache('a', load), cache('a', load)])).toEqual(['list', 'list'])
  // At exactly 5000 ms the default lifetime is over, but a caller who accepts 60,000 still gets
  // the old answer. The next default call reloads "a" and "b" loads for itself: three loads.
  vi.advanceTimersByTime(5000)
  await cache('a', load, 60_000)
  expect(load).toHaveBeenCalledTimes(1)
  await cache('a', load)
  await cache('b', load)
  expect(load).toHaveBeenCalledTimes(3)
})

it('loads again at once after a failure', async () => {
  const load = vi.fn(async () => 'list').mockRejectedValueOnce(new Error('offline'))
  await expect(cache('c', load)).rejects.toThrow('offline')
  expect(await cache('c', load)).toBe('list')
})

it('keeps the newer answer when an older request fails late', async () => {
  let fail!: (error: Error) => void
  const slow = cache('d', () => new Promise((_, reject) => (fail = reject)))
  // Past the default lifetime, so the next call starts its own request while the first is still
  // pending.
  vi.advanceTimersByTime(6000)
  const load = vi.fn(async () => 'new')
  await cache('d', load)
  fail(new Error('timeout'))
  await expect(slow).rejects.toThrow('timeout')
  expect(await cache('d', load)).toBe('new')
  expect(load).toHaveBeenCalledTimes(1)
})

it('forgets everything at sign-out', async () => {
  await cache('e', async () => 'last user')
  clearCache()
  expect(await cache('e', async () => 'next user')).toBe('next user')
})
