/*
 * Tests the personnel side of the server through its routes: hiring, data scopes, imports,
 * leaving, salary changes and contracts. Nearly all cases start a server, sign in as HR, call
 * routes and then compare the answers with the rows in the database. They rely on the seeded demo
 * data, so fixed ids such as 3, 24 or 28 mean people who exist there. Where a case needs a special
 * situation, it alters the rows directly before the call.
 */
import { expect, it } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { LabourContract } from '../../../src/api/hr/contract.ts'
import type { Employee, EmployeeChange, EmployeeOption, EmployeeStats } from '../../../src/api/hr/employee.ts'
import type { PayrollRun } from '../../../src/api/hr/payroll.ts'
import type { ImportResult } from '../../../src/utils/importRows.ts'
import { roles, users } from '../../access.ts'
import { day, period } from '../../clock.ts'
import { Table, type State } from '../../state.ts'
import { startServer } from '../../testing.ts'
import { isMember, projects, projectTasks } from '../pm/projectBook.ts'
import { customers } from '../scm/partners.ts'
import { approveFully } from '../workflow/start.ts'
import { appraisals } from './appraisalBook.ts'
import { labourContracts, remindOfContracts } from './labourContracts.ts'
import { employeeChanges, employees } from './staff.ts'

/**
 * The entry date makes this a month-end case: three months after 31 August there is no 31
 * November, so the first test expects 2025-11-30 as the regular date.
 */
const newcomer = { empNo: 'E900', name: '叶知秋', phone: '13700000900', deptId: 14, entryDate: '2025-08-31' }

async function startAsHr() {
  const started = await startServer()
  await started.signIn('hr')
  return { ...started, db: started.server.db }
}

it('hires somebody who can sign in, and keeps administrators out of reach of HR', async () => {
  const { call, signIn } = await startAsHr()
  // Role 1 can't be handed out by HR, nor can the password of employee 1 be set by it; both calls
  // are turned down with the same message.
  expect((await call('POST /hr/employee', { ...newcomer, account: { roleIds: [1] } })).msg).toContain(
    '只有管理员',
  )
  expect((await call('PUT /hr/employee/1/account/password', { newPassword: 'Taken1234' })).msg).toContain(
    '只有管理员',
  )
  expect((await call('GET /hr/employee/accounts/101')).code).toBe(404)

  // No roles are given this time, and the account ends up with the ordinary employee role.
  const { data: id } = await call('POST /hr/employee', { ...newcomer, account: { password: 'Welcome123' } })
  expect((await call<Employee>(`GET /hr/employee/${id}`)).data).toMatchObject({
    regularDate: '2025-11-30',
    roleNames: ['员工'],
  })
  const { data: changes } = await call<EmployeeChange[]>(`GET /hr/employee/${id}/changes`)
  expect(changes.map(({ type }) => type)).toEqual(['ENTRY'])
  // The phone number serves as the sign-in name, and the password set by HR counts as expired from
  // the start.
  expect((await signIn(newcomer.phone, 'Welcome123')).data).toMatchObject({ passwordExpired: true })
})

