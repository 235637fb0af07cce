/*
 * Decides how the kit shows times: in which zone, in which form, and by the 12-hour or 24-hour
 * clock. The clock preference starts as a guess from the locale, which the answer of the host's or
 * the shell's clock may replace later. `useClockPreference` ties that watching to a component: it
 * starts on mount, starts over when the configured clock changes, asks again when the window or
 * page comes back or the language changes, and stops before unmount.
 */
import { onBeforeUnmount, onMounted, onScopeDispose, ref, watch, type Ref } from 'vue'
import { newest } from '../../engine/newest'
import { localeUses24Hour } from '../../policy'
import type { SystemClock, UIKitConfig } from './config'

export { localeUses24Hour }

/** A date whose local fields show the instant in the host's zone. Only for display: its own instant is shifted. */
export function wallClock(instant: number, config?: Pick<UIKitConfig, 'utcOffsetMinutes'> | null): Date {
  // Compared with undefined because 0 is a real offset, namely UTC.
  if (config?.utcOffsetMinutes === undefined) return new Date(instant)
  // With an offset of 480, instant 0 reads 08:00 in the UTC fields; these become the local fields
  // of a new date, which shows 08:00 in the device's zone too.
  const zoned = new Date(instant + config.utcOffsetMinutes * 60_000)
  return new Date(
    zoned.getUTCFullYear(),
    zoned.getUTCMonth(),
    zoned.getUTCDate(),
    zoned.getUTCHours(),
    zoned.getUTCMinutes(),
    zoned.getUTCSeconds(),
  )
}

export function formatTimeOfDay(date: Date, uses24Hour = localeUses24Hour(), locale = 'zh-CN'): string {
  if (Number.isNaN(date.getTime())) return ''
  const hour = date.getHours()
  const minute = String(date.getMinutes()).padStart(2, '0')
  if (uses24Hour) return `${String(hour).padStart(2, '0')}:${minute}`
  // Hour 0 and hour 12 both show as 12, and 13 as 1.
  const time = `${hour % 12 || 12}:${minute}`
  if (/^zh/i.test(locale)) return `${hour < 12 ? '上午' : '下午'}${time}`
  // A malformed locale tag makes this throw a RangeError.
  try {
    return date.toLocaleTimeString(locale, { hour: 'numeric', minute: '2-digit', hour12: true })
  } catch {
    return `${time} ${hour < 12 ? 'AM' : 'PM'}`
  }
}

/** When the day of `now` began, or one before it. */
export const midnight = (now: Date, daysAgo = 0): Date =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo)

export function watchSystemClock(
  clock: SystemClock | undefined,
  onChange: (uses24Hour: boolean) => void,
  locale?: string,
) {
  const initial = localeUses24Hour(locale)
  let current = initial
  const begin = newest()
  let closed = false
  let unsubscribe: (() => void) | undefined

  async function refresh() {
    if (closed) return
    const isCurrent = begin()
    // The async wrapper turns a synchronous throw of the host's clock into a rejection, so one
    // catch covers both. No clock, a failure or an answer that isn't a boolean leads to the
    // locale's preference.
    const answer = await (async () => clock?.getUses24Hour())().catch(() => undefined)
    if (!isCurrent()) return
    const value = typeof answer === 'boolean' ? answer : localeUses24Hour(locale)
    if (value !== current) onChange((current = value))
  }

  function close() {
    closed = true
    // Starting a new turn outdates a question still open, so its answer can't reach `onChange`
    // after closing.
    begin()
    unsubscribe?.()
  }

  try {
    unsubscribe = clock?.subscribe?.(() => void refresh())
  } catch {
    // The clock is still asked whenever the window comes back.
  }
  void refresh()
  // `refresh` awaits before it reports, so `onChange` can't run before the caller holds this
  // object and has used `initial`.
  return { initial, refresh, close }
}

/** Lets today's times become "yesterday" on a screen that stays open. */
export function useMinuteClock(): Ref<number> {
  const now = ref(Date.now())
  const clock = setInterval(() => (now.value = Date.now()), 60_000)
  onScopeDispose(() => clearInterval(clock))
  return now
}

/** True for the 24-hour clock. */
export function useClockPreference(getConfig: () => UIKitConfig | null | undefined): Ref<boolean> {
  const uses24Hour = ref(localeUses24Hour())
  const listening = new AbortController()
  let watched: ReturnType<typeof watchSystemClock> | undefined

  function start() {
    // The former watcher must close first, or its late answer could overwrite the new clock's.
    watched?.close()
    watched = watchSystemClock(
      getConfig()?.systemClock ?? shellClock(),
      (value) => (uses24Hour.value = value),
    )
    uses24Hour.value = watched.initial
  }

  watch(() => getConfig()?.systemClock, start)
  onMounted(() => {
    start()
    const { signal } = listening
    const refresh = () => void watched?.refresh()
    window.addEventListener('focus', refresh, { signal })
    window.addEventListener('languagechange', refresh, { signal })
    document.addEventListener('visibilitychange', () => document.hidden || refresh(), { signal })
  })
  onBeforeUnmount(() => {
    watched?.close()
    listening.abort()
  })
  return uses24Hour
}

function shellClock(): SystemClock | undefined {
  const { ostrel } = globalThis as {
    ostrel?: Partial<SystemClock> & { subscribeSystemClock?: SystemClock['subscribe'] }
  }
  if (!ostrel?.getUses24Hour) return undefined
  return {
    getUses24Hour: () => ostrel.getUses24Hour?.(),
    subscribe: (changed) => ostrel.subscribeSystemClock?.(changed),
  }
}
