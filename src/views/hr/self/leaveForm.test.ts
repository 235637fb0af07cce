/*
 * Tests the proposed length of a leave first as a plain calculation, then inside the form with the
 * API mocked. The form tests hold back the answers for rules and working days by deferred
 * promises, so each test picks the order in which they arrive. openLeave brings the form to the
 * same point for all of them: a new range is set and both answers are outstanding.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { createSelfLeave, getSelfLeaveRules, listSelfWorkdays, type LeaveRules } from '@/api/hr/leave'
import { deferred, mountComposable } from '@/composables/testing'
import { DEFAULT_LEAVE_RULES, leaveHoursEstimate } from './leaveHours'
import { useLeaveForm } from './useLeaveForm'

vi.mock('@/api/hr/leave')

// With the default rules, 09:00 to 14:30 is 5.5 hours, over the threshold of 5, so an hour of
// lunch goes and 4.5 remain. Exactly 5 hours keep their length. Ten minutes round to 0 and are
// lifted to 0.5, and 1.25 hours of overtime round up to 1.5.
test.each([
  ['LEAVE', '02 09:00', '02 18:00', 1, 8],
  ['LEAVE', '02 13:00', '02 18:00', 1, 5],
  ['LEAVE', '02 09:00', '02 14:30', 1, 4.5],
  ['LEAVE', '02 09:00', '02 09:10', 1, 0.5],
  ['LEAVE', '02 14:00', '03 10:00', 2, 16],
  ['LEAVE', '01 09:00', '01 18:00', 0, 0],
  ['LEAVE', '02 18:00', '02 09:00', 1, null],
  ['OVERTIME', '02 18:30', '02 19:45', undefined, 1.5],
  ['OVERTIME', '02 20:00', '03 03:10', undefined, 7],
] as const)('%s from %s to %s with %s working days is %s hours', (kind, start, end, workdays, hours) => {
  const range: [string, string] = [`2026-03-${start}:00`, `2026-03-${end}:00`]
  expect(leaveHoursEstimate(kind, range, workdays, DEFAULT_LEAVE_RULES)).toBe(hours)
})

async function openLeave() {
  const [rules, week] = [deferred<LeaveRules>(), deferred<number>()]
  vi.mocked(getSelfLeaveRules).mockReturnValue(rules.promise)
  // The first answer belongs to the one-day range the form opens with, the second to the week set
  // below.
  vi.mocked(listSelfWorkdays).mockResolvedValueOnce(1).mockReturnValueOnce(week.promise)
  vi.mocked(createSelfLeave).mockClear()
  const { result } = mountComposable(() => useLeaveForm(() => {}))
  await result.open('LEAVE')
  await flushPromises()
  // The rules are still pending, so this is the default: nine hours less one for lunch.
  expect(result.hours.value).toBe(8)
  result.drawer.form.value.range = ['2026-03-02 09:00:00', '2026-03-06 18:00:00']
  await flushPromises()
  return { ...result, rules, week }
}

test('a press right after the range waits for the hours of that range, by the present rules', async () => {
  const { drawer, rules, week } = await openLeave()
  const sent = drawer.submit()
  // The working days alone are not enough: sending now would use the default 8 hours a day and
  // give 40 instead of 5 × 7.5 = 37.5.
  week.resolve(5)
  await flushPromises()
  expect(createSelfLeave).not.toHaveBeenCalled()

  rules.resolve({ dayHours: 7.5, lunchThreshold: 5, lunchBreak: 1 })
  await sent
  expect(createSelfLeave).toHaveBeenCalledWith(expect.objectContaining({ hours: 37.5, reason: null }))
})

test('without the working days the hours are left to the user', async () => {
  const { hours, estimateFailed, week } = await openLeave()
  week.reject({ handled: true })
  await flushPromises()
  expect([hours.value, estimateFailed.value]).toEqual([null, true])
})

test('typed hours outlast late answers, but not another range', async () => {
  const { drawer, hours, rules, week } = await openLeave()
  // Typed after the range was set, so neither of the two late answers may replace it.
  drawer.form.value.hours = 4
  week.resolve(5)
  rules.resolve({ dayHours: 7.5, lunchThreshold: 5, lunchBreak: 1 })
  await flushPromises()
  expect(hours.value).toBe(4)

  // The dates stay the same and so do the five working days. The expectation follows without a
  // flush, so the typed 4 must be dropped synchronously.
  drawer.form.value.range = ['2026-03-02 10:00:00', '2026-03-06 18:00:00']
  expect(hours.value).toBe(37.5)
})
