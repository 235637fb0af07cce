/*
 * Writes what the service reports about conversations into the local store: pages of messages, the
 * events that change them, and this user's standing in groups. `savePage` checks a page, then
 * stores its messages, events, coverage and bounds in one transaction, so a failed check undoes
 * everything. Events pass through `applyMutation`, which continues from a cursor kept in the
 * metadata and hands each change to one `MutationChanges` per page. Lifecycle events take their
 * own path and are ordered by version. Both paths also maintain the metadata that says which
 * message the conversation list previews.
 */
import { normalizeConversation, normalizeGroupLifecycle, normalizeReceivedMessage } from './codecs'
import { groupConversationId } from './config'
import type { ImStorageHandle } from './database'
import { check } from './errors'
import {
  add,
  compare,
  integerOrZero,
  largest,
  MAX_INT64,
  subtract,
  toInt64Text,
  type IntegerText,
} from './integers'
import type { ImConversation, ImGroupLifecycle, ImMessage } from './recordTypes'
import type { ImLocalStore } from './store'
import { displayText, listOf, parsedObject, plainObject, trim, type PlainObject } from './values'

/** An integer as an answer of the service brings it: text under id-like keys, a number where it is small. */
type WireNumber = IntegerText | number

/** A stretch of a conversation's sequences that the service vouches for, with its messages and events. */
export interface ImMessagePage {
  conversationId: string
  /**
   * The start is exclusive and the end inclusive: 3 and 5 cover the numbers 4 and 5. Equal bounds
   * cover nothing, but such a page can still bring events.
   */
  coveredFromSeqExclusive: WireNumber
  coveredToSeqInclusive: WireNumber
  nextSeq: WireNumber
  serverMinSeq: WireNumber
  serverMaxSeq: WireNumber
  messages: unknown[]
  mutationPage?: ImMutationPage | null
  hasMore?: boolean
}

export interface ImMutationPage {
  conversationId: string
  coveredFromEventSeqExclusive: WireNumber
  coveredToEventSeqInclusive: WireNumber
  nextEventSeq: WireNumber
  serverMaxEventSeq: WireNumber
  events: ImMutationEvent[]
  /** Messages that the events are about. */
  messages?: unknown[] | null
  hasMore?: boolean
}

/**
 * Any other type makes the whole page fail. MESSAGE, PIN and UNPIN change no stored message here;
 * they move the cursor and are returned to the caller.
 */
const EVENT_TYPES = ['MESSAGE', 'REVOKE', 'DELETE', 'READ', 'PIN', 'UNPIN'] as const

export interface ImMutationEvent {
  eventSeq: IntegerText
  eventId: string
  eventType: (typeof EVENT_TYPES)[number]
  conversationId: string
  sourceClientMsgId?: string | null
  clientMsgId?: string | null
  /**
   * Needed when the revoked message is not stored: it is then compared with the number of the
   * previewed message.
   */
  sourceMessageSeq?: IntegerText | null
  actorUserId?: string | null
  operatorName?: string | null
  occurredAt?: WireNumber | null
  /** `clientMsgIds`, or `all` or `mode` with the bound in `stateValue`. */
  referenceJson?: string | PlainObject | null
  /**
   * Its meaning depends on the event: the sequence read up to for READ, the last sequence to
   * delete for `all`, and the sender's user id for MEMBER_MESSAGES.
   */
  stateValue?: WireNumber | null
}

const LIFECYCLE_TEXTS = {
  left: '你已退出群聊',
  removed: '你已被移出群聊',
  dissolved: '群聊已解散',
}

/**
 * Saves a page entirely or not at all. `expectedMutationCursor` is the event cursor that the page was asked with: a
 * page that another save has overtaken is refused. With `expectedMaxSeq` the service may also lower `maxSeq`.
 */
