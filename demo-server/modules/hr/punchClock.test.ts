/*
 * Drives the punch clock and its rules through HTTP calls to a demo server whose time is fixed.
 * The punch tests bind one employee to the plant's rule and vary a single good punch; the last
 * test edits the rules themselves. They reach into the server's tables to change a rule or to read
 * what was booked.
 */
import { expect, test } from 'vitest'
import type { ClockPrecheck, ClockReadiness } from '../../../src/api/hr/clock.ts'
import { setClock } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { clockRules } from './clockRules.ts'
import { punchLogs } from './timeBook.ts'

const WEDNESDAY = '2026-03-11'
const location = { latitude: 31.2989, longitude: 120.7312, accuracyMeters: 20, capturedAt: 1 }
const wifi = { ssid: 'Plant-Floor', bssid: 'a4:5e:60:1c:20:08', capturedAt: 1 }
const punch = { action: 'CHECK_IN', workDate: WEDNESDAY, location, wifi, deviceSource: 'ANDROID' }

async function atThePlant(time: string) {
  const { server, call, signIn } = await startServer({ now: `${WEDNESDAY} ${time}` })
  await signIn('sales')
  // The returned row is the one the server reads, so a test can switch a condition by assigning to
  // it.
  const rule = server.db(clockRules).update(2, { employeeIds: [3] })
  return { db: server.db, call, rule }
}

test('distance, accuracy and access point are checked, at the punch too', async () => {
  const { call } = await atThePlant('08:50:00')
  // Each case spoils one thing in a good punch. The first moves it 0.0028 degrees north, which is
  // 311 m; the second rounds 100.2 m up to 101. The network name differs only in case.
  const refused: [object, string][] = [
    [{ location: { ...location, latitude: 31.3017 } }, '距苏州工厂 311 米'],
    [{ location: { ...location, accuracyMeters: 100.2 } }, '定位误差 101 米'],
    [{ location: null }, '未获取到位置'],
    [{ wifi: { ...wifi, ssid: 'plant-floor' } }, 'Wi-Fi'],
    [{ wifi: { ...wifi, bssid: 'a4:5e:60:1c:20:0a' } }, 'Wi-Fi'],
    [{ action: 'CHECK_OUT' }, '状态已变化'],
  ]
  // Readiness answers with a verdict while the punch fails, yet both must give the same reason.
  for (const [change, text] of refused) {
    const { data } = await call<ClockReadiness>('POST /hr/self/clock/readiness', { ...punch, ...change })
    expect(data).toMatchObject({ allowed: false, message: expect.stringContaining(text) })
    expect((await call('POST /hr/self/clock', { ...punch, ...change })).msg).toContain(text)
  }
  // Now 0.0026 degrees, about 289 m, which is still inside. The same punch sent twice fails
  // because CHECK_OUT is due by then.
  const atTheGate = { ...punch, location: { ...location, latitude: 31.3015 } }
  expect((await call('POST /hr/self/clock', atTheGate)).code).toBe(200)
  expect((await call('POST /hr/self/clock', atTheGate)).code).toBe(400)
})

test('a late punch needs its confirmation, and a face rule its token', async () => {
  const { db, call, rule } = await atThePlant('09:24:30')
  const { data } = await call<ClockPrecheck>('POST /hr/self/clock/precheck', punch)
  const confirmed = { ...punch, confirmed: true, confirmationToken: data.confirmationToken }
  expect((await call('POST /hr/self/clock', { ...confirmed, confirmationToken: 'other' })).code).toBe(400)
  // The face is judged before the confirmation, so this refusal speaks of the face. Neither
  // refusal uses up the confirmation token, and the same body passes once the rule is relaxed.
  rule.faceRequired = true
  expect((await call('POST /hr/self/clock', confirmed)).msg).toContain('人脸')
  rule.faceRequired = false
  expect((await call('POST /hr/self/clock', confirmed)).code).toBe(200)
  expect(db(punchLogs).rows.at(-1)).toMatchObject({
    anomalyCode: 'LATE',
    anomalyMinutes: 25,
    matchedWifi: '车间入口',
  })
})

test('the default rule admits a punch without evidence on a Sunday night', async () => {
  const { call, rule } = await atThePlant('08:00:00')
  // Without this binding the employee falls back to the default rule.
  rule.employeeIds = []
  setClock('2026-03-08 23:30:00')
  const bare = {
    action: 'CHECK_IN',
    workDate: '2026-03-08',
    location: null,
    wifi: null,
    deviceSource: 'WEB',
  }
  const { data } = await call('POST /hr/self/clock/precheck', bare)
  // On a rest day lateness is not measured, so 23:30 gives REST_DAY and not LATE.
  expect(data).toMatchObject({ allowed: true, anomalyCode: 'REST_DAY' })
})

test('an employee has one rule, and one rule is always the default', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('hr')
  const [usual, plant] = structuredClone(server.db(clockRules).rows)
  expect((await call('PUT /hr/attendance/rules/1', { ...usual, employeeIds: [27] })).msg).toContain('已绑定')
  expect((await call('PUT /hr/attendance/rules/1', { ...usual, isDefault: 0 })).code).toBe(400)
  expect((await call('DELETE /hr/attendance/rules/2')).msg).toContain('移除')
  // Making rule 2 the default takes that role from rule 1, which is why rule 1 can be deleted
  // next.
  await call('PUT /hr/attendance/rules/2', { ...plant, isDefault: 1 })
  expect((await call('DELETE /hr/attendance/rules/1')).code).toBe(200)
})
