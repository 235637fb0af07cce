/*
 * Lists, sums up and corrects attendance, and supplies payroll with the monthly figures. Daily
 * records are not read from a table but derived through scheduleOf for each employee and date,
 * between the day the books begin and today. Entries made by hand are checked in enterByHand and
 * stored with writeEntry, after which the next read takes them into account. Staff are looked up
 * through seenBy in the routes, which limits them to those the caller may see.
 */
import type {
  AttendancePayload,
  AttendanceRecord,
  AttendanceSummaryRow,
} from '../../../src/api/hr/attendance.ts'
import type { PunchLog } from '../../../src/api/hr/clock.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { addDays, day, isDate } from '../../clock.ts'
import { isWithinDept, seenBy } from '../../dataScope.ts'
import { booksBegin } from '../../history.ts'
import { defineModule, type BizRule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { rule } from '../system/rules.ts'
import { timeGroup } from './menuGroups.ts'
import { attendanceAsked } from './payInputs.ts'
import {
  checkTimes,
  datesBetween,
  datesOfMonth,
  monthAttendance,
  readPeriod,
  scheduleOf,
} from './schedule.ts'
import { employeeNames, employeeRemoving, employees, isEmployedOn } from './staff.ts'
import { entryOf, leaves, punchLogs, readRecordId, writeEntry } from './timeBook.ts'

/**
 * Builds one multiplier setting. The default is text, and the payroll listener turns the value
 * into a number before multiplying.
 */
const overtimeRate = (key: string, label: BizRule['label'], defaultValue: string): BizRule => ({
  key,
  label,
  defaultValue,
  module: ['薪酬', 'Pay'],
  type: 'DECIMAL',
  min: 1,
  max: 10,
  scale: 2,
})

/**
 * Shared by the record list and the summary, so both understand the keyword and the department
 * filter alike. A department includes those below it.
 */
function employeesAsked(call: Call) {
  const { db, query } = call
  return seenBy(call)(employees).rows.filter(
    ({ empNo, name, deptId }) =>
      isFound(query.keyword, empNo, name) &&
      (!query.deptId || isWithinDept(db, deptId, Number(query.deptId))),
  )
}

function recordsAsked(call: Call): AttendanceRecord[] {
  const { db, query } = call
  // A missing limit falls back to the date itself, which makes that comparison true. Limits
  // outside the books or in the future simply add no days.
  const dates = datesBetween(db(booksBegin).date, day()).filter(
    (date) => date >= (query.beginDate || date) && date <= (query.endDate || date),
  )
  // Schedule and names are prepared once per employee, not again for each date.
  const staff = employeesAsked(call).map(({ id }) => ({
    dayOn: scheduleOf(db, id),
    names: employeeNames(db, id),
  }))
  // The newest day comes first, with the staff in the same order within each day. Days without
  // attendance, or with another status than the one asked for, yield an empty list and vanish.
  return dates.toReversed().flatMap((date) =>
    staff.flatMap(({ dayOn, names }) => {
      const { attendance } = dayOn(date)
      return attendance && (!query.status || attendance.status === query.status)
        ? { ...attendance, ...names }
        : []
    }),
  )
}

function enterByHand(call: Call<AttendancePayload>): void {
  const { db, body } = call
  const { employeeId, workDate, remark, checkIn = null } = body
  const employee = seenBy(call)(employees).get(employeeId)
  // The format is tested first, since the comparisons that follow are between texts and mean
  // something for real dates alone.
  if (!isDate(workDate) || workDate > day() || workDate < db(booksBegin).date) {
    throw new Refusal('该日期不能补录考勤', 'Attendance cannot be entered for this date')
  }
  // Being visible to the caller is not enough: the employee must have been employed on that very
  // day.
  if (!isEmployedOn(employee, workDate)) throw new Refusal('该日期员工不在职', 'Not employed on this date')
  if (!remark?.trim()) throw new Refusal('请填写补录说明', 'Enter an explanation')
  // Both times come on the work date, also the morning on which a night shift ends, or a long day that is put right.
  const { requiredStart, shift } = scheduleOf(db, employee.id)(workDate)
  const lastOut = entryOf(db, employee.id, workDate)?.checkOut ?? ''
  // A shift that ends at or before its start time runs past midnight. The second test covers a day
  // shift whose stored check-out already lies on the next date.
  const mayEndNextDay = shift.endTime <= shift.startTime || lastOut.slice(0, 10) > workDate
  let checkOut = body.checkOut ?? null
  // For a shift from 22:00 to 06:00 on 2026-03-18, a check-out sent as 2026-03-18 06:05:00 is
  // earlier than the check-in at 21:55, so it becomes 2026-03-19 06:05:00. Without a check-in the
  // required start serves for comparison. On an ordinary day shift the time is left as sent, for
  // checkTimes to judge.
  if (checkOut && mayEndNextDay && checkOut < (checkIn ?? requiredStart)) {
    checkOut = addDays(workDate, 1) + checkOut.slice(10)
  }
  checkTimes(workDate, { checkIn, checkOut })
  // The source marks the entry as made by hand, and the remark keeps the explanation demanded
  // above.
  writeEntry(db, employee.id, workDate, { checkIn, checkOut, source: 'MANUAL', remark })
}

export default defineModule({
  name: 'hr',

  menus: {
    '/hr': [
      timeGroup({
        id: 8201,
        name: ['考勤管理', 'Attendance'],
        path: 'attendance',
        component: 'hr/attendance/index',
        icon: 'FieldTimeOutlined',
        perms: 'hr:attendance:list',
        roles: ['hr'],
        buttons: {
          'hr:attendance:edit': ['补录与删除', 'Enter and delete'],
          'hr:attendance:approve': ['补卡审批', 'Review corrections'],
          'hr:attendance:config': ['班次与规则', 'Shifts and rules'],
        },
      }),
    ],
  },

  rules: [
    overtimeRate('hr.overtimeWorkdayRate', ['工作日加班倍数', 'Overtime rate on working days'], '1.5'),
    overtimeRate('hr.overtimeRestDayRate', ['休息日加班倍数', 'Overtime rate on rest days'], '2'),
    overtimeRate('hr.overtimeHolidayRate', ['法定节假日加班倍数', 'Overtime rate on public holidays'], '3'),
  ],

  listeners: [
    attendanceAsked.listen(({ db }, { employeeId, period, month }) => {
      // Answers by filling the month object it was handed. Early departures are added to the late
      // count, and leave of a kind that did not occur counts as 0.
      const worked = monthAttendance(db, employeeId, period)
      const { workday, restDay, holiday } = worked.paidOvertime
      // Zero hours return at once, without reading the rule. With rates of 1.5 and 2, 10 hours on
      // working days and 4 on rest days make 14 overtime hours but 15 + 8 = 23 paid hours.
      const weighted = (hours: number, key: string) => hours && hours * Number(rule(db, key))
      Object.assign(month, {
        monthDays: worked.monthDays,
        shouldDays: worked.shouldDays,
        absentDays: worked.absentDays,
        lateCount: worked.lateCount + worked.earlyCount,
        personalHours: worked.leaveHours.PERSONAL ?? 0,
        sickHours: worked.leaveHours.SICK ?? 0,
        overtimeHours: workday + restDay + holiday,
        overtimePayHours:
          weighted(workday, 'hr.overtimeWorkdayRate') +
          weighted(restDay, 'hr.overtimeRestDayRate') +
          weighted(holiday, 'hr.overtimeHolidayRate'),
      } satisfies typeof month)
    }),
    employeeRemoving.listen(({ db }, { id, name }) => {
      // Looks through every day since the books began, because one entry is enough to keep the
      // employee.
      const hasWorked = datesBetween(db(booksBegin).date, day()).some((date) => entryOf(db, id, date))
      if (hasWorked || db(leaves).rows.some(({ employeeId }) => employeeId === id)) {
        throw new Refusal(`${name}已有考勤或请假记录，不能删除`, `${name} has attendance or leave records`)
      }
    }),
  ],

  routes({ db, get, post, del }) {
    const reading = { perm: 'hr:attendance:list' }
    const changing = { perm: 'hr:attendance:edit' }

    // The full list is built first and then cut to the page asked for.
    get('/hr/attendance', (call) => toPage(recordsAsked(call), call.query), reading)
    get<AttendanceSummaryRow[]>(
      '/hr/attendance/summary',
      (call) => {
        const period = readPeriod(call.query.period)
        // Days before the books begin or after today do not count, so someone who joins later this
        // month is not listed yet.
        const dates = datesOfMonth(period).filter((date) => date >= db(booksBegin).date && date <= day())
        return employeesAsked(call)
          .filter((employee) => dates.some((date) => isEmployedOn(employee, date)))
          .map(({ id }) => ({ employeeId: id, ...employeeNames(db, id), ...monthAttendance(db, id, period) }))
      },
      reading,
    )
    get<PunchLog[]>(
      '/hr/attendance/:id/punches',
      (call) => {
        // The result is not used: the lookup is there to stop callers who may not see this
        // employee. The record id itself carries the employee and the date.
        seenBy(call)(employees).get(readRecordId(call.id).employeeId)
        return db(punchLogs).rows.filter(({ recordId }) => recordId === call.id)
      },
      reading,
    )
    post('/hr/attendance', enterByHand, changing)
    del(
      '/hr/attendance/:ids',
      (call) => {
        // Record ids are split into employee and date, as the stored entry is addressed by these
        // two. Sight is checked for each id, not just the first.
        for (const { employeeId, workDate } of call.ids.map(readRecordId)) {
          seenBy(call)(employees).get(employeeId)
          if (!entryOf(db, employeeId, workDate)) throw new NotFound()
          // Passing null in place of an entry takes the stored one away.
          writeEntry(db, employeeId, workDate, null)
        }
      },
      changing,
    )
  },
})