export async function savePage(
  store: ImLocalStore,
  conversationId: string,
  page: ImMessagePage,
  expectedMutationCursor?: IntegerText,
  expectedMaxSeq?: IntegerText,
): Promise<ImMutationEvent[]> {
  const [from, to] = range(page.coveredFromSeqExclusive, page.coveredToSeqInclusive, 'invalid_message_page')
  check(
    page.conversationId === conversationId &&
      toInt64Text(page.nextSeq) === to &&
      Array.isArray(page.messages),
    'invalid_message_page',
  )
  const messages = page.messages.map(normalizeReceivedMessage)
  for (const { conversationId: owner, seq } of messages) {
    check(
      owner === conversationId && seq !== null && compare(seq, from) > 0 && compare(seq, to) <= 0,
      'invalid_message_page',
    )
  }

  return store.write(async (handle) => {
    // `before` is read ahead of all writes, so `expectedMaxSeq` is compared with the value that
    // stood there when the transaction began.
    const [before, cursor] = await Promise.all([
      handle.get('conversations', conversationId),
      mutationCursor(handle, conversationId),
    ])
    check(expectedMutationCursor === undefined || expectedMutationCursor === cursor, 'stale_message_page')
    // An overtaken page is dropped with its messages and coverage, not just its events, since
    // those messages may show a state from before events that have already been applied.
    if (page.mutationPage && isBehind(page.mutationPage, cursor)) return []

    // Messages go in before the events, so that a REVOKE or DELETE in the same page finds the rows
    // it is about.
    const saved = await store.upsertMessages(handle, messages)
    const events = page.mutationPage
      ? await applyMutation(store, handle, conversationId, page.mutationPage)
      : []
    const [isRevoked] = await Promise.all([
      isPreviewRevoked(store, handle, conversationId),
      store.cover(handle, conversationId, from, to),
    ])
    if (isRevoked || saved.some((message) => message?.sdkStatus === 'revoked')) {
      await store.refreshPreview(handle, conversationId)
    }

    // Read again because the steps above may have changed the record; spreading `before` would
    // undo their preview and read mark.
    const conversation = await handle.get('conversations', conversationId)
    if (conversation) {
      const serverMaxSeq = integerOrZero(page.serverMaxSeq)
      // The maximum may fall only while it is still what the caller saw. With 9 stored and
      // expected, 1 from the service and 2 held here, it becomes 2. If it has changed meanwhile,
      // or nothing is expected, it can only rise.
      const untouched = expectedMaxSeq !== undefined && expectedMaxSeq === before?.maxSeq
      handle.put('conversations', conversationId, {
        ...conversation,
        minSeq: largest(conversation.minSeq, integerOrZero(page.serverMinSeq)),
        maxSeq: untouched
          ? largest(serverMaxSeq, await lastHeldSequence(store, handle, conversationId))
          : largest(conversation.maxSeq, serverMaxSeq),
      })
    }
    return events
  })
}

/** Applies the events that follow the stored cursor, inside the caller's transaction. */
export async function applyMutation(
  store: ImLocalStore,
  handle: ImStorageHandle,
  conversationId: string,
  page: ImMutationPage,
): Promise<ImMutationEvent[]> {
  const [from, to] = range(
    page.coveredFromEventSeqExclusive,
    page.coveredToEventSeqInclusive,
    'invalid_mutation_page',
  )
  check(
    page.conversationId === conversationId &&
      toInt64Text(page.nextEventSeq) === to &&
      compare(toInt64Text(page.serverMaxEventSeq, '-1'), to) >= 0 &&
      Array.isArray(page.events),
    'invalid_mutation_page',
  )
  const cursor = await mutationCursor(handle, conversationId)
  // With the cursor at 2, a page for 0 to 2 is already done and yields no events. One for 1 to 3
  // fails as a gap, because a partial overlap is not trimmed.
  if (compare(to, cursor) <= 0) return []
  check(from === cursor, 'mutation_cursor_gap')

  const events = sortedEvents(conversationId, page.events, from, to)
  const messages = listOf(page.messages).map(normalizeReceivedMessage)
  check(
    messages.every((message) => message.conversationId === conversationId),
    'invalid_mutation_page',
  )
  await store.upsertMessages(handle, messages)

  const changes = new MutationChanges(store, handle, conversationId)
  // Events run in ascending order, so a deletion can still cancel the revoked preview that an
  // earlier event of the page has noted.
  for (const event of events) {
    if (event.eventType === 'REVOKE') await changes.revoke(event)
    if (event.eventType === 'DELETE') await changes.delete(event)
    if (event.eventType === 'READ') await changes.read(event)
  }
  // Marking as read comes after all revocations and deletions, so it passes over messages that are
  // no longer 'sent'.
  await changes.finish()
  // The cursor moves to the end of the covered range, not to the last event: events 2 and 4 in a
  // page for 0 to 5 leave it at 5.
  handle.put('metadata', `mutation:${conversationId}`, to)
  await store.refreshPreview(handle, conversationId)
  // Has to follow `refreshPreview`, which works from stored messages and would replace a preview
  // whose message was never loaded.
  await changes.restorePreview()
  return events
}

