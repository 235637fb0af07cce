import {
  compareForQuery,
  foldText,
  isInactiveGroup,
  matchesMessageQuery,
  mergeNormalized,
  normalizeConversation,
  normalizeReceivedMessage,
} from './codecs'
import type { ImStorageDriver, ImStorageHandle, ImStoredRecords, ImStoreName } from './database'
import { check } from './errors'
import { add, compare, largest, subtract, type IntegerText } from './integers'
import * as pages from './pages'
import type { ImMessagePage, ImMutationEvent, ImMutationPage } from './pages'
import type {
  ImConversation,
  ImCoverage,
  ImDeletion,
  ImGroupLifecycle,
  ImMessage,
  ImMessageQuery,
  ImRevokeInfo,
} from './records'
import { collate, displayForm, listOf, parsedObject, trim } from './values'

const UNSENT: readonly string[] = ['pending', 'sending', 'failed']

/** The engine's view of one user's database. It keeps nothing in memory: what is written is all there is. */
export class ImLocalStore {
  constructor(
    readonly driver: ImStorageDriver,
    readonly userId: string,
  ) {}

  read<T>(fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T> {
    return this.driver.transaction(false, fn)
  }

  write<T>(fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T> {
    return this.driver.transaction(true, fn)
  }

  conversation(conversationId: string): Promise<ImConversation | undefined> {
    return this.read((handle) => handle.get('conversations', conversationId))
  }

  message(clientMsgId: string): Promise<ImMessage | undefined> {
    return this.read((handle) => handle.get('messages', clientMsgId))
  }

  /** Pinned first, then the most recently active. */
  async conversations(includeHidden = false): Promise<ImConversation[]> {
    const [stored, hiddenKeys] = await this.read((handle) =>
      Promise.all([handle.all('conversations'), handle.keys('metadata', { keyPrefix: 'hidden:' })]),
    )
    const hidden = new Set(hiddenKeys)
    const listed = includeHidden
      ? stored
      : stored.filter(
          ({ conversationId, groupLifecycle }) =>
            !hidden.has(`hidden:${conversationId}`) &&
            (groupLifecycle?.visibility ?? 'visible') === 'visible',
        )
    const activity = (conversation: ImConversation) =>
      conversation.activityTime ?? conversation.lastMessageTime ?? '0'
    return listed.sort(
      (a, b) =>
        b.isPinned - a.isPinned ||
        compare(activity(b), activity(a)) ||
        collate(a.conversationId, b.conversationId),
    )
  }

  async messages(conversationId: string): Promise<ImMessage[]> {
    const messages = await this.read((handle) => handle.all('messages', { conversationId }))
    return messages.sort((a, b) => compare(a.sendTime, b.sendTime) || collate(a.clientMsgId, b.clientMsgId))
  }

  async queryMessages(query: ImMessageQuery, handle?: ImStorageHandle): Promise<ImMessage[]> {
    if (!handle) return this.read((opened) => this.queryMessages(query, opened))
    if (handle.queryMessages) return handle.queryMessages(query)
    const messages = await handle.all('messages', { conversationId: query.conversationId ?? undefined })
    return messages
      .filter((message) => matchesMessageQuery(message, query))
      .sort(compareForQuery(query))
      .slice(0, query.limit ?? undefined)
  }

  /** This user's messages that still have to reach the service, oldest first. */
  async pending(): Promise<ImMessage[]> {
    // The service has what it has numbered, so only messages without a sequence can be on their way.
    const unnumbered = await this.queryMessages({ localOnly: true, order: 'time', direction: 'asc' })
    return unnumbered.filter((message) => message.senderId === this.userId && message.status === 0)
  }

  /** Deletions that the service doesn't know yet. */
  async pendingDeletions(): Promise<ImDeletion[]> {
    const deletions = await this.read((handle) => handle.all('deletions'))
    return deletions.filter((deletion) => deletion.pending)
  }

  async metadata<T>(key: string, fallback: T): Promise<T> {
    return ((await this.read((handle) => handle.get('metadata', key))) as T | null | undefined) ?? fallback
  }

  setMetadata(key: string, value: unknown): Promise<void> {
    return this.write((handle) => handle.put('metadata', key, value))
  }

  async upsertConversation(handle: ImStorageHandle, input: unknown): Promise<ImConversation> {
    const incoming = normalizeConversation(input)
    const { conversationId } = incoming
    check(trim(conversationId))
    const stored = await handle.get('conversations', conversationId)
    let result = incoming
    if (stored) {
      const reactivated = isInactiveGroup(stored) && incoming.groupLifecycle?.state === 'active'
      if (reactivated) await this.clear(handle, conversationId, false)
      else result = mergeConversation(stored, incoming)
      // Only a lifecycle event brings an ended group back.
      if (isInactiveGroup(stored)) result = { ...result, groupLifecycle: stored.groupLifecycle }
    }
    if (isInactiveGroup(result)) result = { ...result, readSeq: result.maxSeq, groupAtType: 0, applyGroup: 0 }
    handle.put('conversations', conversationId, result)
    return result
  }

  async upsertMessage(handle: ImStorageHandle, input: unknown): Promise<ImMessage | null> {
    const [message] = await this.upsertMessages(handle, [input])
    return message
  }

  /**
   * Stores messages in the given order and answers each as it is stored, or null where it was deleted before. All that
   * is needed is read at once, and each conversation is written once, so that a page costs little more than a message.
   */
  async upsertMessages(handle: ImStorageHandle, inputs: unknown[]): Promise<(ImMessage | null)[]> {
    const incoming = inputs.map(normalizeReceivedMessage)
    for (const message of incoming) check(trim(message.clientMsgId) && trim(message.conversationId))

    const ids = unique(incoming.map((message) => message.clientMsgId))
    const [known, deletions, revokes, drafts] = await Promise.all([
      getMany(ids, (id) => handle.get('messages', id)),
      getFew(handle, 'deletions', ids),
      getFew(handle, 'metadata', ids, 'revoke:'),
      getMany(unique(incoming.map((message) => message.conversationId)), (id) =>
        ConversationDraft.read(handle, id),
      ),
    ])
    const changed = new Map<string, ImMessage>()
    const results = incoming.map((message) => {
      const { conversationId, clientMsgId } = message
      const stored = changed.get(clientMsgId) ?? known.get(clientMsgId)
      const deletion = deletions.get(clientMsgId)
      const revokeInfo = revokes.get(clientMsgId) as ImRevokeInfo | undefined
      for (const record of [stored, deletion]) {
        check(!record || record.conversationId === conversationId, 'message_identity_conflict')
      }
      if (deletion) return null

      const merged = stored ? mergeNormalized(stored, message) : message
      const result = revokeInfo ? revoked(merged, revokeInfo) : merged
      changed.set(clientMsgId, result)
      drafts.get(conversationId)!.include(result, this.userId)
      return result
    })

    for (const [clientMsgId, message] of changed) handle.put('messages', clientMsgId, message)
    for (const draft of drafts.values()) draft.write(handle)
    return results
  }

  saveMessage(input: unknown): Promise<ImMessage | null> {
    return this.write(async (handle) => {
      const message = await this.upsertMessage(handle, input)
      if (message?.sdkStatus === 'revoked') await this.refreshPreview(handle, message.conversationId)
      return message
    })
  }

  saveConversation(input: unknown): Promise<ImConversation> {
    return this.write((handle) => this.upsertConversation(handle, input))
  }

  /** Notes that all messages above the first sequence and up to the second are stored. */
  async cover(
    handle: ImStorageHandle,
    conversationId: string,
    fromExclusive: IntegerText,
    toInclusive: IntegerText,
  ): Promise<void> {
    if (compare(toInclusive, fromExclusive) <= 0) return
    const coverage = await handle.get('coverage', conversationId)
    const all = [...(coverage?.ranges ?? []), [add(fromExclusive, '1'), toInclusive] as const]
    const ranges: ImCoverage['ranges'] = []
    for (const [first, last] of all.sort((a, b) => compare(a[0], b[0]))) {
      const previous = ranges.at(-1)
      if (previous && compare(first, add(previous[1], '1')) <= 0) previous[1] = largest(previous[1], last)
      else ranges.push([first, last])
    }
    handle.put('coverage', conversationId, { conversationId, ranges })
  }

  /** The first sequence from `start` on whose message may be missing; above `limit` when none is up to there. */
  async nextUncovered(
    conversationId: string,
    start: IntegerText,
    limit: IntegerText,
    handle?: ImStorageHandle,
  ): Promise<IntegerText> {
    const get = (opened: ImStorageHandle) => opened.get('coverage', conversationId)
    const coverage = await (handle ? get(handle) : this.read(get))
    let candidate = start
    for (const [first, last] of coverage?.ranges ?? []) {
      if (compare(first, candidate) > 0 || compare(candidate, limit) > 0) break
      if (compare(last, candidate) >= 0) candidate = add(last, '1')
    }
    return candidate
  }

  /** The lowest sequence above which everything up to and including the given one is stored. */
  async coveredSince(conversationId: string, sequence: IntegerText): Promise<IntegerText> {
    const coverage = await this.read((handle) => handle.get('coverage', conversationId))
    const range = coverage?.ranges.find(
      ([first, last]) => compare(first, sequence) <= 0 && compare(sequence, last) <= 0,
    )
    return range ? subtract(range[0], '1') : sequence
  }

  /** Removes messages for good: none of them is stored again. `pending` ones are still to be told to the service. */
  async deleteMessages(
    handle: ImStorageHandle,
    conversationId: string,
    clientMsgIds: string[],
    pending = false,
  ): Promise<void> {
    const stored = await Promise.all(clientMsgIds.map((id) => handle.get('messages', id)))
    for (const message of stored) {
      check(!message || message.conversationId === conversationId, 'message_identity_conflict')
    }
    for (const clientMsgId of clientMsgIds) {
      handle.put('deletions', clientMsgId, { conversationId, clientMsgId, pending })
      handle.remove('messages', clientMsgId)
    }
    await this.refreshPreview(handle, conversationId)
  }

  /** Shows the newest stored message in the conversation list. */
  async refreshPreview(handle: ImStorageHandle, conversationId: string): Promise<void> {
    const [draft, [numbered], [local]] = await Promise.all([
      ConversationDraft.read(handle, conversationId),
      this.queryMessages({ conversationId, order: 'sequence', limit: 1 }, handle),
      this.queryMessages({ conversationId, localOnly: true, order: 'time', limit: 1 }, handle),
    ])
    if (!draft.conversation) return
    const localIsNewest = local && (!numbered || compare(local.sendTime, numbered.sendTime) >= 0)
    draft.show((localIsNewest ? local : numbered) ?? null)
    draft.write(handle)
  }

  /** Empties a conversation without marking anything as deleted. */
  async clear(handle: ImStorageHandle, conversationId: string, keepUnsent = true): Promise<void> {
    const removed = keepUnsent
      ? (await handle.all('messages', { conversationId }))
          .filter((message) => !UNSENT.includes(message.sdkStatus))
          .map((message) => message.clientMsgId)
      : await handle.keys('messages', { conversationId })
    for (const clientMsgId of removed) handle.remove('messages', clientMsgId)
    handle.remove('coverage', conversationId)
    await this.refreshPreview(handle, conversationId)
  }

  /** The newest messages that hold the text, in one conversation or in all. */
  async search(query: string, conversationId?: string | null, limit = 50): Promise<ImMessage[]> {
    check(Number.isInteger(limit) && limit >= 1 && limit <= 100)
    const search = trim(foldText(query))
    check(search)
    return this.queryMessages({ conversationId, order: 'time', direction: 'desc', search, limit })
  }

  savePage(
    conversationId: string,
    page: ImMessagePage,
    expectedMutationCursor?: IntegerText,
    expectedMaxSeq?: IntegerText,
  ): Promise<ImMutationEvent[]> {
    return pages.savePage(this, conversationId, page, expectedMutationCursor, expectedMaxSeq)
  }

  applyMutation(
    handle: ImStorageHandle,
    conversationId: string,
    page: ImMutationPage,
  ): Promise<ImMutationEvent[]> {
    return pages.applyMutation(this, handle, conversationId, page)
  }

  lifecycle(input: unknown, snapshot?: unknown, advancesVersion?: boolean): Promise<ImGroupLifecycle> {
    return pages.lifecycle(this, input, snapshot, advancesVersion)
  }

  skipInvisibleLifecycle(input: unknown): Promise<void> {
    return pages.skipInvisibleLifecycle(this, input)
  }
}

/** 1 when the message mentions everybody, 2 when it mentions this user, else 0. */
function mentionType(message: ImMessage, userId: string, readSeq: IntegerText): 0 | 1 | 2 {
  const { groupId, senderId, seq, ex } = message
  if (!groupId || senderId === userId) return 0
  if (seq && compare(seq, '0') > 0 && compare(seq, readSeq) <= 0) return 0
  const mentions = listOf(parsedObject(ex)?.mentions).map((id) => trim(displayForm(id)))
  if (mentions.includes('-1')) return 1
  return mentions.includes(userId) ? 2 : 0
}

function mergeConversation(stored: ImConversation, incoming: ImConversation): ImConversation {
  const { lastMessage, lastMessageType, lastMessageTime } = stored
  const active = stored.activityTime ?? incoming.activityTime
  return {
    ...incoming,
    minSeq: largest(stored.minSeq, incoming.minSeq),
    maxSeq: largest(stored.maxSeq, incoming.maxSeq),
    readSeq: largest(stored.readSeq, incoming.readSeq),
    lastMessage,
    lastMessageType,
    lastMessageTime,
    // Stays empty when neither has one: the list then goes by the last message.
    activityTime: active && largest(active, incoming.activityTime ?? '0'),
    groupLifecycle: incoming.groupLifecycle ?? stored.groupLifecycle,
  }
}

async function getMany<T>(ids: string[], get: (id: string) => Promise<T>): Promise<Map<string, T>> {
  return new Map(await Promise.all(ids.map(async (id) => [id, await get(id)] as const)))
}

/**
 * Looks up records that few of the ids have. For a whole page it costs far less to list all keys first, as long as
 * there aren't too many of them.
 */
async function getFew<S extends ImStoreName>(
  handle: ImStorageHandle,
  store: S,
  ids: string[],
  keyPrefix = '',
): Promise<Map<string, ImStoredRecords[S] | undefined>> {
  let existing = ids
  if (ids.length > 10) {
    const limit = 1000
    const keys = new Set(await handle.keys(store, { keyPrefix, limit }))
    if (keys.size < limit) existing = ids.filter((id) => keys.has(keyPrefix + id))
  }
  return getMany(existing, (id) => handle.get(store, keyPrefix + id))
}

function revoked(message: ImMessage, revokeInfo: ImRevokeInfo): ImMessage {
  const { failureCode: _code, failureReason: _reason, ...rest } = message
  return { ...rest, sdkStatus: 'revoked', status: 1, revokeInfo }
}

/** A conversation with the metadata that decides about its place in the list, while messages are being added. */
class ConversationDraft {
  private changed = false
  private preview: { seq: IntegerText | null; clientMsgId: string | null } | undefined
  private unhidden = false

  private constructor(
    private readonly conversationId: string,
    public conversation: ImConversation | undefined,
    private previewSeq: IntegerText | null,
    private readonly hiddenUpTo: IntegerText | undefined,
  ) {}

  static async read(handle: ImStorageHandle, conversationId: string): Promise<ConversationDraft> {
    const [conversation, previewSeq, hidden] = await Promise.all([
      handle.get('conversations', conversationId),
      handle.get('metadata', `preview_seq:${conversationId}`),
      handle.get('metadata', `hidden:${conversationId}`),
    ])
    return new ConversationDraft(
      conversationId,
      conversation,
      (previewSeq ?? null) as IntegerText | null,
      hidden ? (hidden as { maxSeq: IntegerText }).maxSeq : undefined,
    )
  }

  include(message: ImMessage, userId: string): void {
    const { seq, sendTime, groupId, senderId, receiverId } = message
    this.changed = true
    const conversation = (this.conversation ??= normalizeConversation({
      conversationId: this.conversationId,
      conversationType: groupId ? 2 : 0,
      groupId,
      targetId: senderId === userId ? receiverId : senderId,
    }))
    if (seq && !isInactiveGroup(conversation)) conversation.maxSeq = largest(conversation.maxSeq, seq)

    const newest =
      seq && this.previewSeq
        ? compare(seq, this.previewSeq) >= 0
        : compare(sendTime, conversation.lastMessageTime ?? '0') >= 0
    if (newest) {
      this.show(message)
      conversation.activityTime = largest(conversation.activityTime ?? '0', sendTime)
    }
    if (seq && this.hiddenUpTo !== undefined && compare(seq, this.hiddenUpTo) > 0) this.unhidden = true
    conversation.groupAtType = Math.max(
      conversation.groupAtType,
      mentionType(message, userId, conversation.readSeq),
    )
  }

  show(message: ImMessage | null): void {
    Object.assign(this.conversation!, {
      lastMessage: message?.content ?? null,
      lastMessageType: message?.sdkStatus === 'revoked' ? 'cmd.revoke' : (message?.contentType ?? 'txt'),
      lastMessageTime: message?.sendTime ?? null,
    } satisfies Partial<ImConversation>)
    this.changed = true
    this.previewSeq = message?.seq ?? null
    this.preview = { seq: this.previewSeq, clientMsgId: message?.clientMsgId ?? null }
  }

  write(handle: ImStorageHandle): void {
    if (!this.changed || !this.conversation) return
    handle.put('conversations', this.conversationId, this.conversation)
    if (this.preview) {
      handle.put('metadata', `preview_seq:${this.conversationId}`, this.preview.seq)
      handle.put('metadata', `preview_message:${this.conversationId}`, this.preview.clientMsgId)
    }
    if (this.unhidden) handle.remove('metadata', `hidden:${this.conversationId}`)
  }
}

function unique<T>(values: T[]): T[] {
  return [...new Set(values)]
}
