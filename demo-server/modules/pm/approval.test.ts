import { expect, it } from 'vitest'
import type { Project } from '../../../src/api/pm/project.ts'
import type { ApprovalInstanceDetail } from '../../../src/api/workflow/instance.ts'
import { actor } from '../../access.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { instances, openTasks } from '../workflow/engine.ts'
import { projects } from './projectBook.ts'

it('starts a project with the amount that was approved', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('weiran')
  const dates = { planStart: day(), planEnd: day(30) }
  const values = { code: 'ZZ1', name: '新线', type: 'INTERNAL', contractAmount: 100000, ...dates }
  const { data: id } = await call<number>('POST /pm/project', values)
  await call(`PUT /pm/project/${id}/status`, { status: 'ACTIVE' })
  const { data: project } = await call<Project>(`GET /pm/project/${id}`)
  await call(`PUT /pm/project/${id}`, { ...project, contractAmount: 900000 })
  const row = server.db(projects).get(id) as { flowInstanceId?: number; contractAmount?: number }
  const instance = server.db(instances).get(row.flowInstanceId!)
  const task = openTasks(server.db, instance)[0]!
  await signIn(actor(server.db, task.userId).user.username)
  const seen = await call<ApprovalInstanceDetail>(`GET /workflow/instance/${instance.id}`)
  await call(`POST /workflow/task/${task.id}/approve`, {})
  expect(seen.data.business!.find(({ field }) => field === 'contractAmount')!.value).toBe(row.contractAmount)

  await signIn('weiran')
  await call(`PUT /pm/project/${id}`, { ...project, contractAmount: 5 })
  expect(instance.business.find(({ field }) => field === 'contractAmount')!.value).toBe(900000)
})
