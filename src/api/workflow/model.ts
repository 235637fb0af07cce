import type { FormFieldType } from '@/enums'
import type { FlowNode, ProcessDesign, ProcessFormField } from '@/utils/workflow/design'
import { apiClient, idPath, type PageQuery, type PageResult } from '../client'

export type {
  Assignee,
  ConditionRule,
  FlowBranch,
  FlowNode,
  NodeRunStatus,
  NodeStatusMap,
  ProcessDesign,
  ProcessFormField,
} from '@/utils/workflow/design'

/** A value that a business document hands to the process it starts. */
export interface BusinessVariable {
  field: string
  label: string
  type: FormFieldType
  dictType?: string | null
  options?: string[] | null
}

export interface ProcessModel {
  id: number
  modelKey: string
  name: string
  category?: string | null
  icon?: string | null
  sort: number
  remark?: string | null
  /** The latest published version; none while the model was never published. */
  version?: number | null
  /** 1 enabled, 0 disabled. */
  status: number
  designed: boolean
  deployTime?: string | null
  updateTime?: string | null
  /** Any of the next three marks a built-in process, bound to one kind of business document. */
  builtIn?: boolean | null
  businessName?: string | null
  business?: { name: string; variables: BusinessVariable[] } | null
  /** The design, only in the answer for a single model. */
  form?: ProcessFormField[] | null
  flow?: FlowNode | null
}

export type ProcessModelBody = Pick<
  ProcessModel,
  'modelKey' | 'name' | 'category' | 'icon' | 'sort' | 'remark'
>

export interface ProcessModelQuery extends PageQuery {
  name?: string
  category?: string
}

export const listProcessModels = (params: ProcessModelQuery) =>
  apiClient.get<PageResult<ProcessModel>>('/workflow/model', { params })

export const getProcessModel = (id: number) => apiClient.get<ProcessModel>(`/workflow/model/${id}`)

export const createProcessModel = (body: ProcessModelBody) => apiClient.post('/workflow/model', body)

export const updateProcessModel = (id: number, body: ProcessModelBody) =>
  apiClient.put(`/workflow/model/${id}`, body)

export const saveProcessDesign = (id: number, design: ProcessDesign) =>
  apiClient.put(`/workflow/model/${id}/design`, design)

/** Publishes the stored design and answers the new version. */
export const deployProcessModel = (id: number) => apiClient.post<number>(`/workflow/model/${id}/deploy`)

export const setProcessModelStatus = (id: number, status: number) =>
  apiClient.put(`/workflow/model/${id}/status`, { status })

export const deleteProcessModels = (ids: number | readonly number[]) =>
  apiClient.delete(`/workflow/model/${idPath(ids)}`)
