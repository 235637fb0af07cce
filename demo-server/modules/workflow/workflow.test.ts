/*
 * Tests the approval workflow through its HTTP routes, from the start of a request to its end,
 * along with the publishing of processes and the approval of business documents. `openOffice`
 * starts a server for each test and returns helpers that act as a named user, while `asked` reads
 * the open tasks straight from the database. Most steps follow one pattern: somebody acts, then
 * the test compares who is asked next. The order of the calls matters, as each builds on the state
 * that the one before has left.
 */
import { expect, it } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { ApprovalInstance, ApprovalInstanceDetail } from '../../../src/api/workflow/instance.ts'
import type { ProcessModel } from '../../../src/api/workflow/model.ts'
import type { ApprovalTask } from '../../../src/api/workflow/task.ts'
import { userName, users } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { messages } from '../../messages.ts'
import { startServer } from '../../testing.ts'
import { approver, choose, flow, head, otherwise, rule, together, user, when } from './design.ts'
import { instances, openTasks } from './engine.ts'
import { processes } from './models.ts'
import { startApproval } from './start.ts'

/**
 * `start`, `view` and `act` sign their user in and leave them signed in, so a bare `call` after
 * them runs as that user. Tests that need somebody else call `signIn` first.
 */
async function openOffice() {
  const { call, signIn, server } = await startServer()
  const { db } = server
  const idOf = (username: string) => db(users).rows.find((each) => each.username === username)!.id

  async function start(username: string, modelKey: string, formData: object) {
    await signIn(username)
    return (await call<string>('POST /workflow/instance', { modelKey, formData })).data
  }
  async function view(username: string, id: string, query = '') {
    await signIn(username)
    return (await call<ApprovalInstanceDetail>(`GET /workflow/instance/${id}${query}`)).data
  }
  // The task is found through the person's own view of the request, so a test names people and
  // never needs task ids. It also means that the view is read anew before each action.
  async function act(username: string, id: string, action: string, body: object = {}) {
    const { todoTaskId } = await view(username, id)
    return call(`POST /workflow/task/${todoTaskId}/${action}`, body)
  }
  /** Who is asked right now. */
  const asked = (id: string) =>
    openTasks(db, db(instances).get(id)).map((task) => `${task.nodeName} ${userName(db, task.userId)}`)
  return { call, signIn, db, idOf, start, view, act, asked }
}

const machine = { equipment: '回流焊炉', qty: 1, amount: 80000, reason: '扩产' }

// The steps show the ways of deciding one by one: parallel branches, all of several approvers,
// approvers in turn, and one of several.
it('leads a request through branches and every way of deciding together', async () => {
  const { act, asked, start, view } = await openOffice()
  // `smuggled` is no field of the form and must not reach the stored data.
  const id = await start('dengjun', 'equipment_purchase', { ...machine, smuggled: true })
  // He heads his own department, so the next one up decides.
  expect(asked(id)).toEqual(['主管审批 郑凯'])
  await act('zhengkai', id, 'approve', { comment: ' 同意 ' })
  // Two branches run side by side. In the finance one both people are asked at once, and both have
  // to approve; the technical one asks its people in turn.
  expect(asked(id)).toEqual(['财务评审 余红', '财务评审 江帆', '技术评审 潘磊'])
  await act('yuhong', id, 'approve')
  // User 11 is the one who signs in as `planner` below. The transfer replaces only the person, so
  // the next in turn is asked after `planner` approves.
  await act('panlei', id, 'transfer', { userId: 11, comment: '请代为评审' })
  expect(asked(id)).toEqual(['财务评审 江帆', '技术评审 宋雨'])
  await act('planner', id, 'approve')
  expect(asked(id)).toEqual(['财务评审 江帆', '技术评审 蔡文'])
  await act('caiwen', id, 'approve')
  const halfway = await view('dengjun', id)
  expect(halfway).toMatchObject({ formData: machine, cancelable: true, todoTaskId: null })
  // `toMatchObject` ignores additional fields, so the absence needs a check of its own.
  expect(halfway.formData).not.toHaveProperty('smuggled')
  // Only one approval is still due here, yet three nodes count as running: a node's status tells
  // more than who has a task.
  expect(Object.values(halfway.nodeStatus!).filter((status) => status === 'RUNNING')).toHaveLength(3)
  await act('accountant', id, 'approve')
  expect(asked(id)).toEqual(['总经理审批 陆远'])
  await act('luyuan', id, 'approve')
  // Both are asked, but the approval of `buyer` alone ends the request. That is why the records
  // below hold one entry for this step.
  expect(asked(id)).toEqual(['采购办理 许巍', '采购办理 何静'])
  await act('buyer', id, 'approve')

  const { status, records, nodeStatus } = await view('dengjun', id)
  expect(status).toBe('APPROVED')
  // The records keep the order of events, including the copy sent after the first approval and the
  // transfer, not just decisions.
  expect(records.map(({ action, userName: name }) => `${action} ${name}`)).toEqual([
    'START 邓军',
    'APPROVE 郑凯',
    'CC 沈嘉禾',
    'APPROVE 余红',
    'TRANSFER 潘磊',
    'APPROVE 宋雨',
    'APPROVE 蔡文',
    'APPROVE 江帆',
    'APPROVE 陆远',
    'APPROVE 何静',
  ])
  expect(records[1]!.comment).toBe('同意')
  expect(new Set(Object.values(nodeStatus!))).toEqual(new Set(['DONE']))
})

