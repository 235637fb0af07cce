/*
 * Plays the service against a real client and checks what becomes of chat messages, signals and
 * read receipts in both directions. A test replaces `service.reply` to choose the answer to each
 * frame, or `service.script` to answer a request, moves time on with `service.pass`, and lets work
 * under way finish with `settled`. It then compares the frames on the sockets, the events and the
 * stored records. The outgoing half follows an entry through storing, sending, repeating and
 * settling; the rest covers incoming frames, alone and in bursts.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { CHAT, chatFrame, ME, newMessage, PEER, scriptEachTest, service, settled } from './scripted'
import type { PlainObject } from './values'

scriptEachTest()
beforeEach(() => service.connect())

const stored = async (id: string) => (await service.client.messages.getMany([id]))[0]
/**
 * Looks through all sockets, so what left before a reconnection counts too. An id appears once for
 * each attempt, and signals are included because they also travel as "msg".
 */
const sentIds = () => service.sockets.flatMap((socket) => socket.framesOf('msg').map(({ fp }) => fp))
/** The service takes chat messages without a word. */
const ignoreMessages = () => {
  // The old function is kept so that a login, for example, is still answered. Signals are "msg"
  // frames as well and go unanswered too.
  const { reply } = service
  service.reply = (frame) => (frame.op === 'msg' ? undefined : reply(frame))
}

