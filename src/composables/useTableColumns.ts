/*
 * Keeps one list of hidden column keys and derives the rest from it: the visible columns, and from
 * these the checked keys. Writing the checked keys updates the hidden list and, given a table key,
 * storage. The two helpers for a column's identity and its cell value read the same pair of fields
 * but prefer them in opposite order.
 */
import {
  computed,
  ref,
  toValue,
  watch,
  type ComputedRef,
  type MaybeRefOrGetter,
  type WritableComputedRef,
} from 'vue'
import { readStorage, writeStorage } from '@/utils/storage'
import type { TableColumn } from './tableColumn'

interface TableColumns<Row extends object> {
  /** The identities of the columns that show. */
  checked: WritableComputedRef<string[]>
  visibleColumns: ComputedRef<TableColumn<Row>[]>
}

/** The columns that the user has chosen for a list; with a table key the browser remembers them. */
export function useTableColumns<Row extends object>(
  columns: MaybeRefOrGetter<TableColumn<Row>[]>,
  tableKey?: MaybeRefOrGetter<string | undefined>,
): TableColumns<Row> {
  const storageKey = computed(() => toValue(tableKey) && `table-hidden-columns:${toValue(tableKey)}`)
  // Only what is hidden is noted, so that columns of a later version show.
  const hidden = ref<string[]>([])
  // Immediate, so that the stored choice is there before the first read; a changed table key
  // replaces the list.
  watch(storageKey, (key) => (hidden.value = key ? storedKeys(key) : []), { immediate: true })
  const isVisible = (column: TableColumn<Row>) => !column.hidden && !hidden.value.includes(columnKey(column))
  const visibleColumns = computed(() => toValue(columns).filter(isVisible))
  const checked = computed({
    get: () => visibleColumns.value.map(columnKey),
    set(shown) {
      const keys = toValue(columns)
        .filter((column) => !column.hidden)
        .map(columnKey)
      // Keys that match no selectable column right now stay hidden, so a column that is missing
      // for a while does not reappear by a write in between.
      const absent = hidden.value.filter((key) => !keys.includes(key))
      hidden.value = [...absent, ...keys.filter((key) => !shown.includes(key))]
      if (storageKey.value) writeStorage(storageKey.value, hidden.value)
    },
  })
  return { checked, visibleColumns }
}

export function columnKey({ key, dataIndex }: Pick<TableColumn, 'key' | 'dataIndex'>): string {
  // An empty key falls through to the path: ['dept', 'name'] gives "dept.name".
  return key || [dataIndex ?? ''].flat().join('.')
}

export function columnValue(
  row: object,
  { key, dataIndex }: Pick<TableColumn, 'key' | 'dataIndex'>,
): unknown {
  const path = [dataIndex || key || []].flat()
  // A null or undefined owner on the way yields undefined instead of throwing.
  return path.reduce<unknown>((owner, name) => (owner as Record<string, unknown> | null)?.[name], row)
}

function storedKeys(storageKey: string): string[] {
  const stored = readStorage<unknown>(storageKey, [])
  return Array.isArray(stored) ? stored : []
}
