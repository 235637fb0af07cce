import { zonedDate } from '../date'
import { translate } from '../i18n'
import { round2, toNumber } from '../number'

const HOURS_PER_DAY = 8

export const genderOptions = [
  { value: 'M', label: translate('hr.common.male') },
  { value: 'F', label: translate('hr.common.female') },
]

export const changeTypeOptions = (['REGULAR', 'TRANSFER', 'SALARY', 'LEAVE'] as const).map((value) => ({
  value,
  label: translate(`hr.common.change.${value}`),
}))

export const interviewModeOptions = (['ONSITE', 'VIDEO', 'PHONE'] as const).map((value) => ({
  value,
  label: translate(`hr.common.interview.${value}`),
}))

export const periodTypeOptions = (['MONTH', 'QUARTER', 'YEAR'] as const).map((value) => ({
  value,
  label: translate(`hr.common.periodType.${value}`),
}))

/** The monthly standard amount of each special additional deduction. */
export const deductionStandards: Record<string, { amount: number; hint: string } | undefined> =
  Object.fromEntries(
    Object.entries({
      CHILD_EDU: 2000,
      CONTINUING_EDU: 400,
      HOUSING_LOAN: 1000,
      HOUSING_RENT: 1500,
      ELDERLY: 3000,
      INFANT: 2000,
    }).map(([type, amount]) => [type, { amount, hint: translate(`hr.common.deductionHint.${type}`) }]),
  )

export function formatGender(code: string | null | undefined): string {
  return genderOptions.find(({ value }) => value === code)?.label ?? '-'
}

export function formatLeaveHours(value: unknown): string {
  const hours = toNumber(value)
  return hours >= HOURS_PER_DAY
    ? translate('hr.common.daysHours', { days: round2(hours / HOURS_PER_DAY), hours })
    : translate('hr.common.hours', { hours })
}

export function formatHourMinute(dateTime: string | null | undefined): string {
  return dateTime ? zonedDate(dateTime).format('HH:mm') : '-'
}

/** A month written as the number YYYYMM. */
export function formatHrPeriod(period: number | string | null | undefined): string {
  if (!period) return '-'
  const [year, mm] = [String(period).slice(0, 4), String(period).slice(4)]
  return translate('hr.common.periodText', { year, mm, month: Number(mm) })
}
