import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { normalizeMessage } from './codecs'
import { databaseName, deleteDatabasesOf, IndexedDbStorage, type ImWriterLease } from './database'
import type { ImMessageQuery } from './recordTypes'

const scope = { service: 'https://im.example/api/', namespace: 'tavora', userId: '7' }
let factory: IDBFactory
let now: number
let tabs: IndexedDbStorage[]

beforeEach(() => {
  factory = new IDBFactory()
  now = 1000
  tabs = []
})
afterEach(async () => {
  await Promise.all(tabs.map((tab) => tab.close()))
  vi.useRealTimers()
})

function newTab({ locks, takeOver }: { locks?: LockManager; takeOver?: boolean } = {}): IndexedDbStorage {
  const tab = new IndexedDbStorage(factory, 15_000, () => now, locks ?? (null as never), takeOver)
  tabs.push(tab)
  return tab
}

async function openTab(options?: Parameters<typeof newTab>[0]): Promise<IndexedDbStorage> {
  const tab = newTab(options)
  await tab.open(scope)
  return tab
}

const write = (tab: IndexedDbStorage, value: unknown) =>
  tab.transaction(true, (handle) => handle.put('metadata', 'key', value))
const read = (tab: IndexedDbStorage) => tab.transaction(false, (handle) => handle.get('metadata', 'key'))

/** The browser's lock manager, as far as one exclusive lock goes. */
function lockManager(): LockManager {
  let release: ((reason?: Error) => void) | undefined
  return {
    async request(_name: string, options: LockOptions, work: (lock: Lock | null) => Promise<unknown>) {
      if (release && !options.steal) return work(null)
      release?.(new DOMException('stolen', 'AbortError'))
      const stolen = new Promise<never>((_, reject) => (release = reject))
      const own = release
      await Promise.race([work({ name: 'lock', mode: 'exclusive' }), stolen])
      await Promise.resolve()
      if (release === own) release = undefined
    },
  } as unknown as LockManager
}

it('names the database by service, namespace and user', () => {
  expect(databaseName(scope)).toBe('ostrel:1:https%3A%2F%2Fim.example%2Fapi%2F:tavora:7')
})

it('deletes what one user leaves behind, also while a tab still has it open', async () => {
  const others = [newTab(), newTab()]
  await openTab()
  await others[0]!.open({ ...scope, userId: '77' })
  await others[1]!.open({ ...scope, userId: '8' })
  await deleteDatabasesOf('7', factory)
  const left = (await factory.databases()).map(({ name }) => name)
  expect(left).toEqual(['77', '8'].map((userId) => databaseName({ ...scope, userId })))
})

describe.each(['with', 'without'])('two tabs %s a lock manager', (kind) => {
  const options = () => ({ locks: kind === 'with' ? locks : undefined })
  let locks: LockManager
  beforeEach(() => {
    locks = lockManager()
  })

  it('have one writer, and hand over when it closes', async () => {
    const first = await openTab(options())
    await write(first, 'from the first tab')
    await expect(openTab(options())).rejects.toMatchObject({ code: 'database_in_use', recoverable: true })
    await first.close()
    const second = await openTab(options())
    expect(await read(second)).toBe('from the first tab')
  })

  it('let one take over while the other writes: what was written stays, what comes later fails', async () => {
    const old = await openTab(options())
    const written = write(old, 'last words')
    const taker = await openTab({ ...options(), takeOver: true })
    await written
    expect(await read(taker)).toBe('last words')
    await expect(read(old)).rejects.toThrow('stale_writer')
    await expect(write(old, 'too late')).rejects.toThrow('stale_writer')
    await old.close()
    await write(taker, 'goes on')
    expect(await read(taker)).toBe('goes on')
  })
})

it('opens again at once in the same tab', async () => {
  const tab = await openTab({ locks: lockManager() })
  await expect(tab.open(scope)).rejects.toThrow('storage_already_open')
  await tab.close()
  await expect(write(tab, 1)).rejects.toThrow('storage_closed')
  await tab.open(scope)
  await write(tab, 1)
})

it('leaves a crashed tab its lease until that runs out, unless the lock proves the crash', async () => {
  const crash = (tab: IndexedDbStorage) => {
    clearInterval(tab.renew)
    tab.database?.close()
    tabs = []
  }
  crash(await openTab())
  await expect(openTab()).rejects.toThrow('database_in_use')
  now += 15_000
  crash(await openTab({ locks: lockManager() }))
  await openTab({ locks: lockManager() })
})

it('keeps the lease fresh while it is open', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  await openTab()
  for (let passed = 0; passed < 60_000; passed += 5_000) {
    now += 5_000
    vi.advanceTimersByTime(5_000)
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  await expect(openTab()).rejects.toThrow('database_in_use')
})

