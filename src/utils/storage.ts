/** Browser storage can be full, blocked or hold anything; none of that may reach the caller. */
function attempt<T>(work: () => T, fallback: T): T {
  try {
    return work()
  } catch {
    return fallback
  }
}

export function readText(key: string): string | null {
  return attempt(() => localStorage.getItem(key), null)
}

/** All that is stored under keys with this beginning. */
export function readTexts(prefix: string): string[] {
  const entries = attempt(() => Object.entries<string>({ ...localStorage }), [])
  return entries.flatMap(([key, text]) => (key.startsWith(prefix) ? text : []))
}

export function writeText(key: string, value: string): void {
  attempt(() => localStorage.setItem(key, value), undefined)
}

export function readStorage<T>(key: string, fallback: T): T {
  const text = readText(key)
  return text === null ? fallback : attempt(() => JSON.parse(text) as T, fallback)
}

export function writeStorage(key: string, value: unknown): void {
  attempt(() => localStorage.setItem(key, JSON.stringify(value)), undefined)
}

export function removeStorage(key: string): void {
  attempt(() => localStorage.removeItem(key), undefined)
}
