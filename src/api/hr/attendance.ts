/*
 * Lists and records attendance by employee and day, and summarises it for a period. The day
 * records come in pages, but the summary is one plain array. Names sit in a type of their own that
 * both kinds of row mix in, which keeps them out of the payload picked from the day record.
 */
import type { AttendanceStatus } from '@/enums'
import { apiClient, idPath, type PageQuery, type PageResult } from '../client'

export interface EmployeeNames {
  employeeName: string
  empNo?: string | null
  deptName?: string | null
}

/** One employee's punches of one work date. */
export interface DayAttendance {
  id: number
  employeeId: number
  workDate: string
  checkIn: string | null
  checkOut: string | null
  lateMinutes: number
  earlyMinutes: number
  workHours: number
  status: AttendanceStatus
  source: 'CLOCK' | 'MANUAL'
  remark: string | null
}

export type AttendanceRecord = DayAttendance & EmployeeNames

/**
 * Late and early minutes, hours, status and source are left out, so they cannot be entered through
 * this type; they come back on the record.
 */
export type AttendancePayload = Pick<
  DayAttendance,
  'employeeId' | 'workDate' | 'checkIn' | 'checkOut' | 'remark'
>

/**
 * Has no paging fields; listAttendanceRecords adds them by intersection with PageQuery.
 */
export interface AttendanceQuery {
  keyword?: string
  deptId?: number | null
  status?: string
  beginDate?: string
  endDate?: string
}

export interface MonthAttendance {
  /** The month's working days, and those of them within the employment. */
  monthDays: number
  shouldDays: number
  actualDays: number
  lateCount: number
  earlyCount: number
  missingCount: number
  absentDays: number
  /** By leave type. */
  leaveHours?: Record<string, number | undefined> | null
  overtimeHours: number
}

export interface AttendanceSummaryRow extends MonthAttendance, EmployeeNames {
  employeeId: number
}

export interface AttendanceSummaryQuery {
  /**
   * A plain number here, not the Period type that the finance calls use.
   */
  period: number
  deptId?: number | null
  keyword?: string
}

export const listAttendanceRecords = (params: AttendanceQuery & PageQuery) =>
  apiClient.get<PageResult<AttendanceRecord>>('/hr/attendance', { params })

export const listAttendanceSummary = (params: AttendanceSummaryQuery) =>
  apiClient.get<AttendanceSummaryRow[]>('/hr/attendance/summary', { params })

export const createAttendanceRecord = (body: AttendancePayload) => apiClient.post('/hr/attendance', body)

export const deleteAttendanceRecords = (ids: number | number[]) =>
  apiClient.delete(`/hr/attendance/${idPath(ids)}`)
