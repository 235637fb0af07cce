import { apiClient } from '@/api/client'
import type { ScreenKey } from '@/enums'

export interface ScreenSharePayload {
  name: string
  screens: ScreenKey[]
  intervalSeconds: number
  workCenterId: number | null
  /** Null for a link that never expires. */
  expireTime: string | null
  status: number
}

export interface ScreenShareLink extends Omit<ScreenSharePayload, 'screens'> {
  id: number
  /** Keys joined by commas. */
  screens: string
  /** Whoever knows it can see the screens. */
  token: string
  lastAccessTime?: string | null
}

export const listScreenShares = () => apiClient.get<ScreenShareLink[]>('/bi/screen/share')

export const createScreenShare = (body: ScreenSharePayload) => apiClient.post('/bi/screen/share', body)

export const updateScreenShare = (id: number, body: ScreenSharePayload) =>
  apiClient.put(`/bi/screen/share/${id}`, body)

/** Gives the link a new token. */
export const resetScreenShare = (id: number) => apiClient.post(`/bi/screen/share/${id}/reset`)

export const deleteScreenShare = (id: number) => apiClient.delete(`/bi/screen/share/${id}`)
