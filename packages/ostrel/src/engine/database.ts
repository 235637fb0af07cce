import { matchesMessageQuery } from './codecs'
import { check, OstrelError } from './errors'
import {
  compare,
  integerOrZero,
  MAX_INT64,
  MIN_INT64,
  smallest,
  subtract,
  toInt64Text,
  type IntegerText,
} from './integers'
import { compareForQuery } from './order'
import type { ImConversation, ImCoverage, ImDeletion, ImMessage, ImMessageQuery } from './recordTypes'

export interface ImStoredRecords {
  messages: ImMessage
  conversations: ImConversation
  coverage: ImCoverage
  deletions: ImDeletion
  metadata: unknown
}
export type ImStoreName = keyof ImStoredRecords

export interface ImListOptions {
  /** Only this conversation's records; for messages, conversations and deletions. */
  conversationId?: string
  /** Only records whose key begins with it. */
  keyPrefix?: string
  limit?: number
}

/** Reads and writes of one transaction. Await nothing but the handle inside it: it commits once it is idle. */
export interface ImStorageHandle {
  get<S extends ImStoreName>(store: S, key: string): Promise<ImStoredRecords[S] | undefined>
  /** Takes effect at once for later reads of the transaction; a failed write fails the whole transaction. */
  put<S extends ImStoreName>(store: S, key: string, value: ImStoredRecords[S]): void
  remove(store: ImStoreName, key: string): void
  all<S extends ImStoreName>(store: S, options?: ImListOptions): Promise<ImStoredRecords[S][]>
  keys(store: ImStoreName, options?: ImListOptions): Promise<string[]>
  /** Absent where the driver has no indexes. */
  queryMessages?(query: ImMessageQuery): Promise<ImMessage[]>
}

/** Names the database: one per service, host application and user. */
export interface ImStorageScope {
  service: string
  namespace: string
  userId: string
}

export interface ImStorageDriver {
  readonly persistent: boolean
  /** Called when another tab has taken the database over. */
  onLost?: () => void
  open(scope: ImStorageScope): Promise<void>
  close(): Promise<void>
  transaction<T>(write: boolean, fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T>
}

export interface ImWriterLease {
  /** The identity of one opening. */
  owner: string
  /** Rises with every opening, so that a writer who was taken over notices. */
  generation: number
  expires: number
  webLock: boolean
}

const PREFIX = 'ostrel:1:'
const VERSION = 2
const RECORD_STORES: readonly ImStoreName[] = [
  'messages',
  'conversations',
  'coverage',
  'metadata',
  'deletions',
]
const STORES_BY_CONVERSATION: readonly ImStoreName[] = ['messages', 'conversations', 'deletions']
const INDEX_PROPERTY = '__ostrelIndex'
const MESSAGE_INDEXES = {
  conversationSequence: ['conversationId', `${INDEX_PROPERTY}.sequence`, `${INDEX_PROPERTY}.time`],
  conversationTime: ['conversationId', `${INDEX_PROPERTY}.time`],
  messageTime: `${INDEX_PROPERTY}.time`,
  conversationLocalTime: ['conversationId', `${INDEX_PROPERTY}.local`, `${INDEX_PROPERTY}.time`],
}
/** How long another tab that still uses an older version may take to let go of the database. */
const BLOCKED_OPEN_MS = 5_000

export function databaseName({ service, namespace, userId }: ImStorageScope): string {
  return PREFIX + [service, namespace, userId].map(encodeURIComponent).join(':')
}

/** Of whichever service. */
async function databasesOf(userId: string, factory: IDBFactory): Promise<string[]> {
  const names = (await factory.databases()).flatMap(({ name }) => name ?? [])
  return names.filter((name) => name.startsWith(PREFIX) && name.endsWith(`:${encodeURIComponent(userId)}`))
}

/** A tab that still has one open lets go of it. */
export async function deleteDatabasesOf(userId: string, factory = globalThis.indexedDB): Promise<void> {
  const own = await databasesOf(userId, factory)
  await Promise.all(own.map((name) => result(factory.deleteDatabase(name))))
}

/** Whether a message of theirs waits here to be sent, or has failed. */
export async function hasUnsentMessages(userId: string, factory = globalThis.indexedDB): Promise<boolean> {
  for (const name of await databasesOf(userId, factory)) {
    const database = await result<IDBDatabase>(factory.open(name))
    try {
      const store = database.transaction('conversations').objectStore('conversations')
      const conversations = await result<ImConversation[]>(store.getAll())
      const isUnsent = ({ sendFailed, lastMessageStatus: status }: ImConversation) =>
        sendFailed || status === 'sending' || status === 'pending' || status === 'failed'
      if (conversations.some(isUnsent)) return true
    } finally {
      database.close()
    }
  }
  return false
}

/**
 * The browser database of one user. One tab at a time owns it: a Web Lock keeps others out, and a lease inside the
 * database, read by every transaction, stops a tab that was taken over from ever writing again.
 */
export class IndexedDbStorage implements ImStorageDriver {
  readonly persistent = true
  database: IDBDatabase | undefined
  owner = ''
  generation = 0
  lost = false
  renew: ReturnType<typeof setInterval> | undefined
  releaseLock: (() => Promise<void>) | undefined
  onLost: (() => void) | undefined

