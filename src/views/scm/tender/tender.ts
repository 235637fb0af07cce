/*
 * Decides when a tender is over, words the time that is left, and finds the lowest offers among
 * its bids. The time functions take the current time as an argument, so a caller can use one
 * instant for several checks and tests can fix it. Expiry is decided in one place, which both the
 * countdown and the opening of bids rely on. Amounts and prices are converted to numbers before
 * they are compared.
 */
import type { Tender, TenderBid } from '@/api/scm/tender'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

export const DEADLINE_FORMAT = 'YYYY-MM-DDTHH:mm:ss'

/**
 * The text must keep the shape of DEADLINE_FORMAT. The day is counted in the zoned calendar, and
 * the hour is fixed whatever the time is now.
 */
export const defaultDeadline = (): string => `${zonedDate().add(7, 'day').format('YYYY-MM-DD')}T17:00:00`

/**
 * The deadline's own millisecond already counts as passed.
 */
export const hasPassed = (deadline: string, now: number): boolean => zonedDate(deadline).valueOf() <= now

export function remainingTime(deadline: string, now: number): string {
  if (hasPassed(deadline, now)) return translate('scm.tender.closedCanOpen')
  // Never negative here, because a passed deadline has returned above. The larger units must be
  // tested first: 3180 minutes is also at least 60, but should read 2 days and not 53 hours.
  const minutes = Math.floor((zonedDate(deadline).valueOf() - now) / 60_000)
  if (minutes >= 1440) return translate('scm.tender.remainDays', { n: Math.floor(minutes / 1440) })
  if (minutes >= 60) return translate('scm.tender.remainHours', { n: Math.floor(minutes / 60) })
  return translate('scm.tender.remainMinutes', { n: minutes })
}

/**
 * Bids can be opened early once each listed supplier has one; after the deadline missing bids no
 * longer matter.
 */
export const canOpenBids = ({ deadline, suppliers }: Pick<Tender, 'deadline' | 'suppliers'>, now: number) =>
  hasPassed(deadline, now) || suppliers.every(({ bid }) => bid)

/**
 * Undefined means that the bid has no such line, which callers must tell apart from a price of 0.
 */
export function priceOf({ items }: TenderBid, lineId: number): number | undefined {
  const line = items?.find(({ tenderItemId }) => tenderItemId === lineId)
  return line && Number(line.price)
}

/** A single bid has nothing to be compared with. */
export function lowestPrice(bids: TenderBid[], lineId: number): number | undefined {
  // A bid without the line counts as Infinity, so it can't win against a quoted price. The ??
  // keeps a price of 0, which || would turn into Infinity.
  return bids.length > 1 ? Math.min(...bids.map((bid) => priceOf(bid, lineId) ?? Infinity)) : undefined
}

/** Of equal totals the earlier one. */
export function lowestBid(bids: TenderBid[]): TenderBid | undefined {
  if (bids.length < 2) return undefined
  // The strict comparison is what keeps the earlier bid on a tie; with <= the later one would win.
  // Number() matters if totals arrive as text, since '90' < '100' is false for strings.
  return bids.reduce((lowest, bid) => (Number(bid.totalAmount) < Number(lowest.totalAmount) ? bid : lowest))
}