describe('a message of this user', () => {
  it('gets its place from the acknowledgement, and counts as read', async () => {
    service.reply = ({ fp }) => ({ op: 'ack', fp, seq: 1 })
    // `send` resolves with the record as it was stored before the acknowledgement, hence "sending"
    // although the answer gives number 1 at once.
    expect(await service.client.messages.send(newMessage('m'))).toMatchObject({
      sdkStatus: 'sending',
      senderId: ME,
    })
    await settled()
    expect(await stored('m')).toMatchObject({ sdkStatus: 'sent', seq: '1' })
    // `saveNumbered` raises the read mark to the highest number among this user's own messages,
    // here 1.
    expect(await service.client.conversations.list()).toMatchObject([
      { maxSeq: '1', readSeq: '1', targetId: PEER },
    ])
    // The stored copy has a number by now, so `storeAndSend` refuses the id before it writes
    // anything.
    await expect(service.client.messages.send(newMessage('m'))).rejects.toThrow('message_already_confirmed')
  })

  it('leaves in the order of writing, also after a reload in between', async () => {
    service.socketNow.break()
    // Steps of 5 modulo 12 give m0, m5, m10, m3 and so on, each of the twelve once. Neither the
    // order of ids nor that of their numbers can pass for the order of writing.
    const ids = Array.from({ length: 12 }, (_, i) => `m${(i * 5) % 12}`)
    await Promise.all(ids.map((id) => service.client.messages.send(newMessage(id))))
    expect(sentIds()).toEqual([])
    // The table of waiting entries goes with the client. The new one has just the store to rebuild
    // it from, where `restoreOutbound` sorts by `sendTime`.
    await service.client.dispose()
    const reloaded = service.newClient()
    await reloaded.connect(service.session())
    await settled()
    expect(sentIds()).toEqual(ids)
    await reloaded.dispose()
  })

  it('leaves once and after those that waited, when it is written while the client signs in', async () => {
    ignoreMessages()
    const write = (id: string) => void service.client.messages.send(newMessage(id))
    service.socketNow.break()
    write('waited')
    const { reply } = service
    service.reply = (frame) => {
      // At this moment the login is not answered yet, so the message can be stored but `outbound`
      // does not send it.
      if (frame.op === 'login') write('during')
      return reply(frame)
    }
    service.client.on('connectionState', ({ state }) => {
      if (state !== 'connected') return
      write('after')
      const signal = { route: 'sig.typing', targetId: PEER, clientMessageId: 'signal' }
      // With messages ignored, the signal gets no acknowledgement; the empty handler keeps a later
      // rejection from failing the run as unhandled.
      service.client.request('sendSignal', signal).catch(() => {})
    })
    // Long enough to reconnect, but short of the 3,000 ms after which a first attempt is repeated,
    // so a doubled id would be a real double sending.
    await service.pass(2_000)
    // The signal overtakes "during" and "after" because a signal is not stored, while a chat
    // message must be saved before it enters the table.
    expect(sentIds()).toEqual(['waited', 'signal', 'during', 'after'])
  })

  it('carries the service’s time, however wrong the clock of its device is', async () => {
    const { reply } = service
    const ahead = 3 * 60_000
    service.reply = (frame) => ({ ...reply(frame), sm: service.time - ahead })
    // The test sends nothing itself in these six seconds; the client has to learn the time from
    // answers to frames of its own.
    await service.pass(6_000)
    const { sendTime } = await service.client.messages.send(newMessage('m'))
    expect([Number(sendTime), service.client.now()]).toEqual([service.time - ahead, service.time - ahead])
  })

  it('is sent five times, and failed when the service does not have it', async () => {
    ignoreMessages()
    await service.client.messages.send(newMessage('m'))
    const times = [service.time]
    while (times.length < 5) {
      await service.pass(250)
      if (sentIds().length > times.length) times.push(service.time)
    }
    // The wait after an attempt is 3,000 ms times its number, at most times 3: 3,000, 6,000, 9,000
    // and 9,000 again, which adds up to 27,000 for the fifth.
    expect(times.map((time) => time - times[0])).toEqual([0, 3_000, 9_000, 18_000, 27_000])
    // The fifth attempt is given 9,000 ms as well, until 36,000. This stops at 35,750, just before
    // the entry counts as exhausted.
    await service.pass(8_750)
    expect(await stored('m')).toMatchObject({ sdkStatus: 'sending' })
    // At 36,000 a synchronisation is requested, and from 36,250 on the message may be marked
    // failed once none is running. The clock ends at 36,750.
    await service.pass(1_000)
    expect(await stored('m')).toMatchObject({ sdkStatus: 'failed' })

    expect(await service.client.messages.retry('m')).toMatchObject({ sdkStatus: 'sending' })
    // The retry starts with a new count of attempts; the old entry, with its five used up, would
    // not have been sent again.
    expect(sentIds()).toHaveLength(6)
  })

  it('arrives in the end, however often the line breaks after every other one', async () => {
    service.socketNow.break()
    const ids = Array.from({ length: 12 }, (_, i) => `m${i}`)
    for (const id of ids) await service.client.messages.send(newMessage(id))
    const { reply } = service
    // Counts the acknowledgements on the present connection. Two for each connection means that
    // twelve messages need six of them, so m10 and m11 are sent more than the five times allowed.
    // They arrive because `sendQueued` sets the attempts back after a connection that delivered
    // something.
    let taken = 0
    service.reply = (frame) => {
      if (frame.op !== 'msg') return reply(frame)
      if (taken === 2) return undefined
      // The break waits for `settled`, so that the second acknowledgement is handled before the
      // line goes.
      if (++taken === 2) void settled().then(() => service.socketNow.break())
      return { op: 'ack', fp: frame.fp, seq: Number(frame.fp!.slice(1)) + 1 }
    }
    service.client.on('connectionState', ({ state }) => (taken = state === 'connected' ? 0 : taken))
    await service.pass(20_000)
    expect((await service.client.messages.cachedPage(CHAT)).map(({ sdkStatus }) => sdkStatus)).toEqual(
      ids.map(() => 'sent'),
    )
  })

  it('is sent when a synchronisation finds it, though no acknowledgement ever came', async () => {
    ignoreMessages()
    await service.client.messages.send(newMessage('m'))
    // All five attempts are over at 27,000 ms, but the entry is not given up before 36,000. The
    // service's copy is scripted in between.
    await service.pass(30_000)
    service.script['chat/conversation/cloud/cursor-list'] = () => [
      { conversationId: CHAT, userId: PEER, maxSeq: 1 },
    ]
    service.script['chat/msg/pullBatch'] = () => ({
      [CHAT]: {
        conversationId: CHAT,
        coveredFromSeqExclusive: 0,
        coveredToSeqInclusive: 1,
        nextSeq: 1,
        serverMinSeq: 0,
        serverMaxSeq: 1,
        messages: [{ ...newMessage('m'), senderId: ME, seq: 1 }],
      },
    })
    // Brings the clock to 37,000 ms, past the point where the exhausted entry asks for a
    // synchronisation, which then finds number 1.
    await service.pass(7_000)
    expect(await stored('m')).toMatchObject({ sdkStatus: 'sent', seq: '1' })
    // A further 20 seconds without a new frame show that the confirmed entry is not sent again.
    const sent = sentIds().length
    await service.pass(20_000)
    expect(sentIds()).toHaveLength(sent)
  })

  it.each<[string, PlainObject]>([
    ['messages.deleteForCurrentUser', { clientMessageIds: ['m'] }],
    ['messages.deleteLocal', { clientMessageIds: ['m'] }],
    ['conversations.delete', {}],
  ])('never leaves when %s took it away before', async (name, args) => {
    service.socketNow.break()
    await service.client.messages.send(newMessage('m'))
    // A second conversation proves that the queue does leave after the reconnection. Its id has to
    // fit the receiver, or `checkOutgoing` refuses the message.
    await service.client.messages.send(newMessage('kept', { conversationId: 'si_5_8', receiverId: '8' }))
    await service.client.request(name, { conversationId: CHAT, ...args })
    await service.pass(5_000)
    expect(sentIds()).toEqual(['kept'])
  })

  it('is not sent again once it is deleted, and the service learns of that', async () => {
    ignoreMessages()
    await service.client.messages.send(newMessage('m'))
    await service.client.messages.deleteForCurrentUser(CHAT, ['m'])
    expect(service.requestsTo('chat/msg/delete')).toEqual([])
    // Without the deletion, the message would be repeated after 3,000 and 9,000 ms, both within
    // this time.
    await service.pass(12_000)
    expect(sentIds()).toEqual(['m'])
    expect(service.requestsTo('chat/msg/delete')).toHaveLength(1)
  })

  it('cannot be deleted for everybody before it has arrived', async () => {
    ignoreMessages()
    await service.client.messages.send(newMessage('m'))
    await expect(service.client.messages.deleteForAll(CHAT, ['m'])).rejects.toThrow('message_not_sent')
  })

  it('counts as handed over once it is stored, whatever becomes of the session', async () => {
    let leaving = Promise.resolve()
    // `storeAndSend` emits this event after saving and before sending, so the session ends exactly
    // between the two. The message must then come from the store at the next connection.
    service.client.on('messageChanged', () => (leaving = service.client.disconnect()))
    expect(await service.client.messages.send(newMessage('m'))).toMatchObject({ sdkStatus: 'sending' })
    await leaving
    await service.connect()
    expect(sentIds()).toEqual(['m'])
  })

  it('keeps the reason when it is refused', async () => {
    service.reply = ({ fp }) => ({ op: 'reject', fp, d: { reason: '对方已把你拉入黑名单' } })
    await service.client.messages.send(newMessage('m'))
    await settled()
    // The stored reason is the client's own wording for the code: it has 将 where the service wrote
    // 把.
    expect(await stored('m')).toMatchObject({
      sdkStatus: 'failed',
      failureCode: 'message_recipient_blocked',
      failureReason: '对方已将你拉入黑名单',
    })
    // `send` had resolved before the refusal came, so the failure is reported as an event instead
    // of a rejection.
    expect(service.payloads('runtimeError')).toMatchObject([{ code: 'message_recipient_blocked' }])
  })

  // Each row spoils one property of a valid message. With receiver 8, for instance, the
  // conversation id no longer matches the one computed from the two users.
  it.each<[PlainObject, string]>([
    [{ clientMsgId: ' ' }, 'invalid_argument'],
    [{ contentType: 'evt.read' }, 'invalid_message_type'],
    [{ contentType: 'img', content: '{"url":"file:///etc/passwd"}' }, 'invalid_attachment_content'],
    [{ receiverId: null }, 'invalid_argument'],
    [{ receiverId: '8' }, 'invalid_message_identity'],
    [{ senderId: PEER }, 'invalid_message_identity'],
    [{ seq: '3' }, 'message_already_confirmed'],
  ])('is refused with %j', async (more, code) => {
    await expect(service.client.messages.send(newMessage('m', more))).rejects.toThrow(code)
    // The checks run before `saveMessage`, so a refused message leaves no record behind.
    expect(await stored('m')).toBeUndefined()
  })
})