/**
 * Takes over what a lifecycle event says about this user's standing in a group; `snapshot` is the group's conversation
 * at the service, needed to come back into a group. Only events that the lifecycle synchronisation brings in their
 * order may advance the version from which it continues.
 */
export async function lifecycle(
  store: ImLocalStore,
  input: unknown,
  snapshot?: unknown,
  advancesVersion = true,
): Promise<ImGroupLifecycle> {
  const event = normalizeGroupLifecycle(input)
  check(trim(event.eventId) && trim(event.groupId))
  const conversationId = groupConversationId(event.groupId)
  const active = event.state === 'active'

  return store.write(async (handle) => {
    const stored = await handle.get('conversations', conversationId)
    const known = stored?.groupLifecycle
    // Only a strictly older version is turned away. The same event may come again: `isNew` is then
    // false, so history is not cleared and the maximum is not raised a second time.
    if (known && compare(known.version, event.version) > 0) return known
    const isNew = known?.eventId !== event.eventId
    check(!active || snapshot, 'group_reactivation_requires_snapshot')
    const base: ImConversation = snapshot
      ? normalizeConversation(snapshot)
      : (stored ??
        normalizeConversation({
          conversationId,
          conversationType: 2,
          groupId: event.groupId,
          groupName: event.groupName,
          groupAvatar: event.groupAvatar,
        }))
    // Coming back starts with an empty history. Clearing has to happen before the new record is
    // put below, or it could take that away too.
    if (active && isNew) {
      await store.clear(handle, conversationId, false)
      handle.remove('metadata', `hidden:${conversationId}`)
    }

    const conversation: ImConversation = {
      ...base,
      groupLifecycle: event,
      name: event.groupName ?? base.name,
      avatar: event.groupAvatar ?? base.avatar,
    }
    if (!active) {
      if (event.visibility === 'visible' && isNew) {
        // Raising the largest 64-bit number would leave the range of sequences, so the event fails
        // here and the transaction changes nothing.
        check(compare(conversation.maxSeq, MAX_INT64) < 0, 'sequence_exhausted')
        // A visible ending takes one number and marks it read at once: 3 becomes 4 for both
        // fields, whatever the read mark was.
        conversation.maxSeq = add(conversation.maxSeq, '1')
        conversation.readSeq = conversation.maxSeq
      } else if (event.visibility !== 'visible') {
        conversation.readSeq = conversation.maxSeq
      }
      conversation.groupAtType = 0
      conversation.applyGroup = 0
    }
    // Stored before the notice is added, because `addLifecycleNotice` reads the record back and
    // extends it with the preview.
    handle.put('conversations', conversationId, conversation)
    if (!active) {
      await failUnsentMessages(store, handle, conversationId)
      await addLifecycleNotice(store, handle, conversationId, event)
    }
    // Comes last among the changes to the conversation, so that the notice just written is cleared
    // as well.
    if (event.visibility === 'deleted') await store.clear(handle, conversationId, false)
    await noteLifecycle(handle, event, advancesVersion)
    return event
  })
}

/** Leaves out an event that brings back a group which the service no longer shows. */
export async function skipInvisibleLifecycle(store: ImLocalStore, input: unknown): Promise<void> {
  const event = normalizeGroupLifecycle(input)
  check(trim(event.eventId) && trim(event.groupId))
  check(compare(event.version, '0') > 0, 'invalid_group_lifecycle_page')
  // Just the acknowledgement and the version are recorded; the conversation stays as it is.
  // Without the version the synchronisation would continue from before this event.
  await store.write((handle) => noteLifecycle(handle, event, true))
}

