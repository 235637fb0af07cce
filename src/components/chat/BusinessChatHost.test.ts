/*
 * Drives the business chat host against a fake chat client: choosing colleagues, opening a direct
 * chat, founding or finding a group for a record, and sending the record's link. The real store
 * opens the host, while a stub route stands for the chat page and a provided session holds the
 * client. Tests reach the drawn parts through the document body. Much of the ground covered is
 * failure and late answers, which the tests produce by rejecting calls or holding promises open.
 */
import { DOMWrapper, flushPromises, mount } from '@vue/test-utils'
import type { ImMessage } from 'ostrel'
import { beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, nextTick, ref, shallowRef } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { listChatContacts } from '@/api/system/chat'
import '@/composables/testing'
import { CHAT_SESSION_KEY, type ChatSession } from '@/composables/chat/useChatSession'
import { useBusinessChatStore } from '@/stores/businessChat'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import type { BusinessChatContext } from '@/utils/chat/businessChat'
import { documentLinkMessage } from '@/utils/chat/documentLink'
import BusinessChatHost from './BusinessChatHost.vue'
// Loaded on first use; here it counts as start-up.
import './ColleagueChat.vue'

vi.mock('@/api/system/chat')

const order: BusinessChatContext = {
  kind: 'salesOrder',
  id: '42',
  key: 'salesOrder:42',
  title: 'SO42 远帆',
  link: '/scm/sales?chatKind=salesOrder&chatId=42',
  people: [{ id: '3', name: '周岚', role: '业务员' }],
}

/**
 * Each colleague has a chat id and an ERP id: the record names person 3, whom the chat knows as
 * 103. The last entry has no ERP id and a phone number for a name.
 */
const directory = [
  { userId: 101, erpUserId: 1, name: '我' },
  { userId: 102, erpUserId: 2, name: '安然', roleNames: ['采购'] },
  { userId: 103, erpUserId: 3, name: '周岚' },
  { userId: 104, erpUserId: null, name: '13800000000' },
]

const groupName = 'SO42 远帆 · 讨论'
const conversation = (groupId: string, name = '', state = 'active') => ({
  conversationId: `g_${groupId}`,
  groupId,
  targetId: groupId,
  name,
  groupLifecycle: { state },
})

/**
 * Holds the listener that the host registers last, whatever the event, so that a test can report
 * the state of a message.
 */
let tell = (_message: object) => {}
const im = {
  getSessionSnapshot: () => ({ userId: '101' }),
  on: (_event: string, listener: typeof tell) => ((tell = listener), () => {}),
  conversations: { refresh: vi.fn(), list: vi.fn() },
  groups: { create: vi.fn(), update: vi.fn(), refresh: vi.fn(), members: vi.fn() },
  messages: { send: vi.fn(), load: vi.fn() },
}
/**
 * A ref, so that a test can take the client away and bring it back while the host is mounted.
 */
const client = shallowRef<unknown>(im)

/** Stands for the chat page: it shows what it is given and tells which conversation that is. */
const ChatPage = defineComponent({
  props: { embedded: Boolean, conversation: Object },
  emits: ['conversation-selected'],
  template: '<div class="chat-page" />',
})

/**
 * The host is mounted before the store opens the record, and the part loaded on demand must have
 * arrived before a test can look for colleagues.
 */
async function openHost(personId?: number) {
  const page = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: page },
      { path: '/chat', name: 'Chat', component: ChatPage },
    ],
  })
  const session = { client, connecting: ref(false), count: ref(0), retry: vi.fn() } as unknown as ChatSession
  const host = mount(BusinessChatHost, {
    global: { plugins: [router], provide: { [CHAT_SESSION_KEY as symbol]: session } },
  })
  useBusinessChatStore().open(order, personId)
  await vi.dynamicImportSettled()
  await flushPromises()
  return {
    host,
    session,
    async chatPage() {
      // The page appears some time after the click, so this waits for it instead of checking once.
      await vi.waitFor(() => expect(host.findComponent(ChatPage).exists()).toBe(true))
      return host.findComponent(ChatPage)
    },
  }
}

