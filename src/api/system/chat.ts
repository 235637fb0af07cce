import type { ImSession } from 'ostrel'
import { apiClient } from '../client'

/** An employee with a chat account. */
export interface ChatContact {
  /** Messaging user id, exact as decimal text. */
  userId: string
  /** Application user id. */
  erpUserId: string | null
  name: string
  avatar?: string | null
  roleNames?: string[] | null
  roleName?: string | null
}

export const listChatContacts = () =>
  apiClient.get<Record<string, unknown>[]>('/system/chat/contacts', { silent: true })

/** A session at the messaging service, and where to reach it. */
export interface ChatSessionGrant {
  session: ImSession
  apiBaseUrl: string
  websocketUrl: string
  storageNamespace: string
}

export const openChatSession = () =>
  apiClient.post<ChatSessionGrant>('/system/chat/session', undefined, { silent: true })
