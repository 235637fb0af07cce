// One project that is finished, two under way and one being planned.
import type { ProjectForm } from '../../../src/api/pm/project.ts'
import { actor, madeBy, type Actor } from '../../access.ts'
import { outgoing, plentiful } from '../../books/opening.ts'
import { addDays, day, period } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import type { Story } from '../../story.ts'
import { approveFully } from '../workflow/start.ts'
import { billingItems, billItem, closeMonth } from './accounting.ts'
import { addExpense, issueMaterial } from './costs.ts'
import { members, ofProject, projects, projectTasks, type StoredProject } from './projectBook.ts'
import { changeStatus, enrolManager } from './projects.ts'
import { setProgress } from './tasks.ts'
import { logHours, review } from './timesheets.ts'

interface Outline extends Pick<ProjectForm, 'name' | 'type' | 'customerId' | 'contractAmount' | 'priority'> {
  /** Days from today. */
  start: number
  /** Each phase's name and its tasks; every task takes `pace` days. */
  phases: string[]
  pace: number
  /**
   * Keyed by login name. The order counts, since tasks are dealt out to the team in turn.
   */
  team: Record<string, [role: string, allocation: number]>
}

/**
 * The first word of each string names the phase and the others its tasks. The sums in planProject
 * count on exactly two tasks per phase.
 */
const SITE_WORK = ['方案设计 现场勘查 深化设计', '实施 设备安装 系统联调', '交付 用户培训 竣工验收']

const OUTLINES: Outline[] = [
  {
    name: '园区楼宇温控改造',
    type: 'ENGINEERING',
    customerId: 1,
    contractAmount: 53_000,
    priority: 'MEDIUM',
    start: -210,
    pace: 14,
    phases: SITE_WORK,
    team: { longfei: ['ENGINEER', 80] },
  },
  {
    name: '精装公寓智能家居交付',
    type: 'DELIVERY',
    customerId: 2,
    contractAmount: 84_800,
    priority: 'HIGH',
    start: -66,
    pace: 18,
    phases: SITE_WORK,
    team: { longfei: ['IMPLEMENTER', 80], admin: ['CONSULTANT', 20] },
  },
  {
    name: '新一代智能网关研发',
    type: 'RD',
    customerId: null,
    contractAmount: 0,
    priority: 'HIGH',
    start: -45,
    pace: 20,
    phases: ['定义 需求分析 总体方案', '开发 硬件设计 固件开发', '验证 样机测试 小批试产'],
    team: { guochen: ['DEVELOPER', 100], duanyi: ['TESTER', 60] },
  },
  {
    name: '装配线效率提升',
    type: 'INTERNAL',
    customerId: null,
    contractAmount: 0,
    priority: 'LOW',
    start: 10,
    pace: 10,
    phases: ['诊断 工时测定 瓶颈分析', '改善 工装改造 效果确认'],
    team: { longfei: ['ENGINEER', 40], dengjun: ['CONSULTANT', 20] },
  },
]

/**
 * Books the project with the acting user as manager, then its team, its two-level tasks and, where
 * there is a contract amount, two billing items. The order matters: tasks need the members' user
 * ids, and the last billing item needs the id of the last task.
 */
function planProject(
  by: Actor,
  { start, pace, phases, team, ...head }: Outline,
  planStart: string,
): StoredProject {
  const { db } = by
  // With two tasks per phase, three phases at pace 14 take 84 days, so planEnd is planStart plus
  // 83. A project still to start gets an empty budget, and only one with a customer has budget
  // control.
  const project = db(projects).insert({
    ...head,
    ...madeBy(by),
    code: `PJ-00${db(projects).rows.length + 1}`,
    status: 'PLANNING',
    managerId: by.user.id,
    opportunityId: null,
    salesOrderId: null,
    planStart,
    planEnd: addDays(planStart, phases.length * 2 * pace - 1),
    taxRate: 6,
    description: null,
    budgetControl: head.customerId ? 1 : 0,
    budget: start > 0 ? {} : { LABOR: 16_000, MATERIAL: 12_000, TRAVEL: 5000 },
  })
  const projectId = project.id
  enrolManager(db, project)
  // The ids keep the order of the team, by which the tasks are assigned below.
  const userIds = Object.entries(team).map(([username, [role, allocation]]) => {
    const terms = {
      role,
      allocation,
      costRate: role === 'CONSULTANT' ? null : 85,
      joinDate: planStart,
      leaveDate: null,
    }
    return db(members).insert({ ...terms, projectId, userId: actor(db, username).user.id }).userId
  })

  const blank = {
    projectId,
    planHours: 0,
    milestone: 0,
    sort: 0,
    progress: 0,
    description: null,
    actualEnd: null,
  }
  // Both run on across the phases: turn counts the tasks of the whole project, and predecessorId
  // links each task to the one before it, even over a phase boundary.
  let [turn, predecessorId] = [0, null as number | null]
  for (const [name, ...steps] of phases.map((phase) => phase.split(' '))) {
    // A phase needs no dates, hours or progress of its own, because taskTree works them out from
    // the tasks below it.
    const open = { assigneeId: null, predecessorId: null, planStart: null, planEnd: null }
    const parentId = db(projectTasks).insert({ ...blank, ...open, name: name!, parentId: 0 }).id
    for (const step of steps) {
      // The tasks follow each other without a gap: at pace 14, turn 0 covers days 0 to 13 and turn
      // 1 days 14 to 27.
      const dates = {
        planStart: addDays(planStart, turn * pace),
        planEnd: addDays(planStart, (turn + 1) * pace - 1),
      }
      // Reads turn before the next line raises it. In a team of two, turns 0, 2 and 4 go to the
      // first and the others to the second.
      const work = { name: step, planHours: pace * 2, assigneeId: userIds[turn % userIds.length]! }
      // Raised here, turn is 6 at the last task of three phases, which alone becomes the
      // milestone.
      const milestone = ++turn === phases.length * 2 ? 1 : 0
      predecessorId = db(projectTasks).insert({
        ...blank,
        ...dates,
        ...work,
        milestone,
        parentId,
        predecessorId,
      }).id
    }
  }
  if (!head.contractAmount) return project
  const item = { projectId, remark: null, amount: head.contractAmount / 2 }
  db(billingItems).insert({ ...item, name: '首付款', taskId: null, planDate: planStart })
  // After the loop predecessorId holds the last task, so the second half of the contract amount
  // hangs on the milestone.
  db(billingItems).insert({ ...item, name: '验收款', taskId: predecessorId, planDate: project.planEnd! })
  return project
}

