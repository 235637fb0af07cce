/*
 * Lets several signed-in tabs act on one `TestChat` and checks what each of them shows afterwards.
 * Before each test a new chat starts, and persons 1, 2 and 3 get the tabs `anna`, `bo` and `cai`;
 * further people or devices come from `openTab`. What has to travel from one tab to another is
 * polled, while the result of a finished call is often read directly in the tab that made it. The
 * order of steps matters within a test, since later ones build on the messages, roles and
 * friendships left by earlier ones.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { singleConversationId } from './config'
import { TestBrowser, TestChat, type TestTab } from './testing'
import type { PlainObject } from './values'

const SUPPLIER = 101

let chat: TestChat
let anna: TestTab
let bo: TestTab
let cai: TestTab

/**
 * Each call makes a new browser, so `openTab(1)` in a test is a second device of the person behind
 * `anna`.
 */
const openTab = (personId: number) => chat.newTab(new TestBrowser(personId)).open()

beforeEach(async () => {
  chat = new TestChat()
  // The chat has to be running before the tabs open against it.
  await chat.start()
  ;[anna, bo, cai] = await Promise.all([openTab(1), openTab(2), openTab(3)])
})
afterEach(() => chat.end())

async function message(tab: TestTab, id: string) {
  // An unknown or deleted id yields undefined, which the tests use to check that a message is
  // gone.
  const [found] = await tab.client.messages.getMany([id])
  return found
}
/**
 * Reads the status again until it matches or the poll times out. The matcher that follows has to
 * be awaited, or the test would run on without it.
 */
const statusAt = (tab: TestTab, id: string) => expect.poll(async () => (await message(tab, id))?.sdkStatus)
const conversation = async (tab: TestTab, id: string) =>
  (await tab.client.conversations.list()).find(({ conversationId }) => conversationId === id)

/**
 * The creator isn't among `memberUserIds`, so the group has three members.
 */
async function newGroup(): Promise<string> {
  const memberUserIds = [bo.userId, cai.userId]
  const { groupId } = (await anna.client.groups.create({ memberUserIds })) as { groupId: string }
  await anna.client.groups.update({ groupId, name: '排产小组' })
  // The name comes from the second call, so seeing it in each tab shows that both the group and
  // its update have arrived. Only then do the tests speak in it.
  for (const tab of [anna, bo, cai]) {
    await expect.poll(async () => (await conversation(tab, `g_${groupId}`))?.name).toBe('排产小组')
  }
  return groupId
}

it('shows read, revoked and deleted messages on every device', async () => {
  const phone = await openTab(1)
  const id = singleConversationId(anna.userId, bo.userId)
  const sent = await Promise.all(['one', 'two', 'three', 'four'].map((text) => anna.say(bo, text)))
  const [one, two, three, four] = sent.map((entry) => entry.clientMsgId) as [string, string, string, string]
  // The phone belongs to `anna`, so its side of the chat is the one with `bo`.
  for (const tab of [bo, phone])
    await expect.poll(async () => (await tab.shown(tab === bo ? anna : bo)).length).toBe(4)
  // Four messages came in unread for `bo`, hence '0'. For their sender they count as read, on the
  // phone too, hence '4'.
  expect((await conversation(bo, id))?.readSeq).toBe('0')
  expect((await conversation(phone, id))?.readSeq).toBe('4')

  // Reading up to 4 covers the last message, and the sender sees that on both devices.
  await bo.client.conversations.markRead(id, '4')
  for (const tab of [anna, phone]) await statusAt(tab, four).toBe('read')

  await anna.client.messages.revoke(two)
  for (const tab of [bo, phone]) await statusAt(tab, two).toBe('revoked')
  expect((await message(bo, two))?.revokeInfo).toMatchObject({ operatorId: anna.userId })

  await anna.client.messages.deleteForAll(id, [three])
  // Message three goes for everyone, message one only for `anna`, and so for her phone but not for
  // `bo`.
  await anna.client.messages.deleteForCurrentUser(id, [one])
  for (const tab of [bo, phone]) await statusAt(tab, three).toBeUndefined()
  await expect
    .poll(async () => {
      // Inside the poll, so that each try asks the service again before it looks.
      await phone.client.conversations.refresh()
      return message(phone, one)
    })
    .toBeUndefined()
  // Three is missing, the revoked two keeps its place, and one is still there because only the
  // other side deleted it. The numbers aren't closed up.
  expect(await bo.shown(anna)).toEqual([`1 ${one}`, `2 ${two}`, `4 ${four}`])

  // 130 seconds are ten more than the 2 minutes that the expected message names as the limit for
  // revoking.
  chat.skip(130_000)
  await expect(anna.client.messages.revoke(four)).rejects.toMatchObject({
    serverMessage: expect.stringContaining('2 分钟'),
  })
  await anna.client.messages.clear(id)
  expect(await anna.shown(bo)).toEqual([])
  // Clearing concerns only the one who clears: the same three entries remain on the other side.
  expect(await bo.shown(anna)).toHaveLength(3)
})

