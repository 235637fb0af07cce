/*
 * Tests the trade form from its plain conversions up to the composables that load an order, price
 * the lines and add gifts. The API modules are mocked, so each test decides what the server
 * answers and, with `deferred`, in which order. Composables that watch the form are mounted on the
 * same reactive object that the test changes, and the test then waits for promises or moves fake
 * timers before it looks at the result.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { getOrder, listOrders, type Order } from '@/api/scm/order'
import { getDefaultPrices, type DefaultPrice } from '@/api/scm/pricing'
import { previewPromotions, type PromotionGift } from '@/api/scm/promotion'
import { getTradeDoc, type TradeDoc } from '@/api/scm/trade'
import { listStock, type StockRow } from '@/api/wms/stock'
import type { MaterialSelectEvent } from '@/components/wms/MaterialSelect.vue'
import { deferred, mountComposable } from '@/composables/testing'
import { modal } from '@/ui'
import { zonedDate } from '@/utils/date'
import { renewShown } from '@/utils/stored'
import {
  emptyTradeForm,
  linesFromOrder,
  moveToWarehouse,
  newTradeLine,
  splitOf,
  toTradePayload,
  tradeLineAmount,
  type TradeForm,
} from './tradeForm'
import { useTradeLines } from './useTradeLines'
import { useTradePromotions } from './useTradePromotions'
import { useTradeSource } from './useTradeSource'

// Vitest lifts these calls above the imports, so the composables get the mocked modules too.
vi.mock('@/api/scm/order')
vi.mock('@/api/scm/pricing')
vi.mock('@/api/scm/promotion')
vi.mock('@/api/scm/trade')
vi.mock('@/api/wms/stock')
// Runs after a failed test as well, so fake timers can't leak from the gift tests into the next
// one.
afterEach(() => vi.useRealTimers())

/**
 * The first line has 10 - 4 + 1 = 7 open and 4 - 1 = 3 to take back. The second has nothing left
 * either way, so it must yield no line.
 */
const order = {
  id: 5,
  currency: 'USD',
  warehouseId: 1,
  items: [
    { id: 1, materialId: 7, price: 2, qty: 10, doneQty: 4, returnQty: 1, replenishQty: 1 },
    { id: 2, materialId: 8, price: 3, qty: 5, doneQty: 5, returnQty: 5, replenishQty: 0 },
  ],
} as Order

/**
 * A new reactive form for each call, without an order and with one unpriced line. It has to be
 * reactive for the watchers to notice what a test changes.
 */
const directForm = () =>
  reactive<TradeForm>({
    ...emptyTradeForm(),
    partnerId: 1,
    warehouseId: 2,
    items: [newTradeLine({ materialId: 7, qty: 1 })],
  })

test("lines are what the order has open or can take back, priced in the order's currency", () => {
  // `toMatchObject` compares the length of arrays too, so this also proves that the finished
  // second line is left out.
  expect(linesFromOrder('purchaseIn', order)).toMatchObject([{ orderItemId: 1, qty: 7, limit: 7 }])
  // The receipt's price of 14 differs from the order's 2 on purpose: the return must take batch
  // and location from the receipt, but the price from the order.
  const receipt = {
    items: [1, 2].map((orderItemId) => ({ orderItemId, price: 14, batchNo: 'B1', locationId: 5 })),
  } as TradeDoc
  expect(linesFromOrder('purchaseReturn', order, receipt)).toMatchObject([
    { qty: undefined, limit: 3, price: 2, batchNo: 'B1', slot: '5|B1' },
  ])
})

test('a return after too much was received is worth what was received', () => {
  // 12 were received on an order for 10. Returning all 12 must give the 120 received, not the
  // ordered amount of 100.
  const item = { id: 1, price: 10, qty: 10, amount: 100, doneQty: 12, doneAmount: 120 }
  const [line] = linesFromOrder('purchaseReturn', { ...order, items: [item] } as Order)
  expect(tradeLineAmount({ ...line!, qty: 12 })).toBe(120)
})

