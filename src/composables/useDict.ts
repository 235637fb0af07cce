import { reactive, computed, watch, type ComputedRef } from 'vue'
import type { DictItem } from '@/api/system/dict'
import { useDictStore } from '@/stores/dict'

export interface DictOption<Value extends string | number = string> {
  label: string
  value: Value
  /** 0 when it is switched off; see `useOffer`. */
  status?: number
}

/** Asks for dictionaries before anything shows their words, so that these come with the rows and not after them. */
export function loadDicts(types: readonly string[]): void {
  if (!types.length) return
  const store = useDictStore()
  // The failure has been shown, and the page works without labels.
  for (const type of types) store.load(type).catch(() => undefined)
}

/** The items of several dictionaries by type name, empty until they arrive. */
export function useDicts<Type extends string>(...types: Type[]): Readonly<Record<Type, DictItem[]>> {
  const store = useDictStore()
  const items = {} as Record<Type, ComputedRef<DictItem[]>>
  for (const type of types) items[type] = computed(() => store.cache[type] ?? [])
  loadDicts(types)
  return reactive(items) as Record<Type, DictItem[]>
}

/** The items of a dictionary whose type may change; nothing until they arrive. */
export function useDict(type: () => string): ComputedRef<DictItem[] | undefined> {
  const store = useDictStore()
  watch(type, (name) => loadDicts([name]), { immediate: true })
  return computed(() => store.cache[type()])
}

export function findDictItem(items: readonly DictItem[] = [], value: unknown): DictItem | undefined {
  if (value == null) return undefined
  const text = String(value)
  return items.find((item) => String(item.value) === text)
}

export function dictOptions(items?: readonly DictItem[], numeric?: false): DictOption[]
export function dictOptions(items: readonly DictItem[] | undefined, numeric: true): DictOption<number>[]
export function dictOptions(items: readonly DictItem[] = [], numeric = false): DictOption<string | number>[] {
  return items.map(({ label, value, status }) => ({
    label,
    value: numeric ? Number(value) : String(value),
    status,
  }))
}

/** The options and, when the dictionary no longer has it, the value that a record still holds. */
export function dictOptionsWithValue(
  items: readonly DictItem[] | undefined,
  value: string | number | null | undefined,
): DictOption<string | number>[] {
  const options: DictOption<string | number>[] = dictOptions(items)
  if (value == null || value === '' || options.some((option) => option.value === value)) return options
  return [...options, { label: String(value), value }]
}
