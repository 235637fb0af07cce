// Conversations and their messages: posting, reading, revoking, deleting, pinning, and the pages that clients pull.
import { nextId } from './ids.ts'
import { attachmentsWithAddress } from './media.ts'
import {
  type Chat,
  ChatError,
  type ChatMessage,
  type ChatState,
  type ChatUser,
  type Conversation,
  type Frame,
  type Group,
  type JsonObject,
  type MutationEvent,
  type View,
} from './types.ts'

const REVOKE_WINDOW_MS = 2 * 60 * 1000
/**
 * Serves as both the default and the upper bound of a page, for messages and for events.
 */
const PAGE_LIMIT = 100

/**
 * Takes ids straight from request bodies: they are turned into strings, the key type of the users
 * map. Callers rely on the 404 and don't check for a missing user themselves.
 */
export function userOf(chat: Chat, userId: unknown): ChatUser {
  const user = chat.state.users.get(String(userId))
  if (!user) throw new ChatError('用户不存在', 404)
  return user
}

/**
 * Puts the smaller id first, so both people arrive at the same conversation. The comparison is
 * numeric: 9 and 10 give `si_9_10`, whereas comparing strings would put 10 first. BigInt throws on
 * an id that isn't an integer.
 */
export function directId(a: string, b: string): string {
  return BigInt(a) <= BigInt(b) ? `si_${a}_${b}` : `si_${b}_${a}`
}

/**
 * Replaces whatever is stored under the id, so callers must know that it is free. Groups pass an
 * empty `peers`, since participants reads their people from the member list.
 */
export function newConversation(state: ChatState, id: string, peers: string[], groupId: string | null) {
  const conversation: Conversation = {
    id,
    peers,
    groupId,
    messages: [],
    events: [],
    views: new Map(),
    pins: [],
  }
  state.conversations.set(id, conversation)
  return conversation
}

export function directConversation(chat: Chat, a: string, b: string): Conversation {
  const id = directId(a, b)
  return chat.state.conversations.get(id) ?? newConversation(chat.state, id, [a, b], null)
}

/** The conversation, when the user may see it. A direct chat exists as soon as one of its people asks for it. */
export function findConversation(chat: Chat, userId: string, conversationId: unknown): Conversation | null {
  const id = String(conversationId)
  const [, a, b] = /^si_(\d+)_(\d+)$/.exec(id) ?? []
  // Both users must exist and the caller must be one of them before anything is created. The id
  // must also be in the order directId gives: `si_10_9` is refused, because the conversation is
  // called `si_9_10` and would otherwise exist twice.
  if (a && b) {
    const known = chat.state.users.has(a) && chat.state.users.has(b)
    return known && [a, b].includes(userId) && directId(a, b) === id ? directConversation(chat, a, b) : null
  }
  // Membership is looked up on each call, so someone who leaves or is removed loses access at
  // once. The conversation is then fetched by the full id, so a group id without its `g_` finds
  // nothing.
  const group = chat.state.groups.get(id.replace(/^g_/, ''))
  return group?.members.has(userId) ? (chat.state.conversations.get(id) ?? null) : null
}

export function conversationOf(chat: Chat, userId: string, conversationId: unknown): Conversation {
  const conversation = findConversation(chat, userId, conversationId)
  if (!conversation) throw new ChatError('会话不存在或你已不在其中', 403)
  return conversation
}

/**
 * Creates the view on first use and returns the stored object itself, so callers change it in
 * place. Messages up to `minSeq` are out of the user's sight. `readSeq` also moves when the user
 * sends, joins or clears, while `confirmedSeq` is what markRead raises and what the other person
 * sees as read.
 */
export function viewOf(conversation: Conversation, userId: string): View {
  let view = conversation.views.get(userId)
  if (!view) {
    view = { minSeq: 0, readSeq: 0, confirmedSeq: 0, pinned: false, muted: false, hidden: false }
    conversation.views.set(userId, view)
  }
  return view
}

export function groupOf(chat: Chat, conversation: Conversation): Group | undefined {
  return conversation.groupId ? chat.state.groups.get(conversation.groupId) : undefined
}

/**
 * A group's people are read at the moment of the call. Whoever was deleted from the member list
 * before a notice is posted doesn't receive it, and removeMembers and leaveGroup count on that.
 */
