import { isInactiveGroup, normalizeConversation, normalizeGroupLifecycle } from './codecs'
import { groupConversationId } from './config'
import { check, GRAVE_CODES, toOstrelError } from './errors'
import type { Foundation } from './foundation'
import { compare, toInt64Text, wireInteger } from './integers'
import { Job } from './job'
import { lifecycle, skipInvisibleLifecycle } from './pages'
import type { ImConversation, ImGroupLifecycle } from './recordTypes'
import { listOf, plainObject, slices } from './values'

const MAX_PAGES = 10_000
const PAGE_SIZE = 100
const ACKNOWLEDGEMENT = 'lifecycle_ack:'

interface Surroundings extends Foundation {
  standingChanged(lifecycle: ImGroupLifecycle): void
}

/** Learns which groups this user has left, lost or come back to. */
export class Lifecycles extends Job<Surroundings> {
  /** True when the event was new. Only events that come in their order advance the version to go on from. */
  async apply(event: unknown, snapshot?: ImConversation, advancesVersion = true): Promise<boolean> {
    const { announcer, store } = this.session
    const conversationId = groupConversationId(normalizeGroupLifecycle(event).groupId)
    const before = await store.conversation(conversationId)
    const current = await lifecycle(store, event, snapshot, advancesVersion)
    if (before?.groupLifecycle?.eventId === current.eventId) return false
    if (before && conversationId === announcer.activeConversation) {
      await store.advanceRead(conversationId, before.maxSeq)
    }
    announcer.emit('groupLifecycle', current)
    announcer.emit('messagesChanged', { conversationId })
    this.session.standingChanged(current)
    return true
  }

  async ensureGroup(groupId: string): Promise<void> {
    check(
      !isInactiveGroup(await this.session.store.conversation(groupConversationId(groupId))),
      'group_inactive',
    )
  }

  /** Before a group is read: one that was ended meanwhile must not look alive. */
  async startBeforeGroupRead(): Promise<void> {
    try {
      await this.start()
    } catch (failure) {
      if (GRAVE_CODES.includes(toOstrelError(failure).code)) throw failure
    }
  }

  protected async run(): Promise<void> {
    const { store } = this.session
    for (let page = 1; ; page++) {
      await this.acknowledge()
      const start = await store.metadata('lifecycle_version', '0')
      const query = { afterVersion: wireInteger(start), limit: PAGE_SIZE }
      const answer = plainObject(await this.session.http.get('app/group/lifecycle/sync', query))
      const items = listOf(answer.items)
      let version = start
      for (const item of items) {
        const next = toInt64Text(plainObject(item).version, '0')
        check(compare(next, version) > 0, 'invalid_group_lifecycle_page')
        version = next
        await this.applyListed(item)
      }
      if (items.length) await this.session.announcer.changed()
      await this.acknowledge()
      if (answer.hasMore !== true) return
      check(compare(version, start) > 0 && page < MAX_PAGES, 'invalid_group_lifecycle_page')
    }
  }

  private async applyListed(item: unknown): Promise<void> {
    const { groupId, state } = normalizeGroupLifecycle(item)
    let snapshot: ImConversation | undefined
    if (state === 'active') {
      const conversationId = groupConversationId(groupId)
      const answer = await this.session.http.get('chat/conversation/cloud/info', { conversationId })
      if (!Object.keys(plainObject(answer)).length) return skipInvisibleLifecycle(this.session.store, item)
      snapshot = normalizeConversation(answer)
      check(snapshot.conversationId === conversationId, 'invalid_conversation_response')
    }
    await this.apply(item, snapshot)
  }

  /** Tells the service which events have been heard. */
  private async acknowledge(): Promise<void> {
    const { store } = this.session
    const keys = await store.read((handle) => handle.keys('metadata', { keyPrefix: ACKNOWLEDGEMENT }))
    for (const slice of slices(keys, PAGE_SIZE)) {
      const eventIds = slice.map((key) => key.slice(ACKNOWLEDGEMENT.length))
      await this.session.http.post('app/group/lifecycle/ack', { eventIds })
      await store.write((handle) => slice.forEach((key) => handle.remove('metadata', key)))
    }
  }
}
