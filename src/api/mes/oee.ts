import { apiClient } from '@/api/client'

/** Fractions from 0 to 1; null where there is nothing to compute them from. */
export interface OeeRatios {
  availability: number | null
  performance: number | null
  quality: number | null
  oee: number | null
}

export interface OeeRow extends OeeRatios {
  equipmentId: number
  equipmentCode: string
  equipmentName: string
  workCenterName?: string | null
  calendarHours: number
  plannedStopHours: number
  plannedHours: number
  runHours: number
  downtimeHours: number
  idealHours: number
  goodQty: number
  scrapQty: number
}

export interface OeeDetail {
  total: OeeRow
  days: (OeeRatios & { date: string })[]
  /** Hours by stop reason. */
  downtime: Record<string, number>
}

export interface OeeRange {
  beginDate: string
  endDate: string
}

export const listEquipmentOee = (query: OeeRange & { workCenterId?: number | null }) =>
  apiClient.get<OeeRow[]>('/mes/oee', { params: query })

export const getEquipmentOee = (equipmentId: number, range: OeeRange) =>
  apiClient.get<OeeDetail>(`/mes/oee/${equipmentId}`, { params: range })
