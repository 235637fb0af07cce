/*
 * Covers both sides of time recording: users keep their own entries under /pm/my/timesheet, and
 * reviewers page through entries and decide on them under /pm/timesheet. A TimesheetPayload goes
 * out with neither user nor status, and both come back in TimesheetEntry.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { TimesheetStatus } from '@/enums'

export interface TimesheetPayload {
  projectId: number
  taskId: number | null
  workDate: string
  hours: number
  content: string | null
}

export interface TimesheetEntry extends TimesheetPayload {
  id: number
  projectCode: string
  projectName: string
  taskName?: string | null
  userId: number
  userName: string
  status: TimesheetStatus
  rejectReason?: string | null
  /** Once approved. */
  cost?: number | null
  costRate?: number | null
  approveBy?: number | null
  approveByName?: string | null
  approveTime?: string | null
}

export interface TimesheetQuery extends PageQuery {
  projectId?: number | null
  userId?: number | null
  status?: TimesheetStatus
  beginDate?: string
  endDate?: string
}

/**
 * The approved flag selects the variant: { ids, approved: false } doesn't compile without a
 * reason. One decision covers the whole list of ids, so approving some entries and rejecting
 * others takes two calls.
 */
export type TimesheetReview = { ids: number[] } & ({ approved: true } | { approved: false; reason: string })

export interface TimesheetSaved {
  /**
   * A save that succeeds can still carry a warning. The answer itself may be null too, so read it
   * as saved?.warning.
   */
  warning?: string | null
}

export const listTimesheets = (query: TimesheetQuery) =>
  apiClient.get<PageResult<TimesheetEntry>>('/pm/timesheet', { params: query })

/** Answers the number of entries changed. */
export const reviewTimesheets = (body: TimesheetReview) =>
  apiClient.post<number>('/pm/timesheet/review', body)

/**
 * Both dates are required here because the answer is a plain array without paging; the range is
 * what bounds it.
 */
export const listMyTimesheet = (range: { beginDate: string; endDate: string }) =>
  apiClient.get<TimesheetEntry[]>('/pm/my/timesheet', { params: range })

export const createMyTimesheet = (body: TimesheetPayload) =>
  apiClient.post<TimesheetSaved | null>('/pm/my/timesheet', body)

export const updateMyTimesheet = (id: number, body: TimesheetPayload) =>
  apiClient.put<TimesheetSaved | null>(`/pm/my/timesheet/${id}`, body)

export const deleteMyTimesheet = (id: number) => apiClient.delete(`/pm/my/timesheet/${id}`)
