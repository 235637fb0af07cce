import type { PlainObject } from '../../engine/values'

/** What the parts of an opened chat all want to know. */
const SHARED = ['groups.get', 'groups.members']

const asked = new WeakMap<object, Map<string, Promise<unknown>>>()

/** One request for all parts that are drawn at the same time. */
export function together<T>(
  client: object,
  name: string,
  args: PlainObject | undefined,
  ask: () => Promise<T>,
): Promise<T> {
  if (!client || !SHARED.includes(name)) return ask()
  const known = asked.get(client) ?? new Map<string, Promise<unknown>>()
  asked.set(client, known)
  const key = name + JSON.stringify(args)
  const answer = (known.get(key) as Promise<T> | undefined) ?? ask()
  if (!known.has(key)) {
    known.set(key, answer)
    // Whoever asks later may know of a change.
    queueMicrotask(() => known.delete(key))
  }
  return answer
}
