/*
 * Mounts `useTable` and `useUnpagedTable` over fetch functions that answer from memory, and checks
 * the requests they send, the rows, ticks and pager they show and the cells they export. A test
 * usually loads once, then searches, turns a page, resets or changes the stored rows and compares
 * the table's state. Where the order of answers matters, a `deferred` promise is settled by hand.
 * The Excel writer and the dictionary are mocks shared by the tests, and their calls are cleared
 * before each one, so that `mock.calls[0]` is the test's own export.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { h, reactive, ref, watchEffect } from 'vue'
import type { PageResult } from '@/api/client'
import { getDictData } from '@/api/system/dict'
import { message } from '@/ui'
import { exportExcel } from '@/utils/excel'
import { copyOf } from '@/utils/sameContent'
import { readAgain, renewShown, showOwnChange } from '@/utils/stored'
import { useInputScope } from './inputScope'
import { lookAt } from './lookAt'
import { deferred, mountComposable, testRouter } from './testing'
import { allPages } from './listAnswer'
import { useTable, useUnpagedTable, type TableColumn } from './useTable'

// Vitest lifts these calls above the imports, so the modules imported above already get the mocks.
vi.mock('@/utils/excel', () => ({ exportExcel: vi.fn() }))
vi.mock('@/api/system/dict', () => ({ getDictData: vi.fn() }))

interface Row {
  id: number
  status?: unknown
  partner?: { name: string } | null
  tags?: string[]
}
/**
 * Within this file it hides the browser's type of the same name.
 */
type Request = { current: number; size: number; name?: string }
type FetchPage = (request: Request) => Promise<PageResult<Row>>

const rows = (...ids: number[]): Row[] => ids.map((id) => ({ id }))
/**
 * A total larger than the ids stands for further pages: `page([1], 31)` has four of them at ten
 * rows each.
 */
const page = (ids: number[], total = ids.length): PageResult<Row> => ({ records: rows(...ids), total })

beforeEach(() => {
  vi.clearAllMocks()
})

test('a load sends the page and the mapped query, read afresh each time', async () => {
  const fetchPage = vi.fn<FetchPage>(async () => page([1], 31))
  const query = reactive({ name: 'a', range: ['2026-01-01', '2026-01-31'] })
  // The range is taken apart: its first day goes out as `beginDate`, and no `range` is sent.
  const { result: table } = mountComposable(() =>
    useTable(fetchPage, query, { params: ({ range, ...rest }) => ({ ...rest, beginDate: range[0] }) }),
  )
  await table.load()
  expect(table.pagination.total).toBe(31)
  query.name = 'b'
  // Set by hand before the page is turned. Ticks outlast a change of page, but a search drops them
  // at once, before its answer has come.
  table.selectedKeys.value = [1]
  table.onTableChange({ current: 3, pageSize: 20 })
  await flushPromises()
  expect(table.selectedKeys.value).toEqual([1])
  table.search()
  expect(table.rowSelection.selectedRowKeys).toEqual([])
  // The search goes back to page 1 but keeps the size of 20 chosen before. Each request has the
  // name that the query held at its time.
  expect(fetchPage.mock.calls.map(([request]) => request)).toEqual([
    { current: 1, size: 10, name: 'a', beginDate: '2026-01-01' },
    { current: 3, size: 20, name: 'b', beginDate: '2026-01-01' },
    { current: 1, size: 20, name: 'b', beginDate: '2026-01-01' },
  ])
})

test('the ticks of all pages end with what was done to them, before the rows are read again', async () => {
  const answer = deferred<PageResult<Row>>()
  const fetchPage = vi.fn<FetchPage>(async () => page([1, 2], 31))
  const { result: table } = mountComposable(() => useTable(fetchPage))
  await table.load()
  // Key 17 isn't among the rows loaded, so it stands for a tick on another page.
  table.selectedKeys.value = [2, 17]
  fetchPage.mockReturnValueOnce(answer.promise)
  const reading = table.loadUnticked()
  // Checked while the answer is still open: the ticks go when the reading starts, not when it
  // ends.
  expect(table.selectedKeys.value).toEqual([])
  answer.resolve(page([3]))
  await reading
  expect(table.list.value).toEqual(rows(3))
})

