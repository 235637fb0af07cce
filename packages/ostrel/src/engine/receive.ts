/*
 * Works through the frames that have arrived for a client and turns them into stored messages,
 * settled sends, events and requests to synchronise. `receiveIncoming` takes a batch from the
 * shared `client.incoming`, `handle` deals with its failures, and `receive` chooses what to do by
 * the frame's `op`. A batch is either one frame or a run of chat messages, which keeps the order
 * of arrival. Acknowledgements go out only after the work on a batch has succeeded, so what failed
 * is not confirmed. The epoch is passed all the way down, and work for an epoch that is over is
 * given up.
 */
import type { ImClient } from './client'
import { normalizeReceivedMessage } from './codecs'
import { AUTHENTICATION_FAILURE_CODES, groupConversationId, singleConversationId } from './config'
import { check, toOstrelError } from './errors'
import { acknowledgementFrame, parseFrame, rejectionError, type ImFrame, type ImSignalFrame } from './frames'
import { compare, smallInteger, toInt64Text } from './integers'
import { decode, encode } from './json'
import { forgetConfirmed, saveNumbered, sendQueued, settleOutbound } from './outbound'
import { markReadByPeer } from './pages'
import { pause } from './promises'
import type { ImMessage } from './records'
import { changed, changedDuringBurst, flushDeletions, requestLifecycles, requestSync } from './sync'
import { plainObject, textOf, type PlainObject } from './values'

/** Chat messages that arrive in a row are stored together; one by one, a burst would outlast the service's patience. */
const MAX_BATCH = 50
/** How long listeners may keep the page busy before it gets a turn. */
const BUSY_MS = 8

/** Handles what has arrived, strictly in order, until nothing is left. */
export async function receiveIncoming(client: ImClient, epoch: number): Promise<void> {
  // Checked anew after every pause, so frames that were added meanwhile are handled in the same
  // run, and a change of epoch ends it.
  while (client.epoch === epoch && client.incoming.length) {
    const frames = takeNext(client)
    if (frames.length) await handle(client, epoch, frames)
    await pause()
  }
  // A burst may leave an announcement owing; it is made once the queue is empty.
  if (client.epoch === epoch && client.announcementDue) client.background(changed(client))
}

/** The next frame, or as many chat messages as follow one another. */
function takeNext(client: ImClient): ImFrame[] {
  const { incoming } = client
  const frames: ImFrame[] = []
  const start = client.adapter.now()
  // Reading the frames counts towards the time as well, so a batch can end after 8 ms with fewer
  // than 50 messages.
  while (incoming.length && frames.length < MAX_BATCH && client.adapter.now() - start < BUSY_MS) {
    const next = incoming[0]
    const frame = typeof next === 'string' ? readFrame(client, next) : next
    if (frame && frames.length && !isChatMessage(frame)) {
      // Put back in its parsed form, so it isn't parsed again on the next turn. Two messages
      // followed by an ack give a batch of two, then a batch with the ack alone.
      incoming[0] = frame
      break
    }
    // Unreadable text leaves the queue as well; otherwise it would block everything behind it.
    incoming.shift()
    if (frame) frames.push(frame)
    if (frame && !isChatMessage(frame)) break
  }
  return frames
}

function readFrame(client: ImClient, text: string): ImFrame | null {
  try {
    return parseFrame(decode(text))
  } catch (failure) {
    client.error(failure)
    // It may have been a message that was cut short.
    if (toOstrelError(failure).code === 'invalid_json') client.scheduleSync()
    return null
  }
}

async function handle(client: ImClient, epoch: number, frames: ImFrame[]): Promise<void> {
  // Remembered before the work starts, to tell afterwards whether the failure belongs to a
  // connection that has been replaced.
  const { connection } = client
  try {
    await receive(client, frames, epoch)
  } catch (failure) {
    // What the lost connection brought comes again.
    if (client.epoch !== epoch || client.connection !== connection) return
    // One bad message would fail the whole batch, so each is tried alone. A recoverable failure
    // isn't split up; it is reported and a synchronisation is scheduled.
    if (frames.length > 1 && !toOstrelError(failure).recoverable) {
      for (const frame of frames) await handle(client, epoch, [frame])
      return
    }
    client.error(failure)
    if (frames[0].op === 'msg') client.scheduleSync()
  }
}

