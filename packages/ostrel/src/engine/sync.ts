import type { ImClient } from './client'
import { isInactiveGroup, normalizeConversation, unreadOf } from './codecs'
import { groupConversationId } from './config'
import type { ImStorageHandle } from './database'
import { check, OstrelError, toOstrelError } from './errors'
import { http, nextCursor, rowsOf } from './http'
import {
  add,
  compare,
  largest,
  smallest,
  subtract,
  toInt64Text,
  wireInteger,
  type IntegerText,
} from './integers'
import { mutationCursor, raiseReadMark, slices, type ImMessagePage } from './pages'
import type { ImConversation, ImGroupLifecycle } from './records'
import type { ImLocalStore } from './store'
import { displayText, listOf, plainObject, textOf, trim, type PlainObject } from './values'

const MAX_ROUNDS = 10_000
const MAX_CONVERSATIONS = 20_000
const CONVERSATIONS_PER_PULL = 20
const PAGE_SIZE = 100
const LIFECYCLE_RETRY_MS = 5_000
/** During a burst the conversation list is announced this often, and once more at its end. */
const ANNOUNCEMENT_GAP_MS = 200

/** After these there is nothing to go on with. */
const GRAVE_CODES: readonly string[] = [
  'session_changed',
  'disposed',
  'storage_closed',
  'stale_writer',
  'authentication_required',
  'http_401',
]
/** Failures that lie in one conversation's answer: they must not keep the other conversations waiting. */
const PAGE_CODES: readonly string[] = [
  'invalid_message_page',
  'invalid_mutation_page',
  'mutation_cursor_gap',
  'message_identity_conflict',
  'invalid_argument',
]

/** The sequences above `from` and up to `to`, and the events after `cursor`. */
interface Range {
  conversationId: string
  minSeq: IntegerText
  from: IntegerText
  to: IntegerText
  cursor: IntegerText
}

/** Brings the store up to date with the service; callers share a run that is under way. */
export function synchronize(client: ImClient): Promise<void> {
  return client.shared('syncing', async (epoch) => {
    client.syncRequested = false
    client.syncRetry = 0
    client.emit('syncState', { state: 'running' })
    try {
      await new Synchronization(client, epoch).run()
      client.syncFailures = 0
      client.emit('syncState', { state: 'completed' })
      if (client.syncRequested) client.scheduleSync(0)
    } catch (failure) {
      if (client.epoch === epoch) {
        const { code } = toOstrelError(failure)
        client.emit('syncState', { state: 'failed', errorCode: code })
        if (!GRAVE_CODES.includes(code)) client.retrySync()
        if (client.announcementDue) client.background(changed(client))
      }
      throw failure
    }
  })
}

/**
 * Synchronises in the background because of something that has just happened at the service. A run under way may have
 * asked before it happened, so another one follows.
 */
export function requestSync(client: ImClient): void {
  if (client.syncing) client.syncRequested = true
  else client.background(synchronize(client))
}

class Synchronization {
  private readonly store: ImLocalStore
  private pageFailure: unknown

  constructor(
    private readonly client: ImClient,
    private readonly epoch: number,
  ) {
    this.store = client.guard(epoch).store
  }

  async run(): Promise<void> {
    const { client, store } = this
    await this.updateLifecycles()
    const listed = await this.fetchConversations()
    await this.wait(hydrateSingleConversationProfiles(store, client.contactProfiles))
    // On a new device the messages take a while; the list needn't wait for them.
    await this.wait(changed(client))

    const visible = await this.wait(store.conversations())
    const work = visible
      .filter((conversation) => !isInactiveGroup(conversation))
      .filter(({ conversationId, conversationType }) => conversationType !== 2 || listed.has(conversationId))
    const active = work.findIndex(({ conversationId }) => conversationId === client.activeConversation)
    if (active > 0) work.unshift(...work.splice(active, 1))

    for (const { conversationId, lastMessageTime } of work) {
      if (!lastMessageTime) await this.fetchLatest(conversationId)
    }
    for (const conversations of slices(work, CONVERSATIONS_PER_PULL)) {
      await this.catchUp(conversations.map(({ conversationId }) => conversationId))
    }
    await this.wait(changed(client))
    if (this.pageFailure) throw this.pageFailure
  }

  private wait<T>(work: Promise<T>): Promise<T> {
    return this.client.during(this.epoch, work)
  }

