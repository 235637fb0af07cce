import type { EtlTriggerType } from '@/enums'
import { apiClient, type PageQuery, type PageResult } from '../client'

export type FactSet = 'sales' | 'purchase' | 'inventory' | 'production' | 'finance' | 'hr' | 'crm' | 'project'

/** With the number of rows of each fact set. */
export interface EtlStatus extends Partial<Record<FactSet, number>> {
  running: boolean
  lastSuccess?: string | null
  /** The days that have a stock snapshot. */
  snapshots?: number
}

export interface EtlRun {
  id: number
  startTime: string
  endTime?: string | null
  triggerType: EtlTriggerType
  status: 'RUNNING' | 'SUCCESS' | 'FAILED'
  /** Such as "sales=120,purchase=45". */
  rowCounts?: string | null
  message?: string | null
  createByName?: string | null
}

export const getEtlStatus = () => apiClient.get<EtlStatus>('/bi/etl/status')
export const listEtlLogs = (params: PageQuery & { status?: string }) =>
  apiClient.get<PageResult<EtlRun>>('/bi/etl/logs', { params })
/** The answer comes when the run has ended. */
export const runEtl = () => apiClient.post<EtlRun>('/bi/etl/run', undefined, { timeout: 180_000 })
