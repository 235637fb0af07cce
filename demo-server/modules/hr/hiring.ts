/*
 * Turns entered values into a stored employee with a first history entry and a login account.
 * hireEmployee fills gaps from the defaults, has checkEmployee test the result against the numbers
 * in use, inserts the record and calls openAccount unless the values name a user. The two maps of
 * numbers are shared state: a bulk caller can pass one pair to all its calls, and hireEmployee
 * adds the new numbers after each insert. The record comes before its account, because openAccount
 * writes the account's id back into it.
 */
import type { EmployeeFields } from '../../../src/api/hr/employee.ts'
import { depts, deptsOf, expectRoomForAccount, roles, users, type Actor, type User } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { addMonths, isDate, now } from '../../clock.ts'
import { moveToDept } from '../../dataScope.ts'
import { setPassword, setInitialPassword } from '../../passwords.ts'
import type { Database } from '../../state.ts'
import { isOwn, PLATFORM_TENANT } from '../../tenants.ts'
import { employeeChanges, employees, placeOf, type StoredEmployee } from './staff.ts'

/**
 * The five omitted fields have no default, so hireEmployee and checkEmployee refuse a record that
 * lacks one.
 */
const BLANK: Omit<EmployeeFields, 'empNo' | 'name' | 'phone' | 'deptId' | 'entryDate'> = {
  gender: null,
  birthDate: null,
  idCard: null,
  email: null,
  education: null,
  positionId: null,
  userId: null,
  shiftId: null,
  shiftEffectiveDate: null,
  empType: 'FULL_TIME',
  status: 'PROBATION',
  regularDate: null,
  workStartDate: null,
  address: null,
  emergencyContact: null,
  emergencyPhone: null,
  remark: null,
}

export type NewEmployee = { [Field in keyof EmployeeFields]?: EmployeeFields[Field] | null }

/** Left behind by somebody who has left, or was entered by mistake. Whoever comes back takes it over. */
const isLeftBehind = (db: Database, { id, status, supplierId, customerId }: User): boolean =>
  !status &&
  !supplierId &&
  !customerId &&
  !db(employees).rows.some((employee) => employee.userId === id && employee.status !== 'LEFT')

/** Every company counts its own people. */
const numberOf = (db: Database, { deptId, empNo }: Pick<StoredEmployee, 'deptId' | 'empNo'>): string =>
  `${db(depts).find(deptId)?.tenantId ?? PLATFORM_TENANT} ${empNo}`

/** Whose the employee and mobile numbers are. An import asks once for its thousands of rows. */
export const numbersInUse = (db: Database) => ({
  employees: new Map(db(employees).rows.map((employee) => [numberOf(db, employee), employee.id])),
  accounts: new Map(
    db(users).rows.flatMap((user) =>
      isLeftBehind(db, user) ? [] : [[user.username, user.id] as const, [user.phone, user.id] as const],
    ),
  ),
})

/** Makes the record, its first entry in the history, and the account unless `userId` names one. */
export function hireEmployee(
  by: Actor,
  values: NewEmployee,
  password?: string,
  inUse = numbersInUse(by.db),
): StoredEmployee {
  const { db } = by
  // Null and empty values are dropped so that they cannot overwrite a default: an empty empType
  // still becomes FULL_TIME.
  const given = Object.entries(values).filter(([, value]) => value != null && value !== '')
  const fields = {
    ...BLANK,
    ...Object.fromEntries(given),
    leaveDate: null,
    leaveReason: null,
  } as StoredEmployee
  // A missing department fails here too, as it matches none that deptsOf yields.
  if (!deptsOf(by).some(({ id }) => id === fields.deptId))
    throw new Refusal('请选择部门', 'Select a department')
  checkEmployee(db, fields, inUse)
  if (fields.status === 'LEFT') throw new Refusal('入职状态不能为离职', 'A new employee cannot have resigned')
  const { entryDate } = fields
  // Somebody hired as REGULAR is regular from the first day. Otherwise a missing regularDate falls
  // three months after entry: 2026-01-10 gives 2026-04-10.
  const employee = db(employees).insert({
    ...fields,
    regularDate: fields.status === 'REGULAR' ? entryDate : (fields.regularDate ?? addMonths(entryDate, 3)),
    workStartDate: fields.workStartDate ?? entryDate,
  })
  if (!employee.userId) openAccount(by, employee, password)
  // Noted at once, so that a later row of the same import that repeats the number is refused.
  inUse.employees.set(numberOf(db, employee), employee.id)
  inUse.accounts.set(employee.phone, employee.userId!)
  const { deptName: toDeptName, positionName: toPositionName } = placeOf(db, employee)
  db(employeeChanges).insert({
    employeeId: employee.id,
    type: 'ENTRY',
    status: 'DONE',
    changeDate: entryDate,
    toDeptName,
    toPositionName,
  })
  return employee
}

