import { until } from '@vueuse/core'
import {
  computed,
  onScopeDispose,
  reactive,
  ref,
  shallowReactive,
  shallowRef,
  toRaw,
  watch,
  type Ref,
  type ShallowRef,
} from 'vue'
import { useRoute } from 'vue-router'
import type { PageResult } from '@/api/client'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'
import { translate } from '@/utils/i18n'
import { ongoingUntilDone } from '@/utils/ongoing'
import { newest } from '@/utils/newest'
import { isSameContent } from '@/utils/sameContent'
import { noteShown, noteSource, type Source } from '@/utils/stored'
import { collectParentIds } from '@/utils/tree'
import { useAddressFilters, type AddressFilters } from './addressFilters'
import { searchWhenFilled, useInputScope } from './inputScope'
import { allPages, isUncounted, LARGEST_PAGE, pageOf, refuseAnswer, rowsOf } from './listAnswer'
import { pagerItem } from './pagerItem'
import type { TableColumn } from './tableColumn'
import { exportRows } from './tableExport'

export type { TableColumn }

export type TableSize = 'large' | 'middle' | 'small'

type RowKeySetting<Row> = string | ((row: Row) => unknown)
type RowKey<Row> = 'id' extends keyof Row ? Extract<Row['id'], string | number> : string | number

interface TableOptions<Row, Query extends object, Answer = never> {
  /** What the rows are told apart by, where that isn't their `id` and no list page says it. */
  rowKey?: keyof Row & string
  /** Defaults that go by the day, such as this month: a page may stand open for longer, and a reset takes them anew. */
  byDay?: () => Partial<Query>
  /** Turns a copy of the query into the fields that the request carries. */
  params?: (query: Query) => object
  /** The filters that the page's address gives. They leave it when the user searches for something else. */
  fromRoute?: AddressFilters<Query>
  /** Asks for what the page shows beside the rows: the list shows before it is there, an export waits for it. */
  complete?: (rows: Row[]) => Promise<unknown>
  /** Attributes of a row's box in the selection: its name, and whether it is disabled. */
  checkbox?: (row: Row) => object
  /** So many levels of a tree stand open after each load; `Infinity` for all. */
  openLevels?: number
  /** What an answer of null stands for; without it null is a failure. */
  ifNull?: Answer
  /** While true the rows hold what the user has entered, and only the user loads them again. */
  holdsInput?: () => boolean
}

export interface Table<Row extends object> {
  list: ShallowRef<Row[]>
  loading: Ref<boolean>
  /** The query that the rows answer, whatever has been typed since. */
  shownQuery: Readonly<Ref<object | undefined>>
  /** Whether there are no rows because they could not be loaded. */
  failed: Readonly<Ref<boolean>>
  /** Counts what the user has asked for and got: the first rows, searches and pages, but no reloads. */
  answers: Readonly<Ref<number>>
  size: Ref<TableSize>
  /** Whether the server gives the rows page by page. */
  isPaged: boolean
  pagination: {
    current: number
    pageSize: number
    total: number
    showSizeChanger: boolean
    showQuickJumper: boolean
    showTotal: (total: number) => string
    itemRender: typeof pagerItem
  }
  /** Of all pages; a search and a reset empty it. */
  selectedKeys: Ref<RowKey<Row>[]>
  /** The rows behind `selectedKeys`, as they were last seen. */
  selectedRows: Readonly<Ref<Row[]>>
  /** The rows whose children or details show. */
  expandedKeys: Ref<(string | number)[]>
  rowSelection: {
    selectedRowKeys: RowKey<Row>[]
    preserveSelectedRowKeys: boolean
    onChange: (keys: (string | number)[]) => void
    getCheckboxProps?: (row: Row) => object
  }
  load: () => Promise<void>
  /** For the `reload` of an action on the ticked rows: it is done, and so their ticks end. */
  loadUnticked: () => Promise<void>
  search: () => void
  /** Searches with the query's defaults. */
  reset: () => void
  onTableChange: (page: { current?: number; pageSize?: number }) => Promise<void>
  /** A list page tells by what its rows are told apart, by itself their `id`, and which field people know them by. */
  takeRowKey: (key: RowKeySetting<Row>, nameField?: string) => void
  /** For a table of the page's own, `<a-table v-bind="table.props">`: the rows, their pager and the retry after a failure. */
  props: {
    rowKey?: string
    dataSource: Row[]
    loading: boolean
    retry?: () => Promise<void>
    pagination: Table<Row>['pagination']
    onChange: Table<Row>['onTableChange']
  }
  exportAll: (columns: TableColumn<Row>[], title?: string) => Promise<void>
}

