/*
 * Turns a named operation and its arguments into the description of an HTTP request, and a failed
 * answer into an error. The name selects a builder from a table; the builder picks the fields it
 * knows, runs them through the small checking helpers at the end and wraps the result with a
 * helper for the wanted method and place of the parameters. Nothing is sent here and no state is
 * kept between calls. A bad argument throws while the route is being built, so the caller gets a
 * whole route, null or an error.
 */
import type { ImSession } from './config'
import { check, OstrelError } from './errors'
import { compare, smallInteger, toInt64Text, wireInteger, type IntegerText } from './integers'
import type { LosslessNumber } from './json'
import type { ImMessage } from './recordTypes'
import {
  displayText,
  isPlainObject,
  isWebAddress,
  listOf,
  plainObject,
  textOf,
  trim,
  type PlainObject,
} from './values'

/** How a request reaches the service; `path` is relative to the API base URL. */
export interface ImServiceRoute {
  method: string
  /**
   * Already percent-encoded where a builder puts an id into it: group "a/b" gives
   * app/group/base/a%2Fb. Encoding it again would change the id.
   */
  path: string
  /** Null and absent values are left out. */
  query: PlainObject
  /**
   * Null for requests that carry their parameters in the query, including some POST requests.
   */
  body: unknown
  /** The answer comes in portions: by page number, or by a cursor from each answer. */
  pagination?: 'pages' | 'cursor'
}

/**
 * Session and message are optional because only messages.revoke reads them; the other builders
 * work from the arguments alone.
 */
type RouteBuilder = (
  args: PlainObject,
  session?: ImSession | null,
  message?: ImMessage,
) => ImServiceRoute | null

/**
 * Keys are the public operation names. A builder names the arguments it reads, so in most entries
 * an unknown argument is dropped silently; profile.update and preferences.update refuse it
 * instead.
 */