// Each row names a data scope and the departments it should cover besides the user's own record.
// Scope 3 is expected to cover 13 although the roles list 14, so it must not follow that list.
it.each([
  [2, [14]],
  [3, [13]],
  [5, []],
])('lists, counts and offers only the people whom data scope %s covers', async (dataScope, deptIds) => {
  const { call, db } = await startAsHr()
  // All roles are changed, so the scope holds whichever of them the HR user has.
  for (const role of db(roles).rows) Object.assign(role, { dataScope, deptIds: [14] })
  const own = db(users).rows.find(({ username }) => username === 'hr')!.id
  // The expected people are worked out from the rows themselves, independently of the code under
  // test.
  const covered = db(employees).rows.filter(
    ({ userId, deptId }) => userId === own || deptIds.includes(deptId),
  )
  const ids = covered.map(({ id }) => id).toSorted((a, b) => a - b)
  const listed = async (path: string, key: string) => {
    const { data } = await call<PageResult<Record<string, number>>>(`GET ${path}?size=100`)
    // One employee can have several contracts or attendance records, hence the set; sorting makes
    // the order of the pages irrelevant.
    return [...new Set(data.records.map((row) => row[key]!))].toSorted((a, b) => a - b)
  }

  expect(await listed('/hr/employee', 'id')).toEqual(ids)
  expect((await call<EmployeeStats>('GET /hr/employee/stats')).data.active).toBe(ids.length)
  const { data: options } = await call<EmployeeOption[]>('GET /hr/employee/options')
  expect(options.map(({ id }) => id)).toEqual(ids)
  for (const path of ['/hr/contract', '/hr/salary', '/hr/attendance'])
    expect(await listed(path, 'employeeId'), path).toEqual(ids)

  const { data: payrolls } = await call<PageResult<PayrollRun>>('GET /hr/payroll')
  const { data: payroll } = await call<PayrollRun>(`GET /hr/payroll/${payrolls.records[0]!.id}`)
  const empNos = covered.map(({ empNo }) => empNo)
  // Nobody on the payroll may be outside the covered people. The reverse isn't asked, since not
  // everybody covered has to be on it.
  expect(payroll.items.filter(({ empNo }) => !empNos.includes(empNo!))).toEqual([])
  // Shows that the totals are narrowed together with the items and don't give away the real
  // headcount.
  expect(payroll.headcount).toBe(payroll.items.length)
  const path = `/hr/payroll/${payroll.id}`
  const lines = [`POST ${path}/unconfirm`, `POST ${path}/pay`, 'POST /hr/payroll/generate']
  // These act on the payroll as a whole, so seeing a part of it isn't enough.
  for (const line of lines) expect((await call(line, { period: period() })).msg, line).toContain('数据权限')
  const stranger = db(employees).rows.find(({ id }) => !ids.includes(id))!
  // A person outside the scope is answered with 404, as if there were no such record.
  for (const line of [
    'POST /hr/attendance',
    'POST /hr/contract',
    `GET /hr/employee/${stranger.id}/face-photo`,
    `GET /hr/employee/accounts/${stranger.userId}`,
    `PUT /hr/employee/accounts/${stranger.userId}/password`,
  ])
    expect((await call(line, { employeeId: stranger.id, newPassword: 'Taken1234' })).code, line).toBe(404)
  // This lookup answers with null instead of an error.
  expect((await call(`GET /hr/employee/by-user/${stranger.userId}`)).data).toBeNull()
  const form = db(appraisals).rows.findLast(({ employeeId }) => employeeId === stranger.id)!
  expect((await call(`POST /hr/perf/appraisal/${form.id}/review`, {})).code).toBe(403)
})

it('whatever is kept about employees is limited to those whom somebody may see', async () => {
  const { db } = (await startServer()).server
  // Loads every module except the tests, so a newly exported table is examined without being
  // listed here.
  const modules = import.meta.glob<Record<string, unknown>>(['../**/*.ts', '!**/*.test.ts'], { eager: true })
  // Table definitions are recognised by their `create` function, as the modules export many other
  // things.
  const isTable = (value: unknown): value is State<unknown> =>
    Boolean(value) && typeof (value as State<unknown>).create === 'function'
  const tables = Object.values(modules)
    .flatMap((file) => Object.entries(file))
    .filter((entry): entry is [string, State<unknown>] => isTable(entry[1]))
    .filter(([, state]) => {
      const table = db(state)
      // A table is judged by its rows, so one that is empty in the demo data is passed over.
      return table instanceof Table && table.rows.some((row) => 'employeeId' in row)
    })
  // Keeps the next check from passing on an empty list, should the search above stop finding
  // tables.
  expect(tables.length).toBeGreaterThan(8)
  // Collects the names of tables without a limit, so a failure tells which one needs `limitSight`.
  expect(tables.flatMap(([name, { sight }]) => (sight ? [] : name))).toEqual([])
})

it('imports all rows or none', async () => {
  const { call, db } = await startAsHr()
  const before = db(employees).rows.length
  // Both rows share a phone number, so the second one fails. Numbering starts at 2, which makes it
  // row 3; the valid row 2 must not be kept either.
  const rows = [newcomer, { ...newcomer, empNo: 'E901' }].map((data, index) => ({ rowNum: index + 2, data }))
  const { data } = await call<ImportResult>('POST /hr/employee/import', { rows })
  expect(data).toEqual({ imported: 0, errors: [{ rowNum: 3, message: expect.stringContaining('手机号') }] })
  expect(db(employees).rows).toHaveLength(before)
})

