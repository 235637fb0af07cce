// Holds a punch's position and Wi-Fi reading against the rule. Each check gives what the log keeps of it, or refuses.
import type { AttendanceRule, PunchLog, PunchRequest } from '../../../src/api/hr/clock.ts'
import type { GeoPoint } from '../../../src/utils/hr/geoPoint.ts'
import { Refusal } from '../../answers.ts'

/**
 * In metres; one degree of latitude comes to about 111,195 m.
 */
const EARTH_RADIUS = 6_371_000

/** In metres, along the surface. */
function distanceBetween(from: GeoPoint, to: GeoPoint): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180
  // Takes a difference in degrees and gives the squared sine of half of it, the term the haversine
  // formula is built from.
  const haversine = (degrees: number) => Math.sin(radians(degrees) / 2) ** 2
  const share =
    haversine(to.latitude - from.latitude) +
    Math.cos(radians(from.latitude)) *
      Math.cos(radians(to.latitude)) *
      haversine(to.longitude - from.longitude)
  // Whole metres are also what the radius is compared with, so 300.4 m still lies within 300.
  return Math.round(2 * EARTH_RADIUS * Math.asin(Math.sqrt(share)))
}

export function matchSite(rule: AttendanceRule, { location }: PunchRequest): Partial<PunchLog> {
  if (!rule.locationRequired) return {}
  // An accuracy that is no finite number counts as no position. NaN would otherwise get past the
  // limit, as no comparison with it is true.
  if (!location || !Number.isFinite(location.accuracyMeters)) {
    throw new Refusal(
      '未获取到位置，请开启定位后重试',
      'No position was sent. Turn location on and try again.',
    )
  }
  // Rounded up so that the message cannot contradict itself: 100.2 m against a limit of 100 reads
  // 101, not 100.
  const [error, limit] = [Math.ceil(location.accuracyMeters), rule.maxAccuracyMeters]
  if (error > limit) {
    throw new Refusal(
      `定位误差 ${error} 米，需在 ${limit} 米内`,
      `The position is uncertain by ${error} m; the limit is ${limit} m`,
    )
  }
  // Nearest first, on a new array, so the rule keeps its own order.
  const sites = rule.sites
    .map((site) => ({ ...site, distance: distanceBetween(location, site) }))
    .sort((one, other) => one.distance - other.distance)
  // The nearest site need not be the one that matches. At 120 m from a site with radius 100 and
  // 200 m from one with radius 300, the second is logged.
  const inside = sites.find(({ distance, radiusMeters }) => distance <= radiusMeters)
  if (inside) return { matchedSite: inside.name, distanceMeters: inside.distance }
  // Relies on a rule that demands a position having at least one site.
  const { name, distance } = sites[0]!
  throw new Refusal(
    `不在打卡范围内，距${name} ${distance} 米`,
    `You are outside the allowed area, ${distance} m from ${name}`,
  )
}

export function matchAccessPoint(rule: AttendanceRule, { wifi }: PunchRequest): Partial<PunchLog> {
  if (!rule.wifiRequired) return {}
  // The bssid must be equal to the letter. A point without an ssid accepts whatever name the
  // network has; otherwise the name must match too, case included.
  const point = rule.wifiAccessPoints.find(
    ({ ssid, bssid }) => bssid === wifi?.bssid && (!ssid || ssid === wifi.ssid),
  )
  if (!wifi || !point)
    throw new Refusal('未连接指定的办公 Wi-Fi', 'You are not connected to an approved office Wi-Fi')
  return {
    matchedWifi: point.name,
    wifiSsid: wifi.ssid,
    wifiBssid: wifi.bssid,
    wifiCapturedAt: wifi.capturedAt,
  }
}
