/*
 * Pins down the exact texts and rounded values that the number helpers give, with empty,
 * unreadable, negative and text input among the cases. Formatted results are compared as whole
 * strings, so separators and signs count as well.
 */
import { describe, expect, it } from 'vitest'
import {
  formatDecimal,
  formatInteger,
  formatMoney,
  formatMoneyOrBlank,
  formatNumber,
  formatPrice,
  moneyText,
  percentOf,
  round2,
  round4,
  sumBy,
  toNumber,
} from './number'

describe('formats', () => {
  // The formatters run while this table is built, so one that throws stops the file from loading
  // instead of failing a single case.
  it.each([
    [formatMoney(null), '-'],
    [formatMoney(undefined, ''), ''],
    [formatMoney(''), '-'],
    [formatMoney(0), '0.00'],
    [formatMoney(1234.5), '1,234.50'],
    [formatMoney('12'), '12.00'],
    [formatMoney(-0.001), '0.00'],
    [formatMoney(-5), '-5.00'],
    [formatMoneyOrBlank(0), ''],
    [formatMoneyOrBlank('0.00'), ''],
    [formatMoneyOrBlank(''), ''],
    [formatMoneyOrBlank(3), '3.00'],
    [moneyText(12.5), '¥12.50'],
    [moneyText(12.5, 'CNY'), '¥12.50'],
    [moneyText(12.5, 'EUR'), 'EUR 12.50'],
    [moneyText(null, 'EUR'), '-'],
    [formatPrice(12), '12.00'],
    [formatPrice(12.34567), '12.3457'],
    [formatDecimal(3), '3'],
    [formatDecimal(2.123456), '2.1235'],
    [formatDecimal(''), '-'],
    [formatDecimal(1234.5, 1, 'de-DE'), '1.234,5'],
    [formatInteger('many'), '-'],
    [formatInteger(undefined), '-'],
    [formatInteger(1234.6), '1,235'],
    [formatNumber(1.5, { min: 3 }), '1.500'],
    [formatNumber(1.23456, { max: 2 }), '1.23'],
  ])('%s is %s', (shown, expected) => {
    expect(shown).toBe(expected)
  })
})

it('rounds the stored value, halves up', () => {
  // 1.005 * 100 gives 100.49999999999999, which rounds down, whereas 2.675 * 100 gives exactly
  // 267.5 and rounds up.
  expect(round2(1.005)).toBe(1)
  expect(round2(2.675)).toBe(2.68)
  // Halves go towards positive infinity: -2.5 becomes -2, not -3.
  expect(round2(-0.025)).toBe(-0.02)
  expect(round4(0.00005)).toBe(0.0001)
})

it.each([
  [100, 300, 1, 33.3],
  ['100', 300, 0, 33],
  [400, 300, 0, 100],
  [100, 0, 0, 0],
  [null, 300, 0, 0],
])('%s of %s, to %i decimals, is %s per cent', (done, whole, decimals, percent) => {
  expect(percentOf(done, whole, decimals)).toBe(percent)
})

it('sums fields and results, rounding once', () => {
  const lines = [{ amount: '0.004' }, { amount: 0.004 }, { amount: 'n/a' }, { amount: null }]
  // 0.004 + 0.004 is 0.008 and rounds to 0.01; rounding each line first would give 0. The
  // unreadable text and null add nothing.
  expect(sumBy(lines, 'amount')).toBe(0.01)
  expect(sumBy(lines, (line) => toNumber(line.amount) * 2, round4)).toBe(0.016)
  expect(sumBy(undefined, 'amount')).toBe(0)
})
