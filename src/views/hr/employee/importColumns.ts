/*
 * Describes the columns of the workbook from which employees are imported, and a sample row under
 * the same keys. A column with a lookup turns the text of a cell into the value to store: a gender
 * code, or the id of a department or position. Departments and positions are requested when their
 * lookup runs, whereas titles and sample texts are translated once, as the module loads.
 */
import { listPositionOptions } from '@/api/hr/position'
import { listDepts, type Dept } from '@/api/system/dept'
import { isOff } from '@/composables/useOffer'
import type { ExcelColumn } from '@/utils/excel'
import { genderOptions } from '@/utils/hr/hr'
import { translate } from '@/utils/i18n'
import { idsByName } from '@/utils/importRows'

/**
 * Flattens the tree with each parent ahead of its children: A with the child B, followed by C,
 * gives A, B, C. A department without children ends the recursion.
 */
const allOf = (tree: Dept[]): Dept[] => tree.flatMap((dept) => [dept, ...allOf(dept.children ?? [])])

/** A workbook may have been filled in in either language. */
const genders = () =>
  new Map([
    ...Object.entries({ 男: 'M', 女: 'F', M: 'M', F: 'F' }),
    ...genderOptions.map(({ label, value }) => [label, value] as const),
  ])

/**
 * The key is the name under which a converted value is stored, so the cell below the department's
 * title ends up as deptId.
 */
export const importColumns: ExcelColumn[] = [
  { key: 'empNo', title: translate('hr.employee.empNo'), required: true, identifies: true },
  { key: 'name', title: translate('hr.employee.name'), required: true },
  { key: 'gender', title: translate('hr.employee.gender'), lookup: genders },
  { key: 'birthDate', title: translate('hr.employee.birthDate'), type: 'date' },
  { key: 'idCard', title: translate('hr.employee.idCard') },
  { key: 'phone', title: translate('hr.employee.loginPhone'), required: true },
  { key: 'email', title: translate('common.field.email') },
  { key: 'education', title: translate('hr.employee.education'), dict: 'hr_education' },
  {
    key: 'deptId',
    title: translate('common.field.dept'),
    required: true,
    // Departments are matched by bare name across the whole tree, so a name used in two branches
    // is reported as an error instead of being guessed. The filter runs after flattening: a
    // department that is off drops out, but its children are judged by themselves.
    lookup: async () => idsByName(allOf(await listDepts()).filter((dept) => !isOff(dept))),
  },
  {
    key: 'positionId',
    title: translate('hr.employee.position'),
    // Positions that are off are left out, so their names find no id.
    lookup: async () => idsByName((await listPositionOptions()).filter((position) => !isOff(position))),
  },
  { key: 'empType', title: translate('hr.employee.empType'), dict: 'hr_emp_type' },
  { key: 'status', title: translate('common.field.status'), dict: 'hr_emp_status' },
  { key: 'entryDate', title: translate('hr.employee.entryDate'), required: true, type: 'date' },
  { key: 'regularDate', title: translate('hr.employee.regularDate'), type: 'date' },
  { key: 'workStartDate', title: translate('hr.employee.workStartDate'), type: 'date' },
  { key: 'address', title: translate('hr.employee.address') },
  { key: 'emergencyContact', title: translate('hr.employee.emergencyContact') },
  { key: 'emergencyPhone', title: translate('hr.employee.emergencyPhone') },
  { key: 'remark', title: translate('common.field.remark') },
]

/**
 * Fills each required column, and gives gender and department as words because the lookups start
 * from the text of a cell. Keep it in step when another column becomes required.
 */
export const importSample = {
  empNo: 'E0001',
  name: translate('hr.employee.sampleName'),
  gender: translate('hr.common.male'),
  phone: '13800000001',
  deptId: translate('hr.employee.sampleDept'),
  entryDate: '2026-01-05',
}