function carryOut({ db, after, today, between }: Story, project: StoredProject, { pace }: Outline): void {
  // The items come in the order planProject inserted them. Without a contract amount both are
  // undefined, hence the checks before billing.
  const [deposit, rest] = ofProject(db(billingItems), project.id)
  // Phases have parentId 0 and drop out; hours go to the tasks below them, in the order of their
  // turns.
  const tasks = ofProject(db(projectTasks), project.id).filter(({ parentId }) => parentId)
  tasks.forEach((task, turn) => {
    const who = actor(db, task.assigneeId!).user.username
    // One entry every four days: pace 14 gives days 0, 4, 8 and 12, so four entries for each task.
    for (let days = 0; days < pace; days += 4) {
      after(turn * pace + days + 1, 'make', who, (by) => {
        const work = { projectId: project.id, taskId: task.id, workDate: day(), content: task.name }
        const { id } = logHours(by, { ...work, hours: between(8, 16) / 2 })
        const isLast = days + 4 >= pace
        // A task whose last entry falls within the latest 16 days stops at 90, which leaves
        // something unfinished in a running project.
        const lags = isLast && day() > addDays(today, -16)
        // Rounds to steps of 5. At pace 14 the entries set 30, 55, 85 and then 100: the first is 4
        // / 14 * 20 = 5.7, rounded to 6, times 5.
        setProgress(db, task, isLast ? (lags ? 90 : 100) : Math.round(((days + 4) / pace) * 20) * 5)
        // Entries of the last nine days stay unreviewed, so there are hours left to approve.
        if (day() < addDays(today, -9)) review(actor(db, 'weiran'), { ids: [id], approved: true })
      })
    }
  })
  after(6, 'make', 'weiran', (by) =>
    addExpense(by, {
      projectId: project.id,
      costType: 'TRAVEL',
      costDate: day(),
      amount: 2380,
      description: '差旅及住宿',
    }),
  )
  after(2 * pace + 1, 'make', 'weiran', (by) => {
    const picks = outgoing(by, plentiful(db, project.customerId ? 'FINISHED' : 'RAW')[0]!.id, 40)
    const items = picks.map(({ materialId, locationId, batchNo, qty, serials }) => {
      // No serials join to an empty string, which is passed on as null.
      return { materialId, locationId, batchNo, qty, serialNos: serials.join(',') || null }
    })
    issueMaterial(by, project, {
      warehouseId: picks[0]!.warehouseId,
      bizDate: day(),
      remark: '现场用料',
      items,
    })
  })
  if (deposit) after(2, 'sell', 'accountant', (by) => billItem(by, deposit.id, day()))
  // Lies behind the last hours: six tasks at pace 14 give 86, while their last entry is at 83. The
  // project has to be ACTIVE by then, or changeStatus refuses to finish it.
  after(tasks.length * pace + 2, 'sell', 'weiran', (by) => {
    changeStatus(by, project, 'FINISHED')
    if (rest) billItem(by, rest.id, day())
  })
}

export default defineModule({
  name: 'pm',
  history(story) {
    const { db, on, monthly, today } = story
    for (const outline of OUTLINES) {
      // A project that starts in the future is still booked two days before today, so that it
      // exists as a plan.
      on(Math.min(outline.start, -2), 'plan', 'weiran', (by) => {
        const project = planProject(by, outline, addDays(today, outline.start))
        if (outline.start > 0) return
        changeStatus(by, project, 'ACTIVE')
        // Completes the approval that changeStatus may have asked for; its `ended` callback then
        // makes the project ACTIVE, which finishing it later depends on.
        approveFully(db, project)
        carryOut(story, project, outline)
      })
    }
    // A run within the last five days closes nothing, so the newest costs may still be open.
    monthly(31, 'book', 'accountant', (by) => void (day() < addDays(today, -5) && closeMonth(by, period())))
  },
})
