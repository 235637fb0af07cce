import { defineStore } from 'pinia'
import { shallowReactive } from 'vue'
import { getDictData, type DictItem } from '@/api/system/dict'
import { translateOr } from '@/utils/i18n'

const inFlight = new Map<string, Promise<DictItem[]>>()

export const useDictStore = defineStore('dict', () => {
  const cache = shallowReactive<Record<string, DictItem[]>>({})

  async function fetchItems(type: string): Promise<DictItem[]> {
    const items = (await getDictData(type)) ?? []
    cache[type] = items.map((item) => ({
      ...item,
      label: translateOr(`dict.${type}.${item.value}`, item.label),
    }))
    return cache[type]
  }

  function load(type: string): Promise<DictItem[]> {
    const cached = cache[type]
    if (cached) return Promise.resolve(cached)
    const pending =
      inFlight.get(type) ??
      fetchItems(type).finally(() => {
        inFlight.delete(type)
      })
    inFlight.set(type, pending)
    return pending
  }

  function clear(type?: string): void {
    for (const key of type === undefined ? Object.keys(cache) : [type]) delete cache[key]
  }

  return { cache, load, clear }
})
