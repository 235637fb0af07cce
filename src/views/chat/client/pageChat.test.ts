/*
 * Tests the page's chat client as a whole, on top of a fake session client, so that directory
 * names, remembered chats, drafts, uploads and empty histories are checked working together. setUp
 * provides the session, its stored conversations and a directory of two people, and the tests
 * change these while the client is in use. Pinia and localStorage start afresh for each test,
 * while a second setUp within one test plays a later session of the same user.
 */
import { flushPromises } from '@vue/test-utils'
import { normalizeConversation, type ImConversation, type ImWebClient } from 'ostrel'
import { uploadQueueFor } from 'ostrel/kit'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import { removeToken } from '@/api/client'
import { useBusinessChatStore } from '@/stores/businessChat'
import { useUserStore } from '@/stores/user'
import { clearChatDrafts } from '@/utils/chat/storedDrafts'
import { pageChatOf } from './pageChat'

const [ME, LIN, ZHAO] = ['1900000000000000001', '1900000000000000002', '1900000000000000003']
const chatWith = (userId: string) => `si_${ME}_${userId}`
const LEGACY = 'a'.repeat(48)

/**
 * Answers are looked up by request name, and a request without one gets null. Passing open lets a
 * test use a freshly loaded copy of the module.
 */
function setUp(answers: Record<string, () => unknown> = {}, open = pageChatOf) {
  useUserStore().$patch({ user: { id: 1 } })
  const listed = [normalizeConversation({ conversationId: chatWith(LIN), name: 'lin01', activityTime: '5' })]
  const listeners = new Map<string, (payload: unknown) => void>()
  // Seen only by a list request with includeHidden. Both arrays are read at each request, so a
  // test can push to them later.
  const hidden: ImConversation[] = []
  const request = vi.fn(async (name: string, args?: Record<string, unknown>) =>
    name === 'conversations.list'
      ? [...listed, ...(args?.includeHidden ? hidden : [])]
      : (answers[name]?.() ?? null),
  )
  // Replacing the value of this ref is how a test ends or changes the session.
  const session = shallowRef({
    request,
    getSessionSnapshot: () => ({ userId: ME }),
    keepBusy: () => undefined,
    on: (event: string, listener: () => void) => (
      listeners.set(event, listener),
      () => listeners.delete(event)
    ),
  } as unknown as ImWebClient | null)
  // Lin's avatar isn't an http address and has to come out as null. Her directory name differs
  // from the stored lin01, which shows which of the two was used.
  vi.spyOn(useBusinessChatStore(), 'loadContacts').mockResolvedValue([
    { userId: LIN, erpUserId: '2', name: '林晓彤', avatar: 'javascript:alert(1)' },
    { userId: ZHAO, erpUserId: '3', name: '赵磊' },
  ])
  const chat = open(session)!
  const names = async () =>
    (await chat.client.request<ImConversation[]>('conversations.list')).map(({ name }) => name)
  return { chat, session, request, listed, hidden, listeners, names }
}

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

test('every visit of the page gets the same client, until the session has another', async () => {
  const { chat, session } = setUp()
  expect(pageChatOf(session)!.client).toBe(chat.client)
  // The old client must then reject requests instead of passing them on.
  session.value = null
  await expect(chat.client.request('conversations.list')).rejects.toMatchObject({ code: 'session_changed' })
})

test('an opened chat is listed under the name of the directory until the service knows it', async () => {
  const { chat, listed, listeners, names } = setUp()
  const heard = vi.fn()
  chat.client.on('conversationsChanged', heard)
  await chat.opened(chatWith(ZHAO))
  await flushPromises()
  // Nothing came from the service here: remembering the chat is enough to tell the listener. Zhao
  // is first because the chat was opened just now, while Lin's activity is 5.
  expect(heard.mock.lastCall![0]).toMatchObject([
    { name: '赵磊', targetId: ZHAO },
    { name: '林晓彤', avatar: null },
  ])

  // Now the service lists the chat itself, so it leaves the recents and sorts by its own activity,
  // 4 after 5.
  listed.push(normalizeConversation({ conversationId: chatWith(ZHAO), activityTime: '4' }))
  listeners.get('conversationsChanged')!([...listed])
  await flushPromises()
  expect(useBusinessChatStore().recentDirect).toEqual([])
  expect(await names()).toEqual(['林晓彤', '赵磊'])
})

test('a chat that was only opened keeps its settings, and drafts outlive a reload', async () => {
  const { chat } = setUp()
  const conversationId = chatWith(ZHAO)
  await chat.opened(conversationId)
  await chat.client.request('conversations.update', { conversationId, muted: true })
  chat.drafts.save(conversationId, { text: '早', mentions: [], selectionStart: 1, selectionEnd: 1 })

  // Plays the reload: modules and stores are new, and only what the browser has stored carries
  // over.
  vi.resetModules()
  setActivePinia(createPinia())
  const again = (await import('./pageChat')).pageChatOf
  const reloaded = setUp({}, again).chat
  await reloaded.opened(conversationId)
  expect(await reloaded.client.request('conversations.list')).toContainEqual(
    expect.objectContaining({ conversationId, receiveMsgOpt: 1, isPinned: 0 }),
  )
  expect(reloaded.drafts.load(conversationId)).toMatchObject({ text: '早' })
})

