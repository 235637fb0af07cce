import { readAndroidWifi, type WifiReading } from './attendanceWifi'
import { isValidPoint, type GeoPoint } from './geoPoint'

export interface LocationFix extends GeoPoint {
  accuracyMeters: number
  capturedAt: number
}

export type DeviceSource = 'ANDROID' | 'WEB'

/** What the rule doesn't ask for isn't read, and is null. */
export interface PunchEvidence {
  location: LocationFix | null
  wifi: WifiReading | null
  deviceSource: DeviceSource
}

/** `i18nKey` is the text to show. */
export class AttendanceDeviceError extends Error {
  override readonly name = 'AttendanceDeviceError'

  constructor(readonly i18nKey: string) {
    super(i18nKey)
  }
}

/** The message key of a failed location or Wi-Fi reading; other failures have none. */
export const deviceFailureKey = (error: unknown): string | undefined =>
  (error as { i18nKey?: string } | null | undefined)?.i18nKey

const DEVICE_TIMEOUT = 15_000
/** The device's own time-out doesn't run while its permission prompt is open. */
const GUARD_TIMEOUT = 20_000
const REFUSAL_KEYS: Record<number, string> = {
  1: 'hrClock.locationPermission',
  2: 'hrClock.locationUnavailable',
  3: 'hrClock.locationTimeout',
}

/** One fresh position, never a cached one. */
export function readGeolocation(): Promise<LocationFix> {
  let guard: ReturnType<typeof setTimeout> | undefined
  return new Promise<LocationFix>((resolve, reject) => {
    const fail = (key = 'hrClock.locationFailure') => reject(new AttendanceDeviceError(key))
    if (!navigator.geolocation) return fail('hrClock.noLocationApi')
    guard = setTimeout(() => fail('hrClock.locationTimeout'), GUARD_TIMEOUT)
    try {
      navigator.geolocation.getCurrentPosition(
        (position) => {
          const fix = toFix(position)
          if (fix) resolve(fix)
          else fail('hrClock.locationUnavailable')
        },
        ({ code }) => fail(REFUSAL_KEYS[code]),
        { enableHighAccuracy: true, timeout: DEVICE_TIMEOUT, maximumAge: 0 },
      )
    } catch {
      fail()
    }
  }).finally(() => clearTimeout(guard))
}

function toFix({ coords, timestamp }: GeolocationPosition): LocationFix | null {
  const { latitude, longitude, accuracy } = coords
  const isSound = [accuracy, timestamp].every(Number.isFinite) && accuracy >= 0 && timestamp > 0
  if (!isSound || !isValidPoint({ latitude, longitude })) return null
  return { latitude, longitude, accuracyMeters: accuracy, capturedAt: timestamp }
}

/** Wi-Fi first, then the position; once the signal is aborted, no further reading starts. */
export async function collectPunchEvidence(
  { locationRequired = false, wifiRequired = false } = {},
  signal?: AbortSignal,
): Promise<PunchEvidence> {
  const wifi = wifiRequired ? await readAndroidWifi() : null
  signal?.throwIfAborted()
  const location = locationRequired ? await readGeolocation() : null
  const isApp = wifi !== null || document.documentElement.hasAttribute('data-android-system-bars')
  return { location, wifi, deviceSource: isApp ? 'ANDROID' : 'WEB' }
}
