import type { ConfigValueType } from '@/enums'
import { apiClient } from '../client'

/** What system parameters and business rules have in common. Values are text whatever the type. */
export interface Setting {
  key: string
  label: string
  type: ConfigValueType
  value: string
  defaultValue: string
  options?: { value: string; label: string }[] | null
  min?: number | null
  /** For texts, their greatest length. */
  max?: number | null
  remark?: string | null
  modified: boolean
}

export interface SystemParam extends Setting {
  group: string
  groupLabel: string
}

export const listSystemParams = () => apiClient.get<SystemParam[]>('/system/config')
export const saveSystemParams = (values: Record<string, string>) => apiClient.put('/system/config', values)
