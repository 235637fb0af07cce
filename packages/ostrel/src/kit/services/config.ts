import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import type { PlainObject } from '../../engine/values'
import type { KitAction, KitPolicyConfig } from '../../policy'
import type { MentionRange } from '../composer/mentions'
import type { MapProvider } from '../location/location'
import type { PluginRegistry } from '../plugins/registry'
import type { Builder, ComposerContext, FeatureActionContext, MessageContext } from './builders'

export type * from './builders'

export interface AvatarContext {
  scene: 'conversation' | 'message' | 'contact'
  userId: string
  name: string
  avatarUrl: string
}

export interface DirectoryUser extends PlainObject {
  userId: string
}

export interface DirectoryQuery {
  purpose: 'createGroup' | 'contactCard' | 'inviteMember'
  groupId?: string
  excludedUserIds?: string[]
  maxSelection?: number
}

type Later<T> = T | Promise<T>

export interface HostDirectory {
  list?: (query: DirectoryQuery) => Later<DirectoryUser[]>
  /** Null when the user cancels. */
  pick?: (query: DirectoryQuery) => Later<DirectoryUser[] | null>
}

export interface SystemClock {
  getUses24Hour: () => Later<boolean | null | undefined>
  subscribe?: (changed: () => void) => (() => void) | undefined
}

export type { MapProvider }

export interface FavoritesProvider {
  list(page: number, pageSize: number): Promise<unknown>
  add(messageId: string): Promise<unknown>
  remove(favoriteId: string): Promise<unknown>
  attachmentFile?(favorite: PlainObject): Promise<File>
  reuploadAttachment?(favoriteId: string): Promise<unknown>
}

export interface ReferenceForwarder {
  types: readonly string[]
  send(message: ImMessage, target: ImConversation, isCurrent: () => boolean): Promise<unknown>
  favoriteMessage?(favorite: PlainObject): ImMessage | null | undefined
}

export type RecorderState = 'preparing' | 'recording' | 'finishing' | 'idle'

export interface RecorderCallbacks {
  state(state: RecorderState, seconds: number): void
  recorded(file: File, seconds: number): void
  error(text: string): void
}

export interface Recorder {
  start(): Later<void>
  stop(discard?: boolean): void
}

export interface MediaCapture {
  voice?(callbacks: RecorderCallbacks): Recorder
  supportsCamera?: boolean
  pickFile?(options: { accept: string; camera: boolean }): Later<File | null | undefined>
}

export interface PersistedDraft {
  text: string
  mentions: MentionRange[]
  quoteId?: string
  selectionStart: number
  selectionEnd: number
}

export interface DraftPersistence {
  load(conversationId: string): PersistedDraft | null | undefined
  save(conversationId: string, draft: PersistedDraft): void
  remove(conversationId: string): void
  clear(): void
}

/** Everything a host can switch, replace or lend. Every field is optional. */
export interface UIKitConfig extends KitPolicyConfig {
  locale?: string
  direction?: 'ltr' | 'rtl' | 'auto'
  /** Shows all times in this fixed zone instead of the device's. */
  utcOffsetMinutes?: number
  systemClock?: SystemClock
  pluginRegistry?: PluginRegistry
  hostDirectory?: HostDirectory
  directory?: {
    get?(query: { userId: string }): Later<PlainObject | null | undefined>
    search?(query: string, source: number): Later<unknown>
  }
  draftPersistence?: DraftPersistence
  map?: MapProvider
  favorites?: FavoritesProvider
  showFavorites?: boolean
  referenceForwarder?: ReferenceForwarder
  mediaCapture?: MediaCapture

  avatarBuilder?: Builder<AvatarContext>
  conversationItemBuilder?: Builder<Readonly<ImConversation>>
  conversationPreviewBuilder?: (conversation: Readonly<ImConversation>, preview: string) => unknown
  contactItemBuilder?: Builder<Readonly<PlainObject>>
  messageContentBuilder?: Builder<MessageContext>
  messageBubbleBuilder?: Builder<MessageContext>
  quoteBuilder?: Builder<MessageContext>
  messagePreviewBuilder?: (message: ImMessage) => string | null | undefined
  messageActionsBuilder?: (
    context: MessageContext,
    defaults: KitAction<MessageContext>[],
  ) => KitAction<MessageContext>[]
  /** Buttons on the contact card that a message opens. */
  contactCardActions?: (person: { userId: string; name: string; avatar: string }) => KitAction[]
  composerActionsBuilder?: (context: ComposerContext) => KitAction<ComposerContext>[]
  fileActionsBuilder?: (context: ComposerContext) => KitAction<ComposerContext>[]
  featureActionsBuilder?: (
    context: FeatureActionContext,
    defaults: KitAction<FeatureActionContext>[],
  ) => KitAction<FeatureActionContext>[]
}
