/*
 * Checks the texts of cache figures, above all at their limits.
 */
import { expect, test } from 'vitest'
import { formatMicros, hitRate } from './figures'

// Joined as texts, 2 and 1 would make 21 lookups and a rate of 9.5%.
test('the hit rate adds numbers, not texts, and needs a lookup', () => {
  expect([hitRate('2', '1'), hitRate('5'), hitRate('0', '0')]).toEqual(['66.7%', '100.0%', '-'])
})

test('a time takes the largest unit that it reaches', () => {
  expect([999, 1500, 2_500_000].map(formatMicros)).toEqual(['999 μs', '1.50 ms', '2.50 s'])
})