export interface AnsweredTable<Row extends object, Answer, Query extends object> extends Table<Row> {
  /** All that the server said with the rows, such as totals. */
  answer: Readonly<Ref<Answer | undefined>>
  shownQuery: Readonly<Ref<Query | undefined>>
}

/** A paged list: its rows, pager, selection and density, and the export of everything it could show. */
export function useTable<Row extends object, Request extends object, Query extends object, More = unknown>(
  fetchPage: (request: Request) => Promise<PageResult<Row> & More>,
  query: Query = {} as Query,
  options: TableOptions<Row, Query> = {},
): AnsweredTable<Row, PageResult<Row> & More, Query> {
  const allRows = (fields: object) =>
    allPages((page) => fetchPage({ ...fields, ...page } as Request), options.complete)

  return useRows(query, options, {
    fetch: async (fields, page) => pageOf(await fetchPage({ ...page, ...fields } as Request), page),
    rows: ({ records }) => records,
    paged: { allRows },
  })
}

/** A list, tree or report that comes whole. */
export function useUnpagedTable<Row extends object, Request extends object, Query extends object>(
  fetchAll: (request: Request) => Promise<Row[]>,
  query?: Query,
  options?: TableOptions<Row, Query> & { rows?: undefined },
): AnsweredTable<Row, Row[], Query>
/** `rows` finds the rows in the answer; it may filter them by the page's state, and follows that. */
export function useUnpagedTable<Row extends object, Request extends object, Query extends object, Answer>(
  fetchAll: (request: Request) => Promise<Answer>,
  query: Query,
  options: TableOptions<Row, Query, Answer> & { rows: (answer: Answer) => Row[] | null | undefined },
): AnsweredTable<Row, Answer, Query>
export function useUnpagedTable<Row extends object, Query extends object, Answer>(
  fetchAll: (request: object) => Promise<Answer>,
  query = {} as Query,
  options: TableOptions<Row, Query, Answer> & { rows?: (answer: Answer) => Row[] | null | undefined } = {},
): AnsweredTable<Row, Answer, Query> {
  return useRows(query, options, {
    fetch: async (fields) => {
      const answer = await fetchAll(fields)
      return options.rows ? answer : ((await rowsOf<Row>(answer)) as Answer)
    },
    rows: options.rows ?? ((answer) => answer as Row[]),
  })
}

interface RowSource<Row, Answer> {
  fetch: (fields: object, page: { current: number; size: number }) => Promise<Answer>
  rows: (answer: Answer) => Row[] | null | undefined
  paged?: { allRows: (fields: object) => Promise<Row[]> }
}

type Rows<Row> = ReadonlyMap<unknown, Row>

interface Shown<Answer, Query> {
  answer?: Answer
  query: Query
  /** What was sent, and for which page. */
  fields: string
  page: string
}

