/*
 * Compares the formatters with fixed texts, chiefly at the limits where a unit, a greeting or a
 * placeholder changes.
 */
import { expect, it } from 'vitest'
import { formatCount, formatDuration, formatFileSize, formatJson, getGreeting } from './format'

it('counts with grouping, nothing as 0', () => {
  expect([formatCount(1234567.8912), formatCount(null)]).toEqual(['1,234,567.891', '0'])
})

it('indents JSON as the platform does', () => {
  // The brackets, comma and colon inside the name must not be taken for structure.
  const record = { name: 'a "b" {c}, [d]: \\', list: [1, -2.5, [], {}, [{ x: null }]], ok: true }
  expect(formatJson(JSON.stringify(record))).toBe(JSON.stringify(record, null, 2))
  expect(formatJson(' { "a" : [ ] } ')).toBe('{\n  "a": []\n}')
  expect(formatJson('"\\u4e2d"')).toBe('"中"')
})

it('keeps every digit of long ids in JSON', () => {
  // The id lies above 2 ** 53, so going through a number would change its last digits.
  expect(formatJson('{"id":1790123456789012345}')).toBe('{\n  "id": 1790123456789012345\n}')
})

it('leaves other text unchanged', () => {
  expect([formatJson('{broken'), formatJson(''), formatJson(undefined)]).toEqual(['{broken', '', ''])
})

// An hour limit belongs to the next greeting, as 06:00 shows; 16:00 UTC is midnight at UTC+08:00.
it.each([
  ['2024-05-01 05:59', '夜深了'],
  ['2024-05-01 06:00', '早上好'],
  ['2024-05-01 09:00', '上午好'],
  ['2024-05-01 13:59', '中午好'],
  ['2024-05-01 17:59', '下午好'],
  ['2024-05-01 18:00', '晚上好'],
  ['2024-05-01T16:00:00Z', '夜深了'],
])('greets at %s with %s', (time, greeting) => {
  expect(getGreeting(time)).toBe(greeting)
})

// There is no unit above PB, so 1024 ** 6 bytes are 1024 PB, and five times that 5120.
it.each([
  [0, 1, '0 B'],
  [1023, 1, '1023 B'],
  [1536, 1, '1.5 KB'],
  [1536, 0, '2 KB'],
  [1024 ** 2, 1, '1.0 MB'],
  [5 * 1024 ** 6, 1, '5120.0 PB'],
  [-1, 1, '-'],
  [undefined, 1, '-'],
])('shows %s bytes with %s decimals as %s', (bytes, decimals, size) => {
  expect(formatFileSize(bytes, decimals)).toBe(size)
})

// 90061 is 86400 + 3600 + 60 + 1, one of each unit.
it.each([
  [59.9, false, '59 秒'],
  [61, false, '1 分 1 秒'],
  [3600, false, '1 小时 0 分'],
  [90061, false, '1 天 1 小时 1 分'],
  [90061, true, '1 天 1 小时'],
  [null, false, '-'],
  [-5, false, '-'],
])('shows %s seconds (short: %s) as %s', (seconds, short, duration) => {
  expect(formatDuration(seconds, short)).toBe(duration)
})