test('with an order only its lines are named; without one the terms travel', () => {
  const head = { warehouseId: 1, bizDate: '2026-01-02', remark: '急' }
  const headTerms = { partnerId: 3, salesmanId: 4, wholeDiscount: 5 }
  const goods = {
    locationId: 6,
    batchNo: 'B7',
    productionDate: '2026-01-08',
    expiryDate: '2027-01-09',
    qty: 10,
    serialNos: 'SN1,SN2',
  }
  const lineTerms = { materialId: 11, price: 12, taxRate: 13, gift: true }
  const line = newTradeLine({ ...goods, ...lineTerms, orderItemId: 14, warehouseId: 15 })
  // The copy with quantity 0 must not reach the payload, which is why a single item is expected
  // below.
  const items = [line, { ...line, qty: 0 }]
  const form: TradeForm = { ...head, ...headTerms, replenish: true, items }
  // A direct document sends partner, prices and the line's warehouse, but neither the order's line
  // nor `replenish`, although the form has both set.
  expect(toTradePayload('salesOut', form, true)).toEqual({
    ...head,
    ...headTerms,
    orderId: null,
    replenish: null,
    items: [{ ...goods, ...lineTerms, orderItemId: null, warehouseId: 15 }],
  })
  expect(toTradePayload('salesOut', { ...form, wholeDiscount: 0 }, true).wholeDiscount).toBeNull()
  // With an order it is the other way round: the terms and the material become null, the order's
  // line identifies the goods, and `replenish` travels as 1.
  expect(toTradePayload('salesReturn', { ...form, orderId: 16 }, false)).toEqual({
    ...head,
    partnerId: null,
    salesmanId: null,
    wholeDiscount: null,
    orderId: 16,
    replenish: 1,
    items: [
      {
        ...goods,
        materialId: null,
        price: null,
        taxRate: null,
        gift: null,
        orderItemId: 14,
        warehouseId: null,
      },
    ],
  })
})

test('the order chosen last wins, and a warehouse that is set stays', async () => {
  const late = deferred<Order>()
  // The first request stays open until the second has been answered, so the answer for order 4
  // comes too late.
  vi.mocked(getOrder).mockReturnValueOnce(late.promise).mockResolvedValueOnce(order)
  const form = ref(directForm())
  const source = useTradeSource('purchaseIn', form, () => [])
  const first = source.choose(4)
  await source.choose(5)
  late.resolve({ ...order, id: 4 })
  await first
  // Order 5 stays, and so does the form's warehouse 2, although the order names warehouse 1.
  expect(form.value).toMatchObject({ orderId: 5, warehouseId: 2 })
})

test('after a wrong order, the right one is found, and its goods go to its own warehouse', async () => {
  const listed = vi.mocked(listOrders).mockResolvedValue({ records: [], total: 0 } as never)
  const of = (partnerId: number, warehouseId?: number) =>
    ({ ...order, id: partnerId, partnerId, warehouseId }) as Order
  const form = ref<TradeForm>({ ...emptyTradeForm() })
  const source = useTradeSource('purchaseIn', form, () => [])
  // Each step follows on the one before. The third order has no warehouse, so that of the second
  // must not remain; null takes the partner away again.
  const steps = [
    [of(3, 2), { partnerId: 3, warehouseId: 2 }],
    [of(4, 1), { partnerId: 4, warehouseId: 1 }],
    [of(5), { partnerId: 5, warehouseId: undefined }],
    [null, { partnerId: undefined, orderId: null }],
  ] as const
  for (const [chosen, expected] of steps) {
    if (chosen) vi.mocked(getOrder).mockResolvedValue(chosen)
    await source.choose(chosen?.id ?? null)
    expect(form.value).toMatchObject(expected)
    await source.find('PO')
    // The partner came with the chosen order, so it must not narrow the search for another one.
    expect(listed.mock.lastCall).toMatchObject(['purchase', { partnerId: undefined }])
  }
  // A partner set by hand, on the other hand, does narrow the search.
  form.value.partnerId = 6
  await source.find('PO')
  expect(listed.mock.lastCall).toMatchObject(['purchase', { partnerId: 6 }])
})

