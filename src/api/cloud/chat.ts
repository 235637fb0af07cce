/*
 * Sends a cloud file into a chat as a tracked reference and manages that reference afterwards. A
 * create call answers with a referenceId, which the read, retry, revoke and access-request calls
 * then need to build their path. Delivery may still be running when create or retry answers, so
 * the outcome is learnt by reading the reference again.
 */
import { apiClient, idPath } from '@/api/client'
import type { CloudChatTarget } from '@/utils/cloud/reference'
import type { CloudEntry, CloudRole } from './drive'
import type { CloudAccessWish } from './sharing'

export type { CloudChatTarget }

export interface ChatReferenceRequest extends CloudChatTarget {
  fileId: number
  mode: 'source' | 'copy'
  role: CloudRole
  /** The same for every repeat of one send, so that one message is delivered. */
  requestId: string
}

export interface ChatReference {
  referenceId: string
  /** "sent" or "failed"; anything else is still under way. */
  status: string
}

/**
 * Only getChatReference is typed to return these extras; create and retry answer with the bare id
 * and status.
 */
export interface ChatReferenceDetail extends ChatReference {
  file?: Pick<CloudEntry, 'id' | 'name' | 'sizeBytes' | 'extension' | 'permissions'> | null
  canApply?: boolean
  canRetry?: boolean
  canRevoke?: boolean
  availableRoles?: CloudRole[]
}

/**
 * Shared by create and retry, the two calls that send.
 */
const SENDING = { timeout: 45_000 }
const pathOf = (referenceId: string) => `/cloud/chat/references/${idPath(referenceId)}`

export const createChatReference = (request: ChatReferenceRequest) =>
  apiClient.post<ChatReference>('/cloud/chat/references', request, SENDING)
export const getChatReference = (referenceId: string) =>
  apiClient.get<ChatReferenceDetail>(pathOf(referenceId), { silent: true })
/**
 * The undefined fills the body's place, so that SENDING lands in the options argument.
 */
export const retryChatReference = (referenceId: string) =>
  apiClient.post<ChatReference>(`${pathOf(referenceId)}/retry`, undefined, SENDING)
export const revokeChatReference = (referenceId: string) => apiClient.delete(pathOf(referenceId))
export const requestChatReferenceAccess = (referenceId: string, wish: CloudAccessWish) =>
  apiClient.post(`${pathOf(referenceId)}/requests`, wish)
