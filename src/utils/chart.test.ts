/*
 * Checks the texts for amounts, percentages and periods; amounts are tried in both languages, the
 * others in the default one, which has to be Chinese.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { formatCompactNumber, formatMonthLabel, formatPercent, formatTrend, formatYearMonth } from './chart'
import * as i18n from './i18n'

// Keeps the real translations while letting a test switch the language.
vi.mock('./i18n', { spy: true })
// Otherwise the English chosen in one case would carry over to the next.
afterEach(() => void vi.mocked(i18n.isZhLocale).mockReset())

it.each([
  [123_456_789, '1.23 亿', '123.46 M'],
  [2_500_000_000, '25.00 亿', '2.50 B'],
  ['15000', '1.5 万', '15.0 K'],
  [-25_000, '-2.5 万', '-25.0 K'],
  [9999.5, '9,999.5', '9,999.5'],
  [null, '0', '0'],
  ['n/a', '0', '0'],
])('shortens %s to %s and %s', (value, zh, en) => {
  expect(formatCompactNumber(value)).toBe(zh)
  vi.mocked(i18n.isZhLocale).mockReturnValue(false)
  expect(formatCompactNumber(value)).toBe(en)
})

it('formats percentages and their changes', () => {
  expect([formatPercent(0), formatPercent(null), formatPercent('12.345', 2)]).toEqual(['0.0%', '-', '12.35%'])
  // No change counts as a rise; the arrow replaces the minus sign.
  expect(formatTrend(0)).toEqual({ text: '↑ 0.0%', color: 'green' })
  expect(formatTrend(-3.26)).toEqual({ text: '↓ 3.3%', color: 'red' })
  expect(formatTrend(undefined)).toEqual({ text: '-', color: 'default' })
})

it('labels periods', () => {
  expect([formatYearMonth(202405), formatYearMonth('202412'), formatYearMonth(null)]).toEqual([
    '2024-05',
    '2024-12',
    '',
  ])
  expect([formatMonthLabel(202405), formatMonthLabel(undefined)]).toEqual(['5月', ''])
})