function useRows<Row extends object, Query extends object, Answer>(
  query: Query,
  options: TableOptions<Row, Query, Answer>,
  source: RowSource<Row, Answer>,
): AnsweredTable<Row, Answer, Query> {
  const route = useRoute()
  const defaults = copyOf(query)
  const shown = shallowRef<Shown<Answer, Query>>()
  const list = shallowRef<Row[]>([])
  const loading = ref(false)
  /** The rows that a load failed to fill. */
  const unfilled = shallowRef<Row[]>()
  const failed = computed(() => unfilled.value === list.value)
  const answers = ref(0)
  let isAwaited = true
  const size = ref<TableSize>('middle')
  let rowKey: RowKeySetting<Row> = options.rowKey ?? 'id'
  let nameField: string | undefined
  const pagination = reactive({
    current: 1,
    pageSize: 10,
    total: 0,
    showSizeChanger: true,
    showQuickJumper: true,
    showTotal: (total: number) =>
      isUncounted(shown.value?.answer)
        ? translate('common.table.totalAtLeast', { total: total - 1 })
        : translate('common.table.total', { total }),
    itemRender: pagerItem,
  })
  const selectedKeys = shallowRef<RowKey<Row>[]>([])
  /** Those of the page, and the selected ones of other pages. */
  const seenRows = shallowRef<Rows<Row>>(new Map())
  let listByKey: Rows<Row> = new Map()
  /** The rows' numbers in the list. */
  const lastSeen = new Map<unknown, number>()
  const selectedRows = computed(() => selectedKeys.value.flatMap((key) => seenRows.value.get(key) ?? []))
  const expandedKeys = shallowRef<(string | number)[]>([])
  const rowSelection = reactive({
    selectedRowKeys: selectedKeys,
    preserveSelectedRowKeys: Boolean(source.paged),
    onChange: (keys: (string | number)[]) => {
      selectedKeys.value = keys as RowKey<Row>[]
    },
    getCheckboxProps: options.checkbox,
  })
  const retry = computed(() => (failed.value ? load : undefined))
  const props = reactive({
    ...(options.rowKey && { rowKey: options.rowKey }),
    dataSource: list,
    loading,
    retry,
    pagination,
    onChange: onTableChange,
  })
  const inputs = useInputScope()
  const begin = newest()
  /** Whether no other load has begun since the last one. */
  let isNewest = begin()
  const beginRenewal = newest()
  let renewal: Promise<boolean> | undefined
  /** The rows for whose sake the readings under way were asked. */
  const renewed: object[] = []
  let selectedAmong: string | undefined
  let ended = false
  let completing: Promise<unknown> | undefined

  watch(() => [...((shown.value?.answer && source.rows(shown.value.answer)) ?? [])], show, { flush: 'sync' })
  const tidyAddress = options.fromRoute && useAddressFilters(query, options.fromRoute, searchWith)
  const origin: Source = {
    renew,
    now: (row) => seenRows.value.get(keyOf(row)),
    nameOf: (row) => nameField && row[nameField as keyof typeof row],
  }
  const forgetShown = noteShown({ renew })
  onScopeDispose(() => {
    ended = true
    forgetFailedLoad(load)
    forgetShown()
  })

  function show(rows: Row[]): void {
    const { answer } = shown.value ?? {}
    for (const row of rows) noteSource(row, origin)
    list.value = rows.map(watchedRow)
    const selected = byKey(selectedRows.value)
    listByKey = byKey(list.value)
    seenRows.value = selected.size ? new Map([...selected, ...listByKey]) : listByKey
    pagination.total = (source.paged && (answer as PageResult<Row> | undefined)?.total) ?? rows.length
    if (options.openLevels) expandedKeys.value = collectParentIds(rows as never, options.openLevels)
  }

  function requestFields(asked: Query = query): object {
    return options.params ? options.params({ ...asked }) : { ...asked }
  }

  async function load(): Promise<void> {
    const isCurrent = (isNewest = begin())
    const fields = requestFields()
    const { current, pageSize } = pagination
    const asked = { query: copyOf(query), fields: JSON.stringify(fields), page: `${current}/${pageSize}` }
    const isAgain = shown.value?.fields === asked.fields && shown.value.page === asked.page
    loading.value = true
    forgetFailedLoad(load)
    try {
      const answer = await source.fetch(fields, { current, size: pageSize })
      if (!isCurrent()) return
      if (answer == null && !('ifNull' in options)) await refuseAnswer()
      const given = answer ?? options.ifNull
      // The watcher of the answer would keep it to itself that there are no rows to be found.
      if (given) byKey(source.rows(given) ?? [])
      const isOtherQuery = selectedAmong !== undefined && selectedAmong !== asked.fields
      selectedAmong = asked.fields
      shown.value = { ...asked, answer: given }
      // A tick belongs to the list in which it was set, or to what still stands there.
      if (isOtherQuery) selectedKeys.value = selectedKeys.value.filter((key) => listByKey.has(key))
      if (list.value.length) {
        completing = options.complete?.(list.value)
        completing?.catch(() => undefined)
      } else if (pagination.current > 1) {
        pagination.current--
        return await load()
      }
      if (isAwaited) answers.value++
      isAwaited = false
      // What was done to the ticked rows shows in those of other pages, too, if these can be read.
      const sought = tickedElsewhere(listByKey).filter((key) => isAgain || isOfPage(lastSeen.get(key)!))
      const listed = await withOthers(listByKey, sought, fields).catch(() => undefined)
      if (isCurrent()) remember(listed ?? listByKey, listed && sought)
    } catch (error) {
      if (isCurrent()) showFailure(asked.fields)
      throw error
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  function loadUnticked(): Promise<void> {
    selectedKeys.value = []
    return load()
  }

  /** Also finds the given rows where they stand now, and ticked ones of other pages. */
  async function renew(given: readonly object[] = []): Promise<boolean> {
    // What is on its way may have been asked for too early.
    await until(loading).toBe(false)
    // A form may still be about a row that a failed search has taken away.
    if (failed.value && given.length) await load()
    if (!shown.value?.answer || options.holdsInput?.()) return false
    renewed.push(...given)
    return (renewal = readShown(shown.value, beginRenewal()))
  }

  /** Of several readings only the last one counts: the others may have been asked before the user's own last change. */
  async function readShown(before: Shown<Answer, Query>, isLast: () => boolean): Promise<boolean> {
    const isCurrent = isNewest
    const given = [...renewed]
    const fields = requestFields(before.query)
    const { answer, rows } = await read(fields, pagination)
    const keys = [...byKey(given as Row[]).keys()]
    const sought = [...keys, ...tickedElsewhere(rows)]
    const listed = await withOthers(rows, sought, fields)
    const known = keys.every((key) => listed.has(key)) ? listed : await withUnlisted(listed, before.query)
    await options.complete?.([...rows.values()]).catch(() => undefined)
    if (ended || !answer) return false
    if (!isLast()) return renewal!
    if (!isCurrent()) return renew(renewed.splice(0))
    renewed.length = 0
    const hasChanged = !isSameContent(answer, shown.value?.answer)
    if (hasChanged) {
      // A dialog about one of the old rows goes on with it.
      for (const [key, row] of byKey(list.value)) Object.assign(row, known.get(key))
      shown.value = { ...before, answer }
    }
    // The page's last rows may have gone.
    if (!rows.size && pagination.current > 1) await load()
    remember(listed, sought, known)
    return hasChanged
  }

  async function read(fields: object, { current, pageSize: size }: { current: number; pageSize: number }) {
    const answer = await source.fetch(fields, { current, size })
    return { answer, rows: byKey((answer && source.rows(answer)) ?? []) }
  }

  /** Adds those that are sought on other pages, from around where they were seen last. */
  async function withOthers(rows: Rows<Row>, sought: unknown[], fields: object): Promise<Rows<Row>> {
    const known = new Map(rows)
    const blocks = new Set<number>()
    for (const key of source.paged ? sought : []) {
      const number = lastSeen.get(key) ?? 0
      // What has come or gone since may have pushed it over the edge of a block.
      for (const near of [Math.max(number - pagination.pageSize, 0), number + pagination.pageSize]) {
        const block = 1 + Math.floor(near / LARGEST_PAGE)
        if (known.has(key) || blocks.has(block)) continue
        blocks.add(block)
        const more = await read(fields, { current: block, pageSize: LARGEST_PAGE })
        for (const [other, row] of more.rows) if (!known.has(other)) known.set(other, row)
      }
    }
    const others = sought.flatMap((key) => (rows.has(key) ? [] : (known.get(key) ?? [])))
    if (others.length) await options.complete?.(others).catch(() => undefined)
    return known
  }

  /** What was changed may have left the filter. A long list is read no further: whoever asks does without the row then. */
  async function withUnlisted(listed: Rows<Row>, query: Query): Promise<Rows<Row>> {
    // Of the filters only those count that the list always has, such as a year.
    const lasting = Object.entries(query).filter(([name]) => defaults[name as keyof Query])
    const filters = { ...defaults, ...Object.fromEntries(lasting) }
    const { rows } = await read(requestFields(filters), { current: 1, pageSize: LARGEST_PAGE })
    return new Map([...rows, ...listed])
  }

  /** A tick ends when its row was sought and isn't in the list any more, or can't be ticked now. */
  function remember(listed: Rows<Row>, sought: unknown[] = [], known = listed): void {
    const gone = new Set(sought.filter((key) => !listed.has(key)))
    const isDisabled = (row?: Row) =>
      row && (options.checkbox?.(row) as { disabled?: boolean } | undefined)?.disabled
    selectedKeys.value = selectedKeys.value.filter((key) => !gone.has(key) && !isDisabled(listed.get(key)))
    const others = sought.flatMap((key) => (listByKey.has(key) ? [] : (known.get(key) ?? [])))
    for (const row of others) noteSource(row, origin)
    seenRows.value = byKey([...selectedRows.value, ...list.value, ...others])
    const first = (pagination.current - 1) * pagination.pageSize
    list.value.forEach((row, at) => lastSeen.set(keyOf(row), first + at))
  }

  const tickedElsewhere = (rows: Rows<Row>): unknown[] =>
    selectedKeys.value.filter((key) => lastSeen.has(key) && !rows.has(key))

  const isOfPage = (number: number) => Math.floor(number / pagination.pageSize) === pagination.current - 1

  const keyOf = (row: object) => {
    const given = toRaw(row) as Row
    // One without a key is like no other.
    return (typeof rowKey === 'function' ? rowKey(given) : given[rowKey as keyof Row]) ?? given
  }
  /** Watched as they are, thousands of rows take their time to read; their keys are read without that. */
  const byKey = (rows: readonly Row[]) => new Map<unknown, Row>(rows.map((row) => [keyOf(row), row]))

  /** Rows stay only under the query that they answer. */
  function showFailure(fields: string): void {
    if (shown.value?.fields !== fields) shown.value = undefined
    if (!list.value.length) unfilled.value = list.value
    if (!ended) noteFailedLoad(load, load)
  }

  function search(): void {
    selectedKeys.value = []
    pagination.current = 1
    tidyAddress?.()
    isAwaited = true
    void load()
  }

  function searchWith(filters: object): void {
    const cleared = Object.fromEntries(Object.keys(query).map((field) => [field, undefined]))
    Object.assign(query, cleared, copyOf(defaults), options.byDay?.(), filters)
    search()
  }

  async function onTableChange(page: { current?: number; pageSize?: number }): Promise<void> {
    const { current, pageSize } = pagination
    pagination.current = page.current ?? current
    pagination.pageSize = page.pageSize ?? pageSize
    isAwaited = true
    const loaded = load()
    const isCurrent = isNewest
    try {
      await loaded
    } catch (error) {
      // The rows of the page before are still there, and the pager offers the new one again.
      if (isCurrent()) Object.assign(pagination, { current, pageSize })
      throw error
    }
  }

  async function loadedRows(): Promise<Row[]> {
    if (!shown.value) await load()
    await completing
    return withDescendants(list.value)
  }

  async function exportAll(columns: TableColumn<Row>[], title?: string): Promise<void> {
    const name = title || route?.meta.title || translate('common.action.export')
    const rows = source.paged?.allRows(requestFields(shown.value?.query)) ?? loadedRows()
    await ongoingUntilDone(rows.then((all) => exportRows(name, columns, all)))
  }

  return {
    list,
    answer: computed(() => shown.value?.answer),
    shownQuery: computed(() => shown.value?.query),
    loading,
    failed,
    answers,
    size,
    isPaged: Boolean(source.paged),
    pagination,
    selectedKeys,
    selectedRows,
    expandedKeys,
    rowSelection: rowSelection as Table<Row>['rowSelection'],
    load,
    loadUnticked,
    search: () => void searchWhenFilled(inputs.top(), search),
    reset: () => searchWith({}),
    onTableChange,
    takeRowKey(key, name) {
      rowKey = key
      nameField = name
    },
    props: props as Table<Row>['props'],
    exportAll,
  }
}

/** Ranges and lists of choices may be changed in place. */
function copyOf<Query extends object>(query: Query): Query {
  const fields = Object.entries(query).map(([name, value]) => [
    name,
    Array.isArray(value) ? [...value] : value,
  ])
  return Object.fromEntries(fields) as Query
}

/** Pages write single fields of a row, such as its status; nothing deeper is watched. */
function watchedRow<Row extends object>(row: Row): Row {
  const { children } = row as { children?: Row[] }
  if (Array.isArray(children)) children.forEach((child, at) => (children[at] = watchedRow(child)))
  return shallowReactive(row)
}

function withDescendants<Row extends object>(rows: Row[]): Row[] {
  return rows.flatMap((row) => [row, ...withDescendants((row as { children?: Row[] }).children ?? [])])
}
