/*
 * Queues the frames that arrive, whichever line brought them, and handles them one batch at a
 * time. A batch is either a run of chat messages from one line or a single other frame. Each batch
 * is offered to the connection first, then goes to the outbox, to storage or to the signal
 * handling, depending on its kind. Acknowledgements go out only after the handling has succeeded,
 * so the service still holds a failed message as undelivered. Long runs pause in between to leave
 * the page responsive.
 */
import { normalizeReceivedMessage } from './codecs'
import { groupConversationId, singleConversationId } from './config'
import type { Connection, Line } from './connection'
import type { Deletions } from './deletions'
import { check, toOstrelError } from './errors'
import type { Foundation } from './foundation'
import { acknowledgementFrame, parseFrame, rejectionError, type ImFrame, type ImSignalFrame } from './frames'
import { compare, toInt64Text } from './integers'
import { decode, encode } from './json'
import type { Lifecycles } from './lifecycles'
import type { Outbox } from './outbox'
import { markReadByPeer } from './pages'
import { pause } from './promises'
import type { ImMessage } from './recordTypes'
import type { Synchroniser } from './sync'
import { plainObject, textOf } from './values'

/** Chat messages that arrive in a row are stored together; one by one, a burst would outlast the service's patience. */
const MAX_BATCH = 50
/** How long listeners may keep the page busy before it gets a turn. */
const BUSY_MS = 8

/**
 * One queued frame. Its text gives way to the parsed form when `takeNext` has read it but must
 * leave it for the next batch, so it is parsed only once.
 */
interface Arrival {
  /** The line that brought the frame and takes its acknowledgement. */
  line: Line
  /** Most are still to be read. */
  frame: string | ImFrame
}

interface Surroundings extends Foundation {
  lifecycles: Lifecycles
  synchroniser: Synchroniser
  connection: Connection
  outbox: Outbox
  deletions: Deletions
}

/** Handles the service's frames strictly in their order. */
export class Inbox {
  private readonly arrivals: Arrival[] = []
  /**
   * Keeps a single `handleAll` running. Two of them would interleave at their awaits and break the
   * order.
   */
  private isBusy = false

  constructor(private readonly session: Surroundings) {}

  accept(text: string, line: Line): void {
    this.arrivals.push({ frame: text, line })
    if (!this.isBusy) void this.handleAll()
  }

  private async handleAll(): Promise<void> {
    this.isBusy = true
    while (this.arrivals.length) {
      const [{ line }] = this.arrivals
      const frames = this.takeNext(line)
      // What a lost line brought comes again.
      if (frames.length && line.isOpen) await this.handle(frames, line)
      await pause()
    }
    // Nothing is awaited between the last look at the queue and this line, so no frame can slip in
    // unnoticed; the next `accept` starts a new run.
    this.isBusy = false
    this.session.announcer.catchUp()
  }

  /** The next frame, or as many chat messages as follow one another. */
  private takeNext(line: Line): ImFrame[] {
    const { arrivals } = this
    const frames: ImFrame[] = []
    const start = this.session.clock.now()
    while (frames.length < MAX_BATCH && this.session.clock.now() - start < BUSY_MS) {
      const next = arrivals[0]
      // A batch is acknowledged on one line, so a frame from another line ends it. An empty queue
      // ends it here too.
      if (next?.line !== line) break
      const frame = typeof next.frame === 'string' ? this.readFrame(next.frame) : next.frame
      // With two chat messages and an `ack` queued, the first batch is the two messages. The `ack`
      // stays at the head and forms the next batch alone.
      if (frame && frames.length && !isChatMessage(frame)) {
        next.frame = frame
        break
      }
      // An unreadable frame is removed as well, or it would block the queue for good.
      arrivals.shift()
      if (frame) frames.push(frame)
      if (frame && !isChatMessage(frame)) break
    }
    return frames
  }

  private readFrame(text: string): ImFrame | null {
    try {
      return parseFrame(decode(text))
    } catch (failure) {
      this.session.announcer.report(failure)
      // It may have been a message that was cut short.
      if (toOstrelError(failure).code === 'invalid_json') this.session.synchroniser.noticeGap()
      return null
    }
  }

  private async handle(frames: ImFrame[], line: Line): Promise<void> {
    try {
      await this.receive(frames, line)
    } catch (failure) {
      if (!line.isOpen) return
      // One bad message must not hold back its neighbours. If the second of three is invalid, the
      // frames are handled again singly: the first and third can be stored and acknowledged, the
      // second is reported. A recoverable failure would probably hit each of them, so the batch is
      // not split.
      if (frames.length > 1 && !toOstrelError(failure).recoverable) {
        for (const frame of frames) await this.handle([frame], line)
        return
      }
      this.session.announcer.report(failure)
      // Looking at the first frame is enough, since a batch of several holds nothing but chat
      // messages.
      if (frames[0].op === 'msg') this.session.synchroniser.noticeGap()
    }
  }

