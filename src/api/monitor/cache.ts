import { apiClient } from '@/api/client'

export interface CommandStat {
  name: string
  calls: number
  /** Microseconds of all calls together. */
  usec: number
  usecPerCall: number
}

export interface CacheInfo {
  /** Anything but "redis" is the server's own memory, which has none of the other fields. */
  type: string
  /** The cache server's report, by its own field names. */
  info?: Partial<Record<string, string>> | null
  dbSize?: number | null
  commandStats?: CommandStat[] | null
}

export interface CacheName {
  name: string
  prefix: string
  remark: string
  count: number
}

export interface CacheValue {
  key: string
  /** Seconds left; negative when it never expires. */
  ttl: number
  value: string
}

export const getCacheInfo = () => apiClient.get<CacheInfo>('/monitor/cache')

export const listCacheNames = () => apiClient.get<CacheName[]>('/monitor/cache/names')

export const listCacheKeys = (prefix: string) =>
  apiClient.get<string[]>('/monitor/cache/keys', { params: { prefix } })

export const getCacheValue = (key: string) =>
  apiClient.get<CacheValue>('/monitor/cache/value', { params: { key } })

export const clearCacheName = (prefix: string) =>
  apiClient.delete('/monitor/cache/names', { params: { prefix } })

export const deleteCacheKey = (key: string) => apiClient.delete('/monitor/cache/keys', { params: { key } })
