import type { AxiosRequestConfig } from 'axios'
import type { FormFieldType, WorkflowRecordAction, WorkflowStatus } from '@/enums'
import { apiClient, type PageQuery, type PageResult } from '../client'
import type { FlowNode, NodeStatusMap, ProcessFormField } from './model'

/** A value of the business document that was submitted for approval. */
export interface BusinessField {
  field: string
  label: string
  value?: unknown
  type?: FormFieldType | null
  /** The dictionary that labels the value. */
  dictType?: string | null
}

export interface ApprovalRecord {
  action: WorkflowRecordAction
  nodeName: string
  userId?: number | null
  userName?: string | null
  time?: string | null
  comment?: string | null
}

/** One run of a process, as the lists show it. */
export interface ApprovalInstance {
  id: string
  name?: string | null
  processName: string
  category?: string | null
  status: WorkflowStatus
  /** The nodes now waiting. */
  currentNodes?: string | null
  startUserName?: string | null
  startTime: string
  endTime?: string | null
}

export interface ApprovalInstanceDetail extends Omit<ApprovalInstance, 'category' | 'currentNodes'> {
  processKey: string
  startUserId: number
  /** Empty for requests that were started from a process form. */
  business?: BusinessField[] | null
  form?: ProcessFormField[] | null
  /** What the initiator entered, by field key. */
  formData?: Record<string, unknown> | null
  records: ApprovalRecord[]
  flow?: FlowNode | null
  nodeStatus?: NodeStatusMap | null
  /** The task that the signed-in user may handle now. */
  todoTaskId?: string | null
  /** The signed-in user may withdraw the request. */
  cancelable?: boolean | null
}

export interface InstanceQuery extends PageQuery {
  name?: string
  status?: WorkflowStatus
}

/** A process that the signed-in user may start. */
export interface StartableModel {
  modelKey: string
  name: string
  category?: string | null
  icon?: string | null
  remark?: string | null
  /** Only in the answer for a single model. */
  form?: ProcessFormField[] | null
  flow?: FlowNode | null
}

const instancePath = (id: string | number) => `/workflow/instance/${encodeURIComponent(id)}`

export const listStartModels = () => apiClient.get<StartableModel[]>('/workflow/start/models')

export const getStartModel = (modelKey: string) =>
  apiClient.get<StartableModel>(`/workflow/start/models/${encodeURIComponent(modelKey)}`)

export const startInstance = (body: { modelKey: string; formData: Record<string, unknown> }) =>
  apiClient.post('/workflow/instance', body)

export const listMyInstances = (params: InstanceQuery) =>
  apiClient.get<PageResult<ApprovalInstance>>('/workflow/instance/mine', { params })

export const listInstances = (params: InstanceQuery) =>
  apiClient.get<PageResult<ApprovalInstance>>('/workflow/instance', { params })

export const getInstance = (id: string | number, config?: AxiosRequestConfig) =>
  apiClient.get<ApprovalInstanceDetail>(instancePath(id), config)

export const cancelInstance = (id: string, reason?: string) =>
  apiClient.post(`${instancePath(id)}/cancel`, { reason })

export const terminateInstance = (id: string, reason: string) =>
  apiClient.post(`${instancePath(id)}/terminate`, { reason })
