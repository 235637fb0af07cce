import { apiClient, idPath } from '@/api/client'

export type RuleDimension =
  'NONE' | 'MATERIAL_CATEGORY' | 'POSITION_CATEGORY' | 'IN_CATEGORY' | 'OUT_CATEGORY'

export interface AccountRulePayload {
  /** Null leaves the preset in force. */
  accountId: number | null
  /** Account ids by value of the dimension. */
  items: Partial<Record<string, number | null>>
}

/** Which account generated vouchers use for a role. */
export interface AccountRule extends AccountRulePayload {
  role: string
  group: string
  label: string
  /** The role that it follows while it has no account of its own. */
  fallback?: string | null
  defaultCode: string
  /** The role covers its account and all below it. */
  scope: boolean
  dimension: RuleDimension
  /** The dictionary of the dimension's values. */
  dictType?: string | null
  /** Preset account codes by value of the dimension. */
  dimensionDefaults?: Partial<Record<string, string>> | null
}

export const listAccountRules = () => apiClient.get<AccountRule[]>('/fin/account-rule')

export const updateAccountRule = (role: string, body: AccountRulePayload) =>
  apiClient.put(`/fin/account-rule/${idPath(role)}`, body)
