/*
 * Plays through what happens when somebody else changes a record between its being read and its
 * being saved or decided on. The tests keep what is stored apart from what a form, row or question
 * was given, change the stored side, and then submit or confirm. The usual expectation is that the
 * first attempt sends nothing and brings the news onto the screen, so that only the next one
 * counts. The drawers share one `update` mock, whose recorded calls show whether anything was
 * sent.
 */
import { flushPromises } from '@vue/test-utils'
import { AxiosError } from 'axios'
import { beforeEach, expect, test, vi } from 'vitest'
import { message, modal } from '@/ui'
import { noteSource } from '@/utils/stored'
import { deferred, mountComposable } from './testing'
import { useAction } from './useAction'
import { useFormDrawer } from './useFormDrawer'
import { useLoader } from './useLoader'
import { useTable } from './useTable'

interface Row {
  id: number
  name: string
  price: number
}
/**
 * The id is optional because the same form serves a new record, which has none yet, and an opened
 * one.
 */
type Form = Omit<Row, 'id'> & { id?: number }

const emptyForm = (): Form => ({ name: '', price: 0 })
const update = vi.fn<(id: number, payload: object) => Promise<unknown>>(async () => undefined)

beforeEach(() => {
  // Clears the recorded calls but keeps the implementations, so `update` still resolves by default
  // while each test counts its calls from zero.
  vi.clearAllMocks()
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  vi.spyOn(message, 'success').mockReturnValue(undefined as never)
})

/** What a page has read, and others may change. */
function shownRecord(first: Row) {
  // Both start as the same object. A test plays the colleague by assigning another object to
  // `now`, while `given` stays what the page was handed. The assignment must go through `record`,
  // because the source reads `record.now` at the moment it is asked.
  const record = { given: first, now: first }
  noteSource(first, { renew: async () => true, now: () => record.now })
  return record
}

test('what was typed stays when the server is away right after it had news', async () => {
  const fetch = vi.fn(async () => ({ id: 4, name: '甲', price: 1 }))
  const { result: drawer } = mountComposable(() =>
    useFormDrawer<Form, Row, object>({ emptyForm, fetch, update }),
  )
  await drawer.openEdit({ id: 4 } as Row)
  drawer.form.value.price = 9
  // Two answers are queued in this order: first a new name, then a lost connection. The form must
  // end with the name from the first and the typed price 9, so the failure may neither close the
  // drawer nor bring back what was there before.
  fetch.mockResolvedValueOnce({ id: 4, name: '乙', price: 1 })
  fetch.mockRejectedValueOnce(new AxiosError('down', 'ERR_NETWORK', { method: 'get' } as never))
  await drawer.submit()
  await drawer.renew().catch(() => undefined)
  expect([drawer.open.value, drawer.form.value]).toEqual([true, { id: 4, name: '乙', price: 9 }])
})

test('a blank at the end of a stored text is nobody’s change', async () => {
  // The blank at the end matters. If its loss in the form counted as typing, the name would seem
  // changed on both sides and the drawer would have to ask. Only the price is typed here, so the
  // new name is simply taken over.
  const record = shownRecord({ id: 7, name: '触摸屏 ', price: 1 })
  const question = vi.spyOn(modal, 'confirm').mockReturnValue(() => undefined)
  const { result: drawer } = mountComposable(() => useFormDrawer<Form, Row, object>({ emptyForm, update }))
  await drawer.openEdit(record.given)
  drawer.form.value.price = 9
  record.now = { ...record.given, name: '显示屏' }
  // Not awaited, since a question would never be answered by this mock and the submit could hang.
  // Flushing lets the assertion fail instead of the test timing out.
  void drawer.submit()
  await flushPromises()
  expect(question).not.toHaveBeenCalled()
  expect(drawer.form.value).toEqual({ id: 7, name: '显示屏', price: 9 })
})

test('after a refused payment, another amount is seen before it is paid', async () => {
  const record = shownRecord({ id: 7, name: '12 月', price: 182331 })
  const { result: drawer } = mountComposable(() =>
    useFormDrawer<{ accountId: number }, Row, object>({
      decides: true,
      emptyForm: () => ({ accountId: 3 }),
      // The form takes nothing from the record, so the amount to be paid is not among its fields.
      // A changed price must be noticed on the record itself.
      toForm: () => ({}),
      update,
    }),
  )
  await drawer.openEdit(record.given)
  update.mockRejectedValueOnce(Object.assign(new Error('余额不足'), { code: 400, handled: true }))
  await expect(drawer.submit()).rejects.toThrow('余额不足')
  record.now = { ...record.given, price: 201831 }
  await drawer.submit()
  // The one call is the refused payment. The second submit met 201831 where 182331 had been shown
  // and sent nothing; the third is made with the new amount in view and goes out.
  expect(update).toHaveBeenCalledTimes(1)
  await drawer.submit()
  expect(update).toHaveBeenCalledTimes(2)
})

