import type { Ref, ShallowRef } from 'vue'
import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import type { Kit } from '../services/context'

export interface FocusedMessage {
  clientMsgId: string
  seq?: string | null
}

/** A client may offer answers that are still being written and are not stored. */
export interface AgentStreams {
  onChange(listener: () => void): () => void
  messagesForConversation(conversationId: string): ImMessage[]
}

/** What the parts of one message list share. */
export interface ListContext extends Kit {
  conversationId: () => string
  conversation: () => ImConversation | null | undefined
  agentStreams?: AgentStreams
  /** The window, in display order. */
  messages: ShallowRef<ImMessage[]>
  /** Why messages are missing, already translated: until the next load, no more are loaded by themselves. */
  notice: Ref<string>
  isOwn: (message: ImMessage) => boolean
  /** Gives a check that holds until the conversation changes, the session ends or the list goes. */
  current: () => () => boolean
}
