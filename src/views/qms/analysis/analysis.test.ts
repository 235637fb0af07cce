/*
 * Small hand-made rows go through the calculations behind the quality charts: pass rates by type,
 * gaps in the trend lines, running shares and the ranking of suppliers. Nothing is mocked, as the
 * functions work on their arguments alone.
 */
import { expect, test } from 'vitest'
import type { SupplierQualityRow } from '@/api/qms/analysis'
import { cumulativeShares, passRateCards, rankSuppliers, trendChart } from './analysis'

test('cards add up the months of a type, and lines leave gaps', () => {
  const trend = [
    { month: '2026-02', type: 'FQC', total: 4, pass: 4 },
    { month: '2026-02', type: 'IQC', total: 19, pass: 18 },
    { month: '2026-01', type: 'IQC', total: 20, pass: 19 },
  ] as const
  expect(passRateCards([...trend])).toEqual([
    { type: 'IQC', total: 39, fail: 2, rate: 94.9 },
    { type: 'FQC', total: 4, fail: 0, rate: 100 },
  ])
  expect(trendChart([...trend], () => undefined).series).toMatchObject([
    { name: 'IQC', data: [95, 94.7] },
    { name: 'FQC', data: [null, 100] },
  ])
})

test('shares add up in the order given', () => {
  // The running sum is divided before it is rounded, so thirds end at exactly 100 and not at 99.9.
  // A total of zero gives zeros.
  expect([cumulativeShares([1, 1, 1]), cumulativeShares([0, 0])]).toEqual([
    [33.3, 66.7, 100],
    [0, 0],
  ])
})

test('the worst supplier comes first, among equals the one with more lots', () => {
  const rows = [
    [null, 50],
    [90, 12],
    [90, 30],
    [80, 1],
  ].map(([passRate, totalCount]) => ({ passRate, totalCount }))
  expect(rankSuppliers(rows as SupplierQualityRow[]).map((row) => row.totalCount)).toEqual([1, 30, 12, 50])
})
