// The one calculation of who had to work when, and how it went. Clock, calendar, summary and payroll all read it.
import type { DayAttendance, MonthAttendance } from '../../../src/api/hr/attendance.ts'
import type { PunchLog } from '../../../src/api/hr/clock.ts'
import type { ShiftTerms } from '../../../src/api/hr/shift.ts'
import { Refusal } from '../../answers.ts'
import { addDays, day, firstDayOf, isDate, now } from '../../clock.ts'
import { booksBegin } from '../../history.ts'
import { round2 } from '../../money.ts'
import type { Database } from '../../state.ts'
import { holidays, restPatternOn, shiftsOf, weekdayOf } from './shifts.ts'
import { instances } from '../workflow/engine.ts'
import { employees, isEmployedOn, type StoredEmployee } from './staff.ts'
import {
  entryOf,
  leaves,
  punchLogs,
  recordIdOf,
  writeEntry,
  type Entry,
  type StoredLeave,
} from './timeBook.ts'

/**
 * What is expected of an employee on one date, before any punch is looked at. scheduleOf adds how
 * the day went.
 */
interface PlannedDay {
  date: string
  shift: ShiftTerms
  /**
   * By holiday calendar and rest pattern alone; whether the person was employed then enters with
   * isDue.
   */
  workingDay: boolean
  holidayName: string | null
  /**
   * The name alone does not tell: a calendar entry that makes a day a WORKDAY can carry one too.
   */
  isPublicHoliday: boolean
  /** The shift's start and end, less what approved leave takes off them. */
  requiredStart: string
  /**
   * Lies on the next date for a shift that runs past midnight. Both bounds are full date and time
   * strings, so they compare as text.
   */
  requiredEnd: string
  leaveCovered: boolean
  /** At work, but where nobody can clock in. */
  onTrip: boolean
  /** Approved and pending applications, each with this day's share of its hours. */
  leaves: Pick<StoredLeave, 'id' | 'kind' | 'type' | 'hours' | 'status'>[]
}

export interface WorkDay extends PlannedDay {
  /** A working day within the employment. */
  isDue: boolean
  /**
   * Null as long as the day has no entry.
   */
  attendance: DayAttendance | null
  checkInMissing: boolean
  checkOutMissing: boolean
  /**
   * The day is over without any entry, as opposed to one of two punches missing.
   */
  absent: boolean
}

/** So many minutes after the start nobody clocks in any more, and after an overnight shift's end nobody out. */
const CHECK_IN_WINDOW = 60
/**
 * An overnight shift that ends at 06:00 thus takes a check-out until 10:00.
 */
const CHECK_OUT_WINDOW = 240

const secondOfDay = (time: string) =>
  Number(time.slice(11, 13)) * 3600 + Number(time.slice(14, 16)) * 60 + Number(time.slice(17, 19))

/** Payroll's history asks thousands of times, nearly always within one day: that needs no parsing of dates. */
export function minutesBetween(from: string, to: string): number {
  const [first, last] = [from.slice(0, 10), to.slice(0, 10)]
  const days = first === last ? 0 : Date.parse(last) - Date.parse(first)
  // A bare date parses as midnight UTC, so the days come out whole whatever the local clock does.
  // From 22:00 to 06:00 the next day: 1440 + (21600 - 79200) / 60 = 480. The result is negative if
  // the second time is the earlier one.
  return days / 60_000 + (secondOfDay(to) - secondOfDay(from)) / 60
}

/**
 * Both ends are included; a last date before the first gives an empty list.
 */
export function datesBetween(first: string, last: string): string[] {
  const dates: string[] = []
  for (let date = first; date <= last; date = addDays(date, 1)) dates.push(date)
  return dates
}

export function datesOfMonth(period: number): string[] {
  const month = firstDayOf(period).slice(0, 8)
  // Date.UTC counts months from 0, so the period's month names the following one, and day 0 steps
  // back to the last day before it: 202402 asks for (2024, 2, 0), which is 29 February.
  const length = new Date(Date.UTC(Math.floor(period / 100), period % 100, 0)).getUTCDate()
  return Array.from({ length }, (_, index) => month + String(index + 1).padStart(2, '0'))
}

