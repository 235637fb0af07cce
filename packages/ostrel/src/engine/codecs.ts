/*
 * Reads loosely shaped objects into messages, conversations and group lifecycles with fixed
 * fields, and works out from these what the engine asks about them: unread counts, search text,
 * query matches and the merger of two copies of a message. The readers accept several names for
 * one field, the first that is neither null nor undefined winning, and mostly replace odd values
 * by a default instead of failing. Sequences, versions and times stay decimal text throughout,
 * since a plain number loses digits beyond 2 ** 53; they are compared with the integer helpers,
 * not with `<`. The functions keep no state between calls.
 */
import { check, OstrelError } from './errors'
import {
  compare,
  integerOrZero,
  largest,
  smallInteger,
  subtract,
  toInt64Text,
  type IntegerText,
} from './integers'
import { encode, isLosslessNumber } from './json'
import { LARGEST_AREA, LONGEST_PLAY, LONGEST_SIDE } from './limits'
import { compareForQuery } from './order'
import type {
  ImConversation,
  ImGroupLifecycle,
  ImLifecycleState,
  ImMessage,
  ImMessageQuery,
  ImMessageStatus,
  ImRevokeInfo,
} from './recordTypes'
import {
  displayForm,
  displayText,
  isPlainObject,
  isWebAddress,
  listOf,
  optionalText,
  parsedObject,
  plainObject,
  trim,
  type PlainObject,
} from './values'

/**
 * Typed as `unknown[]` so that `includes` accepts any text that arrives.
 */
const MESSAGE_STATUSES: readonly unknown[] = ['pending', 'sending', 'sent', 'failed', 'read', 'revoked']
/**
 * Only previews of conversations are held to this list; a message keeps the type it came with.
 */
const KNOWN_CONTENT_TYPES: readonly string[] = [
  'txt',
  'img',
  'voice',
  'file',
  'video',
  'x.vemla.card',
  'x.vemla.agent',
  'loc',
  'forward',
  'call',
  'ntf.group',
  'ntf.system',
  'cmd.revoke',
  'cmd.delete',
  'unknown',
]
const LEGACY_REVOKE = 'evt.legacy.100'
const TYPES_WITHOUT_TEXT: readonly string[] = ['cmd.revoke', 'cmd.delete', LEGACY_REVOKE, 'evt.legacy.99']
/**
 * Stands in a mention list for all members at once.
 */
const EVERYBODY = '-1'

/**
 * Integers whose names the pattern in `publicValue` doesn't catch. They become text even when
 * small, so that the type of a field doesn't change with its size.
 */
const INTEGER_KEYS: readonly string[] = [
  'seq',
  'version',
  'sendTime',
  'sentAt',
  'lastMessageTime',
  'activityTime',
  'occurredAt',
  'recalledAt',
  'cm',
  'sm',
]

/** Turns decoded lossless JSON into what the engine hands out and stores: ids and the like stay decimal text. */
export function publicValue(value: unknown, key = ''): unknown {
  // The pattern heeds case and looks at the end only: `userId`, `memberIds` and `maxSeq` match, a
  // bare `seq` doesn't.
  const idLike = /(?:Ids?|Seq|Sequence|Version)$/.test(key) && key !== 'protocolVersion'
  if (isLosslessNumber(value)) {
    const text = value.toString()
    if (idLike || INTEGER_KEYS.includes(key)) return text
    const number = Number(text)
    // 12 and 1.5 become numbers. 9007199254740993 would be rounded and 1e400 would be infinite, so
    // both stay text.
    const exact = Number.isInteger(number) ? Number.isSafeInteger(number) : Number.isFinite(number)
    return exact ? number : text
  }
  if (Array.isArray(value)) {
    // Elements have no key of their own. Those of `memberIds` are treated as if under `Id`, which
    // turns [1, 2] into ['1', '2'].
    const elementKey = key.endsWith('Ids') ? 'Id' : ''
    return value.map((element) => publicValue(element, elementKey))
  }
  if (isPlainObject(value)) {
    // `Object.fromEntries` defines own properties, so that even an entry called `__proto__` leaves
    // the prototype alone.
    return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, publicValue(entry, name)]))
  }
  // A plain number hasn't come through the lossless decoder and may have been rounded before.
  // Refusing it is better than addressing somebody else's id.
  if (typeof value === 'number' && idLike) {
    check(Number.isSafeInteger(value), 'unsafe_integer')
    return String(value)
  }
  return value
}

