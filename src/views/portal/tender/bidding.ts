/*
 * Covers a supplier's side of a tender: whether a bid is still possible, how much time is left,
 * how it ended, and the form in which prices are entered. Deadlines are read through zonedDate, so
 * the time zone of the device doesn't shift them.
 */
import type { PortalTender, PortalTenderRow } from '@/api/portal/portal'
import type { TenderLine } from '@/api/scm/tender'
import { TenderStatus } from '@/enums'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { numberOrNull } from '@/utils/number'

type Timed = Pick<PortalTenderRow, 'status' | 'deadline'>

/**
 * At the very moment of the deadline it is already too late.
 */
export const canBid = ({ status, deadline }: Timed, now = Date.now()) =>
  status === TenderStatus.BIDDING && zonedDate(deadline).valueOf() > now

/**
 * Rounds down to the largest unit that is reached: 1440 minutes are 1 day, and 90 are 1 hour.
 * After the deadline the number would be negative, so canBid has to be asked first.
 */
export function remainingText({ deadline }: Timed): string {
  const minutes = zonedDate(deadline).diff(zonedDate(), 'minute')
  if (minutes >= 1440) return translate('portal.tender.remainDays', { n: Math.floor(minutes / 1440) })
  if (minutes >= 60) return translate('portal.tender.remainHours', { n: Math.floor(minutes / 60) })
  return translate('portal.tender.remainMinutes', { n: minutes })
}

/**
 * Before the award there is no outcome, not even a lost one.
 */
export function outcomeOf({ status, awardSupplierId }: PortalTenderRow): string | undefined {
  if (status !== TenderStatus.AWARDED) return undefined
  return translate(awardSupplierId ? 'portal.tender.won' : 'portal.tender.lost')
}

export interface BidLine extends TenderLine {
  key: number
  price: number | null
  taxRate: number | null
}

export interface BidForm {
  deliveryDays: number | null
  remark: string
  lines: BidLine[]
}

const USUAL_TAX_RATE = 13

export function toBidForm({ items, bids }: Pick<PortalTender, 'items' | 'bids'>): BidForm {
  // Only the first bid is used. Without one the map is empty and all lines start as unquoted.
  const [bid] = bids ?? []
  const quoted = new Map(bid?.items.map((line) => [line.tenderItemId, line]))
  return {
    deliveryDays: bid?.deliveryDays ?? null,
    remark: bid?.remark ?? '',
    lines: items.map((item) => {
      // The usual rate applies only if the whole line is missing from the bid, so a quoted rate of
      // 0 stays 0.
      const { price, taxRate } = quoted.get(item.id) ?? { taxRate: USUAL_TAX_RATE }
      return { ...item, key: item.id, price: numberOrNull(price), taxRate: numberOrNull(taxRate) }
    }),
  }
}
