/*
 * Drives the synchroniser through a client that talks to a scripted service, and checks both what
 * ends up in the local store and which requests were made on the way. A shared map from
 * conversation id to newest sequence number stands for the service's state; the scripted list and
 * pull answers read it at the moment of each request, so a test changes the service by changing
 * the map. Tests that need a failure, a delay or an odd answer replace a script entry, often by
 * wrapping the earlier one. Most then refresh or let time pass, and look at the recorded requests,
 * the emitted events or the cached messages.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import {
  Answer,
  CHAT,
  chatFrame,
  ME,
  newMessage,
  PEER,
  scriptEachTest,
  service,
  settled,
  type ScriptedRequest,
} from './scripted'
import type { PlainObject } from './values'

const LIST = 'chat/conversation/cloud/cursor-list'
const PULL = 'chat/msg/pullBatch'
/** What the service holds: the last message of each conversation. */
let conversations: Record<string, number>

/**
 * The lower bound is exclusive and the upper inclusive, so a range holds max minus min messages,
 * and one with equal bounds asks for no messages, just for events after afterEventSeq.
 */
interface Range {
  conversationId: string
  minSeqExclusive: number
  maxSeqInclusive: number
  limit: number
  afterEventSeq: number
}
const rangesOf = ({ body }: ScriptedRequest) => body.ranges as Range[]

/**
 * Sequence and send time are the same number, so lastMessageTime tells which message is the newest
 * one stored. serverMaxSeq comes from the map rather than from the range, and may therefore lie
 * above what was asked for. The event cursor is handed back unchanged: no events are ever pending
 * here.
 */
function pageOf({
  conversationId,
  minSeqExclusive: from,
  maxSeqInclusive,
  limit,
  afterEventSeq,
}: Range): PlainObject {
  // From 0 to 250 with a limit of 100 this gives 100: messages 1 to 100 and hasMore true. From 250
  // to 250 it gives 250, no messages and hasMore false.
  const to = Math.min(maxSeqInclusive, from + limit)
  return {
    conversationId,
    coveredFromSeqExclusive: from,
    coveredToSeqInclusive: to,
    nextSeq: to,
    serverMinSeq: 0,
    serverMaxSeq: conversations[conversationId],
    hasMore: to < maxSeqInclusive,
    messages: Array.from({ length: to - from }, (_, i) => ({
      ...newMessage(`${conversationId}#${from + i + 1}`, { conversationId }),
      senderId: PEER,
      seq: from + i + 1,
      sendTime: from + i + 1,
    })),
    mutationPage: {
      conversationId,
      coveredFromEventSeqExclusive: afterEventSeq,
      coveredToEventSeqInclusive: afterEventSeq,
      nextEventSeq: afterEventSeq,
      serverMaxEventSeq: afterEventSeq,
      events: [],
    },
  }
}

scriptEachTest()
// The map is replaced before each test, and the scripts look it up when called, so later additions
// or a whole new map take effect without scripting again.
beforeEach(() => {
  conversations = { [CHAT]: 250 }
  service.script[LIST] = () =>
    Object.entries(conversations).map(([conversationId, maxSeq]) => ({
      conversationId,
      userId: PEER,
      maxSeq,
    }))
  service.script[PULL] = (request) =>
    Object.fromEntries(rangesOf(request).map((range) => [range.conversationId, pageOf(range)]))
})

const refresh = () => service.client.conversations.refresh()
/**
 * Counts what is stored locally, not what the service has. The limit of 1000 lies well above the
 * 250 or so messages used here, so the count isn't cut off.
 */
const count = async (conversationId: string) =>
  (await service.client.messages.cachedPage(conversationId, 1000)).length

