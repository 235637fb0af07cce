/*
 * Manages the definitions of custom fields and the values that business records hold for them. A
 * definition belongs to a business type and is changed by its own id. Values belong to a business
 * type together with a record id, which go into the query while the body holds the values alone.
 */
import type { CustomFieldType } from '@/enums'
import { apiClient } from '../client'

export interface CustomFieldDef {
  id: number
  bizType: string
  fieldKey: string
  label: string
  fieldType: CustomFieldType
  /** The choices of a SELECT field in one text. */
  options?: string | null
  required?: number
  showInList?: number
  sort?: number
  status?: number
  /** Help text shown under the input. */
  remark?: string | null
}

/**
 * Values are text whatever the field's type, and one that is not filled in may be null or absent.
 */
export type CustomFieldValues = Record<string, string | null | undefined>

type RecordId = number | string

export const listCustomFieldBizTypes = () =>
  apiClient.get<{ code: string; name: string }[]>('/system/custom-field/types')
/**
 * Without a type the parameter is undefined, which axios leaves out of the query.
 */
export const listAllCustomFields = (bizType?: string) =>
  apiClient.get<CustomFieldDef[]>('/system/custom-field/all', { params: { bizType } })
export const listCustomFields = (bizType: string) =>
  apiClient.get<CustomFieldDef[]>('/system/custom-field', { params: { bizType }, optional: true })
export const createCustomField = (body: Partial<CustomFieldDef>) =>
  apiClient.post('/system/custom-field', body)
export const updateCustomField = (id: number, body: Partial<CustomFieldDef>) =>
  apiClient.put(`/system/custom-field/${id}`, body)
export const deleteCustomField = (id: number) => apiClient.delete(`/system/custom-field/${id}`)
export const getCustomFieldValues = (bizType: string, bizId: RecordId) =>
  apiClient.get<CustomFieldValues | null>('/system/custom-field/values', { params: { bizType, bizId } })
/**
 * The ids form the body, so a long list does not lengthen the address. The answer may be null, so
 * test it before looking up a record.
 */
export const batchCustomFieldValues = (bizType: string, ids: RecordId[]) =>
  apiClient.post<Record<string, CustomFieldValues> | null>('/system/custom-field/values/batch', ids, {
    params: { bizType },
  })
export const saveCustomFieldValues = (bizType: string, bizId: RecordId, values: CustomFieldValues) =>
  apiClient.put('/system/custom-field/values', values, { params: { bizType, bizId } })
