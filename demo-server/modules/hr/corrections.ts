/*
 * Lets employees ask for a missing or wrong punch to be corrected, and writes the corrected times
 * into the time book once the request is approved. A request is checked and stored by submit, then
 * handed to startApproval; its end arrives either through that callback or through decide, and
 * both lead to finish. While it is pending, the stored times are only a preview, because finish
 * works them out again from the time book. Who may see, cancel or approve a request is worked out
 * afresh by standingOf, on which the lists, the single-request routes and the dashboard all rely.
 */
import type {
  AttendanceCorrection,
  CorrectionContext,
  CorrectionDecision,
  CorrectionSubmission,
} from '../../../src/api/hr/correction.ts'
import { depts, type Actor } from '../../access.ts'
import { FileAnswer, Forbidden, NotFound, Refusal, type Text } from '../../answers.ts'
import { day, isDate, now } from '../../clock.ts'
import { limitSight, seenBy } from '../../dataScope.ts'
import { defineModule, type Call, type Upload } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { defineTable, type Database } from '../../state.ts'
import { instances, openTasks, tasksOf, withdraw, type ApprovalEnd } from '../workflow/engine.ts'
import { startApproval } from '../workflow/start.ts'
import { decideDirectly, decisionOf } from './leave.ts'
import { ownEmployee } from './ownEmployee.ts'
import { checkTimes, datesBetween, scheduleOf } from './schedule.ts'
import {
  employeeNames,
  employeeRemoving,
  employees,
  isEmployedOn,
  ofEmployee,
  type StoredEmployee,
} from './staff.ts'
import { entryOf, writeEntry } from './timeBook.ts'

/**
 * The two omitted fields are not stored: show adds the employee's name and builds the attachment
 * list from files. Without a flowInstanceId, standingOf decides by permission and department
 * leadership instead of by workflow tasks.
 */
interface StoredCorrection extends Omit<AttendanceCorrection, 'employeeName' | 'attachments'> {
  employeeId: number
  flowInstanceId?: number
  /** The times that were asked for; the others stay whatever they are at the approval. */
  changes: Pick<CorrectionSubmission, 'checkIn' | 'checkOut'>
  /** Kept apart from the company's other files, which more people may read. */
  files: Upload['files']
}

export const corrections = defineTable<StoredCorrection>()

limitSight(corrections, ofEmployee)

/**
 * The limit is inclusive: a work date exactly 60 days back still passes, and one 61 days back is
 * refused.
 */
const DAYS_BACK = 60
const MOST_FILES = 5
const MOST_MEGABYTES = 10

/**
 * Finds the open request for one employee and one day. Decided or canceled requests do not count,
 * so the same day can be asked for again.
 */
const pendingOf = (db: Database, { id }: StoredEmployee, date: string) =>
  db(corrections).rows.find(
    ({ employeeId, workDate, status }) => employeeId === id && workDate === date && status === 'APPROVING',
  )

/**
 * Returns the reason instead of throwing, because contextOf shows it in the form while submit
 * turns it into a refusal. Dates are compared as text, so readDate has to check the value first.
 */
function obstacleOf(employee: StoredEmployee, date: string): Text | undefined {
  if (date > day()) return ['不能为未来日期申请补卡', 'A future date cannot be corrected']
  if (date < day(-DAYS_BACK)) {
    return [`只能补最近 ${DAYS_BACK} 天的卡`, `Only the last ${DAYS_BACK} days can be corrected`]
  }
  return isEmployedOn(employee, date) ? undefined : ['该日期不在职', 'You were not employed on this date']
}

function readDate(date: unknown): string {
  if (!isDate(date)) throw new Refusal('请选择考勤日期', 'Select the work date')
  return date
}

/**
 * Tells the form in advance what submit would say about the date. An obstacle or a pending request
 * is reported as data; only a missing or malformed date is refused here.
 */