// Location 5 belongs to the receipt's warehouse 3. The lot can be taken over only when the form
// ends up there; with warehouse 9 chosen before, the slot stays empty.
test.each([
  ['the receipt is in no other', undefined, '5|B1'],
  ['another one was chosen before', 9, undefined],
])("a return takes its receipt's lot from the warehouse: %s", async (_, warehouseId, slot) => {
  const receipt = { orderId: 5, warehouseId: 3, items: [{ orderItemId: 1, batchNo: 'B1', locationId: 5 }] }
  vi.mocked(getTradeDoc).mockResolvedValue(receipt as TradeDoc)
  vi.mocked(getOrder).mockResolvedValue(order)
  const form = ref<TradeForm>({ ...emptyTradeForm(), warehouseId })
  const source = useTradeSource('purchaseReturn', form, () => [])
  // Mounted beside the source, since its watchers also react when the source fills in warehouse
  // and lines.
  mountComposable(() => useTradeLines({ kind: 'purchaseReturn', form: form.value, lineWarehouse: false }))
  await source.choose(7)
  await flushPromises()
  expect(form.value).toMatchObject({ warehouseId: warehouseId ?? 3, items: [{ slot }] })
})

test('what goes back to a closed order is not replaced, also when it was closed meanwhile', async () => {
  vi.mocked(getOrder).mockResolvedValue(order)
  const form = ref<TradeForm>({ ...emptyTradeForm(), replenish: true })
  const source = useTradeSource('salesReturn', form, () => [])
  Object.assign(form.value, await source.start({ orderId: 5 }, Promise.resolve()))
  // True means that nothing has changed since the order was read.
  expect(await source.renewOpenLines()).toBe(true)
  // Only the status differs now; that alone must count as a change and switch `replenish` off.
  vi.mocked(getOrder).mockResolvedValue({ ...order, status: 'CLOSED' })
  expect(await source.renewOpenLines()).toBe(false)
  expect(form.value.replenish).toBe(false)
})

test('what others have booked meanwhile is shown, beside what was typed', async () => {
  vi.mocked(getOrder).mockResolvedValue(order)
  const form = ref(directForm())
  const source = useTradeSource('purchaseIn', form, () => [])
  await source.choose(5)
  form.value.items[0]!.qty = 3
  expect(await source.renewOpenLines()).toBe(true)
  // With 7 done the limit falls to 10 - 7 + 1 = 4, while the typed quantity of 3 has to survive
  // the renewal.
  vi.mocked(getOrder).mockResolvedValue({ ...order, items: [{ ...order.items[0]!, doneQty: 7 }] })
  expect(await source.renewOpenLines()).toBe(false)
  expect(form.value.items).toMatchObject([{ limit: 4, qty: 3 }])
  // The limit is already 4 from the step before, so it is the new price alone that makes the
  // answer false.
  vi.mocked(getOrder).mockResolvedValue({ ...order, items: [{ ...order.items[0]!, doneQty: 7, price: 99 }] })
  expect(await source.renewOpenLines()).toBe(false)
  expect(form.value.items).toMatchObject([{ price: 99, qty: 3 }])
})

test('typed lines are asked about before another source replaces them', async () => {
  vi.mocked(getOrder).mockResolvedValue(order)
  // Answers each question with cancel, as if the user wanted to keep the lines.
  const ask = vi.spyOn(modal, 'confirm').mockImplementation(({ onCancel }) => onCancel?.())
  const form = ref(directForm())
  const source = useTradeSource('purchaseIn', form, () => [newTradeLine()])
  Object.assign(form.value, await source.start({}, Promise.resolve()))
  mountComposable(() => useTradeLines({ kind: 'purchaseIn', form: form.value, lineWarehouse: false }))
  // Changing the partner is not typing in the lines, so the choice that follows must go through
  // without a question.
  form.value.partnerId = 9
  await flushPromises()
  await source.choose(5)
  expect(ask).not.toHaveBeenCalled()
  // From here on there is something to lose: dropping the order asks once, and the cancel keeps
  // both order 5 and the 6.
  form.value.items[0]!.qty = 6
  await source.choose(null)
  expect(form.value).toMatchObject({ orderId: 5, items: [{ qty: 6 }] })
  expect(ask).toHaveBeenCalledOnce()
})

