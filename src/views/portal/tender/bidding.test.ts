/*
 * Checks how bidding deadlines are read across time zones, and how an earlier bid fills the form.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { TenderLine } from '@/api/scm/tender'
import { canBid, remainingText, toBidForm } from './bidding'

afterEach(() => vi.useRealTimers())

// 21:00 in UTC+08:00 is 09:00 in New York here, so the first case is the deadline itself, when
// bidding is over. In the second, 30 seconds are left, which read as 0 minutes.
it.each([
  ['2026-03-08T09:00:00-04:00', undefined],
  ['2026-03-08T08:59:30-04:00', '剩余 0 分钟'],
  ['2026-03-08T07:30:00-04:00', '剩余 1 小时'],
  ['2026-03-07T08:00:00-05:00', '剩余 1 天'],
])('reads a deadline in UTC+08:00 when it is %s in New York', (now, text) => {
  vi.stubEnv('TZ', 'America/New_York')
  vi.useFakeTimers({ now: new Date(now) })
  const tender = { status: 'BIDDING', deadline: '2026-03-08T21:00:00' } as const
  expect(canBid(tender) ? remainingText(tender) : undefined).toBe(text)
})

// A 0 is a real offer and must not be taken for a missing value.
it('keeps a price and a rate of 0, and starts an unquoted line at 13 %', () => {
  const bid = {
    deliveryDays: 0,
    remark: null,
    submitTime: '',
    items: [{ tenderItemId: 1, price: 0, taxRate: 0 }],
  }
  expect(toBidForm({ items: [{ id: 1 }, { id: 2 }] as TenderLine[], bids: [bid] })).toMatchObject({
    deliveryDays: 0,
    lines: [
      { price: 0, taxRate: 0 },
      { price: null, taxRate: 13 },
    ],
  })
})
