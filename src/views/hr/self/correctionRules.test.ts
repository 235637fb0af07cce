/*
 * Checks the attendance rules with hand-made days: which days get a missing-punch mark, which
 * offer a correction, and which fault a set of changed times has. The rules are plain functions,
 * so nothing is mocked, and today comes in as an argument or with the clock.
 */
import { expect, test } from 'vitest'
import type { SelfCalendarDay } from '@/api/hr/self'
import { missingPunchMarks, needsCorrection, presetTimes, timesFault } from './correctionRules'

const day = (date: number, more: Partial<SelfCalendarDay> = {}): SelfCalendarDay => ({
  date: `2026-03-${date}`,
  workday: true,
  absent: false,
  ...more,
})
/**
 * The check-in is there and the check-out is not, so a MISSING day can only yield the mark 'out'.
 */
const punched = (status: 'LATE' | 'MISSING' | 'NORMAL') => ({
  attendance: { status, checkIn: '2026-03-10 09:00:00', checkOut: null },
})
const absent = { absent: true }

test('marks past days by the calendar and the running night shift by the clock', () => {
  const days = [day(10, absent), day(11, punched('MISSING')), day(12, punched('LATE'))]
  // The 13th is absent by the calendar, yet it is the clock's work date, so only its missing
  // check-out counts. The 14th is the server's today and stays unmarked, and the 15th is filtered
  // out as future.
  const latest = [day(13, absent), day(14, absent), day(15, absent)]
  const clock = { serverTime: '2026-03-14 07:00:00', workDate: '2026-03-13', checkOutMissing: true }
  expect(missingPunchMarks([...days, ...latest], clock)).toEqual({
    '2026-03-10': 'both',
    '2026-03-11': 'out',
    '2026-03-13': 'out',
  })
  expect(missingPunchMarks(days, { serverTime: '' })).toEqual({})
})

test.each([
  ['today without a punch', day(12), false],
  ['today, late', day(12, punched('LATE')), true],
  ['yesterday without a punch', day(11), true],
  ['yesterday, a rest day', day(11, { workday: false }), false],
  ['yesterday, normal', day(11, punched('NORMAL')), false],
  ['tomorrow', day(13, absent), false],
])('whether %s offers a correction', (_, shown, offered) => {
  expect(needsCorrection(shown, '2026-03-12')).toBe(offered)
})

test.each([
  [{}, undefined],
  [{ changeOut: false }, 'selectDirection'],
  [{ checkOut: '' }, 'timeRequired'],
  [{ checkOut: '2026-03-10 09:00:40' }, 'timeOrder'],
  [{ changeIn: true, changeOut: false }, 'unchanged'],
  [{ changeIn: true, changeOut: false, checkIn: '2026-03-10 08:50:00' }, undefined],
])('a day without a check-out, changed by %o, has the fault %s', (changes, fault) => {
  // The presets tick only the check-out, at 18:00. A check-out of 09:00:40 is cut to 09:00:00,
  // which is not after the check-in, hence timeOrder.
  const context = {
    eligible: true,
    originalCheckIn: '2026-03-10 09:00:00',
    suggestedCheckOut: '2026-03-10 18:00:00',
  }
  expect(timesFault({ ...presetTimes(context), ...changes }, context)).toBe(fault && `hrCorrection.${fault}`)
})
