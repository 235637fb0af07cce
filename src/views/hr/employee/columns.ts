import type { Employee } from '@/api/hr/employee'
import type { TableColumn } from '@/composables/useTable'
import { EmployeeStatus } from '@/enums'
import { useUserStore } from '@/stores/user'
import { formatGender } from '@/utils/hr/hr'
import { translate } from '@/utils/i18n'
import { personRoles } from '@/utils/person'
import { RESET_PASSWORDS } from './accounts'

const ROW_RIGHTS = ['hr:employee:edit', 'hr:employee:change', 'hr:employee:remove', ...RESET_PASSWORDS]

/** A phone has no room for three columns that stay in place. */
export const employeeColumns = (isMobile: boolean): TableColumn<Employee>[] => [
  {
    title: translate('hr.employee.employee'),
    dataIndex: 'name',
    width: 130,
    fixed: !isMobile && 'left',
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
    width: 160,
    render: (name: string | null) => name || '-',
    below: ({ roleNames }) => personRoles({ roleNames }, '-'),
    exportAs: [
      { title: translate('common.field.dept'), dataIndex: 'deptName' },
      {
        title: translate('hr.employee.roles'),
        exportValue: ({ roleNames }) => personRoles({ roleNames }, ''),
      },
    ],
  },
  { title: translate('hr.employee.empType'), dataIndex: 'empType', width: 110, dict: 'hr_emp_type' },
  {
    title: translate('hr.employee.employmentStatus'),
    dataIndex: 'status',
    width: 130,
    dict: 'hr_emp_status',
    below: statusDate,
    belowTitle: translate('common.field.description'),
  },
  { title: translate('hr.employee.entryDate'), dataIndex: 'entryDate', width: 110 },
  { title: translate('common.field.phone'), dataIndex: 'phone', width: 130 },
  { title: translate('hr.employee.education'), dataIndex: 'education', width: 100, dict: 'hr_education' },
  {
    title: translate('hr.employee.accountStatus'),
    key: 'account',
    width: 110,
    fixed: !isMobile && 'right',
    exportValue: ({ userId, accountStatus }) =>
      userId && translate(accountStatus ? 'common.status.enabled' : 'common.status.disabled'),
  },
  {
    title: translate('common.action.operation'),
    key: 'action',
    width: 230,
    fixed: 'right',
    hidden: !useUserStore().hasPerm(ROW_RIGHTS),
  },
]

function statusDate({ status, regularDate, leaveDate }: Employee) {
  if (status === EmployeeStatus.PROBATION)
    return translate('hr.employee.regularOn', { date: regularDate ?? '-' })
  return status === EmployeeStatus.LEFT && translate('hr.employee.leftOn', { date: leaveDate })
}
