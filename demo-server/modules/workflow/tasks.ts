import type { PageResult } from '../../../src/api/client.ts'
import type { ApprovalCopy, ApprovalTask } from '../../../src/api/workflow/task.ts'
import { userName } from '../../access.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import type { Database } from '../../state.ts'
import { approve, copies, instances, reject, tasks, transfer, type Task } from './engine.ts'

export default defineModule({
  name: 'workflow',
  tenants: true,

  routes({ db, get, post }) {
    const approving = { perm: 'wf:task:todo' }

    get<PageResult<ApprovalTask>>(
      '/workflow/task/todo',
      (call) => list(call, 'OPEN', 'createTime'),
      approving,
    )
    get<PageResult<ApprovalTask>>('/workflow/task/done', (call) => list(call, 'DONE', 'endTime'))
    get<PageResult<ApprovalCopy>>('/workflow/copy', ({ user, query }) => {
      const mine = db(copies)
        .rows.filter(({ userId }) => userId === user.id)
        .map(({ id, instanceId, nodeName, createTime }): ApprovalCopy => {
          return { id: String(id), ...about(db, instanceId), nodeName, createTime }
        })
      return page(mine, 'createTime', query)
    })

    // The engine gets a trimmed string in any case: ' ok ' becomes 'ok', and a missing comment
    // becomes ''.
    const commentOf = ({ body }: Call) => String(body.comment ?? '').trim()
    const handle = (action: string, act: (task: Task, call: Call) => void) =>
      post(`/workflow/task/:id/${action}`, (call) => act(db(tasks).get(call.id), call), approving)
    handle('approve', (task, call) => approve(db, task, call.user, commentOf(call)))
    handle('reject', (task, call) => reject(db, task, call.user, commentOf(call)))
    handle('transfer', (task, call) => {
      // The id may come as text, and `Number` turns a missing one into NaN.
      transfer(db, task, call.user, Number(call.body.userId), commentOf(call))
    })
  },

  dashboard: ({ db, user, say }) => ({
    todos: [
      {
        module: 'workflow',
        title: say('待我审批', 'Waiting for my approval'),
        count: db(tasks).rows.filter(({ userId, state }) => userId === user.id && state === 'OPEN').length,
        level: 'warning',
        link: '/workflow/todo',
      },
    ],
  }),
})

/**
 * State and time belong together: open tasks are sorted by when they arrived, done ones by when
 * they were handled.
 */
function list({ db, user, query }: Call, state: Task['state'], time: 'createTime' | 'endTime') {
  const mine = db(tasks)
    .rows.filter((task) => task.userId === user.id && task.state === state)
    .map(({ id, instanceId, nodeName, action, createTime, endTime }): ApprovalTask => {
      const handled = { action, createTime, endTime }
      return { taskId: String(id), ...about(db, instanceId), taskName: nodeName, nodeName, ...handled }
    })
  return page(mine, time, query)
}

/** What the lists tell of the request itself. */
function about(db: Database, instanceId: number) {
  const { processName, documentNo, startUserId, startTime, status } = db(instances).get(instanceId)
  const startUserName = userName(db, startUserId)
  return { processInstanceId: String(instanceId), processName, documentNo, startUserName, startTime, status }
}

function page<Row extends ApprovalTask | ApprovalCopy>(
  rows: Row[],
  time: keyof Row,
  query: Call['query'],
): PageResult<Row> {
  // Filtering comes before `toPage`, which so gets matches only. Without a name the search is for
  // '', which every process name includes, so all rows stay.
  const found = rows.filter(({ processName }) => processName.includes((query.name ?? '').trim()))
  // Times are compared as text with `b` first, so '2026-01-02' comes before '2026-01-01'.
  return toPage(
    found.toSorted((a, b) => String(b[time]).localeCompare(String(a[time]))),
    query,
  )
}
