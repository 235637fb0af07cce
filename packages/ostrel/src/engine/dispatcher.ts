/*
 * Routes a request name and its arguments to the code that carries it out. `request` looks the
 * name up in `HANDLERS` and gives whatever it does not find to `runService`; both take the same
 * `Call`, so a handler can also pass its own call on, as `markRead` and `revokeMessage` do.
 * Handlers that change stored messages wait for the store before they tell the announcer, so a
 * listener that reads again finds the new state. Changes that stay on the device share
 * `changeLocally`, and those that drop messages also share `forgetMessages`.
 */
import { isInactiveGroup } from './codecs'
import { groupConversationId } from './config'
import type { ImStorageHandle } from './database'
import { check } from './errors'
import { loadHistoryPage, type ImHistoryRequest } from './history'
import { add, compare, smallInteger, toInt64Text } from './integers'
import { sortMessages } from './order'
import type { ImConversation, ImMessage } from './recordTypes'
import { idList, pageArgument, required, sequenceArgument } from './routes'
import { runService, type Call } from './serviceCalls'
import type { Session } from './session'
import { plainObject, textOf, type PlainObject } from './values'

type Handler = (call: Call) => Promise<unknown>

/** What the engine answers from its own store; every other name is a call of the service. */
const HANDLERS: Record<string, Handler> = {
  // The message may come wrapped in `message` or be the argument object itself.
  sendMessage: ({ session, args }) => session.outbox.send(args.message ?? args),
  sendSignal: ({ session, args }) => session.outbox.signal(args),
  synchronize: refreshConversations,
  refreshSession: ({ session }) => session.login.renew(),
  async setActiveConversation({ session: { announcer, store }, args }) {
    // Read before it is overwritten, because `noticeFailures` is given both the conversation being
    // left and the one being entered.
    const left = announcer.activeConversation
    announcer.activeConversation = textOf(args.conversationId)
    if (await store.noticeFailures([left, announcer.activeConversation])) await announcer.changed()
    return null
  },
  async 'attachments.cancel'({ session, args }) {
    session.http.cancelUpload(required(args.clientTag))
    return null
  },

  'conversations.list': ({ session, args }) => session.store.conversations(args.includeHidden === true),
  'conversations.refresh': refreshConversations,
  'conversations.markRead': markRead,
  'groups.ensureActive': ensureActiveGroup,

  'messages.load': loadHistory,
  'messages.loadAround': loadHistory,
  'messages.getMany': getMessages,
  'messages.cachedPage': readCachedPage,
  'messages.retry': retryMessage,
  'messages.search': ({ session, args }) =>
    session.store.search(
      textOf(args.query),
      textOf(args.conversationId) || null,
      smallInteger(args.limit ?? 50),
      args.signal as AbortSignal | undefined,
    ),
  'messages.searchConversations': searchConversations,
  'messages.deleteForCurrentUser': deleteForCurrentUser,
  'messages.deleteLocal': deleteLocal,
  'messages.clearLocalBySender': clearLocalBySender,
  'messages.clearLocal': (call) =>
    changeLocally(call, (handle, conversationId) => call.session.store.clear(handle, conversationId)),
  'messages.revokeLocal': revokeLocal,
  'messages.revoke': revokeMessage,
}

/** Runs one named request for the signed-in user. */
export function request(session: Session, name: string, args: PlainObject): Promise<unknown> {
  // An own-property test keeps a name such as `toString` from finding a function inherited from
  // `Object.prototype`; it goes to `runService` like any other unlisted name.
  const handle = Object.hasOwn(HANDLERS, name) ? HANDLERS[name] : runService
  return handle({ session, name, args: plainObject(args) })
}

async function refreshConversations({ session }: Call): Promise<ImConversation[]> {
  await session.synchroniser.start()
  return session.store.conversations()
}

async function markRead(call: Call): Promise<unknown> {
  const { store, announcer } = call.session
  const conversationId = required(call.args.conversationId)
  // Only an inactive group is handled here; for all other conversations the service call does the
  // whole job.
  if (!isInactiveGroup(await store.conversation(conversationId))) return runService(call)
  // The service no longer keeps a read mark for an ended group.
  await store.advanceRead(conversationId, sequenceArgument(call.args.readSequence))
  await announcer.changed()
  return null
}

