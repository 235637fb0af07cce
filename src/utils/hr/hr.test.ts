import { expect, it, vi } from 'vitest'
import { expiryTone, renewedTerm } from './contract'
import { captureSize, facePhotoFault } from './facePhoto'
import { formatHrPeriod, formatLeaveHours } from './hr'

it('words hours and months', () => {
  expect([7.5, 12, 'abc'].map(formatLeaveHours)).toEqual(['7.5 小时', '1.5 天（12 小时）', '0 小时'])
  expect([202603, 0, null].map(formatHrPeriod)).toEqual(['2026 年 3 月', '-', '-'])
})

it.each([
  ['2023-01-01', '2024-12-31', '2025-01-01', '2026-12-31'],
  ['2024-01-01', '2024-06-30', '2024-07-01', '2025-06-30'],
  ['2022-01-01', '2024-06-30', '2024-07-01', '2026-06-30'],
  ['2021-03-01', '2024-02-28', '2024-02-29', '2026-02-28'],
])('renews %s ~ %s as %s ~ %s', (startDate, endDate, ...renewed) => {
  expect(Object.values(renewedTerm({ contractType: 'FIXED', startDate, endDate }))).toEqual(renewed)
})

it('warns of running contracts only, from 30 days before their end', () => {
  const tones = [31, 30, 0, -1, null].map((daysLeft) => expiryTone({ status: 'ACTIVE', daysLeft }))
  expect(tones).toEqual([undefined, 'warning', 'warning', 'danger', undefined])
  expect(expiryTone({ status: 'EXPIRED', daysLeft: -1 })).toBeUndefined()
})

it.each([
  ['image/png', 5_242_880, 3000, undefined],
  ['image/png', 5_242_881, 3000, 'hrClock.facePhotoSize'],
  ['image/png', 0, 3000, 'hrClock.facePhotoSize'],
  ['image/jpeg', 1, 3001, 'hrClock.facePhotoPixels'],
  ['image/gif', 1, 3000, 'hrClock.facePhotoType'],
])('judges a face photo of type %s, %i bytes and 4000 × %i pixels', async (type, size, height, fault) => {
  vi.stubGlobal('createImageBitmap', async () => ({ width: 4000, height, close() {} }))
  expect(await facePhotoFault({ type, size } as Blob).finally(() => vi.unstubAllGlobals())).toBe(fault)
})

it('shrinks a camera frame but never enlarges it', () => {
  expect(captureSize(4000, 3000)).toEqual({ width: 1024, height: 768 })
  expect(captureSize(640, 480)).toEqual({ width: 640, height: 480 })
})
