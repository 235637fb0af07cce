/*
 * Checks that days around New Year take their Thursday's week: Sunday 2027-01-03 still lies in
 * week 53.
 */
import { expect, test } from 'vitest'
import { zonedDate } from '@/utils/date'
import { weekNumber } from './mondayPicker'

test.each([
  ['2024-12-30', 1],
  ['2026-03-08', 10],
  ['2026-03-09', 11],
  ['2027-01-03', 53],
])('%s lies in week %s', (date, week) => {
  expect(weekNumber(zonedDate(date))).toBe(week)
})