/** One frame, or several chat messages. */
async function receive(client: ImClient, frames: ImFrame[], epoch: number): Promise<void> {
  client.guard(epoch)
  // Looking at the first frame is enough, because a longer batch holds nothing but chat messages.
  const [frame] = frames
  const { op, d } = frame
  // Login, kick and a refused login are handled in any state. Everything after the state check is
  // dropped until the client is connected.
  if (op === 'login.ok') return receiveLogin(client, d)
  if (op === 'kick') return receiveKick(client, d)
  if (op === 'err' && isLoginRefused(d)) return client.loginRefused()
  if (client.state !== 'connected') return
  if (op === 'ack' || op === 'reject' || op === 'err') {
    return settleOutbound(client, epoch, idOf(frame), frame, op === 'ack' ? null : rejectionError(d))
  }
  if (op !== 'msg') return

  const { connection } = client
  if (isChatMessage(frame)) await receiveChatMessages(client, epoch, frames.map(signalOf))
  else await receiveSignal(client, epoch, signalOf(frame))
  // The epoch may have ended during the work above, so it is checked again before anything is
  // acknowledged.
  const { session } = client.guard(epoch)
  // A new connection hasn't logged in yet; the service sends again what it has no acknowledgement for.
  if (client.connection !== connection) return
  for (const received of frames) {
    const id = idOf(received)
    // Frames without `qos` or an id need no answer. The first one that can't be sent ends the
    // loop.
    if (received.qos && id && !client.trySend(acknowledgementFrame(session, received, id))) return
  }
}

/**
 * An empty `fp` still wins over `cid` here, which is why `messageOf` falls back to `cid` once
 * more.
 */
function idOf(frame: ImFrame): string {
  return frame.fp ?? frame.cid ?? ''
}

function signalOf(frame: ImFrame): ImSignalFrame {
  const { type, content, meta } = frame.d
  return { ...frame, route: textOf(type), content: plainObject(content), meta: plainObject(meta) }
}

/**
 * The dot matters: `evt.read` is no chat message, whereas a type such as `txt`, or none at all, is
 * one. A lifecycle notice is recognised by its content, whatever its type.
 */
function isChatMessage({ op, d }: ImFrame): boolean {
  return op === 'msg' && !/^(sig|evt|cmd)\./.test(textOf(d.type)) && !isLifecycleNotice(d.content)
}

function isLifecycleNotice(content: unknown): boolean {
  return plainObject(content).route === 'ntf.group.lifecycle'
}

function isLoginRefused({ isUnlogin, errorCode }: PlainObject): boolean {
  return isUnlogin === true || AUTHENTICATION_FAILURE_CODES.includes(smallInteger(errorCode, -1))
}

function receiveLogin(client: ImClient, { code }: PlainObject): void {
  // A missing or unreadable code becomes -1 and so counts as a refusal.
  if (toInt64Text(code, '-1') !== '0') return client.loginRefused()
  // A repeated login answer must not send the queue and request everything a second time.
  if (client.state === 'connected') return
  client.loggedIn()
  sendQueued(client)
  requestSync(client)
  requestLifecycles(client)
  client.background(flushDeletions(client))
}

function receiveKick(client: ImClient, { code }: PlainObject): void {
  if (['1', '2', '3'].includes(textOf(code))) client.requireAuthentication()
  else client.background(client.authenticate())
}

async function receiveSignal(client: ImClient, epoch: number, signal: ImSignalFrame): Promise<void> {
  if (signal.route.startsWith('sig.')) {
    client.emit('signal', signal)
    return
  }
  // The receipt is applied before the event goes out, so listeners find the messages already
  // marked. It needs no synchronisation afterwards, unlike other control signals.
  if (signal.route === 'evt.read') await receiveReadReceipt(client, epoch, signal)
  client.emit('controlSignal', signal)
  if (isLifecycleNotice(signal.content)) requestLifecycles(client)
  else if (signal.route !== 'evt.read') requestSync(client)
}

