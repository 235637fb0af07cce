/*
 * Pins how a quality score is proposed from a supplier's figures, and how the score total turns
 * into a grade. Both tables list inputs first and the expected outcome last.
 */
import { expect, it } from 'vitest'
import { gradeOf, totalScore } from '@/utils/scm/evaluation'
import { proposedQuality } from './proposal'

// In the first row the pass rate wins and the returns are ignored: 97.5 - 2 × 5 = 87.5. A return
// rate of 1.3 gives 100 - 6.5 = 93.5, rounded to 94, and one claim makes it 89. A rate of 25 would
// give -25 and stops at 0, while claims alone propose nothing.
it.each([
  [97.5, 9, 2, 87.5],
  [null, 1.3, 0, 94],
  [null, 1.3, 1, 89],
  [null, 25, 0, 0],
  [null, null, 3, null],
])(
  'proposes for a pass rate of %s, returns of %s and %s claims %s',
  (iqcPassRate, returnRate, claimCount, score) => {
    expect(proposedQuality({ iqcPassRate, returnRate, claimCount })).toBe(score)
  },
)

// The second row has one score below 90 and none above, so its A shows that the grade is taken
// from the rounded total. The last row shows that missing scores still leave a total.
it.each([
  [95, 88, 80, 90, 89.4, 'B'],
  [89.9, 90, 90, 90, 90, 'A'],
  [60, 60, 60, 59.5, 60, 'C'],
  [100, null, null, null, 40, 'D'],
])(
  'grades %s, %s, %s and %s by the rounded total',
  (qualityScore, deliveryScore, priceScore, serviceScore, ...result) => {
    const total = totalScore({ qualityScore, deliveryScore, priceScore, serviceScore })
    expect([total, gradeOf(total)]).toEqual(result)
  },
)
