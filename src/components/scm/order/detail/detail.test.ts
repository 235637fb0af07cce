/*
 * Covers an order's detail page: which actions it offers, how a change is calculated, checked and
 * sent, and how reservations, the trace and subcontracted parts follow the order. The calculating
 * functions are called directly with small orders whose figures can be worked out by hand. The
 * components are mounted on mocked APIs, often with an answer held back or changed between two
 * steps. A change runs from toChangeForm through editedOrder to estimateTotal, changeFault and
 * toChangePayload, so an error in editedOrder shows in several tests.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import { apiClient } from '@/api/client'
import type { Order, OrderLine } from '@/api/scm/order'
import { changeOrder, listOrderChanges, type OrderChange } from '@/api/scm/orderChange'
import { getOrderTrace, type OrderTrace as Trace } from '@/api/scm/orderTrace'
import type { OutsourceMaterial } from '@/api/scm/outsource'
import { getSalesReservation } from '@/api/scm/reservation'
import { getFreeQtys } from '@/api/wms/reservation'
import { listWarehouseOptions } from '@/api/wms/warehouse'
import FormDrawer from '@/components/form/FormDrawer.vue'
import FormModal from '@/components/form/FormModal.vue'
import type { PrintDoc } from '@/composables/print/printDoc'
import { printDocuments } from '@/composables/print/printDocuments'
import { deferred, mountComposable } from '@/composables/testing'
import type { FormDrawer as Drawer } from '@/composables/useFormDrawer'
import { useLoader } from '@/composables/useLoader'
import { message } from '@/ui'
import { offeredActions } from './orderActions'
import {
  changeFault,
  editedOrder,
  editedLine,
  estimateTotal,
  toChangeForm,
  toChangePayload,
  type ChangeForm,
  type LineEdit,
} from './orderChange'
import OrderChangeDrawer from './OrderChangeDrawer.vue'
import OrderChangeList from './OrderChangeList.vue'
import OrderChangeParts from './OrderChangeParts.vue'
import OrderDetailLines from './OrderDetailLines.vue'
import OrderTabs from './OrderTabs.vue'
import OrderTrace from './OrderTrace.vue'
import ReserveDialog from './ReserveDialog.vue'
import { missingParts, returnLines } from './outsourceLines'
import { printOrder } from './printOrder'
import { fillFreeStock, reserveFault, toReserveLines } from './reserveLines'
import { traceSections } from './traceSections'
import { useOutsourceHint } from './useOutsourceHint'

vi.mock('@/api/scm/orderChange')
vi.mock('@/api/scm/orderTrace')
vi.mock('@/api/scm/reservation')
vi.mock('@/api/system/dict')
vi.mock('@/api/wms/reservation')
vi.mock('@/api/wms/warehouse')
vi.mock('@/composables/print/printDocuments')

const refusal = Object.assign(new Error(), { handled: true })
/**
 * The cast lets a test give just the fields its case needs; values come last and may replace the
 * defaults, such as the id.
 */
const line = (values: Partial<OrderLine>) =>
  ({ id: 1, materialId: 7, materialCode: 'M7', materialName: '螺钉', taxRate: 13, ...values }) as OrderLine
/** Four at 25, less 10; one has been received. */
const discounted = {
  id: 3,
  wholeDiscount: 10,
  items: [
    line({
      qty: 4,
      price: 22.5,
      amount: 90,
      discountShare: 10,
      doneQty: 1,
      doneAmount: 22.5,
      doneShare: 2.5,
    }),
  ],
} as Order

// The keys are joined as offered, so their order is tested too. Of the two PARTIAL sales orders,
// the DIRECT one lacks close, change and delivery.
test.each([
  ['purchase', 'DRAFT', 'MANUAL', 'edit approve'],
  ['sales', 'APPROVING', 'MANUAL', 'withdraw'],
  ['purchase', 'APPROVED', 'MANUAL', 'contract unapprove close change trade'],
  ['sales', 'PARTIAL', 'MANUAL', 'close change return trade delivery project'],
  ['sales', 'PARTIAL', 'DIRECT', 'return trade project'],
  ['sales', 'COMPLETED', 'MANUAL', 'return project'],
  ['sales', 'CLOSED', 'MANUAL', 'return'],
] as const)('a %s order that is %s and %s offers %s', (kind, status, source, keys) => {
  const order = { status, source, contractId: null }
  expect(offeredActions(kind, order, () => true).join(' ')).toBe(keys)
  // Somebody who may only look at lists is offered nothing.
  expect(offeredActions(kind, order, (perm) => perm.endsWith(':list'))).toEqual([])
})

