/*
 * Lists the numbering rules and changes or resets one of them by its key. Saving and resetting
 * share one path and differ in the method, PUT or DELETE.
 */
import { apiClient } from '../client'

export interface CodeFormat {
  prefix: string
  dateFormat: 'YYYYMMDD' | 'YYMMDD' | 'YYYYMM' | 'YYMM' | 'YYYY' | 'NONE'
  seqLength: number
  resetCycle: 'DAY' | 'MONTH' | 'YEAR' | 'NEVER'
}

/** How one kind of document is numbered. */
export interface CodeRule extends CodeFormat {
  key: string
  name: string
  module: string
  example: string
  /** It differs from the default. */
  customized: boolean
}

/**
 * Encoded so that a key such as `a/b` stays one path segment, `a%2Fb`.
 */
const rulePath = (key: string) => `/system/code-rule/${encodeURIComponent(key)}`

export const listCodeRules = () => apiClient.get<CodeRule[]>('/system/code-rule')
export const updateCodeRule = (key: string, format: CodeFormat) => apiClient.put(rulePath(key), format)
export const resetCodeRule = (key: string) => apiClient.delete(rulePath(key))
