// Projects with their members and tasks. Progress, hours and costs are worked out from these whenever they are asked for.
import type { ProjectCost } from '../../../src/api/pm/cost.ts'
import type { ProjectMemberPayload } from '../../../src/api/pm/member.ts'
import type { Project, ProjectForm } from '../../../src/api/pm/project.ts'
import type { ProjectTask, ProjectTaskPayload } from '../../../src/api/pm/task.ts'
import type { TimesheetEntry } from '../../../src/api/pm/timesheet.ts'
import type { ProjectCostType, ProjectStatus } from '../../../src/enums.ts'
import { depts, userName, users, type Made } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { sumOf } from '../../money.ts'
import { defineSignal } from '../../signals.ts'
import { bySort, defineTable, type Database, type Row } from '../../state.ts'
import { orders } from '../scm/orderBook.ts'
import { customers } from '../scm/partners.ts'

export interface StoredProject
  extends ProjectForm, Pick<Project, 'id' | 'status' | 'actualStart' | 'actualEnd' | 'flowInstanceId'> {
  /**
   * Planned amount by cost type. A project without it shows a budget of 0.
   */
  budget?: Partial<Record<ProjectCostType, number>>
}

/**
 * For a task with children the stored dates, hours and progress are ignored: taskTree puts the
 * children's figures over them.
 */
export interface StoredTask extends ProjectTaskPayload, Row {
  progress: number
  actualEnd: string | null
}

/** Names the month close that has taken it to the ledger. */
interface Posted {
  closeId?: number
}

export type StoredEntry = Omit<TimesheetEntry, 'projectCode' | 'projectName' | 'taskName' | 'userName'> &
  Posted
/** What a claim was made for names it, and the expense account and department that have paid. */
interface Claimed {
  claimId?: number
  accountId?: number
  deptId?: number | null
}

export type StoredCost = ProjectCost & Made & Posted & Claimed & { flowInstanceId?: number }

export const projects = defineTable<StoredProject>()

/** Before its contract amount changes; a listener may refuse it. */
export const contractChanging = defineSignal<{ project: StoredProject; contractAmount: number }>()
/**
 * One row per user and project is the rule: enrolManager and handOver look for a row first and
 * clear its leaveDate when somebody returns.
 */
export const members = defineTable<Row & ProjectMemberPayload & { projectId: number }>()
export const projectTasks = defineTable<StoredTask>()
export const timesheets = defineTable<StoredEntry>()
export const projectCosts = defineTable<StoredCost>()

/**
 * Returns a new array of the stored rows themselves, so a caller that changes one changes the
 * table.
 */
export const ofProject = <T extends { projectId: number }>({ rows }: { rows: T[] }, id: number): T[] =>
  rows.filter(({ projectId }) => projectId === id)

export const approvedEntries = (db: Database, projectId: number) =>
  ofProject(db(timesheets), projectId).filter(({ status }) => status === 'APPROVED')

/**
 * A cost without a status counts like an approved one; any other status keeps it out.
 */
export const countedCosts = (db: Database, projectId: number) =>
  ofProject(db(projectCosts), projectId).filter(({ status }) => !status || status === 'APPROVED')

/**
 * FINISHED is not among them, so callers that still allow edits after the finish add it
 * themselves.
 */
export const OPEN: ProjectStatus[] = ['PLANNING', 'APPROVING', 'ACTIVE', 'SUSPENDED']

/**
 * Without any allowed status it refuses, which changeStatus relies on for targets that can't be
 * asked for.
 */
export function expectStatus({ code, status }: StoredProject, ...allowed: ProjectStatus[]): void {
  if (allowed.includes(status)) return
  throw new Refusal(
    `项目 ${code} 的当前状态不允许此操作`,
    `The status of project ${code} does not allow this`,
  )
}

/**
 * The dates compare as text, year first. Equal dates pass, and a missing one skips the check.
 */
export function expectOrder(start: string | null, end: string | null): void {
  if (start && end && end < start)
    throw new Refusal('完成日期不能早于开始日期', 'The finish lies before the start')
}

