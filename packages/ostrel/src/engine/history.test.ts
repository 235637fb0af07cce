/*
 * Runs `loadHistoryPage` on a real `ImLocalStore` over a fake IndexedDB, with a mocked service
 * that holds one group conversation. Every test starts with an empty database and sequences 1 to
 * 500 at the service, then alters `service`, the stored data or the mock before it loads. The
 * checks look at the pages returned and, in several tests, at whether or how often the service was
 * asked.
 */
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { IndexedDbStorage } from './database'
import { OstrelError } from './errors'
import { loadHistoryPage, type ImHistoryRequest, type ImHttp } from './history'
import { integerOrZero } from './integers'
import { ImLocalStore } from './store'
import type { PlainObject } from './values'

const GROUP = 'g_1'
let driver: IndexedDbStorage
let store: ImLocalStore
/** What the service holds; it answers at most 60 sequences at a time. */
let service: { min: number; max: number }
const http = vi.fn<ImHttp>()

beforeEach(async () => {
  // A new factory for each test, so that nothing stored by one is seen by the next.
  driver = new IndexedDbStorage(new IDBFactory())
  await driver.open({ service: 'https://im.example/', namespace: 'test', userId: '7' })
  store = new ImLocalStore(driver, '7')
  service = { min: 0, max: 500 }
  http.mockReset().mockImplementation(async (_method, path, body) => {
    if (path === 'chat/conversation/cloud/info') {
      return { conversationId: GROUP, conversationType: 2, minSeq: service.min, maxSeq: service.max }
    }
    const range = body as PlainObject
    // The lower bound is exclusive and the upper one inclusive: asked for 0 to 500, the mock
    // covers 0 to 60 and returns messages 1 to 60.
    const from = Math.max(Number(integerOrZero(range.minSeqExclusive)), service.min)
    // The outer `Math.max` keeps a range beyond the end from turning negative: from 790 with a
    // service maximum of 400, `to` is 790 and no messages are returned.
    const to = Math.max(from, Math.min(Number(integerOrZero(range.maxSeqInclusive)), from + 60, service.max))
    return {
      conversationId: GROUP,
      coveredFromSeqExclusive: from,
      coveredToSeqInclusive: to,
      nextSeq: to,
      serverMinSeq: service.min,
      serverMaxSeq: service.max,
      messages: messages(from + 1, to),
    }
  })
})
afterEach(() => driver.close())

const messages = (first: number, last: number) =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index).map((seq) => ({
    conversationId: GROUP,
    groupId: '1',
    clientMsgId: `m${seq}`,
    seq,
    sendTime: seq,
    senderId: '5',
    contentType: 'txt',
    content: 'a',
  }))

async function load(args: PlainObject, name: ImHistoryRequest = 'messages.load') {
  const page = await loadHistoryPage(store, http, name, { conversationId: GROUP, ...args })
  return { ...page, seqs: page.messages.map((message) => Number(message.seq)) }
}

/** Every sequence in the order of reading, page by page. */
async function readAll(args: PlainObject = {}) {
  const seqs: number[] = []
  let page = await load(args)
  seqs.unshift(...page.seqs)
  while (page.nextCursor) {
    page = await load({ ...args, cursor: page.nextCursor })
    // The cursor for the next page tells at which end this page belongs. The last page has no
    // cursor and goes to the front, which fits the callers here, as they read from the newest
    // back.
    if (page.nextCursor?.direction === 'newer') seqs.push(...page.seqs)
    else seqs.unshift(...page.seqs)
  }
  return seqs
}

/**
 * The last number comes first: `upTo(310, 290)` gives 290 to 310.
 */
const upTo = (last: number, first = 1) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index)

it('fetches an unknown conversation and pages through all of it, each message once', async () => {
  // A limit of 90 exceeds the 60 sequences of one answer, so a full page cannot come from a single
  // request.
  expect(await readAll({ limit: 90 })).toEqual(upTo(500))
  http.mockClear()
  // After the full read the same page must come from the store alone.
  expect(await load({ limit: 90 })).toMatchObject({ complete: true, repairedGap: false, hasMore: true })
  expect(http).not.toHaveBeenCalled()
})

it('never jumps over what is missing when deleted messages leave a page short', async () => {
  await store.saveConversation({ conversationId: GROUP, maxSeq: 500 })
  await load({ limit: 50 })
  // An old search result, far below the part that is stored completely.
  await load({ sequence: 100, before: 5, after: 5 }, 'messages.loadAround')
  await store.write((handle) =>
    store.deleteMessages(
      handle,
      GROUP,
      upTo(480, 455).map((seq) => `m${seq}`),
    ),
  )
  // The newest 50 are 451 to 500, and deleting 455 to 480 leaves 24 of them. Filling the page from
  // stored messages alone could go on at 105, the top of the old search result, and skip what lies
  // between.
  expect(await readAll({ limit: 50 })).toEqual([...upTo(454), ...upTo(500, 481)])
})