  private async updateLifecycles(): Promise<void> {
    await this.wait(syncLifecycles(this.client).catch(() => {}))
  }

  private http(method: string, path: string, body?: unknown, query?: PlainObject): Promise<unknown> {
    return this.wait(http(this.client, method, path, body, query))
  }

  /** Saves the service's conversations and answers their ids. */
  private async fetchConversations(): Promise<Set<string>> {
    const listed = new Set<string>()
    let cursor = ''
    for (let page = 1; ; page++) {
      let answer: unknown
      try {
        const query = { pageSize: PAGE_SIZE, cursor: cursor || null }
        answer = await this.http('GET', 'chat/conversation/cloud/cursor-list', undefined, query)
      } catch (failure) {
        // Older services have only the list as a whole.
        if (page > 1 || !['http_404', 'http_405'].includes(toOstrelError(failure).code)) throw failure
        answer = rowsOf(await this.http('GET', 'chat/conversation/cloud/list'))
      }
      const rows = rowsOf(answer)
      check(listed.size + rows.length <= MAX_CONVERSATIONS, 'response_limit')
      await this.wait(
        this.store.write(async (handle) => {
          const saved = await Promise.all(rows.map((row) => this.store.upsertConversation(handle, row)))
          for (const { conversationId } of saved) listed.add(conversationId)
        }),
      )
      const next = nextCursor(answer, cursor)
      if (next === null) return listed
      check(page < MAX_ROUNDS, 'invalid_paginated_response')
      cursor = next
    }
  }

  /** Gives a conversation that has nothing to show yet its newest messages, walking back until there is one. */
  private async fetchLatest(conversationId: string): Promise<void> {
    const { client, store } = this
    let upper: IntegerText | undefined
    for (let round = 0; round < MAX_ROUNDS; round++) {
      const conversation = await this.wait(store.conversation(conversationId))
      if (!conversation || isInactiveGroup(conversation) || conversation.lastMessageTime) return
      const { minSeq, maxSeq } = conversation
      upper = smallest(upper ?? maxSeq, maxSeq)
      if (compare(upper, minSeq) <= 0) return
      const lower = largest(minSeq, subtract(upper, String(PAGE_SIZE)))
      const range = await this.wait(
        store.read((handle) => this.missingRange(handle, conversation, lower, upper!)),
      )
      if (compare(range.from, upper) >= 0) {
        upper = lower
        continue
      }
      let pages: PlainObject
      try {
        pages = await this.pull([range])
      } catch (failure) {
        await this.updateLifecycles()
        const now = await this.wait(store.conversation(conversationId))
        if (!now || isInactiveGroup(now)) return
        throw failure
      }
      const page = plainObject(pages[conversationId])
      const outcome = await this.apply(range, page, true)
      if (outcome === 'failed') return
      if (outcome === 'stale') continue
      await this.wait(changedDuringBurst(client))
      if (compare(toInt64Text(page.coveredToSeqInclusive, '0'), upper) >= 0) upper = lower
    }
  }

  /** Pulls everything that a few conversations miss, and their events. */
  private async catchUp(conversationIds: string[]): Promise<void> {
    let waiting = conversationIds
    for (let round = 0; round < MAX_ROUNDS; round++) {
      const ranges = await this.missingRanges(waiting)
      if (!ranges.length) return
      let pages: PlainObject
      try {
        pages = await this.pull(ranges)
      } catch (failure) {
        // One ended group makes the service refuse the whole request.
        await this.updateLifecycles()
        const left = await this.missingRanges(waiting)
        if (left.length === ranges.length) throw failure
        continue
      }
      waiting = []
      for (const range of ranges) {
        const page = plainObject(pages[range.conversationId])
        const hasMore = page.hasMore === true || plainObject(page.mutationPage).hasMore === true
        const outcome = await this.apply(range, page, hasMore)
        if (outcome === 'stale' || (outcome === 'applied' && hasMore)) waiting.push(range.conversationId)
      }
      if (!waiting.length) return
    }
    throw new OstrelError('response_limit')
  }