test('a change reprices the open quantity only, at the price before the discount', () => {
  const form = toChangeForm(discounted)
  form.edits[1] = { newDeliveryDate: '2030-01-02' }
  // A new date leaves the money alone: 4 × 25 less 10 is 90. The payload carries 25, not the
  // discounted 22.5, and null for a discount that stays.
  expect(estimateTotal(editedOrder(discounted, form))).toBe(90)
  expect(toChangePayload(editedOrder(discounted, form))).toMatchObject({
    wholeDiscount: null,
    lines: [{ action: 'MODIFY', qty: 4, price: 25 }],
  })

  Object.assign(form.edits[1], { newQty: 6, newPrice: 30 })
  form.added.push({ key: 'a', materialId: 8, qty: 2, price: 5, taxRate: null })
  form.wholeDiscount = 15
  expect(estimateTotal(editedOrder(discounted, form))).toBe(25 + 5 * 30 + 10 - 15)
})

test('the discount shrinks with what is left to pay it, unless somebody has typed it', () => {
  // Ten of eleven are done and have used 100 of the discount of 110, which leaves 10 for the open
  // one.
  const done = { doneQty: 10, doneAmount: 900, doneShare: 100 }
  const item = line({ qty: 11, price: 90, origPrice: 100, amount: 990, discountShare: 110, ...done })
  const order = { wholeDiscount: 110, items: [item] } as Order
  const form = toChangeForm(order)
  expect(editedOrder(order, form).wholeDiscount).toBe(110)
  form.edits[1] = { newQty: 10 }
  const change = editedOrder(order, form)
  // With the open piece gone, its 10 of discount goes too: 1000 less 100 is 900.
  expect([estimateTotal(change), toChangePayload(change).wholeDiscount]).toEqual([900, 100])
  form.wholeDiscount = 110
  // A typed 110 is not shrunk, and since it equals the order's own discount, the payload reports
  // no change.
  expect(toChangePayload(editedOrder(order, form)).wholeDiscount).toBeNull()

  // A rebate gives way by itself.
  expect(
    estimateTotal(editedOrder({ ...order, wholeDiscount: null }, { ...form, wholeDiscount: undefined })),
  ).toBe(900)
})

test('what has all come back can be set to 0, but not be deleted', () => {
  const back = line({
    qty: 10,
    price: 10,
    amount: 100,
    doneQty: 10,
    returnQty: 10,
    replenishQty: 10,
    doneAmount: 0,
  })
  const order = { items: [back, line({ id: 2, qty: 1, price: 10, amount: 10 })] } as Order
  const faultOf = (id: number, newQty: number | null) =>
    changeFault(editedOrder(order, { reason: '退款', edits: { [id]: { newQty } }, added: [] }))
  expect([faultOf(1, 0), faultOf(1, null), faultOf(2, 0)]).toEqual([
    undefined,
    expect.stringContaining('必须大于 0'),
    expect.stringContaining('必须大于 0'),
  ])
})

test('a change starts at the agreed price, which an amount of cents no longer tells', () => {
  // Working back from the amount would give (0.15 + 0.01) / 3, about 0.0533, so the price has to
  // come from origPrice.
  const item = line({ qty: 3, price: 0.05, origPrice: 0.0525, amount: 0.15, discountShare: 0.01 })
  expect(editedLine(item).newPrice).toBe(0.0525)
})

// 10.001 is less than a cent away from the present 10 and counts as no change. The order has a
// single line, so removing it removes them all.
test.each<[string, (form: ChangeForm) => unknown]>([
  ['没有修改任何明细', (form) => (form.wholeDiscount = 10.001)],
  ['不能小于已完成数量 1', ({ edits }) => (edits[1] = { newQty: 0.5 })],
  ['不能删除全部明细', ({ edits }) => (edits[1] = { remove: true })],
  ['第 1 行新增明细', ({ added }) => added.push({ key: 'a', materialId: 8, qty: 0, price: 5, taxRate: 13 })],
])('a change is stopped with "%s"', (fault, edit) => {
  const form = { ...toChangeForm(discounted), reason: '调整' }
  edit(form)
  expect(changeFault(editedOrder(discounted, form))).toContain(fault)
})