it('lets only members with a voice speak in a group', async () => {
  const groupId = await newGroup()
  const { setMembersMuted, setAdministrators, updateGovernance, transferOwnership, members } =
    anna.client.groups
  const boOnly = { groupId, memberUserIds: [bo.userId] }

  await setMembersMuted({ ...boOnly, muted: true, durationMinutes: 10 })
  // The call resolves although the service refuses the message; the refusal shows in the status.
  // The id is the person's number and the text, so this one is '2: muted'.
  await bo.say(groupId, 'muted')
  await statusAt(bo, '2: muted').toBe('failed')
  await setMembersMuted({ ...boOnly, muted: false })
  // With the whole group silenced, only a role still gives a voice: `bo` gets through as
  // administrator, `cai` as a plain member doesn't. Both settings are awaited before the two
  // speak.
  await updateGovernance({ groupId, allPersonProhibitMsg: true })
  await setAdministrators({ ...boOnly, enabled: true })
  await Promise.all([bo.say(groupId, 'administrator'), cai.say(groupId, 'member')])
  await statusAt(bo, '2: administrator').toBe('sent')
  await statusAt(cai, '3: member').toBe('failed')
  await statusAt(anna, '2: administrator').toBe('sent')

  // Refused while `cai` is a plain member; the group is handed over to the same person only
  // afterwards.
  await expect(cai.client.groups.update({ groupId, name: '我的群' })).rejects.toMatchObject({
    code: 'server_403',
  })
  await transferOwnership({ groupId, memberUserId: cai.userId })
  // Three different roles: the new owner, the administrator from before, and the former owner.
  expect((await members({ groupId })).map(({ memberRole }) => memberRole)).toEqual([0, 1, 2])
})

it('ends a group for those who leave, and begins it anew for those who come back', async () => {
  const groupId = await newGroup()
  const id = `g_${groupId}`
  await anna.say(groupId, 'before')
  await statusAt(bo, '1: before').toBe('sent')

  await bo.client.groups.leave({ groupId })
  // Read without polling, since `leave` takes over the lifecycle in its answer before it returns.
  expect((await conversation(bo, id))?.groupLifecycle?.state).toBe('left')
  // Unlike a muted member's message, this one is rejected at once instead of being kept as failed.
  await expect(bo.say(groupId, 'too late')).rejects.toMatchObject({ code: 'group_inactive' })
  await anna.say(groupId, 'meanwhile')

  await anna.client.groups.invite({ groupId, memberUserIds: [bo.userId] })
  await expect.poll(async () => (await conversation(bo, id))?.groupLifecycle?.state).toBe('active')
  await anna.say(groupId, 'again')
  // Waiting for the later message first gives the check below its meaning: 'meanwhile' was sent
  // earlier and still isn't there.
  await statusAt(bo, '1: again').toBe('sent')
  expect(await message(bo, '1: meanwhile')).toBeUndefined()

  await anna.client.groups.remove({ groupId, memberUserIds: [cai.userId] })
  await expect.poll(async () => (await conversation(cai, id))?.groupLifecycle?.state).toBe('removed')
  // The group has ended for `cai`, so hiding goes through its lifecycle event and not through the
  // usual request.
  await cai.client.conversations.hide(id)
  expect(await conversation(cai, id)).toBeUndefined()

  await anna.client.groups.disband({ groupId })
  await expect.poll(async () => (await conversation(bo, id))?.groupLifecycle?.state).toBe('dissolved')
})