  constructor(
    readonly factory: IDBFactory = globalThis.indexedDB,
    readonly leaseMs = 15_000,
    readonly now: () => number = Date.now,
    readonly locks: LockManager | undefined = globalThis.navigator?.locks,
    readonly takeOverExistingWriter = false,
  ) {}

  async open(scope: ImStorageScope): Promise<void> {
    check(!this.database, 'storage_already_open')
    const name = databaseName(scope)
    await this.acquireLock(`ostrel-writer:${name}`)
    this.owner = [this.now(), randomText(), randomText()].join('-')
    let database: IDBDatabase | undefined
    try {
      database = await openDatabase(this.factory, name)
      database.onversionchange = () => {
        this.lose()
        database?.close()
      }
      await this.takeLease(database)
    } catch (failure) {
      database?.close()
      await this.unlock()
      throw storageError(failure)
    }
    this.lost = false
    this.database = database
    this.renew = setInterval(() => this.renewLease(), Math.max(25, Math.floor(this.leaseMs / 3)))
  }

  async close(): Promise<void> {
    clearInterval(this.renew)
    const { database } = this
    // Forgotten first: a late write would make the lease fresh again and keep the next tab waiting.
    this.database = undefined
    if (database) {
      await this.giveUpLease(database).catch(() => {
        // The lease runs out by itself.
      })
      database.close()
    }
    await this.unlock()
  }

  async transaction<T>(write: boolean, fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T> {
    check(!this.lost, 'stale_writer')
    check(this.database, 'storage_closed')
    const { database, owner, generation } = this
    return runTransaction(database, [...RECORD_STORES, 'leases'], write, async (transaction) => {
      const leases = transaction.objectStore('leases')
      const reading = leases.get('writer')
      if (write) leases.put(this.lease(), 'writer')
      const ownership = result<ImWriterLease | undefined>(reading).then((lease) => {
        check(lease?.owner === owner && lease.generation === generation, 'stale_writer')
      })
      // The work need not wait for the answer: whatever it does is undone when the lease belongs to another tab.
      const work = Promise.resolve(new IndexedDbHandle(transaction, write)).then(fn)
      const [value] = await Promise.all([work, ownership])
      return value
    })
  }

  lease(): ImWriterLease {
    return {
      owner: this.owner,
      generation: this.generation,
      expires: this.now() + this.leaseMs,
      webLock: !!this.releaseLock,
    }
  }

  acquireLock(name: string): Promise<void> {
    const { locks, takeOverExistingWriter } = this
    if (!locks) return Promise.resolve()
    return new Promise((resolve, reject) => {
      const released = locks.request(
        name,
        takeOverExistingWriter
          ? { mode: 'exclusive', steal: true }
          : { mode: 'exclusive', ifAvailable: true },
        (lock) => {
          if (!lock) throw databaseInUse()
          return new Promise<void>((release) => {
            this.releaseLock = async () => {
              release()
              // Until this settles the lock still counts as taken, also for this tab's next opening.
              await released.catch(() => {})
            }
            resolve()
          })
        },
      )
      released.catch((failure) => {
        reject(storageError(failure))
        // A lock that was held is gone only when another tab has stolen it.
        if (this.releaseLock) this.lose()
      })
    })
  }

  private async unlock(): Promise<void> {
    const { releaseLock } = this
    this.releaseLock = undefined
    await releaseLock?.()
  }

  private takeLease(database: IDBDatabase): Promise<void> {
    return runTransaction(database, ['leases'], true, async (transaction) => {
      const leases = transaction.objectStore('leases')
      const stored = await result<ImWriterLease | undefined>(leases.get('writer'))
      // Whoever held the lock when writing the lease must have released it, since this tab holds it now.
      const abandoned = !!this.releaseLock && !!stored?.webLock
      const free = !stored || stored.expires <= this.now() || abandoned
      if (!free && !this.takeOverExistingWriter) throw databaseInUse()
      this.generation = (stored?.generation ?? 0) + 1
      leases.put(this.lease(), 'writer')
    })
  }

  private giveUpLease(database: IDBDatabase): Promise<void> {
    return runTransaction(database, ['leases'], true, async (transaction) => {
      const leases = transaction.objectStore('leases')
      const stored = await result<ImWriterLease | undefined>(leases.get('writer'))
      if (stored?.owner === this.owner && stored.generation === this.generation) {
        leases.put({ ...stored, expires: 0 }, 'writer')
      }
    })
  }

  private async renewLease(): Promise<void> {
    const { owner } = this
    try {
      await this.transaction(true, () => {})
    } catch (failure) {
      // A full disk takes nothing from the ownership: reading goes on, and each transaction still checks the lease.
      if (failure instanceof OstrelError && failure.code === 'database_full') return
      if (!this.database || this.owner !== owner) return
      this.lose()
    }
  }

  private lose(): void {
    this.lost = true
    clearInterval(this.renew)
    this.onLost?.()
  }
}

class IndexedDbHandle implements ImStorageHandle {
  constructor(
    private readonly transaction: IDBTransaction,
    private readonly writable: boolean,
  ) {}

