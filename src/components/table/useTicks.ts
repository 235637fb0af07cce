import { computed, type ComputedRef } from 'vue'
import { childrenOf, type RowKey } from './useShownRows'

/** The boxes in front of the rows; `radio` takes one row only. */
export interface RowSelection<Row extends object = object> {
  type?: 'checkbox' | 'radio'
  selectedRowKeys: readonly RowKey[]
  /** Keeps the keys of rows that aren't there at present. */
  preserveSelectedRowKeys?: boolean
  onChange?: (keys: RowKey[]) => unknown
  /** The row whose own box was ticked. */
  onSelect?: (row: Row) => unknown
  /** The name of a row's box, and whether it is disabled. */
  getCheckboxProps?: (row: Row) => object
  /** What stands above the boxes in place of the one for all rows. */
  columnTitle?: string
}

export interface BoxSettings {
  disabled?: boolean
  'aria-label'?: string
}

export interface Ticks {
  selection: ComputedRef<RowSelection | undefined>
  isTicked: (key: RowKey) => boolean
  settingsOf: (record: object) => BoxSettings
  tick: (record: object, isTicked: boolean, takesRange: boolean) => void
  all: ComputedRef<{ isTicked: boolean; isPartial: boolean; isDisabled: boolean }>
  tickAll: () => void
}

export function useTicks(
  given: () => RowSelection | undefined,
  allRows: () => readonly object[],
  pageRows: () => readonly object[],
  keyOf: (record: object) => RowKey,
): Ticks {
  const selection = computed(given)
  const ticked = computed(() => new Set(selection.value?.selectedRowKeys))
  // The selection changes with every tick, but seldom which rows can be ticked.
  const boxOf = computed(() => selection.value?.getCheckboxProps)
  const settingsOf = (record: object): BoxSettings => boxOf.value?.(record) ?? {}
  const rows = computed(() => (selection.value ? withChildren(pageRows()) : []))
  const freeKeys = computed(() => rows.value.filter((row) => !settingsOf(row).disabled).map(keyOf))
  let last: RowKey | undefined

  function change(keys: Iterable<RowKey>): void {
    const { preserveSelectedRowKeys, onChange } = selection.value!
    const present = preserveSelectedRowKeys ? undefined : new Set(withChildren(allRows()).map(keyOf))
    onChange?.([...keys].filter((key) => !present || present.has(key)))
  }

  function tick(record: object, isTicked: boolean, takesRange: boolean): void {
    const key = keyOf(record)
    if (selection.value!.type === 'radio') change([key])
    else {
      const [from, to] = [last === undefined ? -1 : freeKeys.value.indexOf(last), freeKeys.value.indexOf(key)]
      const range =
        takesRange && from >= 0 ? freeKeys.value.slice(Math.min(from, to), Math.max(from, to) + 1) : [key]
      const keys = new Set(ticked.value)
      for (const each of range)
        if (isTicked) keys.add(each)
        else keys.delete(each)
      change(keys)
    }
    last = key
    selection.value!.onSelect?.(record)
  }

  const all = computed(() => {
    const count = freeKeys.value.filter((key) => ticked.value.has(key)).length
    const isTicked = count > 0 && count === freeKeys.value.length
    return { isTicked, isPartial: count > 0 && !isTicked, isDisabled: !freeKeys.value.length }
  })

  function tickAll(): void {
    const keys = new Set(ticked.value)
    for (const key of freeKeys.value)
      if (all.value.isTicked) keys.delete(key)
      else keys.add(key)
    last = undefined
    change(keys)
  }

  return { selection, isTicked: (key) => ticked.value.has(key), settingsOf, tick, all, tickAll }
}

export function withChildren(records: readonly object[]): readonly object[] {
  return records.some(childrenOf)
    ? records.flatMap((record) => [record, ...withChildren(childrenOf(record) ?? [])])
    : records
}
