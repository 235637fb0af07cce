/*
 * Checks which price openPrice gives for the open quantity of a partly done order line.
 */
import { expect, test } from 'vitest'
import { openPrice } from './openPart'

/**
 * Five pieces are open and worth 900 - 500 = 400, so 80 each, though the whole line averages 90.
 */
const half = { qty: 10, doneQty: 5, replenishQty: 0, amount: 900, doneAmount: 500, price: 80 }
const rest = { origPrice: null, promotionName: null, discountShare: 0, doneShare: 0 }

// In the case of the cents, 5 * 0.0525 rounds to 0.26 against an open 0.27; a cent apart is close
// enough to keep the agreed price.
test.each([
  ['what a change has left open has its new price, not the average', {}, 80],
  ['also with a server that tells the average', { price: 90 }, 80],
  ['or nothing of what is done', { price: 90, doneAmount: null }, 90],
  [
    'cents that went to the first half change no price',
    { price: 0.0525, amount: 0.53, doneAmount: 0.26 },
    0.0525,
  ],
  [
    'a discount comes on top',
    { price: 70, origPrice: 80, amount: 800, discountShare: 100, doneAmount: 450, doneShare: 50 },
    80,
  ],
  [
    'a promotion by percent has lowered it',
    { price: 90, origPrice: 100, doneAmount: 450, promotionName: '九折' },
    90,
  ],
  [
    'with nothing open it is the last one',
    { price: 70, origPrice: 80, doneQty: 10, doneAmount: 900, discountShare: 50 },
    80,
  ],
])('%s', (_, values, price) => {
  expect(openPrice({ ...half, ...rest, ...values })).toBe(price)
})
