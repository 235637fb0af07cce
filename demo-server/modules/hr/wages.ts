// One employee's pay for one month.
import type { PayrollItem } from '../../../src/api/hr/payroll.ts'
import type { SocialScheme } from '../../../src/api/hr/socialScheme.ts'
import { round2, sumOf } from '../../money.ts'
import type { WorkedMonth } from './payInputs.ts'
import { DAY_HOURS, type PayRules } from './payRules.ts'
import type { SalaryVersion } from './salaryBook.ts'

/**
 * A grade that is missing here counts as 0 in the bonus, the same as D. The factors of a month's
 * grades add up: an A and a B together pay 2.2 times the bonus base.
 */
const GRADE_FACTORS: Record<string, number> = { S: 1.5, A: 1.2, B: 1, C: 0.8, D: 0 }

/** The year's taxable income up to which each rate holds, with its quick deduction. */
const TAX_BRACKETS = [
  [36_000, 0.03, 0],
  [144_000, 0.1, 2520],
  [300_000, 0.2, 16_920],
  [420_000, 0.25, 31_920],
  [660_000, 0.3, 52_920],
  [960_000, 0.35, 85_920],
  [Infinity, 0.45, 181_920],
] as const

/**
 * The result carries the month's attendance figures along, except overtimePayHours, which is
 * turned into money here.
 */
export function earnings(salary: SalaryVersion, month: WorkedMonth, grades: string[], rules: PayRules) {
  const { overtimePayHours, ...shown } = month
  // otherAllowance is left out, so it raises neither the hourly rate nor the attendance deduction.
  const wage = salary.baseSalary + Number(salary.postAllowance)
  const hourly = wage / rules.monthPayDays / DAY_HOURS
  // Somebody due for 11 of a month's 22 days gets half of the base salary and allowances. Where
  // monthDays is 0 the share is 1, which avoids a division by zero.
  const share = month.monthDays ? month.shouldDays / month.monthDays : 1
  // Sick hours count in part: with a sickDeductRate of 40, 10 sick hours weigh as much as 4 unpaid
  // ones.
  const unpaidHours =
    month.absentDays * DAY_HOURS + month.personalHours + (month.sickHours * rules.sickDeductRate) / 100
  // The deduction stops at the month's share of the wage, so absence and late penalties can't eat
  // into the other allowance, overtime or bonus.
  return {
    ...shown,
    baseSalary: round2(salary.baseSalary * share),
    allowance: round2((Number(salary.postAllowance) + Number(salary.otherAllowance)) * share),
    overtimePay: round2(hourly * overtimePayHours),
    perfGrade: grades.at(-1) ?? null,
    perfBonus: round2(Number(salary.perfBonusBase) * sumOf(grades, (grade) => GRADE_FACTORS[grade] ?? 0)),
    attendanceDeduct: round2(
      Math.min(wage * share, hourly * unpaidHours + month.lateCount * rules.latePenalty),
    ),
  }
}

export function contributions(salary: SalaryVersion, scheme: SocialScheme | undefined, rules: PayRules) {
  const wage = salary.baseSalary + Number(salary.postAllowance)
  // A base set for the person is held within the scheme's limits too, not just the wage that
  // stands in for it.
  const socialBase = within(salary.socialBase ?? wage, scheme?.baseMin, scheme?.baseMax)
  const housingBase = within(salary.housingBase ?? wage, scheme?.housingMin, scheme?.housingMax)
  // Without a scheme both lists stay undefined, and the single rates of the pay rules are used
  // instead.
  const personal = scheme && [scheme.pensionPersonal, scheme.medicalPersonal, scheme.unemploymentPersonal]
  const company = scheme && [
    scheme.pensionCompany,
    scheme.medicalCompany,
    scheme.unemploymentCompany,
    scheme.injuryCompany,
  ]
  // Employee and company pay the same amount. A missing rate means 7 percent, while a rate of 0
  // stays 0.
  const housing = round2((housingBase * (salary.housingRate ?? 7)) / 100)
  return {
    socialPersonal: round2((socialBase * sumOf(personal ?? [rules.socialPersonal], Number)) / 100),
    socialCompany: round2((socialBase * sumOf(company ?? [rules.socialCompany], Number)) / 100),
    housingPersonal: housing,
    housingCompany: housing,
  }
}

/** As the salary profiles show it: what the company pays for somebody in a month, by the hour. */
export function hourlyCost(salary: SalaryVersion, scheme: SocialScheme | undefined, rules: PayRules): number {
  // Zeros lift the scheme's limits, because `within` reads an upper limit of 0 as none.
  const anyBase = { baseMin: 0, baseMax: 0, housingMin: 0, housingMax: 0 }
  const { socialCompany, housingCompany } = contributions(salary, scheme && { ...scheme, ...anyBase }, rules)
  const { baseSalary, postAllowance, otherAllowance } = salary
  const cost = sumOf([baseSalary, postAllowance, otherAllowance, socialCompany, housingCompany], Number)
  return round2(cost / rules.monthPayDays / DAY_HOURS)
}

/**
 * Null or 0 as `most` means no ceiling, hence `||` there. With limits of 5,000 and 30,000, a base
 * of 3,000 becomes 5,000.
 */
const within = (base: number, least?: number | null, most?: number | null) =>
  Math.min(Math.max(base, least ?? 0), most || Infinity)

type Settled = 'grossPay' | 'incomeTax' | 'netPay' | 'cumTaxable' | 'cumTax'

/** The month's taxable income may be negative: what isn't used counts for the later months. */
type Taxed = { taxable: number; incomeTax: number }

/** Gross pay, tax by cumulative withholding, and net pay; `earlier` are the year's months before. */
export function settle(item: Omit<PayrollItem, Settled | 'id'>, earlier: Taxed[], rules: PayRules) {
  const { baseSalary, allowance, overtimePay, pieceWage, commission, perfBonus, otherBonus } = item
  const earned = sumOf(
    [baseSalary, allowance, overtimePay, pieceWage, commission, perfBonus, otherBonus],
    Number,
  )
  const grossPay = round2(earned - item.attendanceDeduct)
  const insured = grossPay - item.socialPersonal - item.housingPersonal
  const taxable = round2(insured - item.specialDeduct - rules.taxThreshold)
  // Earlier months go in with their sign: -2,000 followed by 5,000 leaves 3,000 to tax.
  const cumTaxable = Math.max(0, round2(taxable + sumOf(earlier, (month) => month.taxable)))
  const withheld = sumOf(earlier, (month) => month.incomeTax)
  // The limits are inclusive, and the last one is Infinity, so a bracket is found for whatever sum
  // comes out above.
  const [, rate, quickDeduction] = TAX_BRACKETS.find(([limit]) => cumTaxable <= limit)!
  // With 50,000 so far and 1,080 withheld: 5,000 - 2,520 - 1,080 = 1,400. If the year's tax falls
  // below what was withheld, the month's tax is 0 and nothing is paid back here.
  const incomeTax = Math.max(0, round2(round2(cumTaxable * rate) - quickDeduction - withheld))
  const netPay = round2(insured - incomeTax - Number(item.otherDeduct))
  return { grossPay, taxable, cumTaxable, incomeTax, cumTax: round2(withheld + incomeTax), netPay }
}
