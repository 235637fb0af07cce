import type { ImStorageDriver, ImStorageHandle } from './database'
import type { IntegerText } from './integers'
import type { ImConversation, ImDeletion, ImGroupLifecycle, ImMessage, ImMessageQuery } from './records'
// pages.ts holds these as functions whose first argument is the store:
//   savePage(store, …), applyMutation(store, handle, …), lifecycle(store, …), skipInvisibleLifecycle(store, …)
// It imports this class as a type only, and exports ImMessagePage, ImMutationPage and ImMutationEvent.
import type { ImMessagePage, ImMutationEvent, ImMutationPage } from './pages'

export declare class ImLocalStore {
  readonly driver: ImStorageDriver
  readonly userId: string
  constructor(driver: ImStorageDriver, userId: string)

  read<T>(fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T>
  write<T>(fn: (handle: ImStorageHandle) => T | Promise<T>): Promise<T>

  conversation(conversationId: string): Promise<ImConversation | undefined>
  message(clientMsgId: string): Promise<ImMessage | undefined>
  conversations(includeHidden?: boolean): Promise<ImConversation[]>
  messages(conversationId: string): Promise<ImMessage[]>
  queryMessages(query: ImMessageQuery, handle?: ImStorageHandle): Promise<ImMessage[]>
  pending(): Promise<ImMessage[]>
  /** Deletions that the service doesn't know yet. */
  pendingDeletions(): Promise<ImDeletion[]>
  metadata<T>(key: string, fallback: T): Promise<T>
  setMetadata(key: string, value: unknown): Promise<void>

  upsertConversation(handle: ImStorageHandle, input: unknown): Promise<ImConversation>
  upsertMessage(handle: ImStorageHandle, input: unknown): Promise<ImMessage | null>
  /** `upsertMessage` for many at once: reads what it needs together and writes each conversation once. */
  upsertMessages(handle: ImStorageHandle, inputs: unknown[]): Promise<(ImMessage | null)[]>
  saveMessage(input: unknown): Promise<ImMessage | null>
  saveConversation(input: unknown): Promise<ImConversation>

  cover(handle: ImStorageHandle, conversationId: string, fromExclusive: IntegerText, toInclusive: IntegerText): Promise<void>
  nextUncovered(conversationId: string, start: IntegerText, limit: IntegerText, handle?: ImStorageHandle): Promise<IntegerText>
  deleteMessages(handle: ImStorageHandle, conversationId: string, clientMsgIds: string[], pending?: boolean): Promise<void>
  refreshPreview(handle: ImStorageHandle, conversationId: string): Promise<void>
  clear(handle: ImStorageHandle, conversationId: string, keepUnsent?: boolean): Promise<void>
  search(query: string, conversationId?: string | null, limit?: number): Promise<ImMessage[]>

  savePage(
    conversationId: string,
    page: ImMessagePage,
    expectedMutationCursor?: IntegerText,
    expectedMaxSeq?: IntegerText,
  ): Promise<ImMutationEvent[]>
  applyMutation(handle: ImStorageHandle, conversationId: string, page: ImMutationPage): Promise<ImMutationEvent[]>
  lifecycle(input: unknown, snapshot?: unknown): Promise<ImGroupLifecycle>
  skipInvisibleLifecycle(input: unknown): Promise<void>
}

/** 1 when the message mentions everybody, 2 when it mentions this user, else 0. */
export declare function mentionType(message: ImMessage, userId: string, readSeq: IntegerText): 0 | 1 | 2
