/*
 * Checks the wording of dividers at each age against one fixed moment.
 */
import { expect, it } from 'vitest'
import { dividerText } from './dividerText'

/**
 * Months count from 0: this is 4 March, and 26 February, six days back, still gets a weekday.
 */
const NOW = new Date(2026, 2, 4, 10, 0)

it.each([
  [new Date(2026, 2, 4, 0, 5), '00:05'],
  [new Date(2026, 2, 3, 23, 59), '昨天 23:59'],
  [new Date(2026, 1, 26, 8, 0), '星期四 08:00'],
  [new Date(2026, 1, 25, 8, 0), '2月25日 08:00'],
  [new Date(2025, 11, 31, 8, 0), '2025年12月31日 08:00'],
])('tells %s as %s', (sent, text) => {
  expect(dividerText(sent, NOW, { uses24Hour: true })).toBe(text)
})
