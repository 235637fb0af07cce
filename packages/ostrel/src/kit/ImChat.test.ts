/*
 * Mounts the whole chat screen over a fake client and checks what it shows, what it asks of the
 * client and what it tells its host. The message list and the composer are stubs, so the tests act
 * through the events they emit and read the props they are given. A test that needs a state before
 * mounting, or two screens over one client, makes the fake first and hands it to `setUp`.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { normalizeConversation, normalizeMessage } from '../engine/codecs'
import { OstrelError } from '../engine/errors'
import { deferred } from '../engine/promises'
import ImChatComposer from './composer/ImChatComposer.vue'
import { createKitTextTranslator } from './english'
import ImChat from './ImChat.vue'
import ImMessageList from './messages/ImMessageList.vue'
import type { UIKitConfig } from './services/config'
import { fakeKitClient } from './services/testing'
import { uploadQueueFor } from './services/unsent'

const chatWith = (peer: number) =>
  normalizeConversation({ conversationId: `si_1_${peer}`, targetId: `${peer}`, name: `同事${peer}` })
/**
 * The text doubles as the client id, so a test can recognise a message by its words.
 */
const message = (text: string) =>
  normalizeMessage({
    conversationId: 'si_1_2',
    clientMsgId: text,
    senderId: '2',
    seq: '5',
    sendTime: '1800000000000',
    contentType: 'txt',
    content: JSON.stringify({ text }),
  })

/**
 * The default fake is only built when none is given, so `answers` has no effect once a test passes
 * its own `fake`.
 */
async function setUp(
  answers: Parameters<typeof fakeKitClient>[0] = {},
  config?: UIKitConfig,
  fake = fakeKitClient({ 'conversations.list': () => [chatWith(2), chatWith(3)], ...answers }),
) {
  const chat = mount(ImChat, {
    props: { client: fake.client, config },
    attachTo: document.body,
    global: { stubs: { ImMessageList: true, ImChatComposer: true } },
  })
  await flushPromises()
  // The last matching button wins, so that a dialog further down the page is reached before an
  // earlier button with the same words.
  async function press(text: string, event = 'click') {
    await chat
      .findAll('button')
      .findLast((button) => button.text().includes(text))!
      .trigger(event)
    await flushPromises()
  }
  return { ...fake, chat, press }
}

afterEach(() => vi.useRealTimers())

it('shows a long list by pages and fetches an unknown group once', async () => {
  // With 70 of 130 left, the first page holds 60, and one press makes it 120. All chats name group
  // 7, so a single request has to serve the whole list.
  const list = Array.from({ length: 130 }, (_, index) => ({ ...chatWith(index + 2), groupId: '7' }))
  const { chat, press, sent } = await setUp({
    'conversations.list': () => list,
    'groups.get': () => ({ groupId: '7' }),
  })
  await press('剩余 70')
  expect(chat.findAll('.osl-conversation')).toHaveLength(120)
  expect(sent('groups.get')).toHaveLength(1)
  await press('未读')
  expect(chat.text()).toContain('没有未读会话')
})

it('keeps a list that arrived while the profiles were loading', async () => {
  // Held open so that the new list arrives in between. The late profiles must add the remark to
  // chat 9 and not bring back chats 2 and 3.
  const contacts = deferred<unknown[]>()
  const { chat, emit } = await setUp({ 'contacts.refresh': () => contacts.promise })
  emit('conversationsChanged', [chatWith(9)])
  contacts.resolve([{ userId: '9', remark: '老王' }])
  await flushPromises()
  expect(chat.findAll('.osl-conversation-title').map((title) => title.text())).toEqual(['老王'])
})

it('marks what is not sent yet, wherever it waits', async () => {
  const chats = [
    { ...chatWith(2), lastMessage: '好', lastMessageStatus: 'failed' as const },
    { ...chatWith(3), lastMessage: '在吗', sendFailed: 1 as const },
    ...[4, 5, 6, 7].map(chatWith),
  ]
  const fake = fakeKitClient({
    'conversations.list': () => chats,
    'attachments.upload': ({ file }) =>
      (file as File).name === 'b.pdf' ? Promise.reject(new OstrelError('http_413')) : deferred().promise,
  })
  const files = uploadQueueFor(fake.client)
  // The first upload is refused and counts as failed, the second never ends and counts as waiting.
  // A file that is only chosen has not been started, so it shows as a draft.
  files.start(new File(['x'], 'b.pdf'), chatWith(4))
  files.start(new File(['x'], 'c.pdf'), chatWith(5))
  files.choose(new File(['x'], 'd.pdf'), chatWith(6))
  // For every other id `load` gives an undefined text, which must not show as a draft.
  const drafts: Record<string, string> = { si_1_7: '还没写完' }
  const load = (id: string) => ({ text: drafts[id]!, mentions: [], selectionStart: 0, selectionEnd: 0 })
  const draftPersistence = { load, save() {}, remove() {}, clear() {} }
  const { chat } = await setUp({}, { draftPersistence }, fake)
  expect(chat.findAll('.osl-conversation-content > span').map((line) => line.text())).toEqual([
    '[发送失败] 好',
    '[发送失败] 在吗',
    '[发送失败] b.pdf',
    '[待发送] c.pdf',
    '[草稿] d.pdf',
    '[草稿] 还没写完',
  ])
})