export function normalizeMessage(input: unknown): ImMessage {
  return readMessage(input, () => {
    throw new OstrelError('invalid_argument')
  })
}

/**
 * For messages that others wrote: a mention list without a single name counts as none. Failing on it would let one
 * malformed message stop the synchronisation of everybody who received it.
 */
export function normalizeReceivedMessage(input: unknown): ImMessage {
  return readMessage(input, () => [])
}

/**
 * The id and the content are read first because other fields depend on them: the quote is compared
 * with the id, and mentions and revoke details may have to come from the content.
 */
function readMessage(input: unknown, onEmptyMentions: () => string[]): ImMessage {
  const source = plainObject(input)
  const clientMsgId = displayText(source.clientMsgId ?? source.clientMessageId)
  const content = displayText(source.content)
  const contentType = displayText(source.contentType)
  // `sdkStatus` goes first because the number says less. A finished record carries both, and
  // reading it again by its number 0 would turn 'sending' into 'sent'.
  const sdkStatus = readStatus(contentType, source.sdkStatus ?? source.status)
  const message: ImMessage = {
    conversationId: displayText(source.conversationId),
    clientMsgId,
    content,
    sendTime: integerOrZero(source.sendTime ?? source.sentAt),
    senderId: optionalText(source.senderId),
    receiverId: optionalText(source.receiverId),
    groupId: optionalText(source.groupId),
    serverMsgId: optionalText(source.serverMsgId),
    seq: toInt64Text(source.seq),
    contentType,
    status: statusNumber(sdkStatus),
    sdkStatus,
    ex: readExtension(source.ex, content, onEmptyMentions),
    quote: readQuote(source.quote, clientMsgId),
    senderName: optionalText(source.senderName ?? source.nickName),
    senderAvatar: optionalText(source.senderAvatar),
    revokeInfo: readRevokeInfo(
      parsedObject(source.revokeInfo) ?? (contentType === LEGACY_REVOKE ? parsedObject(content) : null),
    ),
  }
  return withFailure(message, optionalText(source.failureCode), optionalText(source.failureReason))
}

function readStatus(contentType: string, status: unknown): ImMessageStatus {
  if (contentType === 'cmd.revoke' || contentType === LEGACY_REVOKE) return 'revoked'
  if (typeof status === 'string')
    return MESSAGE_STATUSES.includes(status) ? (status as ImMessageStatus) : 'sent'
  return toInt64Text(status) === '2' ? 'failed' : 'sent'
}

/**
 * Read and revoked messages count as 1 as well, since both have been sent.
 */
function statusNumber(status: ImMessageStatus): 0 | 1 | 2 {
  if (status === 'pending' || status === 'sending') return 0
  return status === 'failed' ? 2 : 1
}

function withFailure(message: ImMessage, code?: string | null, reason?: string | null): ImMessage {
  // Both fields are taken off first, so a message that is no longer failed can't carry an old
  // reason along. Empty ones are left out rather than set to null.
  const { failureCode: _code, failureReason: _reason, ...result } = message
  if (result.sdkStatus !== 'failed') return result
  return { ...result, ...(code && { failureCode: code }), ...(reason && { failureReason: reason }) }
}

