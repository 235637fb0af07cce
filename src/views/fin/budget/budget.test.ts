/*
 * Checks the budget figures at their edges: cents that don't divide by twelve, rates right at a
 * limit, and amounts around ten thousand.
 */
import { expect, it } from 'vitest'
import { sumBy } from '@/utils/number'
import { compactFigure, isOverBudget, rateState, spreadEvenly } from './budget'

// 1.15 is 115 cents: eleven months get 9, and December gets 115 - 99 = 16. The third figure proves
// that nothing is lost.
it.each([
  [1000, 83.33, 83.37],
  [0.84, 0.07, 0.07],
  [0.05, 0, 0.05],
  [1.15, 0.09, 0.16],
])('spreads %s to the cent', (annual, january, december) => {
  const months = spreadEvenly(annual)
  expect([months[0], months[11], sumBy(months, Number)]).toEqual([january, december, annual])
})

it('marks what is near or over its budget', () => {
  expect([null, 90, 95, 100, 130].map(rateState)).toEqual([
    'normal',
    'normal',
    'active',
    'active',
    'exception',
  ])
  expect([isOverBudget(50, 0), isOverBudget(100, 100), isOverBudget(100.01, 100)]).toEqual([
    false,
    false,
    true,
  ])
})

it('shortens figures from ten thousand', () => {
  // The locale is given so that the result doesn't depend on the current language.
  expect([null, 9999, 12_345].map((value) => compactFigure(value, 'zh-CN'))).toEqual(['0', '9,999', '1.2万'])
  expect(compactFigure(-12_345, 'en-US')).toBe('-12.3K')
})
