/*
 * Converts an attendance rule between the API's shape and the form's, and names the first reason
 * why a form can't be saved. toRuleForm fills in defaults and gives each site and access point a
 * key. ruleFault has to find nothing before toRulePayload runs, as the payload takes coordinates
 * and radii to be present. Both pass the access points through normalised, so what is checked is
 * also what is sent.
 */
import type { AttendanceRule, AttendanceRulePayload, WifiAccessPoint } from '@/api/hr/clock'
import type { FaceConfig } from '@/api/hr/face'
import { isValidBssid } from '@/utils/hr/attendanceWifi'
import { isValidPoint, type TypedPoint } from '@/utils/hr/geoPoint'

export interface SiteArea extends TypedPoint {
  radiusMeters?: number | null
}

export interface SiteForm extends SiteArea {
  key: number
  name: string
  address: string
}

export interface AccessPointForm {
  key: number
  name: string
  ssid: string
  bssid: string
}

export interface RuleForm {
  name: string
  isDefault: boolean
  employeeIds: number[]
  employees: AttendanceRule['employees']
  restDayAllowed: boolean
  locationRequired: boolean
  maxAccuracyMeters: number | null
  sites: SiteForm[]
  wifiRequired: boolean
  wifiAccessPoints: AccessPointForm[]
  faceRequired: boolean
  remark: string
}

/**
 * Both limits are themselves allowed, and a new site starts with the usual value.
 */
export const RADIUS = { min: 30, max: 5000, usual: 200 }
export const MAX_ACCESS_POINTS = 50
const USUAL_ACCURACY = 100

/**
 * Shared by sites and access points of all forms while the module is loaded, so no two rows get
 * the same key.
 */
let lastKey = 0

/**
 * A new site has a valid radius but no coordinates yet.
 */
export const newSite = (): SiteForm => ({ key: ++lastKey, name: '', address: '', radiusMeters: RADIUS.usual })

export const newAccessPoint = (): AccessPointForm => ({ key: ++lastKey, name: '', ssid: '', bssid: '' })

/**
 * Without an argument it makes the form of a new rule. Rest days are allowed unless the rule says
 * otherwise, and ?? keeps a stored false. The lists of ids, sites and access points are copied, so
 * adding or removing entries in the form doesn't touch the rule.
 */
export const toRuleForm = (rule: Partial<AttendanceRule> = {}): RuleForm => ({
  name: rule.name ?? '',
  isDefault: Boolean(rule.isDefault),
  employeeIds: [...(rule.employeeIds ?? [])],
  employees: rule.employees,
  restDayAllowed: rule.restDayAllowed ?? true,
  locationRequired: Boolean(rule.locationRequired),
  maxAccuracyMeters: rule.maxAccuracyMeters ?? USUAL_ACCURACY,
  sites: (rule.sites ?? []).map((site) => ({ ...site, key: ++lastKey, address: site.address ?? '' })),
  wifiRequired: Boolean(rule.wifiRequired),
  wifiAccessPoints: (rule.wifiAccessPoints ?? []).map((point) => ({
    ...point,
    key: ++lastKey,
    ssid: point.ssid ?? '',
  })),
  faceRequired: Boolean(rule.faceRequired),
  remark: rule.remark ?? '',
})

/** Of a form without a `ruleFault`. */
export const toRulePayload = (form: RuleForm): AttendanceRulePayload => ({
  name: form.name.trim(),
  isDefault: form.isDefault ? 1 : 0,
  employeeIds: [...form.employeeIds],
  restDayAllowed: form.restDayAllowed,
  locationRequired: form.locationRequired,
  // The field may have been emptied before the switch hid it.
  maxAccuracyMeters: form.maxAccuracyMeters ?? USUAL_ACCURACY,
  sites: form.sites.map(({ name, address, latitude, longitude, radiusMeters }) => ({
    name: name.trim(),
    address: address.trim() || undefined,
    latitude: latitude!,
    longitude: longitude!,
    radiusMeters: radiusMeters!,
  })),
  wifiRequired: form.wifiRequired,
  wifiAccessPoints: form.wifiAccessPoints.map(normalised),
  faceRequired: form.faceRequired,
  remark: form.remark.trim() || undefined,
})

/** The message key of the first thing that keeps the rule from being saved, beyond its fields' own rules. */
export function ruleFault(form: RuleForm, faceReady: boolean): string | undefined {
  const { sites } = form
  // Normalised before the checks, so two spellings of a BSSID that differ in case count as the
  // same.
  const points = form.wifiAccessPoints.map(normalised)
  if (form.locationRequired && !sites.length) return 'hrClock.sitesRequired'
  // Names that differ only in case are allowed.
  if (hasTwice(sites.map(({ name }) => name.trim()))) return 'hrClock.duplicateSite'
  // Applies even when no location is required, because the sites are sent either way.
  if (!sites.every((site) => isValidPoint(site) && isValidRadius(site.radiusMeters))) {
    return 'hrClock.invalidCoordinates'
  }
  if (form.wifiRequired && !points.length) return 'hrClock.wifiPointsRequired'
  if (!points.every(({ bssid }) => isValidBssid(bssid))) return 'hrClock.wifiBssidInvalid'
  // An empty ssid passes, as it is simply left out of the payload; one made of spaces doesn't.
  if (points.some(({ ssid }) => ssid && !isValidSsid(ssid))) return 'hrClock.wifiSsidInvalid'
  // Access points may share a name or an ssid, but not a BSSID.
  if (hasTwice(points.map(({ bssid }) => bssid))) return 'hrClock.wifiDuplicate'
  return form.faceRequired && !faceReady ? 'hrClock.faceEngineUnavailable' : undefined
}

/**
 * With limits of 30 and 5000, 30 passes and 29 doesn't. Null, NaN and numbers given as text fail.
 */
export const isValidRadius = (radius: unknown): radius is number =>
  typeof radius === 'number' && radius >= RADIUS.min && radius <= RADIUS.max

/**
 * Both flags have to be true, so a missing config counts as not ready.
 */
export const isFaceReady = (config?: FaceConfig): boolean =>
  config?.enabled === true && config.available === true

/**
 * 0.62 becomes 0.620; null, undefined and infinite values show a dash.
 */
export const formatThreshold = (threshold: number | null | undefined): string =>
  Number.isFinite(threshold) ? threshold!.toFixed(3) : '–'

/** Spaces around a network's name are part of it. */
const normalised = ({ name, ssid, bssid }: AccessPointForm): WifiAccessPoint => ({
  name: name.trim(),
  ssid: ssid || undefined,
  bssid: bssid.trim().toLowerCase(),
})

function isValidSsid(ssid: string): boolean {
  // Control characters are those below the space, plus delete, so a single tab inside the name is
  // enough to refuse it.
  const hasControlCharacter = [...ssid].some((letter) => letter < ' ' || letter === '\x7f')
  // Android reports '<unknown ssid>' when it withholds a network's name, so that text can't stand
  // for a real network.
  return ssid.trim() !== '' && ssid.toLowerCase() !== '<unknown ssid>' && !hasControlCharacter
}

/**
 * A set drops repeats: ['a', 'a'] leaves one value out of two. An empty list has no repeats.
 */
const hasTwice = (values: string[]) => new Set(values).size < values.length
