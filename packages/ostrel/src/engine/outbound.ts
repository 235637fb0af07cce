import type { ImClient } from './client'
import { normalizeMessage, validateAttachmentContent } from './codecs'
import { groupConversationId, singleConversationId } from './config'
import { check, OstrelError } from './errors'
import { messageFrame, signalFrame, type ImFrame, type ImOutgoingFrame, type ImTargetKind } from './frames'
import { compare, largest, subtract, wireInteger, type IntegerText } from './integers'
import { raiseReadMark, upsertInPortions } from './pages'
import { deferred, type Deferred } from './promises'
import type { ImMessage } from './records'
import { changedDuringBurst, ensureGroup, flushDeletions, requestSync } from './sync'
import { displayText, plainObject, textOf, trim, type PlainObject } from './values'

const MAX_ATTEMPTS = 5

/** A frame that waits for its acknowledgement. */
export interface OutboundItem {
  frame: ImOutgoingFrame
  /** A chat message, which is stored; otherwise a signal. */
  message: boolean
  attempts: number
  /** When it may be sent again. */
  next: number
  /** What the sender of a signal waits for. */
  done?: Deferred<PlainObject>
  /** Out of attempts: a synchronisation tells whether the service has it all the same. */
  reconciling?: boolean
}

/** Stores a message of this user and queues it; what becomes of it is told by `messageChanged`. */
export async function sendMessage(client: ImClient, input: unknown): Promise<ImMessage> {
  const { epoch } = client
  const saved = await client.during(
    epoch,
    client.inSendQueue(() => storeAndSend(client, epoch, input)),
  )
  await client.during(epoch, changedDuringBurst(client))
  return saved
}

async function storeAndSend(client: ImClient, epoch: number, input: unknown): Promise<ImMessage> {
  const { session, store } = client.guard(epoch)
  check(client.state !== 'authenticationRequired', 'authentication_required')
  const message = normalizeMessage(input)
  checkOutgoing(message, session.userId)
  if (message.groupId) await client.during(epoch, ensureGroup(client, message.groupId))
  const stored = await client.during(epoch, store.message(message.clientMsgId))
  check(!stored || !isConfirmed(stored), 'message_already_confirmed')

  const saved = await client.during(
    epoch,
    store.saveMessage({
      ...message,
      senderId: session.userId,
      sendTime: compare(message.sendTime, '0') > 0 ? message.sendTime : client.nextSendTime(),
      sdkStatus: 'sending',
      failureCode: null,
      failureReason: null,
    }),
  )
  check(saved, 'message_deleted')
  const item: OutboundItem = { frame: messageFrame(session, saved), message: true, attempts: 0, next: 0 }
  client.pending.set(saved.clientMsgId, item)
  client.emit('messageChanged', saved)
  outbound(client, item)
  return saved
}

function checkOutgoing(message: ImMessage, userId: string): void {
  const { clientMsgId, contentType, conversationId, groupId, receiverId, senderId } = message
  check(trim(clientMsgId))
  validateAttachmentContent(contentType, message.content)
  check(contentType && !/^(sig|evt|cmd)\./.test(contentType), 'invalid_message_type')
  check(groupId || receiverId)
  const expected = groupId ? groupConversationId(groupId) : singleConversationId(userId, receiverId ?? '')
  check(conversationId === expected && (!senderId || senderId === userId), 'invalid_message_identity')
  check(
    message.seq === null && message.sdkStatus !== 'read' && message.sdkStatus !== 'revoked',
    'message_already_confirmed',
  )
}

function isConfirmed(message: ImMessage): boolean {
  return message.seq !== null || ['sent', 'read', 'revoked'].includes(message.sdkStatus)
}

/** Takes up again what was still on its way when the page closed. */
export async function restoreOutbound(client: ImClient, epoch: number): Promise<void> {
  const { session, store } = client.guard(epoch)
  const unsent = await client.during(epoch, store.pending())
  unsent.sort((a, b) => compare(a.sendTime, b.sendTime))
  for (const message of unsent) {
    try {
      validateAttachmentContent(message.contentType, message.content)
    } catch {
      const failed = await client.during(epoch, store.saveMessage({ ...message, sdkStatus: 'failed' }))
      if (failed) client.emit('messageChanged', failed)
      continue
    }
    const frame = messageFrame(session, message)
    client.pending.set(message.clientMsgId, { frame, message: true, attempts: 0, next: 0 })
  }
}