test('what a decision proposes follows the record, what was typed stays, and both are seen first', async () => {
  const record = shownRecord({ id: 7, name: '计划', price: 100 })
  const fetch = vi.fn(async () => ({ taken: 10 }))
  const { result: drawer } = mountComposable(() =>
    useFormDrawer<{ qty: number; remark: string }, Row & { taken?: number }, object>({
      decides: true,
      emptyForm: () => ({ qty: 0, remark: '' }),
      fetch,
      // The proposal is computed from both sources: 100 - 10 = 90 on opening, and 60 - 25 = 35
      // once the record and the fetched detail have both moved. The quantity was not typed, so it
      // follows; the remark was typed, so it stays.
      toForm: ({ price, taken = 0 }) => ({ qty: price - taken }),
      update,
    }),
  )
  await drawer.openEdit(record.given)
  drawer.form.value.remark = '先做一半'
  record.now = { ...record.given, price: 60 }
  fetch.mockResolvedValue({ taken: 25 })
  await drawer.submit()
  expect([update.mock.calls, drawer.form.value]).toEqual([[], { id: 7, qty: 35, remark: '先做一半' }])
  await drawer.submit()
  // The id travels as the first argument and is not repeated in the payload, although the form
  // holds it.
  expect(update).toHaveBeenCalledWith(7, { qty: 35, remark: '先做一半' })
})

test.each(['审核？', { title: '删除？', okType: 'danger' as const }])(
  'a question goes when the record has changed, and the next one counts: %o',
  async (confirm) => {
    const record = shownRecord({ id: 7, name: '订单', price: 100 })
    const warning = vi.spyOn(message, 'warning')
    const call = vi.fn(async (order: Row) => order.price)
    const withdraw = vi.fn()
    const dialog = vi.spyOn(modal, 'confirm').mockReturnValue(withdraw)
    // The plain question needs `decides` to have its record read again. The dialog with the red
    // button does without it, because useAction weighs a removal by itself.
    const act = useAction(call, { confirm, ...(confirm === '审核？' && { decides: true }) })
    void act(record.given)
    await flushPromises()
    record.now = { ...record.given, price: 9500 }
    await expect(dialog.mock.lastCall![0].onOk!()).rejects.toMatchObject({ handled: true })
    expect([withdraw, warning, call].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0])
    // The mocked `withdraw` only counts, so the test cancels by hand to settle the first attempt.
    // Without this and the flush, the next `act` would join the attempt that is still open and ask
    // nothing new.
    dialog.mock.lastCall![0].onCancel!()
    await flushPromises()
    void act(record.given)
    await dialog.mock.lastCall![0].onOk!()
    expect(call).toHaveBeenCalledOnce()
  },
)

test.each([
  ['while its list is loading', false, 1],
  ['when the change has taken it out of the list’s filter', true, 1],
  ['when that has emptied the last page', true, 2],
])('a row is saved onto what is stored, also %s', async (_case, isFiltered, page) => {
  let stored: Row = { id: 1, name: '甲', price: 204 }
  let answer = Promise.resolve()
  const query: { price?: number } = {}
  // Fills the pages before the row: none for page 1, ten rows with the ids 100 to 109 for page 2.
  // There the stored row stands alone on the last page, which is empty once the row leaves the
  // filter. The copies keep the price 204 and so still match it.
  const before = Array.from({ length: 10 * (page - 1) }, (_, index) => ({ ...stored, id: 100 + index }))
  const fetchPage = async ({ price, current, size }: { price?: number; current: number; size: number }) => {
    // What is found is fixed before the wait, as a server reads before a slow answer arrives. With
    // the filter at 204 and the stored price at 99, only the rows before it are left.
    const all = price && price !== stored.price ? before : [...before, { ...stored }]
    await answer
    return { records: all.slice((current - 1) * size, current * size), total: all.length }
  }
  const { result } = mountComposable(() => ({
    table: useTable(fetchPage, query),
    drawer: useFormDrawer<Form, Row, object>({ emptyForm, update }),
  }))
  if (isFiltered) query.price = 204
  Object.assign(result.table.pagination, { current: page, pageSize: 10 })
  await result.table.load()
  const [row] = result.table.list.value
  stored = { ...stored, price: 99 }
  const slow = deferred<void>()
  // In the first case a reload is already under way when the drawer opens on the old row, and it
  // ends only at `slow.resolve()`, after the submit has begun. In the filtered cases nothing waits
  // for `slow`.
  if (!isFiltered) {
    answer = slow.promise
    void result.table.load()
  }
  await result.drawer.openEdit(row!)
  result.drawer.form.value.name = '乙'
  const saved = result.drawer.submit()
  await flushPromises()
  slow.resolve()
  await saved
  expect([update.mock.calls, result.drawer.form.value]).toEqual([[], { id: 1, name: '乙', price: 99 }])
})

