/*
 * Works through monthly cost, own share and hourly cost with round figures, and through the cases
 * where rates are missing. The shared rates come from the rules alone, as no scheme is given: 10.5
 * percent personal and 26 percent company.
 */
import { expect, test } from 'vitest'
import type { SocialScheme } from '@/api/hr/socialScheme'
import {
  employeeMonthlyCost,
  formatRate,
  hourlyLabourCost,
  maskBankAccount,
  monthlyContributions,
  ratesOf,
  schemeRateTotals,
} from './labourCost'

const rules = { socialPersonal: 10.5, socialCompany: 26, monthPayHours: 174 }
const rates = schemeRateTotals(undefined, rules)
const wage = { baseSalary: 8000, postAllowance: 1000, otherAllowance: 500 }

// On a base of 9000 the company pays 2340 + 630 = 2970, which with 9500 of pay makes 12,470; the
// own share is 945 + 630 = 1575. Empty bases fall back to 8000 + 1000, without the other
// allowance.
test.each([
  ['given bases', { socialBase: 9000, housingBase: 9000, housingRate: 7 }, 12_470, 1575],
  ['empty bases and an empty rate', { socialBase: null, housingBase: null, housingRate: null }, 12_470, 1575],
  ['bases of zero', { socialBase: 0, housingBase: 0 }, 9500, 0],
])('the cost and the own share with %s', (_name, terms, cost, personal) => {
  expect(employeeMonthlyCost({ ...wage, ...terms }, rates)).toBe(cost)
  expect(monthlyContributions({ ...wage, ...terms }, rates.personal)).toBe(personal)
})

test('an hour has no cost without the rules', () => {
  expect(hourlyLabourCost(12_470, rules)).toBeCloseTo(71.67)
  expect(hourlyLabourCost(12_470)).toBeUndefined()
})

test('no cost is told by rates that are not there yet', () => {
  const schemes = [{ id: 3, pensionCompany: 16 }] as SocialScheme[]
  const costs = [{}, { schemeId: 3 }].map((terms) =>
    [ratesOf(terms, schemes, rules), ratesOf(terms, undefined, rules), ratesOf(terms, schemes)].map(
      ({ company }) => company,
    ),
  )
  // Each row holds the company rate with everything there, without schemes and without rules.
  // Terms without a scheme need only the rules; terms with one need the schemes.
  expect(costs).toEqual([
    [26, 26, NaN],
    [16, NaN, 16],
  ])
  expect(employeeMonthlyCost(wage, ratesOf(wage))).toBeNaN()
})

test('rates and accounts as they are shown', () => {
  expect([0.125, 16, null].map(formatRate)).toEqual(['0.13%', '16%', '0%'])
  // Eight characters stay whole, since the first and last four would show them all anyway.
  expect(['12345678', '123456789'].map(maskBankAccount)).toEqual(['12345678', '1234 **** 6789'])
})
