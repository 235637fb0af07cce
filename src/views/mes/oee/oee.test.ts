/*
 * Checks the OEE ratios, their texts and colours, and the default times of a new stop. Ratios are
 * tested apart from their display, as rounding belongs to the display alone.
 */
import { expect, test } from 'vitest'
import { formatHours, formatOeeRate, lastHour, oeePercent, oeeRateColor, oeeSummary } from './oee'

test('the summary weighs the rows and is not capped', () => {
  const summary = oeeSummary([
    { runHours: 8, plannedHours: 10, idealHours: 9.8, goodQty: 90, scrapQty: 10 },
    { runHours: 1, plannedHours: 2, idealHours: 1 },
  ])
  // Sums come first: 9 / 12 hours, 10.8 / 9 hours and 90 / 100 pieces, then 0.75 × 1.2 × 0.9 =
  // 0.81. Averaging the rows would give an availability of 65%. The expected order is that of the
  // summary's keys.
  expect(Object.values(summary).map(formatOeeRate)).toEqual(['75.0%', '120.0%', '90.0%', '81.0%'])
})

test('a ratio without a base is unknown, and so is the OEE', () => {
  // Missing run hours count as 0: availability is 0 / 8, a real zero, while performance has no
  // hours to divide by and is null.
  expect(oeeSummary([{ plannedHours: 8, goodQty: 5 }])).toEqual({
    availability: 0,
    performance: null,
    quality: 1,
    oee: null,
  })
  expect(formatOeeRate(oeeSummary([]).availability)).toBe('—')
})

test('a bar is coloured by the unrounded ratio', () => {
  expect(oeePercent(0.8496)).toBe(85)
  // 0.8496 reads 85% but gets the colour below the 0.85 limit; 0.85 and 0.6 themselves belong to
  // the upper colour.
  expect([0.85, 0.8496, 0.6, 0.5999].map(oeeRateColor)).toEqual(['#52c41a', '#1677ff', '#1677ff', '#faad14'])
})

test('hours are grouped and have two decimals at most', () => {
  expect([1234.567, 2.5, null].map(formatHours)).toEqual(['1,234.57 h', '2.5 h', '0 h'])
})

test('a new stop covers the last hour of the factory, also across midnight', () => {
  // 16:20 UTC is already 00:20 on the next day at the factory, so the start falls on the day
  // before. The seconds are dropped.
  expect(lastHour(new Date('2026-03-04T16:20:42Z'))).toEqual({
    startTime: '2026-03-04 23:20:00',
    endTime: '2026-03-05 00:20:00',
  })
})