const ROUTES: Record<string, RouteBuilder> = {
  'contacts.search': ({ query, source }) =>
    get('app/user/query', { queryStr: bounded(query, 128, 1), source: oneOf(source, [0, 1]) }),
  'contacts.updateRemark': ({ userId, remark, description }) =>
    post('app/friend/setRemarkOrDesc', {
      friendId: required(userId),
      remark: bounded(remark, 10),
      desc: bounded(description, 500),
    }),
  'contacts.setStarred': ({ userId, starred }) =>
    post(flag(starred) ? 'app/friend/markStar' : 'app/friend/unmarkStar', { friendId: required(userId) }),
  'contacts.get': ({ userId, source, conversationId, cardClientMsgId }) =>
    get('app/friend/info', {
      friendId: required(userId),
      source: isGiven(source) ? smallInteger(source) : null,
      conversationId: textOf(conversationId) ? conversationId : null,
      cardClientMsgId: textOf(cardClientMsgId) ? cardClientMsgId : null,
    }),
  'contacts.requestFriend': ({ userId, srcFrom, discoveryCapability, description, remark, source }) => {
    check(['0', '1', '2', '3', '4'].includes(textOf(srcFrom)))
    // Both texts go out as given, with an empty string for null or absent, whereas
    // contacts.updateRemark sends the trimmed result of bounded.
    check(textOf(description).length <= 300 && textOf(remark).length <= 32)
    return post('app/friend/req', {
      friendId: required(userId),
      srcFrom,
      discoveryCapability: required(discoveryCapability),
      desc: description ?? '',
      remark: remark ?? '',
      source: smallInteger(source, 1),
    })
  },
  'contacts.remove': ({ userId }) => command('app/friend/delete', { friendId: required(userId) }),
  'contacts.blacklist': () => list('app/user/blacklist/list', 'pages'),
  'contacts.block': ({ userId }) => command('app/user/blacklist/add', { toUid: required(userId) }),
  'contacts.unblock': ({ userId }) => command('app/user/blacklist/cancel', { toUid: required(userId) }),
  'contacts.isBlocked': ({ userId }) => get('app/user/blacklist/isIn', { toUid: required(userId) }),
  'contacts.refresh': () => list('app/friend/list', 'pages'),
  'contacts.requests': () => list('app/friend/reqList', 'pages'),
  'contacts.accept': (args) => post('app/friend/agree', friendAnswer(args)),
  'contacts.reject': (args) => post('app/friend/refuse', friendAnswer(args)),

  'profile.get': () => get('app/user/getInfo'),
  'profile.update': (args) => post('app/user/update', profileChanges(args)),
  'preferences.get': () => command('app/user/setting/info'),
  'preferences.update': (args) => post('app/user/setting/update', preferenceChanges(args)),

  'favorites.list': ({ page, pageSize }) =>
    get('msgCollect/query', {
      pageNum: pageArgument(page, 1, 1_000_000),
      pageSize: pageArgument(pageSize, 30, 100),
    }),
  'favorites.add': ({ messageId }) => post('msgCollect/add', { messageId: required(messageId, 255) }),
  'favorites.remove': ({ id }) => post('msgCollect/delete', { id: recordId(id) }),

  'groups.inviteCapability': ({ groupId }) => command(`${groupPath(groupId)}/invite-capability`),
  'groups.discover': ({ query, source }) =>
    get('app/group/base/query', { queryStr: bounded(query, 512, 1), source: oneOf(source, [0, 1]) }),
  'groups.applyToJoin': ({ groupId, userNickname, reason, inviteCapability }) =>
    post('app/group/apply', {
      groupId: required(groupId),
      userNickname: bounded(userNickname, 64),
      applyReason: bounded(reason, 500),
      inviteCapability: bounded(inviteCapability, 512, 1),
    }),
  'groups.refresh': () => list('app/group/base/list', 'pages', { isAsc: 'desc' }),
  'groups.get': ({ groupId }) => get(groupPath(groupId)),
  'groups.members': ({ groupId }) =>
    list('app/group/member/cursor-list', 'cursor', { groupId: required(groupId), isAsc: 'desc' }),
  'groups.create': (args) => post('app/group/base/create', { groupMember: memberList(args) }),
  'groups.invite': (args) =>
    post('app/group/member/invitation', {
      groupId: required(args.groupId),
      members: memberList(args),
      ...filled({ applyReason: trimmed(args.applicationReason) }),
    }),
  'groups.remove': (args) => post('app/group/member/remove', groupMembers(args)),
  'groups.setAdministrators': (args) =>
    post(flag(args.enabled) ? 'app/group/base/setAdmin' : 'app/group/base/cancelAdmin', groupMembers(args)),
  'groups.setMembersMuted': (args) => {
    // Read once, because it decides both the type and whether a duration belongs in the body.
    // Muting for 10 minutes gives type 1 and duration 10; unmuting gives type 0 and ignores
    // durationMinutes, since spreading false adds nothing.
    const muted = flag(args.muted)
    return post('app/group/member/mute', {
      groupId: required(args.groupId),
      type: muted ? 1 : 0,
      memberListBos: memberList(args),
      ...(muted && { duration: muteDuration(args.durationMinutes) }),
    })
  },
  'groups.transferOwnership': ({ groupId, memberUserId, memberNickname }) =>
    post('app/group/base/transference', {
      groupId: required(groupId),
      member: { userId: required(memberUserId), ...filled({ nicknameInGroup: trimmed(memberNickname) }) },
    }),
  'groups.updateGovernance': (args) => post('app/group/base/setSwitch', governance(args)),
  'groups.setAllMuted': (args) =>
    post('app/group/base/setSwitch', { ...governance(args), allPersonProhibitMsg: flag(args.muted) ? 1 : 0 }),
  'groups.update': ({ groupId, avatar, name, notice, introduction }) => {
    // An empty string counts as a change and is sent, so name "" yields groupName "", while null
    // or absent leaves the field alone.
    const changes = given({ avatar, groupName: name, groupNotice: notice, groupIntroduction: introduction })
    // Built before the test for changes, so a missing groupId is refused even when there would be
    // nothing to send.
    const body = { groupId: required(groupId), ...changes }
    return Object.keys(changes).length ? post('app/group/base/modifyInfo', body) : null
  },
  'groups.updateMyNickname': ({ groupId, nickname }) =>
    post('app/group/member/modifyNickname', { groupId: required(groupId), nickname: trimmed(nickname) }),
  'groups.leave': ({ groupId }) => post('app/group/member/exit', { groupId: required(groupId) }),
  'groups.disband': ({ groupId }) => command('app/group/base/disbandGroup', { id: required(groupId) }),

  'groupApplications.list': ({ groupId, page, pageSize }) =>
    get('app/group/apply/list', {
      groupId: required(groupId),
      pageNum: pageArgument(page, 1, 1_000_000),
      pageSize: pageArgument(pageSize, 20, 100),
    }),
  'groupApplications.approve': (args) => post('app/group/apply/agree', applicationAnswer(args)),
  'groupApplications.reject': (args) => post('app/group/apply/refuse', applicationAnswer(args)),

  'reports.submit': ({ targetType, targetId, type, reason, content, imageUrls, chatMessageId }) => {
    const id = required(targetId)
    check(/^[1-9]\d*$/.test(id))
    // Blank entries are dropped before counting, so four addresses and an empty one still pass.
    const images = listOf(imageUrls).map(trimmed).filter(Boolean)
    const chatMsg = displayText(chatMessageId)
    // The limit of 1000 applies to the joined text, commas included: four addresses of 249
    // characters make 996 + 3 = 999 and pass, four of 250 make 1003 and are refused.
    check(images.length <= 4 && images.join(',').length <= 1000 && chatMsg.length <= 255)
    return post('app/report/add', {
      targetType: oneOf(targetType, [1, 2, 3]),
      targetId: id,
      type: bounded(type, 255),
      reason: bounded(reason, 255),
      content: bounded(content, 255),
      imgs: images.join(','),
      chatMsg,
    })
  },

  'pinnedMessages.list': ({ conversationId }) =>
    get('chat/msg/pin/list', { conversationId: required(conversationId) }),
  'pinnedMessages.pin': (args) => post('chat/msg/pin', messageReference(args)),
  'pinnedMessages.cancel': (args) => post('chat/msg/pin/cancel', messageReference(args)),

  'conversations.markRead': ({ conversationId, readSequence }) =>
    post('chat/conversation/mark_read', {
      conversationId: required(conversationId),
      readSeq: wireInteger(sequenceArgument(readSequence)),
    }),
  'conversations.update': ({ conversationId, pinned, muted }) => {
    // False is a change too: pinned false becomes isPinned 0 and is sent. Only null or absent
    // flags drop out, and if both do, the route is null.
    const changes = switches({ isPinned: pinned, receiveMsgOpt: muted })
    const body = { conversationId: required(conversationId), ...changes }
    return Object.keys(changes).length ? post('chat/conversation/update', body) : null
  },
  'conversations.hide': (args) => post('chat/conversation/hide', conversationReference(args)),
  'conversations.delete': (args) => post('chat/conversation/delete', conversationReference(args)),

  'messages.clear': (args) => post('chat/conversation/clear', conversationReference(args)),
  'messages.deleteForCurrentUser': (args) =>
    post('chat/msg/delete', {
      ...conversationReference(args),
      clientMsgIds: idList(args.clientMessageIds, 100),
    }),
  'messages.deleteForAll': (args) =>
    post('chat/msg/deleteBoth', {
      ...conversationReference(args),
      clientMsgIds: idList(args.clientMessageIds, 100),
      isAll: false,
    }),
  'messages.revoke': (_args, session, message) => {
    // Both are read below without further null tests, so either one missing ends here, under the
    // same code.
    check(session && message, 'message_not_found')
    // The fields come from the stored message, not from the arguments. A group message is
    // addressed by its groupId, a single-chat one by its receiverId; a message without a number
    // goes out with seq null.
    return post('chat/msg/revoke', {
      userId: session.userId,
      userNickname: message.senderName,
      conversationId: message.conversationId,
      seq: message.seq === null ? null : wireInteger(message.seq),
      clientMsgId: message.clientMsgId,
      targetId: message.groupId ?? message.receiverId,
    })
  },

  'attachments.upload': () => command('oss/upload'),
  'attachments.refreshAccess': (args) => {
    const ossId = trimmed(args.attachmentId)
    // Same pattern as recordId, repeated so that the refusal carries its own code. It also runs
    // before messageReference, so a bad attachment id is reported ahead of a missing message
    // reference.
    check(/^[1-9]\d{0,18}$/.test(ossId), 'invalid_attachment_access_request')
    return post('oss/attachment/access', { ...messageReference(args), ossId })
  },

  'groupLifecycles.sync': ({ afterVersion, limit }) => {
    const version = wireInteger(afterVersion)
    // Compared as text of digits, so that a version beyond 2^53 isn't rounded on the way. Version
    // 0 is allowed.
    check(compare(version.toString(), '0') >= 0)
    return get('app/group/lifecycle/sync', { afterVersion: version, limit: pageArgument(limit, 100, 100) })
  },
  'groupLifecycles.ack': ({ eventIds }) => {
    // The minimum of 0 lets an empty list through, which then becomes null: there is nothing to
    // acknowledge and no request is needed.
    const ids = idList(eventIds, 100, 0)
    return ids.length ? post('app/group/lifecycle/ack', { eventIds: ids }) : null
  },
  'groupLifecycles.handle': ({ groupId, eventId, action }) => {
    check(action === 'hide' || action === 'delete', 'invalid_group_lifecycle_action')
    return post('app/group/lifecycle/handle', {
      groupId: required(groupId),
      eventId: required(eventId),
      action,
    })
  },

  'extensions.requestJson': extensionRoute,
  'extension.requestJson': extensionRoute,
}