describe('signals', () => {
  const signal = { route: 'sig.typing', targetId: PEER, clientMessageId: 's' }
  const send = (more: PlainObject = {}) => service.client.request('sendSignal', { ...signal, ...more })

  it('answer with the acknowledgement, or fail without one', async () => {
    expect(await send()).toEqual({})
    ignoreMessages()
    // The expectation is attached before time passes, so the rejection already has a handler when
    // it happens. The id can be used again because the acknowledged entry has left the table.
    const unanswered = expect(send()).rejects.toMatchObject({ code: 'ack_timeout', recoverable: true })
    await expect(send()).rejects.toThrow('duplicate_request')
    // Signals have the same five attempts and run out at 36,000 ms, but are rejected right there,
    // without asking a synchronisation.
    await service.pass(37_000)
    await unanswered
  })

  it.each<[PlainObject, string]>([
    [{ route: 'evt.group.mention' }, 'invalid_signal_route'],
    [{ targetId: ' ' }, 'invalid_argument'],
  ])('are refused with %j', async (more, code) => {
    await expect(send(more)).rejects.toThrow(code)
  })

  it('without acknowledgement need a connection', async () => {
    expect(await send({ qos: false })).toBeNull()
    service.socketNow.break()
    await expect(send({ qos: false })).rejects.toThrow('not_connected')
  })
})

