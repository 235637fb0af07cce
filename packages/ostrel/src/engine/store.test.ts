/*
 * Checks the local store against an in-memory IndexedDB, from storing messages through the
 * conversation list and coverage to search. Before each test a new factory, driver and store
 * replace the shared `driver` and `store`, so no records pass from one test to the next. The small
 * helpers go through the store's own transactions, and results are read back in later ones, so the
 * tests see what was really written. Numbers go in as numbers or text, but sequences and times
 * come back as decimal text.
 */
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { IndexedDbStorage } from './database'
import type { ImMessage } from './recordTypes'
import { ImLocalStore } from './store'

const ME = '7'
const GROUP = 'g_1'
let driver: IndexedDbStorage
let store: ImLocalStore

beforeEach(async () => {
  driver = new IndexedDbStorage(new IDBFactory())
  await driver.open({ service: 'https://im.example/', namespace: 'test', userId: ME })
  store = new ImLocalStore(driver, ME)
})
afterEach(() => driver.close())

/**
 * Time follows the sequence, so 12 is sent at 120 and both orders agree. A message without a
 * sequence gets 1000, later than any numbered below 100. `change` comes last and can replace every
 * field.
 */
const message = (clientMsgId: string, seq: number | null, change: object = {}) => ({
  conversationId: GROUP,
  groupId: '1',
  clientMsgId,
  seq,
  sendTime: seq === null ? 1000 : seq * 10,
  senderId: '5',
  contentType: 'txt',
  content: `text ${clientMsgId}`,
  ...change,
})
const preview = async () => (await store.conversation(GROUP))?.lastMessage
const remove = (ids: string[], pending = false) =>
  store.write((handle) => store.deleteMessages(handle, GROUP, ids, pending))
/**
 * `from` itself is not included: `cover(0, 10)` notes 1 to 10.
 */
const cover = (from: number, to: number) =>
  store.write((handle) => store.cover(handle, GROUP, String(from), String(to)))

it('lets pictures and files go with their message', async () => {
  const forgotten = vi.fn()
  // The set becomes an array in order of insertion: the message's id, then that of its attachment.
  store = new ImLocalStore(driver, ME, (ids) => forgotten([...ids]))
  const picture = (id: string, seq: number) =>
    message(id, seq, { contentType: 'img', content: `{"ossId":"9${seq}"}` })
  for (const each of [message('m1', 1), picture('m2', 2), picture('m3', 3), picture('m4', 4)])
    await store.saveMessage(each)
  await remove(['m1', 'm2'])
  await store.saveMessage({ ...picture('m3', 3), sdkStatus: 'revoked' })
  await store.write((handle) => store.clear(handle, GROUP))
  // The text message m1 adds nothing. m3 is reported twice: when it is revoked, which leaves its
  // record in place, and again when `clear` removes that record. Saving alone reports nothing,
  // because an empty set isn't handed over.
  expect(forgotten.mock.calls).toEqual([[['m2', '92']], [['m3', '93']], [['m3', '93', 'm4', '94']]])
})

