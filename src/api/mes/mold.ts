import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { MoldStatus } from '@/enums'

export interface MoldPayload {
  code: string
  name: string
  /** Dictionary mes_mold_type */
  moldType: string
  spec: string | null
  cavities: number
  /** In shots, like `usedCount`. */
  designLife: number | null
  /** In percent of the design life. */
  warnRatio: number
  usedCount: number
  location: string | null
  productIds: number[]
  remark: string | null
}

export interface MoldRecord extends MoldPayload {
  id: number
  status: MoldStatus
  /** Where it is while it is issued. */
  woNo?: string | null
  equipmentName?: string | null
  /** Joined by "、", in the order of the ids. */
  productNames?: string | null
}

export interface MoldLogEntry {
  id: number
  logDate: string
  action: string
  woNo?: string | null
  equipmentName?: string | null
  shots?: number | null
  remark?: string | null
  createByName?: string | null
  createTime?: string
}

export interface WorkOrderMold extends Pick<
  MoldRecord,
  'id' | 'code' | 'name' | 'cavities' | 'designLife' | 'usedCount'
> {
  /** Where it is mounted. */
  equipmentId?: number | null
}

export type MoldAction = 'issue' | 'return' | 'repair' | 'repaired' | 'scrap'

export interface MoldActionPayload {
  /** Required for an issue. */
  woId: number | null
  equipmentId: number | null
  date: string
  location: string | null
  remark: string | null
}

export interface MoldQuery extends PageQuery {
  keyword?: string
  moldType?: string
  status?: MoldStatus
  /** Only those near the end of their life. */
  warn?: true
}

export const listMolds = (query: MoldQuery) =>
  apiClient.get<PageResult<MoldRecord>>('/mes/mold', { params: query })

export const getMold = (id: number) => apiClient.get<MoldRecord>(`/mes/mold/${id}`)

export const listMoldLogs = (id: number) => apiClient.get<MoldLogEntry[]>(`/mes/mold/${id}/logs`)

export const listWorkOrderMolds = (woId: number) => apiClient.get<WorkOrderMold[]>(`/mes/mold/by-wo/${woId}`)

export const createMold = (body: MoldPayload) => apiClient.post('/mes/mold', body)

export const updateMold = (id: number, body: MoldPayload) => apiClient.put(`/mes/mold/${id}`, body)

export const deleteMold = (id: number) => apiClient.delete(`/mes/mold/${id}`)

export const applyMoldAction = (id: number, action: MoldAction, body: MoldActionPayload) =>
  apiClient.post(`/mes/mold/${id}/${action}`, body)
