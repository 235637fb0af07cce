/*
 * Checks that work on the phone is neither booked twice nor lost when an answer goes missing, a
 * colleague acts meanwhile, or codes arrive during a save. The API modules are mocked, and the
 * tests play the server: they change what the next read returns, then reject, hold back or resolve
 * the write. `open` mounts a sheet inside a scan page and returns helpers that scan codes and
 * press the last button. The order of these steps is the point of each test, since a read that
 * changes before or after a submit tells another story. Most assertions compare what was sent,
 * call by call, with the goods that were really handled.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { h, reactive, type Component } from 'vue'
import { getDelivery, pickDelivery } from '@/api/scm/delivery'
import { getOrder } from '@/api/scm/order'
import { createTradeDoc, getTradeDoc, listTradeDocs } from '@/api/scm/trade'
import {
  getStockCheck,
  getStockCheckSnapshot,
  updateStockCheck,
  type StockCheck,
  type StockCheckLine,
} from '@/api/wms/check'
import { confirmStockDoc, createStockDoc, getStockDoc } from '@/api/wms/doc'
import { listLocationOptions, suggestPutawayLocations } from '@/api/wms/location'
import { getMaterialByBarcode, listMaterialOptions } from '@/api/wms/material'
import { listStock, listStockSerials } from '@/api/wms/stock'
import { listWarehouseOptions } from '@/api/wms/warehouse'
import ScanPage from '@/components/wms/scan/ScanPage.vue'
import { useUserStore } from '@/stores/user'
import { message, modal } from '@/ui'
import { clearCache } from '@/utils/cache'
import CountSheet from './check/CountSheet.vue'
import PickSheet from './pick/PickSheet.vue'
import PutAway from './putaway/index.vue'
import ReceiveSheet from './receive/ReceiveSheet.vue'

vi.mock('@/api/scm/delivery')
vi.mock('@/api/scm/order')
vi.mock('@/api/scm/trade')
vi.mock('@/api/wms/check')
vi.mock('@/api/wms/doc')
vi.mock('@/api/wms/location')
vi.mock('@/api/wms/material')
vi.mock('@/api/wms/stock')
vi.mock('@/api/wms/warehouse')

/**
 * `id` and `materialId` are the same number, so a line can stand for an order item and for its
 * goods. With `serialEnabled` 1 the goods are handled by serial numbers instead of a quantity.
 */
const material = (id: number, serialEnabled = 0) => ({
  id,
  materialId: id,
  materialCode: `M${id}`,
  materialName: `料${id}`,
  unit: 'kg',
  serialEnabled,
})
/** The server has booked it, and the user never hears of it. */
const lost = () => Object.assign(new Error('504'), { handled: true, isOutcomeUnknown: true })

beforeEach(() => {
  clearCache()
  // The ids follow from the order: IN is 1 and A-01 is 2. Many expected `locationId` values below
  // rest on that.
  const places = ['IN', 'A-01'].map((code, index) => ({ id: index + 1, code, name: '' }))
  vi.mocked(listLocationOptions).mockResolvedValue(places)
  vi.mocked(suggestPutawayLocations).mockResolvedValue([])
  vi.mocked(listWarehouseOptions).mockResolvedValue([{ id: 1, code: 'W', name: 'W' }] as never)
  vi.mocked(getMaterialByBarcode).mockResolvedValue(null)
  vi.mocked(listMaterialOptions).mockResolvedValue([])
  useUserStore().$patch({ user: { nickname: '赵国强' }, perms: ['wms:transfer:confirm'] } as never)
  // Questions are answered with OK at once, unless a test puts its own reply in place, as
  // `openCount` does.
  vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => {
    void onOk?.()
    return () => undefined
  })
  // Only `performance` is faked. Promises and ordinary timers go on as usual, while the clock that
  // tells a double click stands still until a test moves it.
  vi.useFakeTimers({ toFake: ['performance'] })
  // Vitest runs a function that is returned from `beforeEach` after the test, which brings the
  // real clock back.
  return () => vi.useRealTimers()
})

