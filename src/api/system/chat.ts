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