describe('storing messages', () => {
  it('opens the conversation it belongs to', async () => {
    await store.saveMessage({
      conversationId: 'si_5_7',
      clientMsgId: 'm1',
      senderId: ME,
      receiverId: '5',
      sendTime: 1,
    })
    await store.saveMessage(message('m2', 12))
    expect(await store.conversation('si_5_7')).toMatchObject({
      conversationType: 0,
      targetId: '5',
      maxSeq: '0',
    })
    expect(await store.conversation(GROUP)).toMatchObject({
      conversationType: 2,
      groupId: '1',
      maxSeq: '12',
      activityTime: '120',
    })
  })

  it('shows the newest one in the list, whatever the order of arrival', async () => {
    for (const [id, seq, shown] of [
      ['m10', 10, 'text m10'],
      ['m9', 9, 'text m10'],
      ['m11', 11, 'text m11'],
    ] as const) {
      await store.saveMessage(message(id, seq))
      expect(await preview()).toBe(shown)
    }
    // 109 is just before the 110 of m11, so the preview stays. At 110 the times are equal, and the
    // message without a sequence wins.
    await store.saveMessage(message('older local', null, { sendTime: 109 }))
    expect(await preview()).toBe('text m11')
    await store.saveMessage(message('newer local', null, { sendTime: 110 }))
    expect(await preview()).toBe('text newer local')
  })

  it('a page at a time does the same as one by one', async () => {
    const page = [3, 1, 2, 5, 4].map((seq) =>
      message(`m${seq}`, seq, { ex: { mentions: seq === 2 ? [ME] : ['-1'] } }),
    )
    // The repeated first entry is in the same portion as its original, so it has to be merged with
    // the version not yet written instead of the one read from the database.
    await store.write((handle) => store.upsertMessages(handle, [...page, { ...page[0], sdkStatus: 'read' }]))
    const together = [await store.conversation(GROUP), await store.messages(GROUP)]
    // `clear` leaves no deletion records, so the same ids can be stored again. It keeps the
    // conversation's own record, which has to go separately, or the second round would start with
    // the old `maxSeq` and mention mark.
    await store.write((handle) => store.clear(handle, GROUP, false))
    await store.write((handle) => handle.remove('conversations', GROUP))
    for (const entry of [...page, { ...page[0], sdkStatus: 'read' }]) await store.saveMessage(entry)
    expect([await store.conversation(GROUP), await store.messages(GROUP)]).toEqual(together)
    // Only m2 names this user, and its 2 outlasts the 1 from messages handled after it.
    expect(together[0]).toMatchObject({ maxSeq: '5', lastMessage: 'text m5', groupAtType: 2 })
  })

  it('never brings back a deleted one', async () => {
    await store.saveMessage(message('m1', 1))
    await store.saveMessage(message('m2', 2))
    await remove(['m2'], true)
    // The deletion record outlives the message, and it is what turns the second arrival into null.
    expect(await store.saveMessage(message('m2', 2))).toBeNull()
    expect(await preview()).toBe('text m1')
    expect(await store.pendingDeletions()).toEqual([
      { conversationId: GROUP, clientMsgId: 'm2', pending: true },
    ])
  })

  it('refuses an id that another conversation uses, and keeps nothing of that transaction', async () => {
    await store.saveMessage(message('m1', 1))
    await remove(['m1'])
    await store.saveMessage(message('m2', 2))
    // m1 is known only from its deletion record and m2 from a stored message; either one ties the
    // id to its conversation.
    for (const id of ['m1', 'm2']) {
      const page = [message('new', 3), { ...message(id, 1), conversationId: 'g_2' }]
      await expect(store.write((handle) => store.upsertMessages(handle, page))).rejects.toThrow(
        'message_identity_conflict',
      )
    }
    // `new` stood first in the page and was valid by itself, but the identities of a portion are
    // checked before its first write.
    expect(await store.message('new')).toBeUndefined()
    await expect(store.saveMessage({ conversationId: GROUP, clientMsgId: ' ' })).rejects.toThrow(
      'invalid_argument',
    )
  })

  it('revokes one whose revoke came first', async () => {
    const revokeInfo = { operatorId: '5', operatorName: null, recalledAt: '99' }
    // A revoke that finds no message waits under this key until a message with that id is stored.
    await store.setMetadata('revoke:m1', revokeInfo)
    expect(await store.saveMessage(message('m1', 1))).toMatchObject({
      sdkStatus: 'revoked',
      status: 1,
      revokeInfo,
    })
    expect(await store.conversation(GROUP)).toMatchObject({ lastMessageType: 'cmd.revoke' })
  })

  it.each([
    [{ ex: { mentions: ['-1'] } }, 1],
    [{ ex: { mentions: ['9', ME] } }, 2],
    [{ ex: { mentions: ['9'] } }, 0],
    [{ ex: { mentions: [ME] }, senderId: ME }, 0],
    [{ ex: { mentions: [ME] }, seq: 4 }, 0],
  ])('%o marks the conversation with %i', async (change, groupAtType) => {
    // With everything up to 4 read, the usual sequence 5 is unread, while the last case with 4 is
    // not and leaves no mark.
    await store.saveConversation({ conversationId: GROUP, readSeq: 4, maxSeq: 4 })
    await store.saveMessage({ ...message('m1', 5), ...change })
    expect(await store.conversation(GROUP)).toMatchObject({ groupAtType })
  })
})

describe('the conversation list', () => {
  const ids = async () => (await store.conversations()).map((conversation) => conversation.conversationId)

  it('puts pinned ones first and then the most recently active, also after they are saved again', async () => {
    for (const conversation of [
      { conversationId: 'old', activityTime: 5 },
      { conversationId: 'new', lastMessage: 'a', lastMessageTime: 900 },
      { conversationId: 'pinned', isPinned: 1 },
      { conversationId: 'newest', activityTime: 1000 },
    ]) {
      await store.saveConversation(conversation)
      // The second save takes the other path, merging with the stored record, and must not change
      // the order.
      await store.saveConversation(conversation)
    }
    expect(await ids()).toEqual(['pinned', 'newest', 'new', 'old'])
  })

  it('hides a conversation until something newer arrives', async () => {
    await store.saveMessage(message('m50', 50))
    await store.setMetadata(`hidden:${GROUP}`, { maxSeq: '50' })
    // The mark holds 50, and only a higher sequence lifts it: 50 again doesn't, 51 does.
    await store.saveMessage(message('m50', 50))
    expect(await ids()).toEqual([])
    expect(await store.conversations(true)).toHaveLength(1)
    await store.saveMessage(message('m51', 51))
    expect(await ids()).toEqual([GROUP])
  })

  it('takes names from the service and keeps its own preview and progress', async () => {
    await store.saveConversation({ conversationId: GROUP, name: 'Team', maxSeq: 9, readSeq: 9 })
    await store.saveMessage(message('m10', 10))
    await store.saveConversation({
      conversationId: GROUP,
      maxSeq: 8,
      readSeq: 3,
      lastMessage: 'stale',
      minSeq: 2,
    })
    // The later record has no name, so the old one goes. Sequences take the larger side: 10 over
    // 8, 9 over 3.
    expect(await store.conversation(GROUP)).toMatchObject({
      name: null,
      lastMessage: 'text m10',
      maxSeq: '10',
      readSeq: '9',
      minSeq: '2',
    })
  })

  it('leaves it to a lifecycle event to bring back an ended group, but drops its old messages', async () => {
    const group = (state: string) => ({
      conversationId: GROUP,
      conversationType: 2,
      maxSeq: 5,
      groupLifecycle: { state, eventId: state, groupId: 1 },
    })
    await store.saveMessage(message('m5', 5))
    await cover(0, 5)
    await store.saveConversation(group('removed'))
    expect(await store.conversation(GROUP)).toMatchObject({ readSeq: '5' })
    await store.saveConversation(group('active'))
    expect(await store.conversation(GROUP)).toMatchObject({ groupLifecycle: { state: 'removed' } })
    expect(await store.messages(GROUP)).toEqual([])
    // Coverage has to go with the messages. Had the range 1 to 5 stayed, the answer would be 6 and
    // the dropped messages would count as present.
    expect(await store.nextUncovered(GROUP, '1', '5')).toBe('1')
  })
})

