import { zonedDate, type DateInput } from '@/utils/date'
import { translate } from '@/utils/i18n'

/** A calendar month as year * 100 + month: 202610 is October 2026. */
export type Period = number

/** The month in which the date falls at UTC+08:00. */
export const toPeriod = (date?: DateInput): Period => Number(zonedDate(date).format('YYYYMM'))

export const thisPeriod = (): Period => toPeriod()

/** "YYYY-MM", as month pickers take it. */
export function periodToMonth(period: Period | null | undefined): string | undefined {
  if (!period) return undefined
  const digits = String(period)
  return `${digits.slice(0, 4)}-${digits.slice(4)}`
}

export function formatPeriod(period: Period | null | undefined): string {
  const [year, mm] = periodToMonth(period)?.split('-') ?? []
  return mm ? translate('fin.finUtil.periodText', { year, mm, month: Number(mm) }) : '-'
}

export const januaryOf = (period: Period): Period => period - (period % 100) + 1
