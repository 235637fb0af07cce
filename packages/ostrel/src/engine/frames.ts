/*
 * Translates decoded websocket payloads into frames, builds the frames that go out, and turns
 * refusals into errors. `parseFrame` insists on the version and the operation and normalises the
 * other fields or leaves them out. The builders keep no state: session, content and time come in
 * as arguments, and client times go through `wireInteger` so that `encode` writes them as bare
 * integers. `rejectionError` digs the reason out of a nested payload and maps it to a code that
 * callers can test.
 */
import { publicValue } from './codecs'
import type { ImSession } from './config'
import { check, OstrelError } from './errors'
import { toInt64Text, wireInteger, type IntegerText } from './integers'
import { decode, isLosslessNumber, type LosslessNumber } from './json'
import type { ImMessage } from './recordTypes'
import {
  displayText,
  isPlainObject,
  parsedObject,
  plainObject,
  textOf,
  trim,
  type PlainObject,
} from './values'

const OPERATIONS = [
  'login',
  'login.ok',
  'ping',
  'pong',
  'msg',
  'ack',
  'reject',
  'err',
  'kick',
  'logout',
] as const
export type ImFrameOperation = (typeof OPERATIONS)[number]
export type ImTargetKind = 'user' | 'group' | 'server'

/** A frame of the websocket as the client holds it: 64-bit integers as decimal text. */
export interface ImFrame {
  v: 2
  op: ImFrameOperation
  /** Sender: a user id. */
  f: string
  /** The sender's device. */
  fd?: string
  /** Target: a user, a group, or "0" for the service. */
  t: string
  td?: string
  tk: ImTargetKind
  /** The sender wants an "ack". */
  qos: boolean
  self: boolean
  /** Names the message or signal; an answer carries the `fp` of what it answers. */
  fp?: string
  cid?: string
  /** The message's place in its conversation. */
  seq?: IntegerText
  /** Client time. */
  cm?: IntegerText
  /** Service time. */
  sm?: IntegerText
  d: PlainObject
}

/** A frame on its way out: 64-bit integers as `encode` writes them. */
export type ImOutgoingFrame = Partial<Omit<ImFrame, 'cm'>> &
  Pick<ImFrame, 'op' | 't'> & { cm?: LosslessNumber }

/** What `controlSignal` and `signal` hand out. */
export type ImSignalFrame = ImFrame & { route: string; content: PlainObject; meta: PlainObject }

export function parseFrame(decoded: unknown): ImFrame {
  const fields = plainObject(decoded)
  const op = textOf(fields.op) as ImFrameOperation
  // The version must be a number: 2 and 2.0 pass, the text "2" does not.
  const isVersion2 =
    (typeof fields.v === 'number' || isLosslessNumber(fields.v)) && Number(String(fields.v)) === 2
  check(isVersion2 && OPERATIONS.includes(op), 'invalid_websocket_payload')
  const kind = textOf(fields.tk)
  const frame: ImFrame = {
    v: 2,
    op,
    f: displayText(fields.f),
    t: displayText(fields.t),
    tk: kind === 'group' || kind === 'server' ? kind : 'user',
    qos: fields.qos === true,
    self: fields.self === true,
    d: plainObject(publicValue(plainObject(fields.d))),
  }
  // An empty device is left out, whereas `fp` and `cid` below are left out only when null or
  // undefined.
  for (const key of ['fd', 'td'] as const) {
    const device = displayText(fields[key])
    if (device) frame[key] = device
  }
  for (const key of ['fp', 'cid'] as const) {
    if (fields[key] !== undefined && fields[key] !== null) frame[key] = displayText(fields[key])
  }
  // A value that is no 64-bit integer is dropped without refusing the frame, so readers must
  // expect these fields to be absent.
  for (const key of ['seq', 'cm', 'sm'] as const) {
    const integer = toInt64Text(fields[key])
    if (integer !== null) frame[key] = integer
  }
  return frame
}

export function loginFrame(session: ImSession, clientMetadata: PlainObject, now: number): ImOutgoingFrame {
  return {
    v: 2,
    op: 'login',
    f: session.userId,
    fd: session.deviceCode,
    t: '0',
    tk: 'server',
    qos: true,
    cm: wireInteger(now),
    self: false,
    d: {
      loginUserId: session.userId,
      loginToken: session.accessToken,
      firstLoginTime: 0,
      deviceCode: session.deviceCode,
      deviceType: session.platform,
      clientMetadata,
    },
  }
}

