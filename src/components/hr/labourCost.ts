import type { SalaryRules, SalaryTerms } from '@/api/hr/salary'
import type { SocialRates, SocialScheme } from '@/api/hr/socialScheme'
import { formatDecimal, roundTo, sumBy, toNumber } from '@/utils/number'

export const DEFAULT_HOUSING_RATE = 7

export interface RateTotals {
  personal: number
  company: number
}

const total = (...rates: unknown[]) => sumBy(rates, toNumber, (sum) => roundTo(sum, 6))

/** In percent; without a scheme the default rates hold. */
export function schemeRateTotals(scheme: SocialRates | undefined, rules: SalaryRules = {}): RateTotals {
  if (!scheme) return { personal: total(rules.socialPersonal), company: total(rules.socialCompany) }
  return {
    personal: total(scheme.pensionPersonal, scheme.medicalPersonal, scheme.unemploymentPersonal),
    company: total(
      scheme.pensionCompany,
      scheme.medicalCompany,
      scheme.unemploymentCompany,
      scheme.injuryCompany,
    ),
  }
}

/** The rates that hold for these terms; NaN as long as the schemes or the rules that tell them aren't there. */
export function ratesOf(
  { schemeId }: Partial<SalaryTerms>,
  schemes?: readonly SocialScheme[],
  rules?: SalaryRules,
): RateTotals {
  const scheme = schemes?.find(({ id }) => id === schemeId)
  const isKnown = scheme || (rules && (schemes || !schemeId))
  return isKnown ? schemeRateTotals(scheme, rules) : { personal: NaN, company: NaN }
}

export const formatRate = (rate: unknown) => `${formatDecimal(roundTo(toNumber(rate), 2))}%`

/** Social insurance at this rate, and the housing fund. An empty base is the wage; a zero stays zero. */
export function monthlyContributions(terms: Partial<SalaryTerms>, socialRate: number): number {
  const wage = total(terms.baseSalary, terms.postAllowance)
  const social = (terms.socialBase ?? wage) * socialRate
  const housing = (terms.housingBase ?? wage) * (terms.housingRate ?? DEFAULT_HOUSING_RATE)
  return (social + housing) / 100
}

export const employeeMonthlyCost = (terms: Partial<SalaryTerms>, { company }: RateTotals): number =>
  total(terms.baseSalary, terms.postAllowance, terms.otherAllowance, monthlyContributions(terms, company))

export function hourlyLabourCost(monthlyCost: number, rules: SalaryRules = {}): number | undefined {
  const hours = toNumber(rules.monthPayHours)
  return hours ? monthlyCost / hours : undefined
}

export const maskBankAccount = (account: string): string =>
  account.length > 8 ? `${account.slice(0, 4)} **** ${account.slice(-4)}` : account
