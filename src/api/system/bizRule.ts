/*
 * Reads and saves business rules, whose values travel as text by key. `listBizRules` answers whole
 * definitions, `getBizRuleValues` just the values asked for.
 */
import { apiClient } from '../client'
import type { Setting } from './config'

export interface BizRuleColumn {
  label: string
  min?: number | null
  max?: number | null
  scale?: number | null
  /** The cell may stay empty. */
  nullable?: boolean
}

export interface BizRule extends Setting {
  /** The title of its tab. */
  module: string
  /** Decimal places. */
  scale?: number | null
  columns?: BizRuleColumn[] | null
}

export const listBizRules = () => apiClient.get<BizRule[]>('/system/biz-rule')
export const saveBizRules = (values: Record<string, string>) => apiClient.put('/system/biz-rule', values)
/**
 * The keys go out as one parameter, `a,b` for two of them, so none may contain a comma.
 */
export const getBizRuleValues = (keys: string[]) =>
  apiClient.get<Record<string, string> | null>('/system/biz-rule/values', {
    params: { keys: keys.join(',') },
    optional: true,
  })
