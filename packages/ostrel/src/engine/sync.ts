import { isInactiveGroup, normalizeReceivedMessage } from './codecs'
import type { ImStorageHandle } from './database'
import { check, OstrelError, toOstrelError } from './errors'
import type { Foundation } from './foundation'
import { nextCursor, rowsOf } from './http'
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
import { Job } from './job'
import type { Lifecycles } from './lifecycles'
import { mutationCursor, savePage, type ImMessagePage } from './pages'
import type { ImConversation, ImMessage } from './recordTypes'
import { displayText, listOf, plainObject, slices, textOf, trim, type PlainObject } from './values'

const MAX_ROUNDS = 10_000
const MAX_CONVERSATIONS = 20_000
const CONVERSATIONS_PER_PULL = 20
const PAGE_SIZE = 100
/** Late frames may still fill a gap by themselves. */
const GAP_PATIENCE_MS = 1_000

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

interface Surroundings extends Foundation {
  lifecycles: Lifecycles
}

/** Brings the store up to date with the service. */
export class Synchroniser extends Job<Surroundings> {
  protected override readonly longestWaitMs = 60_000
  /** The rows of the last contact list. */
  private contactProfiles: PlainObject[] = []
  private pageFailure: unknown
  /** The conversations that the last run has asked about; it leaves out what this user has put away. */
  private known: Set<string> | undefined

  /** A message seems to be missing. */
  noticeGap(): void {
    this.schedule(GAP_PATIENCE_MS)
  }

  /** Saves messages that the service has numbered, each with null in its place when it was deleted here. */
  async saveNumbered<T extends { conversationId: string }>(records: T[]): Promise<(ImMessage | null)[]> {
    const { messages, leavesGap } = await this.session.store.saveNumbered(records)
    // What was put away comes back as soon as something is said in it, and more has happened there meanwhile.
    const isBack = this.known && records.some(({ conversationId }) => !this.known!.has(conversationId))
    if (leavesGap || isBack) this.noticeGap()
    return messages
  }

  /** Gives one-to-one conversations the names and faces of the contact list; true when one changed. */
  async takeContacts(contacts: PlainObject[]): Promise<boolean> {
    this.contactProfiles = contacts
    return this.nameConversations()
  }

  protected async run(): Promise<void> {
    const { announcer } = this.session
    announcer.emit('syncState', { state: 'running' })
    try {
      await this.update()
      announcer.emit('syncState', { state: 'completed' })
    } catch (failure) {
      announcer.emit('syncState', { state: 'failed', errorCode: toOstrelError(failure).code })
      throw failure
    }
  }

  private async update(): Promise<void> {
    const { announcer, store } = this.session
    this.pageFailure = undefined
    await this.updateLifecycles()
    const listed = await this.fetchConversations()
    await this.nameConversations()
    // On a new device the messages take a while; the list needn't wait for them.
    await announcer.changed()

    const work = (await store.conversations())
      .filter((conversation) => !isInactiveGroup(conversation))
      .filter(({ conversationId, conversationType }) => conversationType !== 2 || listed.has(conversationId))
    this.known = new Set(work.map(({ conversationId }) => conversationId))
    const active = work.findIndex(({ conversationId }) => conversationId === announcer.activeConversation)
    if (active > 0) work.unshift(...work.splice(active, 1))

    for (const { conversationId, lastMessageTime } of work) {
      if (!lastMessageTime) await this.fetchLatest(conversationId)
    }
    for (const conversations of slices(work, CONVERSATIONS_PER_PULL)) {
      await this.catchUp(conversations.map(({ conversationId }) => conversationId))
    }
    await announcer.changed()
    if (this.pageFailure) throw this.pageFailure
  }

  private async updateLifecycles(): Promise<void> {
    await this.session.lifecycles.start().catch(() => {})
  }

  /** Saves the service's conversations and answers their ids. */
  private async fetchConversations(): Promise<Set<string>> {
    const listed = new Set<string>()
    let cursor = ''
    for (let page = 1; ; page++) {
      let answer: unknown
      try {
        const query = { pageSize: PAGE_SIZE, cursor: cursor || null }
        answer = await this.session.http.get('chat/conversation/cloud/cursor-list', query)
      } catch (failure) {
        // Older services have only the list as a whole.
        if (page > 1 || !['http_404', 'http_405'].includes(toOstrelError(failure).code)) throw failure
        answer = rowsOf(await this.session.http.get('chat/conversation/cloud/list'))
      }
      const rows = rowsOf(answer)
      check(listed.size + rows.length <= MAX_CONVERSATIONS, 'response_limit')
      const saved = await this.session.store.write((handle) =>
        Promise.all(rows.map((row) => this.session.store.upsertConversation(handle, row))),
      )
      for (const { conversationId } of saved) listed.add(conversationId)
      const next = nextCursor(answer, cursor)
      if (next === null) return listed
      check(page < MAX_ROUNDS, 'invalid_paginated_response')
      cursor = next
    }
  }