const body = new DOMWrapper(document.body)
const colleagues = () => body.findAll('.colleague')
/**
 * Spaces are removed because a button may put one between two Chinese characters. Despite the `!`,
 * the result is undefined if there is no such button, which some tests rely on.
 */
const button = (text: string) =>
  body.findAll('button').find((each) => each.text().replace(/\s/g, '') === text)!

async function choose(...names: string[]) {
  for (const name of names) {
    const row = colleagues().find((each) => each.text().includes(name))!
    await row.get('input').trigger('click')
  }
}

// The reset also clears the fake client's answers, so the defaults have to be set after it.
// Storage is emptied because remembered groups would otherwise reach the next test, and the client
// is restored because one test removes it.
beforeEach(() => {
  localStorage.clear()
  vi.resetAllMocks()
  vi.mocked(listChatContacts).mockResolvedValue(directory)
  im.conversations.refresh.mockResolvedValue([])
  im.conversations.list.mockResolvedValue([])
  im.messages.load.mockResolvedValue({ messages: [] })
  im.groups.refresh.mockResolvedValue([])
  client.value = im
  const user = useUserStore()
  user.adoptToken('token')
  user.$patch({ user: { id: 1 } })
  for (const kind of ['info', 'success', 'error'] as const) {
    vi.spyOn(message, kind).mockReturnValue(undefined as never)
  }
})

it('lists colleagues, those of the record first, and finds them by role', async () => {
  await openHost()
  const names = () => colleagues().map((each) => each.get('.person-name').text())
  // 周岚 belongs to the record and leads, the signed-in user is left out, and a phone number isn't
  // shown as a name.
  expect(names()).toEqual(['周岚', '安然', '未设置姓名'])
  // The search ignores the blanks around the word and finds 安然 by her role, as her name doesn't
  // contain it.
  await body.get('input[placeholder="搜索员工"]').setValue(' 采购 ')
  expect(names()).toEqual(['安然'])
  expect(button('发消息').attributes('disabled')).toBeDefined()
})

it('opens the direct chat with one person and sends the link there, once', async () => {
  const { chatPage } = await openHost()
  await choose('安然')
  await button('发消息').trigger('click')
  const page = await chatPage()
  expect(page.props()).toMatchObject({ embedded: true, conversation: { userId: '102', name: '安然' } })
  expect(im.groups.create).not.toHaveBeenCalled()
  // The link can't be sent until the chat page has told which conversation it shows.
  expect(button('发送单据链接').attributes('disabled')).toBeDefined()

  page.vm.$emit('conversation-selected', 'si_101_102')
  await flushPromises()
  // Clicks the button and then, if given a state, reports it for the latest message sent, matched
  // by its client id.
  const sendLink = async (sdkStatus?: string) => {
    await button('发送单据链接').trigger('click')
    await flushPromises()
    const { clientMsgId } = im.messages.send.mock.lastCall![0] as ImMessage
    if (sdkStatus) tell({ clientMsgId, sdkStatus })
    await flushPromises()
  }
  im.messages.send.mockRejectedValueOnce(new Error('down'))
  await sendLink()
  // The call itself succeeds here; the failure comes afterwards through the listener and has to be
  // reported just the same.
  await sendLink('failed')
  expect(vi.mocked(message.error).mock.calls).toEqual([
    ['单据链接发送失败，请重试'],
    ['单据链接发送失败，请重试'],
  ])
  await sendLink('sending')
  expect(message.success).not.toHaveBeenCalled()
  await sendLink('sent')
  // Four clicks but three sends: the last click came while the third message was still on its way,
  // and it sent nothing new.
  expect(im.messages.send).toHaveBeenCalledTimes(3)
  expect(message.success).toHaveBeenCalledWith('单据链接已发送')
  // A retry repeats the same message, client id included, instead of composing another.
  const [[first], [second]] = im.messages.send.mock.calls as [[Record<string, string>], [object]]
  expect(first).toEqual(second)
  expect(first).toMatchObject({ conversationId: 'si_101_102', receiverId: '102', groupId: null })
  expect(first!.content).toContain(order.link)
})

