/*
 * Carries out named calls of the signed-in user and brings the local state in line with the
 * answers. `runService` is the way in: it reads what has to be known beforehand, finds the route,
 * asks once or page by page, and then runs the entry of `EFFECTS` with the same name, if there is
 * one. An effect gets the answer and the earlier state, and works through the parts of the
 * `Session`. If the main request fails, its effect doesn't run. Putting away an ended group takes
 * a detour through a second named call.
 */
import { isInactiveGroup, normalizeGroupLifecycle } from './codecs'
import { checkAttachmentFile, sessionSnapshot } from './config'
import { check, OstrelError, toOstrelError } from './errors'
import { nextCursor, rowsOf, type ImUpload } from './http'
import { integerOrZero, largest, smallInteger, toInt64Text, type IntegerText } from './integers'
import type { ImConversation, ImMessage } from './recordTypes'
import { idList, required, resolveServiceRoute, sequenceArgument, type ImServiceRoute } from './routes'
import type { Session } from './session'
import { displayText, isWebAddress, plainObject, textOf, trim, type PlainObject } from './values'

/**
 * 10,000 pages of 100 rows make exactly `MAX_ROWS`, so the row limit matters when pages come back
 * longer than asked for.
 */
const MAX_PAGES = 10_000
const MAX_ROWS = 1_000_000
const PAGE_SIZE = 100

/** A named request of the signed-in user. */
export interface Call {
  session: Session
  name: string
  args: PlainObject
}

/** They concern what is there when the user asks for it, not what is said before the answer comes. */
const PUT_AWAY = ['conversations.hide', 'conversations.delete', 'messages.clear']

/** What was known before the call. */
interface Before {
  message?: ImMessage
  /** How far the conversation had come. */
  maxSeq: IntegerText
}

/**
 * These skip `ensureGroup`, because looking at a group or asking to join has to work after it has
 * ended for the user. Another `groups.` call with a `groupId` goes through that check unless it is
 * listed here.
 */
const OPEN_TO_ENDED_GROUPS = ['groups.get', 'groups.members', 'groups.refresh', 'groups.applyToJoin']

/** Asks the service, and takes over here what a success changes. */
export async function runService(call: Call): Promise<unknown> {
  const { session, name, args } = call
  const { store, lifecycles, login, outbox, announcer } = session
  if (name.startsWith('groups.') && textOf(args.groupId) && !OPEN_TO_ENDED_GROUPS.includes(name)) {
    await lifecycles.ensureGroup(required(args.groupId))
  }
  // Read before the request: if `maxSeq` is 8 now and message 9 arrives during the wait, the
  // effect still starts from 8.
  const conversation = PUT_AWAY.includes(name)
    ? await store.conversation(required(args.conversationId))
    : undefined
  if (isInactiveGroup(conversation) && name !== 'messages.clear') {
    return removeEndedGroup(call, name, conversation)
  }
  if (name === 'messages.deleteForAll') {
    // The service would find nothing to delete, and get the message afterwards.
    const isOnItsWay = idList(args.clientMessageIds, 100).some((id) => outbox.has(id))
    if (isOnItsWay) throw new OstrelError('message_not_sent', undefined, true)
  }
  // Needed twice: the route is built from it, and the effect saves a revoked copy of it.
  const message = name === 'messages.revoke' ? await store.message(required(args.clientMessageId)) : undefined
  const route = resolveServiceRoute(name, args, login.user, message)
  // Without a route there is nothing to ask, and the call ends without effect or announcement.
  if (!route) return null

  const answer = await (route.pagination ? fetchRows(call, route) : callOnce(call, route))
  // A plain lookup would also find inherited members such as `constructor` for a call of that
  // name.
  if (Object.hasOwn(EFFECTS, name)) {
    // Awaited before `changed()`, so that those who read on the announcement find the store
    // already written.
    await EFFECTS[name](call, answer, { message, maxSeq: conversation?.maxSeq ?? '0' })
  }
  if (name.startsWith('conversations.') || name.startsWith('messages.')) await announcer.changed()
  return answer
}

