/*
 * Checks when a backorder is short of stock and how its overdue days are counted.
 */
import { expect, test } from 'vitest'
import { zonedDate } from '@/utils/date'
import { calcOverdueDays, isBackorderShort } from './backorders'

// In floating point 0.8 - 0.7 is slightly more than 0.1, so the third row would be short without
// rounding.
test.each([
  [10, 4, 5, true],
  [10, 4, 6, false],
  [0.8, 0.7, 0.1, false],
  [1, null, null, true],
])(
  '%s open with %s reserved and %s available: short is %s',
  (openQty, reservedQty, availableQty, isShort) => {
    expect(isBackorderShort({ openQty, reservedQty, availableQty })).toBe(isShort)
  },
)

test('a line is overdue from the day after its date', () => {
  // Dates are relative to today, so the test holds on any day.
  const dates = [-1, 0, 2].map((days) => zonedDate().add(days, 'day').format('YYYY-MM-DD'))
  expect([...dates, null].map((deliveryDate) => calcOverdueDays({ deliveryDate }))).toEqual([1, 0, -2, 0])
})
