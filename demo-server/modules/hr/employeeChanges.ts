/*
 * Carries an employee through confirmation, transfer, pay change and resignation, from the request
 * to the day it takes effect. A request is checked, stored with a snapshot of the old and new
 * situation, and sent for approval; without a process it is agreed to at once. Agreement cancels
 * waiting changes it supersedes, then carries the change out if it is due, or leaves it APPROVED
 * for the listener on dayBegan. Pay is the exception: it is announced with its starting date on
 * agreement and is then done. Other modules learn of the effects through signals.
 */
import type { EmployeeChange, EmployeeChangeRequest } from '../../../src/api/hr/employee.ts'
import { depts, deptsOf, userName, users, type Actor } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { day, isDate } from '../../clock.ts'
import { moveToDept, seenBy } from '../../dataScope.ts'
import { dayBegan } from '../../days.ts'
import { defineModule, type Call } from '../../module.ts'
import { announce } from '../../signals.ts'
import { atomically, type Database } from '../../state.ts'
import { approver, choose, flow, otherwise, role, rule, when } from '../workflow/design.ts'
import { standIn, successors, takesPart } from '../workflow/approvers.ts'
import { requestApproved, startApproval } from '../workflow/start.ts'
import { checkMayClose, closeAccount } from './accounts.ts'
import { refuseOwnPay } from './salaryBook.ts'
import {
  employeeChanges,
  employeeLeft,
  employeeOfUser,
  employees,
  placeOf,
  salaryAsked,
  salaryChanged,
  workHandedOver,
  type StoredChange,
  type StoredEmployee,
} from './staff.ts'

function expectEmployed({ status }: StoredEmployee): void {
  if (status === 'LEFT') throw new Refusal('该员工已离职', 'The employee has left')
}

/**
 * Guards the moment of the request only. The situation can change before the approval or the
 * effective day, so agreeTo and carryOut check again that the person is still employed.
 */
function check(call: Call<EmployeeChangeRequest>, employee: StoredEmployee): void {
  const {
    db,
    body: { type, changeDate, deptId, positionId, salary, handoverUserId },
  } = call
  expectEmployed(employee)
  // One pending change of any type blocks every new one.
  if (
    db(employeeChanges).rows.some(
      ({ employeeId, status }) => employeeId === employee.id && status === 'APPROVING',
    )
  ) {
    throw new Refusal('该员工有审批中的异动', 'Another change of this employee is awaiting approval')
  }
  // isDate comes first, so the text comparison only ever sees a proper date. The entry date itself
  // is allowed.
  if (!isDate(changeDate) || changeDate < employee.entryDate) {
    throw new Refusal('生效日期不能早于入职日期', 'The effective date cannot be before the entry date')
  }
  if (type === 'REGULAR') {
    if (employee.status !== 'PROBATION')
      throw new Refusal('该员工不在试用期', 'The employee is not on probation')
  } else if (type === 'TRANSFER') {
    if (!deptsOf(call).some(({ id }) => id === deptId)) throw new NotFound()
    // An approved transfer that still waits makes a request for the present place meaningful.
    // Someone in department 3 with a move to 5 agreed for the 20th may ask for 3 on the 20th;
    // agreeing to it cancels the waiting move.
    const isMoving = db(employeeChanges).rows.some(
      (other) => other.employeeId === employee.id && other.type === type && other.status === 'APPROVED',
    )
    if (!isMoving && deptId === employee.deptId && positionId === employee.positionId) {
      throw new Refusal('部门和职位都没有变化', 'Neither the department nor the position changes')
    }
  } else if (type === 'SALARY') {
    // Zero is a valid salary. The negated comparison also refuses NaN, which `salary < 0` would
    // let through.
    if (salary == null || !(salary >= 0)) throw new Refusal('请填写基本工资', 'Enter the base salary')
  } else if (type === 'LEAVE') {
    // Checked at the request already, although the account is closed only when the resignation is
    // carried out.
    if (employee.userId) checkMayClose(call, db(users).get(employee.userId))
    if (
      handoverUserId &&
      (handoverUserId === employee.userId || !takesPart(db(users).find(handoverUserId)))
    ) {
      throw new Refusal('请选择其他在职人员作为交接人', 'Hand over to another current employee')
    }
  } else throw new Refusal('异动类型不正确', 'Unknown type of change')
}

