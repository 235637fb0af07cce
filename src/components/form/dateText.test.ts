/*
 * Checks the date reader against a clock that stands in 2027 in UTC+08:00 while it is still 2026
 * in UTC, so that a year taken from the wrong zone shows. One table holds texts with their
 * expected reading by kind; the tests before it move the clock to see which year a day without one
 * gets.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { isFutureDay, zonedDate, type ZonedDate } from '@/utils/date'
import { readDate, type DateKind } from './dateText'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-12-31T17:00:00Z'), toFake: ['Date'] }) // 2027 in UTC+08:00
  return () => vi.useRealTimers()
})

/**
 * Two or more blanks part the entries, the line break with its indent included, so single blanks
 * stay inside a text such as "2027 1 5".
 */
const SAME_DAY = `2027-01-05  2027-1-5  20270105  270105  27-1-5  2027/01/05  2027.1.5  2027 1 5  1/5  01-05  2027–1–5
  ２０２７／１／５  2027年1月5日  1月5号  2027年1月5日星期二  ‎2027-1-5  2027/1/5 0:00  2027-01-05T18:30:00+08:00`

/**
 * Null is expected for an empty text and undefined for a refused one. The time 18:30 UTC is 02:30
 * in UTC+08:00, hence the 6th.
 */
const cases: [kind: DateKind, text: string, read: string | null | undefined][] = [
  ...SAME_DAY.split(/\s{2,}/).map((text): [DateKind, string, string] => [
    'date',
    text,
    '2027-01-05 00:00:00',
  ]),
  ['date', ' \u3000', null],
  ['date', '13/01/2027', '2027-01-13 00:00:00'],
  ['date', '5/5/2027', '2027-05-05 00:00:00'],
  ['date', '85-3-12', '1985-03-12 00:00:00'],
  ['date', '2027-01-05T18:30:00Z', '2027-01-06 00:00:00'],
  ...`05/01/2027  05/01/27  2027-2-29  2027-13-1  2027-1  13/1  5  205-1-5  0202-01-05  2027-1-5 25:00  2027-1-5-6  soon  1/5x`
    .split('  ')
    .map((text): [DateKind, string, undefined] => ['date', text, undefined]),
  ['datetime', '2027-1-5 8:30', '2027-01-05 08:30:00'],
  ['datetime', '2027年1月5日 下午 3点半', '2027-01-05 15:30:00'],
  ['datetime', '1/5 8:30:15 PM', '2027-01-05 20:30:15'],
  ['datetime', '2027-1-5', '2027-01-05 00:00:00'],
  ...['2027-1', '202701', '2027/01', '01/2027', '27-1', '2027年1月', '1月', '2027-01-31'].map(
    (text): [DateKind, string, string] => ['month', text, '2027-01-01 00:00:00'],
  ),
  ['month', '12-11', undefined],
  ['month', '2027-13', undefined],
  ['year', '2027年', '2027-01-01 00:00:00'],
  ['year', '27', '2027-01-01 00:00:00'],
  ...['8:30', '08:30:00', '830', '０８：３０', '8点30分', '上午8:30', '8:30 am'].map(
    (text): [DateKind, string, string] => ['time', text, '2027-01-01 08:30:00'],
  ),
  ['time', '24:00', undefined],
  ['time', '8:3', undefined],
]

// Without a third column the search begins half a year back: on 2027-01-05 that is 2026-07-05, so
// 12/28 falls in 2026. No 29th of February lies in 2025 to 2027.
test.each([
  ['2026-12-28', '1/5', undefined, '2027-01-05'],
  ['2027-01-05', '12/28', undefined, '2026-12-28'],
  ['2027-01-05', '2/29', undefined, undefined],
  ['2026-12-28', '3/1', undefined, '2027-03-01'],
  // Where the day lies ahead, or follows another one.
  ['2026-07-01', '3/1', '2026-07-01', '2027-03-01'],
  ['2026-07-01', '7/1', '2026-07-01', '2026-07-01'],
  ['2026-12-28', '12/31', '2026-01-01', '2026-12-31'],
])('on %s, "%s" from %s on is %s', (today, text, from, read) => {
  vi.setSystemTime(`${today}T12:00:00+08:00`)
  const date = readDate(text, 'date', { from: from ? zonedDate(from) : undefined })
  expect(date?.format('YYYY-MM-DD')).toBe(read)
})

test('a day without a year is one that may be chosen', () => {
  vi.setSystemTime('2026-12-28T12:00:00+08:00')
  // The search from 2026-06-28 on finds 2027-03-01, which is still to come and so closed; the same
  // day a year before is open and taken.
  const isOpen = (date: ZonedDate) => !isFutureDay(date)
  expect(readDate('3/1', 'date', { isOpen })?.format('YYYY-MM-DD')).toBe('2026-03-01')
})

test.each(cases)('as a %s, "%s" is %s', (kind, text, read) => {
  const date = readDate(text, kind)
  expect(date && date.format('YYYY-MM-DD HH:mm:ss')).toBe(read)
})