/** Null when the request has nothing to tell the service. */
export function resolveServiceRoute(
  name: string,
  args: PlainObject,
  session?: ImSession | null,
  message?: ImMessage,
): ImServiceRoute | null {
  // Looks at own keys only. A plain lookup of "constructor" would find the function inherited from
  // Object.prototype and call it as a builder.
  check(Object.hasOwn(ROUTES, name), 'unsupported_operation')
  return ROUTES[name](args, session, message)
}

/** The error for a failed answer, with the service's own words when they are meant for people. */
export function serverError(code: string, recoverable: boolean, body: PlainObject): OstrelError {
  // A string in msg wins even when it is empty; message is read only when msg is no string.
  const text = typeof body.msg === 'string' ? body.msg : typeof body.message === 'string' ? body.message : ''
  // Control and text-direction characters go first and leave no space behind, so a line break
  // between two words joins them. Only then are the remaining runs of white space reduced to one
  // space.
  const cleaned = text
    // oxlint-disable-next-line no-control-regex
    .replace(/[\u0000-\u001f\u007f\u202a-\u202e\u2066-\u2069]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
  // Spreading splits by code point, so the cut never falls inside a surrogate pair.
  const kept = [...cleaned].slice(0, 180).join('')
  // The first pattern catches texts such as "HTTP: 404", the second joined identifiers such as
  // "request_failed". A single plain word matches neither and is shown.
  const isTechnical =
    /^(http|server)[_\s:.-]*\d{3}$/i.test(kept) || /^[a-z][a-z0-9]*([_:.-][a-z0-9]+)+$/i.test(kept)
  const message = isTechnical ? undefined : kept || undefined
  // The text is passed twice, as the error's message and as the service's own words. When it is
  // undefined, the error shows its code instead.
  return new OstrelError(code, message, recoverable, message)
}

/**
 * Accepts numbers as well as text, so user 7 becomes "7". Text that is empty after trimming is
 * refused, and the length is measured after trimming.
 */
export function required(value: unknown, longest = Infinity): string {
  const text = trimmed(value)
  check(text && text.length <= longest)
  return text
}

/** Texts without repeats. */
export function idList(value: unknown, most: number, least = 1): string[] {
  // The upper limit counts the entries as given, repeats included. Numbers are refused here,
  // unlike in required, so [7] fails where ["7"] passes.
  check(Array.isArray(value) && value.length <= most && value.every((id) => typeof id === 'string'))
  // Trimming comes before the Set, so " 7" and "7" count as one id. The order of first appearance
  // is kept: 7, 8, 7 gives 7, 8.
  const ids = [...new Set(value.map((id) => required(id)))]
  check(ids.length >= least)
  return ids
}

/** A page number or size; absent gives the default, anything unreadable is refused. */
export function pageArgument(value: unknown, standard: number, most: number): number {
  const number = isGiven(value) ? smallInteger(value) : standard
  check(number >= 1 && number <= most, 'invalid_page_size')
  return number
}

/**
 * Unreadable input falls back to -1 and so fails the same test as a negative number, instead of
 * passing as sequence 0.
 */
export function sequenceArgument(value: unknown): IntegerText {
  const sequence = toInt64Text(value, '-1')
  check(compare(sequence, '0') >= 0)
  return sequence
}

function get(path: string, query: PlainObject = {}): ImServiceRoute {
  return { method: 'GET', path, query, body: null }
}

function post(path: string, body: PlainObject): ImServiceRoute {
  return { method: 'POST', path, query: {}, body }
}

/**
 * For endpoints that take a POST with its parameters in the query and no body.
 */
function command(path: string, query: PlainObject = {}): ImServiceRoute {
  return { method: 'POST', path, query, body: null }
}

/**
 * The mark tells the caller that one answer may not be the whole list; page numbers and cursors
 * are not added here.
 */
function list(path: string, pagination: 'pages' | 'cursor', query: PlainObject = {}): ImServiceRoute {
  return { ...get(path, query), pagination }
}

const EXTENSION_METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE', 'HEAD', 'OPTIONS']

/** Any request below the API base URL, and none beside it. */
function extensionRoute(args: PlainObject): ImServiceRoute {
  const method = trimmed(args.method).toUpperCase()
  const path = trimmed(args.path)
  // Refusing the colon rules out a scheme, and refusing a leading slash rules out "//host". The
  // backslash and "%" are refused because URL parsers may read them as a slash and "%2e" as a dot,
  // which would get around the segment test. Dots inside a name, as in "a/b.c/d", are fine.
  check(
    EXTENSION_METHODS.includes(method) &&
      /^[^/:\\#?%\s][^:\\#?%\s]*$/.test(path) &&
      !path.split('/').some((segment) => segment === '.' || segment === '..'),
    'unsupported_extension_request',
  )
  // The fallbacks use ?? so that a body of 0, false or "" is sent as it is.
  return {
    method,
    path,
    query: plainObject(args.query ?? args.queryParameters),
    body: args.body ?? args.data ?? null,
  }
}

/**
 * Zero, false and the empty string count as given; callers depend on this to send switched-off
 * flags and emptied texts.
 */
function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null
}

function given(fields: PlainObject): PlainObject {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => isGiven(value)))
}