  private missingRanges(conversationIds: string[]): Promise<Range[]> {
    const { store } = this
    const read = store.read((handle) =>
      Promise.all(
        conversationIds.map(async (conversationId) => {
          const conversation = await handle.get('conversations', conversationId)
          if (!conversation || isInactiveGroup(conversation)) return []
          return [await this.missingRange(handle, conversation, conversation.minSeq, conversation.maxSeq)]
        }),
      ),
    )
    return this.wait(read).then((ranges) => ranges.flat())
  }

  private async missingRange(
    handle: ImStorageHandle,
    { conversationId, minSeq }: ImConversation,
    lower: IntegerText,
    upper: IntegerText,
  ): Promise<Range> {
    const missing = await this.store.nextUncovered(conversationId, add(lower, '1'), upper, handle)
    return {
      conversationId,
      minSeq,
      from: smallest(subtract(missing, '1'), upper),
      to: upper,
      cursor: await mutationCursor(handle, conversationId),
    }
  }

  private async pull(ranges: Range[]): Promise<PlainObject> {
    const answer = await this.http('POST', 'chat/msg/pullBatch', {
      protocolVersion: 2,
      ranges: ranges.map(({ conversationId, from, to, cursor }) => ({
        conversationId,
        minSeqExclusive: wireInteger(from),
        maxSeqInclusive: wireInteger(to),
        limit: PAGE_SIZE,
        afterEventSeq: wireInteger(cursor),
        eventLimit: PAGE_SIZE,
      })),
    })
    return plainObject(answer)
  }

  /** "stale" when another save has moved the conversation's events on meanwhile, so that it must be asked again. */
  private async apply(
    range: Range,
    page: PlainObject,
    mustAdvance: boolean,
  ): Promise<'applied' | 'stale' | 'failed'> {
    const { client, store } = this
    const { conversationId, from, cursor } = range
    try {
      const covered = toInt64Text(page.coveredToSeqInclusive, '-1')
      const nextEvent = toInt64Text(plainObject(page.mutationPage).nextEventSeq, '-1')
      const advances = compare(covered, from) > 0 || compare(nextEvent, cursor) > 0
      check(
        page.conversationId === conversationId &&
          toInt64Text(page.coveredFromSeqExclusive) === from &&
          (advances || !mustAdvance),
        'invalid_message_page',
      )
      if (!advances && bringsNothing(range, page)) return 'applied'
      const events = await this.wait(store.savePage(conversationId, page as unknown as ImMessagePage, cursor))
      if (events.length) client.emit('mutationsApplied', events)
      client.emit('messagesChanged', { conversationId })
      return 'applied'
    } catch (failure) {
      const { code } = toOstrelError(failure)
      if (code === 'stale_message_page') return 'stale'
      if (!PAGE_CODES.includes(code)) throw failure
      this.pageFailure ??= failure
      return 'failed'
    }
  }
}

/** The usual answer for a conversation in which nothing has happened: there is nothing to write. */
function bringsNothing({ minSeq, to }: Range, page: PlainObject): boolean {
  return (
    Array.isArray(page.messages) &&
    !page.messages.length &&
    compare(toInt64Text(page.serverMinSeq, '0'), minSeq) <= 0 &&
    compare(toInt64Text(page.serverMaxSeq, '0'), to) <= 0
  )
}

/** Learns which groups this user has left, lost or come back to. */
export function syncLifecycles(client: ImClient): Promise<void> {
  return client.shared('lifecycleSync', async (epoch) => {
    try {
      await runLifecycleSync(client, epoch)
    } catch (failure) {
      if (client.epoch === epoch) client.lifecycleRetry = client.adapter.now() + LIFECYCLE_RETRY_MS
      throw failure
    }
  })
}

/** Like `requestSync`, for an event that concerns a group. */
export function requestLifecycles(client: ImClient): void {
  if (client.lifecycleSync) client.lifecycleRetry = client.adapter.now()
  else client.background(syncLifecycles(client))
}

async function runLifecycleSync(client: ImClient, epoch: number): Promise<void> {
  const { store } = client.guard(epoch)
  for (let page = 1; ; page++) {
    await acknowledgeLifecycles(client, epoch)
    const start = await client.during(epoch, store.metadata('lifecycle_version', '0'))
    const query = { afterVersion: wireInteger(start), limit: PAGE_SIZE }
    const answer = plainObject(
      await client.during(epoch, http(client, 'GET', 'app/group/lifecycle/sync', undefined, query)),
    )
    const items = listOf(answer.items)
    let version = start
    for (const item of items) {
      const next = toInt64Text(plainObject(item).version, '0')
      check(compare(next, version) > 0, 'invalid_group_lifecycle_page')
      version = next
      await applyListedLifecycle(client, epoch, plainObject(item))
    }
    if (items.length) await client.during(epoch, changed(client))
    await acknowledgeLifecycles(client, epoch)
    if (answer.hasMore !== true) return
    check(compare(version, start) > 0 && page < MAX_ROUNDS, 'invalid_group_lifecycle_page')
  }
}

