// What the signed-in user may read of their own employment.
import type { TrainingStatus } from '@/enums'
import { apiClient, type PageQuery, type PageResult } from '../client'
import type { DayAttendance, MonthAttendance } from './attendance'
import type { Employee } from './employee'
import type { LeaveApplication } from './leave'
import type { Payslip } from './payroll'
import type { Appraisal } from './perf'

/**
 * The balances and counts are plain numbers even for an account without an employee, so only
 * `employee` needs a null check.
 */
export interface SelfProfile {
  /** Empty for an account without an employee record. */
  employee?: Employee | null
  annualDays: number
  /**
   * Used days stand beside the total: with 10 annual days and 4 used, 6 remain.
   */
  annualUsedDays: number
  compensatoryHours: number
  trainingHours: number
  /** Appraisals that wait for the user's self-assessment, and for the user as their reviewer. */
  pendingSelf: number
  pendingReviews: number
}

export interface SelfCalendarDay {
  date: string
  workday: boolean
  holidayName?: string | null
  absent: boolean
  /**
   * Just the parts of a day's attendance that a calendar needs, tied to the source type so that a
   * change there shows up here.
   */
  attendance?: Pick<DayAttendance, 'checkIn' | 'checkOut' | 'status'> | null
  leaves?: Pick<LeaveApplication, 'id' | 'kind' | 'type' | 'hours' | 'status'>[] | null
}

/**
 * The same shape as the month figures used elsewhere in attendance, under a name for this use.
 */
export type SelfAttendanceSummary = MonthAttendance

export interface SelfTraining {
  id: number
  trainingTitle: string
  category?: string | null
  startDate?: string | null
  hours?: number | null
  trainingStatus: TrainingStatus
  /**
   * May arrive as a boolean or a number, so test its truth rather than compare it with `true` or
   * 1.
   */
  attended?: boolean | number | null
  score?: number | null
  /** 1 or 0; empty when it wasn't judged. */
  passed?: number | null
}

export const getSelfProfile = () => apiClient.get<SelfProfile>('/hr/self/profile')

export const getSelfCalendar = (period: number) =>
  apiClient.get<SelfCalendarDay[]>('/hr/self/calendar', { params: { period } })

export const getSelfSummary = (period: number) =>
  apiClient.get<SelfAttendanceSummary>('/hr/self/summary', { params: { period } })

/**
 * Payslips and trainings come as whole arrays, whereas the appraisal lists below are paged.
 */
export const listSelfPayslips = () => apiClient.get<Payslip[]>('/hr/self/payslips')

export const listSelfTrainings = () => apiClient.get<SelfTraining[]>('/hr/self/trainings')

export const listSelfAppraisals = (params: PageQuery) =>
  apiClient.get<PageResult<Appraisal>>('/hr/self/appraisals', { params })

/**
 * Returns the same type as `listSelfAppraisals`, but for those the user reviews rather than those
 * about the user.
 */
export const listSelfReviews = (params: PageQuery) =>
  apiClient.get<PageResult<Appraisal>>('/hr/self/reviews', { params })
