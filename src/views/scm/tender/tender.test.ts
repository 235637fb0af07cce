/*
 * Checks the countdown to a tender's deadline at the edges of its units, and the choice of the
 * lowest bid and lowest line price.
 */
import { expect, it } from 'vitest'
import type { TenderBid } from '@/api/scm/tender'
import { translate } from '@/utils/i18n'
import { lowestBid, lowestPrice, remainingTime } from './tender'

/**
 * The instant has an explicit offset but the deadlines below have none, so the expected results
 * rely on zonedDate reading them at +08:00.
 */
const now = Date.parse('2026-03-01T09:30:00+08:00')

// Units are cut, not rounded: 2 days and 5 hours count as 2 days, and 59 minutes 59 seconds as 59
// minutes. Half a minute left shows 0 minutes and is still open; the exact moment of the deadline
// is closed.
it.each([
  ['2026-03-03 14:30:00', 'remainDays', 2],
  ['2026-03-01 10:30:00', 'remainHours', 1],
  ['2026-03-01 10:29:59', 'remainMinutes', 59],
  ['2026-03-01 09:30:30', 'remainMinutes', 0],
  ['2026-03-01 09:30:00', 'closedCanOpen', undefined],
])('tells the time that is left until %s', (deadline, name, n) => {
  expect(remainingTime(deadline, now)).toBe(translate(`scm.tender.${name}`, { n }))
})

// The last bid alone has both a total and a price, so the undefined results come from the lack of
// a rival. The price of 0 must count as a real price and not as a missing one.
it('gives a tie of totals to the earlier bid, and marks nothing in a single one', () => {
  const bids = [
    { totalAmount: 120, items: [] },
    { totalAmount: 100, items: [{ tenderItemId: 1, price: 5 }] },
    { totalAmount: 100, items: [{ tenderItemId: 1, price: 0 }] },
  ] as TenderBid[]
  expect(lowestBid(bids)).toBe(bids[1])
  expect(lowestPrice(bids, 1)).toBe(0)
  expect([lowestBid(bids.slice(2)), lowestPrice(bids.slice(2), 1)]).toEqual([undefined, undefined])
})