test("a change leaves a colleague's alone, and follows what has been received", async () => {
  let stored = { id: 3, items: [line({ qty: 10, price: 10, amount: 100 })] } as Order
  // Each read returns a fresh copy, so changing stored reaches the drawer only through another
  // read.
  const { result: loader } = mountComposable(() => useLoader(async () => structuredClone(stored)))
  await flushPromises()
  vi.mocked(changeOrder).mockClear()
  vi.mocked(listOrderChanges).mockResolvedValue([])
  const wrapper = mount(OrderChangeDrawer, { props: { kind: 'sales' }, shallow: true })
  await wrapper.vm.open(loader.data.value!)
  // The drawer's child is a stub here, so the test takes the form and submit from the prop passed
  // to it.
  const { form, submit } = wrapper.getComponent(FormDrawer).props('drawer') as unknown as Drawer<ChangeForm>
  Object.assign(form.value, { reason: '减量', edits: { 1: { newQty: 8 } } })
  // Meanwhile the price went up to 12 and 5 pieces were done.
  stored = { id: 3, items: [line({ qty: 10, price: 12, amount: 120, doneQty: 5 })] } as Order
  // The first submit meets the newer order and sends nothing. The second sends the user's quantity
  // of 8 with the colleague's price of 12.
  await submit()
  expect(changeOrder).not.toHaveBeenCalled()
  await submit()
  const lines = [expect.objectContaining({ qty: 8, price: 12 })]
  expect(changeOrder).toHaveBeenCalledExactlyOnceWith('sales', 3, expect.objectContaining({ lines }))
})

test.each([
  ['APPROVED', '变更已生效'],
  ['APPROVING', '已提交审批'],
  ['unreadable', '变更已提交，'],
])('a change whose record is %s is reported as "%s"', async (status, text) => {
  const success = vi.spyOn(message, 'success').mockClear()
  // The id returned, 9, is the one by which the change's record is found in the list.
  vi.mocked(changeOrder).mockResolvedValue(9)
  // The change itself has gone through and only reading its record fails, so success is still
  // reported, without naming a status.
  if (status === 'unreadable') vi.mocked(listOrderChanges).mockRejectedValue(refusal)
  else vi.mocked(listOrderChanges).mockResolvedValue([{ id: 9, status } as OrderChange])
  const wrapper = mount(OrderChangeDrawer, { props: { kind: 'sales' }, shallow: true })
  await wrapper.vm.open(discounted)
  const drawer = wrapper.getComponent(FormDrawer).props('drawer')
  Object.assign(drawer.form.value, { reason: '让利', wholeDiscount: 12 })
  await drawer.submit()
  expect(success).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(text))
})

test('prices keep their four decimals, on screen and on paper', async () => {
  // With two decimals both prices would read 0.01, and the difference between them would be lost.
  const cheap = line({ qty: 10_000, price: 0.0093, origPrice: 0.0098, amount: 93 })
  const order = { currency: 'USD', items: [cheap] } as Order
  expect(mount(OrderDetailLines, { props: { kind: 'purchase', order } }).text()).toMatch(
    /\$0\.0093.*\$0\.0098/,
  )

  await printOrder('purchase', order)
  // printDocuments is mocked, so the document it was handed can be examined, and its columns are
  // asked for their values directly.
  const { columns = [] } = vi.mocked(printDocuments).mock.calls[0]![0] as PrintDoc<OrderLine>
  expect(columns.map(({ value }) => value?.(cheap, 0))).toContain('0.0093')

  const items = [{ action: 'MODIFY', oldPrice: 0.0093, newPrice: 0.0098 }]
  vi.mocked(listOrderChanges).mockResolvedValue([{ id: 9, items } as OrderChange])
  const changes = mount(OrderChangeList, { props: { kind: 'purchase', orderId: 3, currency: 'USD' } })
  await flushPromises()
  expect(changes.text()).toContain('$0.0093 → $0.0098')
})