it('shows the newest messages first and then fetches all others, once', async () => {
  await service.connect()
  await refresh()
  // The conversation has nothing to show at first, so fetchLatest takes the newest hundred, 150 to
  // 250. catchUp then starts at the lowest gap: 0 brings messages up to 100, and the next request
  // starts at 100. The upper bound stays 250 while the page size limits each answer.
  const pulls = service.requestsTo(PULL).flatMap(rangesOf)
  expect(
    pulls.slice(0, 3).map(({ minSeqExclusive, maxSeqInclusive }) => [minSeqExclusive, maxSeqInclusive]),
  ).toEqual([
    [150, 250],
    [0, 250],
    [100, 250],
  ])
  expect(await count(CHAT)).toBe(250)

  service.requests.length = 0
  await refresh()
  // A conversation without gaps is still asked about, with an empty range, because its events
  // could have moved on.
  expect(service.requestsTo(PULL).flatMap(rangesOf)).toMatchObject([
    { minSeqExclusive: 250, maxSeqInclusive: 250 },
  ])
})

it('announces the list before it has fetched any message', async () => {
  const pullsBefore: number[] = []
  service.client.on('conversationsChanged', (list) => {
    // An empty list proves nothing about the order, so the first list with a conversation in it is
    // what counts.
    if (list.length) pullsBefore.push(service.requestsTo(PULL).length)
  })
  await service.connect()
  await refresh()
  expect(pullsBefore[0]).toBe(0)
})

it('begins with the conversation on the screen, and asks for twenty at a time', async () => {
  await service.connect()
  await refresh()
  for (let i = 10; i < 45; i++) conversations[`si_5_${i}`] = 1
  // This refresh gives the 35 new conversations their first messages. Without it the last refresh
  // would begin with single pulls for each of them, and the batches of 20 and 16 (35 and CHAT)
  // would not stand alone.
  await refresh()
  await service.client.request('setActiveConversation', { conversationId: 'si_5_30' })
  service.requests.length = 0
  await refresh()
  const pulls = service.requestsTo(PULL).map(rangesOf)
  expect(pulls.map((ranges) => ranges.length)).toEqual([20, 16])
  expect(pulls[0][0].conversationId).toBe('si_5_30')
})

it('does not let one broken conversation hold up the others', async () => {
  conversations = { si_5_1: 3, si_5_2: 3, si_5_3: 3 }
  const { [PULL]: pull } = service.script
  service.script[PULL] = async (request) => {
    const pages = (await pull(request)) as Record<string, PlainObject>
    // The page covers up to 3 but names 99 as the next sequence. Such a failure is kept aside
    // while the remaining conversations are saved, and thrown at the end of the run; hence refresh
    // rejects although the other two have their messages.
    if (pages.si_5_2) pages.si_5_2.nextSeq = 99
    return pages
  }
  await service.connect()
  await expect(refresh()).rejects.toThrow('invalid_message_page')
  expect([await count('si_5_1'), await count('si_5_2'), await count('si_5_3')]).toEqual([3, 0, 3])
})

it.each(['conversations.hide', 'conversations.delete'])(
  'shows a conversation again that got a message after %s, while nobody was there',
  async (name) => {
    await service.connect()
    await refresh()
    await service.client.request(name, { conversationId: CHAT })
    // No frame announces message 251, so the higher maxSeq in the list is the sole sign of it
    // after reconnecting.
    conversations[CHAT] = 251
    await service.client.disconnect()
    await service.connect()
    expect(await refresh()).toMatchObject([{ conversationId: CHAT, lastMessageTime: '251' }])
    expect(service.events).not.toContainEqual(['runtimeError', expect.anything()])
  },
)

it('fetches at once what this user wrote elsewhere before hiding the conversation there, and counts it as read', async () => {
  await service.connect()
  await refresh()
  await service.client.conversations.markRead(CHAT, '250')
  const { [PULL]: pull } = service.script
  // With the conversation missing from the list, the store still believes in 250 and asks for 250
  // to 250. That page reports serverMaxSeq 252, which makes catchUp go round once more for 251 and
  // 252. Both are the user's own, so countOwnAsRead lifts the read mark from 250 to 252.
  service.script[LIST] = () => []
  service.script[PULL] = async (request) => {
    const pages = (await pull(request)) as Record<string, { messages: PlainObject[] }>
    for (const message of pages[CHAT].messages) Object.assign(message, { senderId: ME, receiverId: PEER })
    return pages
  }
  conversations[CHAT] = 252
  expect(await refresh()).toMatchObject([{ readSeq: '252', maxSeq: '252', lastMessageTime: '252' }])
})

