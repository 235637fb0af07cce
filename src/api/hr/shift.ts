import type { HolidayType } from '@/enums'
import { apiClient, idPath } from '../client'

/** The alternating patterns say how the week of saving is. */
export type RestPattern = 'DOUBLE' | 'SINGLE' | 'ALTERNATING_SINGLE' | 'ALTERNATING_DOUBLE'

export interface ShiftTerms {
  name: string
  /** "HH:mm"; an end before the start lies on the next day. */
  startTime: string
  endTime: string
  flexMinutes: number
  workHours: number
  restPattern: RestPattern
}

export interface Shift extends ShiftTerms {
  id: number
  isDefault: number
  /** The pattern as it reads for this week. */
  currentRestPattern?: RestPattern | null
}

export interface ShiftPayload extends ShiftTerms {
  isDefault: number
  /** The first day on which a change applies. */
  effectiveDate?: string | null
}

export interface HolidayDay {
  id: number
  holidayDate: string
  type: HolidayType
  name: string
}

export type HolidayPayload = Omit<HolidayDay, 'id'>

export const listShifts = () => apiClient.get<Shift[]>('/hr/shift')

export const createShift = (body: ShiftPayload) => apiClient.post('/hr/shift', body)

export const updateShift = (id: number, body: ShiftPayload) => apiClient.put(`/hr/shift/${id}`, body)

export const deleteShift = (id: number) => apiClient.delete(`/hr/shift/${id}`)

export const listHolidays = (year: number) => apiClient.get<HolidayDay[]>('/hr/holiday', { params: { year } })

export const createHoliday = (body: HolidayPayload) => apiClient.post('/hr/holiday', body)

export const updateHoliday = (id: number, body: HolidayPayload) => apiClient.put(`/hr/holiday/${id}`, body)

export const deleteHolidays = (ids: number | number[]) => apiClient.delete(`/hr/holiday/${idPath(ids)}`)