test('a reset searches with the query as it was at the start, but for today', async () => {
  const fetchPage = vi.fn<FetchPage>(async () => page([1]))
  let today = 30
  // A function, because the day has to be worked out again at the reset: 30 when the query is
  // made, 31 when it is reset.
  const byDay = () => ({ day: today })
  const query = reactive<{ name?: string; status?: number; day?: number }>({ status: 1, ...byDay() })
  const { result: table } = mountComposable(() => useTable(fetchPage, query, { byDay }))
  // Both directions are covered: a name that the query didn't have at first must go, and the
  // status that was taken away must come back as 1.
  Object.assign(query, { name: 'a', status: undefined })
  table.pagination.current = 4
  today = 31
  table.reset()
  expect(fetchPage).toHaveBeenCalledWith({ current: 1, size: 10, name: undefined, status: 1, day: 31 })
})

test('a search waits for the record whose code was typed into a filter', async () => {
  const lookUp = deferred<void>()
  const fetchPage = vi.fn<FetchPage>(async () => page([1]))
  const query = reactive({ name: '' })
  const { inputs, table } = mountComposable(() => ({
    inputs: useInputScope(),
    table: useTable(fetchPage, query),
  })).result
  // This promise settles after the name has been written, so whoever waits for it reads the query
  // with the record filled in.
  void inputs.fills(lookUp.promise.then(() => void (query.name = 'found')))
  table.search()
  await flushPromises()
  expect(fetchPage).not.toHaveBeenCalled()
  lookUp.resolve()
  await flushPromises()
  // Comparing all calls shows that there was one request, and none with the empty name.
  expect(fetchPage.mock.calls).toEqual([[expect.objectContaining({ name: 'found' })]])
})

test('rows show before a second request has completed them; an export waits for it', async () => {
  const second = deferred<void>()
  // Writes into the rows it was given and answers nothing, so the table must show and export these
  // same objects.
  const complete = vi.fn(async (found: Row[]) => {
    await second.promise
    for (const row of found) row.status = `由 ${row.id}`
  })
  const { result: table } = mountComposable(() => useTable(async () => page([1, 2]), {}, { complete }))
  // This would hang if `load` waited for `complete`, which can't end before `second` is resolved.
  await table.load()
  expect(table.list.value).toEqual(rows(1, 2))
  const exported = table.exportAll([{ key: 'status', title: '状态' }])
  await flushPromises()
  expect(exportExcel).not.toHaveBeenCalled()
  second.resolve()
  await exported
  // The third argument of the mock holds the cells, one array for each row.
  expect(vi.mocked(exportExcel).mock.calls[0]![2]).toEqual([['由 1'], ['由 2']])
  expect(table.list.value[1]!.status).toBe('由 2')
})

test('rows can be decided about though what stands beside them fails', async () => {
  const complete = vi.fn().mockRejectedValue(new Error('down'))
  const { result: table } = mountComposable(() => useTable(async () => page([1, 2]), {}, { complete }))
  await table.load()
  // The failure of `complete` neither rejects the load above nor keeps the row from being compared
  // with what is stored, which is unchanged.
  expect(await lookAt([table.list.value[0]!]).again()).toBe('same')
})

test('an answer that arrives late is ignored', async () => {
  const answers = [deferred<PageResult<Row>>(), deferred<PageResult<Row>>()]
  // A copy, because the fetch function empties it with `shift`, while the test still reaches both
  // answers by their place.
  const pending = [...answers]
  const { result: table } = mountComposable(() =>
    useTable<Row, Request, object>(() => pending.shift()!.promise),
  )
  void table.load()
  void table.load()
  answers[1]!.resolve(page([2]))
  await flushPromises()
  // The newer load alone decides: the first request is still open, yet the table no longer counts
  // as loading.
  expect(table.loading.value).toBe(false)
  // The total of 99 shows that a late answer changes the pager as little as the rows.
  answers[0]!.resolve(page([1], 99))
  await flushPromises()
  expect(table.list.value).toEqual(rows(2))
  expect(table.pagination.total).toBe(1)
})

test('a page that has become empty steps back to the one before', async () => {
  // Ten records fill one page of ten, so page 2 is what remains after its last row has gone.
  const fetchPage = vi.fn(async ({ current }: Request) => (current > 1 ? page([], 10) : page([7], 10)))
  const { result: table } = mountComposable(() => useTable(fetchPage))
  table.pagination.current = 2
  // One awaited load covers both requests: the empty page 2 and then page 1.
  await table.load()
  expect(table.list.value).toEqual(rows(7))
  expect(table.pagination.current).toBe(1)
  expect(table.loading.value).toBe(false)
})