/** Minutes late and early; 0 within the grace, and where nothing was required. */
export function deviationOf(plan: PlannedDay, { checkIn, checkOut }: Partial<Entry>) {
  const isRequired = plan.workingDay && !plan.leaveCovered && !plan.onTrip
  // The grace is a threshold and is not deducted: with 10 flex minutes, 10 minutes late count as
  // 0, but 10.5 count as 11.
  const beyondGrace = (minutes: number) =>
    isRequired && minutes > plan.shift.flexMinutes ? Math.ceil(minutes) : 0
  return {
    lateMinutes:
      checkIn && checkIn > plan.requiredStart ? beyondGrace(minutesBetween(plan.requiredStart, checkIn)) : 0,
    earlyMinutes:
      checkOut && checkOut < plan.requiredEnd ? beyondGrace(minutesBetween(checkOut, plan.requiredEnd)) : 0,
  }
}

/** By the requests that were approved. */
function tripsOf(db: Database, { userId }: StoredEmployee): (date: string) => boolean {
  const trips = db(instances).rows.filter(
    ({ processKey, startUserId, status }) =>
      processKey === 'business_trip' && startUserId === userId && status === 'APPROVED',
  )
  return (date) =>
    trips.some(({ formData }) => {
      // Counts calendar days from 0, days off included: a trip of 3 days from the 10th covers the
      // 10th to the 12th. An unreadable begin date gives NaN, which fails both comparisons, so it
      // covers no day.
      const daysAway = (Date.parse(date) - Date.parse(String(formData.beginDate))) / 86_400_000
      return daysAway >= 0 && daysAway < Number(formData.days)
    })
}

/**
 * Reads applications, trips and holidays once and returns a function for the single date, which
 * keeps a whole month cheap. That makes it a snapshot: after leave has been approved, a new one
 * has to be built.
 */
function planOf(db: Database, employeeId: number): (date: string) => PlannedDay {
  const employee = db(employees).get(employeeId)
  const [shiftOn, isOnTrip] = [shiftsOf(db, employee), tripsOf(db, employee)]
  const calendar = new Map(db(holidays).rows.map((holiday) => [holiday.holidayDate, holiday]))

  function isWorkingDay(date: string): boolean {
    // The calendar goes before the week: a listed day is worked if its type is WORKDAY and is off
    // with any other type.
    if (calendar.has(date)) return calendar.get(date)!.type === 'WORKDAY'
    const weekday = weekdayOf(date)
    // Day 0 is off, 1 to 5 are worked, and 6 is worked only where the rest pattern ends in SINGLE.
    return weekday === 6 ? restPatternOn(shiftOn(date), date).endsWith('SINGLE') : weekday > 0
  }

  const applications = db(leaves)
    .rows.filter((each) => each.employeeId === employeeId && ['APPROVED', 'APPROVING'].includes(each.status))
    .map((each) => {
      const [first, last] = [each.startTime.slice(0, 10), each.endTime.slice(0, 10)]
      // Leave is shared among its working days: 24 hours over five dates with two days off make 3
      // days of 8. Any other kind belongs wholly to its first date. Leave without a working day
      // has no dates, so the division by 0 never reaches a plan.
      const dates = each.kind === 'LEAVE' ? datesBetween(first, last).filter(isWorkingDay) : [first]
      return { ...each, dates, hours: each.hours / dates.length }
    })

  return (date) => {
    const shift = shiftOn(date)
    const own = applications.filter(({ dates }) => dates.includes(date))
    const granted = own.filter(({ kind, status }) => kind === 'LEAVE' && status === 'APPROVED')
    let requiredStart = `${date} ${shift.startTime}:00`
    // An end that is not later than the start by the clock falls on the next date: 22:00 to 06:00.
    let requiredEnd = `${shift.endTime > shift.startTime ? date : addDays(date, 1)} ${shift.endTime}:00`
    // Each leave moves one bound at most. On a shift from 09:00 to 18:00, leave from 09:00 to
    // 12:00 moves the start to 12:00, and leave from 15:00 moves the end there. Leave that spans
    // the shift pushes the start up to the end or past it, which makes the day covered. Leave in
    // the middle moves neither and counts only through its hours.
    for (const { startTime, endTime } of granted) {
      if (startTime <= requiredStart && endTime > requiredStart) requiredStart = endTime
      else if (endTime >= requiredEnd && startTime < requiredEnd) requiredEnd = startTime
    }
    return {
      date,
      shift,
      workingDay: isWorkingDay(date),
      holidayName: calendar.get(date)?.name ?? null,
      isPublicHoliday: calendar.get(date)?.type === 'HOLIDAY',
      requiredStart,
      requiredEnd,
      leaveCovered:
        requiredStart >= requiredEnd || granted.reduce((sum, { hours }) => sum + hours, 0) >= shift.workHours,
      onTrip: isOnTrip(date),
      leaves: own.map(({ id, kind, type, hours, status }) => ({ id, kind, type, hours, status })),
    }
  }
}

