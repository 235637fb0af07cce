/*
 * Covers the rules of the opportunity form and list: which amount is saved, what follows a stage,
 * when a date is late and how a forecast is weighted.
 */
import { expect, it } from 'vitest'
import {
  emptyOpportunity,
  isPastExpected,
  opportunityPayload,
  suggestedStage,
  weightedAmount,
} from './opportunity'

it('sends the amount that the field shows: the lines’ total while there are lines', () => {
  const form = { ...emptyOpportunity(), amount: 500, customerName: '南京安居' }
  expect(opportunityPayload(form)).toMatchObject({ amount: 500, remark: null, items: [] })

  // The lines come to 99.999 and 0.01, so 100.01 after rounding to cents. It must replace the 500
  // typed into the form.
  const lines = [
    { materialId: 1, qty: 3, price: 33.333, taxRate: 13 },
    { materialId: 2, qty: 1, price: 0.01, taxRate: 0 },
  ]
  // The added key stands for what the form needs but the payload must drop.
  const payload = opportunityPayload({ ...form, items: lines.map((line) => ({ ...line, key: 'k' })) })
  expect([payload.amount, payload.items]).toEqual([100.01, lines])
  expect(payload).not.toHaveProperty('customerName')
})

it.each([
  ['INITIAL', 'NEEDS', true],
  ['NEGOTIATION', 'WON', true],
  ['LOST', 'WON', false],
] as const)('suggests after %s %s, and is late only while open', (stage, next, isLate) => {
  // Today is passed in, which keeps the result independent of the clock. The expected day itself
  // is not late yet, nor is a missing date.
  const late = (expectedDate: string | null) => isPastExpected({ stage, expectedDate }, '2026-03-01')
  expect(suggestedStage(stage)).toBe(next)
  expect([late('2026-02-28'), late('2026-03-01'), late(null)]).toEqual([isLate, false, false])
})

it('weighs amounts by their probability', () => {
  const rows = [
    { amount: 10_000, probability: 30 },
    { amount: 5000, probability: 50 },
    { amount: null, probability: 80 },
  ]
  // 3000 plus 2500; the row without an amount adds nothing.
  expect(weightedAmount(rows)).toBe(5500)
})
