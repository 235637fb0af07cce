/*
 * Holds the clock at a few awkward days and compares the offered presets with the ranges that
 * pages start from.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { jxcRangePresets, last12MonthsRange, monthToDateRange, yearToDateRange } from './jxc'

// A month's last day, a leap day and New Year's Day: moving back from 31 March must not skip or
// shorten a month, and January's last month lies in the year before.
test.each([
  ['2027-03-31', '2027-03-01', '2027-02-01 2027-02-28', '2027-01-01', '2026-04-01'],
  ['2028-02-29', '2028-02-01', '2028-01-01 2028-01-31', '2028-01-01', '2027-03-01'],
  ['2027-01-01', '2027-01-01', '2026-12-01 2026-12-31', '2027-01-01', '2026-02-01'],
])('the ranges offered on %s', (today, month, lastMonth, year, twelveMonths) => {
  // Half past midnight in China is still the day before in Greenwich.
  vi.useFakeTimers({ now: new Date(`${today}T00:30:00+08:00`) })
  onTestFinished(() => void vi.useRealTimers())
  const ranges = jxcRangePresets().map(({ value }) => value.map((end) => end.format('YYYY-MM-DD')).join(' '))
  expect(ranges).toEqual([`${month} ${today}`, lastMonth, `${year} ${today}`, `${twelveMonths} ${today}`])
  const usual = [monthToDateRange(), yearToDateRange(), last12MonthsRange()].map((range) => range.join(' '))
  expect(usual).toEqual([ranges[0], ranges[2], ranges[3]])
})