it('creates a group named after the record for several people', async () => {
  // Founding fails once and then works, while naming the group fails throughout. The second
  // failure must not keep the user out of the new group.
  im.groups.create.mockRejectedValueOnce(new Error('down')).mockResolvedValue({ groupId: 9 })
  im.groups.update.mockRejectedValue(new Error('down'))
  const { chatPage } = await openHost()
  await choose('安然', '周岚')
  await button('发起讨论').trigger('click')
  await flushPromises()
  expect(message.error).toHaveBeenCalledWith('无法创建群聊，请稍后重试')
  await button('发起讨论').trigger('click')
  const page = await chatPage()
  expect(im.groups.create).toHaveBeenLastCalledWith({
    memberUserIds: ['102', '103'],
    memberNicknames: { 102: '安然', 103: '周岚' },
  })
  expect(im.groups.update).toHaveBeenCalledWith({ groupId: '9', name: groupName })
  expect(message.info).toHaveBeenCalledWith('讨论群已创建，名称暂未更新')
  // The client answered with the number 9, but the conversation carries texts, and the intended
  // name even though renaming failed.
  expect(page.props().conversation).toMatchObject({ conversationId: 'g_9', groupId: '9', name: groupName })
  // Remembered per user and record: user 1 and the record's key, with the group's id as the value.
  expect(localStorage.getItem('kesto-business-group:1:salesOrder:42')).toBe('9')

  page.vm.$emit('conversation-selected', 'g_9')
  await flushPromises()
  await button('发送单据链接').trigger('click')
  expect(im.messages.send.mock.lastCall![0]).toMatchObject({ groupId: '9', receiverId: null })
})

// A lost answer leaves open whether the group was founded. The next list of groups fails too, so
// the user gets a warning, not an error; on the second click group 9 turns up and is used, and
// `create` has still run once.
it('looks for a group whose answer was lost before it asks to found another', async () => {
  const lost = Object.assign(new Error('lost'), { code: 'network_unavailable' })
  im.groups.create.mockRejectedValue(lost)
  im.groups.update.mockResolvedValue(null)
  const old = { groupId: '8' }
  im.groups.refresh
    .mockResolvedValueOnce([old])
    .mockRejectedValueOnce(lost)
    .mockResolvedValue([old, { groupId: '9' }])
  // Both groups answer with the same members, so membership alone can't tell the new group 9 from
  // the old group 8.
  im.groups.members.mockResolvedValue(['101', '102', '103'].map((userId) => ({ userId })))
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { chatPage } = await openHost()
  await choose('安然', '周岚')
  await button('发起讨论').trigger('click')
  await flushPromises()
  expect([warning.mock.calls.length, vi.mocked(message.error).mock.calls.length]).toEqual([1, 0])
  await button('发起讨论').trigger('click')
  expect((await chatPage()).props().conversation).toMatchObject({ groupId: '9', name: groupName })
  expect(im.groups.create).toHaveBeenCalledOnce()
})

