/*
 * Describes the columns of the employee table: what a cell shows, what stands below it and what an
 * export takes from it. Where one cell shows several facts, exportAs splits them into separate
 * columns for the file. The list is made anew on each call, because it depends on the kind of
 * screen and on the callback that opens an employee.
 */
import type { Employee } from '@/api/hr/employee'
import type { TableColumn } from '@/composables/useTable'
import { EmployeeStatus } from '@/enums'
import { formatGender } from '@/utils/hr/hr'
import { translate } from '@/utils/i18n'
import { personRoles } from '@/utils/person'

/** A phone keeps the first column in place by itself. */
export const employeeColumns = (
  isMobile: boolean,
  open: TableColumn<Employee>['open'],
): TableColumn<Employee>[] => [
  {
    title: translate('hr.employee.employee'),
    dataIndex: 'name',
    width: 130,
    open,
    fixed: !isMobile && 'left',
    // Number and gender share the second line on screen; exportAs gives each a column of its own.
    below: ({ empNo, gender }) => `${empNo} · ${formatGender(gender)}`,
    exportAs: [
      { title: translate('hr.employee.employee'), dataIndex: 'name' },
      { title: translate('hr.employee.empNo'), dataIndex: 'empNo' },
      { title: translate('hr.employee.gender'), exportValue: ({ gender }) => formatGender(gender) },
    ],
  },
  {
    title: translate('hr.employee.deptRole'),
    dataIndex: 'deptName',
    width: 130,
    // The dash is for the screen; the exported column names deptName without this render.
    render: (name: string | null) => name || '-',
    below: ({ roleNames }) => personRoles({ roleNames }, '-'),
    exportAs: [
      { title: translate('common.field.dept'), dataIndex: 'deptName' },
      {
        title: translate('hr.employee.roles'),
        // Passes an empty text where the cell on screen passes a dash, so the two differ for an
        // employee without roles.
        exportValue: ({ roleNames }) => personRoles({ roleNames }, ''),
      },
    ],
  },
  { title: translate('hr.employee.empType'), dataIndex: 'empType', width: 95, dict: 'hr_emp_type' },
  {
    title: translate('hr.employee.employmentStatus'),
    dataIndex: 'status',
    width: 110,
    dict: 'hr_emp_status',
    below: statusDate,
    belowTitle: translate('common.field.description'),
  },
  { title: translate('hr.employee.entryDate'), dataIndex: 'entryDate', width: 105 },
  { title: translate('common.field.phone'), dataIndex: 'phone', width: 115 },
  { title: translate('hr.employee.education'), dataIndex: 'education', width: 85, dict: 'hr_education' },
  {
    title: translate('hr.employee.accountStatus'),
    key: 'account',
    width: 100,
    // Without a login the empty userId itself is the result, so that neither enabled nor disabled
    // is claimed. With one, a truthy accountStatus counts as enabled.
    exportValue: ({ userId, accountStatus }) =>
      userId && translate(accountStatus ? 'common.status.enabled' : 'common.status.disabled'),
  },
]

/**
 * Picks the date that matters for the status: the regular date during probation, with a dash while
 * none is set, and the leaving date for somebody who has left. Any other status gives false
 * instead of a text.
 */
function statusDate({ status, regularDate, leaveDate }: Employee) {
  if (status === EmployeeStatus.PROBATION)
    return translate('hr.employee.regularOn', { date: regularDate ?? '-' })
  return status === EmployeeStatus.LEFT && translate('hr.employee.leftOn', { date: leaveDate })
}