async function ensureActiveGroup({ session: { store, lifecycles }, args }: Call): Promise<null> {
  const groupId = required(args.groupId)
  // A group already stored as inactive skips the wait, but `ensureGroup` runs in either case and
  // has the last word.
  if (!isInactiveGroup(await store.conversation(groupConversationId(groupId)))) {
    await lifecycles.startBeforeGroupRead()
  }
  await lifecycles.ensureGroup(groupId)
  return null
}

async function loadHistory({ session, name, args }: Call): Promise<unknown> {
  const { store, http, lifecycles, announcer } = session
  // A cursor without fields counts as none: `{}` has 0 keys and asks for a first page, while `{
  // anchorSequence: '470' }` continues an earlier one.
  const isFirstPage = !Object.keys(plainObject(args.cursor)).length
  const conversation = await store.conversation(textOf(args.conversationId))
  // Later pages skip this wait, and so does a conversation the store does not know yet, since its
  // type cannot be read here.
  if (isFirstPage && conversation?.conversationType === 2 && !isInactiveGroup(conversation)) {
    await lifecycles.startBeforeGroupRead()
  }
  // Two request names lead here, and `name` is passed on because it is what tells
  // `loadHistoryPage` them apart. The cast holds as long as `HANDLERS` maps only history requests
  // to this function.
  return loadHistoryPage(
    store,
    (method, path, body, query) => http.request(method, path, body, query),
    name as ImHistoryRequest,
    args,
    (events) => announcer.emit('mutationsApplied', events),
  )
}

async function getMessages({ session: { store }, args }: Call): Promise<ImMessage[]> {
  const ids = idList(args.clientMessageIds, 2000, 0)
  const messages = await store.read((handle) => Promise.all(ids.map((id) => handle.get('messages', id))))
  // Ids that are not stored are dropped, so the result can be shorter than `ids` and must not be
  // matched to it by index.
  return messages.filter((message) => message !== undefined)
}

async function readCachedPage({ session: { store }, args }: Call): Promise<ImMessage[]> {
  const conversationId = required(args.conversationId)
  const limit = pageArgument(args.limit, 30, 1000)
  const beforeSequence = toInt64Text(args.beforeSequence)
  // Local messages are added only to the newest page, the one without `beforeSequence`; otherwise
  // they would come back with every older page. The limit does not apply to them: with a limit of
  // 30 and 4 local messages, up to 34 are returned.
  const [numbered, local] = await store.read((handle) =>
    Promise.all([
      store.queryMessages({ conversationId, order: 'sequence', beforeSequence, limit }, handle),
      beforeSequence === null
        ? store.queryMessages({ conversationId, localOnly: true, order: 'time' }, handle)
        : [],
    ]),
  )
  return sortMessages([...numbered, ...local])
}

async function retryMessage({ session, args }: Call): Promise<ImMessage> {
  const { store, clock, outbox } = session
  const message = await store.message(required(args.clientMessageId))
  check(message, 'message_not_found')
  const now = String(Math.max(0, Math.floor(clock.serviceTime())))
  // The new time is always later than the old one, even if the clock is behind: with a stored time
  // of 1500, a clock at 1000 gives 1501 and a clock at 2000 gives 2000.
  const sendTime = compare(now, message.sendTime) > 0 ? now : add(message.sendTime, '1')
  return outbox.send({ ...message, sendTime })
}

async function searchConversations({ session: { store }, args }: Call): Promise<unknown> {
  const found = new Map<string, { conversationId: string; count: number; latestMessage: ImMessage }>()
  // Counts cover only the messages this one search returns, not the whole history. The first hit
  // of a conversation becomes its `latestMessage`, which depends on the search yielding newer
  // messages first.
  for (const message of await store.search(textOf(args.query), null, 100)) {
    const { conversationId } = message
    const hits = found.get(conversationId)
    if (hits) hits.count++
    else found.set(conversationId, { conversationId, count: 1, latestMessage: message })
  }
  return [...found.values()]
}

