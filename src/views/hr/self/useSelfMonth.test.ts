/*
 * Lets a month end under fake timers and checks that the calendar follows only if it was showing
 * the current month.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { getSelfCalendar } from '@/api/hr/self'
import { mountComposable } from '@/composables/testing'
import { useSelfMonth } from './useSelfMonth'

vi.mock('@/api/hr/self')

test.each([
  ['the current month moves on', 0, 202604],
  ['an earlier month stays', -1, 202602],
])('at the end of a month in Beijing %s', async (_, months, period) => {
  // 15:59:58 UTC is 23:59:58 in Beijing, so the three seconds below cross midnight into 1 April.
  vi.useFakeTimers({ now: new Date('2026-03-31T15:59:58Z') })
  onTestFinished(() => void vi.useRealTimers())
  const { result: month } = mountComposable(() => useSelfMonth(() => true))
  month.shift(months)
  await vi.advanceTimersByTimeAsync(3000)
  expect([month.today.value, month.period.value]).toEqual(['2026-04-01', period])
  expect(getSelfCalendar).toHaveBeenLastCalledWith(period)
})
