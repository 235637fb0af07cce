/*
 * Pins returnOnCost at its edges: 999 over 1000 reads 1.00 yet is a loss, because the unrounded
 * ratio decides.
 */
import { expect, it } from 'vitest'
import { returnOnCost } from './campaign'

it.each([
  [0, 2000, '2.50', 'gain'],
  [1000, 2000, '0.50', 'loss'],
  [999, 1000, '1.00', 'loss'],
  [1000, null, '-', 'unknown'],
])(
  'rates orders of 5000 with %d collected at a cost of %s as %s',
  (receivedAmount, actualCost, text, tone) => {
    expect(returnOnCost({ orderAmount: 5000, receivedAmount, actualCost })).toEqual({ text, tone })
  },
)
