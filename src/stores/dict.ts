import { defineStore } from 'pinia'
import { markRaw, shallowReactive } from 'vue'
import { getDictData, type DictItem } from '@/api/system/dict'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'
import { translateOr } from '@/utils/i18n'

export const useDictStore = defineStore('dict', () => {
  const cache = shallowReactive<Record<string, DictItem[]>>({})
  /** Open pages keep showing these until the next use has fetched them again. */
  const forgotten = markRaw(new Set<string>())
  const inFlight = new Map<string, Promise<DictItem[]>>()

  async function fetchItems(type: string): Promise<DictItem[]> {
    const owner = `dict ${type}`
    forgetFailedLoad(owner)
    const items = await getDictData(type).catch((error: unknown) => {
      noteFailedLoad(owner, () => load(type))
      throw error
    })
    if (!items) noteFailedLoad(owner, () => request(type))
    return (items ?? []).map((item) => ({
      ...item,
      label: translateOr(`dict.${type}.${item.value}`, item.label),
    }))
  }

  function request(type: string): Promise<DictItem[]> {
    // An answer from before a change must not come to count as fresh.
    const counts = () => inFlight.get(type) === pending
    const pending: Promise<DictItem[]> = fetchItems(type)
      .then((items) => {
        if (!counts()) return items
        forgotten.delete(type)
        return (cache[type] = items)
      })
      .finally(() => counts() && inFlight.delete(type))
    inFlight.set(type, pending)
    return pending
  }

  function load(type: string): Promise<DictItem[]> {
    const cached = cache[type]
    if (cached && !forgotten.has(type)) return Promise.resolve(cached)
    return inFlight.get(type) ?? request(type)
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

  function reset(): void {
    inFlight.clear()
    for (const type of Object.keys(cache)) delete cache[type]
  }

  return { cache, forgotten, load, clear, renew, reset }
})
