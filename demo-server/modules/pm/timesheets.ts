/*
 * Books working hours on projects and puts a cost on them once they are approved. A user's entry
 * goes through saveOwn to logHours, which checks it and stores it as SUBMITTED; review then turns
 * it into APPROVED with a cost, or REJECTED with a reason. A rejected entry can be saved again and
 * returns to SUBMITTED, while an approved one is closed to its owner. dayTotal backs both the
 * daily limit and the warning.
 */
import type {
  TimesheetEntry,
  TimesheetPayload,
  TimesheetReview,
  TimesheetSaved,
} from '../../../src/api/pm/timesheet.ts'
import { userName, type Actor } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { day, isDate, now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { payRules } from '../hr/payRules.ts'
import { salaryOn, socialSchemes } from '../hr/salaryBook.ts'
import { employees } from '../hr/staff.ts'
import { hourlyCost } from '../hr/wages.ts'
import {
  expectStatus,
  isMember,
  members,
  ofProject,
  OPEN,
  projects,
  projectTasks,
  timesheets,
  type StoredEntry,
} from './projectBook.ts'

/**
 * Spread over an entry at every save, so that a resubmitted one loses the reason, approver and
 * time of its earlier rejection.
 */
const UNDECIDED = {
  status: 'SUBMITTED',
  rejectReason: null,
  approveBy: null,
  approveByName: null,
  approveTime: null,
} as const

/**
 * Adds up the user's hours of that day over all projects. Rejected entries don't count, so their
 * hours can be booked again elsewhere.
 */
const dayTotal = (db: Database, userId: number, date: string) =>
  sumOf(db(timesheets).rows, (entry) =>
    entry.userId === userId && entry.workDate === date && entry.status !== 'REJECTED' ? entry.hours : 0,
  )

/** Saving a rejected entry submits it again. */
export function logHours({ db, user }: Actor, input: TimesheetPayload, earlier?: StoredEntry): StoredEntry {
  const { projectId, taskId, workDate, hours, content } = input
  expectStatus(db(projects).get(projectId), ...OPEN)
  // Dates are compared as text, which works because isDate runs first and year, month and day
  // stand in that order.
  if (!isDate(workDate) || workDate > day())
    throw new Refusal('不能填报今天以后的工时', 'Hours cannot lie ahead')
  if (!isMember(db, projectId, user.id, workDate))
    throw new Refusal('你不是该项目的成员', 'You are not a member')
  // A task is optional, but a given one has to lie in the same project, or its hours would be
  // counted under two different projects.
  if (taskId && db(projectTasks).get(taskId).projectId !== projectId) {
    throw new Refusal('任务不属于该项目', 'The task belongs to another project')
  }
  const values = { projectId, taskId, workDate, hours, content, userId: user.id, ...UNDECIDED }
  // The entry is written before the daily limit is checked, so that dayTotal counts it once with
  // its new hours. With 8 hours on another project, changing 4 to 17 gives 25 and is refused;
  // adding 17 to the old total would count the 4 as well.
  const entry = earlier ? Object.assign(earlier, values) : db(timesheets).insert(values)
  if (!(hours > 0) || dayTotal(db, user.id, workDate) > 24) {
    throw new Refusal('一天的工时须大于 0 且不超过 24 小时', 'A day has more than 0 and at most 24 hours')
  }
  return entry
}

/**
 * A rate agreed for the member in the project comes first, even a rate of 0, which is why it is
 * compared with null. Otherwise the rate is worked out from the salary that applied on the day of
 * work, not on the day of approval. A user without an employee record or salary costs 0.
 */
function costRateOf(db: Database, { projectId, userId, workDate }: StoredEntry): number {
  const agreed = ofProject(db(members), projectId).find((member) => member.userId === userId)?.costRate
  if (agreed != null) return agreed
  const employee = db(employees).rows.find((each) => each.userId === userId)
  const salary = employee && salaryOn(db, employee.id, workDate)
  return salary ? hourlyCost(salary, db(socialSchemes).find(salary.schemeId), payRules(db)) : 0
}

export function review({ db, user }: Actor, verdict: TimesheetReview): number {
  if (!verdict.approved && !verdict.reason?.trim()) throw new Refusal('请填写驳回原因', 'Enter the reason')
  // Entries that were decided earlier are skipped, so sending the same ids twice neither
  // overwrites a verdict nor adds to the returned count.
  const waiting = verdict.ids
    .map((id) => db(timesheets).get(id))
    .filter(({ status }) => status === 'SUBMITTED')
  for (const entry of waiting) {
    // The rate is stored with the cost at approval, so a later change of salary or agreed rate
    // leaves approved entries as they are. At a rate of 120.5, 7.5 hours cost 903.75.
    const costRate = costRateOf(db, entry)
    Object.assign(
      entry,
      { approveBy: user.id, approveByName: user.nickname, approveTime: now() },
      verdict.approved
        ? { status: 'APPROVED', costRate, cost: round2(costRate * entry.hours) }
        : { status: 'REJECTED', rejectReason: verdict.reason },
    )
  }
  return waiting.length
}

function showEntry(db: Database, entry: StoredEntry): TimesheetEntry {
  const { code, name } = db(projects).get(entry.projectId)
  const taskName = db(projectTasks).find(entry.taskId)?.name ?? null
  return { ...entry, projectCode: code, projectName: name, taskName, userName: userName(db, entry.userId) }
}

/**
 * Someone else's entry is reported as not found rather than forbidden, so the answer doesn't
 * reveal that the id exists. Rejected entries pass, since they may be corrected and submitted
 * again.
 */
function ownUndecided({ db, id, user }: Pick<Call, 'db' | 'id' | 'user'>): StoredEntry {
  const entry = db(timesheets).get(id)
  if (entry.userId !== user.id) throw new NotFound()
  if (entry.status === 'APPROVED')
    throw new Refusal('已通过的工时不能修改', 'Approved hours cannot be changed')
  return entry
}

function saveOwn(call: Call<TimesheetPayload>, earlier?: StoredEntry): TimesheetSaved {
  // logHours runs first, as an argument, so the total already includes the entry just saved. More
  // than 12 hours give a warning and are still stored; the refusal above 24 comes from logHours.
  const total = dayTotal(call.db, call.user.id, logHours(call, call.body, earlier).workDate)
  return {
    warning: total > 12 ? call.say(`当天已填报 ${total} 小时`, `that day now has ${total} hours`) : null,
  }
}

export default defineModule({
  name: 'pm',
  menus: {
    '/pm': [
      {
        id: 10003,
        name: ['工时填报', 'Timesheets'],
        path: 'timesheet',
        component: 'pm/timesheet/index',
        icon: 'ClockCircleOutlined',
        roles: ['staff'],
      },
    ],
  },

  routes({ db, get, post, put, del, resource }) {
    resource<StoredEntry, TimesheetEntry>('/pm/timesheet', timesheets, {
      only: ['list'],
      perms: 'pm:timesheet',
      date: 'workDate',
      // Latest day first; within a day the higher id, that is the later entry, comes first.
      sort: (a, b) => b.workDate.localeCompare(a.workDate) || b.id - a.id,
      show: (entry) => showEntry(db, entry),
    })
    post<number, TimesheetReview>('/pm/timesheet/review', (call) => review(call, call.body), {
      perm: 'pm:timesheet:approve',
    })
    // Both bounds are inclusive and compared as text. Without an end date '9' stands in, which
    // sorts after any date whose year begins with 1 or 2.
    get<TimesheetEntry[]>('/pm/my/timesheet', ({ user, query: { beginDate = '', endDate = '9' } }) =>
      db(timesheets)
        .rows.filter(
          ({ userId, workDate }) => userId === user.id && beginDate <= workDate && workDate <= endDate,
        )
        .map((entry) => showEntry(db, entry))
        .toSorted((a, b) => a.workDate.localeCompare(b.workDate)),
    )
    post<TimesheetSaved, TimesheetPayload>('/pm/my/timesheet', (call) => saveOwn(call))
    // ownUndecided is evaluated before saveOwn, so ownership and status are checked before the
    // entry is touched.
    put<TimesheetSaved, TimesheetPayload>('/pm/my/timesheet/:id', (call) => saveOwn(call, ownUndecided(call)))
    del('/pm/my/timesheet/:id', (call) => db(timesheets).remove([ownUndecided(call).id]))
  },

  dashboard: ({ db, can, say }) => ({
    todos: [
      {
        module: say('项目管理', 'Projects'),
        title: say('待审批的工时', 'Timesheets to approve'),
        count: can('pm:timesheet:approve')
          ? db(timesheets).rows.filter(({ status }) => status === 'SUBMITTED').length
          : 0,
        level: 'normal',
        link: '/pm/timesheet?tab=review',
      },
    ],
  }),
})
