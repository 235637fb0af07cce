import { apiClient, type PageQuery, type PageResult } from '@/api/client'

export interface EquipmentStopPayload {
  equipmentId: number
  /** Sent as "YYYY-MM-DDTHH:mm:ss", answered with a blank in place of the T. */
  startTime: string
  endTime: string
  /** Dictionary mes_stop_reason */
  reason: string
  remark: string | null
}

export interface EquipmentStop extends EquipmentStopPayload {
  id: number
  equipmentCode: string
  equipmentName: string
  hours: number
  /** Set when the server recorded the stop from a maintenance order. */
  maintenanceId?: number | null
  maintenanceNo?: string | null
  createByName?: string | null
}

export interface EquipmentStopQuery extends PageQuery {
  equipmentId?: number | null
  reason?: string
  beginDate?: string
  endDate?: string
}

export const listEquipmentStops = (query: EquipmentStopQuery) =>
  apiClient.get<PageResult<EquipmentStop>>('/mes/equipment-stop', { params: query })

export const createEquipmentStop = (body: EquipmentStopPayload) => apiClient.post('/mes/equipment-stop', body)

export const updateEquipmentStop = (id: number, body: EquipmentStopPayload) =>
  apiClient.put(`/mes/equipment-stop/${id}`, body)

export const deleteEquipmentStop = (id: number) => apiClient.delete(`/mes/equipment-stop/${id}`)
