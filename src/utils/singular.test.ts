import { expect, it } from 'vitest'
import { singular } from './singular'

it.each([
  ['Due in 1 days', 'Due in 1 day'],
  ['1 rows, 1 with errors', '1 row, 1 with errors'],
  ['Delete the 1 selected inquiries?', 'Delete the 1 selected inquiry?'],
  ['1 people', '1 person'],
  ['Items (1 lines, total 21 items)', 'Items (1 line, total 21 items)'],
  ['0.1 days, 1,001 rows and 11 files', '0.1 days, 1,001 rows and 11 files'],
  ['1 in work orders', '1 in work orders'],
])('counts %s', (text, expected) => {
  expect(singular(text)).toBe(expected)
})