// Each case gives the conversations on offer and the one to be found, if any. A matching name is
// not enough: the group may have been left, be remembered for another record, or contain another
// record's link.
it.each([
  ['by its name', [conversation('7', groupName)], 'g_7'],
  ['by its remembered id', [conversation('7'), conversation('9')], 'g_9'],
  ['not after leaving it', [conversation('9', groupName, 'left')], undefined],
  ['not that of another record with its title', [conversation('5', groupName)], undefined],
  ['not that in which another record was sent', [conversation('6', groupName)], undefined],
])('finds the discussion there is %s', async (_how, conversations, found) => {
  // Group 9 is remembered for this record, group 5 for record 41.
  localStorage.setItem('kesto-business-group:1:salesOrder:42', '9')
  localStorage.setItem('kesto-business-group:1:salesOrder:41', '5')
  // Has the same title as this record but links to record 41; it is found only in group 6.
  const other = documentLinkMessage({ ...order, link: order.link.replace('42', '41') })
  im.messages.load.mockImplementation(async (id) => ({ messages: id === 'g_6' ? [other] : [] }))
  im.conversations.refresh.mockResolvedValue(conversations)
  const { chatPage } = await openHost()
  expect(button('进入已有讨论') !== undefined).toBe(found !== undefined)
  if (!found) return
  await button('进入已有讨论').trigger('click')
  expect((await chatPage()).props().conversation).toMatchObject({ conversationId: found })
})

// The search for earlier discussions is still running when the user asks for a new one. Founding
// waits for it and stops when it finds something; a second click then founds the group all the
// same.
it('shows a discussion that is found late before another one is founded', async () => {
  let answer = (_conversations: unknown[]) => {}
  im.conversations.refresh.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  im.groups.create.mockResolvedValue({ groupId: 9 })
  im.groups.update.mockResolvedValue(null)
  const { chatPage } = await openHost()
  await choose('安然', '周岚')
  await button('发起讨论').trigger('click')
  answer([conversation('7', groupName)])
  await flushPromises()
  expect(im.groups.create).not.toHaveBeenCalled()
  expect(message.info).toHaveBeenCalledWith(expect.stringContaining('已找到之前的讨论'))
  expect(button('进入已有讨论')).toBeDefined()
  await button('发起讨论').trigger('click')
  expect((await chatPage()).props().conversation).toMatchObject({ groupId: '9' })
})

it('goes straight to a named person, or offers the others', async () => {
  // The store takes the ERP id, so 2 leads to chat user 102.
  const { chatPage } = await openHost(2)
  expect((await chatPage()).props().conversation).toMatchObject({ userId: '102' })
  // Nobody has the id 99, so the whole list is offered, here without any record.
  useBusinessChatStore().open(null, 99)
  await flushPromises()
  expect(message.info).toHaveBeenCalledWith('该员工当前无法联系，请从通讯录选择其他同事')
  expect(colleagues()).toHaveLength(3)
})

// Directory and connection are both missing, and each has its own retry button, the connection's
// first. Reloading the directory brings the colleagues back, but the message button stays disabled
// until there is a client again.
it('says what is missing and offers to try again', async () => {
  vi.mocked(listChatContacts).mockRejectedValueOnce(new Error('down'))
  client.value = null
  const { session } = await openHost()
  expect(body.text()).toContain('通讯录暂时无法加载')
  expect(body.text()).toContain('暂时无法连接聊天服务')
  const [connect, reload] = body.findAll('button').filter((each) => /重\s?试/.test(each.text()))
  await connect!.trigger('click')
  expect(session.retry).toHaveBeenCalled()
  await reload!.trigger('click')
  await flushPromises()
  await choose('安然')
  expect(button('发消息').attributes('disabled')).toBeDefined()
  client.value = im
  await nextTick()
  expect(button('发消息').attributes('disabled')).toBeUndefined()
})

// The token changes while the group is being founded. That clears the store's intent, and the
// answer that arrives afterwards must neither rename the group nor open the chat page.
it('ends with the session, and a late answer changes nothing', async () => {
  let answer = (_group: unknown) => {}
  im.groups.create.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { host } = await openHost()
  await choose('安然', '周岚')
  await button('发起讨论').trigger('click')
  useUserStore().adoptToken('next')
  expect(useBusinessChatStore().intent).toBeNull()
  answer({ groupId: 9 })
  await flushPromises()
  expect(im.groups.update).not.toHaveBeenCalled()
  expect(host.findComponent(ChatPage).exists()).toBe(false)
})