async function applyListedLifecycle(client: ImClient, epoch: number, item: PlainObject): Promise<void> {
  const { store } = client.guard(epoch)
  let snapshot: ImConversation | undefined
  if (textOf(item.state ?? item.lifecycleState) === 'active') {
    const conversationId = groupConversationId(displayText(item.groupId))
    const answer = await client.during(
      epoch,
      http(client, 'GET', 'chat/conversation/cloud/info', undefined, { conversationId }),
    )
    if (!Object.keys(plainObject(answer)).length) {
      await client.during(epoch, store.skipInvisibleLifecycle(item))
      return
    }
    snapshot = normalizeConversation(answer)
    check(snapshot.conversationId === conversationId, 'invalid_conversation_response')
  }
  await client.during(epoch, applyGroupLifecycle(client, item, snapshot))
}

async function acknowledgeLifecycles(client: ImClient, epoch: number): Promise<void> {
  const { store } = client.guard(epoch)
  const prefix = 'lifecycle_ack:'
  const keys = await client.during(
    epoch,
    store.read((handle) => handle.keys('metadata', { keyPrefix: prefix })),
  )
  for (const slice of slices(keys, PAGE_SIZE)) {
    const eventIds = slice.map((key) => key.slice(prefix.length))
    await client.during(epoch, http(client, 'POST', 'app/group/lifecycle/ack', { eventIds }))
    await client.during(
      epoch,
      store.write((handle) => slice.forEach((key) => handle.remove('metadata', key))),
    )
  }
}

/** Before a group is read: a group that was ended meanwhile must not look alive. */
export async function syncLifecyclesBeforeGroupRead(client: ImClient, epoch: number): Promise<void> {
  try {
    await syncLifecycles(client)
  } catch (failure) {
    if (GRAVE_CODES.includes(toOstrelError(failure).code)) throw failure
  }
  client.guard(epoch)
}

/** True when the event was new. */
export async function applyGroupLifecycle(
  client: ImClient,
  lifecycle: unknown,
  snapshot?: ImConversation,
  advancesVersion = true,
): Promise<boolean> {
  const { epoch } = client
  const { store } = client.guard(epoch)
  const conversationId = groupConversationId(displayText(plainObject(lifecycle).groupId))
  const before = await client.during(epoch, store.conversation(conversationId))
  const current = await client.during(epoch, store.lifecycle(lifecycle, snapshot, advancesVersion))
  if (before?.groupLifecycle?.eventId === current.eventId) return false
  if (before && conversationId === client.activeConversation) {
    await client.during(epoch, advanceRead(client, conversationId, before.maxSeq, true))
  }
  client.emit('groupLifecycle', current)
  client.emit('messagesChanged', { conversationId })
  if (current.state !== 'active') dropGroupFrames(client, current)
  return true
}

function dropGroupFrames(client: ImClient, { groupId }: ImGroupLifecycle): void {
  for (const [id, { frame, done }] of client.pending) {
    if (frame.tk !== 'group' || frame.t !== groupId) continue
    client.pending.delete(id)
    done?.reject(new OstrelError('group_inactive'))
  }
}

export async function ensureGroup(client: ImClient, groupId: string): Promise<void> {
  const { store } = client.guard(client.epoch)
  check(!isInactiveGroup(await store.conversation(groupConversationId(groupId))), 'group_inactive')
}

