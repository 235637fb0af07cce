/*
 * Runs the saving of message pages, their events and group lifecycle changes against a real
 * `ImLocalStore` on an in-memory IndexedDB. Helpers build pages, event lists and lifecycle events
 * whose numbers follow from their arguments, so a case spells out just what differs from a
 * well-formed page. The tests then read the outcome back through the store: messages,
 * conversation, covered stretch and metadata. Several cases save a second page afterwards, because
 * what was deleted, revoked or refused has to stay so when more arrives.
 */
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { IndexedDbStorage } from './database'
import { lifecycle, savePage, type ImMessagePage, type ImMutationPage } from './pages'
import { ImLocalStore } from './store'
import type { PlainObject } from './values'

const ME = '5'
const PEER = '7'
const CHAT = 'si_5_7'
const GROUP = 'g_9'

let storage: IndexedDbStorage
let store: ImLocalStore

// A new `IDBFactory` gives each test its own empty database, so cursors, coverage and revocations
// from one case cannot reach the next.
beforeEach(async () => {
  storage = new IndexedDbStorage(new IDBFactory())
  await storage.open({ service: 'https://im.example/', namespace: 'test', userId: ME })
  store = new ImLocalStore(storage, ME)
})
afterEach(() => storage.close())

/**
 * The send time is ten times the sequence, so a conversation's `lastMessageTime` tells which
 * message its preview shows: '50' stands for m5.
 */
const record = (seq: number, more: PlainObject = {}) => ({
  conversationId: CHAT,
  clientMsgId: `m${seq}`,
  senderId: PEER,
  receiverId: ME,
  contentType: 'txt',
  content: `{"text":"text ${seq}"}`,
  sendTime: seq * 10,
  seq,
  ...more,
})

/**
 * Builds the messages from `from + 1` up to `to`: `page(0, 3)` holds m1, m2 and m3. With equal
 * bounds, as in `page(4, 4)`, it holds no messages and serves to carry events.
 */
function page(from: number, to: number, more: Partial<ImMessagePage> = {}): ImMessagePage {
  return {
    conversationId: CHAT,
    coveredFromSeqExclusive: from,
    coveredToSeqInclusive: to,
    nextSeq: to,
    serverMinSeq: 0,
    serverMaxSeq: to,
    messages: Array.from({ length: to - from }, (_, i) => record(from + i + 1)),
    ...more,
  }
}

/** A page of events that follow the cursor `from`. */
function events(from: number, ...list: PlainObject[]): ImMutationPage {
  // Each event moves the cursor by one, so two events after cursor 0 end at 2. A case's own fields
  // are spread last and may replace the generated ones; that is how an `eventId` is made to occur
  // twice.
  const to = from + list.length
  return {
    conversationId: CHAT,
    coveredFromEventSeqExclusive: from,
    coveredToEventSeqInclusive: to,
    nextEventSeq: to,
    serverMaxEventSeq: to,
    events: list.map((event, i) => ({
      eventSeq: String(from + i + 1),
      eventId: `e${from + i + 1}`,
      conversationId: CHAT,
      ...event,
    })) as ImMutationPage['events'],
  }
}

/**
 * Without `cursor` the check for an overtaken page is left out; the page still has to fit the
 * stored event cursor.
 */
const save = (change: ImMessagePage, cursor?: string) => savePage(store, CHAT, change, cursor)
const ids = async () => (await store.messages(CHAT)).map(({ clientMsgId }) => clientMsgId)

