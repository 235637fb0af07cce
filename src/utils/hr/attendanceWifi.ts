/** The access point that a phone is connected to. */
export interface WifiReading {
  ssid: string
  /** Six groups of two digits, in lower case. */
  bssid: string
  capturedAt: number
}

/** `i18nKey` is the text to show. */
export class AttendanceWifiError extends Error {
  override readonly name = 'AttendanceWifiError'

  constructor(readonly i18nKey: string) {
    super(i18nKey)
  }
}

export interface WifiBridge {
  attach: (port: MessagePort, onReady: (ready: boolean) => void) => void
  detach: () => void
  isReady: () => boolean
  /** Answers whether the message was meant for the bridge. */
  receive: (text: unknown, from: MessagePort) => boolean
  read: () => Promise<WifiReading>
}

interface PendingRead {
  number: number
  resolve: (reading: WifiReading) => void
  reject: (error: AttendanceWifiError) => void
  timer: ReturnType<typeof setTimeout>
}

const MAX_MESSAGE = 2048
const MAX_NUMBER = 999_999_999
const ERROR_KEYS = new Map([
  ['permission', 'hrClock.wifiPermission'],
  ['location_disabled', 'hrClock.wifiLocationDisabled'],
  ['not_connected', 'hrClock.wifiNotConnected'],
  ['busy', 'hrClock.wifiBusy'],
])
/** Addresses that phones report when they may not or cannot tell the real one. */
const PLACEHOLDER_ADDRESSES = ['02:00:00:00:00:00', '00:00:00:00:00:00', 'ff:ff:ff:ff:ff:ff']

/** Asks the Android app for the current access point, one request at a time. */
export function createWifiBridge(timeoutMs = 30_000): WifiBridge {
  let port: MessagePort | undefined
  let onReady: ((ready: boolean) => void) | undefined
  let ready = false
  let lastNumber = 0
  let pending: PendingRead | undefined

  function send(text: string): boolean {
    try {
      port?.postMessage(text)
      return port !== undefined
    } catch {
      return false
    }
  }

  function takePending(): PendingRead | undefined {
    const read = pending
    clearTimeout(read?.timer)
    pending = undefined
    return read
  }

  function cancel(key: string): void {
    const read = takePending()
    if (!read) return
    send(`tavora:wifi-cancel:${read.number}`)
    read.reject(new AttendanceWifiError(key))
  }

  function detach(): void {
    cancel('hrClock.wifiAppRequired')
    ready = false
    port = undefined
    onReady?.(false)
    onReady = undefined
  }

  function attach(next: MessagePort, callback: (ready: boolean) => void): void {
    detach()
    port = next
    onReady = callback
    callback(false)
    send('tavora:wifi-info')
  }

  function receive(text: unknown, from: MessagePort): boolean {
    if (from !== port || typeof text !== 'string' || text.length > MAX_MESSAGE) return false
    if (text === 'tavora:wifi-ready:1') {
      ready = true
      onReady?.(true)
      return true
    }
    const [, kind, number, rest = ''] = /^tavora:wifi-(result|error):([1-9]\d{0,8}):([^]*)$/.exec(text) ?? []
    if (!kind || Number(number) !== pending?.number) return false
    const { resolve, reject } = takePending()!
    const reading = kind === 'result' ? parseReading(rest) : null
    if (reading) resolve(reading)
    else
      reject(
        new AttendanceWifiError(ERROR_KEYS.get(kind === 'error' ? rest : '') ?? 'hrClock.wifiUnavailable'),
      )
    return true
  }

  async function read(): Promise<WifiReading> {
    if (!ready || !port) throw new AttendanceWifiError('hrClock.wifiAppRequired')
    if (pending) throw new AttendanceWifiError('hrClock.wifiBusy')
    lastNumber = (lastNumber % MAX_NUMBER) + 1
    const number = lastNumber
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => cancel('hrClock.wifiTimeout'), timeoutMs)
      pending = { number, resolve, reject, timer }
      if (!send(`tavora:wifi-read:${number}`)) {
        takePending()
        reject(new AttendanceWifiError('hrClock.wifiAppRequired'))
      }
    })
  }

  return { attach, detach, isReady: () => ready, receive, read }
}

function parseReading(text: string): WifiReading | null {
  try {
    return validateWifiReading(JSON.parse(text))
  } catch {
    return null
  }
}

export function validateWifiReading(value: unknown): WifiReading | null {
  const { ssid, bssid, capturedAt } = (value ?? {}) as Partial<Record<keyof WifiReading, unknown>>
  const isNamed =
    typeof ssid === 'string' && ssid.trim() && ssid.length <= 64 && ssid.toLowerCase() !== '<unknown ssid>'
  if (!isNamed || typeof bssid !== 'string' || !isValidBssid(bssid)) return null
  if (!Number.isSafeInteger(capturedAt) || (capturedAt as number) <= 0) return null
  return { ssid, bssid: bssid.toLowerCase(), capturedAt: capturedAt as number }
}

/** Whether an access point can have this address. */
export function isValidBssid(bssid: string): boolean {
  const address = bssid.toLowerCase()
  // The lowest bit of the first byte marks the address of a group, which no access point has.
  const isGroup = parseInt(address.slice(0, 2), 16) % 2 === 1
  return /^[\da-f]{2}(:[\da-f]{2}){5}$/.test(address) && !isGroup && !PLACEHOLDER_ADDRESSES.includes(address)
}

/** The page's one bridge; the root component attaches it when the app greets. */
export const androidWifi = createWifiBridge()
export const readAndroidWifi = androidWifi.read
