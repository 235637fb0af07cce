import { LeaveKind } from '@/enums'
import { zonedDate } from '../date'
import { translate } from '../i18n'

export const DATE_TIME = 'YYYY-MM-DD HH:mm:ss'

export const withWeekday = (date: string): string =>
  `${date} ${translate(`hr.attendance.week.${zonedDate(date).day()}`)}`

/** The line below an employee's name. */
export const employeeNote = (row: { empNo?: string | null; deptName?: string | null }): string =>
  `${row.empNo ?? ''} · ${row.deptName || '-'}`

/** The dictionary that names an application's `type`. */
export const leaveTypeDict = (kind: LeaveKind) =>
  kind === LeaveKind.OVERTIME ? 'hr_overtime_comp' : 'hr_leave_type'

/** What a failure says, or the text of this key. */
export const failureText = (error: unknown, key: string): string =>
  (error as Error | undefined)?.message || translate(key)