  /** Gives a conversation that has nothing to show yet its newest messages, walking back until there is one. */
  private async fetchLatest(conversationId: string): Promise<void> {
    const { store } = this.session
    let upper: IntegerText | undefined
    for (let round = 0; round < MAX_ROUNDS; round++) {
      const conversation = await store.conversation(conversationId)
      if (!conversation || isInactiveGroup(conversation) || conversation.lastMessageTime) return
      const { minSeq, maxSeq } = conversation
      upper = smallest(upper ?? maxSeq, maxSeq)
      if (compare(upper, minSeq) <= 0) return
      const lower = largest(minSeq, subtract(upper, String(PAGE_SIZE)))
      const range = await store.read((handle) => this.missingRange(handle, conversation, lower, upper!))
      if (compare(range.from, upper) >= 0) {
        upper = lower
        continue
      }
      let pages: PlainObject
      try {
        pages = await this.pull([range])
      } catch (failure) {
        await this.updateLifecycles()
        const now = await store.conversation(conversationId)
        if (!now || isInactiveGroup(now)) return
        throw failure
      }
      const page = plainObject(pages[conversationId])
      const outcome = await this.apply(range, page, true)
      if (outcome === 'failed') return
      if (outcome === 'stale') continue
      this.session.announcer.changedSoon()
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
        // The list leaves out what was put away on another device, so only its page tells how far it has come.
        const isLonger = round === 0 && compare(toInt64Text(page.serverMaxSeq, '0'), range.to) > 0
        if (outcome === 'stale' || (outcome === 'applied' && (hasMore || isLonger)))
          waiting.push(range.conversationId)
      }
      if (!waiting.length) return
    }
    throw new OstrelError('response_limit')
  }

  private async missingRanges(conversationIds: string[]): Promise<Range[]> {
    const { store } = this.session
    const ranges = await store.read((handle) =>
      Promise.all(
        conversationIds.map(async (conversationId) => {
          const conversation = await handle.get('conversations', conversationId)
          if (!conversation || isInactiveGroup(conversation)) return []
          return [await this.missingRange(handle, conversation, conversation.minSeq, conversation.maxSeq)]
        }),
      ),
    )
    return ranges.flat()
  }

  private async missingRange(
    handle: ImStorageHandle,
    { conversationId, minSeq }: ImConversation,
    lower: IntegerText,
    upper: IntegerText,
  ): Promise<Range> {
    const missing = await this.session.store.nextUncovered(conversationId, add(lower, '1'), upper, handle)
    return {
      conversationId,
      minSeq,
      from: smallest(subtract(missing, '1'), upper),
      to: upper,
      cursor: await mutationCursor(handle, conversationId),
    }
  }

  private async pull(ranges: Range[]): Promise<PlainObject> {
    const answer = await this.session.http.post('chat/msg/pullBatch', {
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
    const { announcer, store } = this.session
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
      const events = await savePage(store, conversationId, page as unknown as ImMessagePage, cursor)
      await this.countOwnAsRead(conversationId, listOf(page.messages))
      if (events.length) announcer.emit('mutationsApplied', events)
      announcer.emit('messagesChanged', { conversationId })
      return 'applied'
    } catch (failure) {
      const { code } = toOstrelError(failure)
      if (code === 'stale_message_page') return 'stale'
      if (!PAGE_CODES.includes(code)) throw failure
      this.pageFailure ??= failure
      return 'failed'
    }
  }

  /** The service's list has the read mark, but not of a conversation that this user has hidden on another device. */
  private async countOwnAsRead(conversationId: string, records: unknown[]): Promise<void> {
    const { store } = this.session
    const own = records.map(normalizeReceivedMessage).filter(({ senderId }) => senderId === store.userId)
    const upTo = largest('0', ...own.map(({ seq }) => seq ?? '0'))
    const readSeq = (await store.conversation(conversationId))?.readSeq
    if (!readSeq || compare(upTo, readSeq) <= 0) return
    await store.write((handle) => store.raiseReadMark(handle, conversationId, upTo))
  }

  private async nameConversations(): Promise<boolean> {
    const byUser = new Map(
      this.contactProfiles.map((profile) => [
        trim(textOf(profile.userId ?? profile.userUid ?? profile.id)),
        profile,
      ]),
    )
    byUser.delete('')
    if (!byUser.size) return false
    return this.session.store.write(async (handle) => {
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

function firstText(...values: unknown[]): string | undefined {
  return values.map((value) => trim(displayText(value))).find(Boolean)
}
