/*
 * Puts one table of days and times through the next action, the punch's label and the missing
 * check-in, which must agree since they share the cut-off. Each row changes only the fields it
 * names on an ordinary working day from 09:00 to 18:00.
 */
import { expect, test } from 'vitest'
import type { ClockContext } from '@/api/hr/clock'
import { zonedDate } from '@/utils/date'
import { isCheckInMissing, nextActionOf, previewPunchAnomaly } from './clockDay'

const shift = { name: 'Day', startTime: '09:00', endTime: '18:00' }
const night = { shift: { name: 'Night', startTime: '22:00', endTime: '06:00', flexMinutes: 5 } }

// The times pin the edges: 09:00:00.900 still counts as 09:00:00, and a night shift that ends at
// 06:00 with 5 minutes of flex is early at 05:54:59 but not at 05:55:00.
test.each<[string, Partial<ClockContext>, string, string | null, boolean]>([
  ['11 09:00:00.900', {}, 'CHECK_IN', null, false],
  ['11 09:00:01', {}, 'CHECK_IN', 'LATE', false],
  ['11 10:00:00', {}, 'CHECK_OUT', 'EARLY', true],
  ['11 12:50:00', { requiredStart: '2026-03-11 13:00:00' }, 'CHECK_IN', null, false],
  ['12 05:54:59', night, 'CHECK_OUT', 'EARLY', true],
  ['12 05:55:00', { ...night, attendance: { checkIn: '2026-03-11 22:00:00' } }, 'CHECK_OUT', null, false],
  ['11 10:00:00', { workingDay: false }, 'CHECK_IN', 'REST_DAY', false],
  ['11 10:00:00', { leaveCovered: true }, 'DONE', null, false],
  ['11 10:00:00', { shift: null }, 'CHECK_IN', null, false],
])('at %s with %j: %s, %s', (time, change, action, anomaly, missing) => {
  // The work date stays the 11th even in rows set on the 12th, as a night shift belongs to the day
  // it starts.
  const day = {
    workDate: '2026-03-11',
    workingDay: true,
    nextAction: 'CHECK_IN',
    shift,
    ...change,
  } as ClockContext
  const now = zonedDate(`2026-03-${time}`)
  expect(nextActionOf(day, now)).toBe(action)
  expect(previewPunchAnomaly(day, now)).toBe(anomaly)
  expect(isCheckInMissing(day, now)).toBe(missing)
})
