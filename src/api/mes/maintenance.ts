import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { MaintainStatus, MaintainType } from '@/enums'

export interface MaintenanceOrderPayload {
  equipmentId: number
  type: MaintainType
  content: string
  planDate: string
  /** A name, as typed. */
  handler?: string | null
}

export interface MaintenanceOutcome {
  result?: string | null
  cost?: number | null
  handler?: string | null
}

export interface MaintenanceOrder extends MaintenanceOrderPayload, MaintenanceOutcome {
  id: number
  orderNo: string
  equipmentCode: string
  equipmentName: string
  status: MaintainStatus
  startTime?: string | null
  finishTime?: string | null
  /** Minutes. */
  downtime?: number | null
}

export interface MaintenanceQuery extends PageQuery {
  keyword?: string
  type?: MaintainType
  status?: MaintainStatus
  equipmentId?: number | null
}

export const listMaintenanceOrders = (query: MaintenanceQuery) =>
  apiClient.get<PageResult<MaintenanceOrder>>('/mes/maintenance', { params: query })

export const createMaintenanceOrder = (body: MaintenanceOrderPayload) =>
  apiClient.post('/mes/maintenance', body)

export const startMaintenanceOrder = (id: number, body: Pick<MaintenanceOutcome, 'handler'>) =>
  apiClient.post(`/mes/maintenance/${id}/start`, body)

export const finishMaintenanceOrder = (id: number, body: MaintenanceOutcome) =>
  apiClient.post(`/mes/maintenance/${id}/finish`, body)

export const deleteMaintenanceOrders = (ids: number | number[]) =>
  apiClient.delete(`/mes/maintenance/${idPath(ids)}`)