/**
 * Sends everything that waits, after a login. Attempts that were lost with a connection are forgiven when that had
 * delivered something: the line was bad then, not the message.
 */
export function sendQueued(client: ImClient): void {
  for (const item of client.pending.values()) {
    if (client.hasDelivered) Object.assign(item, { attempts: 0, reconciling: false })
    outbound(client, item)
  }
  client.hasDelivered = false
}

/** Sends an entry of the table, unless it has had all its attempts. */
export function outbound(client: ImClient, item: OutboundItem): void {
  if (client.state !== 'connected' || item.attempts >= MAX_ATTEMPTS) return
  if (!client.trySend(item.frame)) return
  item.attempts++
  item.next = client.adapter.now() + 3000 * Math.min(item.attempts, 3)
}

export async function resendDue(client: ImClient, epoch: number, now: number): Promise<void> {
  for (const [id, item] of client.pending) {
    if (item.next > now || client.pending.get(id) !== item) continue
    if (item.attempts < MAX_ATTEMPTS) outbound(client, item)
    else await client.during(epoch, settleExhaustedPending(client, id, item))
  }
}

/** Decides about an entry that was sent often enough: the service may have it although no acknowledgement came. */
async function settleExhaustedPending(client: ImClient, id: string, item: OutboundItem): Promise<void> {
  const { epoch } = client
  const { store } = client.guard(epoch)
  if (!item.message) {
    forget(client, id, item)
    item.done?.reject(new OstrelError('ack_timeout', undefined, true))
    return
  }
  const stored = await client.during(epoch, store.message(id))
  if (stored && isConfirmed(stored)) {
    forget(client, id, item)
  } else if (!item.reconciling) {
    item.reconciling = true
    item.attempts++
    item.next = client.adapter.now() + 250
    requestSync(client)
  } else if (!client.syncing) {
    // Should the store refuse the result, the question is asked again a little later.
    item.next = client.adapter.now() + 3000
    const failed =
      stored && (await client.during(epoch, store.saveMessage({ ...stored, sdkStatus: 'failed' })))
    forget(client, id, item)
    if (failed) client.emit('messageChanged', failed)
  }
}

/** The service's own copy of a message confirms it as well as an acknowledgement. */
export function forgetConfirmed(client: ImClient, id: string): void {
  const item = client.pending.get(id)
  if (item?.message) forget(client, id, item)
}

function forget(client: ImClient, id: string, item: OutboundItem): void {
  // A retry may have put a new entry in its place.
  if (client.pending.get(id) === item) client.pending.delete(id)
}

/** An "ack", or the refusal that `failure` describes. */
export async function settleOutbound(
  client: ImClient,
  epoch: number,
  id: string,
  frame: ImFrame,
  failure: OstrelError | null,
): Promise<void> {
  const item = client.pending.get(id)
  if (!item) return
  client.hasDelivered = true
  if (item.message) await settleMessage(client, epoch, id, frame, failure)
  forget(client, id, item)
  if (failure) {
    if (item.message) client.error(failure)
    else item.done?.reject(failure)
  } else {
    item.done?.resolve(frame.d)
  }
  await client.during(epoch, changedDuringBurst(client))
  client.background(flushDeletions(client))
}

async function settleMessage(
  client: ImClient,
  epoch: number,
  id: string,
  frame: ImFrame,
  failure: OstrelError | null,
): Promise<void> {
  const { store } = client.guard(epoch)
  const stored = await client.during(epoch, store.message(id))
  if (!stored) return
  const settled = {
    ...stored,
    sdkStatus: failure ? 'failed' : 'sent',
    seq: frame.seq ?? stored.seq,
    failureCode: failure?.code ?? null,
    failureReason: failure?.message ?? null,
  }
  const [saved] = await saveNumbered(client, epoch, [settled])
  if (!saved) return
  client.emit('messageChanged', saved)
  if (!failure && saved.seq === null) requestSync(client)
}

