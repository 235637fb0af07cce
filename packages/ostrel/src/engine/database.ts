import type { ImConversation, ImCoverage, ImDeletion, ImMessage, ImMessageQuery } from './records'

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

export interface ImStorageScope {
  service: string
  namespace: string
  userId: string
}

export interface ImStorageDriver {
  readonly persistent: boolean
  open(scope: ImStorageScope): Promise<void>
  close(): Promise<void>
  transaction<T>(write: boolean, fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T>
}

export class IndexedDbStorage implements ImStorageDriver {
  readonly persistent = true

  constructor(
    readonly factory: IDBFactory = globalThis.indexedDB,
    readonly leaseMs = 15_000,
    readonly now: () => number = Date.now,
    readonly locks: LockManager | undefined = globalThis.navigator?.locks,
    readonly takeOverExistingWriter = false,
  ) {}

  async open(_scope: ImStorageScope): Promise<void> {
    throw new Error('in the making')
  }

  async close(): Promise<void> {
    throw new Error('in the making')
  }

  async transaction<T>(_write: boolean, _fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T> {
    throw new Error('in the making')
  }
}
