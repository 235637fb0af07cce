/*
 * Runs lookAt together with useTable, useLoader, useAction and useFormDrawer, with mocks standing
 * for the server. A case opens a page, takes a look at some records, then changes what the mocks
 * answer and compares the verdict of again() or state() with what the page shows. The look has to
 * be taken before the change, since it remembers the text of the records at that moment. The table
 * cases share `stored` through fetchPage, while the cases of a detail and of an open record bring
 * their own data.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { AxiosError } from 'axios'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { message } from '@/ui'
import { copyOf } from '@/utils/sameContent'
import { latest, showOwnChange } from '@/utils/stored'
import { lookAt } from './lookAt'
import { mountComposable } from './testing'
import { useAction } from './useAction'
import { useFormDrawer, type FormDrawer } from './useFormDrawer'
import { useLoader, type Loader } from './useLoader'
import { useTable } from './useTable'

interface Sheet {
  id: number
  hours: number
}

let stored: Sheet[]
/**
 * Copies the rows, so that what a page does to its own leaves `stored` alone. With a size of 10,
 * page 2 is slice(10, 20), which gives the ids 11 to 15 and a total of 15.
 */
const fetchPage = vi.fn(async ({ current, size }: { current: number; size: number }) => {
  const records = stored.slice((current - 1) * size, current * size).map((sheet) => ({ ...sheet }))
  return { records, total: stored.length }
})
/**
 * Puts a new row in place of the old one; an id that isn't stored changes nothing.
 */
const setHours = (changed: number, hours: number) =>
  (stored = stored.map((sheet) => (sheet.id === changed ? { ...sheet, hours } : sheet)))

beforeEach(() => {
  // Clears the counted calls but keeps what fetchPage does, as some tests count requests from
  // zero.
  vi.clearAllMocks()
  // Fifteen rows fill one page of 10 and leave 5 for a second, which the tests about other pages
  // need.
  stored = Array.from({ length: 15 }, (_, index) => ({ id: index + 1, hours: 6 }))
})

