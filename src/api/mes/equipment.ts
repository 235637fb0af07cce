import { apiClient, idPath, type PageQuery, type PageResult, type Switchable } from '@/api/client'
import type { EquipmentStatus } from '@/enums'

export interface EquipmentPayload {
  code: string
  name: string
  model: string | null
  workCenterId: number | null
  location: string | null
  purchaseDate: string | null
  status: EquipmentStatus
  maintainCycleDays: number | null
  lastMaintainDate: string | null
  remark: string | null
}

export interface Equipment extends EquipmentPayload {
  id: number
  workCenterName?: string | null
  nextMaintainDate?: string | null
}

export type EquipmentOption = Pick<Equipment, 'id' | 'code' | 'name' | 'workCenterId'> & Switchable

export interface EquipmentQuery extends PageQuery {
  keyword?: string
  status?: EquipmentStatus
  workCenterId?: number | null
  /** Maintenance is due within so many days. */
  dueDays?: number
}

export const listEquipment = (query: EquipmentQuery) =>
  apiClient.get<PageResult<Equipment>>('/mes/equipment', { params: query })

export const getEquipment = (id: number) => apiClient.get<Equipment>(`/mes/equipment/${id}`)

export const createEquipment = (body: EquipmentPayload) => apiClient.post('/mes/equipment', body)

export const updateEquipment = (id: number, body: EquipmentPayload) =>
  apiClient.put(`/mes/equipment/${id}`, body)

export const deleteEquipment = (ids: number | number[]) => apiClient.delete(`/mes/equipment/${idPath(ids)}`)

export const listEquipmentOptions = () => apiClient.get<EquipmentOption[]>('/mes/equipment/options')