describe('receipts', () => {
  beforeEach(async () => {
    let seq = 0
    // Text messages get a number; other frames are acknowledged without one, so that they use up
    // none.
    service.reply = ({ fp, d }) => ({ op: 'ack', fp, ...(d.type === 'txt' && { seq: ++seq }) })
    for (const id of ['a', 'b', 'c']) await service.client.messages.send(newMessage(id))
    await settled()
  })

  // With a, b and c numbered 1 to 3, a receipt up to 2 leaves c as sent. One from this user says
  // nothing about the peer, and one whose `fromUid` differs from its sender is ignored.
  it.each([
    [{ f: PEER }, ['read', 'read', 'sent']],
    [{ f: ME, t: PEER }, ['sent', 'sent', 'sent']],
    [{ f: PEER, d: { type: 'evt.read', content: { fromUid: '8', readSeq: 2 } } }, ['sent', 'sent', 'sent']],
  ])('mark what the peer has read: %j', async (more, expected) => {
    service.socketNow.bring({ op: 'msg', fp: 'r', d: { type: 'evt.read', content: { readSeq: 2 } }, ...more })
    await settled()
    const messages = await service.client.messages.getMany(['a', 'b', 'c'])
    expect(messages.map(({ sdkStatus }) => sdkStatus)).toEqual(expected)
  })

  it('that came before the acknowledgement are looked up after it', async () => {
    const { reply } = service
    service.reply = ({ op }) => (op === 'msg' ? undefined : { op: 'pong' })
    await service.client.messages.send(newMessage('d'))
    service.socketNow.bring({ op: 'msg', f: PEER, fp: 'r', d: { type: 'evt.read', content: { readSeq: 4 } } })
    await settled()
    // The earlier function counts on from 3. The repeated attempt after 3,000 ms therefore gets
    // number 4, the one the receipt named while "d" had none.
    service.reply = reply
    const before = service.payloads('syncState').length
    await service.pass(3_000)
    expect(await stored('d')).toMatchObject({ seq: '4' })
    expect(service.payloads('syncState').length).toBeGreaterThan(before)
  })

  it('tell the peer what this user has read, unless that is unwanted', async () => {
    const receipts = () => service.socketNow.framesOf('msg').filter(({ d }) => d.type === 'evt.read')
    const read = { conversationId: CHAT, readSequence: '3' }
    await service.client.request('conversations.markRead', { ...read, sendReadReceipt: false })
    expect(receipts()).toEqual([])
    await service.client.request('conversations.markRead', read)
    expect(receipts()).toMatchObject([{ t: PEER, d: { content: { fromUid: ME, toUid: PEER, readSeq: 3 } } }])
  })
})