/**
 * Records the situation before and after, so that the history stays readable when departments or
 * pay change later. The present salary is asked for by signal: a listener fills in the object
 * passed along, and without an answer it stays null.
 */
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
  const { deptName: toDeptName, positionName: toPositionName } = placeOf(by.db, request)
  return { ...leaving(by.db, employee), toDeptName, toPositionName }
}

/**
 * Used for the snapshot at the request and again by carryOut, because an earlier transfer may have
 * moved the employee in between.
 */
function leaving(db: Database, employee: StoredEmployee): Partial<StoredChange> {
  const { deptName: fromDeptName, positionName: fromPositionName } = placeOf(db, employee)
  return { fromDeptId: employee.deptId, fromDeptName, fromPositionName }
}

/** Leavers still work on their last day. */
const isDue = ({ type, changeDate }: StoredChange) =>
  type === 'LEAVE' ? changeDate < day() : changeDate <= day()

/** It happens on its day, but pay and working time look ahead: the month's payroll is made before the month is over. */
function agreeTo(by: Actor, change: StoredChange): void {
  const { db } = by
  const { employeeId, type, changeDate, salary, reason } = change
  // An approval can arrive after the employee has left.
  expectEmployed(db(employees).get(employeeId))
  // Only agreed changes of the same type that have not happened yet are superseded. With moves
  // waiting for the 10th and the 20th, agreeing to one for the 15th keeps the first and cancels
  // the second.
  for (const other of db(employeeChanges).rows) {
    const isWaiting = other.employeeId === employeeId && other.type === type && other.status === 'APPROVED'
    // Two moves can follow each other; of one day and later, the last word counts.
    if (isWaiting && (type !== 'TRANSFER' || other.changeDate >= changeDate)) other.status = 'CANCELED'
  }
  // Set after the loop, which would otherwise find this change itself waiting and cancel it.
  change.status = 'APPROVED'
  // The leave date is known from now on, while the status stays unchanged until carryOut. A leave
  // date alone therefore does not mean the person has left.
  if (type === 'LEAVE') db(employees).update(employeeId, { leaveDate: changeDate, leaveReason: reason })
  if (type === 'SALARY') {
    announce(by, salaryChanged, { employeeId, salary: salary!, from: changeDate })
    change.status = 'DONE'
  } else if (isDue(change)) carryOut(by, change)
}

/**
 * Applies a due change to the employee and the account. It can throw a Refusal after status is
 * already DONE, so carryOutWhatIsDue wraps it in atomically.
 */
function carryOut(by: Actor, change: StoredChange): void {
  const { db } = by
  const { type, changeDate, deptId, positionId, handoverUserId = null } = change
  const employee = db(employees).get(change.employeeId)
  const account = db(users).find(employee.userId)
  expectEmployed(employee)
  change.status = 'DONE'
  if (type === 'REGULAR') Object.assign(employee, { status: 'REGULAR', regularDate: changeDate })
  if (type === 'TRANSFER') {
    if (db(depts).get(deptId!).isDeleted) throw new Refusal('调入部门已删除', 'The new department is deleted')
    // Must come before the employee gets the new place, or the old department would be recorded as
    // the new one. moveToDept in turn relies on deptId being the new one.
    Object.assign(change, leaving(db, employee))
    Object.assign(employee, { deptId, positionId })
    if (account) moveToDept(db, account, employee.deptId)
  }
  if (type === 'LEAVE') {
    employee.status = 'LEFT'
    if (account) {
      // The successor is worked out on the day itself, as the person named in the request may no
      // longer be available. Any earlier successor entry is deleted first, so none lingers when
      // nobody takes over.
      const toUserId = standIn(db, handoverUserId)?.id ?? null
      db(successors).delete(account.id)
      if (toUserId) db(successors).set(account.id, toUserId)
      // The work is handed over before the account is closed.
      announce(by, workHandedOver, { fromUserId: account.id, toUserId })
      closeAccount(db, account)
    }
    announce(by, employeeLeft, employee)
  }
}