function participants(chat: Chat, conversation: Conversation): string[] {
  return conversation.groupId ? [...(groupOf(chat, conversation)?.members.keys() ?? [])] : conversation.peers
}

/** A control signal: it tells clients to look again and isn't stored. */
export function signal(chat: Chat, userId: string, route: string, content: JsonObject): void {
  // One fresh id fills both `fp` and `cid`. The frame has no `seq`, as it takes no place in the
  // history.
  const id = nextId(chat.state)
  chat.push(userId, {
    v: 2,
    op: 'msg',
    f: '0',
    t: userId,
    tk: 'user',
    qos: true,
    fp: id,
    cid: id,
    sm: chat.now(),
    d: { type: route, content, meta: {} },
  })
}

function signalAll(chat: Chat, conversation: Conversation, route: string, content: JsonObject): void {
  for (const userId of participants(chat, conversation)) {
    signal(chat, userId, route, { conversationId: conversation.id, ...content })
  }
}

/** Has the user's other devices fetch what one of them has changed. */
function signalOwnDevices(chat: Chat, userId: string, conversation: Conversation): void {
  signal(chat, userId, 'evt.conversation.changed', { conversationId: conversation.id })
}

export interface Draft {
  senderId: string
  /** A user id, or a group id when `toGroup` is set. */
  target: string
  toGroup: boolean
  /**
   * Identifies the message across all conversations, because state.messages is a single map keyed
   * by it. Sending again must reuse the id for post to recognise the repetition.
   */
  clientMsgId: string
  type: string
  content: JsonObject
  /**
   * append writes the sender's id and name over whatever this contains.
   */
  meta?: JsonObject
  clientTime?: number
}

function assertMaySpeak(chat: Chat, sender: ChatUser, draft: Draft, conversation: Conversation): void {
  if (draft.toGroup) {
    const group = groupOf(chat, conversation)
    const member = group?.members.get(sender.id)
    if (!group || !member) throw new ChatError('你已不是群成员，无法发送消息', 403)
    // A mute ends by itself: nothing resets `muteUntil`, it simply stops lying in the future.
    if (member.muteUntil > chat.now()) throw new ChatError('你已被禁言，暂时无法发言', 403)
    // Holds back ordinary members only; administrators and the owner have a role above 0.
    if (group.switches.allPersonProhibitMsg && member.role === 0) {
      throw new ChatError('群内已开启全员禁言', 403)
    }
    return
  }
  const receiver = userOf(chat, draft.target)
  if (receiver.blocked.has(sender.id)) throw new ChatError('消息已发出，但被对方拒收了', 403)
  // Strangers can't open a direct chat, but they can go on in one that already has a message,
  // whoever wrote it. Writing to oneself is allowed. The friend list consulted is the sender's.
  if (receiver.id !== sender.id && !sender.friends.has(receiver.id) && !conversation.messages.length) {
    throw new ChatError('当前不是好友，无法发送消息；仅已有临时单聊会话可继续沟通', 403)
  }
}

/** Stores a message and delivers it. A message that is already there, because it was sent again, isn't doubled. */
export function post(chat: Chat, draft: Draft, from?: object): ChatMessage {
  const { state } = chat
  const sender = userOf(chat, draft.senderId)
  // The target goes through userOf first, so an unknown one ends in 404 before a conversation is
  // created for it.
  const conversation = draft.toGroup
    ? state.conversations.get(`g_${draft.target}`)
    : directConversation(chat, sender.id, userOf(chat, draft.target).id)
  if (!conversation) throw new ChatError('群聊不存在', 404)
  // Looked up before assertMaySpeak, so repeating a stored message succeeds even if its sender has
  // been muted or blocked since. The stored message is returned without a second delivery or a
  // second call of onMessage.
  const known = state.messages.get(draft.clientMsgId)
  if (known) {
    if (known.senderId === sender.id && known.conversationId === conversation.id) return known
    // The same id from another sender or in another conversation is refused, since storing it
    // would replace the earlier message in the map.
    throw new ChatError('消息编号已被使用', 409)
  }
  assertMaySpeak(chat, sender, draft, conversation)
  const message = append(chat, conversation, draft)
  deliver(chat, conversation, message, from)
  chat.onMessage(message)
  return message
}