it('loads the surroundings of one message', async () => {
  const page = await load({ sequence: 300 }, 'messages.loadAround')
  expect(page).toMatchObject({ hasMore: false, nextCursor: null, complete: true, repairedGap: true })
  // Without `before` and `after`, ten messages on each side are expected.
  expect(page.seqs).toEqual(upTo(310, 290))
})

it('reads on towards the newest', async () => {
  const page = await load({
    limit: 20,
    cursor: { anchorSequence: '470', direction: 'newer', includeAnchor: true },
  })
  // The anchor counts towards the limit: 470 to 489 are 20 messages. The next cursor excludes 489,
  // which leaves 490 to 500, fewer than a page, so nothing more follows.
  expect(page.seqs).toEqual(upTo(489, 470))
  expect(page.nextCursor).toEqual({ anchorSequence: '489', direction: 'newer', includeAnchor: false })
  expect(await load({ limit: 20, cursor: page.nextCursor })).toMatchObject({ hasMore: false })
})

it('shows the newest page although the service has dropped messages at both ends', async () => {
  await store.saveConversation({ conversationId: GROUP, maxSeq: 800 })
  service = { min: 380, max: 400 }
  // The stored maximum of 800 is out of date, so the range just below it is empty at the service.
  // The page must still reach the 20 messages that exist, as `min` is exclusive.
  expect((await load({ limit: 50 })).seqs).toEqual(upTo(400, 381))
})

describe('when the service fails', () => {
  beforeEach(async () => {
    await store.saveConversation({ conversationId: GROUP, maxSeq: 500 })
    // Six messages are stored while the conversation is said to reach 500, so the store alone
    // cannot give a complete page.
    await store.write((handle) => store.upsertMessages(handle, messages(490, 495)))
  })

  it('serves what the store holds', async () => {
    http.mockRejectedValue(new OstrelError('network_unavailable', undefined, true))
    const page = await load({})
    expect(page).toMatchObject({ complete: false, repairedGap: false })
    expect(page.seqs).toEqual(upTo(495, 490))
  })

  it('stops asking when an answer brings nothing', async () => {
    http.mockImplementation(async (_method, _path, body) => {
      const from = integerOrZero((body as PlainObject).minSeqExclusive)
      // The answer covers an empty range and so makes no progress; a loader that repeated until
      // the gap closed would never end.
      return {
        conversationId: GROUP,
        coveredFromSeqExclusive: from,
        coveredToSeqInclusive: from,
        nextSeq: from,
        serverMaxSeq: 0,
        messages: [],
      }
    })
    expect(await load({})).toMatchObject({ complete: false })
    expect(http.mock.calls.length).toBeLessThan(3)
  })

  // Stored messages are present here too, but these failures must reach the caller instead of
  // being covered up by a cached page.
  it.each(['authentication_required', 'session_changed'])('passes on %s', async (code) => {
    http.mockRejectedValue(new OstrelError(code))
    await expect(load({})).rejects.toThrow(code)
  })
})

it('asks again when a synchronisation has overtaken the answer', async () => {
  // Taken before the mock is replaced; looked up later, it would be the new function calling
  // itself.
  const answer = http.getMockImplementation()!
  let overtaken = false
  http.mockImplementation(async (...request) => {
    const page = await answer(...request)
    if (request[0] === 'POST' && !overtaken) {
      overtaken = true
      // Written after the answer was made and before it is delivered, so the answer is out of date
      // on arrival. It happens only once, so that the second attempt can succeed.
      await store.setMetadata(`mutation:${GROUP}`, '3')
    }
    return page
  })
  expect((await load({ limit: 10 })).seqs).toEqual(upTo(500, 491))
})

it('leaves an ended group alone', async () => {
  await store.saveConversation({
    conversationId: GROUP,
    maxSeq: 5,
    groupLifecycle: { state: 'removed', eventId: 'e', groupId: 1 },
  })
  // Nothing is stored for the group, yet the empty page counts as complete because its lifecycle
  // state is "removed".
  expect(await load({})).toMatchObject({ complete: true, messages: [] })
  expect(http).not.toHaveBeenCalled()
})

it.each<[PlainObject, ImHistoryRequest, string]>([
  [{ limit: 0 }, 'messages.load', 'invalid_page_size'],
  [{ limit: 101 }, 'messages.load', 'invalid_page_size'],
  [{ sequence: 0 }, 'messages.loadAround', 'invalid_page_size'],
  [{ sequence: 9, before: -1 }, 'messages.loadAround', 'invalid_page_size'],
  [{ cursor: { anchorSequence: 5, direction: 'up' } }, 'messages.load', 'invalid_history_cursor'],
  [{ conversationId: ' ' }, 'messages.load', 'invalid_argument'],
])('refuses %o of %s', async (args, name, code) => {
  await expect(load(args, name)).rejects.toThrow(code)
  // Arguments must be checked before the first request goes out.
  expect(http).not.toHaveBeenCalled()
})
