/*
 * Checks what happens when tabs of one browser compete for its database, and when that database
 * fails. Bo, in a browser of his own, is the other side of each conversation and shows what really
 * got through. Since `agreed` compares the full list of numbered lines, a message that was refused
 * must not turn up later either.
 */
import { IDBObjectStore } from 'fake-indexeddb'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { agreed, TestBrowser, TestChat, type TestTab } from './testing'

let chat: TestChat
let bo: TestTab

beforeEach(async () => {
  chat = new TestChat()
  await chat.start()
  bo = await chat.newTab(new TestBrowser(2)).open()
})
afterEach(async () => {
  // The real database methods come back first, so that closing the tabs doesn't run into a mocked
  // failure.
  vi.restoreAllMocks()
  await chat.end()
})

describe.each([
  ['with', true],
  ['without', false],
])('two tabs of a browser %s locks', (_, hasLocks) => {
  it.each<[string, (tab: TestTab) => unknown]>([
    ['closed', (tab) => tab.close()],
    ['killed', (tab) => tab.kill()],
  ])('one writes, and the other goes on when it is %s', async (_, end) => {
    const browser = new TestBrowser(1, { hasLocks })
    const tabs = [chat.newTab(browser), chat.newTab(browser)]
    // Both open at once, and either may win; `allSettled` keeps the loser's error for the check
    // below.
    const openings = await Promise.allSettled(tabs.map((tab) => tab.open()))
    const failed = openings.find((opening) => opening.status === 'rejected')
    expect(openings.filter((opening) => opening.status === 'fulfilled')).toHaveLength(1)
    expect(failed?.reason).toMatchObject({ code: 'database_in_use', recoverable: true })
    // Puts the tab that got the database first, whichever it was.
    const [writer, other] = openings[0]!.status === 'fulfilled' ? tabs : tabs.toReversed()

    const said = [await writer!.say(bo, 'one'), await bo.say(writer!, 'two')]
    await agreed(
      writer!,
      bo,
      said.map((message) => message.clientMsgId),
    )
    // The last words of the tab don't reach the service any more.
    chat.service.faults.fromClient = ({ op }) => (op === 'msg' ? 'drop' : undefined)
    // The send settles although its frame is dropped. Bo can get 'three' only if the other tab
    // finds it in the shared database and sends it.
    said.push(await writer!.say(bo, 'three'))
    await end(writer!)
    // The fault would drop Bo's messages too, so it has to go before he writes.
    chat.service.faults.fromClient = undefined
    // Only the user id of the closed tab is needed here, and both tabs have the same one.
    said.push(await bo.say(writer!, 'four'))

    // A refused attempt becomes its error text, which isn't 'open', so the poll tries again. Chat
    // time runs ten times as fast: 4 seconds cover about 40 of it.
    await expect.poll(() => other!.open().then(() => 'open', String), { timeout: 4000 }).toBe('open')
    said.push(await other!.say(bo, 'five'))
    await agreed(
      other!,
      bo,
      said.map((message) => message.clientMsgId),
    )
  })
})

it('a tab whose database is taken over says that it is no longer connected', async () => {
  const browser = new TestBrowser(1)
  const old = await chat.newTab(browser).open()
  const next = await chat.newTab(browser, true).open()
  await expect.poll(() => old.client.getConnectionState()).toBe('disconnected')
  await expect(old.say(bo, 'unheard')).rejects.toThrow()
  await agreed(next, bo, [(await next.say(bo, 'heard')).clientMsgId])
})

describe('a database that takes nothing', () => {
  /** Makes the writes of one browser fail, as a full disk does. */
  function fillUp(tab: TestTab): () => void {
    // The real method is kept before the spy replaces it; calling it through the prototype later
    // would end in the spy again.
    const { put } = IDBObjectStore.prototype
    const spy = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
      this: IDBObjectStore,
      ...args
    ) {
      // The prototype serves every browser in the process, so the database name decides whose
      // writes fail. Bo's go on working.
      if (this.transaction.db.name.endsWith(`:${tab.userId}`)) {
        throw new DOMException('The disk is full', 'QuotaExceededError')
      }
      return put.apply(this, args)
    })
    return () => spy.mockRestore()
  }

  it('keeps the client reading and lets it catch up once there is room', async () => {
    const anna = await chat.newTab(new TestBrowser(1)).open()
    const said = [await bo.say(anna, 'before')]
    await agreed(
      anna,
      bo,
      said.map((message) => message.clientMsgId),
    )

    const makeRoom = fillUp(anna)
    for (let i = 1; i <= 12; i++) said.push(await bo.say(anna, `meanwhile ${i}`))
    // The rejected text isn't added to `said`, so `agreed` would fail if it reached the service
    // after all.
    await expect(anna.say(bo, 'unheard')).rejects.toMatchObject({ code: 'database_full', recoverable: true })
    await expect.poll(() => anna.failures).toContain('database_full')
    // The line reads as number 1, written by person 2; none of the twelve later messages is shown
    // while they can't be stored.
    expect(await anna.shown(bo)).toEqual(['1 2: before'])
    expect(anna.client.getConnectionState()).not.toBe('disconnected')

    makeRoom()
    said.push(await bo.say(anna, 'after'), await anna.say(bo, 'heard'))
    await agreed(
      anna,
      bo,
      said.map((message) => message.clientMsgId),
    )
  })

  it('keeps the client out while it stays shut, and costs nothing later', async () => {
    const browser = new TestBrowser(1)
    const anna = chat.newTab(browser)
    // Only the next `open` of this one browser throws; later calls reach the real factory, so the
    // same tab can try again.
    vi.spyOn(browser.databases, 'open').mockImplementationOnce(() => {
      throw new DOMException('Storage is switched off', 'SecurityError')
    })
    await expect(anna.open()).rejects.toMatchObject({ code: 'database_operation_failed', recoverable: true })
    const said = [await bo.say(anna, 'meanwhile')]
    await anna.open()
    said.push(await anna.say(bo, 'after'))
    await agreed(
      anna,
      bo,
      said.map((message) => message.clientMsgId),
    )
  })
})
