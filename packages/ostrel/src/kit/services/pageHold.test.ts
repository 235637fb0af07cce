import { flushPromises } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { normalizeConversation } from '../../engine/codecs'
import { deferred } from '../../engine/promises'
import { draftsOf, takeOverPastedFiles } from '../composer/drafts'
import type { Kit } from './context'
import { fakeKitClient } from './testing'
import { uploadQueueFor } from './uploadQueue'

const chat = normalizeConversation({ conversationId: 'si_1_2', targetId: '2' })
const file = new File(['abc'], 'a.pdf')
const isHeld = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

function clients() {
  const former = fakeKitClient({ 'attachments.upload': () => deferred().promise })
  const next = fakeKitClient({
    'attachments.upload': () => ({ ossId: '7', url: 'https://files.example/a' }),
    'messages.getMany': () => [],
  })
  return { former, next }
}

it('holds the page for a file on its way, also after the end of the session, until the next has sent it', async () => {
  const { former, next } = clients()
  const left = uploadQueueFor(former.client)
  left.start(file, chat)
  await flushPromises()
  former.emit('connectionState', { state: 'authenticationRequired', reconnectAttempt: 0 })
  expect(isHeld()).toBe(true)
  uploadQueueFor(next.client).takeOver(left)
  await flushPromises()
  expect(isHeld()).toBe(false)
})

it('holds the page for pasted files until they are sent or removed', () => {
  const { former, next } = clients()
  const filesOf = ({ client }: typeof former) =>
    draftsOf({ client: { value: client }, config: { value: {} } } as unknown as Kit)
  const entry = { id: 1, file }
  filesOf(former).addFile(chat.conversationId, entry)
  expect(isHeld()).toBe(true)
  takeOverPastedFiles(next.client, former.client)
  expect(isHeld()).toBe(true)
  filesOf(next).removeFile(chat.conversationId, entry)
  expect(isHeld()).toBe(false)
})
