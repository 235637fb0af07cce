/*
 * Keeps a project's tasks as rows linked by parentId and predecessorId, and serves them as a tree.
 * Inserts and edits pass through soundTask, which checks project, dates and links before anything
 * is stored; progress goes through setProgress instead and is taken for leaf tasks alone. myTasks
 * gathers a user's unfinished leaves for both its route and the overdue count on the dashboard.
 */
import type { MyTask, ProjectTask, ProjectTaskPayload } from '../../../src/api/pm/task.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { day, isDate } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import type { Database } from '../../state.ts'
import {
  expectOrder,
  expectStatus,
  isMember,
  leavesOf,
  OPEN,
  projects,
  projectTasks,
  taskTree,
  timesheets,
  type StoredTask,
} from './projectBook.ts'
import { reading } from './projects.ts'

const childrenOf = (db: Database, id: number) =>
  db(projectTasks).rows.filter(({ parentId }) => parentId === id)
/**
 * The task itself comes first, then each child with its own descendants. The recursion ends only
 * because soundTask keeps parent links free of circles.
 */
const subtreeOf = (db: Database, id: number): number[] => [
  id,
  ...childrenOf(db, id).flatMap((child) => subtreeOf(db, child.id)),
]

/**
 * Returns the payload unchanged once it passes, so callers can spread or store the result
 * directly. ownId is given on an edit; a new task has none, since nothing can link back to it yet.
 */
function soundTask(db: Database, task: ProjectTaskPayload, ownId?: number): ProjectTaskPayload {
  expectStatus(db(projects).get(task.projectId), ...OPEN)
  if (!task.name?.trim() || !isDate(task.planStart) || !isDate(task.planEnd)) {
    throw new Refusal('请填写任务名称和计划日期', 'Enter the name and the planned dates')
  }
  expectOrder(task.planStart, task.planEnd)
  for (const link of ['parentId', 'predecessorId'] as const) {
    // Follows one kind of link upwards until no task is found. If task 5 is moved under 9 and 9
    // has parent 5, the walk visits 9, then 5, which equals ownId, and is refused. The same walk
    // refuses links that lead into another project.
    for (let other = db(projectTasks).find(task[link]); other; other = db(projectTasks).find(other[link])) {
      if (other.id === ownId || other.projectId !== task.projectId) {
        throw new Refusal('上级任务或前置任务不能形成循环', 'Parents and predecessors must not form a circle')
      }
    }
  }
  return task
}

export function setProgress(db: Database, task: StoredTask, progress: number): void {
  expectStatus(db(projects).get(task.projectId), 'ACTIVE')
  if (childrenOf(db, task.id).length)
    throw new Refusal('上级任务的进度由下级汇总', "A parent's progress is rolled up")
  // The range is tested in negated form so that NaN or a missing number is refused as well;
  // progress < 0 || progress > 100 would let both through.
  if (!(progress >= 0 && progress <= 100))
    throw new Refusal('进度须在 0 到 100 之间', 'Progress runs from 0 to 100')
  // Sending 100 again keeps the first completion day. Falling below 100 clears it, so a later
  // return to 100 takes the day of that return.
  Object.assign(task, { progress, actualEnd: progress === 100 ? (task.actualEnd ?? day()) : null })
}

const myTasks = ({ db, user }: Call): MyTask[] =>
  db(projects)
    .rows.filter(({ status }) => status === 'ACTIVE')
    .flatMap(({ id: projectId, name: projectName }) =>
      leavesOf(taskTree(db, projectId))
        .filter(({ assigneeId, progress }) => assigneeId === user.id && progress < 100)
        .map((task) => ({ ...task, projectId, projectName })),
    )

export default defineModule({
  name: 'pm',
  menus: {
    '/pm': [
      {
        id: 10002,
        name: ['项目计划', 'Project Plan'],
        path: 'plan',
        component: 'pm/plan/index',
        icon: 'ScheduleOutlined',
        perms: 'pm:task:list',
        roles: ['pm', 'gm'],
        buttons: { 'pm:task:edit': ['维护任务', 'Edit tasks'] },
      },
    ],
  },

  routes({ db, get, post, put, del }) {
    const editing = { perm: 'pm:task:edit' }
    const table = db(projectTasks)

    get<ProjectTask[]>('/pm/task', ({ query, user, can }) => {
      const { id } = db(projects).get(Number(query.projectId))
      if (!reading.perm.some(can) && !isMember(db, id, user.id, '')) throw new Forbidden()
      return taskTree(db, id)
    })
    post<number, ProjectTaskPayload>(
      '/pm/task',
      ({ body }) => table.insert({ ...soundTask(db, body), progress: 0, actualEnd: null }).id,
      editing,
    )
    // The projectId of the stored row overrides the one in the body, so an edit can't move a task
    // to another project.
    put<void, ProjectTaskPayload>(
      '/pm/task/:id',
      ({ id, body }) =>
        void table.update(id, soundTask(db, { ...body, projectId: table.get(id).projectId }, id)),
      editing,
    )
    del(
      '/pm/task/:id',
      ({ id }) => {
        expectStatus(db(projects).get(table.get(id).projectId), ...OPEN)
        // Collected before the removal, because the children can't be found through their parents'
        // rows afterwards. Hours booked on any descendant block the deletion of the whole branch.
        const ids = subtreeOf(db, id)
        if (db(timesheets).rows.some(({ taskId }) => ids.includes(taskId!))) {
          throw new Refusal('任务已有工时，不能删除', 'Hours have been booked on the task')
        }
        table.remove(ids)
        // Tasks outside the branch may still name a removed one as predecessor; their link is
        // cleared so that it doesn't point at nothing.
        for (const task of table.rows) if (ids.includes(task.predecessorId!)) task.predecessorId = null
      },
      editing,
    )
    put<void, { progress: number }>('/pm/task/:id/progress', ({ id, body, user, can }) => {
      if (table.get(id).assigneeId !== user.id && !can(editing.perm)) throw new Forbidden()
      setProgress(db, table.get(id), body.progress)
    })
    get<MyTask[]>('/pm/my/tasks', myTasks)
  },

  dashboard: (call) => ({
    todos: [
      {
        module: call.say('项目管理', 'Projects'),
        title: call.say('我的逾期任务', 'My overdue tasks'),
        count: myTasks(call).filter(({ overdue }) => overdue).length,
        level: 'danger',
        link: '/pm/timesheet',
      },
    ],
  }),
})
