import type { AiFeature } from '@/enums'
import { apiClient } from '../client'

export interface AiConfigStatus {
  configured: boolean
  vision?: boolean
  features?: Partial<Record<AiFeature, boolean>>
}

export const getAiConfigStatus = () => apiClient.get<AiConfigStatus>('/ai/config/status')