test('a failed load keeps the rows and tells the caller', async () => {
  const fetchPage = vi.fn<FetchPage>(async () => page([1], 1))
  const { result: table } = mountComposable(() => useTable(fetchPage))
  await table.load()
  // Holds for the next call alone; the one before has already filled the rows that must stay.
  fetchPage.mockRejectedValueOnce(new Error('down'))
  await expect(table.load()).rejects.toThrow('down')
  expect(table.list.value).toEqual(rows(1))
  expect(table.loading.value).toBe(false)
})

test('what a first load failed to fill can be tried again; a page that fails leaves the pager', async () => {
  const fetchPage = vi.fn<FetchPage>(async () => page([1], 31))
  const { result: table } = mountComposable(() => useTable(fetchPage))
  fetchPage.mockRejectedValueOnce(new Error('down'))
  await expect(table.load()).rejects.toThrow('down')
  // The retry that the table hands on through its `props` has to load the rows just as `load`
  // does.
  await table.props.retry!()
  expect(table.list.value).toEqual(rows(1))
  expect(table.failed.value).toBe(false)

  fetchPage.mockRejectedValueOnce(new Error('down'))
  await expect(table.onTableChange({ current: 3, pageSize: 20 })).rejects.toThrow('down')
  // Page 3 with 20 rows was asked for, but the pager goes on describing the page that was last
  // read. Such a failure doesn't set `failed` either, unlike one that follows a changed query.
  expect(table.pagination).toMatchObject({ current: 1, pageSize: 10 })
  expect(table.failed.value).toBe(false)
})

test('a field that the page writes into a row shows at once', async () => {
  const { result: table } = mountComposable(() => useTable<Row, Request, object>(async () => page([1])))
  await table.load()
  let shown: unknown
  // A synchronous effect runs within the assignment, so the check needs no waiting. The row came
  // without a `status`, so even a key that is new to it must be noticed.
  watchEffect(() => (shown = table.list.value[0]?.status), { flush: 'sync' })
  table.list.value[0]!.status = 0
  expect(shown).toBe(0)
})

// The last value tells whether the table counts as failed. An answer whose `records` are null is
// an empty list; no answer at all, or an error, is a failure.
test.each([
  ['has no records', async () => ({ records: null, total: 0 }) as never, false],
  ['is null', async () => null as never, true],
  ['fails', () => Promise.reject(new Error('down')), true],
])('the old rows go when the answer to another query %s', async (_, answer, offersRetry) => {
  const fetchPage = vi.fn<FetchPage>(async () => page([1], 31))
  const query = reactive({ name: 'a' })
  const { result: table } = mountComposable(() => useTable(fetchPage, query))
  await table.load()
  query.name = 'b'
  // `shownQuery` belongs to the rows on screen, so it keeps the old name until another query is
  // answered.
  expect(table.shownQuery.value).toEqual({ name: 'a' })
  fetchPage.mockImplementationOnce(answer)
  // Some of these answers may reject the load. What matters here is the state that the table is
  // left in.
  await table.load().catch(() => undefined)
  expect(table.list.value).toEqual([])
  expect(table.pagination.total).toBe(0)
  expect(table.failed.value).toBe(offersRetry)
})

test.each([
  ['rows alone', (rows: Row[]) => rows],
  ['records without a total', (records: Row[]) => ({ records })],
  ['a total as text', (records: Row[]) => ({ records, total: '25' })],
])('all pages can be reached when the server sends %s', async (_, answer) => {
  // Ids 1 to 25, which makes pages of 10, 10 and 5 rows.
  const stored = rows(...Array.from({ length: 25 }, (_id, at) => at + 1))
  const fetchPage = async ({ current, size }: Request) =>
    answer(stored.slice((current - 1) * size, current * size)) as PageResult<Row>
  const { result: table } = mountComposable(() => useTable(fetchPage))
  await table.load()
  // Goes on while the total promises more than the pages read so far. It must be above 10 after
  // page 1 and above 20 after page 2; with 25 the loop ends after page 3, as 25 isn't above 30.
  for (let current = 2; table.pagination.total > 10 * (current - 1); current++)
    await table.onTableChange({ current })
  expect(table.list.value.at(-1)).toEqual({ id: 25 })
  expect(table.pagination.showTotal(table.pagination.total)).toBe('共 25 条')
  // Reads the same answers without a table, and must find the end of the list by itself too.
  expect(await allPages((page) => fetchPage(page))).toHaveLength(25)
})

