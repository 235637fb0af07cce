import { beforeEach, expect, it, vi } from 'vitest'
import { createWifiBridge, validateWifiReading } from './attendanceWifi'

const reading = { ssid: 'Office', bssid: 'A4:56:02:0f:1B:2c', capturedAt: 1 }
const result = (number: number, value: unknown = reading) =>
  `tavora:wifi-result:${number}:${JSON.stringify(value)}`

const newPort = () => ({ postMessage: vi.fn() }) as unknown as MessagePort

function connect() {
  const port = newPort()
  const bridge = createWifiBridge()
  bridge.attach(port, () => undefined)
  bridge.receive('tavora:wifi-ready:1', port)
  const sent = vi.mocked(port.postMessage)
  sent.mockClear()
  return { port, bridge, sent, answer: (text: string) => bridge.receive(text, port) }
}

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

it('reads the access point, and only the answer to the pending request counts', async () => {
  const { bridge, sent, answer } = connect()
  const first = bridge.read()
  await expect(bridge.read()).rejects.toMatchObject({
    name: 'AttendanceWifiError',
    i18nKey: 'hrClock.wifiBusy',
  })
  expect([answer(result(2)), answer(result(1)), answer(result(1))]).toEqual([false, true, false])
  expect(await first).toEqual({ ...reading, bssid: 'a4:56:02:0f:1b:2c' })

  const second = bridge.read()
  answer(result(1))
  answer('tavora:wifi-error:2:permission')
  await expect(second).rejects.toThrow('hrClock.wifiPermission')
  expect(sent.mock.calls.flat()).toEqual(['tavora:wifi-read:1', 'tavora:wifi-read:2'])
})

it.each([
  'tavora:wifi-error:1:constructor',
  'tavora:wifi-result:1:{',
  result(1, null),
  result(1, { ssid: 'x' }),
])('%s means that there is no reading', async (text) => {
  const { bridge, answer } = connect()
  const read = bridge.read()
  answer(text)
  await expect(read).rejects.toThrow('hrClock.wifiUnavailable')
})

it('gives up after half a minute and when the connection to the app changes', async () => {
  const { bridge, sent } = connect()
  const late = bridge.read()
  vi.advanceTimersByTime(30_000)
  await expect(late).rejects.toThrow('hrClock.wifiTimeout')

  const cut = bridge.read()
  bridge.attach(newPort(), () => undefined)
  await expect(cut).rejects.toThrow('hrClock.wifiAppRequired')
  await expect(bridge.read()).rejects.toThrow('hrClock.wifiAppRequired')
  expect(sent.mock.calls.flat()).toEqual([
    'tavora:wifi-read:1',
    'tavora:wifi-cancel:1',
    'tavora:wifi-read:2',
    'tavora:wifi-cancel:2',
  ])
})

it.each([
  { ssid: ' ' },
  { ssid: '<Unknown SSID>' },
  { ssid: 'x'.repeat(65) },
  { bssid: 'a4:56:02:0f:1b' },
  { bssid: '02:00:00:00:00:00' },
  { bssid: 'FF:FF:FF:FF:FF:FF' },
  { bssid: '01:00:5e:00:00:01' },
  { capturedAt: 0 },
  { capturedAt: '1' },
])('refuses a reading with %j', (fault) => {
  expect(validateWifiReading({ ...reading, ...fault })).toBeNull()
})
