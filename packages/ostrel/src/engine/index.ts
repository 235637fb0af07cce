import { BrowserAdapter } from './browser'
import { ImClient } from './client'
import type { ImClientConfig } from './config'
import { IndexedDbStorage } from './database'
import { managers, type ImManagers } from './managers'

export { BrowserAdapter } from './browser'
export { ImClient } from './client'
export type { ImCapabilities, ImClientEvents, ImConnectionState } from './client'
export { normalizeConversation, normalizeMessage, publicValue } from './codecs'
export { singleConversationId } from './config'
export type { ImAttachmentFile, ImClientConfig, ImPlatform, ImSession, ImSessionSnapshot } from './config'
export { IndexedDbStorage } from './database'
export { OstrelError } from './errors'
export { hasUnsentMessages } from './database'
export { forgetUser } from './forget'
export type { ImFrame, ImSignalFrame } from './frames'
export type { ImHistoryCursor, ImHistoryPage } from './history'
export { add, compare, subtract, wireInteger } from './integers'
export { decode, encode } from './json'
export { managers } from './managers'
export type { ImManagers } from './managers'
export { BrowserMediaResolver } from './media'
export type { ImMediaRequest } from './media'
export type { ImMutationEvent } from './pages'
export type * from './recordTypes'

/** A client together with its requests under grouped names: `client.messages.send(message)`. */
export type ImWebClient = ImClient & ImManagers

export interface ImWebClientOptions {
  /** Takes the user's database from the tab that holds it. */
  takeOverExistingWriter?: boolean
}

/** A client for this browser tab, not yet connected. */
export function createWebImClient(config: ImClientConfig, options: ImWebClientOptions = {}): ImWebClient {
  const takeOver = options.takeOverExistingWriter === true
  const storage = new IndexedDbStorage(undefined, undefined, undefined, undefined, takeOver)
  return withManagers(new ImClient(config, new BrowserAdapter(), storage))
}

export function withManagers(client: ImClient): ImWebClient {
  return Object.assign(client, managers(client))
}