describe('a page of messages', () => {
  it('is stored with the stretch that it covers', async () => {
    await save(page(0, 3))
    await save(page(3, 5, { serverMinSeq: 1, serverMaxSeq: 8 }))
    expect(await ids()).toEqual(['m1', 'm2', 'm3', 'm4', 'm5'])
    // The stretches 1 to 3 and 4 to 5 join without a hole, so the first number between 1 and 8
    // still to be loaded is 6, although the service already counts up to 8.
    expect(await store.nextUncovered(CHAT, '1', '8')).toBe('6')
    expect(await store.conversation(CHAT)).toMatchObject({ minSeq: '1', maxSeq: '8', lastMessageTime: '50' })
  })

  it.each<[string, ImMessagePage, string]>([
    ['another conversation', page(0, 1, { conversationId: 'si_5_8' }), 'invalid_message_page'],
    ['a message beyond its end', page(0, 1, { messages: [record(2)] }), 'invalid_message_page'],
    [
      'a message without a number',
      page(0, 1, { messages: [record(1, { seq: null })] }),
      'invalid_message_page',
    ],
    ['an end before its start', page(3, 2, { messages: [] }), 'invalid_message_page'],
    [
      'events that do not follow',
      page(0, 1, { mutationPage: events(4, { eventType: 'PIN' }) }),
      'mutation_cursor_gap',
    ],
    [
      'an unknown event',
      page(0, 1, { mutationPage: events(0, { eventType: 'SING' }) }),
      'invalid_mutation_page',
    ],
    [
      'one event twice',
      page(0, 1, { mutationPage: events(0, { eventType: 'PIN' }, { eventType: 'PIN', eventId: 'e1' }) }),
      'invalid_mutation_page',
    ],
    [
      'too many deletions',
      page(0, 1, {
        mutationPage: events(0, {
          eventType: 'DELETE',
          referenceJson: { clientMsgIds: Array(101).fill('m1') },
        }),
      }),
      'invalid_mutation_page',
    ],
    [
      'a deletion of nobody',
      page(0, 1, {
        mutationPage: events(0, { eventType: 'DELETE', referenceJson: '{"mode":"MEMBER_MESSAGES"}' }),
      }),
      'invalid_mutation_page',
    ],
  ])('is refused as a whole with %s', async (_, wrong, code) => {
    // The wrong events are noticed only after the page's messages have been written in the same
    // transaction. An empty conversation and a first uncovered number of 1 therefore show that the
    // messages were rolled back and the stretch was not recorded.
    await expect(save(wrong)).rejects.toThrow(code)
    expect(await ids()).toEqual([])
    expect(await store.nextUncovered(CHAT, '1', '9')).toBe('1')
  })

  it('changes nothing when a newer one has been saved meanwhile', async () => {
    await save(page(0, 1, { mutationPage: events(0, { eventType: 'PIN' }, { eventType: 'UNPIN' }) }))
    // The first page has moved the event cursor to 2, while this one covers events 0 to 1. Asked
    // with cursor '0' it is refused; without an expected cursor it is dropped quietly, and m2 is
    // not stored either.
    const late = page(1, 2, { mutationPage: events(0, { eventType: 'PIN' }) })
    await expect(save(late, '0')).rejects.toThrow('stale_message_page')
    expect(await save(late)).toEqual([])
    expect(await ids()).toEqual(['m1'])
  })

  it('lets the service lower the last number, but not below what is stored', async () => {
    await save(page(0, 2, { serverMaxSeq: 9 }))
    // The caller expects 9, which is still the stored value, so the service's 1 may replace it. As
    // m2 is held and covered, the result is the larger of 1 and 2.
    await savePage(store, CHAT, page(2, 2, { serverMaxSeq: 1 }), '0', '9')
    expect((await store.conversation(CHAT))?.maxSeq).toBe('2')
  })
})

describe('events', () => {
  const own = (seq: number) => record(seq, { senderId: ME, receiverId: PEER, status: 'sent' })
  // Odd numbers come from the peer and even ones from this user, so the cases below can tell apart
  // whose messages an event touches.
  beforeEach(() => save(page(0, 4, { messages: [record(1), own(2), record(3), own(4)] })))

  // `stateValue` is a sequence in the second and third case but a user id in the last one. A bound
  // of 0 is valid and removes nothing.
  it.each<[string, PlainObject, string[]]>([
    ['some messages', { referenceJson: '{"clientMsgIds":["m1","m4"]}' }, ['m2', 'm3']],
    ['all up to a number', { referenceJson: { all: true }, stateValue: 3 }, ['m4']],
    ['all up to none', { referenceJson: { mode: 'ALL' }, stateValue: 0 }, ['m1', 'm2', 'm3', 'm4']],
    ['what one person wrote', { referenceJson: { mode: 'MEMBER_MESSAGES' }, stateValue: PEER }, ['m2', 'm4']],
  ])('delete %s', async (_, event, left) => {
    await save(page(4, 4, { mutationPage: events(0, { eventType: 'DELETE', ...event }) }))
    expect(await ids()).toEqual(left)
    // Loading the same numbers again must not bring deleted messages back.
    await save(page(0, 4))
    expect(await ids()).toEqual(left)
  })

  // A peer who has read up to 3 turns only m2 to read: m1 and m3 are the peer's own, and m4 lies
  // beyond. When this user has read, no message changes, but the conversation's read mark rises to
  // 3.
  it.each([
    [PEER, ['sent', 'read', 'sent', 'sent'], '0'],
    [ME, ['sent', 'sent', 'sent', 'sent'], '3'],
  ])('tell what %s has read', async (actorUserId, statuses, readSeq) => {
    await save(page(4, 4, { mutationPage: events(0, { eventType: 'READ', actorUserId, stateValue: 3 }) }))
    expect((await store.messages(CHAT)).map(({ sdkStatus }) => sdkStatus)).toEqual(statuses)
    expect((await store.conversation(CHAT))?.readSeq).toBe(readSeq)
  })

  it('revoke messages, also those that come later', async () => {
    const revoke = { eventType: 'REVOKE', actorUserId: PEER, operatorName: 'Bo', occurredAt: 99 }
    // m4 is already stored and m5 is not. The revocation of m5 has to be remembered until the next
    // page delivers the message, which must then appear as revoked at once.
    const mutationPage = events(0, { ...revoke, sourceClientMsgId: 'm4' }, { ...revoke, clientMsgId: 'm5' })
    expect(await save(page(4, 4, { mutationPage }))).toHaveLength(2)
    await save(page(4, 5))
    const revokeInfo = { operatorId: PEER, operatorName: 'Bo', recalledAt: '99' }
    const revoked = (await store.messages(CHAT)).slice(-2)
    expect(revoked).toMatchObject([
      { sdkStatus: 'revoked', revokeInfo },
      { sdkStatus: 'revoked', revokeInfo },
    ])
    expect(await store.conversation(CHAT)).toMatchObject({
      lastMessageType: 'cmd.revoke',
      lastMessageTime: '50',
    })
  })

  it('show a revoked message in the list although it was never loaded', async () => {
    // Pretends that the list previews number 9, which was never loaded. The time stays '40', from
    // m4, because the revocation changes how the preview is shown and not when it was sent.
    await store.setMetadata(`preview_seq:${CHAT}`, '9')
    const revoke = {
      eventType: 'REVOKE',
      clientMsgId: 'm9',
      sourceMessageSeq: '9',
      actorUserId: PEER,
      occurredAt: 99,
    }
    await save(page(4, 4, { mutationPage: events(0, revoke) }))
    expect(await store.conversation(CHAT)).toMatchObject({
      lastMessageType: 'cmd.revoke',
      lastMessageTime: '40',
    })
  })
})

