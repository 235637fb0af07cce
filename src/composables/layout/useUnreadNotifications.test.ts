/*
 * Checks whether a newly arrived message rings, given the id that local storage already holds.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { setToken } from '@/api/client'
import { listSystemMessages, type SystemMessage } from '@/api/system/message'
import { mountComposable } from '@/composables/testing'
import { useUnreadNotifications } from './useUnreadNotifications'

vi.mock('@/api/system/message')

const newestIs = (id: string) =>
  vi.mocked(listSystemMessages).mockResolvedValue({ records: [{ id } as SystemMessage], total: 1 })

test.each([
  ['nothing', undefined, 1],
  ['nonsense', '{"a":1}', 1],
  ['an older message', '"9007199254740993"', 1],
  ['this message, told by another tab', '"9007199254740994"', 0],
])('a message that arrives later rings when the browser remembers %s', async (_case, stored, rings) => {
  if (stored) localStorage.setItem('kesto_notification_last_', stored)
  else localStorage.removeItem('kesto_notification_last_')
  setToken('token')
  const ring = vi.fn()
  // Both ids lie above 2^53, where neighbouring integers can collapse as a `Number`, so they need
  // an exact comparison.
  newestIs('9007199254740993')
  const { refresh } = mountComposable(() => useUnreadNotifications(ring)).result
  // The first answer only sets the mark to compare with, so it doesn't ring.
  await flushPromises()
  expect(ring).not.toHaveBeenCalled()
  newestIs('9007199254740994')
  await refresh()
  // The repeated poll brings the same id, which must not ring again.
  await refresh()
  expect(ring).toHaveBeenCalledTimes(rings)
})
