import { normalizeMessage, validateAttachmentContent } from './codecs'
import { groupConversationId, singleConversationId } from './config'
import type { Connection } from './connection'
import { check, OstrelError } from './errors'
import type { Foundation } from './foundation'
import { messageFrame, signalFrame, type ImFrame, type ImOutgoingFrame, type ImTargetKind } from './frames'
import { add, compare, largest, wireInteger, type IntegerText } from './integers'
import type { Lifecycles } from './lifecycles'
import { deferred, type Deferred } from './promises'
import type { ImMessage } from './recordTypes'
import type { Synchroniser } from './sync'
import { displayText, plainObject, textOf, trim, type PlainObject } from './values'

const MAX_ATTEMPTS = 5

/** A frame that waits for its acknowledgement. */
interface OutboundItem {
  frame: ImOutgoingFrame
  /** How often it has left this device. */
  sent: number
  /** The same since a line last delivered anything; a message has only so many. */
  attempts: number
  /** When it is sent again; the first time it goes with the next login or at once. */
  next: number
  /** What the sender of a signal waits for. Chat messages have none: they are stored. */
  done?: Deferred<PlainObject>
}

interface Surroundings extends Foundation {
  lifecycles: Lifecycles
  synchroniser: Synchroniser
  connection: Connection
}

/** What this user sends, until the service has confirmed it. Messages leave in the order in which they were written. */
export class Outbox {
  private items = new Map<string, OutboundItem>()
  private queue: Promise<unknown> = Promise.resolve()
  private lastSendTime: IntegerText = '0'
  /** The service has answered a message or signal since the last login. */
  private hasDelivered = false
  /** What waited for the last login has been sent; until then nothing may overtake it. */
  private isCaughtUp = false

  constructor(private readonly session: Surroundings) {}

  has(id: string): boolean {
    return this.items.has(id)
  }

  /** Stores a message of this user and queues it; what becomes of it is told by `messageChanged`. */
  send(input: unknown): Promise<ImMessage> {
    return this.inTurn(async () => {
      const message = await this.checkOutgoing(normalizeMessage(input))
      const saved = await this.session.store.saveMessage({
        ...message,
        senderId: this.session.login.user.userId,
        sendTime: compare(message.sendTime, '0') > 0 ? message.sendTime : this.nextSendTime(),
        sdkStatus: 'sending',
        failureCode: null,
        failureReason: null,
      })
      check(saved, 'message_deleted')
      const item = this.itemOf(saved)
      this.items.set(saved.clientMsgId, item)
      this.session.announcer.emit('messageChanged', saved)
      this.session.announcer.changedSoon()
      this.transmit(item)
      return saved
    })
  }

  /** Sends a short control message that is not stored. With `qos` the answer is the acknowledgement's payload. */
  async signal(args: PlainObject): Promise<PlainObject | null> {
    check(!this.session.login.isRefused, 'authentication_required')
    const signal = plainObject(args.signal ?? args)
    const route = trim(textOf(signal.route) || textOf(signal.type))
    check(route)
    check(route.startsWith('sig.') || route === 'evt.read', 'invalid_signal_route')
    const id = textOf(signal.clientMessageId) || textOf(signal.clientMsgId) || this.session.adapter.randomId()
    const groupId = trim(displayText(signal.groupId))
    const targetId = trim(displayText(signal.targetId)) || trim(displayText(signal.receiverId)) || groupId
    check(targetId)
    const qos = signal.qos !== false
    const frame = signalFrame(
      this.session.login.user,
      {
        id,
        route,
        targetId,
        targetKind: targetKind(signal.targetKind) ?? (groupId ? 'group' : 'user'),
        qos,
        content: plainObject(signal.content),
        meta: plainObject(signal.meta),
      },
      this.session.adapter.now(),
    )
    if (!qos) {
      check(this.session.connection.isConnected, 'not_connected')
      this.session.connection.send(frame)
      return null
    }
    check(!this.items.has(id), 'duplicate_request')
    const item = { frame, sent: 0, attempts: 0, next: Infinity, done: deferred<PlainObject>() }
    this.items.set(id, item)
    this.transmit(item)
    return item.done.promise
  }

  /** Tells the other side of a one-to-one conversation how far this user has read. */
  async sendReadReceipt(conversationId: string, sequence: unknown): Promise<void> {
    const { userId } = this.session.login.user
    const [, a, b] = /^si_([^_]+)_([^_]+)$/.exec(conversationId) ?? []
    const peer = a === userId ? b : b === userId ? a : undefined
    if (!peer || peer === userId || singleConversationId(userId, peer) !== conversationId) return
    await this.signal({
      route: 'evt.read',
      targetId: peer,
      targetKind: 'user',
      content: { fromUid: userId, toUid: peer, readSeq: wireInteger(sequence) },
    })
  }

  /**
   * Sends everything that waits, after a login, and what was still on its way when the page closed, but nothing that
   * has been deleted since. Attempts that were lost with a connection are forgiven when that had delivered
   * something: the line was bad then, not the message.
   */
  sendAll(): Promise<void> {
    this.isCaughtUp = false
    return this.inTurn(async () => {
      const stored = await this.session.store.pending()
      await this.restore(stored)
      this.isCaughtUp = true
      const storedIds = new Set(stored.map((message) => message.clientMsgId))
      for (const [id, item] of this.items) {
        if (!item.done && !storedIds.has(id)) {
          this.items.delete(id)
          continue
        }
        if (this.hasDelivered) item.attempts = 0
        this.transmit(item)
      }
      this.hasDelivered = false
    })
  }

  tick(): void {
    if (!this.isCaughtUp) return
    const now = this.session.clock.now()
    for (const [id, item] of this.items) {
      if (item.next > now) continue
      item.next = Infinity
      this.session.announcer.background(this.sendAgain(id, item))
    }
  }