it('tells the second of two approvers who was first, and shows how things stand', async () => {
  const { act, call, signIn, start, view } = await openOffice()
  const id = await start('sales', 'sample_use', { sample: 'TC-200', qty: 1, purpose: '内部测试' })
  await act('chenyue', id, 'approve')
  // The task id is kept while the task is still open, since the view no longer offers it once
  // `warehouse` has decided.
  const { todoTaskId } = await view('fangmin', id)
  await act('warehouse', id, 'reject', { comment: '已无库存' })

  await signIn('fangmin')
  const late = await call(`POST /workflow/task/${todoTaskId}/approve`, {})
  expect(late).toMatchObject({ code: 400, msg: '该任务已由赵国强处理' })
  // The id of the lapsed task still opens the request, but gives nothing to act on.
  const now = await view('fangmin', id, `?taskId=${todoTaskId}`)
  expect(now).toMatchObject({ status: 'REJECTED', todoTaskId: null })
  expect(now.records.at(-1)).toMatchObject({ action: 'REJECT', userName: '赵国强', comment: '已无库存' })
  // The large page matters: on a short one the request could be missing just because it stands
  // further back.
  const todo = await call<PageResult<ApprovalTask>>('GET /workflow/task/todo?size=100')
  expect(todo.data.records.some(({ processInstanceId }) => processInstanceId === id)).toBe(false)
})

it('keeps requests to those concerned', async () => {
  const { act, call, db, idOf, signIn, start, view } = await openOffice()
  const id = await start('sales', 'regular_employment', {})
  const { todoTaskId } = await view('chenyue', id)
  // This user has no part in the request, so reading it, ending it and deciding its task are all
  // refused, and so is the list of all requests.
  await signIn('fangmin')
  for (const line of [
    `GET /workflow/instance/${id}`,
    `POST /workflow/instance/${id}/cancel`,
    `POST /workflow/instance/${id}/terminate`,
    `POST /workflow/task/${todoTaskId}/approve`,
    'GET /workflow/instance',
  ]) {
    expect(await call(line, line.startsWith('POST') ? { reason: 'x' } : undefined), line).toMatchObject({
      code: 403,
    })
  }
  // Neither the supplier's account nor the person who hands the task on may receive it. Both
  // attempts leave the task where it was, which the message at the end relies on.
  for (const stranger of ['supplier', 'chenyue']) {
    expect((await act('chenyue', id, 'transfer', { userId: idOf(stranger) })).code).toBe(400)
  }

  // The last `act` has left the approver signed in, and it is the applicant who withdraws the
  // request.
  await signIn('sales')
  expect(await call(`POST /workflow/instance/${id}/cancel`, {})).toMatchObject({ code: 200 })
  expect(await call(`POST /workflow/instance/${id}/cancel`, {})).toMatchObject({
    code: 400,
    msg: '流程已经结束',
  })
  // The withdrawal is told to the person whose task was open at that moment.
  expect(db(messages).rows.at(-1)).toMatchObject({
    userId: idOf('chenyue'),
    title: '林晓彤的转正申请已撤回，无需审批',
  })
})

// Each row corrects the field that the row before it failed on and breaks another. The answer
// names a single field, even for the empty form.
it.each([
  [{}, '请填写目的地'],
  [{ destination: '上海', beginDate: '明天' }, '出发日期填写有误'],
  [{ destination: '上海', beginDate: '2026-03-01', days: '两天' }, '天数填写有误'],
  [{ destination: '上海', beginDate: '2026-03-01', days: 2, transport: '火箭' }, '交通方式填写有误'],
])('refuses the form %j', async (formData, msg) => {
  const { call, signIn } = await openOffice()
  await signIn('sales')
  expect(await call('POST /workflow/instance', { modelKey: 'business_trip', formData })).toMatchObject({
    code: 400,
    msg,
  })
})