it('ends the account and the contract of who leaves, and hands the customers over', async () => {
  const { call, signIn, db } = await startAsHr()
  // Picked out before the change, as afterwards no customer would be found under the old owner.
  // The rows are changed in place, so the list shows the new one.
  const owned = db(customers).rows.filter(({ ownerId }) => ownerId === 3)
  const { data } = await call('POST /hr/employee/3/change', {
    type: 'LEAVE',
    changeDate: day(-1),
    handoverUserId: 5,
  })
  // False means that nothing waits for approval, unlike the salary change further down, which
  // answers true.
  expect(data).toBe(false)
  expect(new Set(owned.map(({ ownerId }) => ownerId))).toEqual(new Set([5]))
  expect(db(labourContracts).rows.findLast(({ employeeId }) => employeeId === 3)?.status).toBe('TERMINATED')
  expect((await signIn('sales')).data).toBeFalsy()
})

// Run once with a successor and once without.
it.each([24, null])('hands unfinished projects and tasks to successor %s', async (handoverUserId) => {
  const { call, db } = await startAsHr()
  const project = db(projects).rows.find(({ status }) => status === 'ACTIVE')!
  const leaverId = project.managerId!
  const [done, open] = db(projectTasks).rows.filter(({ projectId }) => projectId === project.id)
  // One finished and one open task of the leaver: only the open one is to move.
  Object.assign(done!, { assigneeId: leaverId, progress: 100 })
  Object.assign(open!, { assigneeId: leaverId, progress: 40 })

  await call(`POST /hr/employee/${leaverId}/change`, { type: 'LEAVE', changeDate: day(-1), handoverUserId })
  expect([done!.assigneeId, open!.assigneeId]).toEqual([leaverId, handoverUserId])
  // Without a successor the project keeps its manager, whereas the open task is left with nobody.
  expect(project.managerId).toBe(handoverUserId ?? leaverId)
  // Asked for tomorrow, as the membership is judged by date.
  expect(isMember(db, project.id, leaverId, day(1))).toBe(false)
  if (handoverUserId) expect(isMember(db, project.id, handoverUserId, day(1))).toBe(true)
})

it('changes a salary only once it is approved', async () => {
  const { call, db } = await startAsHr()
  const raise = (salary: number) =>
    call('POST /hr/employee/24/change', { type: 'SALARY', changeDate: day(), salary })
  expect((await raise(20_000)).data).toBe(true)
  // A second raise is refused as long as the first is in approval.
  expect((await raise(21_000)).msg).toContain('审批中')
  approveFully(db, db(employeeChanges).rows.at(-1)!)
  await raise(21_000)
  // The newest change comes first. Its `fromSalary` of 20,000 proves that the approved raise had
  // taken effect before the next one was asked for.
  const { data } = await call<EmployeeChange[]>('GET /hr/employee/24/changes')
  expect(data.slice(0, 2)).toMatchObject([
    { status: 'APPROVING', fromSalary: 20_000, toSalary: 21_000 },
    { status: 'DONE', toSalary: 20_000 },
  ])
})

it('reminds of a contract that has expired until there is another', async () => {
  const { call, db } = await startAsHr()
  const contract = db(labourContracts).rows.findLast(({ employeeId }) => employeeId === 28)!
  // Moved into the past by hand; `remindOfContracts` is then what turns the status to EXPIRED.
  contract.endDate = day(-3)
  remindOfContracts(db, 30)
  expect(contract.status).toBe('EXPIRED')
  const listed = async () => {
    const { data } = await call<PageResult<LabourContract>>('GET /hr/contract?expireDays=30&size=100')
    return data.records.some(({ id }) => id === contract.id)
  }
  // The list asks for contracts ending within 30 days, and one that has already ended must still
  // be in it.
  expect(await listed()).toBe(true)
  // An open contract needs no end date. Once it exists, the expired one has a successor and drops
  // out of the list.
  const terms = { employeeId: 28, contractType: 'OPEN', signDate: day(), startDate: day() }
  expect((await call('POST /hr/contract', terms)).code).toBe(200)
  expect(await listed()).toBe(false)
})
