/*
 * Checks that a proposed substitute quantity never exceeds the shortage or the stock, and that it
 * is rounded down.
 */
import { expect, it } from 'vitest'
import { proposedQty } from './substitution'

// With serial numbers, 5 / 2 = 2.5 becomes 2. 0.3 / 0.1 falls just below 3 in binary and must
// still give 3. A ratio of 0 proposes nothing.
it.each([
  { shortageQty: 10, serialEnabled: 1, onHandQty: 5, ratio: 2, proposed: 2 },
  { shortageQty: 10, serialEnabled: 1, onHandQty: 0.3, ratio: 0.1, proposed: 3 },
  { shortageQty: 3.33333, serialEnabled: 0, onHandQty: 10, ratio: 3, proposed: 3.3333 },
  { shortageQty: 9, serialEnabled: 0, onHandQty: 2, ratio: 3, proposed: 0.6666 },
  { shortageQty: 1.13, serialEnabled: 0, onHandQty: 50, ratio: 1, proposed: 1.13 },
  { shortageQty: 4, serialEnabled: 0, onHandQty: 0, ratio: 0, proposed: 0 },
])('proposes $proposed for a shortage of $shortageQty and $onHandQty in stock at $ratio', (row) => {
  expect(proposedQty(row, row)).toBe(row.proposed)
})