it('is tried again after a failure, though nothing else happens', async () => {
  const { [PULL]: pull } = service.script
  service.script[PULL] = () => new Answer(500, {})
  await service.connect()
  expect(service.payloads('syncState').at(-1)).toEqual({ state: 'failed', errorCode: 'http_500' })
  // The service works again before time passes, and nobody calls refresh: the messages can only
  // come from the job's own new attempt.
  service.script[PULL] = pull
  await service.pass(5_250)
  await expect.poll(() => count(CHAT)).toBe(250)
})

it.each([
  [
    'the service tells of a change',
    () => service.socketNow.bring(chatFrame(0, '', { d: { type: 'evt.changed' }, seq: undefined })),
  ],
  [
    'the connection comes back',
    async () => {
      service.socketNow.break()
      await service.pass(1_500)
    },
  ],
  ['the page is shown again', () => service.resume()],
])('looks again when %s while it runs', async (_, happen) => {
  await service.connect()
  await refresh()
  let answer = () => {}
  const { [LIST]: list } = service.script
  const listed = [{ conversationId: CHAT, maxSeq: 250 }]
  // Holds the list answer back until answer() is called, and then resolves with the old list. The
  // running pass thus cannot learn of si_5_9, which appears while it waits.
  service.script[LIST] = () => new Promise((resolve) => (answer = () => resolve(listed)))
  const running = refresh()
  await settled()
  conversations.si_5_9 = 1
  await happen()
  await settled()
  service.script[LIST] = list
  answer()
  await running
  // Zero here shows that the held run missed the new conversation, so the message found below must
  // come from a further run.
  expect(await count('si_5_9')).toBe(0)
  await service.pass(250)
  await expect.poll(() => count('si_5_9')).toBe(1)
})

describe('the conversation list', () => {
  it('comes as a whole from older services', async () => {
    const { [LIST]: list } = service.script
    // A 404 on the first page makes fetchConversations turn to the list without cursors; on a
    // later page it would be thrown.
    service.script[LIST] = () => new Answer(404, 'Not found')
    service.script['chat/conversation/cloud/list'] = list
    await service.connect()
    expect(await refresh()).toMatchObject([{ conversationId: CHAT }])
  })

  // In the first case page one moves the cursor from empty to "c", and page two names "c" again,
  // which would otherwise go on until the round limit.
  it.each([
    ['the same cursor', { rows: [], hasMore: true, nextCursor: 'c' }, 'invalid_paginated_response'],
    ['no cursor', { rows: [], hasMore: true }, 'invalid_paginated_response'],
    ['no list', { rows: 'none' }, 'invalid_paginated_response'],
  ])('that brings %s again and again is refused', async (_, answer, code) => {
    service.script[LIST] = () => answer
    await service.connect()
    await expect(refresh()).rejects.toThrow(code)
  })
})

