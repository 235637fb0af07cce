/*
 * Describes the AI chat's conversations, messages and stream events, and makes its plain requests
 * through `apiClient`. The answer to a question isn't fetched here: it arrives as a stream, whose
 * event names and payloads are typed here. A tool's result has the same shape whether it comes in
 * a `data` event or is fetched later by its message's id.
 */
import type { AiChatRole } from '@/enums'
import { apiClient } from '../client'
import type { AiTokens } from './config'

export interface AiConversation {
  id: number
  title?: string | null
  updateTime: string
}

export interface AiChatMessage {
  id: number
  role: AiChatRole
  /** The question, the answer's Markdown, or a tool call's arguments as JSON. */
  content: string | null
  toolName?: string | null
  toolLabel?: string | null
  /** False for the message that closed its turn. */
  hasToolCalls?: boolean
  tokens?: number | null
}

export interface AiToolResult {
  data?: unknown
  total?: number | null
  truncated?: boolean
  error?: string | null
}

/** The events of an answer's stream, by their names. */
export interface AiChatPayloads {
  delta: { text?: string }
  status: { tool: string; text?: string }
  data: AiToolResult & { tool: string; label?: string; arguments?: string; messageId?: number }
  done: { usage?: Partial<AiTokens> & { estimated?: boolean }; cancelled?: boolean }
  error: { message?: string }
}

/**
 * A union of pairs, such as `['delta', { text?: string }]`, made from the map above. Checking the
 * name narrows the payload, and an event added to the map joins by itself.
 */
export type AiChatEvent = {
  [Name in keyof AiChatPayloads]: [name: Name, payload: AiChatPayloads[Name]]
}[keyof AiChatPayloads]

const BASE = '/ai/chat/conversations'

export const listAiConversations = () => apiClient.get<AiConversation[]>(BASE)
export const createAiConversation = (title?: string) => apiClient.post<AiConversation>(BASE, { title })
export const renameAiConversation = (id: number, title: string) => apiClient.put(`${BASE}/${id}`, { title })
export const deleteAiConversation = (id: number) => apiClient.delete(`${BASE}/${id}`)
export const listAiConversationMessages = (id: number) =>
  apiClient.get<AiChatMessage[]>(`${BASE}/${id}/messages`)
export const getAiMessageData = (messageId: number) =>
  apiClient.get<AiToolResult>(`/ai/chat/messages/${messageId}/data`)
