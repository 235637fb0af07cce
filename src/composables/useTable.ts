import {
  cloneVNode,
  reactive,
  ref,
  shallowReactive,
  shallowRef,
  type Ref,
  type ShallowRef,
  type VNode,
  type VNodeChild,
} from 'vue'
import { useRoute } from 'vue-router'
import type { TableColumnType } from 'antdv-next'
import type { PageResult } from '@/api/client'
import type { CustomFieldDef } from '@/api/system/customField'
import type { DictItem } from '@/api/system/dict'
import { useDictStore } from '@/stores/dict'
import { message } from '@/ui'
import { exportExcel } from '@/utils/excel'
import { translate } from '@/utils/i18n'
import { findDictItem } from './useDict'

type KitColumn = Omit<
  TableColumnType,
  'key' | 'title' | 'dataIndex' | 'width' | 'render' | 'sorter' | 'onFilter' | 'shouldCellUpdate'
>

/** A column of a list: the kit's settings and what exports and custom fields add to them. */
export interface TableColumn<Row extends object = object> extends KitColumn {
  key?: string
  title?: string
  dataIndex?: string | string[]
  /** Pixels. */
  width?: number
  /** The dictionary whose labels stand for the values, as a tag in the table and as text in exports. */
  dict?: string
  /** A second line in grey, such as the code below the name. */
  below?(row: Row): string | false | null | undefined
  /** The definition that an administrator's own column comes from. */
  custom?: CustomFieldDef
  children?: TableColumn<Row>[]
  exportValue?(row: Row): unknown
  render?(value: never, row: Row, index: number): VNodeChild
  customRender?(cell: { text: never; value: never; record: Row; index: number }): VNodeChild
}

/** For a table's row selection: the kit knows the name of its first box in English only. */
export const selectAllProps = (): object => ({ 'aria-label': translate('common.table.selectAll') })

const PAGER_NAMES: Record<string, string> = {
  prev: 'common.table.previousPage',
  next: 'common.table.nextPage',
  'jump-prev': 'common.table.previousPages',
  'jump-next': 'common.table.nextPages',
}

/** The pager's arrows with names; a page's own number says it. */
function pagerItem(_page: number, type: string, element: unknown): VNode {
  const name = PAGER_NAMES[type]
  return name ? cloneVNode(element as VNode, { 'aria-label': translate(name) }) : (element as VNode)
}

export type TableSize = 'large' | 'middle' | 'small'

type RowKey<Row> = 'id' extends keyof Row ? Extract<Row['id'], string | number> : string | number

interface TableOptions<Row, Query> {
  /** Turns a copy of the query into the fields that the request carries. */
  params?: (query: Query) => object
  /** Writes into the rows what another request knows: the list shows before it is there, an export waits for it. */
  complete?: (rows: Row[]) => Promise<unknown>
  /** Attributes of a row's box in the selection: its name, and whether it is disabled. */
  checkbox?: (row: Row) => object
}

export interface Table<Row extends object> {
  list: ShallowRef<Row[]>
  loading: Ref<boolean>
  size: Ref<TableSize>
  pagination: {
    current: number
    pageSize: number
    total: number
    showSizeChanger: boolean
    showQuickJumper: boolean
    showTotal: (total: number) => string
    itemRender: typeof pagerItem
  }
  selectedKeys: Ref<RowKey<Row>[]>
  rowSelection: {
    selectedRowKeys: RowKey<Row>[]
    onChange: (keys: (string | number)[]) => void
    getTitleCheckboxProps: typeof selectAllProps
    getCheckboxProps?: (row: Row) => object
  }
  load: () => Promise<void>
  search: () => void
  /** Searches with the query as it was at the start. */
  reset: () => void
  onTableChange: (page: { current?: number; pageSize?: number }) => Promise<void>
  exportAll: (columns: TableColumn<Row>[], title?: string) => Promise<void>
}

/**
 * What the first load of a list failed to fill, each with the function that tries again. Tables find it by the rows they are
 * given, so that no page has to tell them.
 */
const unfilled = shallowReactive(new WeakMap<readonly object[], () => Promise<void>>())

export const retryOf = (rows: readonly object[] | undefined) => rows && unfilled.get(rows)

const EXPORT_PAGES = 20
const EXPORT_PAGE_SIZE = 500