describe('the rows that a decision is about', () => {
  async function openList() {
    const { result: table } = mountComposable(() => useTable(fetchPage))
    // The table doesn't read by itself, so the first page is asked for here.
    await table.load()
    return table
  }

  test('are the same when only others have changed, and nothing moves when none has', async () => {
    const { list } = await openList()
    const before = list.value
    const look = lookAt(list.value.slice(0, 2))
    // An answer without news leaves the very same array in place, hence the comparison by
    // identity.
    expect([await look.again(), list.value === before]).toEqual(['same', true])
    setHours(3, 16)
    // Row 3 is outside the look, so its change doesn't count, yet the same reading brings its 16
    // onto the page.
    expect(await look.again()).toBe('same')
    expect(list.value[2]!.hours).toBe(16)
  })

  test('have changed or are gone, also for a dialog that still holds the old row', async () => {
    const { list } = await openList()
    const row = list.value[1]!
    const look = lookAt([row])
    setHours(2, 16)
    // The row taken before the change shows 16 as well, because it is brought up to date in place.
    // That is why a look compares remembered text: the object itself would equal itself.
    expect([await look.again(), row.hours, latest(row)]).toEqual(['changed', 16, { id: 2, hours: 16 }])
    stored = stored.filter(({ id }) => id !== 2)
    // Row 2 has also changed since the look, but a missing record is reported before any
    // difference.
    expect(await look.again()).toBe('gone')
  })

  test('are those that are left, once the user knows that some are gone', async () => {
    const { list } = await openList()
    const look = lookAt(list.value.slice(0, 2))
    stored = stored.filter(({ id }) => id !== 2)
    expect(await look.again()).toBe('gone')
    // The first look would go on saying that row 2 is gone; the new one keeps row 1 alone and
    // remembers it as it is now.
    const rest = look.anew()
    expect(await rest.again()).toBe('same')
    stored = stored.filter(({ id }) => id !== 1)
    // When no record is left, anew() keeps the missing ones. An empty look would have no state,
    // and again() would turn that into 'same'.
    expect([await rest.again(), await rest.anew().again()]).toEqual(['gone', 'gone'])
  })

  test('include ticked ones of other pages', async () => {
    const table = await openList()
    table.selectedKeys.value = [2]
    await table.onTableChange({ current: 2 })
    // Page 2 shows the ids 11 to 15, so the ticked row 2 comes from what was read earlier.
    const look = lookAt(table.selectedRows.value)
    expect(await look.again()).toBe('same')
    setHours(2, 16)
    // Reading page 2 again would not bring row 2, so it has to be looked for beyond the page on
    // show.
    expect(await look.again()).toBe('changed')
  })

  test('show on every page what was done to them', async () => {
    const table = await openList()
    table.selectedKeys.value = [2]
    await table.onTableChange({ current: 2 })
    setHours(2, 16)
    // This reads page 2, and the row ticked on page 1 must still come out with its new hours.
    await table.load()
    expect(table.selectedRows.value.map(({ hours }) => hours)).toEqual([16])
  })

  test('are ticked no more once a colleague has deleted them', async () => {
    const table = await openList()
    table.selectedKeys.value = [2, 3]
    await table.onTableChange({ current: 2 })
    stored = stored.filter(({ id }) => id !== 2)
    await table.load()
    // Row 3 isn't on page 2 either, but it is still stored and so stays ticked.
    expect(table.selectedKeys.value).toEqual([3])
  })

  test('give way to the page before, when the last one has emptied', async () => {
    const table = await openList()
    await table.onTableChange({ current: 2 })
    // With 10 rows left, page 2 is slice(10, 20) and empty, so the table falls back to page 1 and
    // its 10 rows.
    stored = stored.slice(0, 10)
    await lookAt([table.list.value[0]]).again()
    expect([table.pagination.current, table.list.value.length]).toEqual([1, 10])
  })

  test('may have moved to another page', async () => {
    const { list } = await openList()
    const look = lookAt([list.value[9]])
    // The new first row pushes id 10 from the end of page 1 to the start of page 2. It is found
    // there unchanged, so the move alone is no change.
    stored = [{ id: 99, hours: 6 }, ...stored]
    expect(await look.again()).toBe('same')
    setHours(10, 16)
    expect(await look.again()).toBe('changed')
  })

  test('are not searched for in all of a long list', async () => {
    stored = Array.from({ length: 5000 }, (_, index) => ({ id: index + 1, hours: 6 }))
    const { list } = await openList()
    const look = lookAt([list.value[0]])
    stored = stored.slice(1)
    // Leaves out the request that opened the list, so the 3 below is the cost of again() alone.
    // Going through all 4999 rows in pages of 10 would take 500.
    fetchPage.mockClear()
    expect([await look.again(), fetchPage.mock.calls.length]).toEqual(['gone', 3])
  })

  test('are known as the page has changed them after they were read again', async () => {
    const { list } = await openList()
    const row = list.value[0]!
    await lookAt([row]).again()
    // The last answer said 6; latest() has to follow what the page has written since, or a later
    // look would start from an outdated row.
    row.hours = 8
    expect(latest(row)?.hours).toBe(8)
  })

  test('are as the user knows them who has just switched one', async () => {
    const { list } = await openList()
    // The server adds an updateTime that the page didn't send. The user's own switch must not look
    // like somebody else's change because of it.
    stored = stored.map((sheet) => (sheet.id === 1 ? { ...sheet, hours: 0, updateTime: 'now' } : sheet))
    showOwnChange(list.value[0]!, { hours: 0 })
    await flushPromises()
    expect(await lookAt([list.value[0]]).again()).toBe('same')
  })

  test('are found though a search has failed since', async () => {
    const query = { keyword: '' }
    const { result: table } = mountComposable(() => useTable(fetchPage, query))
    await table.load()
    const look = lookAt([table.list.value[0]])
    // From here the query holds a keyword whose search fails, while the rows on show come from the
    // search before it. The rejection is for one call, so the reading in again() gets through.
    query.keyword = '张'
    fetchPage.mockRejectedValueOnce(new Error('offline'))
    await expect(table.load()).rejects.toThrow('offline')
    setHours(1, 16)
    expect(await look.again()).toBe('changed')
  })

  test('stay as they are while they hold input', async () => {
    // While the rows hold input, a new reading must not write over them: the server has 16 and the
    // row keeps its 6.
    const { result: table } = mountComposable(() => useTable(fetchPage, {}, { holdsInput: () => true }))
    await table.load()
    setHours(1, 16)
    await lookAt([table.list.value[0]]).again()
    expect(table.list.value[0]!.hours).toBe(6)
  })
})

/** An order with its lines, and its files in a panel below. */
async function openDetail() {
  // `order` and `files` play the server; the functions in `change` replace them, and the page
  // learns of it at its next reading.
  let order = { record: { id: 7, amount: 100 }, lines: [{ id: 1, qty: 5 }] }
  let files = ['a.pdf']
  const decide = vi.fn(async (id: number) => id)
  const Panel = defineComponent(() => {
    // The files are read in a component below the detail, so that a changed file counts as a
    // change of what is decided about.
    useLoader(async () => [...files], undefined, { shared: true })
    return () => null
  })
  // These three are filled during set-up, which mount() runs before it returns.
  let act!: (id: number) => Promise<unknown>
  let form!: FormDrawer
  let loader!: Loader<typeof order>
  mount(
    defineComponent(() => {
      // Comes first in the set-up, since a detail reaches the components below and what the same
      // set-up calls afterwards.
      loader = useLoader(async () => copyOf(order), undefined, { detail: true })
      act = useAction(decide, { decides: true })
      form = useFormDrawer({
        about: () => loader.data.value?.record,
        // The form depends on the amount alone, so other lines or files don't stand in its way.
        standsOn: ({ amount }: typeof order.record) => amount,
        emptyForm: () => ({}),
        create: () => decide(7),
      })
      return () => h(Panel)
    }),
  )
  // Waits for the answers of both loaders; look() needs the record to be there.
  await flushPromises()
  return {
    decide,
    act: () => act(7),
    form,
    // Names the record alone; lookAt adds the lines and files that are shown with it.
    look: () => lookAt([loader.data.value!.record]),
    change: {
      record: () => (order = { ...order, record: { id: 7, amount: 9500 } }),
      'a line': () => (order = { ...order, lines: [] }),
      'a file': () => (files = ['b.pdf']),
    },
  }
}