function contextOf(call: Call): CorrectionContext {
  const { db, query, say } = call
  const [employee, date] = [ownEmployee(call), readDate(query.workDate)]
  const { attendance, shift, requiredStart, requiredEnd } = scheduleOf(db, employee.id)(date)
  const obstacle = obstacleOf(employee, date)
  const pendingId = pendingOf(db, employee, date)?.id ?? null
  // A shift counts as overnight when its end is not later than its start: 22:00 to 06:00 does,
  // 09:00 to 18:00 does not, and equal times do.
  return {
    eligible: !obstacle && !pendingId,
    blockReason: obstacle ? say(...obstacle) : null,
    pendingId,
    originalCheckIn: attendance?.checkIn ?? null,
    originalCheckOut: attendance?.checkOut ?? null,
    suggestedCheckIn: requiredStart,
    suggestedCheckOut: requiredEnd,
    shiftName: shift.name,
    overnight: shift.endTime <= shift.startTime,
    historicalBaseline: false,
  }
}

/**
 * Takes each time from the request first, then from the time book, then null. With 09:00 and 18:00
 * in the book and only a check-out of 19:30 asked for, the result is 09:00 and 19:30. checkTimes
 * gets the combined pair, since a single new time may not fit the one already there.
 */
function timesAfter(db: Database, asked: Pick<StoredCorrection, 'employeeId' | 'workDate' | 'changes'>) {
  const { employeeId, workDate, changes } = asked
  const before = entryOf(db, employeeId, workDate)
  const checkIn = changes.checkIn ?? before?.checkIn ?? null
  const checkOut = changes.checkOut ?? before?.checkOut ?? null
  checkTimes(workDate, { checkIn, checkOut })
  return { checkIn, checkOut }
}

const linkTo = ({ id }: StoredCorrection) => `/hr/self?correctionId=${id}`

/**
 * The times are computed again because the time book may have changed since the request was made.
 * The entry is written before the decision is copied onto the request, so an exception on the way
 * leaves its status as it was.
 */
function finish(db: Database, correction: StoredCorrection, end: ApprovalEnd): void {
  const { employeeId, workDate, correctionNo } = correction
  if (end.status === 'APPROVED') {
    const times = timesAfter(db, correction)
    writeEntry(db, employeeId, workDate, { ...times, source: 'MANUAL', remark: `补卡 ${correctionNo}` })
  }
  Object.assign(correction, decisionOf(end))
}

/**
 * All checks run before the insert, so a refused request takes no number and starts no approval.
 * The actor is the employee concerned; nobody can submit for someone else here.
 */
function submit(by: Actor, submission: CorrectionSubmission, files: Upload['files'] = []): StoredCorrection {
  const { db, user } = by
  const [employee, workDate] = [ownEmployee(by), readDate(submission.workDate)]
  const { checkIn, checkOut, reason } = submission
  const obstacle = obstacleOf(employee, workDate)
  if (obstacle) throw new Refusal(...obstacle)
  if (pendingOf(db, employee, workDate))
    throw new Refusal('该日期已有待审批的申请', 'A request is already pending')
  if (!reason?.trim()) throw new Refusal('请填写补卡原因', 'Enter a reason for the correction')
  if (!checkIn && !checkOut) throw new Refusal('请选择需要修正的时间', 'Select a time to correct')
  if ([checkIn, checkOut].some((time) => time && time > now())) {
    throw new Refusal('补卡时间不能晚于当前时间', 'A requested time lies in the future')
  }
  // The size limit is 10 × 1,048,576 = 10,485,760 bytes for each file, and a file of exactly that
  // size passes.
  if (files.length > MOST_FILES || files.some(({ data }) => data.length > MOST_MEGABYTES * 2 ** 20)) {
    throw new Refusal(
      `最多 ${MOST_FILES} 个文件，每个不超过 ${MOST_MEGABYTES} MB`,
      `At most ${MOST_FILES} files of ${MOST_MEGABYTES} MB each`,
    )
  }
  const asked = { employeeId: employee.id, workDate, changes: { checkIn, checkOut } }
  // Calling timesAfter here also runs checkTimes on the combined pair before anything is stored.
  const [before, after] = [entryOf(db, employee.id, workDate), timesAfter(db, asked)]
  // The old and target times are a snapshot for those who read the request. The approval uses
  // changes, which holds just what was asked for.
  const correction = db(corrections).insert({
    ...asked,
    correctionNo: nextNo(db, 'hr_attendance_correction'),
    status: 'APPROVING',
    createTime: now(),
    oldCheckIn: before?.checkIn,
    oldCheckOut: before?.checkOut,
    targetCheckIn: after.checkIn,
    targetCheckOut: after.checkOut,
    reason,
    files,
  })
  // Has to follow the insert, as the approval needs the stored record with its id and number.
  startApproval(db, {
    kind: 'hr_attendance_correction',
    record: correction,
    documentNo: correction.correctionNo,
    link: linkTo(correction),
    userId: user.id,
    details: [{ field: 'correctionId', label: '补卡申请', value: correction.id }],
    ended: (end) => finish(db, correction, end),
  })
  return correction
}

