import type { AiFeature, AiProvider } from '@/enums'
import { cache } from '@/utils/cache'
import { apiClient } from '../client'

export interface AiConfigStatus {
  /** A provider has been set up. */
  configured: boolean
  /** Images can be read. */
  vision?: boolean
  /** What may be used now; a missing one may not. */
  features?: Partial<Record<AiFeature, boolean>>
}

interface AiSettings {
  provider: AiProvider
  /** Empty for the provider's own. */
  baseUrl: string
  chatModel: string
  visionModel: string
  enabled: boolean
  chatEnabled: boolean
  extractEnabled: boolean
  cleanseEnabled: boolean
  reportEnabled: boolean
  temperature: number
  maxTokens: number | null
  /** Null for no limit. */
  monthlyTokenLimit: number | null
}

/** The key itself never leaves the server. */
export interface AiConfig extends AiSettings {
  apiKeySet: boolean
  apiKeyMask: string
}

export interface AiConfigPayload extends AiSettings {
  /** Empty keeps the stored key. */
  apiKey: string
}

export interface AiProviderOption {
  value: AiProvider
  defaultBaseUrl: string
}

export interface AiTokens {
  promptTokens: number
  completionTokens: number
}

export interface AiTestResult extends AiTokens {
  reply: string
  model: string
  latencyMs: number
}

export interface AiUsage {
  month: string
  totalTokens: number
  /** Null or 0 for no limit. */
  limit: number | null
  byFeature: (AiTokens & { key: AiFeature; calls: number })[]
  byUser: (AiTokens & { key: string | number; name: string; calls: number })[]
}

export const getAiConfig = () => apiClient.get<AiConfig>('/ai/config')

export const listAiProviders = () => apiClient.get<AiProviderOption[]>('/ai/config/providers')

export const saveAiConfig = (body: AiConfigPayload) => apiClient.put('/ai/config', body)

export const testAiConfig = (body: AiConfigPayload) =>
  apiClient.post<AiTestResult>('/ai/config/test', body, { timeout: 150_000 })

export const getAiUsage = () => apiClient.get<AiUsage>('/ai/config/usage')

export const getAiConfigStatus = () => apiClient.get<AiConfigStatus>('/ai/config/status', { optional: true })

/** For the buttons on other modules' pages, which share an answer for a minute. */
export const loadAiStatusCached = () => cache('ai-status', getAiConfigStatus, 60_000)