async function receiveChatMessages(client: ImClient, epoch: number, frames: ImSignalFrame[]): Promise<void> {
  const { userId } = client.guard(epoch).session
  const records = frames.map((frame) => messageOf(frame, userId, client.adapter.now()))
  const saved = await saveNumbered(client, epoch, records)
  // Announced only after saving; entries that came back as null are skipped. The user's own
  // message, returning with a sequence, is thereby confirmed and no longer needs to be kept for
  // sending.
  await announceEach(client, epoch, saved, (message) => {
    client.emit('messageChanged', message)
    client.emit('incomingMessage', message)
    if (message.senderId === userId && message.seq) forgetConfirmed(client, message.clientMsgId)
  })
  await client.during(epoch, changedDuringBurst(client))
}

async function announceEach(
  client: ImClient,
  epoch: number,
  messages: (ImMessage | null)[],
  announce: (message: ImMessage) => void,
): Promise<void> {
  let busySince = client.adapter.now()
  for (const message of messages) {
    if (message) announce(message)
    // With listeners that take 3 ms each, the pause comes after the third message, at 9 ms. The
    // clock starts again after the pause, so the waiting isn't counted.
    if (client.adapter.now() - busySince < BUSY_MS) continue
    await client.during(epoch, pause())
    busySince = client.adapter.now()
  }
}

function messageOf(frame: ImSignalFrame, userId: string, now: number): ImMessage {
  const { meta, t: target } = frame
  const isGroup = frame.tk === 'group'
  // In a group the sender is looked for in `meta.group`, then in `meta`, and `frame.f` is the last
  // resort.
  const groupSender = textOf(plainObject(meta.group).senderId) || textOf(meta.senderId)
  const senderId = (isGroup && groupSender) || frame.f
  // A message between two people must have this user at one end, or it would be stored under a
  // conversation that isn't theirs.
  check(isGroup || senderId === userId || target === userId, 'invalid_message_identity')
  return normalizeReceivedMessage({
    conversationId: isGroup ? groupConversationId(target) : singleConversationId(senderId, target),
    clientMsgId: idOf(frame) || frame.cid,
    senderId,
    receiverId: isGroup ? null : target,
    groupId: isGroup ? target : null,
    seq: frame.seq,
    contentType: frame.route || 'unknown',
    content: encode(frame.content),
    ex: encode(meta),
    sendTime: frame.sm ?? now,
    quote: meta.quote,
    senderName: meta.senderName,
    senderAvatar: meta.senderAvatar,
  })
}

/** The peer has read this user's messages up to a sequence. */
async function receiveReadReceipt(client: ImClient, epoch: number, frame: ImSignalFrame): Promise<void> {
  const { session, store } = client.guard(epoch)
  const { userId } = session
  const { content } = frame
  const reader = textOf(content.fromUid) || frame.f
  const owner = textOf(content.toUid) || frame.t
  // A missing sequence becomes -1 and fails the last condition below, while 0 is accepted.
  const sequence = toInt64Text(content.readSeq, '-1')
  // Group receipts and the user's own reading are passed over, as is a receipt whose named reader
  // differs from `frame.f`.
  const applies =
    !textOf(content.groupId) &&
    frame.tk === 'user' &&
    reader === frame.f &&
    reader !== userId &&
    owner === userId &&
    compare(sequence, '0') >= 0
  if (!applies) return
  const conversationId = singleConversationId(reader, userId)
  const read = await client.during(
    epoch,
    store.write((handle) => markReadByPeer(store, handle, conversationId, sequence)),
  )
  // Only the messages that the write returned are announced, and a receipt that changes nothing
  // causes no event here.
  await announceEach(client, epoch, read, (message) => client.emit('messageChanged', message))
  if (read.length) client.emit('messagesChanged', { conversationId })
}
