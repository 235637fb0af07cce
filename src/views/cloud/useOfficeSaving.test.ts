/*
 * Plays editor changes and server answers against the saving logic, with the API client mocked.
 * Saves answer from a queue in the order given, while polls return a receipt unless a test
 * supplies a status. The ids of sent requests are recorded, since most cases turn on whether a
 * save was sent again and under which id.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import type { CloudOfficeStatus } from '@/api/cloud/office'
import { deferred, mountComposable } from '@/composables/testing'
import { loadEditor } from './officeEditor'
import { useOfficeSaving } from './useOfficeSaving'

type Answer = (id: string) => CloudOfficeStatus | Promise<CloudOfficeStatus>

const saved = (id: string, savedVersion = 4) => ({
  state: 'SAVED',
  requestId: id,
  ackId: id,
  savedVersion,
  receiptNo: 1,
})
/**
 * Names the request but carries no acknowledgement, so the save stays pending.
 */
const accepted: Answer = (requestId) => ({ state: 'SAVING', requestId })

/** A session on version 3 whose saves are answered in this order. */
function session(...answers: Answer[]) {
  const ids: string[] = []
  const poll = vi.spyOn(apiClient, 'get').mockResolvedValue({ receiptNo: 1 })
  vi.spyOn(apiClient, 'post').mockImplementation(async (_, body) => {
    ids.push((body as { requestId: string }).requestId)
    return answers.shift()!(ids.at(-1)!)
  })
  const office = mountComposable(() =>
    useOfficeSaving({ sessionId: 's', editable: true, baseVersion: 3, onSaved() {} }),
  ).result
  // The change is marked with receipt 0 and its end starts a poll; that brings receipt 1, which is
  // newer, so a save goes out without the user asking.
  async function type() {
    office.onEditorChange(true)
    office.onEditorChange(false)
    await flushPromises()
  }
  async function hear(status: CloudOfficeStatus) {
    poll.mockResolvedValueOnce(status)
    await office.checkStatus()
    await flushPromises()
  }
  return { ...office, ids, poll, type, hear }
}

it('counts only its own acknowledgement, of a version that is new enough', async () => {
  const { type, hear, ids, hasUnsavedChanges } = session(accepted)
  await type()
  // The first status acknowledges a foreign id, the second has version 2, below the base version 3
  // of the request.
  for (const status of [{ ...saved(ids[0]!), ackId: 'other' }, saved(ids[0]!, 2)]) {
    await hear(status)
    expect(hasUnsavedChanges.value).toBe(true)
  }
  await hear(saved(ids[0]!))
  expect(hasUnsavedChanges.value).toBe(false)
})

it('saves again what was typed during a save', async () => {
  const { type, hear, ids, hasUnsavedChanges } = session(accepted, accepted)
  await type()
  await type()
  // The acknowledged request covers change 1 while the count stands at 2, so the content stays
  // unsaved and a second request follows.
  await hear(saved(ids[0]!))
  expect([ids.length, hasUnsavedChanges.value]).toEqual([2, true])
})

// The number is how many different ids the two sends use: a lost or untaken save repeats its id, a
// failed one gets a new id.
it.each<[string, Answer, number]>([
  ['lost', () => Promise.reject(new Error('offline')), 1],
  ['not taken', () => ({ state: 'OPEN' }), 1],
  ['failed', (requestId) => ({ state: 'FAILED', requestId }), 2],
])('sends a save that was %s again when the user asks', async (_, first, distinctIds) => {
  const { type, save, ids, hasUnsavedChanges } = session(first, saved)
  await type()
  expect([ids.length, hasUnsavedChanges.value]).toEqual([1, true])
  await save()
  expect([ids.length, new Set(ids).size, hasUnsavedChanges.value]).toEqual([2, distinctIds, false])
})

it('stops saving when somebody else has saved, but not for a poll from before its own save', async () => {
  const { type, hear, poll, checkStatus, ids, panel } = session(accepted)
  const late = deferred<CloudOfficeStatus>()
  poll.mockReturnValueOnce(late.promise)
  void checkStatus()
  await type()
  // This poll began before the save was answered. Were it applied, "earlier" would look like
  // somebody else's request and stop the saving.
  late.resolve({ requestId: 'earlier' })
  await flushPromises()
  expect(panel).toMatchObject({ saving: true, errorText: '' })
  await hear({ requestId: 'other' })
  // Typing again polls again, but the kept reason blocks a second save.
  await type()
  expect(ids).toHaveLength(1)
  // Later polls keep the reason: the user may have been away.
  expect(panel).toMatchObject({ saving: false, dirty: true, errorText: expect.stringContaining('其他') })
})

it.each(['javascript:alert(1)', 'https://me@example.com', '/office?', '/office#a'])(
  'loads no editor from %s',
  async (url) => {
    await expect(loadEditor(url)).rejects.toThrow('Unsafe address')
  },
)
