/*
 * Prices quantities on both sides of the minimum and the tier limits, with the tiers unsorted: 49
 * × 9 = 441, but 50 × 8 = 400.
 */
import { expect, it } from 'vitest'
import { lineAmount } from './cart'

const tiers = [
  { minQty: 50, price: 8 },
  { minQty: 100, price: 0 },
  { minQty: 10, price: 9 },
]

it.each([
  [4, 0],
  [5, 50],
  [10, 90],
  [49, 441],
  [50, 400],
  [100, 0],
])('prices %i pieces by their tier and the minimum', (qty, amount) =>
  expect(lineAmount({ price: 10, tiers, minOrderQty: 5 }, qty)).toBe(amount),
)