/**
 * The form arrives in parts: one named data with the request as JSON, and any number named files
 * with the attachments. Parts with other names are ignored.
 */
async function submitForm(call: Call): Promise<AttendanceCorrection> {
  const { files } = await call.upload()
  const data = files.find(({ part }) => part === 'data')
  if (!data) throw new Refusal('缺少申请内容', 'The request itself is missing')
  const attached = files.filter(({ part }) => part === 'files')
  return show(call, submit(call, JSON.parse(data.data.toString()), attached))
}

/** What the asking user has to do with a request. */
function standingOf(call: Call<unknown>, correction: StoredCorrection) {
  const { db, user } = call
  // A permission counts only for requests within the user's data scope, so holding it does not
  // open the requests of employees outside that scope.
  const can = (perm: string) => call.can(perm) && seenBy(call)(corrections).find(correction.id) !== undefined
  // The lookup expects the employee to exist, which is why the listener below refuses to remove
  // anyone who has requests.
  const { userId, deptId } = db(employees).get(correction.employeeId)
  const instance = db(instances).find(correction.flowInstanceId)
  const isOwn = userId === user.id
  const isPending = correction.status === 'APPROVING'
  const isResponsible = can('hr:attendance:approve') || db(depts).find(deptId)?.leaderUserId === user.id
  const hasTask = (tasks: { userId: number }[]) => tasks.some((task) => task.userId === user.id)
  // Within a workflow, having had a task is enough to read the request, but approving takes a task
  // that is still open. Without one, the responsible people stand in for the task holders, though
  // not for their own request.
  const takesPart = instance ? hasTask(tasksOf(db, instance)) || can('wf:instance:list') : isResponsible
  return {
    isOwn,
    canRead: isOwn || takesPart || can('hr:attendance:list') || can('hr:attendance:approve'),
    canCancel: isOwn && isPending,
    canApprove: isPending && (instance ? hasTask(openTasks(db, instance)) : isResponsible && !isOwn),
  }
}

/**
 * Leaves out the file contents and the raw changes. Attachment ids are positions counted from 1,
 * which download turns back into an index, so the order of files must not change once stored.
 */
function show(call: Call<unknown>, correction: StoredCorrection): AttendanceCorrection {
  const { files, changes: _changes, ...fields } = correction
  const { canCancel, canApprove } = standingOf(call, correction)
  const attachments = files.map(({ name, type, data }, index) => {
    return { id: index + 1, fileName: name, size: data.length, contentType: type }
  })
  return { ...fields, ...employeeNames(call.db, correction.employeeId), attachments, canCancel, canApprove }
}

/**
 * The given right decides which requests appear, and the query then narrows them. Rows go through
 * show before the filter because the keyword also matches the employee's number and name, which
 * the stored request lacks.
 */
function list(call: Call, which: keyof ReturnType<typeof standingOf>) {
  const { status, beginDate, endDate, keyword } = call.query
  const rows = call
    .db(corrections)
    .rows.filter((correction) => standingOf(call, correction)[which])
    .map((correction) => show(call, correction))
    .filter(
      (row) =>
        (!status || row.status === status) &&
        (!beginDate || row.workDate >= beginDate) &&
        (!endDate || row.workDate <= endDate) &&
        isFound(keyword, row.correctionNo, row.empNo, row.employeeName),
    )
  return toPage(rows.toReversed(), call.query)
}

/**
 * The gate for every route that handles a single request: it loads the request and throws
 * Forbidden unless the user has the given right.
 */
