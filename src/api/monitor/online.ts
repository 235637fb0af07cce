/*
 * Lists the signed-in sessions, optionally by username, and ends one by its tokenId.
 */
import { apiClient } from '@/api/client'

export interface OnlineSession {
  /** Names the session; nobody can sign in with it. */
  tokenId: string
  userId: number
  username: string
  ip: string
  location: string
  browser: string
  os: string
  loginTime: string
}

export const listOnlineSessions = ({ username }: { username?: string } = {}) =>
  apiClient.get<OnlineSession[]>('/monitor/online', { params: { username: username || undefined } })

/**
 * Encoding keeps the id in one path segment: "a/b" is sent as "a%2Fb" and not as two segments.
 */
export const kickOnlineSession = (tokenId: string) =>
  apiClient.delete(`/monitor/online/${encodeURIComponent(tokenId)}`)
