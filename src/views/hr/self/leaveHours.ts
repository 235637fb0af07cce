/*
 * Calculates how many hours a leave or overtime application should propose, and tells whether an
 * application can still be cancelled. The estimate needs an ordered range, the number of working
 * days for a leave, and the rules for day length and lunch.
 */
import type { LeaveApplication, LeaveRules } from '@/api/hr/leave'
import { LeaveKind, LeaveStatus } from '@/enums'
import { zonedDate } from '@/utils/date'

export type TimeRange = [start: string, end: string]

export const DEFAULT_LEAVE_RULES: LeaveRules = { dayHours: 8, lunchThreshold: 5, lunchBreak: 1 }

/**
 * Compares the ends as text, which works while both have the same date-time format. Equal ends are
 * not ordered, so an empty span gets no estimate.
 */
export const isOrdered = (range?: TimeRange | null): range is TimeRange =>
  Boolean(range?.[0] && range[1] > range[0])

const toHalfHours = (hours: number) => Math.round(hours * 2) / 2

/** The length to propose; a leave has none until its working days are known. */
export function leaveHoursEstimate(
  kind: LeaveKind,
  range: TimeRange | null | undefined,
  workdays: number | undefined,
  { dayHours, lunchThreshold, lunchBreak }: LeaveRules,
): number | null {
  if (!isOrdered(range)) return null
  const [start, end] = [zonedDate(range[0]), zonedDate(range[1])]
  const span = end.diff(start, 'minute') / 60
  if (kind === LeaveKind.OVERTIME) return toHalfHours(span)
  if (workdays === undefined) return null
  // A leave over several days counts whole days whatever its clock times: 14:00 to 10:00 the next
  // day, both working days, is 2 × 8 = 16. No working days give 0, not the minimum below.
  if (!workdays || !start.isSame(end, 'day')) return workdays * dayHours
  const worked = toHalfHours(span > lunchThreshold ? span - lunchBreak : span)
  // At least half an hour and at most one day: 08:00 to 20:00 is 11 hours after lunch and is cut
  // to 8.
  return Math.min(Math.max(worked, 0.5), dayHours)
}

/**
 * A pending application can be cancelled at any time, an approved one only until it starts.
 */
export const canCancelLeave = ({
  status,
  startTime,
}: Pick<LeaveApplication, 'status' | 'startTime'>): boolean =>
  status === LeaveStatus.APPROVING ||
  (status === LeaveStatus.APPROVED && zonedDate(startTime).isAfter(zonedDate()))