it('goes on reading while the disk is full, and tells so', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const tab = await openTab()
  await write(tab, 'before')
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await expect(write(tab, 'lost')).rejects.toMatchObject({ code: 'database_full', recoverable: true })
  vi.advanceTimersByTime(5_000)
  await new Promise((resolve) => setTimeout(resolve, 5))
  expect(await read(tab)).toBe('before')
  put.mockRestore()
  await write(tab, 'after')
  expect(await read(tab)).toBe('after')
})

it('keeps nothing of a transaction that fails', async () => {
  const tab = await openTab()
  await write(tab, 'before')
  const failing = tab.transaction(true, async (handle) => {
    handle.put('metadata', 'key', 'half done')
    await handle.get('metadata', 'key')
    throw new Error('no')
  })
  await expect(failing).rejects.toMatchObject({ code: 'database_operation_failed', recoverable: true })
  await expect(tab.transaction(false, (handle) => handle.put('metadata', 'key', 1))).rejects.toThrow(
    'readonly_transaction',
  )
  expect(await read(tab)).toBe('before')
})

it('lets go of the database when another version of the client upgrades it', async () => {
  const tab = await openTab()
  await new Promise((resolve, reject) => {
    const upgrade = factory.open(databaseName(scope), 3)
    upgrade.onsuccess = () => resolve(upgrade.result.close())
    upgrade.onerror = reject
  })
  await expect(read(tab)).rejects.toThrow('stale_writer')
  await tab.close()
  await expect(tab.open(scope)).rejects.toMatchObject({ code: 'database_version_unsupported' })
})

it('upgrades an older database and keeps its messages', async () => {
  const message = normalizeMessage({
    conversationId: 'g_1',
    clientMsgId: 'm1',
    seq: 5,
    sendTime: 50,
    groupId: 1,
  })
  await new Promise((resolve) => {
    const creation = factory.open(databaseName(scope), 1)
    creation.onupgradeneeded = () => creation.result.createObjectStore('messages').put(message, 'm1')
    creation.onsuccess = () => resolve(creation.result.close())
  })
  const tab = await openTab()
  const found = await tab.transaction(false, (handle) =>
    handle.queryMessages!({ conversationId: 'g_1', order: 'sequence' }),
  )
  expect(found).toEqual([message])
})

describe('message queries', () => {
  const message = (clientMsgId: string, conversationId: string, seq: string | null, sendTime: number) =>
    normalizeMessage({
      clientMsgId,
      conversationId,
      seq,
      sendTime,
      contentType: 'txt',
      content: `text ${clientMsgId}`,
    })
  const stored = [
    message('a9', 'g_1', '9', 30),
    message('a10', 'g_1', '10', 20),
    message('a11', 'g_1', '11', 40),
    message('local 2', 'g_1', null, 35),
    message('local 1', 'g_1', null, 35),
    message('b1', 'g_10', '1', 36),
    message('c1', 'g_2', null, 5),
  ]

  it.each<[ImMessageQuery, string[]]>([
    [{ conversationId: 'g_1', order: 'sequence' }, ['a11', 'a10', 'a9']],
    [{ conversationId: 'g_1', order: 'sequence', direction: 'asc', limit: 2 }, ['a9', 'a10']],
    [{ conversationId: 'g_1', order: 'sequence', minSequenceExclusive: '9', beforeSequence: '11' }, ['a10']],
    [{ conversationId: 'g_1', order: 'sequence', maxSequenceInclusive: '10' }, ['a10', 'a9']],
    [{ conversationId: 'g_1', order: 'sequence', beforeSequence: '-9223372036854775808' }, []],
    [{ conversationId: 'g_1', order: 'sequence', minSequenceExclusive: '11' }, []],
    [{ conversationId: 'g_1', order: 'time' }, ['a11', 'local 2', 'local 1', 'a9', 'a10']],
    [{ conversationId: 'g_1', localOnly: true, direction: 'asc' }, ['local 1', 'local 2']],
    [{ localOnly: true, direction: 'asc' }, ['c1', 'local 1', 'local 2']],
    [{ order: 'time', search: 'text a', limit: 2 }, ['a11', 'a9']],
    [{ order: 'time', limit: 0 }, []],
  ])('%o', async (query, ids) => {
    const tab = await openTab()
    await tab.transaction(true, (handle) => {
      for (const entry of stored) handle.put('messages', entry.clientMsgId, entry)
    })
    const found = await tab.transaction(false, (handle) => handle.queryMessages!(query))
    expect(found.map((entry) => entry.clientMsgId)).toEqual(ids)
    expect(Object.keys(found[0] ?? {}).filter((key) => key.startsWith('__'))).toEqual([])
  })
})

it('writes leases that other versions of the client understand', async () => {
  const tab = await openTab()
  const { owner } = tab
  await tab.close()
  const lease = await new Promise<ImWriterLease>((resolve) => {
    const opening = factory.open(databaseName(scope))
    opening.onsuccess = () => {
      const reading = opening.result.transaction('leases').objectStore('leases').get('writer')
      reading.onsuccess = () => resolve(reading.result as ImWriterLease)
    }
  })
  expect(lease).toEqual({ owner, generation: 1, expires: 0, webLock: false })
})