test('a record whose page could not read it again is read before it is saved', async () => {
  let stored: Row = { id: 1, name: '甲', price: 204 }
  const fetch = vi.fn(async () => ({ ...stored }))
  const { result } = mountComposable(() => ({
    page: useLoader(fetch),
    drawer: useFormDrawer<Form, Row, object>({ emptyForm, update }),
  }))
  await flushPromises()
  await result.drawer.openEdit(result.page.data.value!)
  result.drawer.form.value.name = '乙'
  // The reload fails before the price changes, so the page still holds 204 and has no news to
  // offer. The submit itself has to find the 99.
  fetch.mockRejectedValueOnce(Object.assign(new Error('down'), { handled: true }))
  await result.page.reload()
  stored = { ...stored, price: 99 }
  await result.drawer.submit()
  expect([update.mock.calls, result.drawer.form.value]).toEqual([[], { id: 1, name: '乙', price: 99 }])
})

test('a late failure leaves the next form alone', async () => {
  const rest = deferred<void>()
  const { result: drawer } = mountComposable(() =>
    useFormDrawer<Form, Row, object>({
      emptyForm,
      create: async () => 1,
      update,
      saveRest: () => rest.promise,
    }),
  )
  await drawer.openCreate({ name: 'A' })
  // The catch is attached at once, because the rejection comes later and the test cares only about
  // the form that is open by then.
  const saved = drawer.submit().catch(() => undefined)
  // Lets `create` finish, so that the submit is waiting in `saveRest` when the form for B opens.
  await flushPromises()
  await drawer.openCreate({ name: 'B' })
  rest.reject(Object.assign(new Error('no'), { handled: true }))
  await saved
  expect([drawer.form.value, drawer.isEdit.value]).toEqual([{ name: 'B', price: 0 }, false])
})

test.each([
  ['opens no form when a colleague has finished it', { status: 'DONE' }, false],
  ['opens when only its list has another word for it', { status: 'LATE' }, true],
])('a document %s', async (_case, listed, isOpen) => {
  const row = { id: 7, name: 'PO-7', price: 1, status: 'DRAFT' }
  const record = shownRecord(row)
  // The change arrives only when the row is read again, not before. The detail says DONE in both
  // cases; the list either agrees with it or says LATE, and that difference alone must not keep
  // the form shut.
  const renewed = vi.fn(async () => ((record.now = { ...row, ...listed }), true))
  noteSource(row, { renew: renewed, now: () => record.now })
  const warning = vi.spyOn(message, 'warning')
  const { result: drawer } = mountComposable(() =>
    useFormDrawer<Form, Row, object>({
      emptyForm,
      fetch: async () => ({ ...row, status: 'DONE' }),
      update,
    }),
  )
  await drawer.openEdit(row)
  expect(drawer.open.value).toBe(isOpen)
  expect(warning.mock.calls).toEqual(isOpen ? [] : [['PO-7 刚刚被他人处理，已更新为最新。']])
})

test.each(['a decision', 'something new about it'])(
  '%s is offered no more once a colleague has dealt with the record',
  async (kind) => {
    const record = shownRecord({ id: 7, name: 'PO-7', price: 1 })
    const warning = vi.spyOn(message, 'warning')
    // Answers each question with a cancel before the dialog function has even returned, so a
    // drawer with typed text stays open.
    const question = vi.spyOn(modal, 'confirm').mockImplementation(({ onCancel }) => {
      void onCancel?.()
      return () => undefined
    })
    const emptyForm = () => ({ reason: '' })
    const { result: drawer } = mountComposable(() =>
      kind === 'a decision'
        ? useFormDrawer<{ reason: string }, Row, object>({ decides: true, emptyForm, update })
        : useFormDrawer<{ reason: string }, Row, object>({
            about: () => record.given,
            emptyForm,
            // Goes through `update` as well, so the one assertion at the end covers both kinds of
            // drawer.
            create: async (payload) => update(7, payload),
          }),
    )
    for (const reason of ['', '已核对']) {
      // Changes the given object itself and points `now` at it, so each round starts with nothing
      // to report. The new object assigned further down then differs by its status.
      record.now = Object.assign(record.given, { status: 'DRAFT' })
      await (kind === 'a decision' ? drawer.openEdit(record.given) : drawer.openCreate())
      drawer.form.value.reason = reason
      record.now = { ...record.given, status: 'DONE' } as Row
      await drawer.submit()
      await flushPromises()
      // With nothing typed the drawer closes without asking. With a reason typed it asks once and,
      // after the cancel, stays open and is no longer saving.
      expect([drawer.open.value, drawer.saving.value, question.mock.calls.length]).toEqual(
        reason ? [true, false, 1] : [false, false, 0],
      )
    }
    expect(update).not.toHaveBeenCalled()
    expect(warning.mock.lastCall).toEqual(['PO-7 刚刚被他人处理，已更新为最新。'])
  },
)