describe('a group', () => {
  const event = (state: string, version: number, more: PlainObject = {}) => ({
    state,
    version,
    eventId: `l${version}`,
    groupId: '9',
    occurredAt: 1000,
    ...more,
  })
  const snapshot = { conversationId: GROUP, conversationType: 2, groupId: '9', name: 'Planning', maxSeq: 3 }

  beforeEach(async () => {
    await store.saveConversation({ ...snapshot, readSeq: 1, groupAtType: 2 })
    // This message is still on its way when the lifecycle event arrives, so it shows what happens
    // to unsent messages.
    const unsent = { conversationId: GROUP, clientMsgId: 'draft', senderId: ME, groupId: '9', sendTime: 900 }
    await store.saveMessage({ ...unsent, contentType: 'txt', content: '{}', sdkStatus: 'sending' })
  })

  it('that was left ends with a notice, nothing unread and nothing on its way', async () => {
    await lifecycle(store, event('removed', 2))
    const ended = await store.conversation(GROUP)
    // The stored maximum of 3 rises by one, and the read mark goes from 1 to the same 4, which
    // leaves nothing unread.
    expect(ended).toMatchObject({ maxSeq: '4', readSeq: '4', groupAtType: 0, lastMessageType: 'ntf.system' })
    expect(JSON.parse(ended!.lastMessage!)).toMatchObject({ text: '你已被移出群聊' })
    expect(await store.message('draft')).toMatchObject({ sdkStatus: 'failed' })

    // Version 1 is older than the stored version 2, so even with a snapshot it changes nothing,
    // and the answer is the lifecycle already known.
    expect(await lifecycle(store, event('active', 1), snapshot)).toMatchObject({ eventId: 'l2' })
    expect((await store.conversation(GROUP))?.groupLifecycle?.state).toBe('removed')
  })

  it('begins anew for who comes back', async () => {
    await lifecycle(store, event('left', 2))
    // The refused attempt leaves version 2 in place, so the same event succeeds once the snapshot
    // is there. The maximum is then the snapshot's 3, not the 4 that leaving had produced.
    await expect(lifecycle(store, event('active', 3))).rejects.toThrow('group_reactivation_requires_snapshot')
    await lifecycle(store, event('active', 3), snapshot)
    expect(await store.messages(GROUP)).toEqual([])
    expect(await store.conversation(GROUP)).toMatchObject({
      maxSeq: '3',
      groupLifecycle: { state: 'active' },
    })
    expect(await store.metadata('lifecycle_version', '0')).toBe('3')
  })

  it('that is deleted leaves the list', async () => {
    // The group's record and its notice are written first and cleared in the same transaction, so
    // neither may be left over.
    await lifecycle(store, event('dissolved', 2, { visibility: 'deleted' }))
    expect(await store.messages(GROUP)).toEqual([])
    expect(await store.conversations()).toEqual([])
  })
})
