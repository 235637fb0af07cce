import type { ImClient } from './client'
import { isInactiveGroup, normalizeGroupLifecycle, sortCachedMessages } from './codecs'
import { checkAttachmentFile, groupConversationId } from './config'
import type { ImStorageHandle } from './database'
import { check, OstrelError, toOstrelError } from './errors'
import { loadHistoryPage, type ImHistoryRequest } from './history'
import { http, nextCursor, rowsOf, type ImUpload } from './http'
import { add, compare, smallInteger, toInt64Text } from './integers'
import { sendMessage, sendReadReceipt, sendSignal } from './outbound'
import type { ImConversation, ImMessage } from './records'
import {
  idList,
  isWebAddress,
  pageArgument,
  required,
  resolveServiceRoute,
  sequenceArgument,
  type ImServiceRoute,
} from './routes'
import type { ImLocalStore } from './store'
import {
  advanceRead,
  applyGroupLifecycle,
  applyLocalConversationRemoval,
  changed,
  ensureGroup,
  flushDeletions,
  hydrateSingleConversationProfiles,
  requestLifecycles,
  syncLifecycles,
  syncLifecyclesBeforeGroupRead,
  synchronize,
} from './sync'
import { displayText, plainObject, textOf, trim, type PlainObject } from './values'

const MAX_PAGES = 10_000
const MAX_ROWS = 1_000_000
const PAGE_SIZE = 100

/** What a handler works with; after every wait it has to ask whether the session is still the same. */
interface Call {
  client: ImClient
  name: string
  args: PlainObject
  epoch: number
  store: ImLocalStore
  userId: string
  wait<T>(work: Promise<T>): Promise<T>
}

type Handler = (call: Call) => Promise<unknown>

/** What the engine answers from its own store; every other name is a call of the service. */
const HANDLERS: Record<string, Handler> = {
  sendMessage: ({ client, args }) => sendMessage(client, args.message ?? args),
  sendSignal: ({ client, args }) => sendSignal(client, args),
  synchronize: refreshConversations,
  refreshSession: ({ client }) => client.authenticate(),
  async setActiveConversation({ client, args }) {
    client.activeConversation = textOf(args.conversationId)
    return null
  },

  'conversations.list': ({ store }) => store.conversations(),
  'conversations.refresh': refreshConversations,
  'conversations.markRead': markRead,
  'groups.ensureActive': ensureActiveGroup,

  'messages.load': loadHistory,
  'messages.loadAround': loadHistory,
  'messages.getMany': getMessages,
  'messages.cachedPage': readCachedPage,
  'messages.retry': retryMessage,
  'messages.search': ({ store, args }) =>
    store.search(textOf(args.query), textOf(args.conversationId) || null, smallInteger(args.limit ?? 50)),
  'messages.searchConversations': searchConversations,
  'messages.deleteForCurrentUser': deleteForCurrentUser,
  'messages.deleteLocal': deleteLocal,
  'messages.clearLocalBySender': clearLocalBySender,
  'messages.clearLocal': (call) =>
    changeLocally(call, (handle, conversationId) => call.store.clear(handle, conversationId)),
  'messages.revokeLocal': revokeLocal,
  'messages.revoke': revokeMessage,
}

/** Runs one named request for the signed-in user. */
export async function request(client: ImClient, name: string, args: PlainObject): Promise<unknown> {
  const { epoch } = client
  const { session, store } = client.guard(epoch)
  const call: Call = {
    client,
    name,
    args: plainObject(args),
    epoch,
    store,
    userId: session.userId,
    wait: (work) => client.during(epoch, work),
  }
  return call.wait((Object.hasOwn(HANDLERS, name) ? HANDLERS[name] : runService)(call))
}

async function refreshConversations({ client, store, wait }: Call): Promise<ImConversation[]> {
  await wait(synchronize(client))
  return store.conversations()
}

async function markRead(call: Call): Promise<unknown> {
  const { client, args, store, wait } = call
  const conversationId = required(args.conversationId)
  if (!isInactiveGroup(await wait(store.conversation(conversationId)))) return runService(call)
  // The service no longer keeps a read mark for an ended group.
  await wait(advanceRead(client, conversationId, sequenceArgument(args.readSequence), true))
  await changed(client)
  return null
}