it('asks in English before deleting, then closes the conversation', async () => {
  // The list answers with a copy of this array and the delete takes out its first entry, so a
  // later load no longer holds 同事2.
  const chats = [chatWith(2), chatWith(3)]
  const fake = fakeKitClient({
    'conversations.list': () => [...chats],
    'conversations.delete': () => void chats.shift(),
  })
  // What isn't sent yet outlives the screens.
  uploadQueueFor(fake.client)
  // Counted once the upload queue exists, so its listeners belong to the baseline and only those
  // of the screen have to be gone after unmounting.
  const before = fake.listeners.size
  const config = { formatText: createKitTextTranslator('en-US') }
  const { chat, press, sent, listeners } = await setUp({}, config, fake)
  await press('同事2')
  await press('同事2', 'contextmenu')
  await press('Delete chat')
  expect(chat.get('.osl-confirm-cancel').text()).toBe('Cancel')
  expect(sent('conversations.delete')).toEqual([])
  await press('Delete')
  expect(chat.text()).not.toContain('同事2')
  chat.unmount()
  expect(listeners.size).toBe(before)
})

it('keeps a quote with its conversation until the message is revoked', async () => {
  const { chat, press, emit } = await setUp()
  const quote = () => chat.getComponent(ImChatComposer).props('quote')?.clientMsgId
  await press('同事2')
  chat.getComponent(ImMessageList).vm.$emit('quote', message('hello'))
  await press('同事3')
  expect(quote()).toBeUndefined()
  await press('同事2')
  expect(quote()).toBe('hello')
  emit('messageChanged', { ...message('hello'), sdkStatus: 'revoked' })
  // Leaving and coming back shows that the quote is gone from what is kept, not just from the open
  // composer.
  await press('同事3')
  await press('同事2')
  expect(quote()).toBeUndefined()
})

it('tells its host which conversation is on the screen, and when none is', async () => {
  const { chat, press } = await setUp({ 'messages.search': () => [message('plan')] })
  await press('同事3')
  // Only these two timers are faked, and only after mounting, so the test can skip the search
  // delay without holding up anything else.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await chat.get('.osl-search input').setValue('plan')
  await vi.advanceTimersByTimeAsync(250)
  await press('1 条相关聊天记录')
  await chat.get('[aria-label=关闭消息详情]').trigger('click')
  await chat.get('.osl-mobile-back').trigger('click')
  // Opening the chat tells its id, the list of hits covers it and tells an empty one, closing the
  // hits tells the id again, and the way back to the list ends with an empty one.
  const told = ['si_1_3', '', 'si_1_3', '']
  expect(chat.emitted('conversationSelected')).toEqual(told.map((id) => [id]))
})

it('goes on in every window with what was written last', async () => {
  const first = await setUp()
  // Passing `first` as the fake puts both screens on the same client, which is what they share the
  // quote through.
  const second = await setUp({}, undefined, first)
  const quote = ({ chat }: typeof first) => chat.getComponent(ImChatComposer).props('quote')?.clientMsgId
  for (const { press } of [first, second]) await press('同事2')
  // The second round matters: a newer quote must replace the older one in both windows, not only
  // fill an empty place.
  for (const text of ['one', 'two']) {
    second.chat.getComponent(ImMessageList).vm.$emit('quote', message(text))
    await flushPromises()
    expect([quote(first), quote(second)]).toEqual([text, text])
  }
})

it('searches after the composition, drops an overtaken answer and jumps to a hit', async () => {
  const slow = deferred<unknown>()
  const hits = [message('A <b>New</b> plan'), message('Old news')]
  const { chat, press, sent, emit } = await setUp({
    'messages.search': ({ query }) => (query === 'old' ? slow.promise : hits),
    'messages.getMany': () => [hits[0], { ...hits[1], sdkStatus: 'revoked' }],
  })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const input = chat.get<HTMLInputElement>('.osl-search input')
  // `ol` is still being composed and must not be searched for, so only `old` and `new` reach the
  // client.
  for (const [text, isComposing] of [
    ['ol', true],
    ['old', false],
    ['new', false],
  ] as const) {
    input.element.value = text
    await input.trigger('input', { isComposing })
    await vi.advanceTimersByTimeAsync(250)
  }
  // The answer for `old` comes after the one for `new`. Were it accepted, its empty list would
  // wipe out the two hits.
  slow.resolve([])
  await flushPromises()
  expect(sent('messages.search').map((args) => args?.query)).toEqual(['old', 'new'])
  await press('2 条相关聊天记录')
  // The match ignores case, and the tags in the message are shown as plain text, so the only
  // marked part is `New`.
  expect(chat.get('mark').text()).toBe('New')
  expect(chat.text()).toContain('Old news')
  // The event names no message, so the screen has to ask for its hits again. `messages.getMany`
  // then gives the second one as revoked, and it leaves the list.
  emit('messagesChanged', { conversationId: 'si_1_2' })
  await flushPromises()
  expect(chat.text()).not.toContain('Old news')
  await press('A <b>New</b> plan')
  expect(chat.getComponent(ImMessageList).props()).toMatchObject({
    conversationId: 'si_1_2',
    focusMessage: { seq: '5' },
  })
})