it('runs each request by the version it began with', async () => {
  const { act, asked, call, db, signIn, start, view } = await openOffice()
  const process = db(processes).rows.find(({ modelKey }) => modelKey === 'regular_employment')!
  // This request starts before the new design is deployed and has to keep the steps of the first
  // version.
  const old = await start('sales', 'regular_employment', {})
  await signIn('admin')
  const deploy = () => call<number>(`POST /workflow/model/${process.id}/deploy`)
  const save = (design: object) => call(`PUT /workflow/model/${process.id}/design`, design)
  await save({ form: [], flow: flow(approver('总经理审批', user('luyuan'))) })
  // Deploying answers with the number of the version, here the second.
  expect(await deploy()).toMatchObject({ data: 2 })

  const fresh = await start('sales', 'regular_employment', {})
  expect(asked(fresh)).toEqual(['总经理审批 陆远'])
  await act('chenyue', old, 'approve')
  // The new design has no such step, so the old request can only have it from its own version.
  expect(asked(old)).toEqual(['人事确认 邱岚', '人事确认 毛艺'])
  await signIn('admin')
  // Deleting the process stops new requests, but the running one keeps its name and state.
  await call(`DELETE /workflow/model/${process.id}`)
  expect(await view('sales', old)).toMatchObject({ status: 'RUNNING', processName: '转正申请' })
  expect(await call('POST /workflow/instance', { modelKey: 'regular_employment' })).toMatchObject({
    code: 404,
  })
})

it('publishes only what requests can run by, and all that it comes with', async () => {
  const { call, db, signIn } = await openOffice()
  await signIn('admin')
  const deploy = (id: number) => call<number>(`POST /workflow/model/${id}/deploy`)
  // Some of the processes that the demo comes with have no flow yet, and only those may be
  // refused.
  for (const { id, name, flow: designed } of db(processes).rows) {
    expect(await deploy(id), name).toMatchObject({ code: designed ? 200 : 400 })
  }

  // One process serves for all the designs below, each save replacing the design before it.
  const { id } = db(processes).rows[0]!
  const boss = approver('总经理审批', user('luyuan'))
  const days = { field: 'days', label: '天数', type: 'NUMBER' }
  // Builds a flow with one condition branch, whose rules form a single group: `after(['days',
  // 'GT', 3])` gives one group of one rule, and `after()` a group without rules.
  const after = (...rules: Parameters<typeof rule>[]) =>
    flow(boss, choose('天数', when('长假', [rules.map((each) => rule(...each))], boss), otherwise()))
  // Only the first design can run. Each of the others has one fault: a blank value, an unknown
  // field, no rules, no steps, a blank name, no approver, an empty branch, a field given twice, a
  // field name that is refused, or a choice without options.
  for (const [design, code] of [
    [{ form: [days], flow: after(['days', 'GT', 3]) }, 200],
    [{ form: [days], flow: after(['days', 'GT', ' ']) }, 400],
    [{ form: [days], flow: after(['hours', 'GT', 3]) }, 400],
    [{ form: [days], flow: after() }, 400],
    [{ form: [], flow: flow() }, 400],
    [{ form: [], flow: flow({ ...boss, name: ' ' }) }, 400],
    [{ form: [], flow: flow(approver('主管', user())) }, 400],
    [{ form: [], flow: flow(boss, together('会审', { 财务: [] })) }, 400],
    [{ form: [days, days], flow: flow(boss) }, 400],
    [{ form: [{ ...days, field: 'wfDays' }], flow: flow(boss) }, 400],
    [{ form: [{ ...days, type: 'SELECT', options: [] }], flow: flow(boss) }, 400],
  ] as const) {
    // Saving accepts a faulty draft; it is the deployment that checks it.
    expect(await call(`PUT /workflow/model/${id}/design`, design)).toMatchObject({ code: 200 })
    expect(await deploy(id), JSON.stringify(design)).toMatchObject({ code })
  }
  // A design without any `flow` is refused on saving already, unlike one whose flow is empty.
  expect(await call(`PUT /workflow/model/${id}/design`, { form: [] })).toMatchObject({ code: 400 })
})

it('protects the processes of business documents', async () => {
  const { call, signIn } = await openOffice()
  await signIn('admin')
  const { data } = await call<PageResult<ProcessModel>>('GET /workflow/model?size=100&category=SALES')
  const sales = data.records.find(({ modelKey }) => modelKey === 'scm_sales')!
  // The process is designed but was never deployed, hence no version and status 0.
  expect(sales).toMatchObject({ builtIn: true, status: 0, version: null, designed: true })
  for (const line of [`DELETE /workflow/model/${sales.id}`, `PUT /workflow/model/${sales.id}/status`]) {
    expect(await call(line, { status: 1 })).toMatchObject({ code: 400 })
  }
  // Deploying is what turns it on: it yields version 1 and status 1, though setting the status
  // directly was refused above.
  expect((await call(`POST /workflow/model/${sales.id}/deploy`)).data).toBe(1)
  expect((await call<ProcessModel>(`GET /workflow/model/${sales.id}`)).data.status).toBe(1)
})

