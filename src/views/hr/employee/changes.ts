/*
 * Decides which kinds of change an employee's status allows, and puts a recorded change into one
 * line of text.
 */
import type { Employee, EmployeeChange } from '@/api/hr/employee'
import { EmployeeChangeType, EmployeeStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { formatMoney } from '@/utils/number'

/**
 * REGULAR needs somebody on probation; the other types need somebody who has not left. An employee
 * on probation can therefore also be transferred.
 */
export const mayChange = ({ status }: Employee, type: EmployeeChangeType): boolean =>
  type === EmployeeChangeType.REGULAR ? status === EmployeeStatus.PROBATION : status !== EmployeeStatus.LEFT

/**
 * Empty texts become a dash as well as null: no department and the position Clerk give "- /
 * Clerk".
 */
const place = (dept?: string | null, position?: string | null) => `${dept || '-'} / ${position || '-'}`

export function describeEmployeeChange(change: EmployeeChange): string {
  const { fromDeptName, fromPositionName, toDeptName, toPositionName, fromSalary, toSalary } = change
  switch (change.type) {
    case EmployeeChangeType.ENTRY:
      return translate('hr.employee.entryDesc', { dept: toDeptName ?? '', position: toPositionName ?? '' })
    case EmployeeChangeType.TRANSFER:
      return `${place(fromDeptName, fromPositionName)} → ${place(toDeptName, toPositionName)}`
    case EmployeeChangeType.SALARY:
      return translate('hr.employee.salaryDesc', { from: formatMoney(fromSalary), to: formatMoney(toSalary) })
    // Types without a wording of their own show the recorded reason, or an empty text when there
    // is none.
    default:
      return change.reason ?? ''
  }
}