test('an answer of another shape is no empty list', async () => {
  // The rows stand under a key that none of the three tables reads. An empty list would pass for
  // "no records", so each must report a failure instead.
  const odd = async () => ({ list: [{ id: 1 }] })
  // Throws on the odd answer, because `lines` is undefined there; an error within `rows` counts as
  // a failed load as well.
  const lines = (answer: { lines?: Row[] }) => answer.lines!.filter(({ id }) => id)
  const { result: tables } = mountComposable(() => [
    useTable(odd as never),
    useUnpagedTable(odd as never),
    useUnpagedTable(odd as () => Promise<object>, {}, { rows: lines }),
  ])
  for (const table of tables) {
    await table.load().catch(() => undefined)
    expect(table.failed.value).toBe(true)
  }
  // The shape of a page is accepted by an unpaged table too, which then takes its records.
  const { result: whole } = mountComposable(() => useUnpagedTable((async () => page([1, 2])) as never))
  await whole.load()
  expect(whole.list.value).toEqual(rows(1, 2))
})

test('filters of the address apply, also when it changes, and a reset takes them away', async () => {
  const fetchPage = vi.fn<FetchPage>(async () => page([1]))
  const router = testRouter()
  await router.push('/scm/purchase?name=a')
  const query = reactive<{ name?: string }>({})
  const { result: table } = mountComposable(() => useTable(fetchPage, query, { fromRoute: ['name'] }), router)
  await table.load()
  // No `load` follows: the changed filter in the address brings the second request by itself.
  await router.push('/scm/purchase?name=b')
  table.reset()
  // Repeats `name=b` and adds an id. No fourth request follows, so the filter that was reset isn't
  // applied again.
  await router.push('/scm/purchase?name=b&id=7')
  expect(fetchPage.mock.calls.map(([{ name }]) => name)).toEqual(['a', 'b', undefined])
})

test('a filter leaves the address with the search that changes it; other keys stay', async () => {
  const router = testRouter()
  await router.push('/scm/purchase?name=a&id=7')
  const query = reactive<{ name?: string }>({})
  const fetchPage = vi.fn<FetchPage>(async () => page([1]))
  const { result: table } = mountComposable(() => useTable(fetchPage, query, { fromRoute: ['name'] }), router)
  table.search()
  await flushPromises()
  // The search used the same name as the address, so the link stays as it was.
  expect(router.currentRoute.value.fullPath).toBe('/scm/purchase?name=a&id=7')
  query.name = 'b'
  table.search()
  await flushPromises()
  // The typed name contradicts the address, which therefore loses it. The id isn't listed in
  // `fromRoute` and stays.
  expect(router.currentRoute.value.fullPath).toBe('/scm/purchase?id=7')
  // Two searches, two requests: the change of address that the second one makes doesn't cause
  // another.
  expect(fetchPage.mock.calls.map(([{ name }]) => name)).toEqual(['a', 'b'])
})

test('ticks last from page to page, but not those of rows that are gone or settled', async () => {
  let stored = rows(1, 2, 3, 4, 5)
  // Reads `stored` at each call, so assigning a new array below acts as a change made on the
  // server.
  const fetchPage = async ({ current, size }: Request) => ({
    records: stored.slice((current - 1) * size, current * size),
    total: stored.length,
  })
  const { result: table } = mountComposable(() =>
    useTable(fetchPage, {}, { checkbox: ({ status }) => ({ disabled: status === 'DONE' }) }),
  )
  // With three rows a page, the pages are 1, 2, 3 and 4, 5.
  await table.onTableChange({ pageSize: 3 })
  table.rowSelection.onChange([1, 2, 3])
  await table.onTableChange({ current: 2 })
  // The handler gets the keys of both pages, as the ticks of page 1 are still held; `selectedRows`
  // then has the rows of both as well.
  table.rowSelection.onChange([1, 2, 3, 4])
  expect(table.selectedRows.value).toEqual(rows(1, 2, 3, 4))
  await table.onTableChange({ current: 1 })
  // A new row pushes the last one to the next page.
  stored = rows(9, 1, 2, 3, 4, 5)
  await table.load()
  // Page 1 now holds 9, 1 and 2. Row 3 isn't on it, but it still exists on page 2, so its tick
  // must not be dropped.
  expect(table.selectedKeys.value).toEqual([1, 2, 3, 4])
  // One has gone as another came, so that the total says nothing.
  stored = [{ id: 8 }, { id: 9 }, { id: 2, status: 'DONE' }, ...rows(3, 4, 5)]
  // There are six rows as before. Row 1 is gone and row 2 is done, which disables its checkbox, so
  // both lose their ticks; 3 and 4 are on page 2 and keep theirs.
  await table.load()
  expect(table.selectedKeys.value).toEqual([3, 4])
  // A colleague deletes one while another page is shown.
  await table.onTableChange({ current: 2 })
  stored = rows(8, 9, 2, 4, 5)
  await table.load()
  // Row 3 was on neither the page shown nor any other, so its tick goes although it was made on
  // page 1.
  expect(table.selectedKeys.value).toEqual([4])
})

