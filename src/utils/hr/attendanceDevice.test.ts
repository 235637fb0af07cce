import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { collectPunchEvidence, readGeolocation } from './attendanceDevice'
import { readAndroidWifi } from './attendanceWifi'

vi.mock('./attendanceWifi')

const getCurrentPosition = vi.fn<Geolocation['getCurrentPosition']>()
const both = { locationRequired: true, wifiRequired: true }

function answerWith(change: object, timestamp = 5) {
  const coords = { latitude: 31.3, longitude: 120.7, accuracy: 0, ...change }
  getCurrentPosition.mockImplementation((found) => found({ coords, timestamp } as GeolocationPosition))
}

beforeEach(() => {
  getCurrentPosition.mockReset()
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition } })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test.each([
  [{ latitude: 90.1 }, 5],
  [{ longitude: '120' }, 5],
  [{ accuracy: -1 }, 5],
  [{}, 0],
])('a fix with %o at %d is no position', async (change, timestamp) => {
  answerWith(change, timestamp)
  await expect(readGeolocation()).rejects.toMatchObject({ i18nKey: 'hrClock.locationUnavailable' })
})

test('a device that never answers is given up after 20 s', async () => {
  vi.useFakeTimers()
  const reading = readGeolocation().catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await reading).toMatchObject({ i18nKey: 'hrClock.locationTimeout' })
})

test('the position is read only when needed, after the Wi-Fi, and not for somebody who has left', async () => {
  answerWith({})
  expect(await collectPunchEvidence()).toEqual({ location: null, wifi: null, deviceSource: 'WEB' })
  vi.mocked(readAndroidWifi).mockRejectedValueOnce(new Error('not connected'))
  await expect(collectPunchEvidence(both)).rejects.toThrow('not connected')
  vi.mocked(readAndroidWifi).mockResolvedValue({ ssid: 'HQ', bssid: 'aa:bb:cc:dd:ee:ff', capturedAt: 1 })
  const visit = new AbortController()
  const left = collectPunchEvidence(both, visit.signal)
  visit.abort()
  await expect(left).rejects.toBeDefined()
  expect(getCurrentPosition).not.toHaveBeenCalled()

  expect(await collectPunchEvidence(both)).toMatchObject({
    location: { accuracyMeters: 0 },
    deviceSource: 'ANDROID',
  })
})
