// The company's employees and their positions, which every part of HR refers to.
import type {
  Employee,
  EmployeeChange,
  EmployeeChangeRequest,
  EmployeeFields,
} from '../../../src/api/hr/employee.ts'
import type { Position } from '../../../src/api/hr/position.ts'
import { depts, showUser, users, type Actor } from '../../access.ts'
import { monthDay } from '../../clock.ts'
import { coversDept, limitSight } from '../../dataScope.ts'
import { people } from '../../people.ts'
import { defineSignal } from '../../signals.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { isOwn, PLATFORM_TENANT } from '../../tenants.ts'

export type StoredPosition = Omit<Position, 'employeeCount'> & { tenantId?: number }

/**
 * `deptId` is the present department; for an earlier day ask `deptOn`. `leaveDate` is null as long
 * as no last day is set.
 */
export interface StoredEmployee extends Row, EmployeeFields {
  deptId: number
  entryDate: string
  leaveDate: string | null
  leaveReason: string | null
}

/** APPROVED is one that waits for its day. */
export interface StoredChange
  extends EmployeeChange, Omit<Partial<EmployeeChangeRequest>, keyof EmployeeChange> {
  employeeId: number
  flowInstanceId?: number
  /**
   * The department left behind by a transfer, from which `deptOn` works out where somebody used to
   * be.
   */
  fromDeptId?: number
}

/**
 * The signals are declared here and heard elsewhere: `shifts.ts` listens to `shiftAssigned` and
 * `training.ts` to `employeeRemoving`. They import this module, and it needs no import of theirs.
 */
export const employeeLeft = defineSignal<StoredEmployee>()
/** Whoever keeps records of the employee refuses here, or removes them. */
export const employeeRemoving = defineSignal<StoredEmployee>()
export const positionRemoving = defineSignal<StoredPosition>()
/** The employee has the new `shiftId` already; `from` is its first day. */
export const shiftAssigned = defineSignal<{ employee: StoredEmployee; before: number | null; from: string }>()
/** Payroll fills in the monthly base salary. */
export const salaryAsked = defineSignal<{ employeeId: number; salary: number | null }>()
export const salaryChanged = defineSignal<{ employeeId: number; salary: number; from: string }>()

/**
 * The order matters: the seeds of `employees` take a position's place in this list plus one as its
 * id, so SALES is 3. A row put in the middle moves the ids of those after it. `headcount` is null
 * where no number is set.
 */
const positionRows: [
  code: string,
  name: string,
  category: string,
  grade: string,
  headcount: number | null,
][] = [
  ['GM', '总经理', 'MANAGEMENT', 'M5', 1],
  ['MGR', '部门经理', 'MANAGEMENT', 'M3', 12],
  ['SALES', '销售代表', 'SALES', 'P4', 8],
  ['BUYER', '采购专员', 'FUNCTION', 'P4', 2],
  ['PLANNER', '生产计划员', 'PRODUCTION', 'P4', 2],
  ['FOREMAN', '车间主管', 'PRODUCTION', 'M1', 2],
  ['KEEPER', '仓库管理员', 'PRODUCTION', 'P2', 3],
  ['QC', '质量工程师', 'TECH', 'P4', 3],
  ['ACCT', '会计', 'FUNCTION', 'P4', 2],
  ['CASHIER', '出纳', 'FUNCTION', 'P3', 1],
  ['HR', '人事专员', 'FUNCTION', 'P3', 2],
  ['RD-ENG', '研发工程师', 'TECH', 'P5', 6],
  ['PM-ENG', '实施工程师', 'TECH', 'P4', 4],
  ['OPERATOR', '装配技工', 'PRODUCTION', '', null],
  ['IT', '系统工程师', 'TECH', 'P5', 1],
]

export const positions = defineTable<StoredPosition>(() =>
  positionRows.map(([code, name, category, grade, headcount], index) => {
    return { code, name, category, grade, headcount, sort: index + 1, remark: '', status: 1 }
  }),
)

// Positions belong to no department, so only the tenant decides who sees them.
limitSight(positions, ({ user }) => isOwn(user))

