/*
 * Checks the interest formula and the tones of due dates against fixed days.
 */
import { expect, test } from 'vitest'
import { daysToMaturity, discountInterest, dueHint } from './note'

test('discount interest runs to maturity on a year of 360 days', () => {
  const note = { dueDate: '2026-06-01' }
  // 92 days: 100,000 × 3.5% × 92 / 360 = 894.44.
  expect(discountInterest(100_000, 3.5, daysToMaturity(note, '2026-03-01'))).toBe(894.44)
  expect(daysToMaturity(note, '2026-06-05')).toBe(0)
})

// Seen from 2026-03-10, the 17th is seven days off, the last day that warns.
test.each([
  ['HELD', '2026-03-09', 'danger'],
  ['ISSUED', '2026-03-17', 'warning'],
  ['HELD', '2026-03-18', 'plain'],
  ['DISCOUNTED', '2026-03-09', undefined],
] as const)('a %s note due on %s is marked %s', (status, dueDate, tone) => {
  expect(dueHint({ status, dueDate }, '2026-03-10')?.tone).toBe(tone)
})
