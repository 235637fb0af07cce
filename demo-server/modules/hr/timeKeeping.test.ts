// @vitest-environment node
import { expect, test } from 'vitest'
import type { SelfProfile } from '../../../src/api/hr/self.ts'
import type { Shift } from '../../../src/api/hr/shift.ts'
import { setClock } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { approveFully } from '../workflow/start.ts'
import { corrections } from './corrections.ts'
import { currentWorkDay, monthAttendance, scheduleOf } from './schedule.ts'
import { employees } from './staff.ts'
import { leaves } from './timeBook.ts'

/**
 * Has no shift of their own in the seeds and so follows the default, 09:00 to 18:00 with 10
 * minutes of flexibility.
 */
const EMPLOYEE = 27

/**
 * The clock stands on a Wednesday morning. `dayOn` builds the schedule anew on each call, so
 * changes made between two calls show.
 */
async function start(username: string) {
  const demo = await startServer({ now: '2026-03-11 08:00:00' })
  await demo.signIn(username)
  const { db } = demo.server
  return { ...demo, db, dayOn: (date: string) => scheduleOf(db, EMPLOYEE)(`2026-03-${date}`) }
}

test('judges days by the shift in force on them', async () => {
  const { call, db, dayOn } = await start('hr')
  const enter = (start: string | null, end: string | null) =>
    call('POST /hr/attendance', {
      employeeId: EMPLOYEE,
      workDate: '2026-03-10',
      checkIn: start && `2026-03-10 ${start}:00`,
      checkOut: end && `2026-03-10 ${end}:00`,
      remark: '外出',
    })
  // The flexibility is tested at its edge: 09:10 and 17:50 still pass, while 09:11 is one minute
  // too late.
  for (const [start, end, status] of [
    ['09:11', '18:00', 'LATE'],
    ['09:30', '17:00', 'LATE_EARLY'],
    [null, '18:00', 'MISSING'],
    ['09:10', '17:50', 'NORMAL'],
  ] as const) {
    await enter(start, end)
    expect(dayOn('10').attendance?.status).toBe(status)
  }
  expect((await enter('18:00', '09:00')).msg).toBe('下班时间必须晚于上班时间')

  const [usual] = (await call<Shift[]>('GET /hr/shift')).data
  // `usual` carries the default flag along, without which the change would be refused. No
  // effective date is sent, so it applies from the 11th.
  await call('PUT /hr/shift/1', { ...usual, startTime: '08:00', restPattern: 'ALTERNATING_SINGLE' })
  // An arrival at 09:10 would be late for a start at 08:00, so NORMAL shows that the 10th kept the
  // old terms.
  expect(dayOn('10').attendance?.status).toBe('NORMAL')
  // All four are Saturdays. The 7th still has two rest days a week; the week of saving has one, so
  // the 14th is worked, the 21st is free and the 28th is worked again.
  expect(['07', '14', '21', '28'].map((date) => dayOn(date).workingDay)).toEqual([false, true, false, true])
  await call('POST /hr/holiday', { holidayDate: '2026-03-14', type: 'HOLIDAY', name: '厂庆' })
  expect(dayOn('14').workingDay).toBe(false)

  // Set directly, without the `shiftAssigned` signal, so no earlier shift is recorded and the
  // night shift also covers the 10th.
  db(employees).get(EMPLOYEE).shiftId = 3
  await enter('22:00', '06:00')
  expect(dayOn('10').attendance).toMatchObject({ checkOut: '2026-03-11 06:00:00', status: 'NORMAL' })
  expect(currentWorkDay(db, EMPLOYEE).date).toBe('2026-03-10')
})

test('approved leave is no absence, and no balance is spent twice', async () => {
  const { call, db, dayOn } = await start('renxue')
  const apply = (from: string, to: string, hours: number) =>
    call<number>('POST /hr/self/leave', {
      kind: 'LEAVE',
      type: 'ANNUAL',
      startTime: `2026-03-${from} 09:00:00`,
      endTime: `2026-03-${to} 18:00:00`,
      hours,
    })
  // From Thursday to Monday there are three working days, hence 24 hours.
  const { data: id } = await apply('12', '16', 24)
  expect((await apply('16', '16', 8)).msg).toContain('重叠')
  // The first application is not approved yet, but its three days already count as used.
  expect((await apply('18', '20', 24)).msg).toBe('年假余额不足')
  expect((await call<SelfProfile>('GET /hr/self/profile')).data.annualUsedDays).toBe(3)

  approveFully(db, db(leaves).get(id))
  // Moves past the 17th, which has neither leave nor punches and so becomes an absence.
  setClock('2026-03-18')
  expect(['12', '16', '17'].map((date) => dayOn(date).absent)).toEqual([false, false, true])
  expect(monthAttendance(db, EMPLOYEE, 202603).leaveHours).toEqual({ ANNUAL: 24 })
  expect((await call(`POST /hr/self/leave/${id}/cancel`)).msg).toBe('该申请已不能撤销')
})

test('a correction and its files are closed to colleagues', async () => {
  const { call, db, signIn } = await start('renxue')
  const path = `/hr/self/corrections/${db(corrections).rows[0]!.id}`
  for (const line of [`GET ${path}`, `GET ${path}/attachments/1/download`, `POST ${path}/cancel`]) {
    expect((await call(line)).code).toBe(403)
  }
  // This account may read and withdraw the correction but not approve it, even by calling the
  // route directly.
  await signIn('longfei')
  expect((await call(`POST ${path}/approve`, { approved: true })).code).toBe(403)
  expect((await call(`GET ${path}`)).data).toMatchObject({ canCancel: true, canApprove: false })
})