test('a record is read again though a search fails meanwhile', async () => {
  const answer = deferred<PageResult<Row>>()
  const fetchPage = vi.fn<FetchPage>(async () => page([1, 2]))
  const query = reactive<{ name?: string }>({})
  const { result: table } = mountComposable(() => useTable(fetchPage, query))
  await table.load()
  // Answers are handed out in the order of the calls: the reading of the record waits for
  // `answer`, and the search after it fails.
  fetchPage.mockReturnValueOnce(answer.promise).mockRejectedValueOnce(new Error('down'))
  const read = readAgain([table.list.value[0]!])
  // Lets the reading send its request first; otherwise the search could take the answer meant for
  // it.
  await flushPromises()
  query.name = '乙'
  await expect(table.load()).rejects.toThrow('down')
  answer.resolve(page([2]))
  await read
  expect(table.list.value).toEqual(rows(1, 2))
})

test('two rows that were switched off one after the other stay off, in whichever order they are read again', async () => {
  for (const isLate of [true, false]) {
    const stored = page([1, 2])
    // Each answer is a copy, because later writes to `stored` would otherwise change answers
    // already given.
    const fetchPage = vi.fn<FetchPage>(async () => copyOf(stored))
    const { result: table } = mountComposable(() => useTable(fetchPage))
    await table.load()
    const readings = [deferred<PageResult<Row>>(), deferred<PageResult<Row>>()]
    const answers = readings.map(({ resolve }, at) => {
      fetchPage.mockReturnValueOnce(readings[at]!.promise)
      stored.records[at]!.status = 0
      showOwnChange(table.list.value[at]!, { status: 0 })
      // Taken at the moment of the change: the first answer has row 1 off and row 2 still on, the
      // second has both off.
      const answer = copyOf(stored)
      return () => resolve(answer)
    })
    // In reverse order the older answer comes last and would switch row 2 on again. In the order
    // of asking it comes first, when row 2 has already been switched off on screen. Neither may
    // undo what the user did.
    for (const answer of isLate ? answers.toReversed() : answers) {
      answer()
      await flushPromises()
      expect(table.list.value.map(({ status }) => status)).toEqual([0, 0])
    }
  }
})

test('a row that has moved up to the page before stays ticked', async () => {
  let ids = [1, 2, 3, 4, 5]
  const fetchPage: FetchPage = async ({ current, size }) =>
    page(ids.slice((current - 1) * size, current * size), ids.length)
  // The same must hold whether the table loads by itself or is renewed together with everything
  // shown.
  for (const read of ['load', 'renew'] as const) {
    ids = [1, 2, 3, 4, 5]
    const { result: table } = mountComposable(() => useTable(fetchPage, {}))
    table.pagination.pageSize = 2
    await table.load()
    table.rowSelection.onChange([1, 2])
    await table.onTableChange({ current: 2 })
    table.rowSelection.onChange([1, 2, 3, 4])
    // The pages change from 1, 2 and 3, 4 and 5 to 2, 3 and 4, 5. Row 3 leaves the page shown
    // without having been deleted, while row 1 is really gone.
    ids = [2, 3, 4, 5]
    await (read === 'load' ? table.load() : renewShown())
    expect(table.selectedKeys.value, read).toEqual([2, 3, 4])
  }
})