/** A notice of the service itself in a group, such as "… joined". Nobody can be too muted to cause one. */
export function announce(chat: Chat, group: Group, operatorId: string, content: JsonObject): void {
  // Relies on createGroup having made the conversation together with the group. By calling append
  // directly, the notice skips assertMaySpeak, which post would apply.
  const conversation = chat.state.conversations.get(`g_${group.id}`)!
  const message = append(chat, conversation, {
    senderId: operatorId,
    target: group.id,
    toGroup: true,
    clientMsgId: `notice-${nextId(chat.state)}`,
    type: 'ntf.system',
    content,
  })
  deliver(chat, conversation, message)
  chat.onMessage(message)
}

/**
 * Stores without checking any permission; that is up to the caller.
 */
function append(chat: Chat, conversation: Conversation, draft: Draft): ChatMessage {
  const { state } = chat
  const sender = userOf(chat, draft.senderId)
  // An empty group nickname falls back to the account's, and so does that of an operator who has
  // just left and is no longer in the member list.
  const nickname = groupOf(chat, conversation)?.members.get(sender.id)?.nickname || sender.nickname
  // `seq` is the array position plus one: the third message sits at index 2 and has seq 3. Paging
  // slices by this, so messages may be flagged but must not be taken out of the array. In `meta`
  // the draft's fields come first, which lets the real sender id and name win.
  const message: ChatMessage = {
    conversationId: conversation.id,
    clientMsgId: draft.clientMsgId,
    serverMsgId: nextId(state),
    seq: conversation.messages.length + 1,
    senderId: sender.id,
    receiverId: draft.toGroup ? null : draft.target,
    groupId: draft.toGroup ? draft.target : null,
    type: draft.type,
    content: draft.content,
    meta: {
      ...draft.meta,
      senderId: sender.id,
      senderName: nickname,
      ...(sender.avatar && { senderAvatar: sender.avatar }),
    },
    clientTime: draft.clientTime ?? chat.now(),
    time: chat.now(),
    revoked: null,
    deleted: false,
    deletedFor: new Set(),
  }
  conversation.messages.push(message)
  state.messages.set(message.clientMsgId, message)
  // A new message brings the conversation back into the list of everyone who had hidden it.
  for (const userId of participants(chat, conversation)) viewOf(conversation, userId).hidden = false
  // Whoever writes counts as having read up to their own message. `confirmedSeq` stays put, so the
  // other person gets no read receipt from this.
  viewOf(conversation, sender.id).readSeq = message.seq
  return message
}

function deliver(chat: Chat, conversation: Conversation, message: ChatMessage, from?: object): void {
  // The sender gets the frame too, marked `self`.
  for (const userId of participants(chat, conversation)) {
    chat.push(userId, messageFrame(message, userId), from)
  }
}

function messageFrame(message: ChatMessage, userId: string): Frame {
  return {
    v: 2,
    op: 'msg',
    f: message.senderId,
    t: message.groupId ?? message.receiverId!,
    tk: message.groupId ? 'group' : 'user',
    qos: true,
    self: message.senderId === userId,
    fp: message.clientMsgId,
    cid: message.clientMsgId,
    seq: message.seq,
    cm: message.clientTime,
    sm: message.time,
    d: { type: message.type, content: message.content, meta: message.meta },
  }
}

/**
 * Revoked messages count as visible: they keep their place in the history and are shown without
 * content.
 */
function isVisible(message: ChatMessage, userId: string): boolean {
  return !message.deleted && !message.deletedFor.has(userId)
}

