/*
 * Tries the project routes against the seeded project 3: rolling up tasks, guarding timesheets and
 * closing the month. Changes are made through the API as a signed-in user, and the tables are read
 * directly only to find rows or check vouchers.
 */
import { expect, it } from 'vitest'
import type { ProjectTask } from '../../../src/api/pm/task.ts'
import { auditBooks } from '../../books/audit.ts'
import { vouchers } from '../../books/vouchers.ts'
import { day, period } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { timesheets } from './projectBook.ts'

it('rolls tasks up, and lets none move under itself', async () => {
  const { call, signIn } = await startServer()
  await signIn('weiran')
  // Sort 9 puts a new top-level task behind the seeded ones, which have 0, so that at(-1) finds it
  // below.
  const add = async (values: object) =>
    (await call<number>('POST /pm/task', { projectId: 3, parentId: 0, name: 'x', sort: 9, ...values })).data
  const parentId = await add({ planStart: day(), planEnd: day() })
  const first = await add({ parentId, planStart: day(-3), planEnd: day(-1), planHours: 30 })
  await add({ parentId, planStart: day(2), planEnd: day(9), planHours: 10 })
  await call(`PUT /pm/task/${first}/progress`, { progress: 100 })

  const parent = (await call<ProjectTask[]>('GET /pm/task?projectId=3')).data.at(-1)!
  // The parent's own dates give way to those of its children. Of 40 hours the 30 are done, so
  // progress is 75.
  expect(parent).toMatchObject({ planStart: day(-3), planEnd: day(9), planHours: 40, progress: 75 })
  expect((await call(`PUT /pm/task/${parentId}`, { ...parent, parentId: first })).code).toBe(400)
  // A parent's progress comes from its children and can't be set by hand.
  expect((await call(`PUT /pm/task/${parentId}/progress`, { progress: 10 })).code).toBe(400)
})

it("keeps approved hours, and another's, from being changed", async () => {
  const { server, call, signIn } = await startServer()
  await signIn('guochen')
  const entries = server.db(timesheets).rows.filter(({ projectId }) => projectId === 3)
  // The first entry belongs to the signed-in user, who has the project's first task, and is old
  // enough to be approved.
  const [own, others] = [entries[0]!, entries.find(({ userId }) => userId !== entries[0]!.userId)!]
  expect((await call(`PUT /pm/my/timesheet/${own.id}`, { ...own, hours: 1 })).msg).toBe(
    '已通过的工时不能修改',
  )
  // Someone else's entry answers as if it did not exist.
  expect((await call(`DELETE /pm/my/timesheet/${others.id}`)).code).toBe(404)
})

it('closes only what is new, and again what a deleted voucher held', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const close = async () => (await call<number>('POST /pm/accounting/close', { period: period() })).data
  // Takes whatever the seeded data left open, so the counts below concern the new cost alone.
  await close()
  expect(await close()).toBe(0)
  await call('POST /pm/cost', { projectId: 3, costType: 'OTHER', costDate: day(), amount: 100.1 })
  expect(await close()).toBe(1)
  const voucher = server.db(vouchers).rows.at(-1)!
  expect(voucher.entries.map(({ debit, credit }) => debit - credit)).toEqual([100.1, -100.1])
  await call(`DELETE /fin/voucher/${voucher.id}`)
  // Deleting the voucher frees the cost for one more close; the close after that finds nothing.
  expect([await close(), await close()]).toEqual([1, 0])
  expect(auditBooks(server.db)).toEqual([])
})
