import type { VNodeChild } from 'vue'
import type { ImClient } from '../../engine/client'
import type { ImConversation, ImMessage } from '../../engine/recordTypes'

/** What the kit needs of the messaging client; hosts may hand it a wrapper. */
export type KitClient = Pick<
  ImClient,
  'request' | 'on' | 'getSessionSnapshot' | 'getConnectionState' | 'now' | 'media' | 'keepBusy'
>

/** Replaces a piece of the kit, or gives nothing to keep it. */
export type Builder<Context> = (context: Context, renderDefault: () => VNodeChild) => VNodeChild

export interface ComposerContext {
  client: KitClient
  conversation?: ImConversation | null
  conversationId: string
  /** Given to a running action: true while the context is current and the feature is enabled. */
  canPerformAction?: (feature: string) => boolean
}

export interface MessageContext extends ComposerContext {
  message: ImMessage
  isSelf: boolean
}

export interface FeatureActionContext {
  client: KitClient
  surface: 'conversation' | 'contact' | 'settings' | 'group'
  target?: unknown
}