test('neither an older price nor any later one replaces what counts', async () => {
  // Handed out in the order of the requests, so that the test can answer them in another order.
  const answers = [0, 1, 2].map(() => deferred<DefaultPrice[]>())
  for (const { promise } of answers) vi.mocked(getDefaultPrices).mockReturnValueOnce(promise)
  async function answer(index: number, price: number) {
    answers[index]!.resolve([{ materialId: 7, price, taxRate: null, source: 'RETAIL' }])
    await flushPromises()
  }
  const form = directForm()
  const line = form.items[0]!
  const { result: lines } = mountComposable(() =>
    useTradeLines({ kind: 'salesOut', form, lineWarehouse: false }),
  )
  const { calls } = vi.mocked(getDefaultPrices).mock
  // Counted after mounting, so that calls made by earlier tests don't matter.
  const before = calls.length
  // Two changes in quick succession must end in a single request, for the last quantity of 10.
  lines.setQty(line, 1)
  lines.setQty(line, 10)
  await vi.waitFor(() => expect(calls).toHaveLength(before + 1))
  lines.setQty(line, 100)
  await vi.waitFor(() => expect(calls).toHaveLength(before + 2))
  expect(calls.slice(before).map(([{ qtys }]) => qtys)).toEqual([[10], [100]])
  // The answer for 100 arrives before the older one for 10, whose price of 9 must then be ignored.
  await answer(1, 8)
  await answer(0, 9)
  expect(line.price).toBe(8)

  form.partnerId = 2
  await flushPromises()
  // Typed while the new partner's price is still awaited; the 6 that arrives afterwards must not
  // replace it.
  lines.setPrice(line, 7.5)
  await answer(2, 6)
  expect(line.price).toBe(7.5)
})

test('the prices of a direct document follow its date', async () => {
  const form = directForm()
  mountComposable(() => useTradeLines({ kind: 'salesOut', form, lineWarehouse: false }))
  // The price depends on the date asked for, so 12 can appear only if the change of date leads to
  // a new request.
  vi.mocked(getDefaultPrices).mockImplementation(async ({ date }) => [
    { materialId: 7, price: date === '2026-07-01' ? 12 : 10, taxRate: null, source: 'RETAIL' },
  ])
  for (const [date, price] of [
    ['2026-06-30', 10],
    ['2026-07-01', 12],
  ] as const) {
    form.bizDate = date
    await flushPromises()
    expect(form.items[0]!.price).toBe(price)
  }
})

test("another partner's direct delivery has neither the price nor the tax rate of the first", async () => {
  const form = directForm()
  mountComposable(() => useTradeLines({ kind: 'salesOut', form, lineWarehouse: false }))
  const change = async (partnerId: number, price: number | null, taxRate: number | null) => {
    vi.mocked(getDefaultPrices).mockResolvedValue([{ materialId: 7, price, taxRate, source: null }])
    form.partnerId = partnerId
    await flushPromises()
    return form.items[0]
  }
  expect(await change(2, 12, 6)).toMatchObject({ price: 12, taxRate: 6 })
  // Without a tax rate in the answer the line returns to 13 and doesn't keep the 6 of partner 2.
  // Likewise, partner 4 has no price, which clears the 10.
  expect(await change(3, 10, null)).toMatchObject({ price: 10, taxRate: 13 })
  expect(await change(4, null, null)).toMatchObject({ price: null, taxRate: 13 })
})

test('a price goes with its material, and stays when it was typed before any, which gives only its tax rate', async () => {
  vi.mocked(getDefaultPrices).mockResolvedValue([{ materialId: 7, price: 5, taxRate: 9, source: 'RETAIL' }])
  const form = directForm()
  form.items = [newTradeLine()]
  const line = form.items[0]!
  const { result: lines } = mountComposable(() =>
    useTradeLines({ kind: 'purchaseIn', form, lineWarehouse: false }),
  )
  // Typed before there is a material: choosing one keeps this price over the offered 5 and takes
  // only the tax rate.
  lines.setPrice(line, 9)
  await lines.setMaterial(line, { id: 7, label: 'M7' } as MaterialSelectEvent)
  expect(line).toMatchObject({ price: 9, taxRate: 9 })
  // The mocked answer still speaks of material 7 only, so nothing is offered for 8, and the price
  // typed for the former material must go.
  await lines.setMaterial(line, { id: 8, label: 'M8' } as MaterialSelectEvent)
  expect(line.price).toBeNull()
})

// Incoming goods keep their numbers whichever warehouse they go to; outgoing ones were picked from
// the stock of the former warehouse. The location is cleared for all four kinds.
test.each([
  ['purchaseIn', 'SN1,SN2'],
  ['salesReturn', 'SN1,SN2'],
  ['salesOut', undefined],
  ['purchaseReturn', undefined],
] as const)('another warehouse leaves a %s the serial numbers %s', (kind, serialNos) => {
  const form = directForm()
  Object.assign(form.items[0]!, { locationId: 3, serialNos: 'SN1,SN2' })
  moveToWarehouse(kind, form, 4, false)
  expect(form.items[0]).toMatchObject({ locationId: null, serialNos })
})

