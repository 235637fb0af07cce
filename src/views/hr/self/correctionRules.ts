/*
 * Decides what is missing from a day's attendance and whether a request to correct it makes sense.
 * Calendar days and the clock go in on one side, and offers and marks come out. On the other side
 * a correction context becomes preset times, the user edits them, and timesFault judges them
 * through askedTimes, which also shapes what is sent. Nothing here keeps state, and dates are
 * compared as YYYY-MM-DD text, whose order is that of the calendar.
 */
import type { ClockContext } from '@/api/hr/clock'
import type { CorrectionContext } from '@/api/hr/correction'
import type { SelfCalendarDay } from '@/api/hr/self'
import { AttendanceStatus } from '@/enums'
import { zonedDate } from '@/utils/date'
import { DATE_TIME } from '@/utils/hr/attendance'

export type MissingMark = 'both' | 'in' | 'out'

export interface CorrectionTimes {
  changeIn: boolean
  changeOut: boolean
  checkIn: string
  checkOut: string
}

type Clock = Partial<Pick<ClockContext, 'serverTime' | 'workDate' | 'checkInMissing' | 'checkOutMissing'>>

/** Today's punches may still come, so their lack is nothing to correct yet. */
export function needsCorrection(
  { date, absent, attendance, workday }: SelfCalendarDay,
  today: string,
): boolean {
  if (date > today) return false
  // An existing attendance record decides by its status, even today, so a late arrival can be
  // corrected at once. Without a record, only a past working day qualifies.
  return absent || (attendance ? attendance.status !== AttendanceStatus.NORMAL : workday && date < today)
}

/** By date. The clock knows best about the work date under way. */
export function missingPunchMarks(days: SelfCalendarDay[], clock: Clock): Record<string, MissingMark> {
  const today = clock.serverTime?.slice(0, 10) ?? ''
  // Without a proper server date nothing can be told from the future, so no day is marked.
  if (!/^\d{4}-\d\d-\d\d$/.test(today)) return {}

  // Gives the pair [check-in lacks, check-out lacks]. An empty array leaves both undefined, which
  // means no mark.
  function lacks({ date, absent, attendance }: SelfCalendarDay): boolean[] {
    // This has to come before the test for today: a night shift begun on the 13th is still under
    // way at 07:00 on the 14th, and the calendar may already call the 13th absent.
    if (date === clock.workDate) return [clock.checkInMissing === true, clock.checkOutMissing === true]
    if (date === today) return []
    if (absent) return [true, true]
    return attendance?.status === AttendanceStatus.MISSING ? [!attendance.checkIn, !attendance.checkOut] : []
  }

  const marks: Record<string, MissingMark> = {}
  for (const day of days.filter(({ date }) => date && date <= today)) {
    const [checkIn, checkOut] = lacks(day)
    if (checkIn || checkOut) marks[day.date] = checkIn && checkOut ? 'both' : checkIn ? 'in' : 'out'
  }
  return marks
}

/**
 * Cuts the seconds, so 09:00:40 becomes 09:00:00. Empty or unreadable input gives '', which
 * timesFault takes as a time not filled in.
 */
export function toMinuteText(time: string | null | undefined): string {
  const date = zonedDate(time || null)
  return date.isValid() ? date.startOf('minute').format(DATE_TIME) : ''
}

/** The missing punches are ticked and take the shift's times. */
export const presetTimes = (context: CorrectionContext): CorrectionTimes => ({
  changeIn: !context.originalCheckIn,
  changeOut: !context.originalCheckOut,
  checkIn: toMinuteText(context.originalCheckIn || context.suggestedCheckIn),
  checkOut: toMinuteText(context.originalCheckOut || context.suggestedCheckOut),
})

/**
 * An unticked side is undefined, while a ticked side without a valid time is ''. timesFault relies
 * on that difference.
 */
export const askedTimes = ({ changeIn, changeOut, checkIn, checkOut }: CorrectionTimes) => ({
  checkIn: changeIn ? toMinuteText(checkIn) : undefined,
  checkOut: changeOut ? toMinuteText(checkOut) : undefined,
})

/** The message key of what is wrong with the times, if anything is. */
export function timesFault(times: CorrectionTimes, context: CorrectionContext): string | undefined {
  const { originalCheckIn, originalCheckOut } = context
  if (!times.changeIn && !times.changeOut) return 'hrCorrection.selectDirection'
  const asked = askedTimes(times)
  if (asked.checkIn === '' || asked.checkOut === '') return 'hrCorrection.timeRequired'
  // The defaults fill in only for undefined, so an unticked side keeps its original punch and the
  // order is checked against the times the day would end up with.
  const { checkIn = originalCheckIn, checkOut = originalCheckOut } = asked
  // When one side has no time at all there is nothing to compare, and a correction of the other
  // side alone may pass.
  if (checkIn && checkOut && !zonedDate(checkOut).isAfter(checkIn)) return 'hrCorrection.timeOrder'
  return checkIn === originalCheckIn && checkOut === originalCheckOut ? 'hrCorrection.unchanged' : undefined
}