describe('groups', () => {
  const SYNC = 'app/group/lifecycle/sync'
  const ACK = 'app/group/lifecycle/ack'
  const left = (version: number, groupId: string) => ({
    version,
    eventId: `l${version}`,
    groupId,
    state: 'left',
  })

  it('that ended elsewhere end here, and the service learns that it was heard', async () => {
    // The service's conversation list doesn't contain g_9, so the lifecycle item alone has to
    // bring it into the local one.
    service.script[SYNC] = ({ query }) =>
      query.afterVersion === '0' ? { items: [left(3, '9')], hasMore: true } : { items: [] }
    await service.connect()
    expect(await service.client.conversations.list()).toMatchObject([
      { conversationId: 'g_9', groupLifecycle: { state: 'left' } },
      { conversationId: CHAT },
    ])
    expect(service.requestsTo(ACK).map(({ body }) => body)).toEqual([{ eventIds: ['l3'] }])
  })

  it('are asked for again after five seconds when the answer makes no sense', async () => {
    // Two groups share version 4, which contradicts itself. The synchroniser swallows lifecycle
    // failures, so its own run doesn't fail and isn't what brings the new request.
    service.script[SYNC] = () => ({ items: [left(4, '9'), left(4, '8')] })
    await service.connect()
    const before = service.requestsTo(SYNC).length
    service.script[SYNC] = () => ({ items: [] })
    await service.pass(5_250)
    expect(service.requestsTo(SYNC).length).toBeGreaterThan(before)
  })

  it('that come back in words nobody knows do not hold up the others', async () => {
    service.script['chat/conversation/cloud/info'] = ({ query }) => ({
      ...query,
      conversationType: 2,
      maxSeq: 1,
    })
    // The unknown state comes first, at version 3, so the entry for group 8 at version 4 shows
    // that it blocks nothing behind it.
    const rejoined = { ...left(3, '9'), state: 'rejoined' }
    service.script[SYNC] = ({ query }) => ({
      items: query.afterVersion === '0' ? [rejoined, left(4, '8')] : [],
    })
    await service.connect()
    const standing = (await service.client.conversations.list()).flatMap(({ groupLifecycle: lifecycle }) =>
      lifecycle ? [[lifecycle.groupId, lifecycle.state]] : [],
    )
    expect(Object.fromEntries(standing)).toEqual({ 8: 'left', 9: 'active' })
  })

  it('that this user leaves do not hide what happened to others before', async () => {
    await service.connect()
    service.script['app/group/member/exit'] = () => left(8, '9')
    // Leaving group 9 answers with version 8 while version 7, about group 6, has not been fetched
    // yet. If that answer moved the version cursor to 8, this filter would return nothing and
    // group 6 would never show as ended.
    service.script[SYNC] = ({ query }) => ({
      items: [left(7, '6'), left(8, '9')].filter(({ version }) => version > Number(query.afterVersion)),
    })
    await service.client.groups.leave({ groupId: '9' })
    const endedGroups = async () =>
      (await service.client.conversations.list()).flatMap(({ groupId, groupLifecycle }) =>
        groupLifecycle ? [groupId] : [],
      )
    await expect.poll(async () => (await endedGroups()).toSorted()).toEqual(['6', '9'])
  })
})

it('sends deletions in portions, again after a failure, and only once', async () => {
  await service.connect()
  await refresh()
  const DELETE = 'chat/msg/delete'
  service.script[DELETE] = () => new Answer(503, {})
  const ids = Array.from({ length: 250 }, (_, i) => `${CHAT}#${i + 1}`)
  for (const portion of [ids.slice(0, 100), ids.slice(100, 200), ids.slice(200)]) {
    await service.client.messages.deleteForCurrentUser(CHAT, portion)
  }
  // The messages vanish locally at once, although the service has refused each deletion so far.
  expect(await count(CHAT)).toBe(0)
  service.requests.length = 0
  delete service.script[DELETE]
  await service.pass(5_000)
  await service.pass(10_000)
  // The list has to match exactly, so a portion sent twice during the two waits would fail the
  // test just as a missing one would.
  expect(service.requestsTo(DELETE).map(({ body }) => (body.clientMsgIds as string[]).length)).toEqual([
    100, 100, 50,
  ])
})

it.each([
  ['for good', 403, 1],
  ['for now', 500, 3],
])('sends the other deletions although one is refused %s', async (_, code, attempts) => {
  await service.connect()
  await refresh()
  const DELETE = 'chat/msg/delete'
  // The refusal travels in the body of an HTTP 200 answer, so it is the code there that decides
  // between giving up after one attempt (403) and trying again (500).
  service.script[DELETE] = ({ body }) =>
    body.conversationId === 'g_9' ? new Answer(200, { code, msg: '你已不是群成员' }) : null
  await service.client.messages.deleteForCurrentUser('g_9', ['lost'])
  await settled()
  await service.client.messages.deleteForCurrentUser(CHAT, [`${CHAT}#1`])
  await service.pass(5_250)
  const told = service.requestsTo(DELETE).map(({ body }) => body.conversationId)
  expect(told.filter((id) => id === CHAT)).toHaveLength(1)
  expect(told.filter((id) => id === 'g_9')).toHaveLength(attempts)
})
