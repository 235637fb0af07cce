/*
 * Checks which tiers surround a sales figure and which typed tiers are sent.
 */
import { expect, it } from 'vitest'
import { emptyRebate, rebatePayload, tiersAround } from './rebate'

/**
 * Unsorted and with a tie on purpose: tiers 2 and 3 both start at 100, and the first must win.
 */
const tiers = [500, 100, 100, 900].map((minAmount, index) => ({ id: index + 1, minAmount, rate: 1 }))

it.each([
  [99.99, undefined, 2],
  [100, 2, 1],
  [900, 4, undefined],
])('sales of %d stand between the tiers %s and %s', (sales, currentId, nextId) => {
  const { current, next } = tiersAround(tiers, sales)
  expect([current?.id, next?.id]).toEqual([currentId, nextId])
})

it('leaves out only the tiers that have no value at all', () => {
  const typed = [
    { key: 'a', minAmount: null },
    { key: 'b', minAmount: 0, rate: null },
  ]
  expect(rebatePayload({ ...emptyRebate(), tiers: typed }).tiers).toEqual([{ minAmount: 0 }])
})