/** Marks what this user sent up to the sequence as read, in portions: long conversations must not block the page. */
export async function markReadByPeer(
  store: ImLocalStore,
  handle: ImStorageHandle,
  conversationId: string,
  sequence: IntegerText,
): Promise<ImMessage[]> {
  const read: ImMessage[] = []
  const limit = 200
  // Walks from the newest number down. For 450 consecutive messages the portions are 450 to 251,
  // 250 to 51 and 50 to 1; the last is shorter than the limit and ends the walk.
  for (let upTo = sequence; ;) {
    const portion = await store.queryMessages(
      { conversationId, order: 'sequence', maxSequenceInclusive: upTo, limit },
      handle,
    )
    for (const message of portion) {
      // Revoked, failed and already read messages keep their status, and so does what others
      // wrote.
      if (message.senderId !== store.userId || message.sdkStatus !== 'sent') continue
      const changed: ImMessage = { ...message, sdkStatus: 'read' }
      handle.put('messages', message.clientMsgId, changed)
      read.push(changed)
    }
    const oldest = portion.at(-1)?.seq
    // The walk collects from new to old, so the list is reversed to give the caller ascending
    // order.
    if (portion.length < limit || !oldest) return read.reverse()
    upTo = subtract(oldest, '1')
  }
}

export async function mutationCursor(handle: ImStorageHandle, conversationId: string): Promise<IntegerText> {
  // A conversation without a stored cursor starts at 0, so its first events have to follow 0.
  return integerOrZero(await handle.get('metadata', `mutation:${conversationId}`))
}

/** Carries the events of one page into the store; what needs a walk over the messages is done once, at the end. */
class MutationChanges {
  /**
   * Stays at -1 until someone else's READ arrives, and `finish` does nothing for values up to 0.
   */
  private readByPeer: IntegerText = '-1'
  /** A revoked preview whose message was never loaded: the list goes on showing it, as revoked. */
  private lostPreview: {
    clientMsgId: string
    seq: IntegerText
    content: string | null
    time: string | null
  } | null = null

  constructor(
    private readonly store: ImLocalStore,
    private readonly handle: ImStorageHandle,
    private readonly conversationId: string,
  ) {}

  /**
   * Remembers the revocation under the message id first, whether or not the message is here, so
   * that a message loaded later can still be shown as revoked. A stored message is changed
   * directly. Otherwise the event matters at once only if it concerns the previewed number;
   * content and time are then kept before the preview is refreshed.
   */
  async revoke(event: ImMutationEvent): Promise<void> {
    const { store, handle, conversationId } = this
    const clientMsgId = trim(displayText(event.sourceClientMsgId ?? event.clientMsgId))
    check(clientMsgId)
    const revokeInfo = {
      operatorId: displayText(event.actorUserId),
      operatorName: trim(displayText(event.operatorName)) || null,
      recalledAt: integerOrZero(event.occurredAt),
    }
    handle.put('metadata', `revoke:${clientMsgId}`, revokeInfo)
    const message = await handle.get('messages', clientMsgId)
    if (message) {
      check(message.conversationId === conversationId, 'invalid_mutation_page')
      await store.upsertMessage(handle, { ...message, sdkStatus: 'revoked', revokeInfo })
      return
    }
    const seq = toInt64Text(event.sourceMessageSeq)
    const conversation = await handle.get('conversations', conversationId)
    if (
      conversation &&
      seq !== null &&
      seq === (await handle.get('metadata', `preview_seq:${conversationId}`))
    ) {
      this.lostPreview = {
        clientMsgId,
        seq,
        content: conversation.lastMessage,
        time: conversation.lastMessageTime,
      }
    }
  }

  /**
   * Takes the first form that applies: named messages, everything up to a sequence, or everything
   * by one sender. A revoked preview noted earlier in the page is given up when the first two
   * forms cover it, or `restorePreview` would bring a deleted message back into the list.
   */
  async delete(event: ImMutationEvent): Promise<void> {
    const { store, handle, conversationId } = this
    const reference = parsedObject(event.referenceJson) ?? {}
    const named = listOf(reference.clientMsgIds).map((id) => trim(displayText(id)))
    if (named.length) {
      check(named.every(Boolean))
      check(named.length <= 100, 'invalid_mutation_page')
      if (this.lostPreview && named.includes(this.lostPreview.clientMsgId)) this.lostPreview = null
      await store.deleteMessages(handle, conversationId, named)
      return
    }
    // An absent bound becomes -1 and fails either check below. Zero is allowed for `all`, where it
    // deletes nothing, but not as a sender.
    const bound = toInt64Text(event.stateValue, '-1')
    let doomed: ImMessage[]
    if (reference.all === true || reference.mode === 'ALL') {
      check(compare(bound, '0') >= 0, 'invalid_mutation_page')
      if (this.lostPreview && compare(this.lostPreview.seq, bound) <= 0) this.lostPreview = null
      doomed = await store.queryMessages(
        { conversationId, order: 'sequence', maxSequenceInclusive: bound },
        handle,
      )
    } else {
      check(reference.mode === 'MEMBER_MESSAGES' && compare(bound, '0') > 0, 'invalid_mutation_page')
      const messages = await handle.all('messages', { conversationId })
      doomed = messages.filter(({ senderId }) => senderId === bound)
    }
    if (!doomed.length) return
    await store.deleteMessages(
      handle,
      conversationId,
      doomed.map(({ clientMsgId }) => clientMsgId),
    )
  }