describe('what is decided in a detail', () => {
  test.each(['record', 'a line', 'a file'] as const)('is about %s, too', async (part) => {
    vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
    const detail = await openDetail()
    const look = detail.look()
    expect(await look.again()).toBe('same')
    detail.change[part]()
    await detail.act()
    // The action has read everything again and stopped before `decide`. The page is therefore up
    // to date, and state() sees the change without a request of its own.
    expect([detail.decide.mock.calls, look.state()]).toEqual([[], 'changed'])
    // Puts the clock 1000 ms ahead, so that the second try doesn't follow the first at once. It
    // goes through, as the change has been shown by then.
    vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000)
    await detail.act()
    expect(detail.decide).toHaveBeenCalledOnce()
  })
})

test('only what a form stands on must be as it was, where many work at one record', async () => {
  const warn = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { form, change, decide } = await openDetail()
  for (const part of ['a line', 'a file'] as const) {
    await form.openCreate()
    // Comes after the opening, because the form compares with what it found then.
    change[part]()
    await form.submit()
  }
  expect([decide.mock.calls.length, warn.mock.calls.length]).toEqual([2, 0])
  await form.openCreate()
  change.record()
  // The amount went from 100 to 9500, so this submit ends in a warning and `decide` stays at 2
  // calls. The next one passes, the user having been told.
  await form.submit()
  expect([decide.mock.calls.length, warn.mock.calls.length]).toEqual([2, 1])
  await form.submit()
  expect(decide).toHaveBeenCalledTimes(3)
})

describe('an open record', () => {
  async function openRecord() {
    const fetch = vi.fn(async (id: number) => ({ order: { id, amount: 100 } }))
    const { result: loader } = mountComposable(() => useLoader(fetch, 7, { shared: true }))
    await vi.waitFor(() => expect(loader.data.value).toBeDefined())
    return { fetch, loader }
  }

  test('is read alone, though its list lies behind it', async () => {
    const { fetch, loader } = await openRecord()
    await mountComposable(() => useTable(fetchPage)).result.load()
    const look = lookAt([loader.data.value?.order])
    fetch.mockResolvedValueOnce({ order: { id: 7, amount: 9500 } })
    expect(await look.again()).toBe('changed')
    // The one call of fetchPage is the load above: the list behind the record wasn't read for it.
    expect([loader.data.value?.order.amount, fetchPage.mock.calls.length]).toEqual([9500, 1])
  })

  test('is not meant by the button of a row that has the same id', async () => {
    await openRecord()
    const { result: table } = mountComposable(() => useTable(fetchPage))
    await table.load()
    // Index 6 is the row with id 7, the id of the open record. Just the table's data changes
    // below, so asking the record's loader would give 'same'.
    const look = lookAt([table.list.value[6]])
    setHours(7, 16)
    expect(await look.again()).toBe('changed')
  })

  test('is gone when the server says so, but stays while the server is away', async () => {
    const { fetch, loader } = await openRecord()
    const look = lookAt([loader.data.value])
    // A network fault says nothing about the record, so again() rejects and the page keeps the
    // amount of 100.
    fetch.mockRejectedValueOnce(new AxiosError('offline', 'ERR_NETWORK'))
    await expect(look.again()).rejects.toThrow('offline')
    expect(loader.data.value?.order.amount).toBe(100)
    // A 404 is an answer about the record itself and becomes 'gone' instead of a rejection.
    fetch.mockRejectedValueOnce(Object.assign(new Error('记录不存在'), { code: 404, handled: true }))
    expect(await look.again()).toBe('gone')
    expect(loader.failed.value).toBe(true)
  })

  test('is told from another one with the same id in the same answer', async () => {
    // The answer, its order and its delivery all have id 7, so an id can't tell them apart.
    // Between the two answers just `qty` differs, 5 and then 9.
    const parts = (qty: number) => ({ id: 7, order: { id: 7, amount: 100 }, deliveries: [{ id: 7, qty }] })
    const fetch = vi.fn(async () => parts(5))
    const { result: loader } = mountComposable(() => useLoader(fetch))
    await vi.waitFor(() => expect(loader.data.value).toBeDefined())
    const { order, deliveries } = loader.data.value!
    const looks = [lookAt([order]), lookAt(deliveries)]
    fetch.mockResolvedValueOnce(parts(9))
    expect(await looks[1]!.again()).toBe('changed')
    // The order came with the same answer as the delivery, so state() is enough here.
    expect(looks[0]!.state()).toBe('same')
  })
})
