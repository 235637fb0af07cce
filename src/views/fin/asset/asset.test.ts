/*
 * Pins down the rules of the asset forms: the sign of a disposal result, when a purchase is sent,
 * the depreciation preview and the first values of a move.
 */
import { expect, it } from 'vitest'
import type { FixedAsset } from '@/api/fin/asset'
import { disposalLoss, fromTo, monthlyPreview, moveDefaults, toAssetPayload } from './asset'

// The first row breaks even, though binary fractions can leave a tiny remainder that rounding has
// to clear. In the second, 1000 + 200 - 1500 = -300 is a gain.
it.each([
  [100.1, 300.3, 200.2, false],
  [1000, 1500, 200, true],
  [1000, null, undefined, false],
])('a net value of %s sold for %s at a cost of %s is a gain: %s', (net, income, expense, isGain) => {
  expect(disposalLoss(net, income, expense) < 0).toBe(isGain)
})

// Each later row changes one field of the valid purchase in the first, and that alone must clear
// both supplier and tax.
it.each([
  [{}, 7, 13],
  [{ id: 1 }, null, null],
  [{ openingMonths: 12 }, null, null],
  [{ supplierId: null }, null, null],
])('asks for a payable only for a new purchase: %o', (fields, supplierId, taxAmount) => {
  const payload = toAssetPayload({
    supplierId: 7,
    taxAmount: 13,
    model: '',
    residualRate: 0,
    netValue: 5,
    ...fields,
  })
  // Empty and absent fields become null, but a rate of 0 has to survive.
  expect(payload).toMatchObject({ supplierId, taxAmount, model: null, deptId: null, residualRate: 0 })
  for (const name of ['id', 'netValue']) expect(payload).not.toHaveProperty(name)
})

it('previews the monthly depreciation', () => {
  // 10,000 less 5% is 9,500, spread over 36 months; without a useful life the result is 0.
  expect(monthlyPreview({ originalValue: 10_000, residualRate: 5, usefulMonths: 36 })).toBeCloseTo(263.889)
  expect(monthlyPreview({ originalValue: 10_000 })).toBe(0)
})

it('begins a move from where the asset is, but a return from nowhere', () => {
  const asset = { deptId: 3, custodianId: 4, location: 'A' } as FixedAsset
  expect(moveDefaults(asset, 'TRANSFER')).toMatchObject({ deptId: 3, userId: 4, location: 'A' })
  expect(moveDefaults(asset, 'ASSIGN')).toMatchObject({ deptId: 3, userId: null })
  expect(moveDefaults(asset, 'RETURN')).not.toHaveProperty('deptId')
  expect([fromTo('A', 'A'), fromTo('A', null), fromTo('', null)]).toEqual(['A', 'A → -', '-'])
})
