/** How long a window may keep what administrators set: it can stay open for days. */
export const SETTINGS_HOLD = 5 * 60_000

interface CacheEntry {
  calledAt: number
  promise: Promise<unknown>
}

const entries = new Map<string, CacheEntry>()

/** Shares one request per key: callers within `lifetime` milliseconds get the promise of the first. */
export function cache<T>(key: string, load: () => Promise<T>, lifetime = 5000): Promise<T> {
  const known = entries.get(key)
  if (known && performance.now() - known.calledAt < lifetime) return known.promise as Promise<T>

  const entry = { calledAt: performance.now(), promise: load() }
  entries.set(key, entry)
  // A slow failure must not throw away what a later call has loaded.
  const forget = () => entries.get(key) === entry && entries.delete(key)
  entry.promise.then((answer) => answer == null && forget(), forget)
  return entry.promise
}

/** At sign-out, so that the next user sees nothing of the last one's. */
export function clearCache() {
  entries.clear()
}
