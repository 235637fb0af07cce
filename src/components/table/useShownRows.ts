import { computed, ref, shallowRef, type ComputedRef, type Ref } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { columnKey, columnValue } from '@/composables/useTableColumns'

export type RowKey = string | number

export interface ShownRow {
  record: object
  key: RowKey
  /** The place in the table. */
  index: number
  /** The place among its siblings; in a tree it differs from the place in the table. */
  place: number
  level: number
}

export interface Page {
  current: number
  pageSize: number
}

export interface Pager extends Partial<Page> {
  total?: number
}

export interface SortOrder {
  key: string
  isDescending: boolean
}

interface Source {
  rows: () => readonly object[]
  columns: () => readonly TableColumn[]
  keyOf: (record: object) => RowKey
  openKeys: () => ReadonlySet<RowKey>
  pager: () => Pager | false
}

interface ShownRows {
  sortOrder: Ref<SortOrder | undefined>
  /** A click on a heading: ascending, descending, then as the rows came. */
  sortBy: (key: string) => void
  /** Nothing without a pager. */
  page: ComputedRef<(Page & { total: number }) | undefined>
  turnTo: (page: Page) => void
  /** The number of the page on which a row of the whole list stands. */
  pageOf: (record: object) => number
  /** The rows of the page; those of a tree hold their children. */
  pageRows: ComputedRef<readonly object[]>
  /** With the rows of a tree that are open. */
  shownRows: ComputedRef<readonly ShownRow[]>
}

export const childrenOf = (record: object) => (record as { children?: readonly object[] | null }).children

/** Sorts the rows, cuts those that came whole into pages, and lines up the open ones of a tree. */
export function useShownRows({ rows, columns, keyOf, openKeys, pager }: Source): ShownRows {
  const sortOrder = shallowRef<SortOrder>()
  const ownPage = ref<Page>({ current: 1, pageSize: 10 })

  const sorted = computed(() => inOrder(rows()))
  const page = computed(() => {
    const given = pager()
    if (!given) return undefined
    const pageSize = given.pageSize ?? ownPage.value.pageSize
    const total = given.total || rows().length
    const last = Math.max(1, Math.ceil(total / pageSize))
    return { current: Math.min(given.current ?? ownPage.value.current, last), pageSize, total }
  })
  const pageRows = computed(() => {
    const { current, pageSize } = page.value ?? { current: 1, pageSize: Infinity }
    // A server gives one page at a time.
    if (sorted.value.length <= pageSize) return sorted.value
    return sorted.value.slice((current - 1) * pageSize, current * pageSize)
  })
  const shownRows = computed(() => {
    const shown: ShownRow[] = []
    const open = openKeys()
    const add = (records: readonly object[], level: number) =>
      records.forEach((record, place) => {
        const key = keyOf(record)
        shown.push({ record, key, index: shown.length, place, level })
        const children = open.has(key) && childrenOf(record)
        if (children) add(inOrder(children), level + 1)
      })
    add(pageRows.value, 0)
    return shown
  })

  function sortBy(key: string): void {
    const isSame = sortOrder.value?.key === key
    const isLast = isSame && sortOrder.value!.isDescending
    sortOrder.value = isLast ? undefined : { key, isDescending: isSame }
  }

  function inOrder(records: readonly object[]): readonly object[] {
    const order = sortOrder.value
    const column = order && columns().find((each) => each.sortable && columnKey(each) === order.key)
    if (!column) return records
    const direction = order.isDescending ? -1 : 1
    const values = new Map(records.map((record) => [record, columnValue(record, column) ?? '']))
    return records.toSorted((one, other) => direction * compare(values.get(one), values.get(other)))
  }

  const pageOf = (record: object) =>
    Math.floor(sorted.value.indexOf(record) / (page.value?.pageSize ?? Infinity)) + 1

  return { sortOrder, sortBy, page, turnTo: (next) => (ownPage.value = next), pageOf, pageRows, shownRows }
}

let textOrder: Intl.Collator | undefined

function compare(one: unknown, other: unknown): number {
  if (one === '' || other === '') return Number(other === '') - Number(one === '')
  const difference = Number(one) - Number(other)
  if (!Number.isNaN(difference)) return difference
  textOrder ??= new Intl.Collator('zh-CN', { numeric: true })
  return textOrder.compare(String(one), String(other))
}