async function deleteForCurrentUser({ session, args }: Call): Promise<null> {
  const { store, announcer, deletions } = session
  const conversationId = required(args.conversationId)
  const clientMessageIds = idList(args.clientMessageIds, 100)
  await store.write((handle) => store.deleteMessages(handle, conversationId, clientMessageIds, true))
  announcer.emit('messagesDeleted', { conversationId, clientMessageIds })
  await announcer.changed()
  // Comes after the write, and nothing waits for it: the caller's `null` says that the deletion is
  // stored here, not that the service knows of it.
  deletions.request()
  return null
}

/** A change that only this device knows of. */
async function changeLocally(
  { session: { store, announcer }, args }: Call,
  change: (handle: ImStorageHandle, conversationId: string) => void | Promise<void>,
): Promise<null> {
  const conversationId = required(args.conversationId)
  // If `change` fails, the rejection passes to the caller and neither announcement below is made.
  await store.write((handle) => change(handle, conversationId))
  await announcer.changed()
  announcer.emit('messagesChanged', { conversationId })
  return null
}

/** What was fetched before is fetched again when it is asked for: nothing marks these messages as deleted. */
async function forgetMessages(
  { session: { store } }: Call,
  handle: ImStorageHandle,
  conversationId: string,
  messages: (ImMessage | undefined)[],
): Promise<void> {
  for (const message of messages) {
    // Ids come from the caller, so a message may be missing or belong to another conversation;
    // both are skipped.
    if (message?.conversationId === conversationId) store.remove(handle, message)
  }
  // Without this the range would still count as completely stored, and the removed messages would
  // not be fetched again.
  handle.remove('coverage', conversationId)
  // Must follow the removals, because the preview may have shown a message that is now gone.
  await store.refreshPreview(handle, conversationId)
}

async function deleteLocal(call: Call): Promise<null> {
  const ids = idList(call.args.clientMessageIds, 10_000, 0)
  return changeLocally(call, async (handle, conversationId) => {
    // Read through the handle of the write, so that looking up and removing belong to the same
    // piece of work.
    const messages = await Promise.all(ids.map((id) => handle.get('messages', id)))
    await forgetMessages(call, handle, conversationId, messages)
  })
}

async function clearLocalBySender(call: Call): Promise<null> {
  const { args } = call
  const sender = required(args.senderId)
  const before = args.beforeSequence ?? null
  const bound = before === null ? null : sequenceArgument(before)
  return changeLocally(call, async (handle, conversationId) => {
    const messages = await handle.all('messages', { conversationId })
    // The bound is inclusive and spares messages without a sequence: with a bound of 40, sequence
    // 40 goes, while 41 and `null` stay. Without a bound all messages of the sender go.
    const doomed = messages.filter(
      ({ senderId, seq }) =>
        senderId === sender && (bound === null || (seq !== null && compare(seq, bound) <= 0)),
    )
    await forgetMessages(call, handle, conversationId, doomed)
  })
}

async function revokeLocal(call: Call): Promise<null> {
  const { store, announcer } = call.session
  const message = await store.message(required(call.args.clientMessageId))
  const saved = message && (await store.saveMessage({ ...message, sdkStatus: 'revoked' }))
  if (saved) announcer.emit('messageChanged', saved)
  // The message is saved already; the empty change is there for the announcements that
  // `changeLocally` makes.
  return changeLocally(call, () => {})
}

async function revokeMessage(call: Call): Promise<unknown> {
  const { store, synchroniser } = call.session
  try {
    return await runService(call)
  } catch (failure) {
    // The answer may have been lost on its way back.
    await synchroniser.startAfresh().catch(() => {})
    // The store now decides whether the revocation took effect in spite of the failure. A failed
    // synchronisation is swallowed above, so that the caller gets the first failure and not the
    // second.
    const message = await store.message(textOf(call.args.clientMessageId))
    if (message?.sdkStatus === 'revoked') return null
    throw failure
  }
}