/** The message as `userId` finds it in the history. */
export function messageRecord(chat: Chat, message: ChatMessage, userId: string, address: string): JsonObject {
  const conversation = chat.state.conversations.get(message.conversationId)!
  // Set only for the user's own messages in a direct chat. Received messages and group messages
  // have no peer and are therefore not reported as read.
  const peer = message.receiverId && message.senderId === userId ? message.receiverId : null
  // With seq 5 the status is 'sent' while the peer's `confirmedSeq` is 4 and 'read' once it
  // reaches 5. A message to oneself stays 'sent'.
  const isRead = peer !== null && peer !== userId && viewOf(conversation, peer).confirmedSeq >= message.seq
  const content = message.revoked ? {} : attachmentsWithAddress(chat, message.content, address)
  return {
    conversationId: message.conversationId,
    clientMsgId: message.clientMsgId,
    serverMsgId: message.serverMsgId,
    seq: message.seq,
    senderId: message.senderId,
    senderName: message.meta.senderName,
    senderAvatar: message.meta.senderAvatar,
    receiverId: message.receiverId,
    groupId: message.groupId,
    contentType: message.type,
    content: JSON.stringify(content),
    ex: JSON.stringify(message.meta),
    quote: message.meta.quote && JSON.stringify(message.meta.quote),
    sendTime: message.time,
    sdkStatus: message.revoked ? 'revoked' : isRead ? 'read' : 'sent',
    revokeInfo: message.revoked,
  }
}

/** The conversation as it stands in the user's list. */
export function conversationRecord(
  chat: Chat,
  conversation: Conversation,
  userId: string,
  address: string,
): JsonObject {
  const group = groupOf(chat, conversation)
  const view = viewOf(conversation, userId)
  // In a chat with oneself both peers are the same id, so none differs and the user becomes their
  // own peer.
  const peerId = conversation.peers.find((id) => id !== userId) ?? userId
  const peer = group ? undefined : chat.state.users.get(peerId)
  // Slicing by `minSeq` drops what the user has cleared, and findLast then skips deleted messages.
  // A revoked one may still be the last, shown as 'cmd.revoke'. After clearing there is none until
  // something new arrives.
  const last = conversation.messages.slice(view.minSeq).findLast((message) => isVisible(message, userId))
  const waiting = group?.applications.filter((application) => application.status === 0).length ?? 0
  // The viewer's remark for a friend takes precedence over the nickname. `activityTime` comes from
  // the newest message even if that one is deleted or cleared, unlike `lastMessageTime`. The
  // number of waiting applications is given to administrators and the owner, others get 0.
  return {
    conversationId: conversation.id,
    conversationType: group ? 2 : 0,
    userId: group ? null : peerId,
    targetId: group?.id ?? peerId,
    groupId: group?.id ?? null,
    name: group?.name ?? (chat.state.users.get(userId)?.friends.get(peerId)?.remark || peer?.nickname),
    avatar: group?.avatar ?? peer?.avatar,
    lastMessage: last
      ? JSON.stringify(last.revoked ? {} : attachmentsWithAddress(chat, last.content, address))
      : null,
    lastMessageType: last?.revoked ? 'cmd.revoke' : last?.type,
    lastMessageTime: last?.time,
    activityTime: conversation.messages.at(-1)?.time,
    minSeq: view.minSeq,
    maxSeq: conversation.messages.length,
    readSeq: view.readSeq,
    isPinned: view.pinned ? 1 : 0,
    receiveMsgOpt: view.muted ? 1 : 0,
    groupAtType: mentionOf(conversation, view, userId),
    applyGroup: (group?.members.get(userId)?.role ?? 0) > 0 ? waiting : 0,
  }
}

function mentionOf(conversation: Conversation, view: View, userId: string): number {
  if (!conversation.groupId) return 0
  // Starts after whichever of the two marks is further on: with readSeq 5 and minSeq 3 the first
  // message considered is seq 6. Ids are turned into strings, so a mention sent as a number
  // matches too.
  const mentioned = conversation.messages
    .slice(Math.max(view.readSeq, view.minSeq))
    .filter((message) => message.senderId !== userId && !message.revoked && isVisible(message, userId))
    .flatMap((message) => (Array.isArray(message.meta.mentions) ? message.meta.mentions.map(String) : []))
  // '-1' takes precedence over the user's own id: for user 7, mentions of both '-1' and '7' give
  // 1, '7' alone gives 2.
  return mentioned.includes('-1') ? 1 : mentioned.includes(userId) ? 2 : 0
}

/** The user's conversations, oldest first, so that pages don't shift while messages arrive. */
export function listConversations(chat: Chat, userId: string): Conversation[] {
  // The order is the map's insertion order. Direct chats that were merely opened have no messages
  // and are left out. Participation is tested before viewOf, which would otherwise create a view
  // for outsiders.
  return [...chat.state.conversations.values()].filter(
    (conversation) =>
      conversation.messages.length > 0 &&
      participants(chat, conversation).includes(userId) &&
      !viewOf(conversation, userId).hidden,
  )
}

