import type { LeaveKind, LeaveStatus } from '@/enums'
import { apiClient, type PageQuery, type PageResult } from '../client'
import type { EmployeeNames } from './attendance'

export interface LeavePayload {
  kind: LeaveKind
  /** The leave type, or how overtime is made up for. */
  type: string | null
  startTime: string
  endTime: string
  hours: number
  reason: string | null
}

export interface LeaveApplication extends LeavePayload, EmployeeNames {
  id: number
  leaveNo: string
  employeeUserId?: number | null
  status: LeaveStatus
  /** The approval that decides it; without one HR does. */
  flowInstanceId?: number | null
  approveBy?: number | null
  approveByName?: string | null
  approveTime?: string | null
  approveComment?: string | null
}

export interface LeaveQuery {
  keyword?: string
  kind?: string
  type?: string
  status?: string
  beginDate?: string
  endDate?: string
  /** Waits for a decision outside any approval process. */
  toDecide?: boolean
}

export interface LeaveDecision {
  approved: boolean
  comment: string | null
}

export interface LeaveRules {
  dayHours: number
  /** A span within one day that is longer than this loses the lunch break. */
  lunchThreshold: number
  lunchBreak: number
}

export const listLeaves = (params: LeaveQuery & PageQuery) =>
  apiClient.get<PageResult<LeaveApplication>>('/hr/leave', { params })

export const approveLeave = (id: number, body: LeaveDecision) =>
  apiClient.post(`/hr/leave/${id}/approve`, body)

export const getSelfLeaveRules = () => apiClient.get<LeaveRules>('/hr/self/leave-rules')

/** How many working days there are, both ends included. */
export const listSelfWorkdays = (params: { beginDate: string; endDate: string }) =>
  apiClient.get<number | null>('/hr/self/workdays', { params, silent: true })

export const listSelfLeaves = () => apiClient.get<LeaveApplication[]>('/hr/self/leave')

export const createSelfLeave = (body: LeavePayload) => apiClient.post('/hr/self/leave', body)

export const cancelSelfLeave = (id: number) => apiClient.post(`/hr/self/leave/${id}/cancel`)
