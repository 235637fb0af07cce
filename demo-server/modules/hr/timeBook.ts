// What is written down about working time: punches, manual entries, leave and overtime. `schedule.ts` judges it.
import type { DayAttendance } from '../../../src/api/hr/attendance.ts'
import type { PunchLog } from '../../../src/api/hr/clock.ts'
import type { LeaveApplication } from '../../../src/api/hr/leave.ts'
import { addDays, day } from '../../clock.ts'
import { limitSight } from '../../dataScope.ts'
import { booksBegin } from '../../history.ts'
import { defineState, defineTable, type Database } from '../../state.ts'
import { usualHolidays, weekdayOf } from './shifts.ts'
import { employees, ofEmployee } from './staff.ts'

/**
 * Either time can be null when a punch is missing; a day without any entry is a null in place of
 * the whole object.
 */
export type Entry = Pick<DayAttendance, 'checkIn' | 'checkOut' | 'source' | 'remark'>

export type StoredLeave = Omit<LeaveApplication, 'employeeName' | 'empNo' | 'deptName'> & {
  employeeId: number
}

export const punchLogs = defineTable<PunchLog & { recordId: number }>()

/** By record id; null for a record that was deleted. */
const entries = defineState(() => new Map<number, Entry | null>())

const DAY = 86_400_000
/**
 * The room for employee ids within a record id. An id of 100,000 or more would spill over into the
 * day.
 */
const EMPLOYEES = 100_000

/**
 * Packs day and employee into one number, so a record needs no stored row to have an id.
 * 2026-03-10 is day 20,522, which gives employee 27 the id 2052200027. The date must carry no
 * time, or the day would not be whole.
 */
export const recordIdOf = (employeeId: number, date: string): number =>
  (Date.parse(date) / DAY) * EMPLOYEES + employeeId

/**
 * Undoes `recordIdOf`: the remainder is the employee and the quotient the day, so 2052200027 leads
 * back to 27 and 2026-03-10.
 */
export const readRecordId = (id: number) => ({
  employeeId: id % EMPLOYEES,
  workDate: addDays('1970-01-01', Math.floor(id / EMPLOYEES)),
})

const leaveSeeds: [employeeId: number, daysAgo: number, type: string, reason: string][] = [
  [1, 45, 'ANNUAL', '陪家人出行'],
  [3, 40, 'ANNUAL', '回老家探亲'],
  [27, 36, 'PAY', '赶制出口订单'],
  [9, 33, 'SICK', '感冒发烧，遵医嘱休息'],
  [24, 30, 'TO_LEAVE', '固件版本发布'],
  [21, 26, 'ANNUAL', '孩子学校活动'],
  [12, 22, 'PAY', '装配线换型调试'],
  [15, 19, 'PERSONAL', '办理证件'],
  [3, 15, 'TO_LEAVE', '准备投标文件'],
  [1, 12, 'TO_LEAVE', '机房设备升级'],
  [27, 8, 'PAY', '月底赶工'],
  [19, 5, 'ANNUAL', '个人休息'],
]

/** The past as it was when the server started. Its thousands of ordinary days are worked out when asked for. */
const past = defineState(
  (db) => {
    // True for a make-up working day, false for a holiday.
    const special = new Map(usualHolidays().map(({ holidayDate, type }) => [holidayDate, type === 'WORKDAY']))
    const workdays = new Set<string>()
    for (let date = db(booksBegin).date; date < day(); date = addDays(date, 1)) {
      // The calendar goes before the weekday, and `??` lets its false stand. Sunday (0) and
      // Saturday (6) both leave 0 when divided by 6.
      if (special.get(date) ?? weekdayOf(date) % 6 > 0) workdays.add(date)
    }
    const applications = leaveSeeds.map(([employeeId, daysAgo, type, reason]) => {
      // The set keeps its dates in ascending order, so this finds the last working day on or
      // before the wanted one; a Sunday usually moves to the Friday.
      const date = [...workdays].findLast((workday) => workday <= day(-daysAgo))!
      return { employeeId, date, type, reason, isOvertime: ['PAY', 'TO_LEAVE'].includes(type) }
    })
    // Overtime adds to a day that was worked, so only real leave takes the punches away.
    const away = applications.filter((each) => !each.isOvertime)
    return {
      workdays,
      applications,
      daysOff: new Set(away.map(({ employeeId, date }) => recordIdOf(employeeId, date))),
      entryDates: new Map(db(employees).rows.map(({ id, entryDate }) => [id, entryDate])),
    }
  },
  { lasting: true },
)

/**
 * Each application is filed and approved on the day before it applies, which is also the date in
 * its number.
 */
export const leaves = defineTable<StoredLeave>((db) =>
  db(past).applications.map(({ employeeId, date, type, reason, isOvertime }) => ({
    leaveNo: `QJ${addDays(date, -1).replaceAll('-', '')}${String(employeeId).padStart(4, '0')}`,
    employeeId,
    kind: isOvertime ? 'OVERTIME' : 'LEAVE',
    type,
    startTime: `${date} ${isOvertime ? '18:30' : '09:00'}:00`,
    endTime: `${date} ${isOvertime ? '21:30' : '18:00'}:00`,
    hours: isOvertime ? 3 : 8,
    reason,
    status: 'APPROVED',
    approveBy: 22,
    approveByName: '毛艺',
    approveTime: `${addDays(date, -1)} 16:20:00`,
    createTime: `${addDays(date, -1)} 10:05:00`,
  })),
)

limitSight(leaves, ofEmployee)

function pastEntry(db: Database, employeeId: number, date: string, id: number): Entry | null {
  const { workdays, daysOff, entryDates } = db(past)
  // Somebody who was not in the table when `past` was built gets the date 9999 and therefore no
  // made-up history.
  if (!workdays.has(date) || daysOff.has(id) || date < (entryDates.get(employeeId) ?? '9999')) return null
  // A fixed number from 0 to 399 for each record: the same id gives the same punches whenever it
  // is asked for, so nothing has to be stored.
  const luck = Math.floor(Math.abs(Math.sin(id)) * 1e7) % 400
  if (luck === 0) return null
  // 1 to 8 arrive late, between 09:15 and 09:36; the rest between 08:35 and 08:58.
  const arrival = luck < 9 ? `09:${12 + luck * 3}` : `08:${35 + (luck % 24)}`
  // 9 to 11 leave early, between 17:27 and 17:33; 12 to 16 get no check-out at all below.
  const departure = luck >= 9 && luck < 12 ? `17:${luck * 3}` : `18:${10 + (luck % 37)}`
  const seconds = 10 + (luck % 50)
  return {
    checkIn: `${date} ${arrival}:${seconds}`,
    checkOut: luck >= 12 && luck < 17 ? null : `${date} ${departure}:${seconds}`,
    source: 'CLOCK',
    remark: null,
  }
}

export function entryOf(db: Database, employeeId: number, date: string): Entry | null {
  const id = recordIdOf(employeeId, date)
  const written = db(entries).get(id)
  // Undefined means that nothing was written, null that the record was deleted. Using `??` here
  // would bring deleted days back from the made-up past.
  return written === undefined ? pastEntry(db, employeeId, date, id) : written
}

export function writeEntry(db: Database, employeeId: number, date: string, entry: Entry | null): void {
  db(entries).set(recordIdOf(employeeId, date), entry)
}
