import { apiClient } from '@/api/client'
import type { WorkOrderStatus } from '@/enums'

/** In hours. */
export interface CapacityUse {
  load: number
  capacity: number
}

export interface CapacityOperation {
  opId: number
  woId: number
  woNo: string
  woStatus: WorkOrderStatus
  seq: number
  opName: string
  planStart: string | null
  planEnd: string | null
  /** Still to work. */
  hours: number
}

export interface CapacityLoadRow extends CapacityUse {
  workCenterId: number
  code: string
  name: string
  days: (CapacityUse & { date: string })[]
  ops: CapacityOperation[]
}

export interface CapacityCalendarPayload {
  /** 0 for the whole factory. */
  workCenterId: number
  calDate: string
  /** Per resource; 0 is a day off. */
  hours: number
  remark: string | null
}

export interface CapacityCalendarEntry extends CapacityCalendarPayload {
  id: number
}

/** Both days are included. */
interface DayRange {
  from: string
  to: string
}

export const getCapacityLoad = (query: DayRange & { workCenterId?: number }) =>
  apiClient.get<CapacityLoadRow[]>('/mes/capacity/load', { params: query })

export const scheduleWorkOrder = (woId: number) => apiClient.post(`/mes/capacity/schedule/${woId}`)

/** Answers how many were scheduled. */
export const scheduleAllWorkOrders = () => apiClient.post<number>('/mes/capacity/schedule-all')

export const listCapacityCalendar = (query: DayRange) =>
  apiClient.get<CapacityCalendarEntry[]>('/mes/capacity/calendar', { params: query })

/** Replaces the setting of the same work centre and day. */
export const saveCapacityCalendar = (body: CapacityCalendarPayload) =>
  apiClient.post('/mes/capacity/calendar', body)

export const deleteCapacityCalendar = (id: number) => apiClient.delete(`/mes/capacity/calendar/${id}`)
