/*
 * Checks the daily capacity with its defaults and the round trip of working days between numbers,
 * stored text and names.
 */
import { expect, test } from 'vitest'
import { dailyCapacityHours, formatWorkDays, joinWorkDays } from './workTime'

// Missing values count as 8 hours and one resource, but a 0 stays 0.
test.each([
  [{}, 8],
  [{ dailyHours: '7.5', resources: 3 }, 22.5],
  [{ dailyHours: 0.33, resources: 3 }, 0.99],
  [{ dailyHours: 0, resources: 3 }, 0],
])('%o gives %d hours a day', (center, hours) => {
  expect(dailyCapacityHours(center)).toBe(hours)
})

test('working days are stored in order and shown by name', () => {
  expect(joinWorkDays([5, 1, 3])).toBe('1,3,5')
  expect(formatWorkDays('1,,7')).toBe('周一、周日')
  expect(formatWorkDays('')).toBe('-')
})