export function pingFrame(session: ImSession, now: number): ImOutgoingFrame {
  return { v: 2, op: 'ping', f: session.userId, t: '0', tk: 'server', cm: wireInteger(now), d: {} }
}

export function messageFrame(session: ImSession, message: ImMessage): ImOutgoingFrame {
  // Starts from a copy of what `ex` holds; the quote and the sender's name are set afterwards and
  // replace keys of the same name.
  const meta = { ...parsedObject(message.ex) }
  if (message.quote) meta.quote = parsedObject(message.quote) ?? {}
  if (message.senderName) meta.senderName = message.senderName
  return {
    v: 2,
    op: 'msg',
    f: session.userId,
    fd: session.deviceCode,
    t: message.groupId ?? message.receiverId ?? '',
    tk: message.groupId ? 'group' : 'user',
    fp: message.clientMsgId,
    cid: message.clientMsgId,
    qos: true,
    cm: wireInteger(message.sendTime),
    self: false,
    d: { type: message.contentType, content: parsedObject(message.content) ?? {}, meta },
  }
}

export interface ImOutgoingSignal {
  /**
   * Sent as both `fp` and `cid`, so an answer to the signal can be matched by its `fp`.
   */
  id: string
  route: string
  targetId: string
  targetKind: ImTargetKind
  qos: boolean
  content: PlainObject
  meta: PlainObject
}

/**
 * Signals travel as "msg" like messages do; `route` stands in `d.type`, where a message has its
 * content type.
 */
export function signalFrame(session: ImSession, signal: ImOutgoingSignal, now: number): ImOutgoingFrame {
  return {
    v: 2,
    op: 'msg',
    f: session.userId,
    fd: session.deviceCode,
    t: signal.targetId,
    tk: signal.targetKind,
    fp: signal.id,
    cid: signal.id,
    qos: signal.qos,
    cm: wireInteger(now),
    self: false,
    d: { type: signal.route, content: signal.content, meta: signal.meta },
  }
}

/**
 * Goes to the user who sent the frame, even if that frame was meant for a group. `qos` is false,
 * so that an acknowledgement does not ask for one in turn.
 */
export function acknowledgementFrame(session: ImSession, received: ImFrame, id: string): ImOutgoingFrame {
  return {
    v: 2,
    op: 'ack',
    f: session.userId,
    fd: session.deviceCode,
    t: received.f,
    tk: 'user',
    fp: id,
    qos: false,
    self: false,
    d: {},
  }
}

/**
 * Compared as whole texts after trimming; a reason worded differently falls through to
 * `message_rejected`.
 */
const BLOCKED_REASONS = [
  '消息已发出，但被对方拒收了',
  '对方已把你拉入黑名单',
  '对方已将你拉入黑名单',
  '对方已将你加入黑名单',
]
const STRANGER_REASON = '当前不是好友，无法发送消息；仅已有临时单聊会话可继续沟通'

/**
 * The errors keep the default `recoverable = false`, and an unknown reason is not passed on in the
 * message.
 */
export function rejectionError(payload: unknown): OstrelError {
  const reason = reasonText(payload)
  if (BLOCKED_REASONS.includes(reason))
    return new OstrelError('message_recipient_blocked', '对方已将你拉入黑名单')
  if (reason === STRANGER_REASON) {
    return new OstrelError('message_relationship_denied', '你们还不是好友，添加好友后才能发送消息')
  }
  return new OstrelError('message_rejected', '消息被服务端拒收')
}

/** The service wraps its reason in one or more layers of objects and JSON texts. */
function reasonText(value: unknown, depth = 0): string {
  // Depth grows with each object entered, not with decoding a text: a reason at depth 4 is found,
  // one at depth 5 is not. Recursion ends because decoding a JSON string leaves a shorter text.
  if (depth > 4) return ''
  if (typeof value === 'string') {
    const text = trim(value)
    // Plain words are not JSON, so decoding gives null, the inner call gives '' and the text
    // itself is the reason. The same happens to JSON in which no reason is found.
    return reasonText(decodedOrNull(text), depth) || text
  }
  if (!isPlainObject(value)) return ''
  // The order is the precedence: everything below `message` is searched before `errorMsg` is
  // looked at, and an empty result moves on to the next key.
  for (const key of ['message', 'errorMsg', 'reason', 'value', 'dataContent', 'content']) {
    const found = reasonText(value[key], depth + 1)
    if (found) return found
  }
  return ''
}

function decodedOrNull(text: string): unknown {
  try {
    return decode(text)
  } catch {
    return null
  }
}