  /**
   * This user's own reading raises the read mark at once. Reading by others is only collected, so
   * marks of 3, 5 and 4 in one page cost a single walk up to 5.
   */
  async read(event: ImMutationEvent): Promise<void> {
    const { store, handle, conversationId } = this
    const sequence = integerOrZero(event.stateValue)
    check(compare(sequence, '0') >= 0, 'invalid_mutation_page')
    if (displayText(event.actorUserId) !== store.userId) {
      this.readByPeer = largest(this.readByPeer, sequence)
      return
    }
    await store.raiseReadMark(handle, conversationId, sequence)
  }

  async finish(): Promise<void> {
    if (compare(this.readByPeer, '0') <= 0) return
    await markReadByPeer(this.store, this.handle, this.conversationId, this.readByPeer)
  }

  async restorePreview(): Promise<void> {
    const { handle, conversationId, lostPreview } = this
    const conversation = await handle.get('conversations', conversationId)
    if (!lostPreview || !conversation) return
    handle.put('conversations', conversationId, {
      ...conversation,
      lastMessage: lostPreview.content,
      lastMessageType: 'cmd.revoke',
      lastMessageTime: lostPreview.time,
      lastMessageStatus: 'revoked',
    })
    handle.put('metadata', `preview_seq:${conversationId}`, lostPreview.seq)
    // Null records that the preview has no stored message, while an absent value would make
    // `isPreviewRevoked` search for it by number.
    handle.put('metadata', `preview_message:${conversationId}`, null)
  }
}

function range(from: unknown, to: unknown, code: string): [from: IntegerText, to: IntegerText] {
  const start = toInt64Text(from)
  const end = toInt64Text(to)
  check(start !== null && end !== null && compare(start, '0') >= 0 && compare(end, start) >= 0, code)
  return [start, end]
}

/**
 * With the cursor at 4, a page of events 0 to 4 is behind, but an empty one from 4 to 4 is current
 * and its messages are still saved.
 */
function isBehind(page: ImMutationPage, cursor: IntegerText): boolean {
  const from = integerOrZero(page.coveredFromEventSeqExclusive)
  const end = compare(integerOrZero(page.coveredToEventSeqInclusive), cursor)
  return end < 0 || (end === 0 && compare(from, cursor) < 0)
}

function sortedEvents(
  conversationId: string,
  events: ImMutationEvent[],
  from: IntegerText,
  to: IntegerText,
): ImMutationEvent[] {
  // An unreadable number becomes -1, sorts to the front and then fails the comparison with
  // `previous`, which starts at `from` and so is at least 0.
  const sorted = events
    .map((event) => ({ event, seq: toInt64Text(plainObject(event).eventSeq, '-1') }))
    .sort((a, b) => compare(a.seq, b.seq))
  const seen = new Set<string>()
  let previous = from
  for (const { event, seq } of sorted) {
    const eventId = displayText(plainObject(event).eventId)
    check(trim(eventId))
    // Numbers must rise strictly but may leave holes, so two events with the same number fail just
    // like a repeated id.
    check(
      event.conversationId === conversationId &&
        compare(seq, previous) > 0 &&
        compare(seq, to) <= 0 &&
        !seen.has(eventId) &&
        EVENT_TYPES.includes(event.eventType),
      'invalid_mutation_page',
    )
    seen.add(eventId)
    previous = seq
  }
  return sorted.map(({ event }) => event)
}