/**
 * Stricter than given: empty strings are left out too, for optional texts that should not appear
 * blank in the body.
 */
function filled(fields: Record<string, string>): PlainObject {
  return Object.fromEntries(Object.entries(fields).filter(([, text]) => text))
}

function trimmed(value: unknown): string {
  return trim(displayText(value))
}

/**
 * An absent value becomes "" and passes unless shortest is at least 1, so optional texts are sent
 * as empty strings rather than left out.
 */
function bounded(value: unknown, longest: number, shortest = 0): string {
  const text = trimmed(value)
  check(text.length >= shortest && text.length <= longest)
  return text
}

/**
 * No conversion: 1 or "true" is refused, so a mistyped flag can't switch something by accident.
 */
function flag(value: unknown): boolean {
  check(typeof value === 'boolean')
  return value
}

/**
 * Null and absent flags are dropped before flag sees them, as it would refuse them. The service
 * receives 1 or 0.
 */
function switches(flags: PlainObject): PlainObject {
  return Object.fromEntries(Object.entries(given(flags)).map(([key, value]) => [key, flag(value) ? 1 : 0]))
}

/**
 * An absent value reads as 0, so it passes where 0 is allowed, as for a search source, and is
 * refused where the list starts at 1, as for a report's target type.
 */
function oneOf(value: unknown, allowed: number[]): number {
  const number = smallInteger(value)
  check(allowed.includes(number))
  return number
}

