/*
 * Works out the monthly figures of a budget and how they are shown: an annual sum split over
 * twelve months, the state of a usage rate, and short forms of large amounts.
 */
import type { BudgetLine, BudgetMonth } from '@/api/fin/budget'
import { currentLocale, translate } from '@/utils/i18n'
import { formatNumber, toNumber } from '@/utils/number'

export const text = (key: string, values?: Record<string, unknown>) => translate(`fin.budget.${key}`, values)

export const eachMonth = <T>(value: (month: number) => T): T[] =>
  Array.from({ length: 12 }, (_, index) => value(index + 1))

/**
 * Month 3 is read from m03, and an empty month counts as 0.
 */
export const monthsOf = (line: BudgetLine): number[] =>
  eachMonth((month) => toNumber(line[`m${String(month).padStart(2, '0')}` as BudgetMonth]))

/** In whole cents; December takes what is left. */
export function spreadEvenly(annual: number): number[] {
  // Rounding comes first because 1.15 * 100 is slightly below 115 in binary. For 1000, the share
  // is 8333 cents and December gets 100000 - 91663 = 8337.
  const cents = Math.round(annual * 100)
  const share = Math.floor(cents / 12)
  return eachMonth((month) => (month < 12 ? share : cents - 11 * share) / 100)
}

/**
 * Both limits are exclusive: 90 is still normal and 100 still active. Null counts as 0.
 */
export function rateState(rate: number | null): 'exception' | 'active' | 'normal' {
  if (toNumber(rate) > 100) return 'exception'
  return toNumber(rate) > 90 ? 'active' : 'normal'
}

/** A month without a budget can't be over it. */
export const isOverBudget = (actual: unknown, budget: unknown) =>
  toNumber(budget) > 0 && toNumber(actual) > toNumber(budget)

/**
 * One formatter is kept for each locale, since creating them is slow compared with using them.
 */
const compactFormats = new Map<string, Intl.NumberFormat>()

export function compactFigure(value: unknown, locale: string = currentLocale()): string {
  const amount = toNumber(value)
  // The absolute value lets negative amounts be shortened too.
  if (Math.abs(amount) < 10_000) return formatNumber(amount, { locale })
  if (!compactFormats.has(locale)) {
    compactFormats.set(
      locale,
      new Intl.NumberFormat(locale, { notation: 'compact', maximumFractionDigits: 1 }),
    )
  }
  return compactFormats.get(locale)!.format(amount)
}