function readExtension(input: unknown, content: string, onEmptyMentions: () => string[]): string | null {
  const extension = parsedObject(input)
  // A list in the extension takes precedence. The content is only consulted if that list is
  // missing or empty, not if it holds nothing but blanks.
  const listed = listOf(extension?.mentions)
  let mentions: string[]
  if (listed.length > 0) {
    mentions = cleanIds(listed)
    if (mentions.includes(EVERYBODY)) mentions = [EVERYBODY]
    if (mentions.length === 0) mentions = onEmptyMentions()
  } else {
    mentions = mentionsOfContent(content)
  }
  if (extension === null && mentions.length === 0) return null
  // The cleaned list replaces the one in the extension, whose other entries stay. Without an
  // extension, mentions found in the content create one.
  return encode(mentions.length > 0 ? { ...extension, mentions } : extension)
}

function mentionsOfContent(content: string): string[] {
  // Nearly every message mentions nobody: look before reading the whole content.
  if (!content.includes('"isAll"') && !content.includes('"userIds"')) return []
  const { isAll, userIds } = parsedObject(content) ?? {}
  return toInt64Text(isAll) === '1' ? [EVERYBODY] : cleanIds(listOf(userIds))
}

function cleanIds(ids: unknown[]): string[] {
  // Trimming comes before the `Set`, so that " 5 " and 5 count once; the order of first appearance
  // is kept.
  const texts = ids.map((id) => (id === null || id === undefined ? '' : trim(displayForm(id))))
  return [...new Set(texts)].filter((text) => text !== '')
}

function readQuote(input: unknown, clientMsgId: string): string | null {
  const quote = parsedObject(input)
  if (quote === null) return null
  // Without the test for an empty id, a message that has none would lose any quote whose id is
  // blank.
  const quotesItself = clientMsgId !== '' && trim(displayForm(quote.clientMessageId)) === clientMsgId
  return quotesItself ? null : encode(quote)
}

function readRevokeInfo(source: PlainObject | null): ImRevokeInfo | null {
  if (source === null) return null
  const operatorId = optionalText(source.operatorId ?? source.userId)
  const recalledAt = toInt64Text(source.recalledAt ?? source.time)
  // Details without an operator or a positive time are dropped as a whole. The message stays
  // revoked all the same, as its status doesn't depend on them.
  if (operatorId === null || recalledAt === null || compare(recalledAt, '0') <= 0) return null
  return { operatorId, operatorName: optionalText(source.operatorName ?? source.nickname), recalledAt }
}

export function normalizeConversation(input: unknown): ImConversation {
  const source = plainObject(input)
  // The presence of the key decides, even if its value is null. With it, `lastMsgTime` dates the
  // preview; without it, the time counts as the activity and the preview fields stay null, apart
  // from a type given as `lastMessageType`.
  const hasPreview = Object.hasOwn(source, 'lastMessage')
  const activityTime = source.activityTime ?? (hasPreview ? null : source.lastMsgTime)
  return {
    conversationId: displayText(source.conversationId),
    conversationType: toInt64Text(source.conversationType) === '2' ? 2 : 0,
    targetId: displayText(source.userId ?? source.targetId),
    groupId: optionalText(source.groupId),
    name: optionalText(source.name ?? source.groupName ?? source.targetName),
    avatar:
      optionalText(source.avatar) ?? optionalText(source.groupAvatar) ?? optionalText(source.targetAvatar),
    lastMessage: hasPreview ? optionalText(source.lastMessage) : null,
    lastMessageType: readPreviewType(source.lastMessageType ?? (hasPreview ? source.lastMsgType : null)),
    lastMessageTime: hasPreview ? toInt64Text(source.lastMessageTime ?? source.lastMsgTime) : null,
    lastMessageStatus: hasPreview ? ((source.lastMessageStatus as ImMessageStatus) ?? null) : null,
    sendFailed: source.sendFailed === 1 ? 1 : 0,
    activityTime: toInt64Text(activityTime),
    minSeq: integerOrZero(source.minSeq),
    maxSeq: integerOrZero(source.maxSeq),
    readSeq: integerOrZero(source.readSeq),
    isPinned: toInt64Text(source.isPinned) === '1' ? 1 : 0,
    receiveMsgOpt: readReceiveOption(toInt64Text(source.receiveMsgOpt)),
    groupAtType: smallInteger(source.groupAtType),
    applyGroup: smallInteger(source.applyGroup),
    groupLifecycle: isPlainObject(source.groupLifecycle)
      ? normalizeGroupLifecycle(source.groupLifecycle)
      : null,
  }
}