  /** An "ack", or the refusal that `failure` describes. */
  async settle(id: string, frame: ImFrame, failure: OstrelError | null): Promise<void> {
    const item = this.items.get(id)
    if (!item) return
    this.hasDelivered = true
    if (!item.done) await this.settleMessage(id, item, frame, failure)
    this.forget(id, item)
    if (!failure) item.done?.resolve(frame.d)
    else if (item.done) item.done.reject(failure)
    else this.session.announcer.report(failure)
    this.session.announcer.changedSoon()
  }

  /** The service's own copy of a message confirms it as well as an acknowledgement. */
  confirm(id: string): void {
    if (!this.items.get(id)?.done) this.items.delete(id)
  }

  endGroup(groupId: string): void {
    for (const [id, { frame, done }] of this.items) {
      if (frame.tk !== 'group' || frame.t !== groupId) continue
      this.items.delete(id)
      done?.reject(new OstrelError('group_inactive'))
    }
  }

  /** Nobody will answer the signals any more. */
  rejectSignals(failure: OstrelError): void {
    for (const { done } of this.items.values()) done?.reject(failure)
  }

  private inTurn<T>(task: () => Promise<T>): Promise<T> {
    const turn = this.queue.then(task)
    this.queue = turn.catch(() => {})
    return turn
  }

  private itemOf(message: ImMessage, sent = 0): OutboundItem {
    return { frame: messageFrame(this.session.login.user, message), sent, attempts: 0, next: Infinity }
  }

  private transmit(item: OutboundItem): void {
    const { clock, connection } = this.session
    if (!this.isCaughtUp || !connection.isConnected || item.attempts >= MAX_ATTEMPTS) return
    if (!connection.trySend(item.frame)) return
    item.sent++
    item.attempts++
    item.next = clock.now() + 3000 * Math.min(item.attempts, 3)
  }

  private async checkOutgoing(message: ImMessage): Promise<ImMessage> {
    check(!this.session.login.isRefused, 'authentication_required')
    checkContent(message, this.session.login.user.userId)
    if (message.groupId) await this.session.lifecycles.ensureGroup(message.groupId)
    const stored = await this.session.store.message(message.clientMsgId)
    check(!stored || !isConfirmed(stored), 'message_already_confirmed')
    return message
  }

  /** Never the same time twice: it keeps messages in order until the service has numbered them. */
  private nextSendTime(): IntegerText {
    const now = String(Math.floor(this.session.clock.serviceTime()))
    this.lastSendTime = largest(now, add(this.lastSendTime, '1'))
    return this.lastSendTime
  }

  /** Takes up what a closed page has left behind; it may have left the device already. */
  private async restore(stored: ImMessage[]): Promise<void> {
    const restored = new Map<string, OutboundItem>()
    for (const message of stored) {
      const { clientMsgId, contentType, content } = message
      if (this.items.has(clientMsgId)) continue
      try {
        validateAttachmentContent(contentType, content)
        restored.set(clientMsgId, this.itemOf(message, 1))
      } catch {
        await this.fail(message)
      }
    }
    this.items = new Map([...restored, ...this.items])
  }

  private async fail(message: ImMessage): Promise<void> {
    const { announcer, store } = this.session
    const failed = await store.saveMessage({ ...message, sdkStatus: 'failed' })
    await store.noticeFailures([announcer.activeConversation])
    if (failed) announcer.emit('messageChanged', failed)
  }

  private async sendAgain(id: string, item: OutboundItem): Promise<void> {
    const { clock, store } = this.session
    try {
      if (item.attempts >= MAX_ATTEMPTS) await this.giveUp(id, item)
      else if (item.done || (await store.message(id))) this.transmit(item)
      else this.forget(id, item)
    } catch (failure) {
      // The store takes nothing at the moment.
      item.next = clock.now() + 3000
      throw failure
    }
  }

  /** Decides about what was sent often enough: the service may have it although no acknowledgement came. */
  private async giveUp(id: string, item: OutboundItem): Promise<void> {
    if (!item.done) {
      await this.session.synchroniser.startAfresh().catch(() => {})
      const stored = await this.session.store.message(id)
      // It may have been sent again after a new login.
      if (item.attempts < MAX_ATTEMPTS || this.items.get(id) !== item) return
      if (stored && !isConfirmed(stored)) await this.fail(stored)
    }
    this.forget(id, item)
    item.done?.reject(new OstrelError('ack_timeout', undefined, true))
  }

  private forget(id: string, item: OutboundItem): void {
    // A retry may have put a new entry in its place.
    if (this.items.get(id) === item) this.items.delete(id)
  }

  private async settleMessage(
    id: string,
    item: OutboundItem,
    frame: ImFrame,
    failure: OstrelError | null,
  ): Promise<void> {
    const { announcer, store, synchroniser } = this.session
    const stored = await store.message(id)
    if (!stored) return
    const [saved] = await synchroniser.saveNumbered([
      {
        ...stored,
        sdkStatus: failure ? 'failed' : 'sent',
        seq: frame.seq ?? stored.seq,
        failureCode: failure?.code ?? null,
        failureReason: failure?.message ?? null,
      },
    ])
    if (failure) await store.noticeFailures([announcer.activeConversation])
    if (saved) announcer.emit('messageChanged', saved)
    else announcer.emit('messagesChanged', { conversationId: stored.conversationId })
    // The peer may have read it between the first sending and this acknowledgement.
    if (!failure && (!saved?.seq || item.sent > 1)) synchroniser.request()
  }
}

function checkContent(message: ImMessage, userId: string): void {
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

function targetKind(value: unknown): ImTargetKind | undefined {
  return value === 'user' || value === 'group' || value === 'server' ? value : undefined
}