export interface RangeRequest {
  conversationId: string
  /**
   * Exclusive below and inclusive above: 10 and 20 ask for messages 11 to 20, so the end of one
   * page serves as the start of the next.
   */
  minSeqExclusive: number
  maxSeqInclusive: number
  limit?: number
  /**
   * The last event the client has already handled; 0 asks for the whole log.
   */
  afterEventSeq: number
  eventLimit?: number
}

/**
 * Undefined gives 100, 500 gives 100 and 0 gives 1. The lower bound matters: pullPage and
 * mutationPage read the last taken item whenever something remains, so a page with remaining items
 * mustn't be empty.
 */
const pageSize = (value: number | undefined): number => Math.min(Math.max(value ?? PAGE_LIMIT, 1), PAGE_LIMIT)

/** One stretch of the history, with everything that happened to the conversation since the client last asked. */
export function pullPage(chat: Chat, userId: string, range: RangeRequest, address: string): JsonObject {
  const conversation = conversationOf(chat, userId, range.conversationId)
  const { minSeq } = viewOf(conversation, userId)
  const maxSeq = conversation.messages.length
  const from = Number(range.minSeqExclusive)
  // Capped at the newest message, but not below `from`. A client asking from 50 when there are 40
  // messages gets an empty page that ends at 50, not one that runs backwards.
  const end = Math.max(from, Math.min(Number(range.maxSeqInclusive), maxSeq))
  // As seq is index plus one, slicing at n starts with seq n + 1. Cleared messages are skipped
  // here, yet the page still reports them as covered.
  const found = conversation.messages.slice(Math.max(from, minSeq), end)
  const taken = found.slice(0, pageSize(range.limit))
  // With 250 messages, a start of 0 and a limit of 100, the page ends at seq 100 and `hasMore` is
  // true. Deleted messages are filtered out only afterwards, so a page may hold fewer than its
  // limit, or none, and the client still moves on.
  const to = taken.length < found.length ? taken.at(-1)!.seq : end
  return {
    conversationId: conversation.id,
    coveredFromSeqExclusive: from,
    coveredToSeqInclusive: to,
    nextSeq: to,
    serverMinSeq: minSeq,
    serverMaxSeq: maxSeq,
    messages: taken
      .filter((message) => isVisible(message, userId))
      .map((message) => messageRecord(chat, message, userId, address)),
    hasMore: to < end,
    mutationPage: mutationPage(conversation, userId, Number(range.afterEventSeq), pageSize(range.eventLimit)),
  }
}

function mutationPage(conversation: Conversation, userId: string, after: number, limit: number): JsonObject {
  // Event numbers are array positions plus one, like those of messages. Events meant for one user
  // are dropped before the limit is applied.
  const found = conversation.events
    .slice(after)
    .filter((event) => event.onlyFor === undefined || event.onlyFor === userId)
  const taken = found.slice(0, limit)
  const hasMore = taken.length < found.length
  const serverMax = Math.max(after, conversation.events.length)
  // On the last page the cursor jumps to the end of the log, past events meant for others. With
  // five events, a cursor of 2 and events 4 and 5 for someone else, the page holds event 3 and
  // ends at 5. With more to come it stops at the last event taken.
  const to = hasMore ? taken.at(-1)!.eventSeq : serverMax
  return {
    conversationId: conversation.id,
    coveredFromEventSeqExclusive: after,
    coveredToEventSeqInclusive: to,
    nextEventSeq: to,
    serverMaxEventSeq: serverMax,
    events: taken.map(({ eventSeq, eventId, eventType, actorUserId, occurredAt, details }) => ({
      conversationId: conversation.id,
      eventSeq,
      eventId,
      eventType,
      actorUserId,
      occurredAt,
      ...details,
    })),
    hasMore,
  }
}

/**
 * Appends to the log that mutationPage serves. Entries mustn't be removed or reordered, because an
 * event's number is its position. Without `onlyFor` every participant gets to see the event.
 */
