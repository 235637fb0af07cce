/**
 * "Is this still wanted?", for work whose answer may come too late.
 *
 *     const begin = newest() // once per component, composable or store
 *
 *     const isCurrent = begin() // before each piece of work
 *     const answer = await request()
 *     if (!isCurrent()) return // something newer has begun
 *
 * `begin()` alone, as when a dialog closes or a component ends, drops whatever is under way.
 */
export function newest(): () => () => boolean {
  let latest = 0
  return () => {
    const own = ++latest
    return () => own === latest
  }
}