function open(sheet: Component, given: object = {}) {
  const close = vi.fn()
  // The props are reactive and are read while the slot renders, so a test can hand the mounted
  // sheet a newer document by assigning to them.
  const props = reactive({ ...given, onClose: close })
  const wrapper = mount(ScanPage, {
    slots: { default: () => h(sheet, props) },
    attachTo: document.body,
    global: { config: { errorHandler: () => undefined } },
  })
  return {
    wrapper,
    close,
    props,
    // Each code is flushed before the next one goes out, so it is dealt with first, unless a test
    // holds its look-up back.
    async scan(...codes: string[]) {
      for (const code of codes) {
        // The box is looked up anew for each code, and the last one is taken, since the page may
        // hold more than one.
        wrapper.findAllComponents({ name: 'ScanBox' }).at(-1)!.vm.$emit('scan', code)
        await flushPromises()
      }
    },
    async submit() {
      // The last button in the page counts as the one that saves. A sheet that gains a button
      // after it would break these tests.
      await wrapper.findAll('button').at(-1)!.trigger('click')
      await flushPromises()
      // The next click is no double click.
      vi.advanceTimersByTime(500)
    },
  }
}

test('who has picked is not sent back with the goods', async () => {
  const pick = { id: 7, deliveryItemId: 5, locationId: 2, locationCode: 'A-01', batchNo: null, qty: 1 }
  const items = [{ ...material(3), id: 5, qty: 1 }]
  const delivery = { id: 9, deliveryNo: 'D9', warehouseId: 1, status: 'PENDING', items, picks: [pick] }
  vi.mocked(getDelivery).mockResolvedValue(delivery as never)
  vi.mocked(pickDelivery).mockRejectedValue(lost())
  const { close, scan, submit } = open(PickSheet, { delivery })
  await scan('A-01', 'M3')
  await submit()
  // The name is the nickname that `beforeEach` gives the user. The delivery found as PICKED is
  // thus their own work whose answer was lost, so the second submit reports success and sends
  // nothing.
  vi.mocked(getDelivery).mockResolvedValue({ ...delivery, status: 'PICKED', pickByName: '赵国强' } as never)
  const success = vi.spyOn(message, 'success')
  await submit()
  expect(pickDelivery).toHaveBeenCalledOnce()
  expect(success).toHaveBeenCalledExactlyOnceWith('拣货完成')
  expect(close).toHaveBeenCalledOnce()
})

test('what is scanned while a pick is saved is not dropped in silence', async () => {
  const pick = { id: 7, deliveryItemId: 5, locationId: 2, locationCode: 'A-01', batchNo: null, qty: 1 }
  const items = [{ ...material(3), id: 5, qty: 1 }]
  const delivery = { id: 9, deliveryNo: 'D9', warehouseId: 1, status: 'PENDING', items, picks: [pick] }
  vi.mocked(getDelivery).mockResolvedValue(delivery as never)
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const told = []
  // The first round scans nothing during the save and is the control: no warning. The second one
  // scans a piece too many.
  for (const extra of [[], ['M3']]) {
    let book!: () => void
    // The save stays open until `book` is called, which leaves room for a scan between the click
    // and the answer.
    vi.mocked(pickDelivery).mockReturnValueOnce(new Promise((resolve) => (book = () => resolve(null))))
    const { close, scan, submit } = open(PickSheet, { delivery })
    await scan('A-01', 'M3')
    await submit()
    await scan(...extra)
    book()
    await flushPromises()
    told.push([warning.mock.calls.length, close.mock.calls.length])
  }
  // Warnings add up over both rounds, whereas each round has its own `close`. So [1, 1] means one
  // warning in the second round, and that sheet closed once as well.
  expect(told).toEqual([
    [0, 1],
    [1, 1],
  ])
})

