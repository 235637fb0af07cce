/*
 * Checks the maintenance tag on both sides of its limits, with today fixed at 5 March: a day late,
 * due today, the seventh day, which still has a tag, and the eighth, which has none.
 */
import { expect, test } from 'vitest'
import { maintenanceDueTag } from './dueTag'

test.each([
  ['RUNNING', '2026-03-04', { color: 'red', text: '逾期 1 天' }],
  ['RUNNING', '2026-03-05', { color: 'orange', text: '今天到期' }],
  ['RUNNING', '2026-03-12', { color: 'orange', text: '7 天后到期' }],
  ['RUNNING', '2026-03-13', undefined],
  ['RUNNING', null, undefined],
  ['SCRAPPED', '2026-03-01', undefined],
] as const)('%s equipment due on %s, seen on 5 March', (status, nextMaintainDate, tag) => {
  expect(maintenanceDueTag({ status, nextMaintainDate }, '2026-03-05')).toEqual(tag)
})