/** A paged list: its rows, pager, selection and density, and the export of everything it could show. */
export function useTable<Row extends object, Request extends object, Query extends object>(
  fetchPage: (request: Request) => Promise<PageResult<Row>>,
  query: Query = {} as Query,
  options: TableOptions<Row, Query> = {},
): Table<Row> {
  const route = useRoute()
  const firstQuery = { ...query }
  const list = shallowRef<Row[]>([])
  const loading = ref(false)
  const size = ref<TableSize>('middle')
  const pagination = reactive({
    current: 1,
    pageSize: 10,
    total: 0,
    showSizeChanger: true,
    showQuickJumper: true,
    showTotal: (total: number) => translate('common.table.total', { total }),
    itemRender: pagerItem,
  })
  const selectedKeys = shallowRef<RowKey<Row>[]>([])
  const rowSelection = reactive({
    selectedRowKeys: selectedKeys,
    onChange: (keys: (string | number)[]) => {
      selectedKeys.value = keys as RowKey<Row>[]
    },
    getTitleCheckboxProps: selectAllProps,
    getCheckboxProps: options.checkbox,
  })
  let newestLoad = 0

  function requestFields(): object {
    const copy = { ...query }
    return options.params ? options.params(copy) : copy
  }

  async function load(): Promise<void> {
    const ticket = ++newestLoad
    loading.value = true
    try {
      const page = { current: pagination.current, size: pagination.pageSize }
      const { records, total } = await fetchPage({ ...page, ...requestFields() } as Request)
      if (ticket !== newestLoad) return
      // Pages write single fields of a row, such as its status; nothing deeper is watched.
      list.value = records.map((row) => shallowReactive(row))
      pagination.total = total
      if (!records.length && pagination.current > 1) {
        pagination.current--
        await load()
      }
      if (records.length) options.complete?.(list.value).catch(() => undefined)
    } catch (error) {
      if (ticket === newestLoad && !list.value.length) unfilled.set(list.value, load)
      throw error
    } finally {
      if (ticket === newestLoad) loading.value = false
    }
  }

  function search(): void {
    selectedKeys.value = []
    pagination.current = 1
    void load()
  }

  function reset(): void {
    const cleared = Object.fromEntries(Object.keys(query).map((field) => [field, undefined]))
    Object.assign(query, cleared, firstQuery)
    search()
  }

  async function onTableChange(page: { current?: number; pageSize?: number }): Promise<void> {
    const { current, pageSize } = pagination
    pagination.current = page.current ?? current
    pagination.pageSize = page.pageSize ?? pageSize
    const ticket = newestLoad + 1
    try {
      await load()
    } catch (error) {
      // The rows of the page before are still there, and the pager offers the new one again.
      if (ticket === newestLoad) Object.assign(pagination, { current, pageSize })
      throw error
    }
  }

  async function fetchAll(): Promise<{ rows: Row[]; total: number }> {
    const fields = requestFields()
    const rows: Row[] = []
    let total = 0
    for (let current = 1; current <= EXPORT_PAGES; current++) {
      const page = await fetchPage({ ...fields, current, size: EXPORT_PAGE_SIZE } as Request)
      total = page.total
      await options.complete?.(page.records)
      rows.push(...page.records)
      if (rows.length >= total || !page.records.length) break
    }
    return { rows, total }
  }

  async function exportAll(columns: TableColumn<Row>[], title?: string): Promise<void> {
    const exported = columns.filter(
      ({ key, dataIndex, exportValue }) => key !== 'action' && (dataIndex || key || exportValue),
    )
    const dicts = await loadDicts(exported.flatMap(({ dict }) => dict ?? []))
    const { rows, total } = await fetchAll()
    if (rows.length < total) message.warning(translate('components.table.exportLimited', { n: rows.length }))
    await exportExcel(
      title || route?.meta.title || translate('common.action.export'),
      exported.map((column) => ({
        title: column.title ?? '',
        width: column.width ? Math.round(column.width / 7) : 16,
      })),
      rows.map((row) => exported.map((column) => cellValue(row, column, dicts))),
    )
  }

  return {
    list,
    loading,
    size,
    pagination,
    selectedKeys,
    rowSelection: rowSelection as Table<Row>['rowSelection'],
    load,
    search,
    reset,
    onTableChange,
    exportAll,
  }
}

type Dicts = Map<string, DictItem[]>

async function loadDicts(types: string[]): Promise<Dicts> {
  const store = useDictStore()
  return new Map(
    await Promise.all([...new Set(types)].map(async (type) => [type, await store.load(type)] as const)),
  )
}

function cellValue<Row extends object>(row: Row, column: TableColumn<Row>, dicts: Dicts) {
  return workbookValue(column.exportValue ? column.exportValue(row) : fieldValue(row, column, dicts))
}

function fieldValue<Row extends object>(row: Row, { key, dataIndex, dict }: TableColumn<Row>, dicts: Dicts) {
  const path = [dataIndex || key || []].flat()
  const value = path.reduce<unknown>((owner, name) => (owner as Record<string, unknown> | null)?.[name], row)
  return (dict && findDictItem(dicts.get(dict), value)?.label) || value
}

function workbookValue(value: unknown): string | number | boolean {
  if (value == null) return ''
  if (Array.isArray(value)) return value.join(translate('components.excel.listSep'))
  if (typeof value === 'object') return JSON.stringify(value)
  return value as string | number | boolean
}