test('what is written after the session has expired waits for the next one of the same user', () => {
  const user = useUserStore()
  user.adoptToken('expired')
  const { drafts } = setUp().chat
  // Only the token goes, as opposed to a sign-out, so the draft saved next must still turn up in
  // the following session.
  removeToken()
  drafts.save(chatWith(LIN), { text: '订单已发', mentions: [], selectionStart: 4, selectionEnd: 4 })
  user.adoptToken('next')
  expect(setUp().chat.drafts.load(chatWith(LIN))).toMatchObject({ text: '订单已发' })
})

test('files and messages on their way outlast the client, also when the page is closed', async () => {
  const { chat, session, request } = setUp()
  uploadQueueFor(chat.client).start(
    new File(['x'], 'a.txt'),
    normalizeConversation({ conversationId: 'g_1' }),
  )
  // The session ends while the message is being sent, yet the caller must get the answer and no
  // session_changed.
  request.mockImplementationOnce(async () => {
    session.value = null
    return 'stored'
  })
  expect(await chat.client.request('sendMessage')).toBe('stored')

  const next = setUp()
  // The first ref gets the new client, and the file begun with the old one is uploaded through it.
  session.value = next.session.value
  await flushPromises()
  expect(next.request).toHaveBeenCalledWith('attachments.upload', expect.anything())
})

test('a draft that is saved after the sign-out is gone', () => {
  useUserStore().adoptToken('token')
  const { drafts } = setUp().chat
  const draft = { text: '只给你看', mentions: [], selectionStart: 4, selectionEnd: 4 }
  drafts.save(chatWith(LIN), draft)
  useUserStore().reset()
  clearChatDrafts()
  // Saved through the drafts object from before the sign-out, which must no longer write anything.
  drafts.save(chatWith(LIN), draft)
  expect(JSON.stringify({ ...sessionStorage })).not.toContain(draft.text)
  expect(setUp().chat.drafts.load(chatWith(LIN))).toBeUndefined()
})

test('hiding a chat that was never written in asks the service nothing', async () => {
  const { chat, request, names } = setUp()
  await chat.opened(chatWith(ZHAO))
  // The service has neither a listed nor a hidden conversation here, so forgetting the recent is
  // all that happens.
  await chat.client.request('conversations.hide', { conversationId: chatWith(ZHAO) })
  expect(await names()).toEqual(['林晓彤'])
  expect(request.mock.calls.map(([name]) => name)).not.toContain('conversations.hide')
})

test('deleting a chat that was hidden before empties it', async () => {
  const { chat, request, hidden, names } = setUp()
  const conversationId = chatWith(ZHAO)
  // Found only with includeHidden, the chat still has a history, so the deletion has to reach the
  // service as well as the recents.
  hidden.push(normalizeConversation({ conversationId }))
  await chat.opened(conversationId)
  await chat.client.conversations.delete(conversationId)
  expect(request).toHaveBeenCalledWith('conversations.delete', { conversationId })
  expect(await names()).toEqual(['林晓彤'])
})

// Each row gives the arguments, what the service knows of the conversation, and whether an empty
// history is expected. Only the first row meets all conditions; the others fail on the directory,
// on the cursor or on an existing conversation.
test.each([
  ['a colleague never written to', { conversationId: chatWith(ZHAO) }, null, true],
  ['a stranger', { conversationId: chatWith('1900000000000000009') }, null, false],
  ['a later page', { conversationId: chatWith(ZHAO), cursor: {} }, null, false],
  ['a chat that the service has', { conversationId: chatWith(ZHAO) }, {}, false],
])('a history that cannot be read, of %s', async (_, args, info, isEmpty) => {
  const failure = { code: 'invalid_conversation_response' }
  const { chat } = setUp({
    'messages.load': () => Promise.reject(failure),
    'extensions.requestJson': () => info,
  })
  // Turns a rejection into a value, so that one assertion covers both outcomes.
  const outcome = await chat.client.request('messages.load', args).catch((error) => error)
  expect(outcome).toMatchObject(isEmpty ? { messages: [], hasMore: false } : failure)
})

test('while the directory fails, it is asked again only after a pause', async () => {
  vi.useFakeTimers()
  const { names } = setUp()
  // Only the first load fails. The second list request falls within the pause and must not ask
  // again.
  const load = vi.mocked(useBusinessChatStore().loadContacts).mockRejectedValueOnce(new Error('offline'))
  expect([await names(), await names()]).toEqual([['lin01'], ['lin01']])
  expect(load).toHaveBeenCalledOnce()
  // The pause ends at exactly 30 seconds, so the next request loads the directory.
  vi.advanceTimersByTime(30_000)
  expect(await names()).toEqual(['林晓彤'])
  vi.useRealTimers()
})

test('cloud files of older clients get their content type', async () => {
  const text = `[云盘文件] /cloud/chat?reference=${LEGACY}`
  // The second message has the same text but no reference field, so it must stay txt.
  const messages = [{ schemaVersion: 1, reference: LEGACY, text }, { text }].map((content) => ({
    contentType: 'txt',
    content: JSON.stringify(content),
  }))
  const { chat } = setUp({ 'messages.load': () => ({ messages, hasMore: true }) })
  expect(await chat.client.request('messages.load')).toMatchObject({
    hasMore: true,
    messages: [{ contentType: 'x.oa.cloud.file' }, { contentType: 'txt' }],
  })
})