test('figures that keep moving stop no question that stands on something else', async () => {
  const record = shownRecord({ id: 7, name: '设计', price: 1 })
  const call = vi.fn(async (task: Row) => task.id)
  const dialog = vi.spyOn(modal, 'confirm').mockReturnValue(() => undefined)
  // The question rests on the name alone, so the price going from 1 to 2 leaves it valid and the
  // yes runs the call.
  const standsOn = ({ name }: Row) => name
  void useAction(call, { confirm: { title: '删除？', okType: 'danger' }, standsOn })(record.given)
  record.now = { ...record.given, price: 2 }
  await dialog.mock.lastCall![0].onOk!()
  expect(call).toHaveBeenCalledOnce()
})

test('what was refused is not stored, so taking it back undoes nobody’s change', async () => {
  const record = shownRecord({ id: 7, name: '订单', price: 100 })
  const { result: drawer } = mountComposable(() => useFormDrawer<Form, Row, object>({ emptyForm, update }))
  await drawer.openEdit(record.given)
  drawer.form.value.price = 900
  update.mockRejectedValueOnce(Object.assign(new Error('价格过高'), { code: 400, handled: true }))
  await expect(drawer.submit()).rejects.toThrow('价格过高')
  record.now = { ...record.given, price: 900 }
  // The price goes back to the 100 that was first read, so it is no change by this user. Had the
  // refused 900 been taken for the stored value, 100 would count as typed and overwrite the
  // colleague's 900.
  Object.assign(drawer.form.value, { price: 100, name: '新订单' })
  await drawer.submit()
  expect(update).toHaveBeenCalledOnce()
  expect(drawer.form.value).toMatchObject({ price: 900, name: '新订单' })
})

test('in a long list, what nobody has seen is neither overwritten nor decided', async () => {
  const stored = Array.from({ length: 1200 }, (_, index): Row => ({ id: index + 1, name: '甲', price: 5 }))
  stored[1190]!.price = 1
  const query: { price?: number } = {}
  const fetchPage = async ({ price, current, size }: typeof query & { current: number; size: number }) => {
    // Hands out copies, so that a later change to `stored` does not reach the rows already on the
    // screen.
    const found = stored.filter((row) => !price || row.price === price).map((row) => ({ ...row }))
    return { records: found.slice((current - 1) * size, current * size), total: found.length }
  }
  const call = vi.fn(async (rows: Row[]) => rows)
  const { table, drawer, act } = mountComposable(() => ({
    table: useTable<Row, object, typeof query>(fetchPage as never, query),
    drawer: useFormDrawer<Form, Row, object>({ emptyForm, update }),
    act: useAction(call, { decides: true }),
  })).result

  table.pagination.pageSize = 100
  await table.onTableChange({ current: 9 })
  table.rowSelection.onChange([850])
  await table.onTableChange({ current: 1 })
  // Row 850 was ticked on page 9, which holds 801 to 900, while page 1 is now shown. Its change is
  // nowhere in sight, so the call must not run on the ticked copy.
  stored[849]!.price = 9999
  await act(table.selectedRows.value)
  expect(call).not.toHaveBeenCalled()

  query.price = 1
  table.search()
  await flushPromises()
  await drawer.openEdit(table.list.value[0]!)
  drawer.form.value.name = '乙'
  // The row with id 1191 leaves the filter for price 1, and without the filter it stands far down
  // the list. The drawer must ask before it saves over a price that nobody has seen.
  stored[1190]!.price = 7
  const question = vi.spyOn(modal, 'confirm').mockReturnValue(() => undefined)
  void drawer.submit()
  // Waits for the question rather than flushing once, since the search for the row may take
  // several reads.
  await vi.waitFor(() => expect(question).toHaveBeenCalledOnce())
  expect(update).not.toHaveBeenCalled()
})