  async get<S extends ImStoreName>(store: S, key: string): Promise<ImStoredRecords[S] | undefined> {
    const value = await result<unknown>(this.transaction.objectStore(store).get(key))
    return (store === 'messages' ? withoutIndex(value) : value) as ImStoredRecords[S] | undefined
  }

  put<S extends ImStoreName>(store: S, key: string, value: ImStoredRecords[S]): void {
    check(this.writable, 'readonly_transaction')
    const record = store === 'messages' ? withIndex(value as ImMessage) : value
    this.transaction.objectStore(store).put(record, key)
  }

  remove(store: ImStoreName, key: string): void {
    check(this.writable, 'readonly_transaction')
    this.transaction.objectStore(store).delete(key)
  }

  async all<S extends ImStoreName>(store: S, options: ImListOptions = {}): Promise<ImStoredRecords[S][]> {
    const { source, range } = this.listed(store, options)
    const values = await result<unknown[]>(source.getAll(range, options.limit))
    return (store === 'messages' ? values.map(withoutIndex) : values) as ImStoredRecords[S][]
  }

  async keys(store: ImStoreName, options: ImListOptions = {}): Promise<string[]> {
    const { source, range } = this.listed(store, options)
    return (await result(source.getAllKeys(range, options.limit))) as string[]
  }

  queryMessages(query: ImMessageQuery): Promise<ImMessage[]> {
    return queryMessageIndex(this.transaction.objectStore('messages'), query)
  }

  private listed(store: ImStoreName, { conversationId, keyPrefix }: ImListOptions) {
    const source = this.transaction.objectStore(store)
    if (conversationId !== undefined && STORES_BY_CONVERSATION.includes(store)) {
      return { source: source.index('conversationId'), range: IDBKeyRange.only(conversationId) }
    }
    return { source, range: keyPrefix ? IDBKeyRange.bound(keyPrefix, `${keyPrefix}\uffff`) : undefined }
  }
}

/** Text order of these keys is the numeric order of signed 64-bit integers. */
function indexKey(integer: IntegerText): string {
  return (BigInt(integer) + 2n ** 63n).toString().padStart(20, '0')
}

function withIndex(message: ImMessage): unknown {
  const time = indexKey(integerOrZero(message.sendTime))
  const sequence = toInt64Text(message.seq)
  const place = sequence === null ? { local: 1 } : { sequence: indexKey(sequence) }
  return { ...message, [INDEX_PROPERTY]: { time, ...place } }
}

function withoutIndex(stored: unknown): unknown {
  if (stored === undefined) return undefined
  const { [INDEX_PROPERTY]: _index, ...message } = stored as Record<string, unknown>
  return message
}

async function queryMessageIndex(store: IDBObjectStore, query: ImMessageQuery): Promise<ImMessage[]> {
  const limit = query.limit ?? Infinity
  if (limit <= 0) return []
  const { conversationId } = query
  if (query.order === 'sequence') {
    check(conversationId, 'invalid_conversation')
    const upper = smallest(
      query.maxSequenceInclusive ?? MAX_INT64,
      query.beforeSequence ? subtract(query.beforeSequence, '1') : MAX_INT64,
    )
    const lower = query.minSequenceExclusive
    if (compare(upper, MIN_INT64) < 0 || (lower && compare(lower, upper) >= 0)) return []
    const range = IDBKeyRange.bound(
      lower ? afterAll(conversationId, indexKey(lower)) : [conversationId],
      afterAll(conversationId, indexKey(upper)),
    )
    return walk(store.index('conversationSequence'), range, query, limit)
  }
  const newest = query.after && query.direction !== 'asc' ? [indexKey(query.after.sendTime)] : []
  if (conversationId) {
    if (query.localOnly)
      return walk(store.index('conversationLocalTime'), within(conversationId, 1), query, limit)
    const range = IDBKeyRange.bound([conversationId], afterAll(conversationId, ...newest))
    return walk(store.index('conversationTime'), range, query, limit)
  }
  if (query.localOnly) {
    // Few messages wait for their number, and only those are in this index.
    const local = await result<unknown[]>(store.index('conversationLocalTime').getAll())
    return (local.map(withoutIndex) as ImMessage[])
      .filter((message) => matchesMessageQuery(message, query))
      .sort(compareForQuery(query))
      .slice(0, limit)
  }
  const range = newest.length ? IDBKeyRange.upperBound(newest[0]) : null
  return walk(store.index('messageTime'), range, query, limit)
}

/** A key behind all entries that begin with these parts: lists sort after every text and number. */
function afterAll(...parts: IDBValidKey[]): IDBValidKey {
  return [...parts, []]
}

function within(...parts: IDBValidKey[]): IDBKeyRange {
  return IDBKeyRange.bound(parts, afterAll(...parts))
}

function walk(
  index: IDBIndex,
  range: IDBKeyRange | null,
  query: ImMessageQuery,
  limit: number,
): Promise<ImMessage[]> {
  return new Promise((resolve, reject) => {
    const found: ImMessage[] = []
    const request = index.openCursor(range, query.direction === 'asc' ? 'next' : 'prev')
    request.onerror = () => reject(request.error)
    request.onsuccess = () => {
      const cursor = request.result
      if (!cursor) return resolve(found)
      const message = withoutIndex(cursor.value) as ImMessage
      if (matchesMessageQuery(message, query)) found.push(message)
      if (found.length >= limit) resolve(found)
      else cursor.continue()
    }
  })
}

function openDatabase(factory: IDBFactory, name: string): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = factory.open(name, VERSION)
    let abandoned = false
    request.onupgradeneeded = () => upgrade(request.result, request.transaction!)
    request.onerror = () => reject(request.error)
    request.onblocked = () => {
      setTimeout(() => {
        abandoned = true
        reject(databaseInUse())
      }, BLOCKED_OPEN_MS)
    }
    request.onsuccess = () => {
      if (abandoned) request.result.close()
      else resolve(request.result)
    }
  })
}