test('gifts are taken from what expires first, keep their split while the total holds, and go with direct mode', async () => {
  // Fakes the clock as well as the timers, so the expiry dates below and the check for past days
  // go by the same time.
  vi.useFakeTimers()
  const row = (batchNo: string, days: number, qty: number) =>
    ({
      batchNo,
      qty,
      frozenQty: 0,
      expiryDate: zonedDate().add(days, 'day').format('YYYY-MM-DD'),
    }) as StockRow
  vi.mocked(listStock).mockResolvedValue({
    records: [row('late', 90, 3), row('old', -1, 5), row('soon', 9, 6)],
    total: 3,
  })
  const form = directForm()
  const applies = ref(true)
  mountComposable(() =>
    useTradePromotions(
      () => form,
      () => applies.value,
    ),
  )
  // Changing the price of the bought line brings about a new preview, and the 600 ms let the pause
  // before it run out. Each quantity is a separate gift of material 9; the answer lists the gift
  // lines as batch and quantity.
  async function reprice(price: number, ...qtys: number[]) {
    const gifts = qtys.map((qty) => ({ materialId: 9, qty }) as PromotionGift)
    vi.mocked(previewPromotions).mockResolvedValue({ lines: [], gifts, discountAmount: 0 })
    form.items[0]!.price = price
    await vi.advanceTimersByTimeAsync(600)
    return form.items.slice(1).map(({ batchNo, qty }) => `${batchNo ?? '-'} ${qty}`)
  }

  // 4 + 6 are merged to 10: 6 from the batch that expires first, 3 from the later one, and 1
  // without a batch. The expired batch is passed over despite its 5.
  expect(await reprice(1, 4, 6)).toEqual(['soon 6', 'late 3', '- 1'])
  // The user's split still adds up to 5 + 3 + 1 + 1 = 10, so a new preview with the same total
  // leaves it alone. A gift of 2 no longer fits and is allocated afresh.
  form.items[1]!.qty = 5
  form.items.push({ ...splitOf(form.items[1]!), qty: 1 })
  expect(await reprice(2, 10)).toEqual(['soon 5', 'late 3', '- 1', '- 1'])
  expect(await reprice(3, 2)).toEqual(['soon 2'])
  form.warehouseId = 4
  // The old gift lines must go at once, before the new warehouse's stock has been asked for.
  await nextTick()
  expect(form.items).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(600)
  expect(form.items).toHaveLength(2)
  expect(vi.mocked(listStock).mock.lastCall).toMatchObject([{ warehouseId: 4 }])
  applies.value = false
  expect(await reprice(4, 2)).toEqual([])
})

test('lines at 0 stop no promotion, and after a refusal the gifts are asked for again', async () => {
  vi.useFakeTimers()
  // The reset drops the calls and the answers of the test before, since the calls are compared as
  // a whole below.
  vi.mocked(previewPromotions).mockReset().mockRejectedValueOnce(new Error())
  const form = directForm()
  form.items.push(newTradeLine({ materialId: 8, price: 1, qty: 0 }))
  mountComposable(() =>
    useTradePromotions(
      () => form,
      () => true,
    ),
  )
  form.items[0]!.price = 2
  await vi.advanceTimersByTimeAsync(600)
  // The line at 0 is left out of the question instead of holding it back.
  expect(vi.mocked(previewPromotions).mock.calls).toMatchObject([[{ items: [{ materialId: 7 }] }]])
  // A gift with serial numbers is allocated without looking at the stock, so it becomes one line.
  const gift = { materialId: 9, qty: 1, serialEnabled: 1 } as PromotionGift
  vi.mocked(previewPromotions).mockResolvedValue({ lines: [], gifts: [gift], discountAmount: 0 })
  // Nothing in the form has changed since the refusal; the renewal itself has to ask again. The
  // line at 0 stays in the form beside the gift.
  await renewShown()
  expect(form.items).toMatchObject([{ qty: 1 }, { qty: 0 }, { gift: true, qty: 1 }])
})