test('changes and the trace that failed to load say so', async () => {
  vi.mocked(listOrderChanges).mockRejectedValue(refusal)
  vi.mocked(getOrderTrace).mockRejectedValue(refusal)
  const props = { kind: 'sales', orderId: 3 } as const
  const panels = [mount(OrderChangeList, { props }), mount(OrderTrace, { props })]
  await flushPromises()
  for (const panel of panels) expect(panel.text()).toContain('加载失败')
})

test("the trace shows known sections with rows, in the answer's order", () => {
  // Every object inherits a toString, so a careless lookup would take that key for a known
  // section. The bills are left out for having no rows.
  const trace = { projects: [{ id: 1 }], toString: [{ id: 1 }], bills: [], tradeDocs: [{ id: 1 }] }
  expect(traceSections(trace as unknown as Trace).map(({ key }) => key)).toEqual(['projects', 'tradeDocs'])
})

test('a reservation proposes what is free in the warehouse that was chosen last', async () => {
  const items = [line({ qty: 10, doneQty: 4, replenishQty: 1 }), line({ id: 2, qty: 1, doneQty: 1 })]
  const lines = toReserveLines({ items, warehouseId: 1 }, [{ sourceItemId: 1, qty: 2 }])
  const late = deferred<Record<number, number>>()
  vi.mocked(getFreeQtys).mockReturnValueOnce(late.promise).mockResolvedValueOnce({ 7: 3 })
  const first = fillFreeStock(lines)
  // The warehouse changes while the first answer is pending. When that answer arrives with 100, it
  // must not replace the 3 found for the new warehouse.
  lines[0]!.warehouseId = 2
  await fillFreeStock(lines)
  late.resolve({ 7: 100 })
  await first
  expect(lines).toMatchObject([{ need: 5, free: 3, qty: 3 }])
  lines[0]!.qty = 4
  expect(reserveFault(lines)).toBe('M7 螺钉：预留数量超过空闲库存 3')
})

test('a reservation stays open while the order is read again, and follows it', async () => {
  vi.mocked(getSalesReservation).mockResolvedValue([])
  vi.mocked(listWarehouseOptions).mockResolvedValue([])
  const order = { id: 3, items: [line({ qty: 10 })] } as Order
  const tabs = mount(OrderTabs, { props: { kind: 'sales', order, revision: 1, modelValue: 'reservation' } })
  await flushPromises()
  await tabs.getComponent(ReserveDialog).vm.open()
  // A reload delivers the order as a new object with the next revision; the open dialog must
  // survive this and not be built anew.
  await tabs.setProps({ order: { ...order }, revision: 2 })
  expect(tabs.getComponent(ReserveDialog).getComponent(FormModal).props('drawer').open.value).toBe(true)
  expect(getSalesReservation).toHaveBeenCalledTimes(3)
})

test('two lines of one material share what is free', async () => {
  const items = [line({ qty: 5 }), line({ id: 2, qty: 5 })]
  const lines = toReserveLines({ items, warehouseId: 1 }, [])
  // Both lines draw on the same 8: the first takes its 5, the second gets the remaining 3. With 5
  // and 4 the sum of 9 is refused, though each line alone would fit.
  vi.mocked(getFreeQtys).mockResolvedValue({ 7: 8 })
  await fillFreeStock(lines)
  expect(lines.map(({ qty }) => qty)).toEqual([5, 3])
  expect(reserveFault(lines)).toBeUndefined()
  lines[1]!.qty = 4
  expect(reserveFault(lines)).toContain('超过空闲库存 8')
})

test('what a subcontractor has left is returned per component, without over-consumed rows', () => {
  const row = (issuedQty: number, consumedQty: number) =>
    ({ materialId: 7, issuedQty, returnedQty: 2, consumedQty }) as OutsourceMaterial
  // With 2 returned on each row, 10 less 2 less 5 leaves 3, and 4 less 2 leaves 2: 5 together. The
  // first row comes to -1 and is dropped; counted in, it would make the sum 4.
  expect(returnLines([row(10, 9), row(10, 5), row(4, 0)])).toMatchObject([{ max: 5, qty: 5 }])
})

