/*
 * Pins that `zonedDate` shows and calculates with the clock at UTC+08:00 while still standing for
 * the true instant. The main group repeats its cases under four browser zones, since a slip into
 * local time would stay hidden in a zone that happens to agree. The rest covers templates, epoch
 * seconds, invalid input, languages and immutability, which don't depend on the zone.
 */
import dayjs from 'dayjs'
import { isReactive, reactive } from 'vue'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { getMonthToDate, zonedDate } from './date'

// The zone and the clock are global to the process, so a leftover stub would reach the next test.
afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

// New York and Lord Howe change their clocks, the latter by half an hour.
describe.each(['UTC', 'America/New_York', 'Australia/Lord_Howe', 'Asia/Shanghai'])(
  'in a browser in %s',
  (zone) => {
    const full = 'YYYY-MM-DD HH:mm:ss'

    // Text without a zone is wall time and stays as written; text with an offset is an instant and
    // shifts. Midnight at +02:00 is 22:00 UTC the day before, hence 06:00. The number 1714521600
    // is midnight UTC on 2024-05-01 in seconds.
    it.each([
      ['2024-05-01', undefined, '2024-05-01 00:00:00'],
      ['2024-03-10 02:30:00', undefined, '2024-03-10 02:30:00'],
      ['2024-05-01T00:00:00', undefined, '2024-05-01 00:00:00'],
      ['2024-05-01T00:00:00Z', undefined, '2024-05-01 08:00:00'],
      ['2024-05-01T00:00:00+02:00', undefined, '2024-05-01 06:00:00'],
      ['2024-05-01T00:00:00.000-0530', undefined, '2024-05-01 13:30:00'],
      ['202405', 'YYYYMM', '2024-05-01 00:00:00'],
      ['01-05-2024', 'DD-MM-YYYY', '2024-05-01 00:00:00'],
      ['2024-5-1', ['YYYY-M-DD', 'YYYY-M-D'], '2024-05-01 00:00:00'],
      ['2024-05-01 02:00 +02:00', 'YYYY-MM-DD HH:mm Z', '2024-05-01 08:00:00'],
      ['1714521600', 'X', '2024-05-01 08:00:00'],
      [1714521600000, undefined, '2024-05-01 08:00:00'],
      [new Date(1714521600000), undefined, '2024-05-01 08:00:00'],
      [dayjs(1714521600000), undefined, '2024-05-01 08:00:00'],
    ])('reads %s with the format %s', (input, format, shown) => {
      vi.stubEnv('TZ', zone)
      expect(zonedDate(input, format).format(full)).toBe(shown)
    })

    // Midnight at UTC+08:00 falls at 16:00 UTC, so the day starts on the UTC date before, and at
    // 16:00 UTC on May 1 today is already May 2.
    it('takes now and today from UTC+08:00', () => {
      vi.stubEnv('TZ', zone)
      vi.useFakeTimers({ now: new Date('2024-05-01T04:30:00Z') })
      expect(zonedDate().format(full)).toBe('2024-05-01 12:30:00')
      expect(zonedDate().startOf('day').toISOString()).toBe('2024-04-30T16:00:00.000Z')
      vi.setSystemTime(new Date('2024-05-01T16:00:00Z'))
      expect(getMonthToDate()).toEqual(['2024-05-01', '2024-05-02'])
    })

    // New York skips the hour from 02:00 to 03:00 on 2024-03-10; local arithmetic would show it
    // here.
    it('calculates on the wall clock without daylight saving', () => {
      vi.stubEnv('TZ', zone)
      const date = zonedDate('2024-03-09 23:00')
      expect(date.add(1, 'day').format(full)).toBe('2024-03-10 23:00:00')
      expect(date.add(4, 'hour').format(full)).toBe('2024-03-10 03:00:00')
      // The 59 seconds come from `endOf` and survive setting the hour and the minute.
      expect(date.endOf('month').date(10).hour(2).minute(30).format(full)).toBe('2024-03-10 02:30:59')
      // April has no 31st, so the day is cut to the month's last.
      expect(zonedDate('2024-03-31').add(1, 'month').format('YYYY-MM-DD')).toBe('2024-04-30')
      expect(zonedDate('2024-04-01').diff('2024-03-01', 'day')).toBe(31)
      expect(zonedDate('2024-04-01').diff(zonedDate('2024-03-01'), 'month')).toBe(1)
    })

    it('compares texts as wall time and numbers as instants', () => {
      vi.stubEnv('TZ', zone)
      const nine = zonedDate('2024-05-01 09:00')
      expect(nine.isSame('2024-05-01 09:00')).toBe(true)
      expect(nine.isSame('2024-05-01', 'day')).toBe(true)
      // Midnight UTC is 08:00 on this clock, an hour before nine.
      expect(nine.isBefore(Date.UTC(2024, 4, 1))).toBe(false)
      expect(nine.isAfter('2024-05-01T00:30:00Z')).toBe(true)
      // The operator compares through `valueOf`, so that must give a number.
      expect(nine > zonedDate('2024-05-01 08:59')).toBe(true)
    })

    // 08:00 on this clock is midnight UTC, and the exits checked here must give that instant, not
    // the shifted wall value.
    it('leaves the zone as the true instant', () => {
      vi.stubEnv('TZ', zone)
      const date = zonedDate('2024-05-01 08:00:00')
      expect(date.valueOf()).toBe(Date.UTC(2024, 4, 1))
      expect(date.unix()).toBe(1714521600)
      expect(date.toDate()).toEqual(new Date(Date.UTC(2024, 4, 1)))
      expect(JSON.stringify({ date })).toBe('{"date":"2024-05-01T00:00:00.000Z"}')
      expect(String(date)).toBe('Wed, 01 May 2024 00:00:00 GMT')
      expect(date.utc().format(full)).toBe('2024-05-01 00:00:00')
      expect(date.local().valueOf()).toBe(date.valueOf())
      expect(dayjs(date).valueOf()).toBe(date.valueOf())
    })
  },
)