/** An ended group is put away by closing its lifecycle event. */
async function removeEndedGroup(call: Call, name: string, conversation: ImConversation): Promise<unknown> {
  const { store, announcer } = call.session
  const { conversationId, groupId } = conversation
  const { eventId } = conversation.groupLifecycle!
  const action = name === 'conversations.hide' ? 'hide' : 'delete'
  // This name neither begins with `groups.` nor stands in `PUT_AWAY`, so the inner call can't lead
  // back here. `applyLifecycleAnswer` takes over its answer.
  const handling = { ...call, name: 'groupLifecycles.handle', args: { groupId, eventId, action } }
  try {
    return await runService(handling)
  } catch (failure) {
    // The text says that the lifecycle event doesn't exist. It is compared literally, so a
    // different wording is passed on as a failure.
    if (toOstrelError(failure).serverMessage !== '群生命周期事件不存在') throw failure
    // Read again because the group may have become active, or got another event, during the
    // request. Only if the same event still stands is the conversation put away locally.
    const current = await store.conversation(conversationId)
    if (!isInactiveGroup(current) || current.groupLifecycle.eventId !== eventId) throw failure
    await store.hide(conversationId, current.maxSeq, name === 'conversations.delete')
    await announcer.changed()
    return null
  }
}

async function callOnce({ session, name, args }: Call, route: ImServiceRoute): Promise<unknown> {
  let upload: ImUpload | undefined
  if (name === 'attachments.upload') {
    checkAttachmentFile(args.file)
    upload = { file: args.file, clientTag: textOf(args.clientTag) }
  }
  return session.http.request(route.method, route.path, route.body, route.query, upload)
}

/**
 * Returns the rows of the pages in the order they came, or throws; a partial list is never
 * returned.
 */
async function fetchRows({ session }: Call, route: ImServiceRoute): Promise<PlainObject[]> {
  const { method, path, body, pagination } = route
  const rows: PlainObject[] = []
  let cursor = ''
  for (let page = 1; page <= MAX_PAGES; page++) {
    // Spread after `route.query`, so the place and the page size win over the same names in the
    // route. Pages count from 1, and the first cursor is sent as null.
    const place = pagination === 'pages' ? { pageNum: page } : { cursor: cursor || null }
    const query = { ...route.query, ...place, pageSize: PAGE_SIZE }
    const answer = await session.http.request(method, path, body, query)
    const found = rowsOf(answer)
    for (const row of found) rows.push(row)
    check(rows.length <= MAX_ROWS, 'response_limit')
    if (pagination === 'cursor') {
      const next = nextCursor(answer, cursor)
      if (next === null) return rows
      cursor = next
    } else {
      const total = toInt64Text(plainObject(answer).total)
      // With a total of 250, the third page brings 250 rows and ends it. Without a total, a page
      // of 40 is the last, while a full one leads to one more request.
      const isLast = total === null ? found.length < PAGE_SIZE : rows.length >= Number(total)
      // An empty page ends the loop even if the total promises more, or it would go on asking up
      // to `MAX_PAGES`.
      if (!found.length || isLast) return rows
    }
  }
  throw new OstrelError('response_limit')
}

