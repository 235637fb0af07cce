/*
 * Serves the requests of a workflow over HTTP: what can be started, starting it, lists, details,
 * withdrawal and termination. The routes only check access and shape the answers, while changes of
 * state are left to the engine and to `startRequest`. Both lists run through `list`, which
 * filters, sorts and pages the rows before `row` turns them into answers. `detail` builds on the
 * same `row` and adds the flow, its progress and what the caller may do. Ids leave as strings,
 * though the tables hold numbers.
 */
import type { PageResult } from '../../../src/api/client.ts'
import type {
  ApprovalInstance,
  ApprovalInstanceDetail,
  ApprovalRecord,
  StartableModel,
} from '../../../src/api/workflow/instance.ts'
import { userName } from '../../access.ts'
import { Forbidden, NotFound } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import type { Database } from '../../state.ts'
import {
  copies,
  instances,
  namesOf,
  openTasks,
  tasksOf,
  terminate,
  withdraw,
  type Instance,
} from './engine.ts'
import type { Process } from './process.ts'
import { seedRequests } from './requests.ts'
import { startable, startRequest } from './start.ts'

export default defineModule({
  name: 'workflow',
  seed: seedRequests,

  routes({ db, get, post }) {
    get<StartableModel[]>('/workflow/start/models', () => startable(db).map(summary))
    get<StartableModel>('/workflow/start/models/:key', ({ params }) => {
      const process = startable(db).find(({ modelKey }) => modelKey === params.key)
      if (!process) throw new NotFound()
      // Adds the published form and flow, not the design that may be under way, so the user fills
      // in what the request will run by.
      return { ...summary(process), ...process.published }
    })

    post<string, { modelKey: string; formData?: Record<string, unknown> }>(
      '/workflow/instance',
      ({ user, body: { modelKey, formData = {} } }) =>
        String(startRequest(db, modelKey, user.id, formData).id),
    )
    get<PageResult<ApprovalInstance>>('/workflow/instance/mine', (call) =>
      list(call, ({ startUserId }) => startUserId === call.user.id),
    )
    get<PageResult<ApprovalInstance>>('/workflow/instance', (call) => list(call, () => true), {
      perm: 'wf:instance:list',
    })
    get<ApprovalInstanceDetail>('/workflow/instance/:id', (call) => {
      const instance = db(instances).get(call.id)
      // The route has no `perm` of its own, because access depends on the request as much as on
      // the user.
      if (!mayRead(instance, call)) throw new Forbidden()
      return detail(instance, call)
    })

    // A missing reason becomes an empty string and blanks are trimmed. `withdraw` accepts that,
    // while `terminate` refuses it, so spaces alone are no reason.
    const reasonOf = ({ body }: Call) => String(body.reason ?? '').trim()
    post('/workflow/instance/:id/cancel', (call) => {
      // Needs no permission, as `withdraw` refuses anyone but the initiator.
      withdraw(db, db(instances).get(call.id), call.user, reasonOf(call))
    })
    post(
      '/workflow/instance/:id/terminate',
      (call) => {
        // `terminate` does not check the user, so the `perm` below is what limits this route.
        terminate(db, db(instances).get(call.id), call.user, reasonOf(call))
      },
      { perm: 'wf:instance:cancel' },
    )
  },
})

const summary = ({ modelKey, name, category, icon, remark }: Process): StartableModel => ({
  modelKey,
  name,
  category,
  icon,
  remark,
})

function list({ db, query }: Call, wanted: (instance: Instance) => boolean): PageResult<ApprovalInstance> {
  const { name = '', status } = query
  // The name may match the request or its process, and an empty one matches everything. Filtering
  // comes before paging, so that the page is cut from the matching rows only.
  const found = db(instances).rows.filter(
    (instance) =>
      wanted(instance) &&
      (!status || instance.status === status) &&
      [instance.name, instance.processName].some((text) => text.includes(name.trim())),
  )
  const page = toPage(found.toSorted(newestFirst), query)
  return { ...page, records: page.records.map((instance) => row(db, instance)) }
}

/**
 * Requests started at the same time are ordered by id, higher first, which keeps pages stable.
 */
const newestFirst = (a: Instance, b: Instance) => b.startTime.localeCompare(a.startTime) || b.id - a.id

/**
 * Current nodes are read from the open tasks, so an ended request shows none.
 */
const row = (db: Database, instance: Instance): ApprovalInstance => ({
  id: String(instance.id),
  name: instance.name,
  processName: instance.processName,
  category: instance.category,
  status: instance.status,
  currentNodes: namesOf(openTasks(db, instance)),
  startUserName: userName(db, instance.startUserId),
  startTime: instance.startTime,
  endTime: instance.endTime,
})

/** Those who take part, those who manage approvals, and whoever may read the document itself. */
function mayRead(instance: Instance, { db, user, can }: Call): boolean {
  // Waiting approvers cannot read the request yet, but those whose task is done or void still can.
  // A null `perm` opens it to nobody through the document.
  const { id, startUserId, perm } = instance
  return (
    startUserId === user.id ||
    can('wf:instance:list') ||
    (perm !== null && can(perm)) ||
    tasksOf(db, instance).some(({ userId, state }) => userId === user.id && state !== 'WAITING') ||
    db(copies).rows.some((copy) => copy.instanceId === id && copy.userId === user.id)
  )
}

function detail(instance: Instance, { db, user, query }: Call): ApprovalInstanceDetail {
  const open = openTasks(db, instance)
  const mine = open.filter(({ userId }) => userId === user.id)
  // Someone may have several open tasks here, for instance in parallel branches. The one named in
  // the query is preferred, and an unknown or missing id falls back to the first.
  const todo = mine.find(({ id }) => String(id) === query.taskId) ?? mine[0]
  // Made up for each answer and never stored: open tasks appear as PENDING entries behind the real
  // records, without a time.
  const waiting = open.map(({ nodeName, userId }): ApprovalRecord => ({
    action: 'PENDING',
    nodeName,
    userId,
    userName: userName(db, userId),
  }))
  return {
    ...row(db, instance),
    processKey: instance.processKey,
    startUserId: instance.startUserId,
    business: instance.business,
    form: instance.form,
    formData: instance.formData,
    flow: instance.flow,
    nodeStatus: instance.nodeStatus,
    records: [...instance.records, ...waiting],
    todoTaskId: todo ? String(todo.id) : null,
    cancelable: instance.status === 'RUNNING' && instance.startUserId === user.id,
  }
}
