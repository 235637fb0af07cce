/*
 * Checks how withPlainTimes rewrites the times in an answer, by their text and by the name of the
 * field.
 */
import { expect, it } from 'vitest'
import { withPlainTimes } from './plainTimes'

it.each([
  ['2026-03-05T00:00:00', '2026-03-05'],
  ['2026-03-05T08:30:15.000', '2026-03-05 08:30:15'],
  ['2026-03-05T08:30', '2026-03-05 08:30:00'],
  ['2026-03-04T16:00:00.000Z', '2026-03-05'],
  ['2026-03-05T00:30:00+0000', '2026-03-05 08:30:00'],
  ['2026-03-05T23:30:00+08:00', '2026-03-05 23:30:00'],
  // Nothing but a time is rewritten.
  ['2026-03-05 00:00:00', '2026-03-05 00:00:00'],
  ['2026-03-05T08:30:00 签收', '2026-03-05T08:30:00 签收'],
  ['2026-13-45T08:30:00Z', '2026-13-45T08:30:00Z'],
])('shows %s as %s', (sent, shown) => {
  // The keys end in neither "Time" nor "Date", so the text alone decides. The nesting proves that
  // objects within arrays and texts directly in an array are reached, and that null passes
  // through.
  expect(withPlainTimes({ lines: [{ day: sent, remark: null, at: [sent] }] })).toEqual({
    lines: [{ day: shown, remark: null, at: [shown] }],
  })
})

it('leaves midnight to what is called a time, and takes it from a date', () => {
  expect(withPlainTimes({ bizDate: '2026-03-05 00:00:00' })).toEqual({ bizDate: '2026-03-05' })
  expect(withPlainTimes({ expireTime: '2026-03-05T00:00:00' })).toEqual({ expireTime: '2026-03-05 00:00:00' })
})