async function ensureActiveGroup({ client, args, epoch, store, wait }: Call): Promise<null> {
  const groupId = required(args.groupId)
  if (!isInactiveGroup(await wait(store.conversation(groupConversationId(groupId))))) {
    await syncLifecyclesBeforeGroupRead(client, epoch)
  }
  await ensureGroup(client, groupId)
  return null
}

async function loadHistory({ client, name, args, epoch, store, wait }: Call): Promise<unknown> {
  const isFirstPage = !Object.keys(plainObject(args.cursor)).length
  const conversation = await wait(store.conversation(textOf(args.conversationId)))
  if (isFirstPage && conversation?.conversationType === 2 && !isInactiveGroup(conversation)) {
    await syncLifecyclesBeforeGroupRead(client, epoch)
  }
  return loadHistoryPage(
    store,
    (method, path, body, query) => http(client, method, path, body, query),
    name as ImHistoryRequest,
    args,
    () => client.guard(epoch),
    (events) => client.emit('mutationsApplied', events),
  )
}

async function getMessages({ args, store }: Call): Promise<ImMessage[]> {
  const ids = idList(args.clientMessageIds, 2000, 0)
  const messages = await store.read((handle) => Promise.all(ids.map((id) => handle.get('messages', id))))
  return messages.filter((message) => message !== undefined)
}

async function readCachedPage({ args, store }: Call): Promise<ImMessage[]> {
  const conversationId = required(args.conversationId)
  const limit = pageArgument(args.limit, 30, 1000)
  const beforeSequence = toInt64Text(args.beforeSequence)
  const [numbered, local] = await store.read((handle) =>
    Promise.all([
      store.queryMessages({ conversationId, order: 'sequence', beforeSequence, limit }, handle),
      beforeSequence === null
        ? store.queryMessages({ conversationId, localOnly: true, order: 'time' }, handle)
        : [],
    ]),
  )
  return sortCachedMessages([...numbered, ...local])
}

async function retryMessage({ client, args, store, wait }: Call): Promise<ImMessage> {
  const message = await wait(store.message(required(args.clientMessageId)))
  check(message, 'message_not_found')
  const now = String(Math.max(0, Math.floor(client.adapter.now())))
  const sendTime = compare(now, message.sendTime) > 0 ? now : add(message.sendTime, '1')
  return sendMessage(client, { ...message, sendTime })
}

async function searchConversations({ args, store }: Call): Promise<unknown> {
  const found = new Map<string, { conversationId: string; count: number; latestMessage: ImMessage }>()
  for (const message of await store.search(textOf(args.query), null, 100)) {
    const { conversationId } = message
    const hits = found.get(conversationId)
    if (hits) hits.count++
    else found.set(conversationId, { conversationId, count: 1, latestMessage: message })
  }
  return [...found.values()]
}

async function deleteForCurrentUser({ client, args, store, wait }: Call): Promise<null> {
  const conversationId = required(args.conversationId)
  const clientMessageIds = idList(args.clientMessageIds, 100)
  await wait(store.write((handle) => store.deleteMessages(handle, conversationId, clientMessageIds, true)))
  client.hasPendingDeletions = true
  client.emit('messagesDeleted', { conversationId, clientMessageIds })
  await wait(changed(client))
  client.background(flushDeletions(client))
  return null
}

/** A change that only this device knows of. */
async function changeLocally(
  { client, args, store, wait }: Call,
  change: (handle: ImStorageHandle, conversationId: string) => void | Promise<void>,
): Promise<null> {
  const conversationId = required(args.conversationId)
  await wait(store.write((handle) => change(handle, conversationId)))
  await wait(changed(client))
  client.emit('messagesChanged', { conversationId })
  return null
}

/** What was fetched before is fetched again when it is asked for: nothing marks these messages as deleted. */
async function forgetMessages(
  { store }: Call,
  handle: ImStorageHandle,
  conversationId: string,
  messages: (ImMessage | undefined)[],
): Promise<void> {
  for (const message of messages) {
    if (message?.conversationId === conversationId) handle.remove('messages', message.clientMsgId)
  }
  handle.remove('coverage', conversationId)
  await store.refreshPreview(handle, conversationId)
}

async function deleteLocal(call: Call): Promise<null> {
  const ids = idList(call.args.clientMessageIds, 10_000, 0)
  return changeLocally(call, async (handle, conversationId) => {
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
    const doomed = messages.filter(
      ({ senderId, seq }) =>
        senderId === sender && (bound === null || (seq !== null && compare(seq, bound) <= 0)),
    )
    await forgetMessages(call, handle, conversationId, doomed)
  })
}