function record(
  chat: Chat,
  conversation: Conversation,
  event: Pick<MutationEvent, 'eventType' | 'actorUserId' | 'onlyFor' | 'details'>,
): void {
  conversation.events.push({
    ...event,
    eventSeq: conversation.events.length + 1,
    eventId: nextId(chat.state),
    occurredAt: chat.now(),
  })
}

export function markRead(chat: Chat, userId: string, conversationId: unknown, sequence: number): void {
  const conversation = conversationOf(chat, userId, conversationId)
  const view = viewOf(conversation, userId)
  const readSeq = Math.min(sequence, conversation.messages.length)
  // Repeated or older receipts end here without an event. The negated comparison also turns away
  // NaN, for which `readSeq <= view.confirmedSeq` would be false.
  if (!(readSeq > view.confirmedSeq)) return
  view.confirmedSeq = readSeq
  // `readSeq` may already be ahead, since sending moves it, and it mustn't fall back.
  view.readSeq = Math.max(view.readSeq, readSeq)
  record(chat, conversation, {
    eventType: 'READ',
    actorUserId: userId,
    // In a group nobody sees who has read what.
    onlyFor: conversation.groupId ? userId : undefined,
    details: { stateValue: readSeq },
  })
  signalOwnDevices(chat, userId, conversation)
}

/**
 * Direct chats have no group and give 0, so neither of the two people has an administrator's
 * rights there.
 */
function ownRole(chat: Chat, conversation: Conversation, userId: string): number {
  return groupOf(chat, conversation)?.members.get(userId)?.role ?? 0
}

export function revoke(chat: Chat, userId: string, conversationId: unknown, clientMsgId: unknown): void {
  const conversation = conversationOf(chat, userId, conversationId)
  const message = chat.state.messages.get(String(clientMsgId))
  if (!message || message.conversationId !== conversation.id) throw new ChatError('消息不存在', 404)
  // Revoking twice is no error and leaves the first operator and time in place.
  if (message.revoked) return
  const isAdministrator = ownRole(chat, conversation, userId) > 0
  if (message.senderId !== userId && !isAdministrator) throw new ChatError('只能撤回自己发送的消息', 403)
  // Exactly two minutes is still in time. Administrators and the owner are exempt from the limit
  // and may also revoke other people's messages.
  if (!isAdministrator && chat.now() - message.time > REVOKE_WINDOW_MS) {
    throw new ChatError('消息发送已超过 2 分钟，无法撤回', 403)
  }
  const operatorName = userOf(chat, userId).nickname
  // The message keeps its seq and its stored content; messageRecord and conversationRecord blank
  // the content when they see this field.
  message.revoked = { operatorId: userId, operatorName, recalledAt: chat.now() }
  // The event reaches clients that pull later, the signal below those that are connected now.
  record(chat, conversation, {
    eventType: 'REVOKE',
    actorUserId: userId,
    details: { sourceClientMsgId: message.clientMsgId, sourceMessageSeq: message.seq, operatorName },
  })
  signalAll(chat, conversation, 'cmd.revoke', { clientMsgId: message.clientMsgId })
}

/**
 * A missing list, an empty one or more than 100 ids is refused. Ids that are unknown or belong to
 * another conversation are dropped silently, so the result may be shorter than the list or empty,
 * and callers have to handle that.
 */
function messagesOf(conversation: Conversation, chat: Chat, clientMsgIds: unknown): ChatMessage[] {
  const ids = Array.isArray(clientMsgIds) ? clientMsgIds.map(String) : []
  if (!ids.length || ids.length > 100) throw new ChatError('请选择 1 至 100 条消息', 400)
  return ids
    .map((id) => chat.state.messages.get(id))
    .filter((message) => message?.conversationId === conversation.id) as ChatMessage[]
}

export function deleteForUser(chat: Chat, userId: string, conversationId: unknown, ids: unknown): void {
  const conversation = conversationOf(chat, userId, conversationId)
  const messages = messagesOf(conversation, chat, ids)
  if (!messages.length) return
  // Hides the messages from this user alone; `onlyFor` likewise keeps the event from the other
  // participants.
  for (const message of messages) message.deletedFor.add(userId)
  record(chat, conversation, {
    eventType: 'DELETE',
    actorUserId: userId,
    onlyFor: userId,
    details: { referenceJson: JSON.stringify({ clientMsgIds: messages.map((m) => m.clientMsgId) }) },
  })
  signalOwnDevices(chat, userId, conversation)
}

