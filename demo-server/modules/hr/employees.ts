/*
 * Keeps the employee records: hiring singly or by import, editing, removal, statistics and the
 * options for pickers. Each write also looks after the linked user account, so name, phone, email
 * and roles stay in step and the account is closed along with the record. Hiring goes through
 * hireEmployee in both cases, whereas status, department and pay are left to the employee changes.
 * Other modules take part through signals, for example by refusing a removal. Edits, statistics
 * and options cover only employees within the user's data scope.
 */
import type {
  Employee,
  EmployeeOption,
  EmployeePayload,
  EmployeeStats,
} from '../../../src/api/hr/employee.ts'
import type { ImportResult, ImportRow } from '../../../src/utils/importRows.ts'
import { nameAmong, users } from '../../access.ts'
import { Refusal, type Text } from '../../answers.ts'
import { logChanges } from '../../changeLog.ts'
import { day } from '../../clock.ts'
import { isWithinDept, seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { isFound } from '../../search.ts'
import { announce } from '../../signals.ts'
import { atomically } from '../../state.ts'
import { assignRoles, checkMayClose, closeAccount, staffAccount } from './accounts.ts'
import { checkEmployee, hireEmployee, numbersInUse } from './hiring.ts'
import { staffGroup } from './menuGroups.ts'
import { shifts } from './shifts.ts'
import {
  employeeChanges,
  employeeRemoving,
  employees,
  shiftAssigned,
  showEmployee,
  workHandedOver,
  type StoredEmployee,
} from './staff.ts'

/** What the form may change; the rest changes by a transfer, a confirmation or a resignation. */
const EDITABLE = {
  empNo: ['工号', 'Employee no.'],
  name: ['姓名', 'Name'],
  gender: ['性别', 'Gender'],
  birthDate: ['出生日期', 'Date of birth'],
  idCard: ['身份证号', 'ID number'],
  phone: ['手机号', 'Mobile'],
  email: ['邮箱', 'Email'],
  education: ['学历', 'Education'],
  empType: ['用工类型', 'Employment type'],
  workStartDate: ['参加工作日期', 'First employed on'],
  regularDate: ['转正日期', 'Confirmation date'],
  shiftId: ['班次', 'Shift'],
  address: ['住址', 'Address'],
  emergencyContact: ['紧急联系人', 'Emergency contact'],
  emergencyPhone: ['紧急联系电话', 'Emergency phone'],
  remark: ['备注', 'Remarks'],
} satisfies Partial<Record<keyof StoredEmployee, Text>>

/**
 * An existing account named in the form goes through staffAccount before the hire. Roles come last
 * because the account may only be known once the employee is hired, which is why userId is read
 * from the result and not from the form.
 */
function onboard(call: Call<EmployeePayload>): number {
  const { account, ...fields } = call.body
  if (fields.userId) staffAccount(call, fields.userId)
  const employee = hireEmployee(call, fields, account?.password)
  assignRoles(call, call.db(users).get(employee.userId!), account?.roleIds)
  return employee.id
}

function edit(call: Call<EmployeePayload>): void {
  const { db, body, user } = call
  const employee = seenBy(call)(employees).get(call.id)
  // The row is changed in place below, so this copy is the only record of the old values. The
  // change log, the shift comparison and the username check all need it.
  const before = { ...employee }
  // A field missing from the body is set to null, not left alone, so the form must send every
  // editable field. Keys outside EDITABLE are ignored.
  for (const field of Object.keys(EDITABLE) as (keyof typeof EDITABLE)[])
    Object.assign(employee, { [field]: body[field] ?? null })
  // Someone without a first employment date is taken to have started working on the entry date.
  // This precedes checkEmployee and the log, so both see the final values.
  employee.workStartDate ??= employee.entryDate
  checkEmployee(db, employee)
  logChanges(db, { bizType: 'hr_employee', bizId: employee.id }, before, employee, user, EDITABLE)
  // The new shift applies from the date in the form, or from today if none is given. Listeners get
  // the former shift too, since the row already holds the new one.
  if (employee.shiftId !== before.shiftId) {
    announce(call, shiftAssigned, {
      employee,
      before: before.shiftId,
      from: body.shiftEffectiveDate ?? day(),
    })
  }
  const account = db(users).find(employee.userId)
  if (!account) return
  // A username that equals the old phone number follows the new one; one chosen freely stays. The
  // comparison needs the old value, as employee.phone has already changed.
  if (account.username === before.phone) account.username = employee.phone
  Object.assign(account, { nickname: employee.name, phone: employee.phone, email: employee.email })
  assignRoles(call, account, body.account?.roleIds)
}

/** All rows or none. */
function importEmployees(call: Call<{ rows: ImportRow[] }>): ImportResult {
  // Refusals are collected row by row, so the user sees all the problems in one go. Any other
  // error is passed on and ends the import.
  const errors: ImportResult['errors'] = []
  try {
    atomically(call.db, () => {
      // Gathered once and handed to every hire, which saves building it anew for each row.
      const inUse = numbersInUse(call.db)
      for (const { rowNum, data } of call.body.rows) {
        try {
          hireEmployee(call, { ...data, userId: null }, undefined, inUse)
        } catch (error) {
          if (!(error instanceof Refusal)) throw error
          errors.push({ rowNum, message: call.say(...error.text) })
        }
      }
      // Thrown only to make atomically undo the rows that did succeed. The outer catch swallows
      // it, as the errors list already tells the user what went wrong.
      if (errors.length) throw new Refusal('导入失败', 'The import failed')
    })
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
  }
  // With 10 rows of which 2 are refused, the result is 0 imported and two errors; the other 8 are
  // undone.
  return { imported: errors.length ? 0 : call.body.rows.length, errors }
}

/**
 * Runs before the employee is deleted. A pending change blocks it, because its approval would
 * later look for an employee who no longer exists.
 */
function prepareRemoval(employee: StoredEmployee, call: Call): void {
  const { db } = call
  const changes = db(employeeChanges).rows.filter(({ employeeId }) => employeeId === employee.id)
  if (changes.some(({ status }) => status === 'APPROVING')) {
    throw new Refusal('该员工有审批中的异动', 'A change of this employee is awaiting approval')
  }
  // Listeners may throw here to veto the removal, as the one for attendance corrections does, so
  // it comes before the changes are deleted and the account is closed.
  announce(call, employeeRemoving, employee)
  db(employeeChanges).remove(changes.map(({ id }) => id))
  const account = db(users).find(employee.userId)
  if (!account) return
  checkMayClose(call, account)
  // Null means that nobody takes over the work, unlike a resignation, which may name a successor.
  announce(call, workHandedOver, { fromUserId: account.id, toUserId: null })
  closeAccount(db, account)
}

export default defineModule({
  name: 'hr',
  tenants: true,
  // It begins with the employees as they are now.
  seed: (db) => void db(employeeChanges),
  menus: {
    '/hr': [
      staffGroup({
        id: 8010,
        name: ['员工档案', 'Employee Records'],
        path: 'employee',
        component: 'hr/employee/index',
        icon: 'ContactsOutlined',
        perms: 'hr:employee:list',
        roles: ['hr'],
        readers: ['gm'],
        buttons: {
          'hr:employee:add': ['办理入职', 'Onboard employees'],
          'hr:employee:edit': ['修改员工档案', 'Edit employee records'],
          'hr:employee:change': ['员工异动', 'Change employment'],
          'hr:employee:remove': ['删除员工', 'Delete employees'],
          'hr:employee:account': ['员工账号与角色管理', 'Manage Employee Accounts and Roles'],
          'hr:employee:resetPwd': ['员工账号重置密码', 'Reset Employee Passwords'],
        },
      }),
    ],
  },

  records: { hr_employee: ['/hr/employee', 'hr:employee:edit'] },
  routes({ db, resource, get, post, put }) {
    // Creating and updating are left out because they need the account handling in onboard and
    // edit, which have their own routes below.
    resource('/hr/employee', employees, {
      only: ['list', 'get', 'remove'],
      perms: 'hr:employee',
      search: ['empNo', 'name', 'phone'],
      defaults: { status: 'CURRENT' },
      filters: {
        // CURRENT is no stored status but stands for everyone who has not left, probation
        // included. It is also the default, so leavers appear only when asked for.
        status: ({ status }, wanted) => (wanted === 'CURRENT' ? status !== 'LEFT' : status === wanted),
        deptId: ({ deptId }, wanted) => isWithinDept(db, deptId, Number(wanted)),
      },
      show: (row: StoredEmployee): Employee => showEmployee(db, row),
      detail: ({ shiftId }) => ({ shiftName: db(shifts).find(shiftId)?.name ?? null }),
      removing: prepareRemoval,
    })
    post<number, EmployeePayload>('/hr/employee', onboard, { perm: 'hr:employee:add' })
    put<void, EmployeePayload>('/hr/employee/:id', edit, { perm: 'hr:employee:edit' })
    post<ImportResult, { rows: ImportRow[] }>('/hr/employee/import', importEmployees, {
      perm: 'hr:employee:add',
    })

    get<EmployeeStats>(
      '/hr/employee/stats',
      (call) => {
        // The first seven characters of a date are its year and month: 2024-05-17 gives 2024-05,
        // which is then matched as a prefix.
        const month = day().slice(0, 7)
        const { rows } = seenBy(call)(employees)
        const count = (test: (employee: StoredEmployee) => unknown) => rows.filter(test).length
        // Leavers are counted by status as well as date, because an agreed resignation sets
        // leaveDate while the person is still employed. Those who joined this month count even if
        // they have left again.
        return {
          active: count(({ status }) => status !== 'LEFT'),
          probation: count(({ status }) => status === 'PROBATION'),
          joinedThisMonth: count(({ entryDate }) => entryDate.startsWith(month)),
          leftThisMonth: count(({ status, leaveDate }) => status === 'LEFT' && leaveDate?.startsWith(month)),
        }
      },
      { perm: 'hr:employee:list' },
    )

    get<EmployeeOption[]>('/hr/employee/options', (call) => {
      const { query } = call
      const ids = query.ids?.split(',').map(Number)
      const hasLeft = ({ status }: Pick<Employee, 'status'>) => status === 'LEFT'
      const isWanted = (deptId: number) =>
        query.includeChildren === 'true'
          ? isWithinDept(db, deptId, Number(query.deptId))
          : deptId === Number(query.deptId)
      const { rows } = seenBy(call)(employees)
      // Taken from all visible employees before any filter, so nameAmong judges a name against the
      // whole list and not just the rows that match the search.
      const names = rows.map(({ name }) => name)
      // Current employees are sorted to the front before the list is cut to 50, so leavers are the
      // first to be dropped. The keyword is applied after showEmployee, which supplies the
      // department name it may match.
      return rows
        .toSorted((a, b) => Number(hasLeft(a)) - Number(hasLeft(b)))
        .filter(({ id, deptId }) => (!ids || ids.includes(id)) && (!query.deptId || isWanted(deptId)))
        .map((employee) => showEmployee(db, employee))
        .filter(({ empNo, name, deptName }) => isFound(query.keyword, empNo, name, deptName))
        .slice(0, 50)
        .map((employee) => ({
          id: employee.id,
          name: nameAmong(employee.name, names, employee.deptName, employee.empNo),
          roleNames: employee.roleNames,
          status: hasLeft(employee) ? 0 : 1,
        }))
    })
  },
})