async function revokeLocal(call: Call): Promise<null> {
  const { client, args, store, wait } = call
  const message = await wait(store.message(required(args.clientMessageId)))
  const saved = message && (await wait(store.saveMessage({ ...message, sdkStatus: 'revoked' })))
  if (saved) client.emit('messageChanged', saved)
  return changeLocally(call, () => {})
}

async function revokeMessage(call: Call): Promise<unknown> {
  const { client, args, store, wait } = call
  try {
    return await runService(call)
  } catch (failure) {
    // The answer may have been lost on its way back.
    await wait(synchronize(client).catch(() => {}))
    const message = await wait(store.message(textOf(args.clientMessageId)))
    if (message?.sdkStatus === 'revoked') return null
    throw failure
  }
}

const OPEN_TO_ENDED_GROUPS = ['groups.get', 'groups.members', 'groups.refresh', 'groups.applyToJoin']

async function runService(call: Call): Promise<unknown> {
  const { client, name, args, store, wait } = call
  if (name.startsWith('groups.') && textOf(args.groupId) && !OPEN_TO_ENDED_GROUPS.includes(name)) {
    await wait(ensureGroup(client, required(args.groupId)))
  }
  if (name === 'conversations.hide' || name === 'conversations.delete') {
    const conversation = await wait(store.conversation(required(args.conversationId)))
    if (isInactiveGroup(conversation)) return removeEndedGroup(call, name, conversation)
  }
  const message =
    name === 'messages.revoke' ? await wait(store.message(required(args.clientMessageId))) : undefined
  const route = resolveServiceRoute(name, args, client.session, message)
  if (!route) return null

  const answer = await (route.pagination ? fetchRows(call, route) : callOnce(call, route))
  if (Object.hasOwn(EFFECTS, name)) await EFFECTS[name](call, answer, message)
  if (name.startsWith('conversations.') || name.startsWith('messages.')) await wait(changed(client))
  return answer
}

/** An ended group is put away by closing its lifecycle event. */
async function removeEndedGroup(
  call: Call,
  name: 'conversations.hide' | 'conversations.delete',
  conversation: ImConversation,
): Promise<unknown> {
  const { client, store, wait } = call
  const { conversationId, groupId } = conversation
  const { eventId } = conversation.groupLifecycle!
  const action = name === 'conversations.hide' ? 'hide' : 'delete'
  const handling = { ...call, name: 'groupLifecycles.handle', args: { groupId, eventId, action } }
  try {
    return await runService(handling)
  } catch (failure) {
    if (toOstrelError(failure).serverMessage !== '群生命周期事件不存在') throw failure
    const current = await wait(store.conversation(conversationId))
    if (!isInactiveGroup(current) || current.groupLifecycle.eventId !== eventId) throw failure
    await wait(applyLocalConversationRemoval(client, name, conversationId))
    await wait(changed(client))
    return null
  }
}

async function callOnce({ client, name, args, wait }: Call, route: ImServiceRoute): Promise<unknown> {
  let upload: ImUpload | undefined
  if (name === 'attachments.upload') {
    checkAttachmentFile(args.file)
    upload = { file: args.file, clientTag: textOf(args.clientTag) }
  }
  return wait(http(client, route.method, route.path, route.body, route.query, upload))
}

async function fetchRows({ client, wait }: Call, route: ImServiceRoute): Promise<PlainObject[]> {
  const { method, path, body, pagination } = route
  const rows: PlainObject[] = []
  let cursor = ''
  for (let page = 1; page <= MAX_PAGES; page++) {
    const place = pagination === 'pages' ? { pageNum: page } : { cursor: cursor || null }
    const query = { ...route.query, ...place, pageSize: PAGE_SIZE }
    const answer = await wait(http(client, method, path, body, query))
    const found = rowsOf(answer)
    for (const row of found) rows.push(row)
    check(rows.length <= MAX_ROWS, 'response_limit')
    if (pagination === 'cursor') {
      const next = nextCursor(answer, cursor)
      if (next === null) return rows
      cursor = next
    } else {
      const total = toInt64Text(plainObject(answer).total)
      const isLast = total === null ? found.length < PAGE_SIZE : rows.length >= Number(total)
      if (!found.length || isLast) return rows
    }
  }
  throw new OstrelError('response_limit')
}