/** Whether no punch can come any more. */
function isOver({ date, requiredEnd }: PlannedDay, time: string): boolean {
  // A day stays open until midnight, however early its shift ends.
  if (date >= time.slice(0, 10)) return false
  // After midnight a day whose required end lies on its own date is over at once, including an
  // overnight shift that leave cut short before midnight. Otherwise the check-out window still
  // runs.
  return requiredEnd.startsWith(date) || minutesBetween(requiredEnd, time) > CHECK_OUT_WINDOW
}

function hoursWorked({ checkIn, checkOut }: Entry): number {
  const hours = checkIn && checkOut ? minutesBetween(checkIn, checkOut) / 60 : 0
  // More than 5 hours lose one, and the result has one decimal: 09:00 to 18:00 gives 8, 5.5 hours
  // give 4.5, exactly 5 stay 5. A single punch gives 0.
  return Math.round((hours > 5 ? hours - 1 : hours) * 10) / 10
}

/** The employee's day for any date. */
export function scheduleOf(db: Database, employeeId: number): (date: string) => WorkDay {
  const employee = db(employees).get(employeeId)
  const planOn = planOf(db, employeeId)
  // Taken once, so that all dates asked of this schedule are judged against the same moment.
  const time = now()
  const firstKept = db(booksBegin).date
  return (date) => {
    const plan = planOn(date)
    const entry = entryOf(db, employeeId, date)
    const isDue = plan.workingDay && isEmployedOn(employee, date)
    // Before the books begin no punches are expected, so those days are neither missing nor
    // absent.
    const isRequired = isDue && !plan.leaveCovered && !plan.onTrip && date >= firstKept
    // A check-in is missing as soon as there is a check-out without one, or 60 minutes after the
    // required start: for 09:00, from 10:00 on. For a coming day the minutes are negative, so
    // nothing is missing yet.
    const checkInMissing =
      isRequired &&
      !entry?.checkIn &&
      (Boolean(entry?.checkOut) || minutesBetween(plan.requiredStart, time) >= CHECK_IN_WINDOW)
    const checkOutMissing = isRequired && !entry?.checkOut && isOver(plan, time)
    const { lateMinutes, earlyMinutes } = deviationOf(plan, entry ?? {})
    const punctuality = lateMinutes
      ? earlyMinutes
        ? 'LATE_EARLY'
        : 'LATE'
      : earlyMinutes
        ? 'EARLY'
        : 'NORMAL'
    // A missing punch outranks lateness in the status, but the minutes are kept beside it.
    const attendance: DayAttendance | null = entry && {
      id: recordIdOf(employeeId, date),
      employeeId,
      workDate: date,
      lateMinutes,
      earlyMinutes,
      workHours: hoursWorked(entry),
      status: checkInMissing || checkOutMissing ? 'MISSING' : punctuality,
      ...entry,
    }
    // checkOutMissing already says that attendance was required and the day is over, so only the
    // lack of an entry has to be added.
    const absent = !entry && checkOutMissing
    return Object.assign(plan, { isDue, attendance, checkInMissing, checkOutMissing, absent })
  }
}

/** The day that a punch made now belongs to: yesterday while its overnight shift lasts. */
export function currentWorkDay(db: Database, employeeId: number): WorkDay {
  const dayOn = scheduleOf(db, employeeId)
  const yesterday = dayOn(day(-1))
  // A rest day has shift times in its plan too. Without this test, a rest day on an overnight
  // shift would draw in a punch made the next morning.
  const hasWorked = yesterday.workingDay || yesterday.attendance
  return hasWorked && !isOver(yesterday, now()) ? yesterday : dayOn(day())
}

/** Writes an admitted punch into the day's record and into the log, as of now. */
export function bookPunch(
  db: Database,
  employeeId: number,
  workDate: string,
  log: Omit<PunchLog, 'id' | 'punchTime'>,
): DayAttendance {
  // One reading of the clock serves both the record and the log, so their times agree.
  const punchTime = now()
  const before = entryOf(db, employeeId, workDate)
  // An existing entry covers the defaults, so a check-out keeps the check-in before it. A repeated
  // punch of the same kind replaces the earlier time in the record, while the log gets a row for
  // each.
  const entry: Entry = { checkIn: null, checkOut: null, source: 'CLOCK', remark: null, ...before }
  entry[log.action === 'CHECK_IN' ? 'checkIn' : 'checkOut'] = punchTime
  writeEntry(db, employeeId, workDate, entry)
  db(punchLogs).insert({ ...log, punchTime, recordId: recordIdOf(employeeId, workDate) })
  // Built anew after the write, so lateness and status include this punch. The entry exists by
  // now, so the attendance is not null.
  return scheduleOf(db, employeeId)(workDate).attendance!
}

