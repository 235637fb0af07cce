// What payroll asks of the other parts of the company.
import { defineSignal } from '../../signals.ts'

export interface WorkedMonth {
  /** The month's working days, and those of them on which the employee was employed. */
  monthDays: number
  shouldDays: number
  absentDays: number
  /** Late arrivals and early leaves. */
  lateCount: number
  personalHours: number
  sickHours: number
  /** The overtime that is paid, and the same with each hour multiplied by its day's factor. */
  overtimeHours: number
  overtimePayHours: number
}

/** `month` comes as full attendance from Monday to Friday; time keeping writes in what it knows. */
export const attendanceAsked = defineSignal<{ employeeId: number; period: number; month: WorkedMonth }>()

/** Whoever pays commission adds what no other payroll has taken, by user id. */
export const commissionAsked = defineSignal<{
  payroll: { id: number; period: number }
  amounts: Map<number, number>
}>()
