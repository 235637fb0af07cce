import { toRaw } from 'vue'
import type { ChatContact } from '@/api/system/chat'

const indexes = new WeakMap<readonly ChatContact[], Map<string, ChatContact>>()

/** Made once for each directory: it has thousands of people and is asked for every row. */
export function peopleById(directory: readonly ChatContact[]): ReadonlyMap<string, ChatContact> {
  const people = toRaw(directory)
  if (!indexes.has(people)) indexes.set(people, new Map(people.map((person) => [person.userId, person])))
  return indexes.get(people)!
}

/** The absolute form of a web address; anything else counts as none. */
export function safeHttpUrl(address: unknown): string | null {
  if (typeof address !== 'string' || !address.trim() || !URL.canParse(address, location.origin)) return null
  const { protocol, href } = new URL(address, location.origin)
  return /^https?:$/.test(protocol) ? href : null
}