function named(call: Call<unknown>, right: keyof ReturnType<typeof standingOf>): StoredCorrection {
  const correction = call.db(corrections).get(call.id)
  if (!standingOf(call, correction)[right]) throw new Forbidden()
  return correction
}

/**
 * A rejection needs a comment, an approval does not. As canApprove requires a pending request, one
 * that is already decided ends in Forbidden.
 */
function decide(call: Call<CorrectionDecision>): void {
  const correction = named(call, 'canApprove')
  const { approved, comment } = call.body
  if (!approved && !comment?.trim()) throw new Refusal('请填写驳回原因', 'Enter a reason for rejection')
  const end = decideDirectly(call, correction, correction.correctionNo, linkTo(correction), call.body)
  finish(call.db, correction, end)
}

/**
 * Id 1 is the file at index 0. An id that is no number or out of range finds nothing and ends in
 * NotFound. The content type is fixed, whatever type was uploaded, so that a browser saves the
 * file instead of displaying it.
 */
function download(call: Call): FileAnswer {
  const file = named(call, 'canRead').files[Number(call.params.attachmentId) - 1]
  if (!file) throw new NotFound()
  return new FileAnswer(file.data, 'application/octet-stream', file.name)
}

export default defineModule({
  name: 'hr',

  codeRules: { hr_attendance_correction: codeRule(['补卡申请', 'Attendance correction'], 'BK') },

  listeners: [
    employeeRemoving.listen(({ db }, { id, name }) => {
      if (db(corrections).rows.some(({ employeeId }) => employeeId === id)) {
        throw new Refusal(`${name}已有补卡申请，不能删除`, `${name} has correction requests`)
      }
    }),
  ],

  history({ on }) {
    on(0, 'plan', 'longfei', (by) => {
      // Goes through submit like a real request, so the day chosen must pass the same checks: the
      // latest of the past 20 days that has attendance.
      const days = datesBetween(day(-20), day(-1)).map(scheduleOf(by.db, ownEmployee(by).id))
      const workDate = days.findLast(({ attendance }) => attendance)!.date
      submit(by, {
        workDate,
        checkOut: `${workDate} 19:30:00`,
        reason: '在客户现场调试到晚上，未能回公司打卡',
      })
    })
  },

  dashboard(call) {
    const { db, say, can } = call
    // Counts only requests outside a workflow that this user may approve.
    const waiting = db(corrections).rows.filter(
      (each) => !each.flowInstanceId && standingOf(call, each).canApprove,
    )
    if (!waiting.length) return {}
    // Both forms end in a separator, so correctionId can be appended directly. The link opens the
    // first waiting request.
    const page = can('hr:attendance:list') ? '/hr/attendance?' : '/hr/self?correctionReview=1&'
    const link = `${page}correctionId=${waiting[0]!.id}`
    const title = say('补卡申请待审批', 'Corrections to review')
    return { todos: [{ module: say('人事', 'HR'), title, count: waiting.length, level: 'normal', link }] }
  },

  routes({ db, get, post }) {
    const own = '/hr/self/corrections'
    const all = '/hr/attendance/corrections'
    const managing = { perm: ['hr:attendance:list', 'hr:attendance:approve'] }

    get(all, (call) => list(call, 'canRead'), managing)
    get(own, (call) => list(call, 'isOwn'))
    get(`${own}/reviews`, (call) => list(call, 'canApprove'))
    get(`${own}/context`, contextOf)
    post(own, submitForm)
    post(`${own}/:id/cancel`, (call) => {
      const correction = named(call, 'canCancel')
      // A request without a workflow has nothing to withdraw and just gets its new status.
      const instance = db(instances).find(correction.flowInstanceId)
      if (instance) withdraw(db, instance, call.user)
      correction.status = 'CANCELED'
    })
    // The same handlers serve both paths. The employee's own path asks for no permission, so
    // access there rests on the check in named.
    for (const path of [own, all]) {
      const access = path === all ? managing : {}
      get(`${path}/:id`, (call) => show(call, named(call, 'canRead')), access)
      get(`${path}/:id/attachments/:attachmentId/download`, download, access)
      post(`${path}/:id/approve`, decide, access)
    }
  },
})