it('knows which sequences it holds completely', async () => {
  await cover(0, 10)
  await cover(11, 20)
  // The ranges are 1–10 and 12–20, so 11 is the first hole. Adding 11 joins them to 1–20, and
  // `cover(30, 30)` is empty and adds nothing.
  expect(await store.nextUncovered(GROUP, '5', '30')).toBe('11')
  await cover(10, 11)
  await cover(30, 30)
  expect(await store.nextUncovered(GROUP, '5', '30')).toBe('21')
  expect(await store.nextUncovered(GROUP, '25', '30')).toBe('25')
  expect(await store.coveredSince(GROUP, '15')).toBe('0')
  // 25 lies in no range, so it is answered itself; 15 lies in 1–20, which gives 0, the number
  // before the range.
  expect(await store.coveredSince(GROUP, '25')).toBe('25')
})

it('clears a conversation without what still has to be sent, and marks nothing as deleted', async () => {
  await store.saveMessage(message('m1', 1))
  await store.saveMessage(message('draft', null, { senderId: ME, sdkStatus: 'failed', sendTime: 1 }))
  await store.write((handle) => store.clear(handle, GROUP))
  expect(await preview()).toBe('text draft')
  // Unlike `clearHistory`, `clear` doesn't raise `minSeq`, and it writes no deletion record, so m1
  // is accepted again.
  expect(await store.saveMessage(message('m1', 1))).not.toBeNull()
})

it('finds what this user still has to send, in the order of writing', async () => {
  const own = { senderId: ME, sdkStatus: 'sending' }
  await store.saveMessage(message('second', null, { ...own, sendTime: 2 }))
  await store.saveMessage(message('first', null, { ...own, sendTime: 1, conversationId: 'g_2' }))
  await store.saveMessage(message('failed', null, { ...own, sdkStatus: 'failed' }))
  await store.saveMessage(message('notice', null))
  await store.saveMessage(message('arrived', 5, own))
  // Left out are the failed one, the one from another sender, and the one with a sequence, which
  // the service already has.
  expect((await store.pending()).map((entry: ImMessage) => entry.clientMsgId)).toEqual(['first', 'second'])
})

it('searches the newest first, in one conversation or in all', async () => {
  await store.saveMessage(message('m1', 1, { content: '{"text":"ＯＫ 一"}' }))
  await store.saveMessage(message('m2', 2, { content: 'ok 二', conversationId: 'g_2' }))
  await store.saveMessage(message('m3', 3, { content: 'ok', contentType: 'ntf.system' }))
  // Width and case of letters and outer spaces don't matter. m3 is the newest and holds the text,
  // but its content type keeps it out.
  expect((await store.search(' Ok ')).map((entry) => entry.clientMsgId)).toEqual(['m2', 'm1'])
  expect((await store.search('ok', GROUP)).map((entry) => entry.clientMsgId)).toEqual(['m1'])
  // More than two portions of 500 with only three different times, so portions end among messages
  // of equal time, where a careless cursor would skip or repeat some.
  const older = Array.from({ length: 1100 }, (_, i) => message(`old${i}`, null, { sendTime: i % 3 }))
  await store.write((handle) => store.upsertMessages(handle, older))
  for (const inGroup of [GROUP, null]) {
    const ids = (await store.search('old', inGroup, 100)).map((entry) => entry.clientMsgId)
    expect([new Set(ids).size, ids.every((id) => Number(id.slice(3)) % 3 === 2)]).toEqual([100, true])
    // `old0` has the lowest time, behind more than 700 others, so it is found only if the search
    // goes on past the first portion.
    expect(await store.search('old0', inGroup)).toHaveLength(1)
  }
  for (const [query, limit] of [
    [' ', 50],
    ['ok', 0],
    ['ok', 101],
  ] as const) {
    await expect(store.search(query, null, limit)).rejects.toThrow('invalid_argument')
  }
})