test('parts that a subcontractor lacks go out before anything can be received', async () => {
  const row = { materialCode: 'M7', requiredQty: 10, issuedQty: 10, returnedQty: 4, consumedQty: 0 }
  // Copies the row at each call, so a later change to it shows only once the hint reads again.
  vi.spyOn(apiClient, 'get').mockImplementation(async () => [{ ...row }] as never)
  const order = shallowRef({ id: 3, status: 'APPROVED' } as Order)
  const { result: hint } = mountComposable(() => useOutsourceHint(() => 'purchase', order))
  await flushPromises()
  // 10 were sent and 4 came back, so 6 of the required 10 are there and parts must go out first.
  expect(hint.value).toContain('先办理委外发料')
  order.value = { ...order.value, supplierConfirm: 'REJECTED' }
  await flushPromises()
  expect(hint.value).toBeUndefined()
  row.returnedQty = 0
  order.value = { ...order.value, supplierConfirm: 'ACCEPTED' }
  await flushPromises()
  expect(hint.value).toBeUndefined()

  // Consumption beyond what was sent is named as a lack, and what is left over as a return. A rest
  // of 0.1 gives no hint, but 0.2 does. Plain subtraction of 10.3 from 10.5 gives slightly less
  // than 0.2, so the figure has to be rounded.
  for (const [issuedQty, consumedQty, text] of [
    [10, 13, 'M7 3'],
    [10, 9, 'M7 1。请办理委外退料'],
    [10, 10, undefined],
    [10, 9.9, undefined],
    [10.5, 10.3, 'M7 0.2'],
  ] as const) {
    Object.assign(row, { issuedQty, consumedQty })
    // The ref is shallow, so a new order object is what sets off another read, even where the
    // status stays the same.
    order.value = { ...order.value, status: 'COMPLETED' }
    await flushPromises()
    if (text) expect(hint.value).toContain(text)
    else expect(hint.value).toBeUndefined()
  }
})

test('a receipt lacks the parts that all its lines take beyond those sent', () => {
  const row = (productCode: string, unitQty: number, issuedQty: number) =>
    ({ materialId: 7, materialCode: 'M7', productCode, unitQty, issuedQty }) as OutsourceMaterial
  // Both P1 rows add to the parts sent, 20 in all, but P1 still takes 2 per piece, not 4.
  const rows = [row('P1', 2, 12), row('P1', 2, 8), row('P2', 3, 0)]
  const receive = (...coming: [materialCode: string, qty: number | null][]) =>
    missingParts(
      rows,
      coming.map(([materialCode, qty]) => ({ materialCode, qty })),
    )
  // 8 of P1 take 16 and 1 of P2 takes 3, which 20 covers; the line without a quantity counts for
  // nothing. A second P2 makes it 22, so 2 are lacking.
  expect(receive(['P1', 3], ['P1', 5], ['P2', 1], ['P2', null])).toEqual([])
  expect(receive(['P1', 3], ['P1', 5], ['P2', 2])).toMatchObject([{ materialCode: 'M7', qty: 2 }])
})

test('a change that needs fewer of the parts at a subcontractor says so', async () => {
  const row = {
    materialId: 7,
    materialCode: 'M7',
    materialName: '',
    productCode: 'P1',
    unitQty: 2,
    issuedQty: 20,
  }
  // 20 sent less 8 consumed leaves 12, just what the 6 open pieces need at 2 each.
  vi.spyOn(apiClient, 'get').mockResolvedValue([{ ...row, consumedQty: 8 }] as never)
  const order = { id: 3, items: [line({ materialId: 1, materialCode: 'P1', qty: 10, doneQty: 4 })] } as Order
  const textAfter = async (edit: LineEdit, ...quantities: number[]) => {
    const added = quantities.map((qty) => ({ key: 'new', materialId: 1, qty, taxRate: 13 }))
    const form = { ...toChangeForm(order), edits: { 1: edit }, added }
    const note = mount(OrderChangeParts, { props: { order, form } })
    await flushPromises()
    return note.text()
  }
  // An emptied quantity is not taken as fewer pieces, so nothing is said. With 9 ordered, 5 are
  // open and need 10, which leaves 2 over.
  expect(await textAfter({ newQty: null })).toBe('')
  expect(await textAfter({ newQty: 9 })).toContain('M7 2')
  expect(await textAfter({ remove: true })).toContain('M7 12')
  // Added lines of the same product use the parts as well: 5 pieces take 10 of the 12, and 6 take
  // them all.
  expect(await textAfter({ remove: true }, 5)).toContain('M7 2')
  expect(await textAfter({ remove: true }, 6)).toBe('')
})
