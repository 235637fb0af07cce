/*
 * Handles leave and overtime applications, which share one table and differ by kind. apply checks
 * the values against the schedule, other standing applications and the balances, stores the row as
 * APPROVING and calls startApproval; the outcome arrives through the ended callback, or through
 * the approve route when no flow instance is attached. Balances are not stored but summed from the
 * rows each time, so a change of status alone frees or uses hours. Approved overtime of type
 * TO_LEAVE earns the hours that COMPENSATORY leave spends.
 */
import type { LeaveApplication, LeaveDecision, LeavePayload, LeaveRules } from '../../../src/api/hr/leave.ts'
import type { Actor } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { addDays, day, isDate, now } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { notify } from '../../messages.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { instances, withdraw, type ApprovalEnd } from '../workflow/engine.ts'
import { startApproval } from '../workflow/start.ts'
import { timeGroup } from './menuGroups.ts'
import { ownEmployee } from './ownEmployee.ts'
import { datesBetween, isDateTime, minutesBetween, scheduleOf } from './schedule.ts'
import { employeeNames, employees, type StoredEmployee } from './staff.ts'
import { leaves, type StoredLeave } from './timeBook.ts'

const LONGEST_DAYS = 366
const OWN_LEAVE = '/hr/self?tab=leave'

/**
 * Takes the shift of today as the length of a day, whichever dates the leave itself covers.
 */
const dayHoursOf = (db: Database, { id }: StoredEmployee) => scheduleOf(db, id)(day()).shift.workHours

/**
 * With a flow instance the decision belongs to the approval process, so such rows are not counted
 * as waiting here.
 */
const isToDecide = ({ status, flowInstanceId }: Pick<StoredLeave, 'status' | 'flowInstanceId'>) =>
  status === 'APPROVING' && !flowInstanceId

/**
 * Rejected and cancelled applications hold neither time nor balance.
 */
const isStanding = ({ status }: StoredLeave) => status === 'APPROVED' || status === 'APPROVING'

/** Pending applications count as used, so that a balance cannot be asked for twice. */
export function leaveBalances(db: Database, employee: StoredEmployee, year = day().slice(0, 4)) {
  const own = db(leaves).rows.filter((each) => each.employeeId === employee.id && isStanding(each))
  const hoursOf = (test: (each: StoredLeave) => boolean) => sumOf(own.filter(test), ({ hours }) => hours)
  // Only the calendar years are subtracted, so a start in December 2025 already counts as one year
  // in January 2026 and gives 5 days. A known start of working life takes precedence over the
  // entry date.
  const yearsAtWork = Number(year) - Number((employee.workStartDate ?? employee.entryDate).slice(0, 4))
  // Leave counts wholly towards the year in which it starts, even if it runs into the next.
  const annualHours = hoursOf(({ type, startTime }) => type === 'ANNUAL' && startTime.startsWith(year))
  // The compensatory balance spans all years. Overtime adds to it only once approved, while time
  // off reduces it from the moment it is applied for.
  return {
    annualDays: yearsAtWork >= 20 ? 15 : yearsAtWork >= 10 ? 10 : yearsAtWork >= 1 ? 5 : 0,
    annualUsedDays: round2(annualHours / dayHoursOf(db, employee)),
    compensatoryHours:
      hoursOf(({ type, status }) => type === 'TO_LEAVE' && status === 'APPROVED') -
      hoursOf(({ type }) => type === 'COMPENSATORY'),
  }
}

function workdaysBetween(db: Database, { id }: StoredEmployee, first = '', last = ''): string[] {
  // The limit also bounds the work below, which looks up the schedule for each date in the range.
  if (!isDate(first) || !isDate(last) || last > addDays(first, LONGEST_DAYS)) {
    throw new Refusal('日期范围有误，最长一年', 'The dates are not valid or span more than a year')
  }
  const dayOn = scheduleOf(db, id)
  return datesBetween(first, last).filter((date) => dayOn(date).workingDay)
}

