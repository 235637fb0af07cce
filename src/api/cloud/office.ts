import { apiClient } from '@/api/client'
import { CLOUD_TRANSFER } from './drive'

export interface CloudOfficeSession {
  sessionId: string
  /** Absolute, or relative to the page's origin. */
  documentServerUrl: string
  /** The editor's own settings. */
  config: { document?: { title?: string }; [setting: string]: unknown }
  editing?: boolean
}

export interface CloudOfficeStatus {
  /** OPEN, SAVING, SAVED, FAILED, CONFLICT, REVOKED, EXPIRED or CLOSED, in any case. */
  state?: string
  savedVersion?: number | string
  /** Rises whenever the server has received the editor's content. */
  receiptNo?: number
  /** The save request whose result `savedVersion` is. */
  ackId?: string
  /** The save request that the server accepted last. */
  requestId?: string
  hasRecovery?: boolean
  errorMessage?: string
}

export const openCloudOffice = (id: number, mode: 'edit' | 'view', version?: number) =>
  apiClient.post<CloudOfficeSession>(`/cloud/files/${id}/office`, { mode, version })
export const getCloudOfficeSession = (sessionId: string) =>
  apiClient.get<CloudOfficeStatus>(`/cloud/office/${sessionId}`, { silent: true })
export const saveCloudOffice = (sessionId: string, requestId?: string) =>
  apiClient.post<CloudOfficeStatus>(
    `/cloud/office/${sessionId}/save`,
    requestId ? { requestId } : undefined,
    {
      timeout: 45_000,
    },
  )
export const getCloudOfficeRecovery = (sessionId: string) =>
  apiClient.get<Blob>(`/cloud/office/${sessionId}/recovery`, { ...CLOUD_TRANSFER, responseType: 'blob' })
export const resolveCloudOfficeRecovery = (sessionId: string, action: 'saveCopy' | 'discard') =>
  apiClient.post(`/cloud/office/${sessionId}/recovery/resolve`, { action })