export function monthAttendance(db: Database, employeeId: number, period: number) {
  const days = datesOfMonth(period).map(scheduleOf(db, employeeId))
  const count = (test: (each: WorkDay) => unknown) => days.filter(test).length
  const leaveHours: Record<string, number> = {}
  const paidOvertime = { workday: 0, restDay: 0, holiday: 0 }
  let [overtimeHours, absentDays] = [0, 0]
  for (const { leaves: applications, workingDay, isPublicHoliday, absent, shift } of days) {
    let hoursOff = 0
    for (const { kind, type, hours, status } of applications) {
      if (status !== 'APPROVED') continue
      if (kind === 'LEAVE') {
        hoursOff += hours
        // Rounded at each addition, because shares such as 20 / 3 hours are unrounded.
        leaveHours[type!] = round2((leaveHours[type!] ?? 0) + hours)
      } else {
        overtimeHours += hours
        // All approved overtime enters the total above, but only the type PAY is split by kind of
        // day. The holiday is asked first, as a public holiday is no working day and would
        // otherwise land in restDay.
        if (type === 'PAY')
          paidOvertime[isPublicHoliday ? 'holiday' : workingDay ? 'workday' : 'restDay'] += hours
      }
    }
    // Approved leave shortens the absence: 2 hours off on an 8-hour shift leave 0.75 of a day. It
    // stays above 0, because leave for the full hours makes the day covered and so not absent.
    if (absent) absentDays += 1 - hoursOff / shift.workHours
  }
  // A due day on a trip counts as actual without a punch, but only up to today.
  const figures: MonthAttendance = {
    monthDays: count(({ workingDay }) => workingDay),
    shouldDays: count(({ isDue }) => isDue),
    actualDays: count(
      ({ isDue, attendance, onTrip, date }) => isDue && (attendance || (onTrip && date <= day())),
    ),
    lateCount: count(({ attendance }) => attendance?.lateMinutes),
    earlyCount: count(({ attendance }) => attendance?.earlyMinutes),
    missingCount: count(({ attendance }) => attendance?.status === 'MISSING'),
    absentDays: round2(absentDays),
    overtimeHours,
  }
  // A month has at least 28 dates, so the first day exists; its shift gives the hours for the
  // whole month.
  return { ...figures, leaveHours, paidOvertime, dayHours: days[0]!.shift.workHours }
}

/**
 * The pattern checks the clock part and the length; whether the first ten characters are a real
 * date is left to isDate.
 */
export const isDateTime = (value: unknown): value is string =>
  typeof value === 'string' &&
  /^.{10} ([01]\d|2[0-3])(:[0-5]\d){2}$/.test(value) &&
  isDate(value.slice(0, 10))

/** The month that a request names. */
export function readPeriod(text: string | undefined): number {
  // Accepts 200001 to 209912. A missing text counts as empty and is refused as well.
  if (!/^20\d\d(0[1-9]|1[0-2])$/.test(text ?? '')) throw new Refusal('请选择月份', 'Select a month')
  return Number(text)
}

/** Refuses times that cannot be those of the work date. */
export function checkTimes(
  workDate: string,
  { checkIn, checkOut }: Pick<Entry, 'checkIn' | 'checkOut'>,
): void {
  const times = [checkIn, checkOut].filter((time) => time !== null)
  if (!times.length) throw new Refusal('请至少填写上班或下班时间', 'Enter at least the start or the end time')
  // Compared as text, a time sorts after its own bare date. For 2025-03-10 this admits 2025-03-10
  // 00:00:00 to 2025-03-11 23:59:59, which leaves room for overnight shifts.
  if (!times.every((time) => isDateTime(time) && time > workDate && time < addDays(workDate, 2))) {
    throw new Refusal('打卡时间应在考勤日期当天或次日', 'The times must lie on the work date or the next day')
  }
  // Equal times are refused too; with only one time given there is nothing to compare.
  if (checkIn && checkOut && checkOut <= checkIn) {
    throw new Refusal('下班时间必须晚于上班时间', 'Check-out must be later than check-in')
  }
}