it('lets administrators decide who joins a closed group', async () => {
  const groupId = await newGroup()
  const dong = await openTab(4)
  await anna.client.groups.updateGovernance({ groupId, groupingVerification: true })
  const invitation = { groupId, memberUserIds: [dong.userId] }
  // The expected text asks for a reason for the invitation. The same invitation goes through below
  // once it has an `applicationReason`.
  await expect(bo.client.groups.invite(invitation)).rejects.toMatchObject({ serverMessage: '请填写邀请理由' })
  await bo.client.groups.invite({ ...invitation, applicationReason: '负责贴片' })

  const { rows } = (await anna.client.groupApplications.list({ groupId })) as { rows: PlainObject[] }
  // The applicant is the invited person, not `bo`, who sent the invitation. Status 0 is what a
  // request has before anyone decides.
  expect(rows).toMatchObject([{ applicantUid: dong.userId, applyReason: '负责贴片', applyStatus: 0 }])
  // The one open request also shows on the conversation of the group's owner.
  await expect.poll(async () => (await conversation(anna, `g_${groupId}`))?.applyGroup).toBe(1)
  await anna.client.groupApplications.approve({ groupId, applicantUserId: dong.userId })
  await expect.poll(async () => (await conversation(dong, `g_${groupId}`))?.name).toBe('排产小组')
})

it('keeps strangers and blocked people from writing until they are friends', async () => {
  const stranger = await openTab(SUPPLIER)
  await stranger.say(anna, 'hello')
  await statusAt(stranger, '101: hello').toBe('failed')
  expect(await message(stranger, '101: hello')).toMatchObject({ failureCode: 'message_relationship_denied' })

  const found = (await stranger.client.contacts.search('admin')) as PlainObject
  // The request is complete but for the capability, so the two attempts below differ in that
  // alone: a made-up one is refused, the one from the search is accepted.
  const request = { userId: found.userId, srcFrom: '0', source: 0 }
  await expect(
    stranger.client.contacts.requestFriend({ ...request, discoveryCapability: 'guessed' }),
  ).rejects.toMatchObject({ code: 'server_403' })
  await stranger.client.contacts.requestFriend({ ...request, discoveryCapability: found.discoveryCapability })
  const [waiting] = await anna.client.contacts.requests()
  await anna.client.contacts.accept(waiting)
  // Sends the failed message again under its old id, so the other side gets '101: hello' and no
  // second copy under a new id.
  await stranger.client.messages.retry('101: hello')
  await statusAt(anna, '101: hello').toBe('sent')

  // They are friends by now, so the next refusal comes from the block, which its different
  // `failureCode` confirms.
  await anna.client.contacts.block({ userId: stranger.userId })
  await stranger.say(anna, 'blocked')
  await statusAt(stranger, '101: blocked').toBe('failed')
  expect(await message(stranger, '101: blocked')).toMatchObject({ failureCode: 'message_recipient_blocked' })
  await anna.client.contacts.unblock({ userId: stranger.userId })
  await stranger.client.messages.retry('101: blocked')
  await statusAt(anna, '101: blocked').toBe('sent')
})

it('keeps attachments for those who may see them', async () => {
  const data = new Blob(['物料,数量\r\n显示屏,200\r\n'], { type: 'text/csv' })
  const file = { name: '来料.csv', size: data.size, mimeType: data.type, data }
  const { ossId, url } = (await anna.client.attachments.upload(file)) as { ossId: string; url: string }
  const content = JSON.stringify({ ossId, url, name: file.name, mime: data.type, size: data.size })
  const { conversationId, clientMsgId } = await anna.say(bo, 'file', { contentType: 'file', content })
  await statusAt(bo, clientMsgId).toBe('sent')

  // After a day the address from the upload no longer serves, so `resolve` has to fetch a new one,
  // and does so exactly once.
  chat.skip(24 * 3_600_000)
  const access = { conversationId, clientMessageId: clientMsgId, attachmentId: ossId }
  const refreshUrl = vi.fn(async () => {
    const { url } = (await bo.client.attachments.refreshAccess(access)) as { url: string }
    return url
  })
  const object = { scope: bo.userId, objectId: ossId, variant: 'original', url, refreshUrl }
  const shown = await bo.client.media.resolve(object)
  expect(refreshUrl).toHaveBeenCalledOnce()
  // Compares the text actually fetched, so a well-formed address that leads elsewhere would fail
  // here.
  expect(await (await fetch(shown.url)).text()).toBe(await data.text())
  // The same request that worked for `bo` is refused for someone outside the conversation.
  await expect(cai.client.attachments.refreshAccess(access)).rejects.toMatchObject({ code: 'server_403' })

  await bo.client.request('favorites.add', { messageId: clientMsgId })
  const { rows } = await bo.client.request<{ rows: PlainObject[] }>('favorites.list')
  expect(rows).toMatchObject([{ type: 'file', fingerprint: clientMsgId }])
  // Removed by the id of the favourite's own row, while it was added by the id of the message.
  await bo.client.request('favorites.remove', { id: rows[0]!.id })
  expect(await bo.client.request('favorites.list')).toMatchObject({ rows: [] })
})
