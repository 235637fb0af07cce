/*
 * Checks the client factory without a network: how strictly it reads the takeover option, that it
 * refuses a bad endpoint, and which request names and arguments the grouped methods produce.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createWebImClient, type IndexedDbStorage } from './index'

beforeEach(() => {
  // Bare event targets take the place of the browser's globals. The function returned below is run
  // by vitest after each test.
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('document', new EventTarget())
  return () => vi.unstubAllGlobals()
})

const config = {
  apiBaseUrl: 'https://im.example',
  websocketUrl: 'wss://im.example/ws',
  storageNamespace: 'test',
  refreshSession: () => Promise.reject(new Error('unused')),
}

it.each([
  [undefined, false],
  ['true', false],
  [true, true],
])('takes the database from another tab only when told so: %j', (takeOverExistingWriter, expected) => {
  // The cast lets the string 'true' through, to show that only the boolean counts.
  const { driver } = createWebImClient(config, { takeOverExistingWriter: takeOverExistingWriter as boolean })
  expect((driver as IndexedDbStorage).takeOverExistingWriter).toBe(expected)
})

it('refuses a bad configuration at once', () => {
  expect(() => createWebImClient({ ...config, apiBaseUrl: 'ftp://im.example' })).toThrow('invalid_endpoint')
})

it('sends what its groups are asked for, with their defaults', async () => {
  const client = createWebImClient(config)
  const request = vi.spyOn(client, 'request').mockResolvedValue(null)
  await client.messages.loadAround('g_9', '500')
  await client.messages.cachedPage('g_9')
  await client.groups.refresh()
  // `toEqual` treats an undefined property like a missing one, so `beforeSequence` may be either.
  expect(request.mock.calls).toEqual([
    ['messages.loadAround', { conversationId: 'g_9', sequence: '500', before: 10, after: 10 }],
    ['messages.cachedPage', { conversationId: 'g_9', limit: 30, beforeSequence: undefined }],
    ['groups.refresh', {}],
  ])
})
