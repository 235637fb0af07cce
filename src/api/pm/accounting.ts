import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { ProjectStatus } from '@/enums'
import type { Period } from '@/utils/fin/period'

export interface ProjectAccounting {
  projectId: number
  code: string
  name: string
  customerName?: string | null
  status: ProjectStatus
  /** Actual and planned completion, in percent. */
  progress: number
  plannedRate: number
  /** With and without tax. */
  contractAmount: number
  contractNet: number
  revenue: number
  laborCost: number
  expenseCost: number
  actualCost: number
  budget: number
  grossProfit: number
  /** In percent. */
  grossMargin?: number | null
  billed: number
  received: number
  /** Planned and earned value, the schedule and cost indexes, and the estimate at completion. */
  pv?: number | null
  ev?: number | null
  spi?: number | null
  cpi?: number | null
  eac?: number | null
}

export interface MonthlyCostRow {
  period: Period
  labor: number
  expense: number
}

export interface RevenueRecognitionRow {
  period: Period
  laborCost: number
  expenseCost: number
  /** In percent. */
  completionRate?: number | null
  revenue: number
  cost: number
  voucherNo?: string | null
}

export const listProjectAccounting = (query: PageQuery & { keyword?: string; status?: ProjectStatus }) =>
  apiClient.get<PageResult<ProjectAccounting>>('/pm/accounting', { params: query })

/** Null while the project has no figures. */
export const getProjectAccounting = (projectId: number) =>
  apiClient.get<ProjectAccounting | null>(`/pm/accounting/${projectId}`)

export const listAccountingMonthly = (projectId: number) =>
  apiClient.get<MonthlyCostRow[]>(`/pm/accounting/${projectId}/monthly`)

export const listAccountingRevenue = (projectId: number) =>
  apiClient.get<RevenueRecognitionRow[]>(`/pm/accounting/${projectId}/revenue`)

/** Answers the number of vouchers generated. */
export const closeProjectAccounting = (period: Period) =>
  apiClient.post<number>('/pm/accounting/close', { period })
