/*
 * Drives a connected client against a scripted service and checks what callers get back and what
 * stays in the local store. A test puts a handler under a path in `service.script`, calls the
 * client by request name or through its typed groups, then looks at the answer, the requests
 * recorded or the messages still shown. Pushed messages come in through `service.socketNow`, and
 * `settled()` lets the client finish with them before anything is read. Handlers are looked up by
 * path and can be swapped in the middle of a test, so the order of assignment and call decides
 * which answer a request meets.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { unreadOf } from './codecs'
import { deferred } from './promises'
import { Answer, CHAT, chatFrame, ME, newMessage, PEER, scriptEachTest, service, settled } from './scripted'
import type { PlainObject } from './values'

scriptEachTest()
// The arrow hands back what `connect` returns, so a promise is awaited before the test body
// starts.
beforeEach(() => service.connect())

const request = (name: string, args?: PlainObject) => service.client.request(name, args)

describe('an answer', () => {
  const INFO = 'app/user/setting/info'
  // An envelope with code 200 is unwrapped to its data, while a body without one is the data
  // itself. The id 9007199254740993 is 2^53 + 1, which a JavaScript number would round to ...992,
  // so it has to come out as text. An empty 204 gives null rather than a parsing failure.
  it.each<[number, unknown, unknown]>([
    [200, '{"code":200,"data":null}', null],
    [200, '{"userId":9007199254740993}', { userId: '9007199254740993' }],
    [204, '', null],
  ])('of %d %s gives its data', async (status, body, expected) => {
    service.script[INFO] = () => new Answer(status, body)
    expect(await request('preferences.get')).toEqual(expected)
  })

  // A failure code inside a 200 answer becomes `server_500`, and a code that is no whole number
  // makes the answer invalid. HTML is invalid under 200, but under 502 the status decides and the
  // failure is recoverable. In the 404 row the body's own message must not replace the error's
  // message.
  it.each<[number, unknown, PlainObject]>([
    [
      200,
      '{"code":500,"msg":"余额不足"}',
      { code: 'server_500', serverMessage: '余额不足', recoverable: false },
    ],
    [200, '{"code":"2.5"}', { code: 'invalid_http_response' }],
    [200, '<html>', { code: 'invalid_http_response' }],
    [502, '<html>', { code: 'http_502', recoverable: true }],
    [404, '{"message":"not_found"}', { code: 'http_404', message: 'http_404', recoverable: false }],
  ])('of %d %s fails', async (status, body, expected) => {
    service.script[INFO] = () => new Answer(status, body)
    await expect(request('preferences.get')).rejects.toMatchObject(expected)
  })

  it.each<[string, Answer]>([
    ['status', new Answer(401, 'Unauthorized')],
    ['code', new Answer(200, { code: 40101 })],
    ['mark', new Answer(200, { code: 200, isUnlogin: true })],
  ])('that says by its %s that the token is old is asked for again with a new one', async (_, refusal) => {
    // Only the first token is refused, so a repeat with the next one succeeds. Two requests run
    // into the refusal together, and the count of 2 shows that they share one renewal; a renewal
    // for each would make it 3.
    service.script[INFO] = ({ token }) => (token === 'token-1' ? refusal : { messageNotify: 1 })
    const answers = await Promise.all([request('preferences.get'), request('preferences.get')])
    expect(answers).toEqual([{ messageNotify: 1 }, { messageNotify: 1 }])
    expect(service.tokens).toBe(2)

    // Now a fresh token is refused too. The request has to give up with an error and the
    // connection state has to say so, instead of fetching tokens without end.
    service.script[INFO] = () => refusal
    await expect(request('preferences.get')).rejects.toThrow('authentication_required')
    expect(service.client.getConnectionState()).toBe('authenticationRequired')
  })
})

it('has no more than 128 requests under way', async () => {
  service.script['app/user/setting/info'] = () => new Promise(() => {})
  // The handler never answers, so these 128 keep their places. The rejection is expected right
  // where each request is made, because disconnecting later fails them all and an unwatched
  // rejection would be reported as unhandled.
  const waiting = Array.from({ length: 128 }, () => expect(request('preferences.get')).rejects.toThrow())
  await settled()
  await expect(request('preferences.get')).rejects.toThrow('request_limit')
  await service.client.disconnect()
  await Promise.all(waiting)
})

describe('lists', () => {
  // `from` is included and `to` is not. With equal bounds the result is empty, which is how page 3
  // of 200 rows comes out: `rows(200, 200)`.
  const rows = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, i) => ({ userId: `${from + i}` }))
  const page = (size: number, pageNum: string) =>
    rows((Number(pageNum) - 1) * 100, Math.min(size, Number(pageNum) * 100))

  // With a total, 100 + 100 + 50 rows reach 250 after three requests. Without one, 99 rows on page
  // 2 show that the list of 199 has ended. Exactly 200 rows take a third request, since a full
  // second page can't tell that it was the last.
  it.each([
    ['with a total', (n: string) => ({ rows: page(250, n), total: 250 }), 250, 3],
    ['until a page is short', (n: string) => page(199, n), 199, 2],
    ['until a page is empty', (n: string) => page(200, n), 200, 3],
  ])('are read page by page %s', async (_, answer, length, pages) => {
    service.script['app/friend/list'] = ({ query }) => answer(query.pageNum)
    expect(await service.client.contacts.refresh()).toHaveLength(length)
    expect(service.requestsTo('app/friend/list')).toHaveLength(pages)
  })

  it('are read by their cursor', async () => {
    // The first request carries no cursor and gets row 0 with a pointer onwards. The second sends
    // it back and gets row 1 without `hasMore`, which ends the reading.
    service.script['app/group/member/cursor-list'] = ({ query }) =>
      query.cursor ? { list: rows(1, 2) } : { list: rows(0, 1), hasMore: true, nextCursor: 'next' }
    expect(await service.client.groups.members({ groupId: '9' })).toEqual([{ userId: '0' }, { userId: '1' }])
  })
})

describe('with messages in the store', () => {
  beforeEach(async () => {
    // These become `peer-1` to `peer-3`, which the tests below name, and so later arrivals start
    // at sequence 4.
    for (const seq of [1, 2, 3]) service.socketNow.bring(chatFrame(seq, `Bestellung ${seq}`))
    await settled()
  })
  const shown = async () =>
    (await service.client.messages.cachedPage(CHAT)).map(({ clientMsgId }) => clientMsgId)

  it('reads, finds and counts them', async () => {
    const { messages } = service.client
    // The result follows the order asked for, not the sequence, and an unknown id is left out
    // without an error.
    expect((await messages.getMany(['peer-3', 'none', 'peer-1'])).map(({ seq }) => seq)).toEqual(['3', '1'])
    // A page of one before sequence 3 holds 2, the nearest below the bound, not 1, the oldest.
    expect((await messages.cachedPage(CHAT, 1, '3')).map(({ seq }) => seq)).toEqual(['2'])
    expect(await messages.searchConversations({ query: 'BESTELLUNG' })).toMatchObject([
      { conversationId: CHAT, count: 3, latestMessage: { seq: '3' } },
    ])
    await expect(messages.getMany([''])).rejects.toThrow('invalid_argument')
    await expect(messages.cachedPage(CHAT, 1001)).rejects.toThrow('invalid_page_size')
  })

  // `beforeSequence` includes its own number here: with 2, `peer-2` goes as well and only `peer-3`
  // is left.
  it.each<[string, PlainObject, string[]]>([
    ['messages.deleteLocal', { clientMessageIds: ['peer-2'] }, ['peer-1', 'peer-3']],
    ['messages.clearLocalBySender', { senderId: PEER, beforeSequence: 2 }, ['peer-3']],
    ['messages.clearLocal', {}, []],
    ['messages.clear', {}, []],
    ['messages.deleteForAll', { clientMessageIds: ['peer-1'] }, ['peer-2', 'peer-3']],
    ['conversations.delete', {}, []],
  ])('%s removes them here', async (name, args, left) => {
    await request(name, { conversationId: CHAT, ...args })
    expect(await shown()).toEqual(left)
  })

  it.each([
    ['messages.clear', 'chat/conversation/clear'],
    ['conversations.hide', 'chat/conversation/hide'],
    ['conversations.delete', 'chat/conversation/delete'],
  ])('%s keeps what is said before its answer is here', async (name, path) => {
    // Makes a handler that delivers the messages and lets the client store them before it answers,
    // so they arrive while the request is still under way.
    const arrivals =
      (...seqs: number[]) =>
      async () => {
        for (const seq of seqs) service.socketNow.bring(chatFrame(seq))
        await settled()
      }
    // Hiding leaves the messages in place, whereas clearing and deleting take away the first
    // three.
    const emptied = name === 'conversations.hide' ? ['peer-1', 'peer-2', 'peer-3'] : []

    service.script[path] = arrivals(4)
    await request(name, { conversationId: CHAT })
    expect(await shown()).toEqual([...emptied, 'peer-4'])
    expect(await service.client.conversations.list()).toMatchObject([{ maxSeq: '4', lastMessageTime: '4' }])
    // After hiding, all four messages are still unread; after the other two only the late one
    // counts.
    expect((await service.client.conversations.list()).map(unreadOf)).toEqual([emptied.length ? '4' : '1'])

    // The service had this one before it emptied the conversation.
    service.script['chat/conversation/cloud/info'] = () => ({ conversationId: CHAT, minSeq: 5, maxSeq: 5 })
    // A `minSeq` of 5 covers message 5 itself, so clearing and deleting leave nothing to show
    // although it came in during the request. Hiding keeps both late messages.
    service.script[path] = arrivals(5)
    await request(name, { conversationId: CHAT })
    expect(await shown()).toEqual(emptied.length ? [...emptied, 'peer-4', 'peer-5'] : [])
    // Deleting removes the conversation's entry too, while a cleared one stays listed without
    // messages.
    expect(await service.client.conversations.list()).toHaveLength(name === 'conversations.delete' ? 0 : 1)
  })

  it('hides a conversation until something new is said', async () => {
    await service.client.conversations.hide(CHAT)
    expect(await service.client.conversations.list()).toEqual([])
    expect(await request('conversations.list', { includeHidden: true })).toMatchObject([
      { conversationId: CHAT },
    ])
    service.socketNow.bring(chatFrame(4))
    await settled()
    expect(await service.client.conversations.list()).toMatchObject([{ conversationId: CHAT }])
  })

  it('pins and mutes a conversation only when told to', async () => {
    // An update that names no change gives null and sends no request.
    expect(await service.client.conversations.update(CHAT, {})).toBeNull()
    expect(service.requestsTo('chat/conversation/update')).toEqual([])
    await service.client.conversations.update(CHAT, { pinned: true })
    expect(await service.client.conversations.list()).toMatchObject([{ isPinned: 1, receiveMsgOpt: 0 }])
  })

  it('keeps a pin that a list asked for before doesn’t know', async () => {
    const LIST = 'chat/conversation/cloud/cursor-list'
    const late = deferred<unknown>()
    // The list is asked for before the pin and held open, so its answer describes an older state
    // than the one the user has set.
    service.script[LIST] = () => late.promise
    service.resume()
    await settled()
    await service.client.conversations.update(CHAT, { pinned: true })
    // Replaced before the late answer is let go, so that a list asked for afterwards already
    // carries the pin.
    service.script[LIST] = () => [{ conversationId: CHAT, isPinned: 1 }]
    late.resolve([{ conversationId: CHAT }])
    await service.pass(500)
    expect(await service.client.conversations.list()).toMatchObject([{ isPinned: 1 }])
  })

  it('revokes a message, also when only the answer was lost', async () => {
    service.reply = ({ fp }) => ({ op: 'ack', fp, seq: 4 })
    await service.client.messages.send(newMessage('mine'))
    await settled()
    const REVOKE = 'chat/msg/revoke'
    service.script[REVOKE] = () => new Answer(504, {})
    await expect(service.client.messages.revoke('mine')).rejects.toThrow('http_504')
    // Without its handler the path no longer answers 504, so the same revocation can be repeated
    // and goes through.
    delete service.script[REVOKE]
    await service.client.messages.revoke('mine')
    expect(await service.client.messages.getMany(['mine'])).toMatchObject([
      { sdkStatus: 'revoked', revokeInfo: { operatorId: ME } },
    ])
    // For a message already marked as revoked the call gives null, even with the 504 back in
    // place.
    service.script[REVOKE] = () => new Answer(504, {})
    expect(await service.client.messages.revoke('mine')).toBeNull()
  })
})

describe('an ended group', () => {
  const ended = { conversationId: 'g_9', conversationType: 2, groupId: '9' }
  beforeEach(async () => {
    const event = { version: 1, eventId: 'l1', groupId: '9', state: 'dissolved' }
    // The event is given out only to a reader starting from version 0; a later question gets an
    // empty list, so the reading comes to an end.
    service.script['app/group/lifecycle/sync'] = ({ query }) => ({
      items: query.afterVersion === '0' ? [event] : [],
    })
    // Asked only so that the client learns of the group's end; its own failure doesn't matter
    // here.
    await request('groups.ensureActive', { groupId: '9' }).catch(() => {})
  })

  it('takes no messages and no changes, but can be read', async () => {
    const message = newMessage('m', { ...ended, receiverId: null })
    await expect(service.client.messages.send(message)).rejects.toThrow('group_inactive')
    await expect(service.client.groups.update({ groupId: '9', name: 'x' })).rejects.toThrow('group_inactive')
    // Emptied after the refused calls, so that the check below speaks of `markRead` alone.
    service.requests.length = 0
    expect(await service.client.conversations.markRead('g_9', '1')).toBeNull()
    expect(service.requests).toEqual([])
  })

  it.each([
    ['the service knows its end', undefined],
    ['the service has forgotten its end', new Answer(200, { code: 500, msg: '群生命周期事件不存在' })],
  ])('can be put away when %s', async (_, refusal) => {
    // Without a refusal the service confirms the group as hidden in a newer version, 2. With one
    // it answers code 500, and hiding has to succeed all the same.
    service.script['app/group/lifecycle/handle'] = () =>
      refusal ?? { version: 2, eventId: 'l1', groupId: '9', state: 'dissolved', visibility: 'hidden' }
    await service.client.conversations.hide('g_9')
    expect(await service.client.conversations.list()).toEqual([])
  })
})

it('tells how far an upload has come, refuses what is too large, and can be called off', async () => {
  const progress = vi.fn()
  service.client.on('uploadProgress', progress)
  const file = { name: 'a.txt', size: 2, data: new Blob(['hi']) }
  service.script['oss/upload'] = () => ({ ossId: '1' })
  expect(await service.client.attachments.upload(file, 'tag')).toEqual({ ossId: '1' })
  expect(progress).toHaveBeenCalledWith({ clientTag: 'tag', sent: 2, total: 2 })
  // 101 << 20 is 105,906,176 bytes, above the limit of 104,857,600. The blob still holds two
  // bytes, so it is the stated size that is judged.
  await expect(service.client.attachments.upload({ ...file, size: 101 << 20 })).rejects.toThrow('100 MiB')

  service.script['oss/upload'] = () => new Promise(() => {})
  // The rejection is expected before the cancellation is sent, so it is already being watched when
  // the upload fails.
  const cancelled = expect(service.client.attachments.upload(file, 'tag')).rejects.toThrow(
    'request_cancelled',
  )
  await request('attachments.cancel', { clientTag: 'tag' })
  await cancelled
})

// Each row spoils one field: an id other than the `1` asked for, a `file:` address, or a life of
// 121 seconds. All end in the same error.
it.each([
  ['another attachment', { attachmentId: '2', url: 'https://a.example', expiresInSeconds: 60 }],
  ['no web address', { attachmentId: '1', url: 'file:///a', expiresInSeconds: 60 }],
  ['a long life', { attachmentId: '1', url: 'https://a.example', expiresInSeconds: 121 }],
])('refuses access to an attachment that has %s', async (_, answer) => {
  service.script['oss/attachment/access'] = () => answer
  const args = { conversationId: CHAT, clientMessageId: 'm', attachmentId: '1' }
  await expect(service.client.attachments.refreshAccess(args)).rejects.toThrow(
    'invalid_attachment_access_response',
  )
})
