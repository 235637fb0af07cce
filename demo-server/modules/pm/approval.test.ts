/*
 * Checks that a project's approval follows the project while it is being decided and stands still
 * afterwards. Both tests go through the HTTP routes as different users and then look straight into
 * the server's tables, whose rows show later changes without being read again.
 */
import { expect, it } from 'vitest'
import type { Project } from '../../../src/api/pm/project.ts'
import type { ApprovalInstanceDetail } from '../../../src/api/workflow/instance.ts'
import { actor } from '../../access.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { approver, flow, user } from '../workflow/design.ts'
import { instances, openTasks } from '../workflow/engine.ts'
import { processes } from '../workflow/models.ts'
import { projects } from './projectBook.ts'

it('starts a project with the amount that was approved', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('weiran')
  const dates = { planStart: day(), planEnd: day(30) }
  const values = { code: 'ZZ1', name: '新线', type: 'INTERNAL', contractAmount: 100000, ...dates }
  const { data: id } = await call<number>('POST /pm/project', values)
  await call(`PUT /pm/project/${id}/status`, { status: 'ACTIVE' })
  const { data: project } = await call<Project>(`GET /pm/project/${id}`)
  // The amount changes while the approval is open, so the approver must see 900000 and not the
  // 100000 it started with.
  await call(`PUT /pm/project/${id}`, { ...project, contractAmount: 900000 })
  const row = server.db(projects).get(id) as { flowInstanceId?: number; contractAmount?: number }
  const instance = server.db(instances).get(row.flowInstanceId!)
  const task = openTasks(server.db, instance)[0]!
  // The flow decides who has the task, so the test signs in as that user instead of naming one.
  await signIn(actor(server.db, task.userId).user.username)
  const seen = await call<ApprovalInstanceDetail>(`GET /workflow/instance/${instance.id}`)
  await call(`POST /workflow/task/${task.id}/approve`, {})
  expect(seen.data.business!.find(({ field }) => field === 'contractAmount')!.value).toBe(row.contractAmount)

  await signIn('weiran')
  // The approval is over by now, and its record must keep the amount that was agreed to.
  await call(`PUT /pm/project/${id}`, { ...project, contractAmount: 5 })
  expect(instance.business.find(({ field }) => field === 'contractAmount')!.value).toBe(900000)
})

it('asks everybody again when what they have agreed to has changed', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const process = db(processes).rows.find(({ modelKey }) => modelKey === 'pm_project')!
  // Two approvers in a row leave a moment when one has agreed and the other has not, which the
  // rest of the test needs.
  process.published!.flow = flow(approver('经理', user('zhouming')), approver('总经理', user('luyuan')))
  await signIn('weiran')
  const dates = { planStart: day(), planEnd: day(30) }
  const values = { code: 'ZZ2', name: '新线', type: 'INTERNAL', contractAmount: 100000, ...dates }
  const { data: id } = await call<number>('POST /pm/project', values)
  await call(`PUT /pm/project/${id}/status`, { status: 'ACTIVE' })
  const project = db(projects).get(id)
  const instance = db(instances).get(project.flowInstanceId!)
  // Looked up at each call, because starting again replaces the open task.
  const taskOf = () => openTasks(db, instance)[0]!
  // The default task is found before signing in; passing one allows answering a task that is out
  // of date.
  const approve = async (username: string, task = taskOf()) => {
    await signIn(username)
    return call(`POST /workflow/task/${task.id}/approve`, {})
  }
  const change = async (fields: object) => {
    await signIn('weiran')
    return call(`PUT /pm/project/${id}`, { ...project, ...fields })
  }

  const first = taskOf()
  await change({ contractAmount: 200000 })
  expect(taskOf().id, 'whoever is asked the same has it on the screen').toBe(first.id)
  await approve('zhouming')
  const second = taskOf()
  // The description is no part of what is approved, so the second approver's task must remain the
  // very same object.
  await change({ description: '与审批无关' })
  expect(taskOf()).toBe(second)
  await change({ contractAmount: 900000 })
  // The first approver had agreed to 200000. With 900000 the second one's old task is refused and
  // the round begins again at the first.
  expect(await approve('luyuan', second)).toMatchObject({ code: 400 })
  expect(taskOf()).toMatchObject({ nodeName: '经理' })
  expect(instance.records.at(-1)).toMatchObject({ action: 'START', comment: '内容已修改，重新审批' })
  await approve('zhouming')
  await approve('luyuan')
  expect(project.status).toBe('ACTIVE')
})