/** Gives one-to-one conversations the names and faces of the contact list; true when one changed. */
export async function hydrateSingleConversationProfiles(
  store: ImLocalStore,
  profiles: PlainObject[],
): Promise<boolean> {
  const byUser = new Map(
    profiles.map((profile) => [trim(textOf(profile.userId ?? profile.userUid ?? profile.id)), profile]),
  )
  byUser.delete('')
  if (!byUser.size) return false
  const firstText = (...values: unknown[]) => values.map((value) => trim(displayText(value))).find(Boolean)
  return store.write(async (handle) => {
    let hasChanged = false
    for (const conversation of await handle.all('conversations')) {
      const profile =
        conversation.conversationType === 2 ? undefined : byUser.get(trim(conversation.targetId))
      if (!profile) continue
      const name = firstText(profile.remark, profile.nickname, profile.username) ?? conversation.name
      const avatar = firstText(profile.avatar, profile.userAvatar) ?? conversation.avatar
      if (name === conversation.name && avatar === conversation.avatar) continue
      handle.put('conversations', conversation.conversationId, { ...conversation, name, avatar })
      hasChanged = true
    }
    return hasChanged
  })
}

/** A hidden conversation shows again with its next message; a deleted one is empty then. */
export async function applyLocalConversationRemoval(
  client: ImClient,
  name: 'conversations.hide' | 'conversations.delete',
  conversationId: string,
): Promise<void> {
  const { store } = client.guard(client.epoch)
  await store.write(async (handle) => {
    const conversation = await handle.get('conversations', conversationId)
    const maxSeq = conversation?.maxSeq ?? '0'
    handle.put('metadata', `hidden:${conversationId}`, { maxSeq })
    if (name === 'conversations.hide') return
    if (conversation) {
      handle.put('conversations', conversationId, {
        ...conversation,
        minSeq: maxSeq,
        readSeq: maxSeq,
        groupAtType: 0,
        applyGroup: 0,
      })
    }
    await store.clear(handle, conversationId, false)
  })
}

/** What `clearMention` clears is the mark that this user was mentioned. */
export async function advanceRead(
  client: ImClient,
  conversationId: string,
  sequence: IntegerText,
  clearMention = false,
): Promise<void> {
  const { store } = client.guard(client.epoch)
  await store.write((handle) => raiseReadMark(handle, conversationId, sequence, clearMention))
}

/** Announces the conversation list and the unread count. */
export async function changed(client: ImClient): Promise<void> {
  const { epoch } = client
  const { store } = client.guard(epoch)
  client.announcedAt = client.adapter.now()
  client.announcementDue = false
  const conversations = await client.during(epoch, store.conversations())
  client.emit('conversationsChanged', conversations)
  client.emit('unreadCount', conversations.map(unreadOf).reduce(add, '0'))
}

/** `changed`, but left for later when one of many changes in a row has announced the list just now. */
export async function changedDuringBurst(client: ImClient): Promise<void> {
  const isBusy = client.incoming.length > 0 || client.waitingSends > 0 || client.syncing !== undefined
  if (isBusy && client.adapter.now() - client.announcedAt < ANNOUNCEMENT_GAP_MS) client.announcementDue = true
  else await changed(client)
}

/** Tells the service what this user has deleted, except what the service doesn't have yet. */
export function flushDeletions(client: ImClient): Promise<void> {
  if (client.deletionSync) return client.deletionSync
  if (client.state !== 'connected' || !client.hasPendingDeletions) return Promise.resolve()
  return client.shared('deletionSync', async (epoch) => {
    client.hasPendingDeletions = false
    try {
      await uploadDeletions(client, epoch)
    } catch (failure) {
      client.hasPendingDeletions = true
      throw failure
    }
  })
}

async function uploadDeletions(client: ImClient, epoch: number): Promise<void> {
  const { store } = client.guard(epoch)
  const idsByConversation = new Map<string, string[]>()
  for (const { conversationId, clientMsgId } of await client.during(epoch, store.pendingDeletions())) {
    if (client.pending.has(clientMsgId)) {
      client.hasPendingDeletions = true
      continue
    }
    const ids = idsByConversation.get(conversationId) ?? []
    ids.push(clientMsgId)
    idsByConversation.set(conversationId, ids)
  }
  for (const [conversationId, ids] of idsByConversation) {
    for (const clientMsgIds of slices(ids, PAGE_SIZE)) {
      await client.during(epoch, http(client, 'POST', 'chat/msg/delete', { conversationId, clientMsgIds }))
      const settling = store.write(async (handle) => {
        for (const id of clientMsgIds) {
          const deletion = await handle.get('deletions', id)
          if (deletion) handle.put('deletions', id, { ...deletion, pending: false })
        }
      })
      await client.during(epoch, settling)
    }
  }
}