export function checkEmployee(
  db: Database,
  employee: StoredEmployee,
  { employees: staff, accounts } = numbersInUse(db),
): void {
  const { id, empNo, name, phone, entryDate, userId, status } = employee
  if (!/^[\w-]{1,32}$/.test(empNo ?? '')) throw new Refusal('工号格式不正确', 'Invalid employee number')
  if (!name?.trim()) throw new Refusal('请输入姓名', 'Enter the name')
  if (!/^\+?\d{6,20}$/.test(phone ?? '')) throw new Refusal('手机号格式不正确', 'Invalid mobile number')
  if (!isDate(entryDate)) throw new Refusal('请选择入职日期', 'Select the entry date')
  // The record's own number is no clash. A new record has no id yet, so whoever holds the number
  // already differs from it.
  if ((staff.get(numberOf(db, employee)) ?? id) !== id) {
    throw new Refusal(`工号 ${empNo} 已存在`, `The employee number ${empNo} already exists`)
  }
  if (userId && db(employees).rows.some((other) => other.userId === userId && other.id !== id)) {
    throw new Refusal('该账号已关联其他员工', 'The account belongs to another employee')
  }
  // Somebody who has left may keep a number that another account now uses. For the rest, a holder
  // other than the linked account is a clash, and without a linked account any holder is.
  if (status !== 'LEFT' && (accounts.get(phone) ?? userId) !== userId) {
    throw new Refusal(`手机号 ${phone} 已被其他账号使用`, `Another account uses the mobile number ${phone}`)
  }
}

export function openAccount({ db, user }: Actor, employee: StoredEmployee, password?: string): User {
  const { name, phone, email, deptId, status } = employee
  expectRoomForAccount(db, user.tenantId)
  const staffRoles = db(roles).rows.filter((role) => role.code === 'staff' && isOwn(user)(role))
  const values = {
    username: phone,
    nickname: name,
    avatar: null,
    phone,
    email,
    deptId,
    status: status === 'LEFT' ? 0 : 1,
    roleIds: staffRoles.map(({ id }) => id),
    supplierId: null,
    customerId: null,
    tenantId: user.tenantId,
    createTime: now(),
  }
  const owner = db(users).rows.find((each) => each.phone === phone && isLeftBehind(db, each))
  // Only the same phone, name and tenant together make it the old account of this person.
  // Otherwise the left-behind account gives the number up: the username 1234567 of account 7
  // becomes 1234567-7 and its phone is emptied.
  const former = owner?.nickname === name && owner.tenantId === user.tenantId ? owner : undefined
  // The number has a new owner, who must not find the papers of the old one.
  if (owner && !former) Object.assign(owner, { username: `${owner.username}-${owner.id}`, phone: '' })
  // Earlier records let go of the account first, so that it ends up linked to the new record
  // alone.
  for (const left of db(employees).rows) if (former && left.userId === former.id) left.userId = null
  if (former) moveToDept(db, former, deptId)
  const account = former ? Object.assign(former, values) : db(users).insert(values)
  if (password) setPassword(db, account.id, password, true)
  else setInitialPassword(db, account.id)
  employee.userId = account.id
  return account
}
