/*
 * Checks which tone dueState gives to tickets in each status when their due time is long past.
 */
import { expect, it } from 'vitest'
import { dueState } from './ticket'

const dueTime = '2020-05-01 10:00:00'

// Resolved in the very second it was due is still on time; one second later is late.
it.each([
  ['OPEN', true, null, 'danger'],
  ['PROCESSING', false, null, undefined],
  ['RESOLVED', false, dueTime, 'success'],
  ['CLOSED', false, '2020-05-01 10:00:01', 'secondary'],
] as const)('colours a past due time by what the server says: %s', (status, overdue, resolvedTime, tone) => {
  const state = dueState({ status, overdue, dueTime, resolvedTime })
  expect(state.tone).toBe(tone)
  expect(state.text).not.toContain('null')
})