test('what was ticked while another query was on its way is not selected in its answer', async () => {
  const late = deferred<PageResult<Row>>()
  const fetchPage = vi.fn<FetchPage>(async () => page([1, 2]))
  const query = reactive<{ name?: string }>({})
  const { result: table } = mountComposable(() => useTable(fetchPage, query))
  await table.load()
  fetchPage.mockReturnValueOnce(late.promise)
  query.name = '乙'
  table.search()
  // Ticked on the old rows while the new answer is on its way. Only row 2 is in that answer, so
  // the tick on row 1 would select something the user can't see.
  table.rowSelection.onChange([1, 2])
  late.resolve(page([2, 7]))
  await flushPromises()
  expect(table.selectedKeys.value).toEqual([2])
})

test('a null that means "none" is an answer', async () => {
  const query = reactive({ period: 202601 })
  const { result: table } = mountComposable(() =>
    useUnpagedTable(async (): Promise<{ lines: Row[] } | null> => null, query, {
      // Has to cope with null itself, since `ifNull` lets it through as an answer.
      rows: (answer) => answer?.lines,
      ifNull: null,
    }),
  )
  await table.load()
  // The query counts as answered; without that, the table would go on showing an earlier one.
  expect(table.shownQuery.value).toEqual(query)
  expect(table.failed.value).toBe(false)
})

test('a tree comes whole, opens, follows the page’s own filter and is exported with its children', async () => {
  const fetchAll = vi.fn(async (_request: object) => ({
    sum: 9,
    nodes: [{ id: 1, children: rows(2) }, { id: 3 }],
  }))
  const hiddenId = ref(0)
  const { result: table } = mountComposable(() =>
    useUnpagedTable(
      fetchAll,
      { year: 2026 },
      {
        // Reads a ref of the page, so the rows follow `hiddenId` without another request.
        rows: ({ nodes }): Row[] => nodes.filter(({ id }) => id !== hiddenId.value),
        openLevels: Infinity,
      },
    ),
  )
  await table.load()
  expect(table.answer.value?.sum).toBe(9)
  // Row 1 alone has children, so it is the one that opens.
  expect(table.expandedKeys.value).toEqual([1])
  hiddenId.value = 3
  await table.exportAll([{ key: 'id' }])
  // Row 3 is hidden by now. The child follows its parent as a row of its own.
  expect(vi.mocked(exportExcel).mock.calls[0]![2]).toEqual([[1], [2]])
  // One request for the load, the filter and the export together.
  expect(fetchAll.mock.calls).toEqual([[{ year: 2026 }]])
})

// Each case gives a column and the cells that it must yield for the row with id 7. A rendered
// number stays a number, so that it can be summed; a rendered word replaces it, and a dash becomes
// an empty cell. A second line and `exportAs` add cells, while a hidden child of a group adds
// none.
test.each<[string, TableColumn<Row>, unknown[]]>([
  ['two lines', { dataIndex: 'id', below: () => 'W01' }, [7, 'W01']],
  ['a titled second line', { dataIndex: 'id', below: () => 'W01', belowTitle: '编码' }, [7, 'W01']],
  [
    'only the value of a titled second line that says more',
    { dataIndex: 'id', below: () => '负责人：林晓彤', belowTitle: '负责人', belowValue: () => '林晓彤' },
    [7, '林晓彤'],
  ],
  ['a formatted number', { dataIndex: 'id', render: (id: number) => `¥${id}.00` }, [7]],
  ['a word for a number', { dataIndex: 'id', render: () => h('b', '是') }, ['是']],
  ['a computed text', { key: 'own', render: (_, row) => `第 ${row.id} 号` }, ['第 7 号']],
  ['the dash of an empty cell', { dataIndex: 'status', render: () => '-' }, ['']],
  [
    'a column for each value',
    { key: 'id', exportAs: [{ key: 'id' }, { exportValue: () => '个' }] },
    [7, '个'],
  ],
  ['a group', { title: '期初', children: [{ dataIndex: 'id' }, { key: 'id', hidden: true }] }, [7]],
])('an export holds what is shown: %s', async (_, column, cells) => {
  const { result: table } = mountComposable(() => useTable(async () => page([7])))
  await table.exportAll([column])
  expect(vi.mocked(exportExcel).mock.calls[0]![2]).toEqual([cells])
})

/**
 * Two of these seven are left out of an export: the one with nothing but a title, and the actions.
 */
