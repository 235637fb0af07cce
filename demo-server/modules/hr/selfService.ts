/*
 * Gives signed-in users their own HR data: profile, attendance, payslips, trainings, appraisals
 * and reviews. No route reads an employee id from the request; the person follows from the call.
 * The profile and the reviews start from the user id, the other routes from the employee that
 * ownEmployee finds. The figures are worked out in the books and the schedule, and are only
 * picked, summed or rounded here.
 */
import type { Payslip } from '../../../src/api/hr/payroll.ts'
import type {
  SelfAttendanceSummary,
  SelfCalendarDay,
  SelfProfile,
  SelfTraining,
} from '../../../src/api/hr/self.ts'
import { day } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { toPage } from '../../resource.ts'
import { appraisalsOf, reviewsOf } from './appraisalBook.ts'
import { leaveBalances } from './leave.ts'
import { ownEmployee } from './ownEmployee.ts'
import { payslipsOf } from './payrollBook.ts'
import { datesOfMonth, monthAttendance, readPeriod, scheduleOf } from './schedule.ts'
import { employeeOfUser, showEmployee } from './staff.ts'
import { trainingsOf } from './training.ts'

function profileOf({ db, user }: Call): SelfProfile {
  const employee = employeeOfUser(db, user.id)
  // Reviews belong to the user and not to an employee record, so they are counted before that
  // record is tested and also reach a user who has none.
  const pendingReviews = reviewsOf(db, user.id).filter(
    ({ planStatus, status }) => planStatus === 'SCORING' && status !== 'DONE',
  ).length
  if (!employee) {
    // Zeros stand in for the balances and counts, so the page gets numbers in either case.
    const nothing = {
      annualDays: 0,
      annualUsedDays: 0,
      compensatoryHours: 0,
      trainingHours: 0,
      pendingSelf: 0,
    }
    return { ...nothing, employee: null, pendingReviews }
  }
  // The year of the start decides: a training that ran from December into January counts for the
  // old year.
  const attended = trainingsOf(db, employee.id).filter(
    (each) => each.status === 'FINISHED' && each.attended && each.startDate.startsWith(day().slice(0, 4)),
  )
  return {
    employee: showEmployee(db, employee),
    ...leaveBalances(db, employee),
    trainingHours: sumOf(attended, ({ hours }) => hours ?? 0),
    pendingSelf: appraisalsOf(db, employee.id).filter(
      ({ planStatus, status }) => planStatus === 'SCORING' && status === 'SELF',
    ).length,
    pendingReviews,
  }
}

export default defineModule({
  name: 'hr',

  menus: {
    '/hr': [
      {
        id: 8001,
        name: ['我的人事', 'My HR'],
        path: 'self',
        component: 'hr/self/index',
        icon: 'SmileOutlined',
        roles: ['staff'],
      },
    ],
  },

  routes({ db, get }) {
    get('/hr/self/profile', profileOf)
    // scheduleOf runs once and the function it returns is mapped over the dates. The workday shown
    // is isDue, so days outside the employment are not marked as worked. Leave hours arrive as
    // unrounded shares, such as 20 / 3, and become 6.67 here.
    get<SelfCalendarDay[]>('/hr/self/calendar', (call) =>
      datesOfMonth(readPeriod(call.query.period))
        .map(scheduleOf(db, ownEmployee(call).id))
        .map(({ date, isDue, holidayName, absent, attendance, leaves }) => ({
          date,
          workday: isDue,
          holidayName,
          absent,
          attendance,
          leaves: leaves.map((leave) => ({ ...leave, hours: round2(leave.hours) })),
        })),
    )
    get<SelfAttendanceSummary>('/hr/self/summary', (call) =>
      monthAttendance(db, ownEmployee(call).id, readPeriod(call.query.period)),
    )
    get<Payslip[]>('/hr/self/payslips', (call) => payslipsOf(db, ownEmployee(call).id))
    get<SelfTraining[]>('/hr/self/trainings', (call) =>
      trainingsOf(db, ownEmployee(call).id).map((each) => ({ ...each, trainingStatus: each.status })),
    )
    get('/hr/self/appraisals', (call) => toPage(appraisalsOf(db, ownEmployee(call).id), call.query))
    get('/hr/self/reviews', ({ user, query }) => toPage(reviewsOf(db, user.id), query))
  },
})
