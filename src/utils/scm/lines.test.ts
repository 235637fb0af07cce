/*
 * Pins down the amounts, included tax and quantities of document lines, with the cases in which
 * rounding decides.
 */
import { expect, test } from 'vitest'
import { calcIncludedTax, calcLineAmount, calcNetDoneQty, calcOpenQty, calcPartAmount } from './lines'

// As a binary number 1.005 lies a little below itself and gives 1, while 3 * 0.335 comes out a
// little above 1.005 and gives 1.01.
test.each([
  [null, 5, 0],
  ['2', 3.5, 7],
  ['x', 3.5, 0],
  [1, 1.005, 1],
  [3, 0.335, 1.01],
  [1, 0.005, 0.01],
])('%s at %s make %s, to the cent as the server rounds', (qty, price, amount) => {
  expect(calcLineAmount(qty, price)).toBe(amount)
})

test('a part of a discounted line has its share of the amount, not that of a rounded price', () => {
  // A price rounded to 0.0088 would make 352.00 of the whole line, a cent short.
  const line = { qty: 40_000, amount: 352.01 }
  expect(calcPartAmount(line, 30_395)).toBe(267.48)
  expect(calcPartAmount(line, 40_000)).toBe(352.01)
  expect(calcPartAmount({ qty: 0, amount: 0 }, 0)).toBe(0)
})

test.each([
  [113, 13, 13],
  [100, '13', 11.5],
  [100, 6, 5.66],
  [100, null, 0],
])('%s at a rate of %s holds %s of tax', (amount, rate, tax) => {
  expect(calcIncludedTax(amount, rate)).toBe(tax)
})

// With 12 done of 10, the open quantity is 0 and not -2; 0.8 - 0.7 is exactly 0.1 only after
// rounding.
test.each([
  [{ qty: 10, doneQty: 10, returnQty: 3, replenishQty: 3 }, 7, 3],
  [{ qty: 10, doneQty: 10, returnQty: 3 }, 7, 0],
  [{ qty: 10, doneQty: 12 }, 12, 0],
  [{ qty: 0.8, doneQty: 0.7 }, 0.7, 0.1],
  [{ qty: '5', doneQty: null }, 0, 5],
])('of %o, %s are kept and %s are open', (line, kept, open) => {
  expect([calcNetDoneQty(line), calcOpenQty(line)]).toEqual([kept, open])
})