/**
 * Stays text, so up to 19 digits survive unrounded. A leading zero is refused, as in "0123".
 */
function recordId(value: unknown): string {
  const id = required(value)
  check(/^[1-9]\d{0,18}$/.test(id))
  return id
}

/**
 * The request id and version appear only when given. The version goes through wireInteger, which
 * writes it as a number with all its digits.
 */
function friendAnswer({ userId, description, requestId, requestVersion }: PlainObject): PlainObject {
  return {
    friendId: required(userId),
    desc: description ?? null,
    ...given({ requestId }),
    ...(isGiven(requestVersion) && { requestVersion: wireInteger(requestVersion) }),
  }
}

function profileChanges(args: PlainObject): PlainObject {
  const { sign, avatar, ...others } = args
  const changes = given({ sign, avatar })
  // Any other key refuses the whole update, even one whose value is undefined, because the rest
  // object collects it all the same.
  check(Object.keys(others).length === 0 && Object.keys(changes).length > 0)
  if ('sign' in changes) check(typeof sign === 'string' && sign.length <= 300)
  if ('avatar' in changes) {
    // Replaces the value with its trimmed form, so the address that is checked is also the one
    // that is sent. An empty avatar or one with a "javascript:" scheme doesn't get through.
    changes.avatar = bounded(avatar, 2048)
    check(isWebAddress(changes.avatar))
  }
  return changes
}

