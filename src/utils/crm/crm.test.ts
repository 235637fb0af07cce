/*
 * Pins the texts and the verdict for due times on both sides of a frozen moment, and which values
 * a sum counts.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { isOverdue, overdueText, remainingText, sumField } from './crm'

afterEach(() => vi.useRealTimers())

// A due time equal to now isn't overdue, and spare seconds are dropped: 90 seconds ahead read as 1
// minute.
it.each([
  ['2026-03-01 12:00:00', '0 小时 0 分', '超时 0 小时 0 分', false],
  ['2026-03-01 12:01:30', '0 小时 1 分', '超时 0 小时 0 分', false],
  ['2026-03-02 11:59:00', '23 小时 59 分', '超时 0 小时 0 分', false],
  ['2026-03-02 13:01:00', '1 天 1 小时', '超时 0 小时 0 分', false],
  ['2026-03-01 10:30:00', null, '超时 1 小时 30 分', true],
  ['2026-02-28 12:00:00', null, '超时 1 天 0 小时', true],
  ['', null, '超时 0 小时 0 分', false],
])('tells the time around %s in the company’s zone', (due, remaining, overdue, isPast) => {
  // 04:00 UTC is 12:00 at UTC+08:00, the clock in which the rows are written.
  vi.useFakeTimers({ now: new Date('2026-03-01T04:00:00Z') })
  expect([remainingText(due), overdueText(due), isOverdue(due)]).toEqual([remaining, overdue, isPast])
})

it('sums what is a number', () => {
  expect(sumField([{ n: 10 }, { n: '2.5' }, { n: null }, { n: 'abc' }], 'n')).toBe(12.5)
})
