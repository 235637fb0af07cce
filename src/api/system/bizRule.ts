import { apiClient } from '../client'

export interface BizRule {
  key: string
  name: string
  value: string
  group?: string
  valueType?: string
  options?: string | null
  remark?: string | null
}

export const listBizRules = () => apiClient.get<BizRule[]>('/system/biz-rule')
export const saveBizRules = (values: Record<string, string>) => apiClient.put('/system/biz-rule', values)
export const getBizRuleValues = (keys: string[]) =>
  apiClient.get<Record<string, string> | null>('/system/biz-rule/values', {
    params: { keys: keys.join(',') },
  })