function checkApplication(db: Database, employee: StoredEmployee, values: LeavePayload): void {
  const { kind, type, startTime, endTime, hours } = values
  // These two types say how overtime is compensated; other types belong to leave, and the kind
  // sent must agree.
  const isCompensation = type === 'PAY' || type === 'TO_LEAVE'
  if (!type || kind !== (isCompensation ? 'OVERTIME' : 'LEAVE'))
    throw new Refusal('请选择类型', 'Select a type')
  if (!isDateTime(startTime) || !isDateTime(endTime) || endTime <= startTime) {
    throw new Refusal('结束时间必须晚于开始时间', 'The end must be later than the start')
  }
  const workdays = workdaysBetween(db, employee, startTime.slice(0, 10), endTime.slice(0, 10)).length
  if (kind === 'LEAVE' && !workdays)
    throw new Refusal('所选时间内没有工作日', 'This time holds no working day')
  // Leave may take the working days times the hours of a day. Overtime may take the elapsed time
  // rounded up to the half hour: 100 minutes make 4 started half hours, so at most 2 hours.
  const most =
    kind === 'LEAVE'
      ? workdays * dayHoursOf(db, employee)
      : Math.ceil(minutesBetween(startTime, endTime) / 30) / 2
  // Number.isFinite also turns away a missing value, NaN and text, which the comparisons alone
  // could let through.
  if (!Number.isFinite(hours) || hours <= 0 || hours > most) {
    throw new Refusal(
      `时长应大于 0 且不超过 ${most} 小时`,
      `The duration must be above 0 and at most ${most} hours`,
    )
  }
  // Touching periods do not overlap: one may end at 12:00 when the next starts at 12:00. Leave and
  // overtime are compared with each other as well.
  const clash = db(leaves).rows.find(
    (each) =>
      each.employeeId === employee.id &&
      isStanding(each) &&
      each.startTime < endTime &&
      each.endTime > startTime,
  )
  if (clash)
    throw new Refusal(`与申请 ${clash.leaveNo} 的时间重叠`, `The time overlaps with ${clash.leaveNo}`)
  // Balances are taken for the year in which the leave starts, so an application for next January
  // is measured against next year's days.
  const { annualDays, annualUsedDays, compensatoryHours } = leaveBalances(db, employee, startTime.slice(0, 4))
  // The application is not stored yet, so its own hours are added here. With days of 8 hours, 4.5
  // days used and 8 more hours make 5.5, which is over an entitlement of 5.
  if (type === 'ANNUAL' && round2(annualUsedDays + hours / dayHoursOf(db, employee)) > annualDays) {
    throw new Refusal('年假余额不足', 'Not enough annual leave is left')
  }
  if (type === 'COMPENSATORY' && hours > compensatoryHours) {
    throw new Refusal('调休余额不足', 'Not enough time off in lieu is left')
  }
}

/** What a leave or a correction keeps of its decision. */
export function decisionOf({ status, userId, userName, time, comment }: ApprovalEnd) {
  // Any other end becomes CANCELED and carries no approver fields, so assigning it leaves those of
  // the row untouched.
  if (status !== 'APPROVED' && status !== 'REJECTED') return { status: 'CANCELED' }
  return {
    status,
    approveBy: userId,
    approveByName: userName,
    approveTime: time,
    approveComment: comment || null,
  }
}

/** A decision that somebody takes without an approval process; the applicant hears of it. */
export function decideDirectly(
  { db, user }: Actor,
  request: { employeeId: number; status: string; flowInstanceId?: number | string | null },
  documentNo: string,
  link: string,
  { approved, comment }: { approved: boolean; comment?: string | null },
): ApprovalEnd {
  // The applicant's account is needed to refuse a decision on one's own request. An applicant
  // without an account simply gets no message.
  const { userId } = db(employees).get(request.employeeId)
  if (request.status !== 'APPROVING') throw new Refusal('该申请已处理', 'The request has been decided')
  if (request.flowInstanceId) throw new Refusal('请在审批中心处理', 'Its approval process decides it')
  if (userId === user.id) throw new Refusal('不能审批自己的申请', 'You cannot decide your own request')
  const title = `申请 ${documentNo} ${approved ? '已通过' : '已驳回'}`
  if (userId) notify(db, [userId], { title, category: 'APPROVAL', link, matter: documentNo })
  // Nothing is written to the request here; the caller applies the returned end, as the approve
  // route does through decisionOf.
  const status = approved ? 'APPROVED' : 'REJECTED'
  return { status, userId: user.id, userName: user.nickname, time: now(), comment: comment?.trim() ?? '' }
}

function apply(by: Actor, values: LeavePayload): number {
  const { db, user } = by
  const employee = ownEmployee(by)
  checkApplication(db, employee, values)
  const { kind, type, startTime, endTime, hours, reason } = values
  // Inserted only after the check, which would otherwise find this very row as a clash.
  const leave = db(leaves).insert({
    leaveNo: nextNo(db, 'hr_leave'),
    employeeId: employee.id,
    status: 'APPROVING',
    kind,
    type,
    startTime,
    endTime,
    hours,
    reason,
  })
  startApproval(db, {
    kind: 'hr_leave',
    record: leave,
    documentNo: leave.leaveNo,
    link: OWN_LEAVE,
    userId: user.id,
    details:
      leave.kind === 'OVERTIME'
        ? [
            {
              field: 'type',
              label: '加班补偿',
              type: 'SELECT',
              dictType: 'hr_overtime_comp',
              value: leave.type,
            },
          ]
        : [],
    ended: (end) => Object.assign(leave, decisionOf(end)),
  })
  return leave.id
}

