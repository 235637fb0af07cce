/*
 * Checks that unsent files keep the page from closing. Each test fills an upload queue over a fake
 * client, then asks as a host would, with a cancelable event whose `detail` array collects the
 * names of the files.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { normalizeConversation } from '../../engine/codecs'
import { OstrelError } from '../../engine/errors'
import { deferred } from '../../engine/promises'
import { fakeKitClient } from './testing'
import { takeOverUnsent, uploadQueueFor } from './unsent'

const chat = normalizeConversation({ conversationId: 'si_1_2', targetId: '2', name: '甲' })
const file = new File(['abc'], 'a.pdf')
const upload = { ossId: '7', url: 'https://files.example/a' }
const over = { state: 'authenticationRequired', reconnectAttempt: 0 } as const

/** What a host hears that asks whether the page may go. */
function held() {
  const detail: string[] = []
  // `dispatchEvent` returns false once a listener has prevented the default, which here means that
  // the page is held.
  const isHeld = !dispatchEvent(new CustomEvent('beforeunload', { cancelable: true, detail }))
  expect(isHeld).toBe(detail.length > 0)
  return detail
}

it('holds the page for a file on its way, also after the end of the session, until the next has sent it', async () => {
  // This promise never settles, so the upload is still on its way when the session ends.
  const former = fakeKitClient({ 'attachments.upload': () => deferred().promise })
  const next = fakeKitClient({ 'attachments.upload': () => upload })
  uploadQueueFor(former.client).start(file, chat)
  await flushPromises()
  former.emit('connectionState', over)
  expect(held()).toEqual(['a.pdf（甲）'])
  takeOverUnsent(next.client, former.client)
  await flushPromises()
  expect(held()).toEqual([])
})

it('holds the page for chosen and failed files until they are sent or removed', async () => {
  const { client } = fakeKitClient({
    'attachments.upload': () => Promise.reject(new OstrelError('http_413')),
  })
  const files = uploadQueueFor(client)
  files.choose(file, chat)
  // Only this file is started and fails; the other is merely chosen, and both must hold the page.
  files.start(new File(['abc'], 'b.pdf'), chat)
  await flushPromises()
  expect(held()).toEqual(['a.pdf（甲）', 'b.pdf（甲）'])
  for (const { id } of files.list(chat.conversationId)) files.cancel(id)
  expect(held()).toEqual([])
})
