/*
 * Covers the axis range, the grading of capability and the control charts with small tables of
 * values. Figures come as numbers and as text, since the code under test has to accept both.
 */
import { expect, test } from 'vitest'
import type { SpcResult } from '@/api/qms/analysis'
import { capabilityClass, capabilityLabel } from './capability'
import { controlCharts, spcAxisRange } from './controlCharts'

// In turn a narrow span, a wide one, equal values and a single zero.
test.each([
  [[9.95, 10.05], 9.94, 10.06],
  [[0, 250], -25, 275],
  [[5, 5], 4.95, 5.05],
  [[0], -1, 1],
])('the axis of %j runs from %d to %d', (values, min, max) => {
  expect(spcAxisRange(values)).toEqual({ min, max })
})

// The rows sit on the lower bounds of the grades, where a changed comparison would show first.
test.each([
  [null, undefined, '需要规格限'],
  ['1.67', 'success', '能力充分'],
  [1.33, 'success', '能力充足'],
  [1, 'warning', '能力尚可，需关注'],
  [0, 'error', '能力不足，需改进'],
])('a capability of %s', (index, tone, label) => {
  expect([capabilityClass(index), capabilityLabel(index)]).toEqual([tone, label])
})

test('marks what lies beyond a limit and leaves out what has no value', () => {
  // The first mean equals its upper limit and has no spread value; the second lies just above.
  const result: SpcResult = {
    chart: 'I_MR',
    meanCenter: 0,
    meanUcl: '2',
    meanLcl: -2,
    spreadUcl: 1,
    points: [
      { inspNo: 'QC1', date: '01-01', mean: '2', spread: null },
      { inspNo: 'QC2', date: '01-02', mean: 2.01, spread: 0 },
    ],
  }
  // The first mean stays a plain number and the second becomes a marked point. The spread chart
  // starts at the second date, as the first point has dropped out of it.
  expect(controlCharts(result).map(({ option }) => option)).toMatchObject([
    { series: { data: [2, { value: 2.01, symbolSize: 9 }] } },
    { series: { data: [0] }, xAxis: { data: ['01-02'] } },
  ])
  expect(controlCharts({ ...result, meanCenter: null })).toEqual([])
})