function cancel(by: Actor, leave: StoredLeave): void {
  const { db, user } = by
  const employee = ownEmployee(by)
  if (leave.employeeId !== employee.id) throw new Forbidden()
  // A pending application can be cancelled at any time, an approved one only before it starts.
  if (!isStanding(leave) || (leave.status === 'APPROVED' && leave.startTime <= now())) {
    throw new Refusal('该申请已不能撤销', 'The request can no longer be cancelled')
  }
  const instance = db(instances).find(leave.flowInstanceId)
  if (instance?.status === 'RUNNING') withdraw(db, instance, user)
  // Set here as well, because an application without a running instance has no process to
  // withdraw.
  leave.status = 'CANCELED'
  // Measured after the status change, so the cancelled overtime no longer counts. With 8 hours
  // earned and 4 taken, cancelling the 8 leaves -4 and leads to this refusal.
  if (leaveBalances(db, employee).compensatoryHours < 0) {
    throw new Refusal('该加班已用于调休，请先撤销调休', 'Cancel the time off taken for this overtime first')
  }
}

const showLeave = (db: Database, leave: StoredLeave): LeaveApplication => ({
  ...leave,
  ...employeeNames(db, leave.employeeId),
  employeeUserId: db(employees).get(leave.employeeId).userId,
})

export default defineModule({
  name: 'hr',

  menus: {
    '/hr': [
      timeGroup({
        id: 8202,
        name: ['请假与加班审批', 'Leave & Overtime Approval'],
        path: 'leave',
        component: 'hr/leave/index',
        icon: 'CalendarOutlined',
        perms: 'hr:leave:list',
        roles: ['hr'],
        buttons: { 'hr:leave:approve': ['审批', 'Decide'] },
      }),
    ],
  },

  codeRules: { hr_leave: codeRule(['请假加班单', 'Leave or overtime'], 'QJ') },

  history({ on }) {
    on(0, 'plan', 'duanyi', (by) => {
      // Takes the first working day in a window from 7 to 21 days ahead, so that the application
      // passes the check for working days.
      const [date] = workdaysBetween(by.db, ownEmployee(by), day(7), day(21))
      const time = { startTime: `${date} 09:00:00`, endTime: `${date} 18:00:00`, hours: 8 }
      apply(by, { kind: 'LEAVE', type: 'ANNUAL', reason: '参加同学婚礼', ...time })
    })
  },

  dashboard(call) {
    const { can, say } = call
    const count = seenBy(call)(leaves).rows.filter(isToDecide).length
    if (!count || !can('hr:leave:approve')) return {}
    const title = say('请假加班待审批', 'Leave and overtime to decide')
    return {
      todos: [{ module: say('人事', 'HR'), title, count, level: 'normal', link: '/hr/leave?toDecide=1' }],
    }
  },

  routes({ db, get, post, resource }) {
    resource<StoredLeave, LeaveApplication>('/hr/leave', leaves, {
      only: ['list'],
      perms: 'hr:leave',
      show: (leave) => showLeave(db, leave),
      search: ['leaveNo', 'empNo', 'employeeName'],
      date: 'startTime',
      filters: { toDecide: (leave, value) => value !== 'true' || isToDecide(leave) },
    })
    post<void, LeaveDecision>(
      '/hr/leave/:id/approve',
      (call) => {
        const leave = seenBy(call)(leaves).get(call.id)
        Object.assign(leave, decisionOf(decideDirectly(call, leave, leave.leaveNo, OWN_LEAVE, call.body)))
      },
      { perm: 'hr:leave:approve' },
    )

    get<LeaveRules>('/hr/self/leave-rules', (call) => ({
      dayHours: dayHoursOf(db, ownEmployee(call)),
      lunchThreshold: 5,
      lunchBreak: 1,
    }))
    get<number>(
      '/hr/self/workdays',
      (call) => workdaysBetween(db, ownEmployee(call), call.query.beginDate, call.query.endDate).length,
    )
    get<LeaveApplication[]>('/hr/self/leave', (call) => {
      const { id } = ownEmployee(call)
      const own = db(leaves).rows.filter(({ employeeId }) => employeeId === id)
      return own.map((leave) => showLeave(db, leave)).toReversed()
    })
    post<number, LeavePayload>('/hr/self/leave', (call) => apply(call, call.body))
    // The leave is looked up by its id alone, because cancel itself refuses one that belongs to
    // another employee.
    post('/hr/self/leave/:id/cancel', (call) => cancel(call, db(leaves).get(call.id)))
  },
})
