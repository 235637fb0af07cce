/*
 * Rates a load against a capacity, lists the days of a range and finds the calendar entry that
 * holds on a day. The level and the percentage share one rounded ratio, and both deal with a
 * capacity of zero before they ask for it, so nothing is divided by zero.
 */
import type { CapacityCalendarEntry, CapacityUse } from '@/api/mes/capacity'
import { zonedDate, type ZonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { roundTo, toNumber } from '@/utils/number'
import { formatQty } from '@/utils/wms/helpers'

export const MOST_DAYS = 92
export const FACTORY = 0
export const DATE = 'YYYY-MM-DD'

export type LoadLevel = 'idle' | 'normal' | 'high' | 'over' | 'off'

/**
 * Rounding takes off the binary noise that could lift a ratio of exactly 0.85 or 1 over its limit.
 */
const ratioOf = ({ load, capacity }: Partial<CapacityUse>) => roundTo(toNumber(load) / toNumber(capacity), 10)

export function levelOf(use: Partial<CapacityUse>): LoadLevel {
  if (!toNumber(use.capacity)) return toNumber(use.load) > 0 ? 'over' : 'off'
  if (!toNumber(use.load)) return 'idle'
  const ratio = ratioOf(use)
  // Both limits belong to the lower level: 6.8 / 8 = 0.85 is normal and 8 / 8 = 1 is high.
  return ratio > 1 ? 'over' : ratio > 0.85 ? 'high' : 'normal'
}

export function utilisationOf(use: Partial<CapacityUse>): string {
  // Multiplying brings new noise: 0.145 × 100 can land just below 14.5 and would then show 14%
  // instead of 15%.
  if (toNumber(use.capacity)) return `${Math.round(roundTo(ratioOf(use) * 100, 8))}%`
  return toNumber(use.load) > 0 ? translate('mes.capacity.noCapacity') : '-'
}

export const formatHours = (hours?: number | null): string => formatQty(roundTo(toNumber(hours), 2))

/**
 * Sunday is 0 and Saturday is 6, the two day numbers that 6 divides.
 */
export const isWeekend = (day: ZonedDate): boolean => day.day() % 6 === 0

export const weekdayName = (day: ZonedDate): string =>
  translate('mes.capacity.week').split(',')[day.day()] ?? ''

/** Both ends included; of a range that is too long, one day more than is allowed. */
export function daysOf(from: string, to: string): ZonedDate[] {
  const first = zonedDate(from)
  // A range that ends before it starts gets a length of zero or less, and Array.from then gives an
  // empty list.
  const length = Math.min(zonedDate(to).diff(first, 'day') + 1, MOST_DAYS + 1)
  return Array.from({ length }, (_, index) => first.add(index, 'day'))
}

/** A work centre's own setting holds before the factory's. */
export function settingOn(entries: CapacityCalendarEntry[], date: string, workCenterId: number) {
  const of = (id: number) =>
    entries.find((entry) => entry.calDate === date && Number(entry.workCenterId) === id)
  const own = of(workCenterId)
  // Own stays undefined when the work centre merely inherits, so a caller can tell an inherited
  // day from one set for the centre itself.
  return { own, effective: own ?? of(FACTORY) }
}