describe('a received message', () => {
  it('is stored, announced and only then acknowledged', async () => {
    service.socketNow.bring(chatFrame(1))
    // Checked without waiting, while the message is not stored yet: an acknowledgement here would
    // be too early.
    expect(service.socketNow.framesOf('ack')).toEqual([])
    await settled()
    expect(await stored('peer-1')).toMatchObject({ conversationId: CHAT, seq: '1', sdkStatus: 'sent' })
    expect(service.payloads('incomingMessage')).toMatchObject([{ clientMsgId: 'peer-1' }])
    expect(service.socketNow.framesOf('ack')).toMatchObject([{ t: PEER, fp: 'peer-1' }])
  })

  it.each(['messages.clear', 'conversations.delete'])(
    'stays away when it comes again after %s',
    async (name) => {
      service.socketNow.bring(chatFrame(1))
      await settled()
      await service.client.request(name, { conversationId: CHAT })
      service.socketNow.bring(chatFrame(1))
      await settled()
      // The second copy is acknowledged as well, although it is not stored again.
      expect(service.socketNow.framesOf('ack')).toHaveLength(2)
      expect(await stored('peer-1')).toBeUndefined()
      const listed = await service.client.conversations.list()
      expect(listed).toMatchObject(name === 'messages.clear' ? [{ lastMessage: null, minSeq: '1' }] : [])
    },
  )

  it('between other people is refused, and takes no other with it', async () => {
    service.socketNow.bring(chatFrame(1))
    service.socketNow.bring(chatFrame(2, 'stray', { t: '8' }))
    service.socketNow.bring(chatFrame(3))
    await settled()
    expect(service.socketNow.framesOf('ack').map(({ fp }) => fp)).toEqual(['peer-1', 'peer-3'])
    expect(service.payloads('runtimeError')).toMatchObject([{ code: 'invalid_message_identity' }])
  })

  it.each([
    ['a jump in the sequence', JSON.stringify({ v: 2, t: ME, ...chatFrame(4) })],
    ['a frame that was cut short', JSON.stringify(chatFrame(2)).slice(0, 40)],
  ])('after %s the missing ones are fetched', async (_, frame) => {
    service.socketNow.bring(chatFrame(1))
    await service.pass(2_000)
    // Taken after a pause, so that any synchronisation caused by the first message is not counted.
    const before = service.payloads('syncState').length
    // Number 2 follows 1 directly and must not cause a synchronisation. Number 4 then does: it
    // lies 2 beyond the highest known but brings one message, so 3 is missing. The shortened frame
    // is no valid JSON and names no number at all.
    service.socketNow.bring(chatFrame(2))
    await service.pass(2_000)
    expect(service.payloads('syncState')).toHaveLength(before)
    service.socketNow.bring(frame)
    await service.pass(2_000)
    expect(service.payloads('syncState').length).toBeGreaterThan(before)
  })
})

describe('frames that arrive together', () => {
  const frames = {
    message: chatFrame(2),
    acknowledgement: { op: 'ack', fp: 'mine', seq: 1 },
    receipt: { op: 'msg', f: PEER, fp: 'r', qos: true, d: { type: 'evt.read', content: { readSeq: 1 } } },
    signal: { op: 'msg', f: PEER, fp: 's', qos: true, d: { type: 'sig.typing' } },
  }

  // The first is taken at once; only those behind it wait together.
  it.each<(keyof typeof frames)[][]>([
    [['signal', 'message', 'acknowledgement', 'receipt']],
    [['acknowledgement', 'message', 'receipt', 'signal']],
    [['acknowledgement', 'message', 'signal', 'receipt']],
    [['acknowledgement', 'signal', 'message', 'receipt']],
  ])('are all handled: %j', async (order) => {
    // The acknowledgement of "mine" is one of the frames brought by hand, so the scripted service
    // must not give its own.
    ignoreMessages()
    const signals = vi.fn()
    service.client.on('signal', signals)
    await service.client.messages.send(newMessage('mine'))
    for (const name of order) service.socketNow.bring(frames[name])
    await settled()
    expect(await stored('peer-2')).toMatchObject({ seq: '2' })
    // "read" needs both frames: the receipt covers number 1, which "mine" has just from its
    // acknowledgement.
    expect(await stored('mine')).toMatchObject({ seq: '1', sdkStatus: 'read' })
    expect(signals).toHaveBeenCalledOnce()
    const acknowledged = service.socketNow.framesOf('ack').map(({ fp }) => fp)
    // Sorted, because the order of the answers is not what counts here. The acknowledgement for
    // "mine" is not itself acknowledged.
    expect(acknowledged.toSorted()).toEqual(['peer-2', 'r', 's'])
  })
})
