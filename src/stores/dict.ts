import { defineStore } from 'pinia'
import { shallowReactive } from 'vue'
import { getDictData, type DictItem } from '@/api/system/dict'
import { SETTINGS_HOLD } from '@/utils/cache'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'
import { currentLocale, translateOr } from '@/utils/i18n'
import { isSameContent } from '@/utils/sameContent'
import { readStorage, removeStorage, writeStorage } from '@/utils/storage'

const STORAGE_KEY = 'tavora_dicts'

interface StoredDicts {
  /** Another user, company or language has other words. */
  owner: string
  items: Record<string, DictItem[]>
}

export const useDictStore = defineStore('dict', () => {
  const cache = shallowReactive<Record<string, DictItem[]>>({})
  /** Open pages keep showing these until the next use has fetched them again. */
  const forgotten = new Set<string>()
  const inFlight = new Map<string, Promise<DictItem[]>>()
  /** By `performance.now()`. */
  const askedAt = new Map<string, number>()
  let owner: string | undefined
  let storing: ReturnType<typeof setTimeout> | undefined

  async function fetchItems(type: string): Promise<DictItem[]> {
    const name = `dict ${type}`
    forgetFailedLoad(name)
    const items = await getDictData(type).catch((error: unknown) => {
      noteFailedLoad(name, () => request(type))
      throw error
    })
    if (!items) noteFailedLoad(name, () => request(type))
    return (items ?? []).map((item) => ({
      ...item,
      label: item.renamed ? item.label : translateOr(`dict.${type}.${item.value}`, item.label),
    }))
  }

  function request(type: string): Promise<DictItem[]> {
    // An answer from before a change must not come to count as fresh.
    const counts = () => inFlight.get(type) === pending
    const pending: Promise<DictItem[]> = fetchItems(type)
      .then((items) => {
        if (!counts()) return items
        forgotten.delete(type)
        // Hundreds of tags would be drawn again.
        if (!isSameContent(cache[type], items)) {
          cache[type] = items
          storing ??= setTimeout(store, 500)
        }
        return cache[type]!
      })
      .finally(() => counts() && inFlight.delete(type))
    inFlight.set(type, pending)
    askedAt.set(type, performance.now())
    return pending
  }

  function load(type: string): Promise<DictItem[]> {
    const cached = cache[type]
    if (!cached || forgotten.has(type)) return inFlight.get(type) ?? request(type)
    // Whoever uses it now needn't wait for what administrators may have changed meanwhile.
    if (performance.now() - askedAt.get(type)! > SETTINGS_HOLD) request(type).catch(() => undefined)
    return Promise.resolve(cached)
  }

  /** Forgets one type, or all: the next use asks again. */
  function clear(type?: string): void {
    for (const each of type ? [type] : [...Object.keys(cache), ...inFlight.keys()]) {
      forgotten.add(each)
      const awaited = inFlight.delete(each)
      if (awaited) loadQuietly(each)
    }
  }

  /** After a change, so that open pages show it too. */
  function renew(type: string): void {
    clear(type)
    if (cache[type]) loadQuietly(type)
  }

  /** The failure has been shown, and the next use tries again. */
  const loadQuietly = (type: string) => void load(type).catch(() => undefined)

  /** Shows what this user's last page knew, until the first use of each has fetched it again. */
  function recall(userId: number | string, company: string | null): void {
    owner = JSON.stringify([company, userId, currentLocale()])
    const stored = readStorage<Partial<StoredDicts> | null>(STORAGE_KEY, null)
    if (stored?.owner !== owner) return removeStorage(STORAGE_KEY)
    for (const [type, items] of Object.entries(stored.items ?? {})) {
      if (cache[type] || !Array.isArray(items)) continue
      cache[type] = items
      forgotten.add(type)
    }
  }

  function store(): void {
    storing = undefined
    if (owner) writeStorage(STORAGE_KEY, { owner, items: cache } satisfies StoredDicts)
  }

  function reset(): void {
    inFlight.clear()
    forgotten.clear()
    for (const type of Object.keys(cache)) delete cache[type]
    owner = undefined
    removeStorage(STORAGE_KEY)
  }

  return { cache, load, clear, renew, recall, reset }
})