const PREFERENCES = [
  'allowPhoneSearch',
  'allowUsernameSearch',
  'messageVibrate',
  'messageNotify',
  'entering',
  'messageReadStatus',
  'publicPersonalLocation',
  'multipleDeviceLogin',
  'addMethodGroup',
  'addMethodCard',
  'addMethodQr',
  'callNotification',
  'appNotificationVoice',
  'displayPhone',
  'addFriendVerficate',
]

function preferenceChanges(args: PlainObject): PlainObject {
  const entries = Object.entries(args)
  check(entries.length > 0)
  return Object.fromEntries(
    entries.map(([key, value]) => {
      // The fallback of -1 makes an unreadable value fail; with 0 it would quietly switch the
      // setting off. One bad entry refuses them all.
      const setting = smallInteger(value, -1)
      check(PREFERENCES.includes(key) && (setting === 0 || setting === 1))
      return [key, setting]
    }),
  )
}

/**
 * Encoding keeps an id with a slash within one path segment.
 */
function groupPath(groupId: unknown): string {
  return `app/group/base/${encodeURIComponent(required(groupId))}`
}

/**
 * Nicknames are keyed by user id and looked up as own keys, so an id such as "constructor" finds
 * no inherited value. Members without a nickname, or with a blank one, carry just the userId.
 */
function memberList({ memberUserIds, memberNicknames }: PlainObject): PlainObject[] {
  const nicknames = isPlainObject(memberNicknames) ? memberNicknames : {}
  return idList(memberUserIds, 1000).map((userId) => ({
    userId,
    ...filled({ nicknameInGroup: Object.hasOwn(nicknames, userId) ? trimmed(nicknames[userId]) : '' }),
  }))
}

function groupMembers(args: PlainObject): PlainObject {
  return { groupId: required(args.groupId), members: memberList(args) }
}

/**
 * Absent or unreadable minutes fall back to 0 and are refused along with zero and negative ones,
 * so a mute without a duration never goes out.
 */
function muteDuration(minutes: unknown): LosslessNumber {
  check(compare(toInt64Text(minutes, '0'), '0') > 0, 'invalid_mute_duration')
  return wireInteger(minutes)
}

/**
 * Only the switches that were given are sent. groups.setAllMuted spreads this first and then sets
 * allPersonProhibitMsg, so its own muted flag wins over an argument of that name.
 */
function governance(args: PlainObject): PlainObject {
  const { groupId, groupingVerification, privacyGroups, allowPrivateChat, allPersonProhibitMsg } = args
  return {
    groupId: required(groupId),
    ...switches({ groupingVerification, privacyGroups, allowPrivateChat, allPersonProhibitMsg }),
  }
}

/**
 * The applicant's name is always sent, untrimmed and possibly empty, while a blank reason is left
 * out.
 */
function applicationAnswer({ groupId, applicantUserId, applicantName, reason }: PlainObject): PlainObject {
  return {
    groupId: required(groupId),
    userId: required(applicantUserId),
    userNickname: displayText(applicantName),
    ...filled({ processReason: trimmed(reason) }),
  }
}

function conversationReference({ conversationId }: PlainObject): PlainObject {
  return { conversationId: required(conversationId) }
}

/**
 * Callers say clientMessageId and the service clientMsgId; a caller that passes a stored message's
 * fields must rename that one, or it is refused as missing.
 */
function messageReference(args: PlainObject): PlainObject {
  return { ...conversationReference(args), clientMsgId: required(args.clientMessageId) }
}
