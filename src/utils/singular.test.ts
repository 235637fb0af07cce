/*
 * Checks which nouns `singular` changes, given a text with placeholders and the message made from
 * it.
 */
import { expect, it } from 'vitest'
import { singular } from './singular'

// In “total 21 items” the 1 follows another digit, and in “1 files” it belongs to a name, so both
// stay plural.
it.each([
  ['Due in {n} days', 'Due in 1 days', 'Due in 1 day'],
  ['{n} rows, {bad} with errors', '1 rows, 1 with errors', '1 row, 1 with errors'],
  [
    'Delete the {n} selected inquiries?',
    'Delete the 1 selected inquiries?',
    'Delete the 1 selected inquiry?',
  ],
  ['{n} people', '1 people', '1 person'],
  [
    'Items ({n} lines, total {qty} items)',
    'Items (1 lines, total 21 items)',
    'Items (1 line, total 21 items)',
  ],
  ['{n} days, {rows} rows', '0.1 days, 1,001 rows', '0.1 days, 1,001 rows'],
  ['Delete “{name}”?', 'Delete “1 files”?', 'Delete “1 files”?'],
])('counts %s', (text, message, expected) => {
  expect(singular(message, text)).toBe(expected)
})