async function isPreviewRevoked(
  store: ImLocalStore,
  handle: ImStorageHandle,
  conversationId: string,
): Promise<boolean> {
  const key = `preview_message:${conversationId}`
  let clientMsgId = await handle.get('metadata', key)
  // The stored id has three states: absent means not looked up yet, null means no such message is
  // held, and text names it. The search for number 9 asks for what lies above 8 and up to 9, and
  // its result is stored to spare the next search.
  if (clientMsgId === undefined) {
    const seq = toInt64Text(await handle.get('metadata', `preview_seq:${conversationId}`))
    const [message] =
      seq === null
        ? []
        : await store.queryMessages(
            {
              conversationId,
              order: 'sequence',
              minSequenceExclusive: subtract(seq, '1'),
              maxSequenceInclusive: seq,
              limit: 1,
            },
            handle,
          )
    clientMsgId = message?.clientMsgId ?? null
    handle.put('metadata', key, clientMsgId)
  }
  if (typeof clientMsgId !== 'string') return false
  return (await handle.get('messages', clientMsgId))?.sdkStatus === 'revoked'
}

async function lastHeldSequence(
  store: ImLocalStore,
  handle: ImStorageHandle,
  conversationId: string,
): Promise<IntegerText> {
  const [newest] = await store.queryMessages({ conversationId, order: 'sequence', limit: 1 }, handle)
  const coverage = await handle.get('coverage', conversationId)
  // Coverage counts beside the newest message, because a covered number may have no message any
  // more: with 5 covered and m5 deleted, the result is still 5.
  return largest(newest?.seq ?? '0', coverage?.ranges.at(-1)?.[1] ?? '0')
}

async function failUnsentMessages(
  store: ImLocalStore,
  handle: ImStorageHandle,
  conversationId: string,
): Promise<void> {
  const unsent = await store.queryMessages({ conversationId, localOnly: true, order: 'time' }, handle)
  for (const message of unsent) {
    // Local messages with any other status are left alone, so an earlier outcome is not
    // overwritten.
    if (message.status !== 0) continue
    await store.upsertMessage(handle, { ...message, sdkStatus: 'failed' })
  }
}

async function addLifecycleNotice(
  store: ImLocalStore,
  handle: ImStorageHandle,
  conversationId: string,
  event: ImGroupLifecycle,
): Promise<void> {
  // The table has no text for 'active'. `lifecycle` adds a notice only when the group is not
  // active, so the empty text does not arise from there.
  const text = event.state === 'active' ? '' : LIFECYCLE_TEXTS[event.state]
  // The id comes from the event, so an event that is applied again writes to the same notice
  // instead of adding another.
  const notice = await store.upsertMessage(handle, {
    conversationId,
    clientMsgId: `group_lifecycle_${event.eventId}`,
    content: JSON.stringify({ text, route: 'ntf.group.lifecycle', event }),
    contentType: 'ntf.system',
    sdkStatus: 'sent',
    sendTime: event.occurredAt,
    senderId: event.operatorId,
    senderName: event.operatorNickname,
    receiverId: store.userId,
    groupId: event.groupId,
  })
  const conversation = await handle.get('conversations', conversationId)
  if (!notice || !conversation) return
  // The preview always takes the notice's time, but `activityTime` only rises: with 2000 stored
  // and a notice from 1000 it stays 2000.
  handle.put('conversations', conversationId, {
    ...conversation,
    lastMessage: notice.content,
    lastMessageType: notice.contentType,
    lastMessageTime: notice.sendTime,
    lastMessageStatus: notice.sdkStatus,
    activityTime: largest(conversation.activityTime ?? '0', notice.sendTime),
  })
  // The notice has no sequence of its own. With null here, no later revocation can match the
  // number of the message previewed before.
  handle.put('metadata', `preview_seq:${conversationId}`, null)
  handle.put('metadata', `preview_message:${conversationId}`, notice.clientMsgId)
}

/** The acknowledgement waits in the store until the service has it. */
async function noteLifecycle(
  handle: ImStorageHandle,
  event: ImGroupLifecycle,
  advancesVersion: boolean,
): Promise<void> {
  handle.put('metadata', `lifecycle_ack:${event.eventId}`, { kind: 'lifecycleAck', eventId: event.eventId })
  if (!advancesVersion) return
  const version = integerOrZero(await handle.get('metadata', 'lifecycle_version'))
  // Taking the larger value keeps a late, older event from setting the synchronisation back.
  handle.put('metadata', 'lifecycle_version', largest(version, event.version))
}