/**
 * Saves messages that the service has numbered, each with null in its place when it was deleted here. What this user
 * sent counts as read. A number beyond the next expected one means that others are missing.
 */
export async function saveNumbered(
  client: ImClient,
  epoch: number,
  records: (object & Pick<ImMessage, 'conversationId'>)[],
): Promise<(ImMessage | null)[]> {
  const { store } = client.guard(epoch)
  let isMissing = false
  const saving = store.write(async (handle) => {
    const conversationIds = [...new Set(records.map((record) => record.conversationId))]
    const before = await Promise.all(conversationIds.map((id) => handle.get('conversations', id)))
    const saved = await upsertInPortions(store, handle, records)
    for (const [index, conversationId] of conversationIds.entries()) {
      const messages = saved.filter((message) => message?.conversationId === conversationId) as ImMessage[]
      isMissing ||= !before[index] || leavesGap(messages, before[index].maxSeq)
      if (messages.some(({ sdkStatus }) => sdkStatus === 'revoked'))
        await store.refreshPreview(handle, conversationId)
      const own = messages.filter(({ senderId, status }) => senderId === store.userId && status === 1)
      if (own.length)
        await raiseReadMark(handle, conversationId, largest('0', ...own.map(({ seq }) => seq ?? '0')))
    }
    return saved
  })
  const saved = await client.during(epoch, saving)
  if (isMissing) client.scheduleSync()
  return saved
}

function leavesGap(messages: ImMessage[], maxSeq: IntegerText): boolean {
  const fresh = new Set(messages.flatMap(({ seq }) => (seq && compare(seq, maxSeq) > 0 ? [seq] : [])))
  return subtract(largest(maxSeq, ...fresh), maxSeq) !== String(fresh.size)
}

/** Sends a short control message that is not stored. With `qos` the answer is the acknowledgement's payload. */
export async function sendSignal(client: ImClient, args: PlainObject): Promise<PlainObject | null> {
  const { session } = client.guard(client.epoch)
  check(client.state !== 'authenticationRequired', 'authentication_required')
  const signal = plainObject(args.signal ?? args)
  const route = trim(textOf(signal.route) || textOf(signal.type))
  check(route)
  check(route.startsWith('sig.') || route === 'evt.read', 'invalid_signal_route')
  const id = textOf(signal.clientMessageId) || textOf(signal.clientMsgId) || client.adapter.randomId()
  const groupId = trim(displayText(signal.groupId))
  const targetId = trim(displayText(signal.targetId)) || trim(displayText(signal.receiverId)) || groupId
  check(targetId)
  const qos = signal.qos !== false
  const frame = signalFrame(
    session,
    {
      id,
      route,
      targetId,
      targetKind: targetKind(signal.targetKind) ?? (groupId ? 'group' : 'user'),
      qos,
      content: plainObject(signal.content),
      meta: plainObject(signal.meta),
    },
    client.adapter.now(),
  )
  if (!qos) {
    check(client.state === 'connected', 'not_connected')
    client.send(frame)
    return null
  }
  check(!client.pending.has(id), 'duplicate_request')
  const done = deferred<PlainObject>()
  const item: OutboundItem = { frame, message: false, attempts: 0, next: 0, done }
  client.pending.set(id, item)
  outbound(client, item)
  return done.promise
}

function targetKind(value: unknown): ImTargetKind | undefined {
  return value === 'user' || value === 'group' || value === 'server' ? value : undefined
}

/** Tells the other side of a one-to-one conversation how far this user has read. */
export async function sendReadReceipt(
  client: ImClient,
  conversationId: string,
  sequence: unknown,
): Promise<void> {
  const { userId } = client.guard(client.epoch).session
  const [, a, b] = /^si_([^_]+)_([^_]+)$/.exec(conversationId) ?? []
  const peer = a === userId ? b : b === userId ? a : undefined
  if (!peer || peer === userId || singleConversationId(userId, peer) !== conversationId) return
  await sendSignal(client, {
    route: 'evt.read',
    targetId: peer,
    targetKind: 'user',
    content: { fromUid: userId, toUid: peer, readSeq: wireInteger(sequence) },
  })
}
