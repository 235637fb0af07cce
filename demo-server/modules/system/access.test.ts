/*
 * Drives the server through its routes to check who may change roles, menus, departments, tenants
 * and staff, and what each tenant sees. Each test starts its own server, signs in and compares
 * answer codes or messages. Where a state would take many requests to reach, the test writes it
 * straight into the tables through server.db. Steps within a test build on one another, above all
 * in the tenant test, where sign-ins switch between two tenants.
 */
import { expect, it } from 'vitest'
import type { MenuRecord, UserInfo } from '../../../src/api/system/auth.ts'
import type { FeatureCatalog } from '../../../src/api/system/tenant.ts'
import { menus, roles, users } from '../../access.ts'
import { day, period } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { employeeChanges, employees } from '../hr/staff.ts'
import { approveFully } from '../workflow/start.ts'

it('protects the administrator’s role, and keeps menus and departments from moving under themselves', async () => {
  const { call, signIn } = await startServer()
  await signIn('admin')
  const admin = { name: '管理员', code: 'admin', sort: 1, status: 1 }
  // Each entry is a method with its path, and a body where one is needed. All run in turn on one
  // server, so a request wrongly let through could also upset the entries after it.
  const refused: [string, object?][] = [
    ['DELETE /system/role/1'],
    ['PUT /system/role/1/status', { status: 0 }],
    ['PUT /system/role/1', { ...admin, status: 0 }],
    ['PUT /system/role/1', { ...admin, code: 'root' }],
    ['PUT /system/role/3', admin],
    ['DELETE /system/role/1/users/2,1'],
    ['DELETE /system/role/3'],
    ['PUT /system/menu/1', { parentId: 1001 }],
    ['PUT /system/menu/1001', { type: 'F' }],
    ['DELETE /system/menu/1001'],
    // The way back to the menus.
    ['PUT /system/menu/1002', { status: 0 }],
    ['PUT /system/menu/1', { visible: 0 }],
    // Another page's address.
    ['PUT /system/menu/1012', { path: 'role' }],
    ['PUT /system/dept/2', { parentId: 3 }],
    ['PUT /system/tenant/1/status', { status: 0 }],
    ['DELETE /system/tenant/1'],
    ['DELETE /system/tenant-package/1'],
  ]
  // The request line is compared along with the code, so a failure names the request that caused
  // it.
  for (const [line, body] of refused) expect([line, (await call(line, body)).code]).toEqual([line, 400])
})

it('lets only who holds every right make administrators', async () => {
  const { server, call, signIn } = await startServer()
  const assign = server.db(menus).rows.find(({ perms }) => perms === 'sys:role:assignUser')!
  // Role 3 gains the right to assign users. The same request then fails for role 1 and passes for
  // role 4, so the 403 stems from the role being handed out and not from a missing right.
  server.db(roles).get(3).menuIds.push(assign.id)
  await signIn('sales')
  expect((await call('POST /system/role/1/users', { userIds: [3] })).code).toBe(403)
  expect((await call('POST /system/role/4/users', { userIds: [3] })).code).toBe(200)
})

