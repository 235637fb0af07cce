/*
 * Checks how typed measurements are read, how limits are shown and judged, and how a sampling plan
 * is summed up.
 */
import { expect, test } from 'vitest'
import { formatSpec, isOutOfLimits, parseMeasuredValues } from './measurement'
import { formatSampling } from './sampling'

// A comma separates even in 1,5, which is two values. 10.2mm is dropped whole, and so is 1e999,
// which overflows to Infinity.
test.each([
  [' 10.1 10.2,10.3；10.4，，10.5;10.6\u3000', [10.1, 10.2, 10.3, 10.4, 10.5, 10.6]],
  ['1,5', [1, 5]],
  ['10.2mm １２。５、1e1 .5 0', [12.5, 10, 0.5, 0]],
  ['Infinity -Infinity 1e999 7', [7]],
  [
    [10.1, 10.1],
    [10.1, 10.1],
  ],
  [null, []],
])('reads the measured values of %j', (typed, values) => {
  expect(parseMeasuredValues(typed)).toEqual(values)
})

test.each([
  [{ lowerLimit: '9.50', upperLimit: 10.5, unit: 'mm' }, '9.5 ~ 10.5 mm', [9.5, 10.5], [9.49, 10.51]],
  [{ lowerLimit: null, upperLimit: 0.2, standard: '平整' }, '≤ 0.2', [-5, 0.2], [0.21]],
  [{ lowerLimit: 0 }, '≥ 0', [0, 1e9], [-0.01]],
  [{ standard: '' }, '-', [-1, 1], []],
])('limits include their ends: %j', (item, text, within, outside) => {
  expect(formatSpec(item)).toBe(text)
  // One comparison covers both lists: no value within may be reported, and each one outside must
  // be.
  expect([...within, ...outside].filter((value) => isOutOfLimits(value, item))).toEqual(outside)
})

test('sums up the sampling of a plan', () => {
  // No acceptQty is given, so 0 is shown.
  expect(formatSampling({ samplingMode: 'FIXED', fixedQty: 5 })).toBe('固定抽 5 件，允收 0')
  expect(formatSampling({ samplingMode: 'AQL', aql: 0.04, inspectionLevel: 'II' })).toBe(
    'AQL 0.04 · 检验水平 II（一般）',
  )
  expect(formatSampling(null)).toBe('')
})