export function deleteForAll(chat: Chat, userId: string, conversationId: unknown, ids: unknown): void {
  const conversation = conversationOf(chat, userId, conversationId)
  const messages = messagesOf(conversation, chat, ids)
  // Checked before anything is changed: a single message by someone else makes an ordinary
  // member's whole request fail.
  if (messages.some((m) => m.senderId !== userId) && ownRole(chat, conversation, userId) === 0) {
    throw new ChatError('只能为所有人删除自己发送的消息', 403)
  }
  if (!messages.length) return
  for (const message of messages) message.deleted = true
  const clientMsgIds = messages.map((message) => message.clientMsgId)
  record(chat, conversation, {
    eventType: 'DELETE',
    actorUserId: userId,
    details: { referenceJson: JSON.stringify({ clientMsgIds }) },
  })
  signalAll(chat, conversation, 'cmd.delete', { clientMsgIds })
}

export function clearConversation(chat: Chat, userId: string, conversationId: unknown): Conversation {
  const conversation = conversationOf(chat, userId, conversationId)
  const view = viewOf(conversation, userId)
  // With 12 messages both marks become 12, and message 13 is the first to show again. Nothing is
  // removed for the others, and `confirmedSeq` is left alone, so clearing doesn't tell the peer
  // that the messages were read.
  view.minSeq = view.readSeq = conversation.messages.length
  record(chat, conversation, {
    eventType: 'DELETE',
    actorUserId: userId,
    onlyFor: userId,
    details: { referenceJson: JSON.stringify({ all: true, mode: 'ALL' }), stateValue: view.minSeq },
  })
  signalOwnDevices(chat, userId, conversation)
  return conversation
}

/**
 * Writes the given fields straight into the view. The event log gets no entry, so other devices
 * learn of it from the signal and have to fetch the conversation record again.
 */
export function changeView(
  chat: Chat,
  userId: string,
  conversationId: unknown,
  changes: Partial<View>,
): void {
  const conversation = conversationOf(chat, userId, conversationId)
  Object.assign(viewOf(conversation, userId), changes)
  signalOwnDevices(chat, userId, conversation)
}

export function setPinned(
  chat: Chat,
  userId: string,
  body: { conversationId?: unknown; clientMsgId?: unknown },
  pinned: boolean,
): void {
  const conversation = conversationOf(chat, userId, body.conversationId)
  // A missing id becomes the string 'undefined', matches no message and ends in the 404 below.
  const [message] = messagesOf(conversation, chat, [body.clientMsgId])
  if (!message || !isVisible(message, userId)) throw new ChatError('消息不存在', 404)
  // Any earlier pin of the message goes first, so it is pinned at most once. Pinning again moves
  // it to the end with a new operator and time.
  conversation.pins = conversation.pins.filter((pin) => pin.clientMsgId !== message.clientMsgId)
  if (pinned) {
    conversation.pins.push({ clientMsgId: message.clientMsgId, operatorId: userId, time: chat.now() })
  }
  record(chat, conversation, {
    eventType: pinned ? 'PIN' : 'UNPIN',
    actorUserId: userId,
    details: { sourceClientMsgId: message.clientMsgId, sourceMessageSeq: message.seq },
  })
  signalAll(chat, conversation, 'evt.message.pin', { clientMsgId: message.clientMsgId, pinned })
}

export function pinnedMessages(
  chat: Chat,
  userId: string,
  conversationId: unknown,
  address: string,
): JsonObject[] {
  // The latest pin comes first; toReversed works on a copy and leaves the stored order alone. Pins
  // of revoked or deleted messages remain stored and are filtered on reading, so a message that
  // one user has deleted for themselves stays pinned for the others.
  return conversationOf(chat, userId, conversationId)
    .pins.toReversed()
    .map((pin) => ({ pin, message: chat.state.messages.get(pin.clientMsgId)! }))
    .filter(({ message }) => isVisible(message, userId) && !message.revoked)
    .map(({ pin, message }) => ({
      ...messageRecord(chat, message, userId, address),
      operatorId: pin.operatorId,
      pinTime: pin.time,
    }))
}
