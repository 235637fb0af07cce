/*
 * Derives from one day's context and a given time what the employee can do next, how a punch would
 * be labelled and what stands in its way. Nothing here keeps state or reads the clock: the caller
 * passes the time in. The cut-off feeds the next action, and that feeds the label, so a change to
 * the cut-off shifts both, and the missing check-in too.
 */
import type { ClockContext, PunchAction, PunchAnomaly } from '@/api/hr/clock'
import { zonedDate, type ZonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

export type NextAction = PunchAction | 'DONE'

/**
 * A required start replaces the shift's own, so the cut-off and the lateness move with it: with
 * 13:00 required, 12:50 is in time although the shift began at 09:00.
 */
const startOf = ({ requiredStart, workDate, shift }: ClockContext) =>
  zonedDate(requiredStart || `${workDate} ${shift?.startTime}`)

const endOf = ({ requiredEnd, workDate, shift }: ClockContext) =>
  zonedDate(requiredEnd || `${workDate} ${shift?.endTime}`)

/** An hour after the start it is too late to clock in; a rest day has no start, and the server's word counts. */
function isPastCutOff(context: ClockContext, now: ZonedDate): boolean {
  const { workDate, workingDay, shift } = context
  // Only an explicit false makes a rest day here; an unset workingDay still goes by the shift.
  if (workingDay === false || !workDate || !shift?.startTime) return context.nextAction === 'CHECK_OUT'
  const start = startOf(context)
  return start.isValid() && !now.isBefore(start.add(1, 'hour'))
}

export function nextActionOf(context: ClockContext, now: ZonedDate): NextAction {
  const { leaveCovered, attendance, nextAction } = context
  // These end the day whatever the time. After them a recorded check-in outweighs the clock, and
  // only without one does the cut-off decide: for a start at 09:00, 09:59:59 gives CHECK_IN and
  // 10:00:00 gives CHECK_OUT.
  if (leaveCovered || attendance?.checkOut || nextAction === 'DONE') return 'DONE'
  return attendance?.checkIn || isPastCutOff(context, now) ? 'CHECK_OUT' : 'CHECK_IN'
}

export function isCheckInMissing(context: ClockContext, now: ZonedDate): boolean {
  const { workingDay, leaveCovered, attendance } = context
  // An unset workingDay counts as no working day here, so nothing is reported missing.
  if (!workingDay || leaveCovered || attendance?.checkIn) return false
  // A check-out without a check-in is a gap at any hour, even before the cut-off.
  return Boolean(attendance?.checkOut) || isPastCutOff(context, now)
}

export function isCheckInLate({ attendance }: ClockContext): boolean {
  if (!attendance?.checkIn) return false
  // Either sign is enough: the minutes may be absent while the status already says late.
  return Number(attendance.lateMinutes) > 0 || ['LATE', 'LATE_EARLY'].includes(attendance.status ?? '')
}

/** Only labels the button: the server's precheck decides. */
export function previewPunchAnomaly(context: ClockContext, now: ZonedDate): PunchAnomaly | null {
  const { workDate, workingDay, shift } = context
  const action = nextActionOf(context, now)
  if (action === 'DONE') return null
  if (workingDay === false) return 'REST_DAY'
  if (!workDate || !shift?.startTime || !shift.endTime) return null

  const start = startOf(context)
  let end = endOf(context)
  if (!start.isValid() || !end.isValid()) return null
  // An end at or before the start belongs to the next day: 22:00 to 06:00 ends on the morning
  // after the work date.
  if (!end.isAfter(start)) end = end.add(1, 'day')
  // Missing, unreadable or negative flex counts as none.
  const flex = Math.max(Number(shift.flexMinutes) || 0, 0)
  // Fractions of a second are dropped, so the whole second of the limit is still in time.
  const second = now.startOf('second')
  if (action === 'CHECK_IN') return second.isAfter(start.add(flex, 'minute')) ? 'LATE' : null
  return second.isBefore(end.subtract(flex, 'minute')) ? 'EARLY' : null
}

export const needsConditions = ({ policy }: ClockContext): boolean =>
  Boolean(policy?.locationRequired || policy?.wifiRequired)

export const isFaceBlocked = ({ policy, faceEnrolled, faceAvailable }: ClockContext): boolean =>
  Boolean(policy?.faceRequired) && !(faceEnrolled && faceAvailable)

/** Why no punch can succeed wherever the employee stands; empty when one may. */
export function blockingReasonOf(context: ClockContext, wifiReady: boolean): string {
  const { allowed, reason, faceEnrolled, policy } = context
  // The server's refusal comes first, then the face, then the Wi-Fi; the first that applies is the
  // one told.
  if (!allowed) return reason || translate('hrClock.notAvailable')
  if (isFaceBlocked(context)) {
    return reason || translate(faceEnrolled ? 'hrClock.faceEngineUnavailable' : 'hrClock.faceEnrollFirst')
  }
  return policy?.wifiRequired && !wifiReady ? translate('hrClock.wifiDetectionAppRequired') : ''
}

/** Everything that a check of the conditions depends on: when this changes, its verdict is void. */
export function readinessKeyOf(context: ClockContext, action: NextAction): string {
  const { workDate, allowed, faceEnrolled, faceAvailable, shift, policy } = context
  // Compared as text, so a reloaded context with equal values leaves the verdict standing although
  // it is a new object. Attendance isn't part of it and counts only through the action.
  return JSON.stringify([
    [workDate, action, allowed, faceEnrolled, faceAvailable, shift],
    [policy?.id, policy?.updateTime, policy?.faceRequired],
    [policy?.locationRequired, policy?.sites, policy?.maxAccuracyMeters],
    [policy?.wifiRequired, policy?.wifiAccessPoints],
  ])
}
