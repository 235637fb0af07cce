import { computed, ref, watch, type ComputedRef, type Ref } from 'vue'
import { readStorage, writeStorage } from '@/utils/storage'
import type { TableColumn } from './useTable'

interface TableColumns<Row extends object> {
  /** The identities of the columns that show. */
  checked: Ref<string[]>
  visibleColumns: ComputedRef<TableColumn<Row>[]>
}

/** The columns that the user has chosen for a list; with a table key the browser remembers them. */
export function useTableColumns<Row extends object>(
  columns: TableColumn<Row>[],
  tableKey?: string,
): TableColumns<Row> {
  const keys = columns.map(columnKey)
  const storageKey = tableKey && `table-hidden-columns:${tableKey}`
  const hidden = storageKey ? storedKeys(storageKey) : []
  const checked = ref(keys.filter((key) => !hidden.includes(key)))
  if (storageKey) {
    // Only what is hidden is stored, so that columns of a later version show.
    watch(
      checked,
      (shown) =>
        writeStorage(
          storageKey,
          keys.filter((key) => !shown.includes(key)),
        ),
      { flush: 'sync' },
    )
  }
  return {
    checked,
    visibleColumns: computed(() => columns.filter((column) => checked.value.includes(columnKey(column)))),
  }
}

export function columnKey({ key, dataIndex }: Pick<TableColumn, 'key' | 'dataIndex'>): string {
  return key || [dataIndex ?? ''].flat().join('.')
}

function storedKeys(storageKey: string): string[] {
  const stored = readStorage<unknown>(storageKey, [])
  return Array.isArray(stored) ? stored : []
}
