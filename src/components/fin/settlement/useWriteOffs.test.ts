/*
 * Tests the write-off state on plain reactive bills, without a form. `setUp` hands them over in a
 * ref, and the composable ticks those of the first bill's currency at once, so the tests begin
 * with ticked bills.
 */
import { expect, it } from 'vitest'
import { shallowReactive, shallowRef } from 'vue'
import type { OpenBill } from '../bills/useOpenBills'
import { discountedOpen, useWriteOffs } from './useWriteOffs'

/**
 * Takes bare amounts or pairs of amount and currency; `[each].flat()` gives both one shape and
 * leaves the currency of a bare amount undefined. Ids count from 1.
 */
function setUp(...amounts: (number | [number, string])[]) {
  const bills = amounts.map((each, index) => {
    const [amount, currency] = [each].flat()
    const bill = { id: index + 1, billDate: `2026-0${index + 1}-01`, amount, amountFc: amount, currency }
    return shallowReactive({ ...bill, inApproval: 0, settle: null, discount: null } as OpenBill)
  })
  return { bills, ...useWriteOffs(shallowRef(bills)) }
}

// The red bill adds its 300 to the money: 600 + 300 = 900 gives 500 and 400. Of 2000, a rest of
// 2000 - 1000 = 1000 stays over, which balances only as an advance. With 0, the red 300 pays for
// the first bill alone.
it.each([
  [600, [500, 400, -300], true],
  [2000, [500, 800, -300], false],
  [0, [300, null, -300], true],
])('spreads %d over two bills and a red one', (amount, settled, isBalanced) => {
  const form = setUp(500, 800, -300)
  form.typeAmount(amount)
  form.spread()
  expect(form.bills.map(({ settle }) => settle)).toEqual(settled)
  expect(form.isBalanced.value).toBe(isBalanced)
  form.toAdvance.value = true
  expect([form.isBalanced.value, form.payload().toAdvance]).toEqual([true, !isBalanced])
})

it('ticks one currency only, also when all bills are ticked at once', () => {
  const form = setUp([100, 'USD'], 700, [50, 'USD'])
  form.tick([])
  expect(form.currency.value).toBe('CNY')
  // The first bill is in USD, so the 700 is left out and the amount is 100 + 50.
  form.tick([1, 2, 3])
  expect([form.ticked.value.map(({ id }) => id), form.currency.value, form.amount.value]).toEqual([
    [1, 3],
    'USD',
    150,
  ])
})

it('settles nothing that waits for approval', () => {
  const form = setUp(100, 40)
  Object.assign(form.bills[0]!, { inApproval: 70 })
  Object.assign(form.bills[1]!, { inApproval: 40 })
  // 100 - 70 leaves 30 and 40 - 40 leaves nothing, so the second bill is missing from the payload.
  expect(form.openTotal.value).toBe(30)
  form.fillAll()
  expect(form.payload()).toMatchObject({ totalAmount: 30, items: [{ billId: 1, amount: 30 }] })
})

it('leaves a discounted bill only its rest, keeps a typed amount and empties an unticked bill', () => {
  const form = setUp(100, 40)
  form.bills[0]!.discount = 10
  expect(discountedOpen(form.bills[0]!)).toBe(90)
  form.fillAll()
  expect(form.payload()).toMatchObject({
    totalAmount: 130,
    items: [{ amount: 90, discount: 10 }, { amount: 40 }],
  })
  // Bill 2 keeps its 40 from `fillAll`, so the typed 35 falls short by 5.
  form.typeAmount(35)
  form.tick([2])
  expect([form.amount.value, form.bills[0]!.discount, form.difference.value]).toEqual([35, null, -5])
})

it('keeps an amount that was typed since the code of another partner, and no other', () => {
  const form = setUp(100, 40)
  const chosenAt = performance.now()
  form.typeAmount(1234.5)
  form.restart(chosenAt)
  form.tick([1])
  expect(form.amount.value).toBe(1234.5)
  // Without a time, any typed amount is dropped and the amount follows the ticks again.
  form.restart()
  form.tick([2])
  expect(form.amount.value).toBe(40)
})