/** By planned hours; tasks without any count alike. */
function progressOf(tasks: ProjectTask[]): number {
  const hours = sumOf(tasks, ({ planHours }) => planHours ?? 0)
  // With 30 and 10 planned hours the weights are 0.75 and 0.25. As soon as one task has hours, a
  // task without them weighs nothing.
  const share = ({ planHours }: ProjectTask) => (hours ? (planHours ?? 0) / hours : 1 / tasks.length)
  const progress = Math.round(tasks.reduce((sum, task) => sum + task.progress * share(task), 0))
  // 100 means done, so rounding must not reach it early: 199 hours done and 1 not begun make 99.5,
  // which would round to 100 and is held at 99. An empty list gives 0.
  return tasks.every((task) => task.progress === 100) ? progress : Math.min(progress, 99)
}

function rolledUp(children: ProjectTask[]) {
  // Missing dates drop out, and sorting the rest as text puts the earliest first.
  const dates = (field: 'planStart' | 'planEnd' | 'actualEnd') =>
    children.flatMap((each) => each[field] ?? []).toSorted()
  const progress = progressOf(children)
  return {
    children,
    progress,
    planStart: dates('planStart')[0] ?? null,
    planEnd: dates('planEnd').at(-1) ?? null,
    actualEnd: progress === 100 ? dates('actualEnd').at(-1) : null,
    planHours: sumOf(children, ({ planHours }) => planHours ?? 0),
  }
}

/**
 * Builds the tree from parentId 0 downwards, so a task whose chain of parents doesn't lead to 0
 * isn't shown. Figures come up from the leaves, while names, status and overdue are added at each
 * level.
 */
export function taskTree(db: Database, projectId: number): ProjectTask[] {
  const tasks = ofProject(db(projectTasks), projectId).toSorted(bySort)
  const entries = approvedEntries(db, projectId)
  const below = (parentId: number): ProjectTask[] =>
    tasks
      .filter((task) => task.parentId === parentId)
      .map((stored) => {
        // The children have to be complete first, because the task's own figures are worked out
        // from theirs.
        const children = below(stored.id)
        // For a leaf the spread value is false and adds nothing, so its stored figures stand.
        const task = { ...stored, ...(children.length > 0 && rolledUp(children)) }
        // Hours booked on the task itself count even when it has children, whose hours are added
        // to them below.
        const ownHours = sumOf(entries, ({ taskId, hours }) => (taskId === task.id ? hours : 0))
        // '9' sorts after every date, so a task without a finish is never overdue, and one due
        // today isn't yet.
        return {
          ...task,
          assigneeName: userName(db, task.assigneeId) || null,
          predecessorName: db(projectTasks).find(task.predecessorId)?.name ?? null,
          actualHours: ownHours + sumOf(children, ({ actualHours }) => actualHours),
          status: task.progress === 100 ? 'DONE' : task.progress ? 'DOING' : 'TODO',
          overdue: task.progress < 100 && (task.planEnd ?? '9') < day(),
        }
      })
  return below(0)
}

export const leavesOf = (tasks: ProjectTask[]): ProjectTask[] =>
  tasks.flatMap((task) => (task.children?.length ? leavesOf(task.children) : task))

/**
 * Takes the budget out of the project, so the answer carries only its sum. Tasks are counted as
 * leaves, since a parent would count the same work twice, and a project past the OPEN statuses
 * shows 100 whatever its tasks say.
 */
export function showProject(db: Database, { budget = {}, ...project }: StoredProject): Project {
  const tasks = leavesOf(taskTree(db, project.id))
  const manager = db(users).find(project.managerId)
  return {
    ...project,
    customerName: db(customers).find(project.customerId)?.name ?? null,
    salesOrderNo: db(orders.sales).find(project.salesOrderId)?.orderNo ?? null,
    managerName: manager?.nickname,
    deptName: db(depts).find(manager?.deptId)?.name,
    progress: OPEN.includes(project.status) ? progressOf(tasks) : 100,
    budgetAmount: sumOf(Object.values(budget), Number),
    laborCost: sumOf(approvedEntries(db, project.id), ({ cost }) => cost ?? 0),
    expenseCost: sumOf(countedCosts(db, project.id), ({ amount }) => amount),
    taskCount: tasks.length,
    doneTaskCount: tasks.filter(({ status }) => status === 'DONE').length,
    overdueTaskCount: tasks.filter(({ overdue }) => overdue).length,
  }
}

/**
 * The leave date itself still counts as membership, and a missing one never ends it.
 */
export const isMember = (db: Database, projectId: number, userId: number, date = day()): boolean =>
  ofProject(db(members), projectId).some(
    (member) => member.userId === userId && (member.leaveDate ?? '9') >= date,
  )