it('gives a new tenant’s administrator the chosen modules and their own people, until the tenant ends', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const { features } = (await call<FeatureCatalog>('GET /system/tenant-package/features')).data
  const menuIds = features.flatMap((module) => (['system', 'fin'].includes(module.key) ? module.menuIds : []))
  // The limit of 2 leaves room for the administrator and one employee, which the second hire
  // further down runs into.
  const tenant = {
    name: '新租户',
    status: 1,
    packageId: null,
    accountLimit: 2,
    menuIds: [...menuIds, 1003],
    adminUsername: 'xin',
  }
  // The refused attempt must leave nothing behind, as the next one uses the same user name.
  expect((await call('POST /system/tenant', { ...tenant, adminPassword: 'short' })).code).toBe(400)
  const { data: id } = await call<number>('POST /system/tenant', { ...tenant, adminPassword: 'Secret123' })
  expect(JSON.stringify(await call(`GET /system/tenant/${id}`))).not.toContain('Secret123')

  await signIn('xin', 'Secret123')
  expect((await call<UserInfo>('GET /auth/info')).data.tenantName).toBe('新租户')
  // Compared whole and in order, so a menu too many fails just as a missing one does.
  expect((await call<MenuRecord[]>('GET /auth/menus')).data.map(({ path }) => path)).toEqual([
    '/wms',
    '/fin',
    '/hr',
    '/system',
  ])
  expect((await call('GET /system/user')).data).toMatchObject({ total: 1 })
  expect((await call('GET /fin/voucher')).code).toBe(400)

  const { data: deptId } = await call<number>('POST /system/dept', { name: '总部', parentId: 0 })
  // The phone number doubles as employee number, so each new phone gives a new one. The values
  // come last and can override a default, as deptId 1 does in the first call, pointing outside the
  // tenant's own department.
  const hire = (phone: string, values = {}) =>
    call('POST /hr/employee', { empNo: phone, name: '新人', phone, deptId, entryDate: day(), ...values })
  expect((await hire('13900000001', { deptId: 1 })).code).toBe(400)
  // Someone outside the new tenant has left, and their disabled account still holds the phone
  // number. The hire must succeed and blank the number on the old account, leaving that account
  // disabled.
  const leaver = { id: 28, status: 0, nickname: '新人', phone: '13900000001' }
  Object.assign(server.db(users).get(28), leaver)
  Object.assign(server.db(employees).get(28), { status: 'LEFT' })
  expect((await hire('13900000001')).code).toBe(200)
  expect(server.db(users).get(28)).toMatchObject({ status: 0, phone: '' })
  // New rows go to the end of the table, so the last one is the employee just hired; the change to
  // approve is found likewise.
  await call(`POST /hr/employee/${server.db(employees).rows.at(-1)!.id}/change`, {
    type: 'SALARY',
    changeDate: day(),
    salary: 9000,
  })
  approveFully(server.db, server.db(employeeChanges).rows.at(-1)!)
  expect((await hire('13900000002')).msg).toContain('上限 2')
  // Still one employee: the refused hire added nobody, and those of the first tenant stay out of
  // sight.
  expect((await call('GET /hr/employee')).data).toMatchObject({ total: 1, records: [{ name: '新人' }] })
  expect((await call('GET /system/tenant')).code).toBe(403)
  // Role 1 exists, but for this tenant it is answered as not found, while the list of tenants
  // above is a matter of rights and gives 403.
  expect((await call('GET /system/role/1')).code).toBe(404)

  await signIn('admin')
  // The separation holds the other way too: the administrator does not find the tenant's employee,
  // and the payroll still generates with that employee's salary change on record.
  expect((await call('GET /hr/employee?keyword=新人')).data).toMatchObject({ total: 0 })
  expect((await call('POST /hr/payroll/generate', { period: period() })).msg).toBe('success')
  await call(`PUT /system/tenant/${id}/status`, { status: 0 })
  // A disabled tenant and an expired one are turned away with different messages.
  expect((await signIn('xin', 'Secret123')).msg).toBe('租户已停用')
  expect((await signIn('hefeng')).msg).toBe('租户已到期')
})

it('deletes a department once everybody has left it, and records go on naming it', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const { data: deptId } = await call<number>('POST /system/dept', { name: '临时组', parentId: 1 })
  const [employee, account] = [server.db(employees).get(28), server.db(users).get(28)]
  // Employee and account each carry the department, so both are moved into it.
  for (const row of [employee, account]) row.deptId = deptId
  expect((await call(`DELETE /system/dept/${deptId}`)).code).toBe(400)
  // Both rows keep their deptId. Marking the one as left and the other as disabled is enough for
  // the deletion, and the employee's record can still name the department afterwards.
  Object.assign(employee, { status: 'LEFT' })
  account.status = 0
  expect((await call(`DELETE /system/dept/${deptId}`)).code).toBe(200)
  expect(JSON.stringify(await call('GET /system/dept'))).not.toContain('临时组')
  expect((await call('GET /hr/employee/28')).data).toMatchObject({ deptName: '临时组' })
})