test.each(['at once', 'only with the next goods'])(
  'what is received is seen %s, and not received again',
  async (seen) => {
    // `doneQty` concerns M3 alone. With 1 of 1 done nothing of it is left to receive, while M4 is
    // still open.
    const order = (doneQty: number) => {
      const items = [3, 4].map((id) => ({ ...material(id), qty: 1, doneQty: id === 3 ? doneQty : 0 }))
      return { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
    }
    vi.mocked(getOrder).mockResolvedValue(order(0) as never)
    vi.mocked(createTradeDoc)
      .mockReset()
      .mockImplementationOnce(async () => {
        // The order changes before the error is thrown: the receipt is booked, and only its answer
        // is lost.
        vi.mocked(getOrder).mockResolvedValue(order(1) as never)
        throw lost()
      })
    const { props, scan, submit } = open(ReceiveSheet, { order: order(0) })
    await scan('M3')
    await submit()
    // Here the sheet learns of the booking through its props. In the other case it still holds the
    // old order and finds out from `getOrder` when M4 is submitted.
    if (seen === 'at once') Object.assign(props, { order: order(1) })
    await scan('M4')
    await submit()
    const received = vi
      .mocked(createTradeDoc)
      .mock.calls.map(([, { items }]) => items.map((item) => item.orderItemId))
    // Two calls with one item each: had the lost receipt gone unrecognised, 3 would turn up in the
    // second call again.
    expect(received).toEqual([[3], [4]])
  },
)

test('what is received is recognised among the receipts of colleagues, and a total typed since holds it', async () => {
  const order = (doneQty: number) => {
    const items = [{ ...material(3), qty: 20, doneQty }]
    return { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
  }
  useUserStore().$patch({ user: { id: 1 }, perms: ['scm:purchaseIn:list'] } as never)
  // An earlier receipt of the same user with the same quantity. It must not be taken for the one
  // whose answer is lost.
  const receipts = [{ id: 5, createBy: 1, qty: 5 }]
  vi.mocked(listTradeDocs).mockImplementation(async () => ({ records: receipts, total: 1 }) as never)
  vi.mocked(getTradeDoc).mockImplementation(async (_, id) => {
    const { qty } = receipts.find((each) => each.id === id)!
    return { items: [{ orderItemId: 3, qty }] } as never
  })
  vi.mocked(getOrder).mockResolvedValue(order(5) as never)
  vi.mocked(createTradeDoc)
    .mockReset()
    .mockRejectedValueOnce(lost())
    .mockImplementationOnce(async () => {
      // The second try is booked as receipt 6, together with 2 pieces of a colleague in receipt 7.
      // The order goes from 5 to 5 + 5 + 2 = 12, so the total alone doesn't tell whose goods they
      // are.
      receipts.unshift({ id: 7, createBy: 2, qty: 2 }, { id: 6, createBy: 1, qty: 5 })
      vi.mocked(getOrder).mockResolvedValue(order(12) as never)
      throw lost()
    })
    .mockResolvedValue(8)
  const { wrapper, submit } = open(ReceiveSheet, { order: order(5) })
  const qty = wrapper.get('[role=spinbutton]')
  await qty.setValue('5')
  // The first one has never arrived, and what was booked before is another.
  await submit()
  await submit()
  // The 8 is the total that the user has received, including the 5 that are booked by now.
  await qty.setValue('8')
  // What the colleague has received is seen first.
  await submit()
  await submit()
  const sent = vi.mocked(createTradeDoc).mock.calls.map(([, { items }]) => items.map((item) => item.qty))
  // The first 5 didn't arrive and is sent again. Of the 8 typed later, 5 are held by receipt 6, so
  // 3 remain. The submit that first shows the colleague's pieces sends nothing, which is why four
  // clicks make three calls.
  expect(sent).toEqual([[5], [5], [3]])
})

// What is booked is 5 in both rows. Typing 3 afterwards is a correction that comes too late, and
// the user is warned to check the receipt; typing 5 again agrees with it and is a plain success.
test.each([
  ['3', 'warning', '已按上一次提交的内容入库，之后的更正没有计入，请核对入库单'],
  ['5', 'success', '已入库'],
] as const)(
  'who types %s after the answer for 5 was lost hears what is booked',
  async (typed, kind, text) => {
    const order = (doneQty: number) => {
      const items = [{ ...material(3), qty: 20, doneQty }]
      return { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
    }
    vi.mocked(getOrder).mockResolvedValue(order(0) as never)
    vi.mocked(createTradeDoc)
      .mockReset()
      .mockImplementationOnce(async () => {
        vi.mocked(getOrder).mockResolvedValue(order(5) as never)
        throw lost()
      })
    const { wrapper, submit, close } = open(ReceiveSheet, { order: order(0) })
    await wrapper.get('[role=spinbutton]').setValue('5')
    await submit()
    await wrapper.get('[role=spinbutton]').setValue(typed)
    // Earlier calls are cleared, so only what the second submit says is counted.
    const told = vi.spyOn(message, kind).mockClear()
    await submit()
    expect(told).toHaveBeenCalledExactlyOnceWith(text)
    expect(createTradeDoc).toHaveBeenCalledOnce()
    expect(close).toHaveBeenCalledOnce()
  },
)

test('a last shelf without goods stops a receipt: each may hold those of the next', async () => {
  const items = [3, 4].map((id) => ({ ...material(id), qty: 20, doneQty: 0 }))
  const order = { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
  vi.mocked(getOrder).mockResolvedValue(order as never)
  vi.mocked(createTradeDoc).mockReset().mockResolvedValue(1)
  const { scan, submit } = open(ReceiveSheet, { order })
  // The codes can be read in two ways: shelf before goods puts M4 in IN and M3 in A-01, goods
  // before shelf puts M4 in A-01 and M3 in IN. The IN at the end has no goods after it, so the
  // first submit sends nothing.
  await scan('IN', 'M4', 'A-01', 'M3', 'IN')
  await submit()
  expect(createTradeDoc).not.toHaveBeenCalled()
  await scan('M4')
  await submit()
  const [, { items: booked }] = vi.mocked(createTradeDoc).mock.calls[0]!
  // With M4 scanned once more, shelf before goods holds: M3 goes to A-01, which is 2, and M4 to
  // IN, which is 1.
  expect(booked.map(({ locationId }) => locationId)).toEqual([2, 1])
})

// Each row gives the codes, the shelves the server proposes, how many submits are stopped, and the
// shelves booked for M3 and M4. A single proposal is enough for one of the goods only: M4 in the
// first row, where M3 has been given A-01, and M3 in the last, where M4 stays without a shelf.
test.each([
  [
    'stops once when others got theirs by the next scan',
    ['M3', 'A-01', 'M4'],
    [{ locationId: 1 }],
    1,
    [2, 1],
  ],
  ['stops once, too, when none is proposed', ['M3', 'A-01', 'M4'], [], 1, [2, null]],
  ['goes on when nobody scans shelves', ['M3', 'M4'], [{ locationId: 1 }], 0, [1, null]],
])('a receipt of goods without a shelf %s', async (_, codes, proposals, stops, places) => {
  vi.mocked(suggestPutawayLocations).mockResolvedValue(proposals)
  const items = [3, 4].map((id) => ({ ...material(id), qty: 20, doneQty: 0 }))
  const order = { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
  vi.mocked(getOrder).mockResolvedValue(order as never)
  vi.mocked(createTradeDoc).mockReset().mockResolvedValue(1)
  const { scan, submit } = open(ReceiveSheet, { order })
  await scan(...codes)
  // Each expected stop uses up one click. The submit after the loop is the first that may book.
  for (let stop = 0; stop < stops; stop++) await submit()
  expect(createTradeDoc).not.toHaveBeenCalled()
  await submit()
  const [, { items: booked }] = vi.mocked(createTradeDoc).mock.calls[0]!
  expect(booked.map(({ locationId }) => locationId)).toEqual(places)
})

test('what turns out to be refused after a click is seen before anything is saved', async () => {
  const items = [{ ...material(3), qty: 20, doneQty: 0 }]
  const order = { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
  vi.mocked(getOrder).mockResolvedValue(order as never)
  vi.mocked(createTradeDoc).mockReset().mockResolvedValue(1)
  const { scan, submit } = open(ReceiveSheet, { order })
  await scan('M3')
  let answer!: (hit: null) => void
  // The look-up is held back, so the click comes while it is still unknown whether the code means
  // anything.
  vi.mocked(getMaterialByBarcode).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  // The code has a letter O in place of the zero, so it is no known shelf.
  await scan('A-O1')
  await submit()
  answer(null)
  await flushPromises()
  expect(createTradeDoc).not.toHaveBeenCalled()
  await scan('A-01')
  // The clock is faked, so the second between the two scans of A-01 passes only because it is
  // moved here.
  vi.advanceTimersByTime(1000)
  await scan('A-01')
  await submit()
  // Scanning the shelf twice leaves the goods at one piece, in A-01.
  expect(vi.mocked(createTradeDoc).mock.calls[0]![1].items).toMatchObject([{ qty: 1, locationId: 2 }])
})

test('what is put away is not moved again, and what was scanned beside it stays', async () => {
  const stock = (qty: number) => {
    const records = [material(3), material(4, 1)].map((each) => ({ ...each, qty, frozenQty: 0 }))
    return { records, total: 2 } as never
  }
  vi.mocked(listStock).mockResolvedValue(stock(10))
  vi.mocked(listStockSerials).mockResolvedValue(['S1', 'S2'])
  vi.mocked(createStockDoc).mockResolvedValue(42)
  vi.mocked(confirmStockDoc)
    .mockImplementationOnce(async () => {
      // The stock falls to 4 before the answer is lost. A sheet that took the move for failed
      // would find 4 pieces of M3 to move once more.
      vi.mocked(listStock).mockResolvedValue(stock(4))
      throw lost()
    })
    .mockResolvedValue(false)
  const { wrapper, scan, submit } = open(PutAway)
  wrapper.getComponent({ name: 'WarehouseSelect' }).vm.$emit('update:value', 1)
  await flushPromises()
  // A-01 follows M3 and is its target alone. M4 with S1 and S2 has none yet, so it is left out of
  // the first document.
  await scan('IN', 'M4', 'S1', 'S2', 'M3', 'A-01')
  // The items are read when the document is asked for and not now, as nothing has been created
  // yet. The server thus shows exactly what was sent, as DONE.
  vi.mocked(getStockDoc).mockImplementation(async () => {
    const { items } = vi.mocked(createStockDoc).mock.calls[0]![1]
    return { status: 'DONE', items } as never
  })
  await submit()
  await scan('M4', 'A-01')
  await submit()
  const moved = vi
    .mocked(createStockDoc)
    .mock.calls.map(([, { items }]) =>
      items.map(({ materialId, qty, serialNos }) => `${materialId}: ${serialNos ?? qty}`),
    )
  // M3 is moved once. M4 goes second, with both serial numbers that were scanned before the first
  // submit, although only its own code and the shelf are scanned again.
  expect(moved).toEqual([['3: 10'], ['4: S1,S2']])
})

test('serial numbers that are scanned while others are put away belong to the same goods', async () => {
  const stock = (qty: number) =>
    ({
      records: [{ ...material(4, 1), warehouseId: 1, locationId: 1, qty, frozenQty: 0 }],
      total: 1,
    }) as never
  vi.mocked(listStock).mockResolvedValue(stock(2))
  vi.mocked(listStockSerials).mockResolvedValue(['S1', 'S2'])
  vi.mocked(createStockDoc).mockReset().mockResolvedValue(42)
  let confirm!: (inApproval: boolean) => void
  vi.mocked(confirmStockDoc)
    .mockReset()
    .mockReturnValueOnce(new Promise((resolve) => (confirm = resolve)))
    .mockResolvedValue(false)
  const { wrapper, scan, submit } = open(PutAway)
  wrapper.getComponent({ name: 'WarehouseSelect' }).vm.$emit('update:value', 1)
  await flushPromises()
  await scan('IN', 'M4', 'S1', 'A-01')
  await submit()
  // M4 isn't scanned again: S2 has to find its goods although their line is being saved.
  await scan('S2', 'A-01')
  // The stock falls to the one piece that is left before the first move is answered, so S2 is
  // checked against what remains.
  vi.mocked(listStock).mockResolvedValue(stock(1))
  confirm(false)
  await flushPromises()
  await submit()
  const moved = vi
    .mocked(createStockDoc)
    .mock.calls.map(([, { items }]) => items.map((item) => item.serialNos))
  expect(moved).toEqual([['S1'], ['S2']])
})

test('goods that a colleague has just received are looked at before they are received again', async () => {
  const order = (doneQty: number) => {
    const items = [{ ...material(3), qty: 10, doneQty }]
    return { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
  }
  vi.mocked(createTradeDoc).mockReset().mockResolvedValue(1)
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { scan, submit } = open(ReceiveSheet, { order: order(0) })
  await scan('M3')
  // The colleague's 4 pieces are booked after the scan and before the click, so only the read on
  // submit can show them.
  vi.mocked(getOrder).mockResolvedValue(order(4) as never)
  await submit()
  // The first click warns and sends nothing. The second, with nothing new on the order, books.
  expect([vi.mocked(createTradeDoc).mock.calls, warning.mock.calls.length]).toEqual([[], 1])
  await submit()
  expect(createTradeDoc).toHaveBeenCalledOnce()
})

test('work that a colleague has finished opens no sheet', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  // The names in these documents differ from the user's nickname, so the finished work is somebody
  // else's. Each sheet closes itself with a warning instead of a success.
  const picked = { id: 9, deliveryNo: 'D9', status: 'PICKED', pickByName: '方敏', items: [], picks: [] }
  const counted = { id: 9, docNo: 'C9', status: 'DONE', confirmByName: '方敏', warehouseId: 1, items: [] }
  const received = { id: 9, orderNo: 'PO9', status: 'COMPLETED', items: [] }
  const sheets = [
    open(PickSheet, { delivery: picked }),
    open(CountSheet, { check: counted }),
    open(ReceiveSheet, { order: received }),
  ]
  expect(sheets.map(({ close }) => close.mock.calls.length)).toEqual([1, 1, 1])
  expect(warning).toHaveBeenCalledTimes(3)
})

/** A shelf with four pieces of each, of which some leave by `take`. */
function openCount() {
  // The current book quantities by position, apart from those in `saved`. A save copies them into
  // the document, so a `take` after it makes the snapshot differ from the document until the next
  // save.
  const books = [4, 4]
  const place = { locationId: 2, locationCode: 'A-01', actualQty: null }
  const saved = { id: 9, docNo: 'C9', status: 'DRAFT', warehouseId: 1 } as StockCheck
  const book = (items: object[]) =>
    (saved.items = items.map((line, at) => ({ ...line, bookQty: books[at] }) as StockCheckLine))
  book([material(3), material(4, 1)].map((line) => ({ ...line, ...place })))
  // Each read gets a copy. Otherwise the sheet could change the server's document without saving
  // it.
  vi.mocked(getStockCheck).mockImplementation(async () => structuredClone(saved))
  vi.mocked(getStockCheckSnapshot).mockImplementation(async () =>
    saved.items.map((line, at) => ({ ...line, bookQty: books[at]! })),
  )
  vi.mocked(updateStockCheck).mockImplementation(async (_, { items }) => {
    // Lines are matched by position, so this server relies on the sheet sending the items in the
    // order it got them.
    book(items.map((line, at) => ({ ...saved.items[at], ...line })))
    return null as never
  })
  const ask = vi.spyOn(modal, 'confirm')
  const reply = (answer: 'onOk' | 'onCancel', meanwhile?: () => Promise<unknown>) =>
    ask.mockImplementation((question) => {
      // `meanwhile` runs while the question is open, and the answer is given only when it has
      // finished.
      void Promise.resolve(meanwhile?.()).then(question[answer])
      return () => undefined
    })
  // Cancelling means that the goods are counted again; OK saves the counts as they stand.
  reply('onCancel')
  return {
    ...open(CountSheet, { check: structuredClone(saved) }),
    // A negative quantity puts pieces back.
    take: (at = 0, qty = 1) => void (books[at]! -= qty),
    reply,
    asked: () => ask.mock.calls.length,
    counts: () => saved.items.map(({ actualQty, serialNos }) => serialNos ?? actualQty),
  }
}

test.each([
  ['fewer goods', ['M3', 'M3', 'M3'], [3, null]],
  ['as many goods as before', ['M3', 'M3', 'M3', 'M3'], [4, null]],
  ['the pieces that are left', ['M4', 'S1', 'S2', 'S3'], [null, 'S1,S2,S3']],
])(
  'who counts again on the phone finds %s, and is not asked about them once more',
  async (_, again, found) => {
    const isGoods = again[0] === 'M3'
    const { scan, submit, take, asked, counts } = openCount()
    // The four pieces match the books until one is taken below, so it is the movement that raises
    // the question, not a wrong count.
    await scan('A-01', ...(isGoods ? ['M3', 'M3', 'M3', 'M3'] : ['M4', 'S1', 'S2', 'S3', 'S4']))
    take(isGoods ? 0 : 1)
    await submit()
    // What isn't counted again stays, and is asked about.
    await submit()
    expect([asked(), counts()]).toEqual([2, [null, null]])
    await scan(...again)
    await submit()
    // The first new scan replaces the old count: three more M3 give 3, not 4 + 3 = 7. For serial
    // numbers M4 only picks the line, and S1 is what empties the old list. Even 4 against a book
    // of 3 is saved without a question, as the movement has been seen already.
    expect([asked(), counts()]).toEqual([2, found])
  },
)

test('what is to be counted again stays so, although the next question is about something else', async () => {
  const { scan, submit, take, asked, counts } = openCount()
  await scan('A-01', 'M3', 'M3', 'M3', 'M4', 'S1', 'S2', 'S3')
  take()
  await submit()
  // The piece of M3 comes back and one of M4 leaves, so the second question is about M4 alone. M3
  // has still to be counted anew.
  take(0, -1)
  take(1)
  await submit()
  await scan('M4', 'S1', 'S2', 'M3', 'M3', 'M3')
  await submit()
  // M3 begins again at 1 and ends at 3; added to the old count it would be 6. M4 loses S3, which
  // isn't scanned again.
  expect([asked(), counts()]).toEqual([2, [3, 'S1,S2']])
})

test('what is scanned, moved or saved while the question is read is not lost in it', async () => {
  const { scan, submit, take, reply, asked, counts } = openCount()
  await scan('A-01', 'M3', 'M3')
  take()
  // This piece brings the old count to 3 while the question is open. The three scanned after it
  // are a new count, so the end is 3 and not 6.
  reply('onCancel', async () => void scan('M3'))
  await submit()
  await scan('M3', 'M3', 'M3')
  take()
  reply('onOk', async () => {
    // The third question must pass without another movement, or each answer would raise the next
    // question.
    if (asked() > 2) return
    take()
    // The colleague reads the document and saves it with serial numbers for M4. They have to
    // survive the save of this counter, who has touched only M3.
    const { items, ...check } = await getStockCheck(9)
    items[1]!.serialNos = 'S1,S2'
    await updateStockCheck(9, { ...check, items } as never)
  })
  await submit()
  // One question before the recount, one for the next piece taken, and a third for the piece that
  // left while the second was read.
  expect([asked(), counts()]).toEqual([3, [3, 'S1,S2']])
})

test('scans add up on the phone until a count is made again, and after it is saved', async () => {
  const { wrapper, scan, submit, take, reply, asked, counts } = openCount()
  await scan('A-01', 'M3')
  await submit()
  // The saved count goes on: 1 + 1 = 2.
  await scan('A-01', 'M3')
  take()
  await submit()
  // After a cancelled question the counter saves the 2 after all. Saving ends the wait for a new
  // count, so the next scan makes 3 instead of starting at 1.
  reply('onOk')
  await submit()
  await scan('A-01', 'M3')
  await submit()
  expect([asked(), counts()]).toEqual([2, [3, null]])

  reply('onCancel')
  take()
  await submit()
  // The same figure typed again is a new count.
  await wrapper.get('input[role=spinbutton]').setValue('3')
  await submit()
  expect([asked(), counts()]).toEqual([3, [3, null]])
})

test('what a colleague has put away is looked at before the rest is moved', async () => {
  const stock = (qty: number) => ({ records: [{ ...material(3), qty, frozenQty: 0 }], total: 1 }) as never
  vi.mocked(listStock).mockResolvedValue(stock(10))
  vi.mocked(createStockDoc).mockReset().mockResolvedValue(42)
  vi.mocked(confirmStockDoc).mockReset().mockResolvedValue(false)
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { wrapper, scan, submit } = open(PutAway)
  wrapper.getComponent({ name: 'WarehouseSelect' }).vm.$emit('update:value', 1)
  await flushPromises()
  await scan('IN', 'M3', 'A-01')
  // Six pieces leave after the goods were scanned. The first click shows that and moves nothing;
  // the second moves the 4 that are left, not the 10 seen at first.
  vi.mocked(listStock).mockResolvedValue(stock(4))
  await submit()
  expect([vi.mocked(createStockDoc).mock.calls, warning.mock.calls.length]).toEqual([[], 1])
  await submit()
  expect(vi.mocked(createStockDoc).mock.lastCall![1].items).toMatchObject([{ materialId: 3, qty: 4 }])
})

test.each(['at once', 'after a try that never arrived'])(
  'what is scanned while a receipt is saved %s counts for what the order still has open',
  async (saved) => {
    const order = (doneQty: number) => {
      const items = [3, 4].map((id) => ({ ...material(id), qty: 10, doneQty: id === 3 ? doneQty : 0 }))
      return { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
    }
    vi.mocked(getOrder).mockResolvedValue(order(0) as never)
    const { scan, submit, close } = open(ReceiveSheet, { order: order(0) })
    await scan('M3')
    vi.mocked(createTradeDoc).mockReset()
    if (saved !== 'at once') {
      // The order still has nothing done after this error, so the try didn't arrive and has to be
      // sent again.
      vi.mocked(createTradeDoc).mockRejectedValueOnce(lost())
      await submit()
    }
    let book!: (id: number) => void
    vi.mocked(createTradeDoc)
      .mockReset()
      .mockReturnValueOnce(new Promise((resolve) => (book = resolve)))
      .mockResolvedValue(2)
    await submit()
    // These come too late for the running save. They must wait for the next one, measured against
    // the 9 pieces of M3 that are still open then.
    await scan('M3', 'M4', 'M4')
    vi.mocked(getOrder).mockResolvedValue(order(1) as never)
    book(1)
    await flushPromises()
    expect(close).not.toHaveBeenCalled()
    await submit()
    const sent = vi.mocked(createTradeDoc).mock.calls.map(([, { items }]) => items.map(({ qty }) => qty))
    // The saved piece isn't sent again: the second call holds the one M3 and the two M4 scanned
    // meanwhile. The sheet closes only after that call.
    expect([sent, close.mock.calls.length]).toEqual([[[1], [1, 2]], 1])
  },
)

test('what is scanned while the last goods of an order are booked is not dropped in silence', async () => {
  const order = { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1 }
  const items = [{ ...material(3), qty: 1, doneQty: 0 }]
  vi.mocked(getOrder).mockResolvedValue({ ...order, items } as never)
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { scan, submit, close } = open(ReceiveSheet, { order: { ...order, items } })
  await scan('M3')
  let book!: (id: number) => void
  vi.mocked(createTradeDoc)
    .mockReset()
    .mockReturnValueOnce(new Promise((resolve) => (book = resolve)))
  await submit()
  // The order is for one piece, and that is being booked. The second has nowhere to go, so the
  // sheet closes with a warning about it.
  await scan('M3')
  book(1)
  await flushPromises()
  expect([warning.mock.calls.length, close.mock.calls.length]).toEqual([1, 1])
})

/**
 * Two slots with the same goods, 5 in each, so the code M3 alone doesn't tell which card is meant.
 */
const slots = [1, 2].map((id) => ({
  id,
  deliveryItemId: 5,
  locationId: id,
  locationCode: `A-0${id}`,
  qty: 5,
}))
const work = { id: 9, warehouseId: 1, items: slots.map((slot) => ({ ...material(3), ...slot })) }
/**
 * Both slots are picks for item 5, whose 10 pieces they share.
 */
const delivery = { ...work, status: 'PENDING', items: [{ ...material(3), id: 5, qty: 10 }], picks: slots }
// The expected pairs are the two cards in order. The first gets the scan, as it was the tapped one
// when the code came in, and the second is the current one afterwards. The 2 in the last row is
// the id of A-01 among the mocked locations.
test.each([
  ['counted', CountSheet, { check: { ...work, status: 'DRAFT' } }, ['M3'], 'actualQty', [1, null]],
  ['picked', PickSheet, { delivery }, ['M3'], 'picked', [1, 0]],
  [
    'received',
    ReceiveSheet,
    { order: { ...work, status: 'PARTIAL' } },
    ['M3', 'A-01'],
    'locationId',
    [2, null],
  ],
])(
  'what is %s belongs where it was scanned, although another card is tapped before its code is looked up',
  async (_, sheet, props, codes, field, expected) => {
    const { wrapper, scan } = open(sheet, props)
    const cards = wrapper.findAllComponents({ name: 'ScanLine' })
    await cards[0]!.trigger('click')
    let answer!: (hit: null) => void
    vi.mocked(getMaterialByBarcode).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    // In the row with two codes, A-01 has to wait behind M3, whose look-up is open. It must still
    // reach the first card after the tap on the second.
    await scan(...codes)
    await cards[1]!.trigger('click')
    answer(null)
    await flushPromises()
    expect(cards.map((card) => card.props('line')[field])).toEqual(expected)
    expect(cards.map((card) => card.props('current'))).toEqual([false, true])
  },
)

test('after a refused save, somebody is still where they were, and not at the line at fault', async () => {
  vi.mocked(getDelivery).mockResolvedValue(delivery as never)
  const { wrapper, scan, submit } = open(PickSheet, { delivery })
  await scan('A-01')
  await submit()
  const cards = wrapper.findAllComponents({ name: 'ScanLine' })
  // Nothing was picked, so the refused save marks the first card as the line at fault.
  expect(cards.map((card) => card.props('current'))).toEqual([true, false])
  await scan('M3')
  // A-01 has the id 2 among the mocked locations, which is the location of the second slot. The
  // piece is therefore picked there, although the first card is marked.
  expect(cards.map((card) => card.props('line').picked)).toEqual([0, 1])
})