/** In the order of the staff in `people.ts`, so that an employee's id is that of the account. */
const careers: [position: string, gender: 'M' | 'F', born: number, monthsHere: number][] = [
  ['IT', 'M', 1990, 62],
  ['GM', 'M', 1976, 110],
  ['SALES', 'F', 1995, 35],
  ['MGR', 'M', 1984, 88],
  ['SALES', 'F', 1991, 57],
  ['SALES', 'M', 1992, 44],
  ['SALES', 'F', 1997, 20],
  ['MGR', 'M', 1982, 93],
  ['BUYER', 'F', 1993, 40],
  ['MGR', 'M', 1980, 101],
  ['PLANNER', 'F', 1994, 33],
  ['FOREMAN', 'M', 1985, 79],
  ['FOREMAN', 'M', 1987, 66],
  ['KEEPER', 'M', 1983, 84],
  ['KEEPER', 'F', 1996, 26],
  ['MGR', 'M', 1986, 70],
  ['QC', 'F', 1994, 30],
  ['MGR', 'F', 1981, 97],
  ['ACCT', 'M', 1992, 47],
  ['CASHIER', 'F', 1996, 28],
  ['MGR', 'F', 1987, 75],
  ['HR', 'F', 1998, 18],
  ['MGR', 'M', 1988, 68],
  ['RD-ENG', 'M', 1995, 24],
  ['MGR', 'M', 1989, 53],
  ['PM-ENG', 'M', 1996, 22],
  ['OPERATOR', 'F', 1999, 16],
  ['OPERATOR', 'M', 2001, 2],
]

export const employees = defineTable<StoredEmployee>(() =>
  careers.map(([position, gender, born, monthsHere], index) => {
    // Pairs both lists by index, so `people` needs at least as many entries as `careers`.
    const { id, name, deptId, phone, email } = people[index]!
    // The day comes out as 1, 6, 11 or 16, which exists in each month: id 27 gives 135 % 20 = 15,
    // hence the 16th. `regularDate` can therefore reuse it three months later.
    const entryDate = monthDay(-monthsHere, 1 + ((id * 5) % 20))
    // The birth date needs no padding, since the month stays within 1 to 9 and the day within 10
    // to 19: id 27, born in 1999, gets 1999-01-17. Less than three months of service means
    // PROBATION, with a `regularDate` still to come.
    return {
      empNo: `E${String(id).padStart(3, '0')}`,
      name,
      gender,
      birthDate: `${born}-0${1 + (id % 9)}-1${id % 10}`,
      idCard: null,
      phone,
      email,
      education: ['OPERATOR', 'KEEPER'].includes(position) ? 'COLLEGE' : id % 7 === 2 ? 'MASTER' : 'BACHELOR',
      deptId,
      positionId: positionRows.findIndex(([code]) => code === position) + 1,
      userId: id,
      shiftId: null,
      shiftEffectiveDate: null,
      empType: 'FULL_TIME',
      status: monthsHere < 3 ? 'PROBATION' : 'REGULAR',
      entryDate,
      regularDate: monthDay(3 - monthsHere, Number(entryDate.slice(8))),
      workStartDate: `${born + 22}-07-01`,
      address: `江苏省苏州市工业园区星湖街 ${100 + id * 7} 号`,
      emergencyContact: null,
      emergencyPhone: null,
      remark: null,
      leaveDate: null,
      leaveReason: null,
    }
  }),
)

/** Everybody sees what is kept about them, whatever their data scope. */
const isInSight =
  (by: Actor) =>
  ({ userId, deptId }: StoredEmployee): boolean =>
    userId === by.user.id || (isOwn(by.user)(by.db(depts).get(deptId)) && coversDept(by, deptId))

// The account is compared first, so one's own row passes without a look at the department. For
// other rows both the tenant and the data scope must agree.
limitSight(employees, isInSight)

/** For the tables of what is kept about employees. */
export const ofEmployee =
  (by: Actor) =>
  ({ employeeId }: { employeeId: number }): boolean =>
    isInSight(by)(by.db(employees).get(employeeId))

/**
 * Gives each seeded employee an ENTRY and the regular ones a REGULAR change as well. There are no
 * transfers among them, so `deptOn` answers with the present department until one is done.
 * `placeOf` is a constant declared further down, which means this function must not run while the
 * module is still loading.
 */