const columns: TableColumn<Row>[] = [
  { key: 'id', title: '编号', width: 140 },
  { dataIndex: 'status', title: '状态', dict: 'sys_status' },
  { dataIndex: ['partner', 'name'], title: '客户' },
  { dataIndex: 'tags', title: '标签' },
  { key: 'double', title: '两倍', exportValue: (row) => row.id * 2 },
  { title: '只有标题' },
  { key: 'action', title: '操作' },
]

test('an export writes every page of the query, with labels, paths and computed values', async () => {
  // The dictionary holds the value as text and the row as a number; they must match all the same.
  vi.mocked(getDictData).mockResolvedValue([{ value: '1', label: '启用' }])
  // At 500 rows a request, 1200 rows take three, the last of which brings 200.
  const all: Row[] = Array.from({ length: 1200 }, (_, index) => ({ id: index }))
  Object.assign(all[0]!, { status: 1, partner: { name: '华东' }, tags: ['新', '急'] })
  Object.assign(all[1]!, { status: 9, partner: null })
  const fetchPage = vi.fn(async ({ current, size }: Request) => ({
    records: all.slice((current - 1) * size, current * size),
    total: all.length,
  }))
  const router = testRouter()
  await router.push('/scm/purchase')
  const query = reactive({ name: 'a', range: ['2026-01-01', '2026-01-31'] })
  const params = ({ name, range }: typeof query) => ({ name, beginDate: range[0] })
  const { result: table } = mountComposable(() => useTable(fetchPage, query, { params }), router)
  await table.exportAll(columns)
  expect(fetchPage.mock.calls).toEqual(
    [1, 2, 3].map((current) => [{ current, size: 500, name: 'a', beginDate: '2026-01-01' }]),
  )
  const [name, header, cells] = vi.mocked(exportExcel).mock.calls[0]!
  // No name was passed to `exportAll`; on this address the file is named so.
  expect(name).toBe('采购订单')
  // A width of 140 comes out as 20, and a column without one gets 16.
  expect(header.map(({ title, width }) => [title, width])).toEqual([
    ['编号', 20],
    ['状态', 16],
    ['客户', 16],
    ['标签', 16],
    ['两倍', 16],
  ])
  expect(cells).toHaveLength(1200)
  // Status 9 isn't in the dictionary and stays as it is. A null partner and missing tags give
  // empty cells, but the computed 0 of the first row is kept.
  expect(cells.slice(0, 2)).toEqual([
    [0, '启用', '华东', '新、急', 0],
    [1, 9, '', '', 2],
  ])
})

test('an export stops after 10,000 rows and says so', async () => {
  const warning = vi.spyOn(message, 'warning')
  // Fills each page to whatever size is asked for and claims one row more than the limit.
  const fetchPage = vi.fn(async ({ size }: Request) => page(Array<number>(size).fill(1), 10_001))
  const { result: table } = mountComposable(() => useTable(fetchPage))
  await table.exportAll(columns.slice(0, 1), '全部')
  expect(vi.mocked(exportExcel).mock.calls[0]![2]).toHaveLength(10_000)
  expect(warning).toHaveBeenCalledWith(expect.stringContaining('10000'))
})

test('an export whose page cannot be read writes nothing', async () => {
  const { result: table } = mountComposable(() => useTable(() => Promise.reject(new Error('down'))))
  await expect(table.exportAll(columns.slice(0, 1))).rejects.toThrow('down')
  // An error must reach the caller without leaving a file that looks complete.
  expect(exportExcel).not.toHaveBeenCalled()
})

test('rows without an id are told apart by the key of their list, and a row without one is no other', async () => {
  let stored = ['CNY', 'EUR'].map((code) => ({ code, rate: 1 }))
  const open = async (key?: string) => {
    // Hands out copies, so a table's rows change through reading again and not because they share
    // objects with `stored`.
    const { result: table } = mountComposable(() =>
      useUnpagedTable(async () => stored.map((row) => ({ ...row }))),
    )
    if (key) table.takeRowKey(key)
    await table.load()
    return table.list.value
  }
  const [keyed, keyless] = [await open('code'), await open()]
  // The rates become 2 and 3, while the codes stay the same.
  stored = stored.map((row, at) => ({ ...row, rate: at + 2 }))
  await renewShown()
  expect(keyed).toEqual(stored)
  // Two rows without any key would both compare as undefined. Were they taken for the same record,
  // one could be overwritten with the other, so the codes must still be two and in order.
  expect(keyless.map(({ code }) => code)).toEqual(['CNY', 'EUR'])
})
