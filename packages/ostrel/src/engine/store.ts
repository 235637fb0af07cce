import {
  foldText,
  isInactiveGroup,
  matchesMessageQuery,
  mergeNormalized,
  normalizeConversation,
  normalizeReceivedMessage,
} from './codecs'
import { ConversationDraft } from './conversationDraft'
import type { ImStorageDriver, ImStorageHandle, ImStoredRecords, ImStoreName } from './database'
import { check } from './errors'
import { add, compare, largest, subtract, type IntegerText } from './integers'
import { compareForQuery, sortMessages } from './order'
import type {
  ImConversation,
  ImCoverage,
  ImDeletion,
  ImMessage,
  ImMessageQuery,
  ImRevokeInfo,
} from './recordTypes'
import { collate, parsedObject, slices, textOf, trim } from './values'

const UNSENT: readonly string[] = ['pending', 'sending', 'failed']
const SEARCHED_AT_ONCE = 500

/** The engine's view of one user's database. It keeps nothing in memory: what is written is all there is. */
export class ImLocalStore {
  private isOver = false
  /** Objects whose messages have gone in the present transaction. */
  private gone = new Set<string>()

  constructor(
    readonly driver: ImStorageDriver,
    readonly userId: string,
    private readonly forgetMedia: (objectIds: ReadonlySet<string>) => void = () => {},
  ) {}