export const employeeChanges = defineTable<StoredChange>((db) =>
  db(employees).rows.flatMap((employee) => {
    const { id: employeeId, entryDate, regularDate, status } = employee
    // The names are stored as text, so the history keeps them when a department or position is
    // renamed later.
    const { deptName: toDeptName, positionName: toPositionName } = placeOf(db, employee)
    const done = { employeeId, status: 'DONE' } as const
    return [
      { ...done, type: 'ENTRY' as const, changeDate: entryDate, toDeptName, toPositionName },
      ...(status === 'REGULAR' ? [{ ...done, type: 'REGULAR' as const, changeDate: regularDate! }] : []),
    ]
  }),
)

limitSight(employeeChanges, ofEmployee)

/**
 * A place that is not set or not found gives an empty name instead of undefined, so callers can
 * show the result as it is.
 */
export const placeOf = (db: Database, place: { deptId?: number | null; positionId?: number | null }) => ({
  deptName: db(depts).find(place.deptId)?.name ?? '',
  positionName: db(positions).find(place.positionId)?.name ?? '',
})

/** The company's, without those of other tenants. */
export const ownEmployees = (db: Database): StoredEmployee[] =>
  db(employees).rows.filter(({ deptId }) => isOwn({ tenantId: PLATFORM_TENANT })(db(depts).get(deptId)))

/**
 * Built on `ownEmployees`, so staff of other tenants are left out as well as those who have left.
 */
export const activeEmployees = (db: Database): StoredEmployee[] =>
  ownEmployees(db).filter(({ status }) => status !== 'LEFT')

/**
 * Undefined for an account that belongs to no employee, which callers have to handle.
 */
export const employeeOfUser = (db: Database, userId: number): StoredEmployee | undefined =>
  db(employees).rows.find((employee) => employee.userId === userId)

/**
 * Both ends count: the entry day and the last day are days of employment. An empty `leaveDate`
 * leaves the end open.
 */
export const isEmployedOn = ({ entryDate, leaveDate }: StoredEmployee, date: string): boolean =>
  entryDate <= date && (!leaveDate || date <= leaveDate)

/** The department in which somebody worked that day. */
export function deptOn(db: Database, { id, deptId }: StoredEmployee, date: string): number {
  // Works backwards from the present: the first completed transfer after the date tells which
  // department was left by it. With moves from 3 to 5 on 1 March and from 5 to 7 on 1 June, 15
  // April finds the June move and gives 5, and 15 February gives 3. On the day of a move the new
  // department counts already, because the comparison is strict.
  const [next] = db(employeeChanges)
    .rows.filter((each) => each.employeeId === id && each.type === 'TRANSFER' && each.status === 'DONE')
    .filter(({ changeDate }) => changeDate > date)
    .toSorted((a, b) => a.changeDate.localeCompare(b.changeDate))
  // Without a later transfer, or if it recorded no origin, the present department is the answer.
  return next?.fromDeptId ?? deptId
}

/** What the records of other tables show of their employee. */
export function employeeNames(db: Database, employeeId: number) {
  // The result is meant to be spread over a record, as the training records do. The status is
  // therefore renamed to `empStatus`, so that it cannot replace a status of the record's own, and
  // the employee's id is left out for the same reason.
  const employee = db(employees).get(employeeId)
  const { name: employeeName, empNo, deptId, status: empStatus } = employee
  return { employeeName, empNo, deptId, empStatus, ...placeOf(db, employee) }
}

/**
 * An employee may have no account. The account fields are then null and the role lists empty, and
 * `showUser` is not called.
 */
export function showEmployee(db: Database, employee: StoredEmployee): Employee {
  const account = db(users).find(employee.userId)
  return {
    ...employee,
    ...placeOf(db, employee),
    username: account?.username ?? null,
    accountStatus: account?.status ?? null,
    roleIds: account?.roleIds ?? [],
    roleNames: account ? showUser(db, account).roleNames : [],
  }
}

/** Somebody leaves: what was theirs goes to the successor, or back to nobody. */
export const workHandedOver = defineSignal<{ fromUserId: number; toUserId: number | null }>()
