/*
 * Pins down the example code and the warning about repeated numbers, one table of cases for each.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { firstCodeOfToday, mayRepeat } from './codeFormat'

afterEach(() => vi.useRealTimers())

it.each([
  ['YYYYMMDD', 4, 'PO202701010001'],
  ['YYMM', 3, 'PO2701001'],
  ['NONE', 0, 'PO0001'],
] as const)('previews %s with the day of UTC+08:00', (dateFormat, seqLength, code) => {
  // One second past midnight of 1 January 2027 at UTC+08:00 is still 31 December 2026 in UTC, so a
  // date taken in UTC would fail.
  vi.useFakeTimers({ now: new Date('2026-12-31T16:00:01Z') })
  expect(firstCodeOfToday({ prefix: 'PO', dateFormat, seqLength, resetCycle: 'DAY' })).toBe(code)
})

it.each([
  ['YYMMDD', []],
  ['YYYYMM', ['DAY']],
  ['YYYY', ['DAY', 'MONTH']],
  ['NONE', ['DAY', 'MONTH', 'YEAR']],
] as const)('warns of repeated numbers for %s with %j', (dateFormat, warned) => {
  const cycles = ['DAY', 'MONTH', 'YEAR', 'NEVER'] as const
  expect(cycles.filter((resetCycle) => mayRepeat({ dateFormat, resetCycle }))).toEqual(warned)
})
