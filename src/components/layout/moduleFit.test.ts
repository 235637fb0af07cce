/*
 * Runs fitModules over a table of widths and rooms and compares the whole result.
 */
import { expect, it } from 'vitest'
import { fitModules } from './moduleFit'

// In the third case the plain widths are 78, 78, 38 and 38: three need 194 + 56 = 250, two 156 +
// 56 = 212.
it.each([
  ['all fit', [100, 100, 100], 300, { count: 3, showsIcons: true }],
  ['all fit without icons', [100, 100, 100], 234, { count: 3, showsIcons: false }],
  ['the menu takes the widest of its entries', [100, 100, 60, 60], 230, { count: 2, showsIcons: false }],
  ['the menu cuts a long name', [100, 100, 300], 310, { count: 2, showsIcons: false }],
  ['no room at all', [100, 100], 40, { count: 0, showsIcons: false }],
  ['nothing to place', [], 0, { count: 0, showsIcons: true }],
])('%s', (_, widths, room, fit) => {
  expect(fitModules(widths, room)).toEqual(fit)
})