/** What a successful call changes on this side. */
const EFFECTS: Record<string, (call: Call, answer: unknown, message?: ImMessage) => void | Promise<void>> = {
  async 'contacts.refresh'({ client, store, wait }, answer) {
    const rows = answer as PlainObject[]
    client.contactProfiles = rows
    if (await wait(hydrateSingleConversationProfiles(store, rows))) await wait(changed(client))
    client.emit('contactsChanged', rows)
  },
  'groups.refresh': ({ client }, answer) => client.emit('groupsChanged', answer as PlainObject[]),

  async 'conversations.markRead'({ client, args, wait }) {
    const conversationId = required(args.conversationId)
    const sequence = sequenceArgument(args.readSequence)
    await wait(advanceRead(client, conversationId, sequence, true))
    if (args.sendReadReceipt === false) return
    await wait(changed(client))
    await wait(sendReadReceipt(client, conversationId, sequence))
  },
  async 'conversations.update'({ args, store, wait }) {
    const { pinned, muted } = args
    const conversationId = required(args.conversationId)
    await wait(
      store.write(async (handle) => {
        const conversation = await handle.get('conversations', conversationId)
        if (!conversation) return
        handle.put('conversations', conversationId, {
          ...conversation,
          isPinned: typeof pinned === 'boolean' ? (pinned ? 1 : 0) : conversation.isPinned,
          receiveMsgOpt: typeof muted === 'boolean' ? (muted ? 1 : 0) : conversation.receiveMsgOpt,
        })
      }),
    )
  },
  'conversations.hide': ({ client, args, wait }) =>
    wait(applyLocalConversationRemoval(client, 'conversations.hide', required(args.conversationId))),
  'conversations.delete': ({ client, args, wait }) =>
    wait(applyLocalConversationRemoval(client, 'conversations.delete', required(args.conversationId))),

  async 'messages.clear'({ client, args, store, wait }) {
    const conversationId = required(args.conversationId)
    await wait(store.write((handle) => store.clear(handle, conversationId)))
    client.emit('conversationCleared', { conversationId })
  },
  async 'messages.deleteForAll'({ args, store, wait }) {
    const ids = idList(args.clientMessageIds, 100)
    await wait(store.write((handle) => store.deleteMessages(handle, required(args.conversationId), ids)))
  },
  async 'messages.revoke'({ client, store, userId, wait }, _answer, message) {
    const revokeInfo = {
      operatorId: userId,
      operatorName: trim(displayText(message?.senderName)) || null,
      recalledAt: client.adapter.now(),
    }
    const saved = await wait(store.saveMessage({ ...message, sdkStatus: 'revoked', revokeInfo }))
    if (saved) client.emit('messageChanged', saved)
  },

  'groups.leave': applyLifecycleAnswer,
  'groups.disband': applyLifecycleAnswer,
  'groupLifecycles.handle': applyLifecycleAnswer,
  'groups.remove': ({ client }) => requestLifecycles(client),
  'groups.applyToJoin': ({ client, wait }) => wait(syncLifecycles(client)),

  'attachments.refreshAccess'({ args }, answer) {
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
  'profile.get'({ client }, answer) {
    const { avatar, userAvatar, targetAvatar } = plainObject(answer)
    const addresses = [avatar, userAvatar, targetAvatar].map((value) => trim(displayText(value)))
    takeAvatar(client, addresses.find(isWebAddress))
  },
  'profile.update': ({ client, args }) => takeAvatar(client, trim(displayText(args.avatar))),
}

async function applyLifecycleAnswer({ client, args, wait }: Call, answer: unknown): Promise<void> {
  const { eventId, groupId } = normalizeGroupLifecycle(answer)
  check(eventId && groupId === required(args.groupId), 'invalid_group_lifecycle_response')
  // Events of other groups may still be missing below this one's version: the synchronisation brings them in order.
  if (await wait(applyGroupLifecycle(client, answer, undefined, false))) await wait(changed(client))
  requestLifecycles(client)
}

function takeAvatar(client: ImClient, avatar: string | undefined): void {
  if (!client.session || !isWebAddress(avatar)) return
  client.session = { ...client.session, avatar }
  const snapshot = client.getSessionSnapshot()
  if (snapshot) client.emit('profileChanged', snapshot)
}