/**
 * Takes up everything due, including days that were skipped. Ordering by date matters when two
 * transfers are overdue: the later one must be applied last. Each change runs on its own, so a
 * refused one is canceled without holding up the rest, while any other error stops the run.
 */
function carryOutWhatIsDue(by: Actor): void {
  const due = by.db(employeeChanges).rows.filter((change) => change.status === 'APPROVED' && isDue(change))
  for (const change of due.toSorted((a, b) => a.changeDate.localeCompare(b.changeDate))) {
    try {
      atomically(by.db, () => carryOut(by, change))
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      change.status = 'CANCELED'
    }
  }
}

function submit(call: Call<EmployeeChangeRequest>): boolean {
  const { db, user, body: request } = call
  const employee = seenBy(call)(employees).get(call.id)
  check(call, employee)
  const { type, changeDate, deptId, positionId, salary, reason, handoverUserId } = request
  const change = db(employeeChanges).insert({
    ...describe(call, employee, request),
    employeeId: employee.id,
    type,
    changeDate,
    deptId,
    positionId,
    salary,
    reason,
    handoverUserId,
  })
  // The keys serve as both field names and labels in the approval form. Entries that are null or
  // undefined are dropped below, but a salary of 0 is still shown.
  const consequences = {
    原部门: change.fromDeptName,
    调入部门: change.toDeptName,
    原职位: change.fromPositionName,
    新职位: change.toPositionName,
    调整前基本工资: change.fromSalary,
    调整后基本工资: change.toSalary,
    工作交接给: userName(db, handoverUserId) || null,
  }
  const hasProcess = startApproval(db, {
    kind: 'hr_employee_change',
    record: change,
    documentNo: `${employee.empNo} ${employee.name}`,
    link: `/hr/employee?id=${employee.id}`,
    userId: user.id,
    details: Object.entries(consequences).flatMap(([label, value]) =>
      value == null ? [] : { field: label, label, type: 'INPUT', value },
    ),
    // This `by` is whoever ended the approval, not the person who made the request. Any end other
    // than approval or rejection counts as canceled.
    ended({ status }, by) {
      if (status === 'APPROVED') agreeTo(by, change)
      else change.status = status === 'REJECTED' ? 'REJECTED' : 'CANCELED'
    },
  })
  // With no approver in between, a change to one's own pay goes to refuseOwnPay before anything is
  // agreed.
  if (!hasProcess) {
    if (type === 'SALARY' && employee.userId === user.id) refuseOwnPay()
    agreeTo(call, change)
  }
  // True tells the caller that the change still awaits approval; false means it has been agreed
  // to.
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

  listeners: [
    dayBegan.listen(carryOutWhatIsDue),
    requestApproved.listen((by, { processKey, userId }) => {
      // An approved request for confirmation becomes a change without passing check or a second
      // approval. Dated today, it is due at once, so agreeTo carries it out immediately. Anyone
      // not on probation is skipped.
      const employee = employeeOfUser(by.db, userId)
      if (processKey !== 'regular_employment' || employee?.status !== 'PROBATION') return
      const change = {
        employeeId: employee.id,
        type: 'REGULAR',
        changeDate: day(),
        reason: '转正申请',
      } as const
      agreeTo(by, by.db(employeeChanges).insert(change))
    }),
  ],

  // The history shows the latest effective date first; on the same date, the change with the
  // higher id comes first.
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