it('moves a business document on, unless the document refuses', async () => {
  const { act, db, idOf, view } = await openOffice()
  const claim = { id: 1, amount: 300, status: 'DRAFT', flowInstanceId: 0, approvedBy: '' }
  // `ended` reads this variable when it is called, so raising it later changes the outcome for the
  // same request.
  let budget = 0
  const submission = {
    kind: 'fin_claim',
    record: claim,
    documentNo: 'BX001',
    link: '/fin/claim?id=1',
    userId: idOf('sales'),
    details: [],
    // Runs when the approval has come to its end. With a budget of 0 the claim of 300 throws and
    // stays unchanged; with 1000 it takes the status and the approver's name.
    ended({ status, userName: name }: { status: string; userName: string }) {
      if (budget < claim.amount) throw new Refusal('预算不足', 'Over budget')
      Object.assign(claim, { status, approvedBy: name })
    },
  }
  // Without a process in force for the kind, nothing starts and the record isn't touched. The
  // second call does start one, and writes the status and the instance id into `claim`.
  expect(startApproval(db, { ...submission, kind: 'scm_sales' })).toBe(false)
  expect(claim).toMatchObject({ status: 'DRAFT', flowInstanceId: 0 })
  expect(startApproval(db, submission)).toBe(true)
  expect(claim.status).toBe('APPROVING')

  const id = String(claim.flowInstanceId)
  await act('chenyue', id, 'approve')
  // Taken before the refused approval and compared as a whole after it: the refusal must undo the
  // decision, its record and the closing of the task, so that the same person can approve again.
  const before = await view('yuhong', id)
  expect(before).toMatchObject({ name: '报销单 BX001' })
  expect(before.business).toContainEqual({ field: 'amount', label: '报销金额', type: 'NUMBER', value: 300 })
  expect(await act('yuhong', id, 'approve')).toMatchObject({ code: 400, msg: '预算不足' })
  expect(await view('yuhong', id)).toEqual(before)

  budget = 1000
  await act('yuhong', id, 'approve')
  expect(claim).toMatchObject({ status: 'APPROVED', approvedBy: '余红' })
  // The applicant, not the approver, is told, with the link from the submission.
  const told = { userId: idOf('sales'), title: '报销单 BX001已通过', link: '/fin/claim?id=1' }
  expect(db(messages).rows.at(-1)).toMatchObject(told)
})

it('asks the administrators when nobody else can be asked', async () => {
  const { asked, call, db, signIn, start } = await openOffice()
  const process = db(processes).rows.find(({ modelKey }) => modelKey === 'regular_employment')!
  // Written straight into the published flow, without a deployment. Both steps look for the same
  // superior and find nobody for this applicant; only the second may pass by itself.
  process.published!.flow = flow(approver('主管审批', head(9)), {
    ...approver('确认', head(9)),
    emptyAction: 'AUTO_PASS',
  })
  const id = await start('luyuan', 'regular_employment', {})
  expect(asked(id)).toEqual(['主管审批 沈嘉禾'])
  await signIn('admin')
  const { data } = await call<PageResult<ApprovalTask>>('GET /workflow/task/todo')
  // One approval is enough, because the second step passes without a task.
  await call(`POST /workflow/task/${data.records[0]!.taskId}/approve`, {})
  const list = await call<PageResult<ApprovalInstance>>('GET /workflow/instance?status=APPROVED')
  expect(list.data.records[0]).toMatchObject({ id, name: '陆远的转正申请' })
})

it('asks the administrators in place of closed accounts, even where nobody needs to be found', async () => {
  const { act, asked, call, db, idOf, signIn, start } = await openOffice()
  const process = db(processes).rows.find(({ modelKey }) => modelKey === 'regular_employment')!
  // This setting covers steps for which nobody is found. Here the approvers are found and lose
  // their accounts later, so the steps must not pass.
  const passing = { emptyAction: 'AUTO_PASS' } as const
  process.published!.flow = flow(
    { ...approver('付款审批', user('accountant')), ...passing },
    { ...approver('会签', user('buyer', 'planner')), ...passing, approveMode: 'SEQUENTIAL' },
  )
  const id = await start('sales', 'regular_employment', {})
  const close = async (username: string) => {
    await signIn('admin')
    await call(`PUT /hr/employee/${idOf(username)}/account/status`, { status: 0 })
  }
  // The task is already open and moves to the administrator.
  await close('accountant')
  expect(asked(id)).toEqual(['付款审批 沈嘉禾'])
  await act('admin', id, 'approve')
  // `planner` is second in turn, so closing that account doesn't change who is asked now.
  await close('planner')
  expect(asked(id)).toEqual(['会签 何静'])
  await close('buyer')
  expect(asked(id)).toEqual(['会签 沈嘉禾'])
})