  /** One frame, or several chat messages. */
  private async receive(frames: ImFrame[], line: Line): Promise<void> {
    const [frame] = frames
    const { op, d } = frame
    // The connection sees the frame even while it is not connected yet. Until it is, whatever it
    // does not take is dropped without an acknowledgement.
    if (this.session.connection.takes(frame) || !this.session.connection.isConnected) return
    if (op === 'ack' || op === 'reject' || op === 'err') {
      await this.session.outbox.settle(idOf(frame), frame, op === 'ack' ? null : rejectionError(d))
      this.session.deletions.settled()
      return
    }
    if (op !== 'msg') return

    if (isChatMessage(frame)) await this.receiveMessages(frames.map(signalOf))
    else await this.receiveSignal(signalOf(frame))
    for (const received of frames) {
      const id = idOf(received)
      // The service sends again what it has no acknowledgement for.
      if (!line.isOpen) return
      if (received.qos && id)
        this.session.connection.trySend(acknowledgementFrame(this.session.login.user, received, id))
    }
  }

  private async receiveSignal(signal: ImSignalFrame): Promise<void> {
    if (signal.route.startsWith('sig.')) {
      this.session.announcer.emit('signal', signal)
      return
    }
    if (signal.route === 'evt.read') await this.receiveReadReceipt(signal)
    this.session.announcer.emit('controlSignal', signal)
    // A lifecycle notice and a read receipt each have their own handling. Any other control
    // signal, such as one with a route under `cmd.`, asks for a synchronisation.
    if (isLifecycleNotice(signal.content)) this.session.lifecycles.request()
    else if (signal.route !== 'evt.read') this.session.synchroniser.request()
  }

  private async receiveMessages(frames: ImSignalFrame[]): Promise<void> {
    const { userId } = this.session.login.user
    // If one frame has an invalid identity, this throws before anything is stored, and `handle`
    // then tries the frames one by one.
    const records = frames.map((frame) => messageOf(frame, userId, this.session.adapter.now()))
    const messages = await this.session.synchroniser.saveNumbered(records)
    await this.announceEach(messages, (message) => {
      this.session.announcer.emit('messageChanged', message)
      this.session.announcer.emit('incomingMessage', message)
      // The user's own message coming back with a sequence proves that the service has it, so the
      // outbox can settle it even without an `ack`.
      if (message.senderId === userId && message.seq) this.session.outbox.confirm(message.clientMsgId)
    })
    this.session.announcer.changedSoon()
  }

  /** The peer has read this user's messages up to a sequence. */
  private async receiveReadReceipt(frame: ImSignalFrame): Promise<void> {
    const { userId } = this.session.login.user
    const { content } = frame
    const reader = textOf(content.fromUid) || frame.f
    const owner = textOf(content.toUid) || frame.t
    const sequence = toInt64Text(content.readSeq, '-1')
    // Only a receipt from a one-to-one conversation counts, sent by the reader about messages of
    // this user. A missing sequence becomes -1 and fails the last condition.
    const applies =
      !textOf(content.groupId) &&
      frame.tk === 'user' &&
      reader === frame.f &&
      reader !== userId &&
      owner === userId &&
      compare(sequence, '0') >= 0
    if (!applies) return
    const conversationId = singleConversationId(reader, userId)
    const read = await this.session.store.write((handle) =>
      markReadByPeer(this.session.store, handle, conversationId, sequence),
    )
    await this.announceEach(read, (message) => this.session.announcer.emit('messageChanged', message))
    if (read.length) this.session.announcer.emit('messagesChanged', { conversationId })
  }

  private async announceEach(
    messages: (ImMessage | null)[],
    announce: (message: ImMessage) => void,
  ): Promise<void> {
    let busySince = this.session.clock.now()
    for (const message of messages) {
      if (message) announce(message)
      // The time is measured across messages: if each takes 3 ms, the pause comes after the third,
      // at 9 ms, and the count starts again.
      if (this.session.clock.now() - busySince < BUSY_MS) continue
      await pause()
      busySince = this.session.clock.now()
    }
  }
}

function idOf(frame: ImFrame): string {
  // An empty result means that the frame cannot be acknowledged.
  return frame.fp ?? frame.cid ?? ''
}

function signalOf(frame: ImFrame): ImSignalFrame {
  const { type, content, meta } = frame.d
  return { ...frame, route: textOf(type), content: plainObject(content), meta: plainObject(meta) }
}

function isChatMessage({ op, d }: ImFrame): boolean {
  // Whatever carries none of these prefixes counts as a chat message, unknown types included. The
  // dot matters: `evt.read` is a signal, `event` is not.
  return op === 'msg' && !/^(sig|evt|cmd)\./.test(textOf(d.type)) && !isLifecycleNotice(d.content)
}

function isLifecycleNotice(content: unknown): boolean {
  return plainObject(content).route === 'ntf.group.lifecycle'
}

function messageOf(frame: ImSignalFrame, userId: string, now: number): ImMessage {
  const { meta, t: target } = frame
  const isGroup = frame.tk === 'group'
  const groupSender = textOf(plainObject(meta.group).senderId) || textOf(meta.senderId)
  const senderId = (isGroup && groupSender) || frame.f
  // A one-to-one message must have this user at one end. For a group the target is the group
  // itself, so the test cannot apply.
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