  async read<T>(fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T> {
    this.checkSession()
    const value = await this.driver.transaction(false, fn)
    this.checkSession()
    return value
  }

  /** What was written is answered even if the session has ended meanwhile: it is there. */
  async write<T>(fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T> {
    this.checkSession()
    const value = await this.driver.transaction(true, fn)
    if (this.gone.size) this.forgetMedia(this.gone)
    this.gone = new Set()
    return value
  }

  /** Pictures and files go with their message. */
  remove(handle: ImStorageHandle, message: ImMessage): void {
    handle.remove('messages', message.clientMsgId)
    this.noteGone(message)
  }

  private noteGone({ clientMsgId, contentType, content }: ImMessage): void {
    if (contentType === 'txt') return
    this.gone.add(clientMsgId)
    const attachmentId = textOf(parsedObject(content)?.ossId)
    if (attachmentId) this.gone.add(attachmentId)
  }

  /** The driver goes on to the next user: work that is left over from this one must not reach it. */
  end(): void {
    this.isOver = true
  }

  private checkSession(): void {
    check(!this.isOver, 'session_changed')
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
    await showAgain(handle, conversationId, result.maxSeq)
    return result
  }

  async upsertMessage(handle: ImStorageHandle, input: unknown): Promise<ImMessage | null> {
    const [message] = await this.upsertMessages(handle, [input])
    return message
  }

  /**
   * Stores messages in the given order and answers each as it is stored, or null where it was deleted or cleared. All that
   * is needed is read at once, and each conversation is written once, so that a page costs little more than a message.
   */
  async upsertMessages(handle: ImStorageHandle, inputs: unknown[]): Promise<(ImMessage | null)[]> {
    const saved: (ImMessage | null)[] = []
    // Writing a hundred at one go would hold up the page noticeably.
    for (const portion of slices(inputs, 20)) saved.push(...(await this.upsertPortion(handle, portion)))
    return saved
  }

  private async upsertPortion(handle: ImStorageHandle, inputs: unknown[]): Promise<(ImMessage | null)[]> {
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
    const removed = new Map<string, ImMessage>()
    const results = incoming.map((message) => {
      const { conversationId, clientMsgId } = message
      const stored = changed.get(clientMsgId) ?? known.get(clientMsgId)
      const deletion = deletions.get(clientMsgId)
      const revokeInfo = revokes.get(clientMsgId) as ImRevokeInfo | undefined
      for (const record of [stored, deletion]) {
        check(!record || record.conversationId === conversationId, 'message_identity_conflict')
      }
      const draft = drafts.get(conversationId)!
      if (deletion || draft.isCleared(message)) {
        if (stored) removed.set(clientMsgId, stored)
        draft.isUncertain ||= !!stored
        return null
      }

      const merged = stored ? mergeNormalized(stored, message) : message
      const result = revokeInfo ? revoked(merged, revokeInfo) : merged
      if (result.sdkStatus === 'revoked' && stored && stored.sdkStatus !== 'revoked') this.noteGone(stored)
      changed.set(clientMsgId, result)
      draft.include(result, this.userId)
      return result
    })

    for (const [clientMsgId, message] of changed) handle.put('messages', clientMsgId, message)
    for (const message of removed.values()) this.remove(handle, message)
    for (const [conversationId, draft] of drafts) {
      draft.write(handle)
      if (draft.isUncertain) await this.refreshPreview(handle, conversationId)
    }
    return results
  }

  saveMessage(input: unknown): Promise<ImMessage | null> {
    return this.write((handle) => this.upsertMessage(handle, input))
  }

  /**
   * Saves messages that the service has numbered, each with null in its place when it was deleted here. What this user
   * sent counts as read. A number beyond the next expected one leaves a gap: others are missing.
   */
  async saveNumbered<T extends { conversationId: string }>(
    records: T[],
  ): Promise<{ messages: (ImMessage | null)[]; leavesGap: boolean }> {
    return this.write(async (handle) => {
      const conversationIds = unique(records.map((record) => record.conversationId))
      const before = await getMany(conversationIds, (id) => handle.get('conversations', id))
      const messages = await this.upsertMessages(handle, records)
      let isMissing = false
      for (const conversationId of conversationIds) {
        const saved = messages.filter((_, index) => records[index].conversationId === conversationId)
        const kept = saved.filter((message) => message !== null)
        const known = before.get(conversationId)
        isMissing ||= !known || leavesGap(kept, known.maxSeq)
        const own = kept.filter(({ senderId, status }) => senderId === this.userId && status === 1)
        const upTo = largest('0', ...own.map(({ seq }) => seq ?? '0'))
        if (own.length) await this.raiseReadMark(handle, conversationId, upTo)
      }
      return { messages, leavesGap: isMissing }
    })
  }

  /** Moves the read mark forward, never back. What `clearMention` clears is the mark that this user was mentioned. */
  async raiseReadMark(
    handle: ImStorageHandle,
    conversationId: string,
    sequence: IntegerText,
    clearMention = false,
  ): Promise<void> {
    const conversation = await handle.get('conversations', conversationId)
    if (!conversation) return
    handle.put('conversations', conversationId, {
      ...conversation,
      readSeq: largest(conversation.readSeq, sequence),
      groupAtType: clearMention ? 0 : conversation.groupAtType,
    })
  }

  advanceRead(conversationId: string, sequence: IntegerText): Promise<void> {
    return this.write((handle) => this.raiseReadMark(handle, conversationId, sequence, true))
  }

  /** The user looks at these conversations, and at what couldn't be sent there. Says whether there was anything. */
  noticeFailures(conversationIds: string[]): Promise<boolean> {
    return this.write(async (handle) => {
      const seen = await getMany(conversationIds, (id) => handle.get('conversations', id))
      const failed = [...seen.values()].filter((conversation) => conversation?.sendFailed === 1)
      for (const each of failed)
        handle.put('conversations', each!.conversationId, { ...each!, sendFailed: 0 })
      return failed.length > 0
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
    for (const message of stored) if (message) this.remove(handle, message)
    for (const clientMsgId of clientMsgIds) {
      handle.put('deletions', clientMsgId, { conversationId, clientMsgId, pending })
    }
    await this.refreshPreview(handle, conversationId)
  }

  /** Shows the newest stored message in the conversation list. */
  async refreshPreview(handle: ImStorageHandle, conversationId: string): Promise<void> {
    const [draft, numbered, local] = await Promise.all([
      ConversationDraft.read(handle, conversationId),
      this.queryMessages({ conversationId, order: 'sequence', limit: 1 }, handle),
      this.queryMessages({ conversationId, localOnly: true, order: 'time' }, handle),
    ])
    if (!draft.conversation) return
    draft.show(sortMessages([...numbered, ...local]).at(-1) ?? null)
    draft.write(handle)
  }

  /** Puts a conversation out of sight until something is said in it after the given sequence. */
  hide(conversationId: string, upTo: IntegerText, withHistory: boolean): Promise<void> {
    return this.write(async (handle) => {
      const conversation = await handle.get('conversations', conversationId)
      if (compare(conversation?.maxSeq ?? '0', upTo) <= 0) {
        handle.put('metadata', `hidden:${conversationId}`, { maxSeq: upTo })
      }
      if (!withHistory) return
      if (conversation) handle.put('conversations', conversationId, { ...conversation, applyGroup: 0 })
      await this.clearHistory(handle, conversationId, upTo, false)
    })
  }

  /** Empties a conversation for good: what was said up to the given sequence is not stored again. */
  async clearHistory(
    handle: ImStorageHandle,
    conversationId: string,
    upTo: IntegerText,
    keepUnsent: boolean,
  ): Promise<void> {
    const conversation = await handle.get('conversations', conversationId)
    if (conversation) {
      const { minSeq, maxSeq, readSeq, groupAtType } = conversation
      handle.put('conversations', conversationId, {
        ...conversation,
        minSeq: largest(minSeq, upTo),
        readSeq: largest(readSeq, upTo),
        groupAtType: compare(maxSeq, upTo) > 0 ? groupAtType : 0,
      })
    }
    await this.clear(handle, conversationId, keepUnsent, upTo)
  }

  /** Empties a conversation without marking anything as deleted; what came after `upTo` stays. */
  async clear(
    handle: ImStorageHandle,
    conversationId: string,
    keepUnsent = true,
    upTo?: IntegerText,
  ): Promise<void> {
    for (const message of await handle.all('messages', { conversationId })) {
      const { seq, sdkStatus } = message
      const isLater = seq !== null && upTo !== undefined && compare(seq, upTo) > 0
      if (!isLater && !(keepUnsent && UNSENT.includes(sdkStatus))) this.remove(handle, message)
    }
    handle.remove('coverage', conversationId)
    await this.refreshPreview(handle, conversationId)
  }

  /**
   * The newest messages that hold the text, in one conversation or in all. They are read in portions, between which others can
   * write, until there are enough or nobody wants them any more.
   */
  async search(
    query: string,
    conversationId?: string | null,
    limit = 50,
    signal?: AbortSignal,
  ): Promise<ImMessage[]> {
    check(Number.isInteger(limit) && limit >= 1 && limit <= 100)
    const search = trim(foldText(query))
    check(search)
    const found: ImMessage[] = []
    let after: ImMessage | undefined
    do {
      check(!signal?.aborted, 'request_cancelled')
      const portion = await this.queryMessages({
        conversationId,
        order: 'time',
        after,
        limit: SEARCHED_AT_ONCE,
      })
      found.push(...portion.filter((message) => matchesMessageQuery(message, { search })))
      after = portion[SEARCHED_AT_ONCE - 1]
    } while (after && found.length < limit)
    return found.slice(0, limit)
  }
}

function mergeConversation(stored: ImConversation, incoming: ImConversation): ImConversation {
  const { lastMessage, lastMessageType, lastMessageTime, lastMessageStatus, sendFailed } = stored
  const active = stored.activityTime ?? incoming.activityTime
  return {
    ...incoming,
    minSeq: largest(stored.minSeq, incoming.minSeq),
    maxSeq: largest(stored.maxSeq, incoming.maxSeq),
    readSeq: largest(stored.readSeq, incoming.readSeq),
    lastMessage,
    lastMessageType,
    lastMessageTime,
    lastMessageStatus,
    sendFailed,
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

/** A conversation that was hidden shows again once the service has something newer. */
async function showAgain(
  handle: ImStorageHandle,
  conversationId: string,
  maxSeq: IntegerText,
): Promise<void> {
  const key = `hidden:${conversationId}`
  const hidden = (await handle.get('metadata', key)) as { maxSeq: IntegerText } | undefined
  if (hidden && compare(maxSeq, hidden.maxSeq) > 0) handle.remove('metadata', key)
}

function leavesGap(messages: ImMessage[], maxSeq: IntegerText): boolean {
  const fresh = new Set(messages.flatMap(({ seq }) => (seq && compare(seq, maxSeq) > 0 ? [seq] : [])))
  return subtract(largest(maxSeq, ...fresh), maxSeq) !== String(fresh.size)
}

function revoked(message: ImMessage, revokeInfo: ImRevokeInfo): ImMessage {
  const { failureCode: _code, failureReason: _reason, ...rest } = message
  return { ...rest, sdkStatus: 'revoked', status: 1, revokeInfo }
}

function unique<T>(values: T[]): T[] {
  return [...new Set(values)]
}