// Text in brackets is literal, so `[Z]` stays a letter while the bare `Z` becomes the offset.
it.each([
  [undefined, '2024-05-01T08:00:00+08:00'],
  ['HH:mm ZZ', '08:00 +0800'],
  ['[Z] Z [ZZ]', 'Z +08:00 ZZ'],
  ['X x', '1714521600 1714521600000'],
])('formats with the template %s', (template, text) => {
  expect(zonedDate('2024-05-01 08:00:00').format(template)).toBe(text)
})

it('reads epoch seconds', () => {
  expect(zonedDate.unix(0).format('YYYY-MM-DD HH:mm:ss')).toBe('1970-01-01 08:00:00')
  expect(zonedDate.unix('1714521600').valueOf()).toBe(1714521600000)
})

// Comparing with an invalid date gives false rather than an error.
it.each(['', null, 'soon', new Date(NaN)])('gives an invalid date for %s', (input) => {
  const date = zonedDate(input)
  expect(date.isValid()).toBe(false)
  expect(date.format('YYYY-MM-DD')).toBe('Invalid Date')
  expect(zonedDate('2024-05-01').isBefore(date)).toBe(false)
})

// The Chinese week starts on Monday, April 29, the English one on Sunday, April 28. The English
// date keeps its language when it passes through `zonedDate` again.
it('names days in the language of the client, or in that of the date through every operation', () => {
  const date = zonedDate('2024-05-01').add(1, 'day')
  expect(date.format('MMM dddd')).toBe('5月 星期四')
  expect(date.startOf('week').format('YYYY-MM-DD')).toBe('2024-04-29')
  const english = zonedDate(date.locale('en')).startOf('week')
  expect(english.format('MMM dddd')).toBe('Apr Sunday')
})

// The results of `add` and `month` are dropped on purpose: the original must still show its own
// day.
it('never changes and needs no proxy', () => {
  const date = zonedDate('2024-05-01')
  const form = reactive({ date })
  form.date.add(1, 'year').month(3)
  expect(isReactive(form.date)).toBe(false)
  expect(date.format('YYYY-MM-DD')).toBe('2024-05-01')
})