function readPreviewType(input: unknown): string {
  const type = displayText(input)
  if (type === '') return 'txt'
  if (type === LEGACY_REVOKE) return 'cmd.revoke'
  return KNOWN_CONTENT_TYPES.includes(type) ? type : 'unknown'
}

/**
 * Nothing given means 0, and any option but 0 and 2 becomes 1, so 3 does too.
 */
function readReceiveOption(option: IntegerText | null): 0 | 1 | 2 {
  if (option === null || option === '0') return 0
  return option === '2' ? 2 : 1
}

/**
 * A conversation without a lifecycle isn't inactive. The type guard spares callers another null
 * check on `groupLifecycle`.
 */
export function isInactiveGroup(
  conversation: ImConversation | null | undefined,
): conversation is ImConversation & { groupLifecycle: ImGroupLifecycle } {
  return !!conversation?.groupLifecycle && conversation.groupLifecycle.state !== 'active'
}

export function unreadOf(conversation: ImConversation): IntegerText {
  // Asked for thousands of conversations at once, most of which are read.
  if (conversation.maxSeq === conversation.readSeq || isInactiveGroup(conversation)) return '0'
  // Messages up to `minSeq` don't count as unread either. With `maxSeq` 10, `readSeq` 4 and
  // `minSeq` 6 there are 10 - 6 = 4. A read position ahead of `maxSeq` gives 0 instead of a
  // negative count.
  const seen = largest(conversation.readSeq, conversation.minSeq)
  return largest('0', subtract(conversation.maxSeq, seen))
}

/**
 * An unknown state is read as active and an unknown visibility as visible. An event without a
 * readable time gets the device's present one.
 */
export function normalizeGroupLifecycle(input: unknown): ImGroupLifecycle {
  const source = plainObject(input)
  const state = displayText(source.state ?? source.lifecycleState)
  const visibility = displayText(source.visibility)
  return {
    version: integerOrZero(source.version),
    eventId: displayText(source.eventId),
    groupId: displayText(source.groupId),
    eventType: displayText(source.eventType),
    state: ['left', 'removed', 'dissolved'].includes(state) ? (state as ImLifecycleState) : 'active',
    visibility: visibility === 'hidden' || visibility === 'deleted' ? visibility : 'visible',
    occurredAt: parseTimeMillis(source.occurredAt ?? source.createTime, String(Date.now())),
    operatorId: optionalText(source.operatorId ?? source.operatorUserId),
    operatorNickname: optionalText(source.operatorNickname),
    groupName: optionalText(source.groupName),
    groupAvatar: optionalText(source.groupAvatar),
    targetMembers: listOf(source.targetMembers)
      .filter(isPlainObject)
      .map((member) => publicValue(member) as PlainObject),
  }
}

/**
 * Dashes and colons may be missing, and so may everything after the day. A zone is only accepted
 * after a time, so a bare date has none.
 */
const DATE_TIME = new RegExp(
  String.raw`^(?<year>[+-]?\d{4,6})-?(?<month>\d\d)-?(?<day>\d\d)` +
    String.raw`(?:[ T](?<hour>\d\d)(?::?(?<minute>\d\d)(?::?(?<second>\d\d)(?:[.,](?<fraction>\d+))?)?)?` +
    String.raw`(?: ?(?<zone>[Zz]|(?<sign>[+-])(?<zoneHour>\d\d)(?::?(?<zoneMinute>\d\d))?))?)?$`,
)

