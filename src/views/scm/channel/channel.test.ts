/*
 * Checks the months that a stock covers, including halves and missing sales.
 */
import { expect, test } from 'vitest'
import { coverText } from './channel'

// 1 / 4 = 0.25 gives 0.3, and 23 / 20 = 1.15 gives 1.2.
test.each([
  [10, 5, '2.0 个月'],
  [1, 4, '0.3 个月'],
  [23, 20, '1.2 个月'],
  [0, 4, '0.0 个月'],
  [5, 0, '-'],
])('a stock of %s covers sales of %s for %s', (stockQty, sellQty, text) => {
  expect(coverText({ stockQty, sellQty })).toBe(text)
})
