/*
 * Follows attendance rules into the form and back to the payload, and counts the map layers that a
 * provider's setup yields. Each fault case names only the fields it is about; toRuleForm fills in
 * the rest with values that raise no fault of their own.
 */
import { expect, test } from 'vitest'
import type { AttendanceRule } from '@/api/hr/clock'
import { ruleFault, toRuleForm, toRulePayload } from './ruleForm'
import { tiandituLayers } from './tileLayers'

/**
 * Latitude 0 and a radius of 30 are edge values that have to pass.
 */
const site = { name: 'HQ', latitude: 0, longitude: 120, radiusMeters: 30 }
const point = { name: 'Hall', bssid: 'aa:bb:cc:dd:ee:ff' }

// Site names are compared trimmed but with their case, so ' HQ ' repeats HQ and hq doesn't. Among
// the BSSIDs, 01:00:5e:00:00:01 is refused as a multicast address, marked by the lowest bit of its
// first byte, while 02 marks a locally administered one and passes.
test.each<[Partial<AttendanceRule>, string | undefined]>([
  [{ locationRequired: true }, 'sitesRequired'],
  [{ sites: [site, { ...site, name: ' HQ ' }] }, 'duplicateSite'],
  [{ sites: [site, { ...site, name: 'hq' }] }, undefined],
  [{ sites: [{ ...site, latitude: null as never }] }, 'invalidCoordinates'],
  [{ sites: [{ ...site, radiusMeters: 29 }] }, 'invalidCoordinates'],
  [{ wifiRequired: true }, 'wifiPointsRequired'],
  [{ wifiAccessPoints: [{ ...point, bssid: 'aa-bb-cc-dd-ee-ff' }] }, 'wifiBssidInvalid'],
  [{ wifiAccessPoints: [{ ...point, bssid: '01:00:5e:00:00:01' }] }, 'wifiBssidInvalid'],
  [{ wifiAccessPoints: [{ ...point, bssid: '02:11:22:33:44:55' }] }, undefined],
  [{ wifiAccessPoints: [{ ...point, ssid: '  ' }] }, 'wifiSsidInvalid'],
  [{ wifiAccessPoints: [{ ...point, ssid: '<UNKNOWN SSID>' }] }, 'wifiSsidInvalid'],
  [{ wifiAccessPoints: [{ ...point, ssid: 'a\tb' }] }, 'wifiSsidInvalid'],
  [{ wifiAccessPoints: [point, { ...point, bssid: 'AA:BB:CC:DD:EE:FF' }] }, 'wifiDuplicate'],
  [{ faceRequired: true }, 'faceEngineUnavailable'],
])('%j: %s', (rule, fault) => {
  // The face engine counts as not ready throughout, which matters only to the case that requires
  // it. The && leaves undefined as it is.
  expect(ruleFault(toRuleForm(rule), false)).toBe(fault && `hrClock.${fault}`)
})

test('a rule is sent tidied, except for the spaces of a network’s name', () => {
  const wifiAccessPoints = [{ name: ' Hall ', ssid: ' HQ ', bssid: 'AA:BB:CC:DD:EE:FF ' }, point]
  const form = toRuleForm({ sites: [{ ...site, address: ' ' }], wifiAccessPoints })
  const payload = toRulePayload({ ...form, maxAccuracyMeters: null })
  // toEqual takes an undefined property for a missing one, so the blank address passes, whereas a
  // leftover form key would fail.
  expect(payload.sites).toEqual([site])
  expect(payload.wifiAccessPoints).toEqual([{ ...point, ssid: ' HQ ' }, point])
  // An emptied accuracy falls back to the usual 100.
  expect(payload.maxAccuracyMeters).toBe(100)
})

// A key needs 32 hexadecimal digits in either case, and spaces around it don't count.
test.each([
  [{ webKey: ` ${'aF'.repeat(16)} ` }, 2],
  [{ webKey: 'a'.repeat(31) }, 0],
  [{ webKey: 'g'.repeat(32) }, 0],
  [{ provider: 'OTHER' }, 0],
  [{ configured: false }, 0],
])('a map with %j has %d layers', (change, count) => {
  const config = { provider: 'TIANDITU', configured: true, webKey: 'a'.repeat(32), ...change }
  expect(tiandituLayers(config)).toHaveLength(count)
})