/** What a successful call changes on this side. */
const EFFECTS: Record<string, (call: Call, answer: unknown, before: Before) => void | Promise<void>> = {
  async 'contacts.refresh'({ session: { synchroniser, announcer } }, answer) {
    const rows = answer as PlainObject[]
    // `contactsChanged` goes out even when nothing new was taken, but after the announcement of a
    // change.
    if (await synchroniser.takeContacts(rows)) await announcer.changed()
    announcer.emit('contactsChanged', rows)
  },
  'groups.refresh': ({ session: { announcer } }, answer) =>
    announcer.emit('groupsChanged', answer as PlainObject[]),

  async 'conversations.markRead'({ session: { store, announcer, outbox }, args }) {
    const conversationId = required(args.conversationId)
    const sequence = sequenceArgument(args.readSequence)
    await store.advanceRead(conversationId, sequence)
    // The position is saved either way; only the receipt is left out. `runService` still announces
    // the change.
    if (args.sendReadReceipt === false) return
    // Announced before the receipt is sent, so the new read position shows without waiting for it,
    // and stays if sending fails.
    await announcer.changed()
    await outbox.sendReadReceipt(conversationId, sequence)
  },
  async 'conversations.update'({ session: { store, synchroniser }, args }) {
    const { pinned, muted } = args
    const conversationId = required(args.conversationId)
    await store.write(async (handle) => {
      const conversation = await handle.get('conversations', conversationId)
      if (!conversation) return
      // Only booleans change a setting: `pinned: true` without `muted` gives `isPinned` 1 and
      // keeps `receiveMsgOpt`.
      handle.put('conversations', conversationId, {
        ...conversation,
        isPinned: typeof pinned === 'boolean' ? (pinned ? 1 : 0) : conversation.isPinned,
        receiveMsgOpt: typeof muted === 'boolean' ? (muted ? 1 : 0) : conversation.receiveMsgOpt,
      })
    })
    // A list that was asked for before may bring the old settings back, until it is asked for again.
    synchroniser.schedule(0)
  },
  'conversations.hide': ({ session, args }, _answer, { maxSeq }) =>
    session.store.hide(required(args.conversationId), maxSeq, false),
  async 'conversations.delete'(call, _answer, before) {
    const { session, args } = call
    await session.store.hide(required(args.conversationId), await clearedUpTo(call, before), true)
  },

  async 'messages.clear'(call, _answer, before) {
    const { store, announcer } = call.session
    const conversationId = required(call.args.conversationId)
    const upTo = await clearedUpTo(call, before)
    await store.write((handle) => store.clearHistory(handle, conversationId, upTo, true))
    announcer.emit('conversationCleared', { conversationId })
  },
  async 'messages.deleteForAll'({ session: { store }, args }) {
    const ids = idList(args.clientMessageIds, 100)
    await store.write((handle) => store.deleteMessages(handle, required(args.conversationId), ids))
  },
  async 'messages.revoke'({ session: { store, announcer, clock } }, _answer, { message }) {
    const revokeInfo = {
      operatorId: store.userId,
      operatorName: trim(displayText(message?.senderName)) || null,
      recalledAt: clock.serviceTime(),
    }
    const saved = await store.saveMessage({ ...message, sdkStatus: 'revoked', revokeInfo })
    if (saved) announcer.emit('messageChanged', saved)
  },

  'groups.leave': applyLifecycleAnswer,
  'groups.disband': applyLifecycleAnswer,
  'groupLifecycles.handle': applyLifecycleAnswer,
  'groups.remove': ({ session }) => session.lifecycles.request(),
  'groups.applyToJoin': ({ session }) => session.lifecycles.startAfresh(),

  'attachments.refreshAccess'({ args }, answer) {
    // Changes nothing here, but makes the call fail if the answer doesn't fit. `ossId` counts only
    // when `attachmentId` is missing, and a lifetime of 120 seconds passes while 121 doesn't.
    const { attachmentId, ossId, url, expiresInSeconds } = plainObject(answer)
    const seconds = smallInteger(expiresInSeconds)
    check(
      trim(displayText(attachmentId ?? ossId)) === trim(displayText(args.attachmentId)) &&
        isWebAddress(url) &&
        seconds >= 1 &&
        seconds <= 120,
      'invalid_attachment_access_response',
    )
  },
  'profile.get'({ session }, answer) {
    // The first of the three that is a web address is taken, in this order; if none is, the avatar
    // stays as it was.
    const { avatar, userAvatar, targetAvatar } = plainObject(answer)
    const addresses = [avatar, userAvatar, targetAvatar].map((value) => trim(displayText(value)))
    takeAvatar(session, addresses.find(isWebAddress))
  },
  'profile.update': ({ session, args }) => takeAvatar(session, trim(displayText(args.avatar))),
}

/** The service may have had messages that were still on their way here. */
async function clearedUpTo({ session, args }: Call, { maxSeq }: Before): Promise<IntegerText> {
  const query = { conversationId: required(args.conversationId) }
  // If 8 was known and the service gives a `minSeq` of 10, the result is 10. A failed request only
  // loses this correction and leaves 8, since the main call has already succeeded.
  const conversation = await session.http.get('chat/conversation/cloud/info', query).catch(() => null)
  return largest(maxSeq, integerOrZero(plainObject(conversation).minSeq))
}

async function applyLifecycleAnswer({ session, args }: Call, answer: unknown): Promise<void> {
  const { lifecycles, announcer } = session
  const { eventId, groupId } = normalizeGroupLifecycle(answer)
  // An answer without an event or about another group must not reach `lifecycles.apply`.
  check(eventId && groupId === required(args.groupId), 'invalid_group_lifecycle_response')
  // Events of other groups may still be missing below this one's version: the synchronisation brings them in order.
  if (await lifecycles.apply(answer, undefined, false)) await announcer.changed()
  // Asked for even when `apply` changed nothing.
  lifecycles.request()
}

function takeAvatar({ login, announcer }: Session, avatar: string | undefined): void {
  if (!isWebAddress(avatar)) return
  // A new object takes the place of the old one, so the old one stays unchanged for whoever still
  // holds it.
  login.user = { ...login.user, avatar }
  announcer.emit('profileChanged', sessionSnapshot(login.user))
}