function upgrade(database: IDBDatabase, transaction: IDBTransaction): void {
  for (const name of [...RECORD_STORES, 'leases'] as const) {
    if (database.objectStoreNames.contains(name)) continue
    const store = database.createObjectStore(name)
    if (STORES_BY_CONVERSATION.includes(name as ImStoreName))
      store.createIndex('conversationId', 'conversationId')
  }
  const messages = transaction.objectStore('messages')
  for (const [name, keyPath] of Object.entries(MESSAGE_INDEXES)) {
    if (!messages.indexNames.contains(name)) messages.createIndex(name, keyPath)
  }
  const walking = messages.openCursor()
  walking.onsuccess = () => {
    const cursor = walking.result
    if (!cursor) return
    cursor.update(withIndex(withoutIndex(cursor.value) as ImMessage))
    cursor.continue()
  }
}

/** Runs `work` in one transaction that keeps everything or nothing of what it writes. */
async function runTransaction<T>(
  database: IDBDatabase,
  stores: string[],
  write: boolean,
  work: (transaction: IDBTransaction) => Promise<T>,
): Promise<T> {
  let transaction: IDBTransaction | undefined
  let committed: Promise<void> | undefined
  try {
    transaction = database.transaction(stores, write ? 'readwrite' : 'readonly')
    committed = completion(transaction)
    // The work may still be busy when the transaction fails; whoever waits below gets the failure.
    committed.catch(() => {})
    const value = await work(transaction)
    await committed
    return value
  } catch (failure) {
    try {
      transaction?.abort()
    } catch {
      // It has ended already.
    }
    await committed?.catch(() => {})
    // After a failed write the later steps only report that the transaction is over; its own error names the cause.
    throw storageError(failure instanceof OstrelError ? failure : (transaction?.error ?? failure))
  }
}

function completion(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(storageError(transaction.error))
  })
}

function result<T>(request: IDBRequest): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result as T)
    request.onerror = () => reject(request.error)
  })
}

function storageError(failure: unknown): OstrelError {
  if (failure instanceof OstrelError) return failure
  const name = failure instanceof Error || failure instanceof DOMException ? failure.name : ''
  const code =
    name === 'QuotaExceededError'
      ? 'database_full'
      : name === 'VersionError'
        ? 'database_version_unsupported'
        : 'database_operation_failed'
  const error = new OstrelError(code, undefined, true)
  error.cause = failure
  return error
}

function databaseInUse(): OstrelError {
  return new OstrelError('database_in_use', undefined, true)
}

function randomText(): string {
  return Math.random().toString(36).slice(2)
}
