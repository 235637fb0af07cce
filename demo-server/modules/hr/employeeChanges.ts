import type { EmployeeChange, EmployeeChangeRequest } from '../../../src/api/hr/employee.ts'
import { depts, users, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { isDate } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { announce } from '../../signals.ts'
import { approver, choose, flow, otherwise, role, rule, when } from '../workflow/design.ts'
import { successors } from '../workflow/approvers.ts'
import { startApproval } from '../workflow/start.ts'
import { checkMayClose, closeAccount } from './accounts.ts'
import {
  employeeChanges,
  employeeLeft,
  employees,
  placeOf,
  salaryAsked,
  salaryChanged,
  workHandedOver,
  type StoredChange,
  type StoredEmployee,
} from './staff.ts'

function check(call: Call<EmployeeChangeRequest>, employee: StoredEmployee): void {
  const {
    db,
    body: { type, changeDate, deptId, positionId, salary, handoverUserId },
  } = call
  if (employee.status === 'LEFT') throw new Refusal('该员工已离职', 'The employee has left')
  if (
    db(employeeChanges).rows.some(
      ({ employeeId, status }) => employeeId === employee.id && status === 'APPROVING',
    )
  ) {
    throw new Refusal('该员工有审批中的异动', 'Another change of this employee is awaiting approval')
  }
  if (!isDate(changeDate) || changeDate < employee.entryDate) {
    throw new Refusal('生效日期不能早于入职日期', 'The effective date cannot be before the entry date')
  }
  if (type === 'REGULAR') {
    if (employee.status !== 'PROBATION')
      throw new Refusal('该员工不在试用期', 'The employee is not on probation')
  } else if (type === 'TRANSFER') {
    if (db(depts).get(deptId ?? 0).id === employee.deptId && positionId === employee.positionId) {
      throw new Refusal('部门和职位都没有变化', 'Neither the department nor the position changes')
    }
  } else if (type === 'SALARY') {
    if (salary == null || !(salary >= 0)) throw new Refusal('请填写基本工资', 'Enter the base salary')
  } else if (type === 'LEAVE') {
    if (employee.userId) checkMayClose(call, db(users).get(employee.userId))
    if (handoverUserId && (handoverUserId === employee.userId || !db(users).find(handoverUserId)?.status)) {
      throw new Refusal('请选择其他在职人员作为交接人', 'Hand over to another current employee')
    }
  } else throw new Refusal('异动类型不正确', 'Unknown type of change')
}

function describe(
  by: Actor,
  employee: StoredEmployee,
  request: EmployeeChangeRequest,
): Partial<StoredChange> {
  if (request.type === 'SALARY') {
    const current = { employeeId: employee.id, salary: null }
    announce(by, salaryAsked, current)
    return { fromSalary: current.salary, toSalary: request.salary }
  }
  if (request.type !== 'TRANSFER') return {}
  const [from, to] = [placeOf(by.db, employee), placeOf(by.db, request)]
  return {
    fromDeptName: from.deptName,
    fromPositionName: from.positionName,
    toDeptName: to.deptName,
    toPositionName: to.positionName,
  }
}

function carryOut(by: Actor, change: StoredChange, request: EmployeeChangeRequest): void {
  const { type, changeDate, deptId, positionId, salary, reason, handoverUserId = null } = request
  const employee = by.db(employees).get(change.employeeId)
  const account = by.db(users).find(employee.userId)
  change.status = 'DONE'
  if (type === 'REGULAR') Object.assign(employee, { status: 'REGULAR', regularDate: changeDate })
  if (type === 'SALARY')
    announce(by, salaryChanged, { employeeId: employee.id, salary: salary!, from: changeDate })
  if (type === 'TRANSFER') {
    Object.assign(employee, { deptId, positionId })
    if (account) account.deptId = deptId
  }
  if (type === 'LEAVE') {
    Object.assign(employee, { status: 'LEFT', leaveDate: changeDate, leaveReason: reason })
    if (account) {
      by.db(successors).delete(account.id)
      if (handoverUserId) by.db(successors).set(account.id, handoverUserId)
      announce(by, workHandedOver, { fromUserId: account.id, toUserId: handoverUserId })
      closeAccount(by.db, account)
    }
    announce(by, employeeLeft, employee)
  }
}

function submit(call: Call<EmployeeChangeRequest>): boolean {
  const { db, user, body: request } = call
  const employee = seenBy(call)(employees).get(call.id)
  check(call, employee)
  const { type, changeDate, reason } = request
  const change = db(employeeChanges).insert({
    ...describe(call, employee, request),
    employeeId: employee.id,
    type,
    changeDate,
    reason,
  })
  const places = {
    原部门: change.fromDeptName,
    调入部门: change.toDeptName,
    原职位: change.fromPositionName,
    新职位: change.toPositionName,
    调整前基本工资: change.fromSalary,
    调整后基本工资: change.toSalary,
  }
  const hasProcess = startApproval(db, {
    kind: 'hr_employee_change',
    record: change,
    documentNo: `${employee.empNo} ${employee.name}`,
    userId: user.id,
    details: Object.entries(places).flatMap(([label, value]) =>
      value == null ? [] : { field: label, label, type: 'INPUT', value },
    ),
    ended({ status }, by) {
      if (status === 'APPROVED') carryOut(by, change, request)
      else change.status = status === 'REJECTED' ? 'REJECTED' : 'CANCELED'
    },
  })
  if (!hasProcess) carryOut(call, change, request)
  return change.status === 'APPROVING'
}

export default defineModule({
  name: 'hr',
  processes: [
    {
      key: 'hr_employee_change',
      name: '员工异动审批',
      category: 'HR',
      icon: 'SwapOutlined',
      document: '员工异动',
      perm: 'hr:employee:change',
      variables: [
        { field: 'type', label: '异动类型', type: 'SELECT', dictType: 'hr_change_type' },
        { field: 'changeDate', label: '生效日期', type: 'DATE' },
        { field: 'reason', label: '说明', type: 'TEXTAREA' },
      ],
      flow: flow(
        choose(
          '异动类型',
          when('调薪', [rule('type', 'EQ', 'SALARY')], approver('总经理审批', role('gm'))),
          otherwise(),
        ),
      ),
    },
  ],

  routes({ get, post }) {
    get<EmployeeChange[]>(
      '/hr/employee/:id/changes',
      (call) =>
        seenBy(call)(employeeChanges)
          .rows.filter(({ employeeId }) => employeeId === call.id)
          .toSorted((a, b) => b.changeDate.localeCompare(a.changeDate) || b.id - a.id),
      { perm: 'hr:employee:list' },
    )
    post<boolean, EmployeeChangeRequest>('/hr/employee/:id/change', submit, { perm: 'hr:employee:change' })
  },
})