/** Milliseconds since 1970 of a number or a date text; `now` for what is neither. */
export function parseTimeMillis(value: unknown, now: IntegerText): IntegerText {
  // Positive integers are milliseconds already, so '20240102' isn't searched for a date. 0 and
  // negative numbers don't fit the pattern and end up as `now`.
  const millis = integerOrZero(value)
  if (compare(millis, '0') > 0) return millis
  const parts = DATE_TIME.exec(displayForm(value))?.groups
  if (!parts) return now

  // Missing parts count as 0. The fraction is brought to three digits: .5 gives 500 and .1234
  // gives 123.
  const time = [
    Number(parts.hour ?? 0),
    Number(parts.minute ?? 0),
    Number(parts.second ?? 0),
    Number((parts.fraction ?? '').slice(0, 3).padEnd(3, '0')),
  ] as const
  const day = [Number(parts.year), Number(parts.month) - 1, Number(parts.day)] as const
  // The setters take a year such as 0050 literally, whereas the `Date` constructor would make it
  // 1950. Year, month and day are set in one call, so that no intermediate date can spill into
  // another month. Without a zone the text is read in the device's own.
  const date = new Date(0)
  if (parts.zone) {
    date.setUTCFullYear(...day)
    date.setUTCHours(...time)
  } else {
    date.setFullYear(...day)
    date.setHours(...time)
  }
  // +08:00 makes 28800000 milliseconds, which are subtracted to reach UTC; -0230 is added, so
  // 03:04 becomes 05:34. With Z or no zone the offset is 0.
  const offset = (Number(parts.zoneHour ?? 0) * 60 + Number(parts.zoneMinute ?? 0)) * 60_000
  const result = date.getTime() - (parts.sign === '-' ? -offset : offset)
  // 8.64e15 is the farthest a `Date` reaches. An invalid date gives NaN, which fails the
  // comparison too.
  return Math.abs(result) <= 8.64e15 ? String(result) : now
}

/** Checks the content of image, voice, video and file messages; other types pass. */
export function validateAttachmentContent(contentType: string, content: unknown): void {
  if (!['img', 'voice', 'video', 'file'].includes(contentType)) return
  // `publicValue` makes the lossless numbers plain; the range checks below would refuse them
  // otherwise.
  const { url, mime, size, name, width, height, duration, coverUrl } = plainObject(
    publicValue(parsedObject(content)),
  )
  const require = (condition: boolean) => check(condition, 'invalid_attachment_content')

  require(isWebAddress(url) && typeof mime === 'string' && mime !== '' && isIntegerWithin(size, 0, Infinity))
  if (contentType === 'file') require(typeof name === 'string' && trim(name) !== '')
  if (contentType === 'img' || contentType === 'video') {
    // Two sides within the limit can still make too large an area, so the product is checked as
    // well.
    require(
      isIntegerWithin(width, 1, LONGEST_SIDE) &&
        isIntegerWithin(height, 1, LONGEST_SIDE) &&
        width * height <= LARGEST_AREA,
    )
  }
  if (contentType === 'voice' || contentType === 'video') require(isIntegerWithin(duration, 1, LONGEST_PLAY))
  if (contentType === 'video') require(isWebAddress(coverUrl))
}

function isIntegerWithin(value: unknown, lowest: number, highest: number): value is number {
  // An integer too large to be exact arrives as text and fails here, even where `highest` is
  // Infinity.
  return Number.isSafeInteger(value) && (value as number) >= lowest && (value as number) <= highest
}

/** A message that arrives again never falls back: neither its status nor what the service once gave it. */
export function mergeMessage(stored: unknown, incoming: unknown): ImMessage {
  return mergeNormalized(normalizeMessage(stored), normalizeMessage(incoming))
}

export function mergeNormalized(stored: ImMessage, incoming: ImMessage): ImMessage {
  // Tried from the strongest down, on both sides: read here and sent there gives read, whichever
  // came first.
  const strongest = (['revoked', 'read', 'sent'] as const).find(
    (status) => stored.sdkStatus === status || incoming.sdkStatus === status,
  )
  // Without a strong status the newcomer decides, so a failed message can go back to sending.
  const sdkStatus = strongest ?? incoming.sdkStatus
  // Content and the rest come from the newcomer. The server's id and the sequence stay as first
  // stored: 4 isn't replaced by 9. Stored revoke details survive a newcomer that lacks them.
  const merged: ImMessage = {
    ...incoming,
    sdkStatus,
    status: statusNumber(sdkStatus),
    serverMsgId: stored.serverMsgId || incoming.serverMsgId,
    seq: stored.seq ?? incoming.seq,
    revokeInfo: incoming.revokeInfo ?? (sdkStatus === 'revoked' ? stored.revokeInfo : null),
  }
  // A second failure without a code keeps the earlier one; for any other status `withFailure`
  // drops both.
  return withFailure(
    merged,
    incoming.failureCode ?? stored.failureCode,
    incoming.failureReason ?? stored.failureReason,
  )
}

const SEARCHED_KEYS: ReadonlySet<string> = new Set([
  'text',
  'title',
  'name',
  'fileName',
  'filename',
  'originalName',
  'nickname',
  'nickName',
  'cardName',
  'locationName',
  'address',
  'area',
  'notice',
  'description',
  'summary',
  'content',
])

/** What local search compares: width and case of letters don't matter. */
export function foldText(text: string): string {
  return text.normalize('NFKC').toLocaleLowerCase()
}

/**
 * Takes the strings under searched keys at any level down to the depth limit, or the plain text of
 * a `txt` message, and joins them folded. Content of another type that is mere text yields
 * nothing.
 */
export function messageSearchText(message: ImMessage): string {
  if (message.sdkStatus === 'revoked' || TYPES_WITHOUT_TEXT.includes(message.contentType)) return ''
  const texts: string[] = []
  const collect = (value: unknown, depth: number) => {
    // Contents come from strangers: one that is nested without end must not break the search.
    if (typeof value !== 'object' || value === null || depth > 50) return
    for (const [key, entry] of Object.entries(value)) {
      // Objects within a list are walked like others, but strings directly in it have no key that
      // says what they are.
      if (typeof entry !== 'string') collect(entry, depth + 1)
      else if (!Array.isArray(value) && SEARCHED_KEYS.has(key)) texts.push(entry)
    }
  }
  const content = parseContent(message.content)
  if (typeof content !== 'string') collect(content, 0)
  else if (message.contentType === 'txt') texts.push(content)
  return foldText(texts.join(' '))
}

function parseContent(content: string): unknown {
  try {
    const value: unknown = JSON.parse(content)
    // "13800138000" is what somebody typed, not a number.
    return typeof value === 'object' || typeof value === 'string' ? value : content
  } catch {
    return content
  }
}

export function matchesMessageQuery(message: ImMessage, query: ImMessageQuery): boolean {
  const { seq } = message
  if (query.conversationId && message.conversationId !== query.conversationId) return false
  // Without a sequence a message has no place in a sequence order or range, so a query for either
  // leaves it out.
  if (seq === null) {
    if (query.order === 'sequence') return false
    if (query.minSequenceExclusive ?? query.maxSequenceInclusive ?? query.beforeSequence) return false
  } else {
    if (query.localOnly) return false
    // With a minimum of 3 and a maximum of 5, sequences 4 and 5 match; `beforeSequence` 5 ends at
    // 4.
    if (query.minSequenceExclusive && compare(seq, query.minSequenceExclusive) <= 0) return false
    if (query.maxSequenceInclusive && compare(seq, query.maxSequenceInclusive) > 0) return false
    if (query.beforeSequence && compare(seq, query.beforeSequence) >= 0) return false
  }
  // `after` is the entry where the previous part ended: only what comes strictly behind it in the
  // query's own order matches, so the entry itself isn't repeated.
  if (query.after && compareForQuery(query)(message, query.after) <= 0) return false
  if (!query.search) return true
  // Notices match a query without search text, but are never found by their words.
  if (message.contentType === 'ntf.group' || message.contentType === 'ntf.system') return false
  // The search text is compared as it stands, so it has to be folded with `foldText` beforehand:
  // 'Hello' wouldn't find 'hello'.
  return messageSearchText(message).includes(query.search)
}
