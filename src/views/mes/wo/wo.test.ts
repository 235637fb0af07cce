/*
 * Checks the work order helpers mostly through tables of small orders: which actions are offered,
 * what closing costs, what a report proposes and how much is left to report, receive or split off.
 * Two tests go further: one loads an order through a mocked client that serves pages, the other
 * mounts the quantity dialog and clicks through it. The expected numbers follow from good pieces
 * and scrap per operation, so the fixtures keep those explicit.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import type { WorkOrderMold } from '@/api/mes/mold'
import type { WoCloseCost, WoOp, WorkOrder } from '@/api/mes/wo'
import type { WorkOrderStatus } from '@/enums'
import { arrivedQty, leftToReceive, leftToReport, mostToSplit } from '@/utils/mes/wo'
import { loadWorkOrder } from './loadWorkOrder'
import { proposedReport, shotsHint } from './reportFields'
import { actionsFor, closeCostText, nextStep } from './woActions'
import WoQtyModal from './WoQtyModal.vue'

/**
 * Of the 20 pieces that the next test orders, 19 are good and 1 is scrap, so 19 is all that can be
 * received without a replacement.
 */
const scrapped = [{ id: 1, goodQty: 19, scrapQty: 1 }] as WoOp[]

// The columns are status, the only right held (null for all rights), the expected keys in the
// order of the action table, and the quantity received. The last row has all 19 good pieces in
// stock, which removes "finish".
it.each<[WorkOrderStatus, string | null, string, finishedQty?: number]>([
  ['DRAFT', null, 'schedule split release'],
  ['RELEASED', null, 'schedule split qty close return issue supplement scrap finish'],
  ['STARTED', null, 'schedule split rework qty close return issue supplement scrap finish'],
  ['COMPLETED', null, 'rework'],
  ['CLOSED', null, ''],
  ['DRAFT', 'mes:capacity:edit', 'schedule'],
  ['STARTED', 'mes:wo:release', 'close'],
  ['STARTED', 'mes:wo:issue', 'return issue'],
  ['STARTED', null, 'schedule split rework qty close return issue supplement scrap', 19],
])('offers in %s with the right %s: %s', (status, only, expected, finishedQty = 0) => {
  const order = { status, qty: 20, finishedQty, ops: scrapped }
  // A permission may be one string or a list; flattening lets both be searched alike, and one
  // match is enough.
  const actions = actionsFor(order, (perm) => !only || [perm].flat().includes(only))
  expect(actions.map(({ key }) => key).join(' ')).toBe(expected)
})

// Each row changes some fields of the cost below. The patterns for hidden costs admit no digit,
// which proves that no amount slips into the text.
it.each<[Partial<WoCloseCost>, RegExp]>([
  [{ standard: true }, /标准成本/],
  [{}, /¥1,000.00.*¥900.00 计入库存.*¥100.00 转入费用/],
  [{ toExpense: null }, /全部计入库存/],
  [{ costVisible: false }, /^[^\d]*计入完工产品/],
  [{ finishedQty: 0 }, /没有完工入库.*¥1,000.00/],
  [{ finishedQty: 0, costVisible: false }, /^[^\d]*没有完工入库[^\d]*$/],
])('explains the close of %j', (own, text) => {
  const cost = {
    standard: false,
    finishedQty: 9,
    costVisible: true,
    total: 1000,
    toStock: 900,
    toExpense: 100,
  }
  expect(closeCostText({ ...cost, ...own })).toMatch(text)
})

it('sums the scrap of all documents, however many pages they fill', async () => {
  // The ids 0, 200 and 400 are scrap, one on each of the three pages, so a page that is left out
  // lowers the sum. Adding 0.1 three times gives 0.30000000000000004 in floating point; the exact
  // 0.3 expected below needs the rounding.
  const docs = Array.from({ length: 401 }, (_, id) => ({
    id,
    kind: id % 200 ? 'ISSUE' : 'SCRAP',
    totalQty: 0.1,
  }))
  // Stands in for the server: the order itself has a fixed answer, documents are cut into pages by
  // the requested size, and reports are empty.
  vi.spyOn(apiClient, 'get').mockImplementation(async (path, options) => {
    if (path === '/mes/wo/7') return { id: 7 } as never
    const rows = path === '/mes/wo/docs' ? docs : []
    const { current, size } = options!.params as { current: number; size: number }
    return { records: rows.slice((current - 1) * size, current * size), total: rows.length } as never
  })
  expect((await loadWorkOrder(7)).scrapIn).toBe(0.3)
})

const op = { id: 1, workCenterId: 3, goodQty: 0, scrapQty: 0, stdHours: 0.5 } as WoOp
const machine = (id: number, workCenterId: number) => ({ id, code: '', name: '', workCenterId })
const mold = (id: number, more: Partial<WorkOrderMold> = {}) =>
  ({ id, cavities: 4, usedCount: 1000, ...more }) as WorkOrderMold

// With a single operation everything not yet reported has arrived: 100 − 40 − 3 = 57 pieces, at
// 0.5 hours each 28.5. In the last row more was reported than ordered, and the rest is 0, not
// negative.
it.each([
  [100, { goodQty: 40, scrapQty: 3 }, 57, 28.5],
  [100, { goodQty: 40, scrapQty: 0.1 }, 59.9, 29.95],
  [7, { stdHours: 0.333 }, 7, 2.33],
  [10, { goodQty: 10, scrapQty: 2 }, 0, 0],
])('proposes for %d with %j the rest %d in %d hours', (qty, own, goodQty, hours) => {
  const chosen = { ...op, ...own }
  expect(proposedReport({ qty, finishedQty: 0, ops: [chosen] }, chosen, [], [])).toMatchObject({
    goodQty,
    scrapQty: 0,
    hours,
  })
})

// Scrap from an earlier operation is no longer expected at the next: 20 − 1 − 10 leaves 9. The
// store loses the scrap of both: 20 − 0.1 − 0.1 = 19.8. In the third row the first operation has
// made a replacement, so its scrap takes nothing away.
it.each([
  [{ goodQty: 19, scrapQty: 1 }, { goodQty: 10 }, 9, 19],
  [{ goodQty: 5, scrapQty: 0.1 }, { goodQty: 4.9, scrapQty: 0.1 }, 14.9, 19.8],
  [{ goodQty: 20, scrapQty: 1 }, {}, 20, 20],
])('after %j and %j an operation has %d left, and the store %d', (first, second, left, toStore) => {
  const ops = [first, second].map((output, index) => ({ ...op, id: index + 1, ...output }))
  const order = { qty: 20, finishedQty: 0, ops }
  expect([leftToReport(order, ops[1]!), leftToReceive(order)]).toEqual([left, toStore])
})

/** Good pieces and scrap of three operations, and what was received. */
const made = (qty: number, reports: [good: number, scrap?: number][], finishedQty = 0) => ({
  qty,
  finishedQty,
  ops: reports.map(([goodQty, scrapQty = 0], id) => ({ ...op, id, goodQty, scrapQty })),
})

// The four figures are what has arrived at each operation and, last, at the store. Where some is
// lost, the second operation has 19 − 10 − 2 = 7, the third 10 − 4 = 6, and the store 4 − 4 = 0.
it.each([
  ['nothing is reported', made(100, [[0], [0], [0]]), [100, 100, 100, 100]],
  ['half is assembled', made(100, [[50], [0], [0]]), [50, 50, 0, 0]],
  ['one in the middle is passed over', made(100, [[100], [0], [50]]), [0, 100, 50, 50]],
  ['only the last one reports', made(100, [[0], [0], [60, 1]], 40), [100, 100, 39, 20]],
  ['some is lost on the way', made(20, [[19, 1], [10, 2], [4]], 4), [0, 7, 6, 0]],
  ['reports come late', made(20, [[5], [8], [8]], 8), [15, 0, 0, 0]],
])('when %s, what has arrived is proposed', (_, order, expected) => {
  // Passing undefined instead of an operation asks for the store.
  expect([...order.ops, undefined].map((each) => arrivedQty(order, each))).toEqual(expected)
})

it('leaves quantity and hours empty where work is left but nothing has arrived', () => {
  // The second operation has passed nothing on, so the third has 100 left to report and none at
  // hand.
  const order = made(100, [[50], [0], [0]])
  expect(proposedReport(order, order.ops[2]!, [], [])).toMatchObject({ goodQty: null, hours: null })
})

const parts = (requiredQty: number, issuedQty: number, unitQty = 1, supplementQty = 0) => {
  return { unitQty, requiredQty, issuedQty, supplementQty }
}

// The pair gives what was requested again of two materials, of which a piece takes 1 and 4. The
// issued quantities stay at the original need, so the request alone counts here. Ten screws would
// do for 2.5 pieces, but only the 2 scrapped ones can be made up.
it.each([
  ['nothing', [0, 0], 0, '申请补料'],
  ['two boards, which were only approved', [2, 0], 2, '最多 2 件'],
  ['one board', [1, 0], 1, '最多 1 件'],
  ['what two take, less the loss that was expected', [1.9, 0], 2, '最多 2 件'],
  ['ten lost screws', [0, 10], 2, '最多 2 件'],
  ['one lost screw and two boards', [2, 1], 2, '最多 2 件'],
])('with %s issued again, scrapped pieces may be made up, but nobody is told to', (_, again, most, next) => {
  const materials = [parts(20, 20, 1, again[0]), parts(80, 80, 4, again[1])]
  const order = { ...made(20, [[20], [18, 2], [18]], 18), materials, status: 'STARTED' as const, unit: '件' }
  // The second operation scrapped the pieces, yet all three must make the replacements, so each
  // has the same number left.
  expect(order.ops.map((each) => leftToReport(order, each))).toEqual([most, most, most])
  // Null and 0 both pass as "nothing proposed": null where replacements are possible, 0 where
  // nothing is left.
  expect(order.ops.map((each) => proposedReport(order, each, [], []).goodQty || 0)).toEqual([0, 0, 0])
  expect(nextStep(order)).toContain(next)

  // The first operation now has 21 good pieces, one beyond the order: a replacement is under way
  // and the hint disappears.
  const begun = { ...order, ...made(20, [[21], [18, 2], [18]], 18) }
  expect(nextStep(begun)).toBeUndefined()
})

// Spare parts decide: 248 issued against 240 needed leaves 8, enough for 2 pieces at 4 each. A
// spare of 64 − 63 = 1 is less than the 1.05 that one piece takes, so it allows none.
it.each([
  ['the order was cut', [parts(60, 100), parts(240, 400, 4)], 5],
  ['not all of them are there', [parts(60, 100), parts(240, 248, 4)], 2],
  ['a unit was rounded up', [parts(60, 60), parts(63, 64, 1.05)], 0],
  ['one was asked for again, and more came', [parts(60, 60), parts(63, 64, 1.05, 1)], 1],
  ['one was asked for again before the cut', [parts(60, 105, 1, 5), parts(60, 60)], 5],
  ['nothing was issued yet', [parts(60, 0)], 0],
  ['two were issued again before the others', [parts(60, 42, 1, 2), parts(240, 160, 4)], 2],
])('of 5 scrapped pieces, those may be made up for which there are parts: %s', (_, materials, madeUp) => {
  const order = { ...made(60, [[30, 5]], 30), materials }
  // Without replacements 60 − 30 − 5 = 25 are left, both to report and to receive, since the order
  // has one operation and all its good pieces are in stock.
  expect([leftToReport(order, order.ops[0]!), leftToReceive(order)]).toEqual([25 + madeUp, 25 + madeUp])
})

// Only a new quantity equal to what was received, 18 and 18, ends the order. The other two rows go
// straight to the server without a question.
it.each([
  ['ends the order', 18, 18, true],
  ['is below what was made, which the server refuses', 10, 10, false],
  ['leaves something to receive', 10, 18, false],
])(
  'asks about parts and scrap that are left only where the new quantity %s',
  async (_, finishedQty, qty, asks) => {
    // Calls recorded for an earlier row are cleared, because the test counts them.
    const send = vi
      .spyOn(apiClient, 'put')
      .mockReset()
      .mockResolvedValue(undefined as never)
    // The answer is no, so in the row that asks nothing may be sent.
    const mayEnd = vi.fn(() => false)
    const detail = { ...made(20, [[18, 2]], finishedQty), id: 7 } as unknown as WorkOrder
    const modal = mount(WoQtyModal, { props: { detail, mayEnd }, attachTo: document.body })
    await modal.vm.open()
    await flushPromises()
    // Looked up in the whole document, since the dialog's content is not searched for inside the
    // mounted component.
    const input = document.querySelector<HTMLInputElement>('[aria-label=计划数量]')!
    input.value = String(qty)
    // Setting a value from a script fires no event, so the typing and the leaving of the field are
    // dispatched by hand.
    input.dispatchEvent(new Event('input'))
    input.dispatchEvent(new Event('blur'))
    document.querySelector<HTMLElement>('.ant-modal-footer .ant-btn-primary')!.click()
    await flushPromises()
    expect([mayEnd.mock.calls.length, send.mock.calls.length]).toEqual(asks ? [1, 0] : [0, 1])
  },
)

// What stays behind still has something to receive: 1 of 1 in the first row, 60 of 60 in the
// second, and 1 of 61 in the third, where 60 are in stock already.
it.each([
  [made(100, []), 99],
  [made(100, [[60]]), 40],
  [made(100, [[60]], 60), 39],
])('tells how many of %j may be split off: %d', (order, most) => {
  expect(mostToSplit(order)).toBe(most)
})

// The operation belongs to work center 3. One machine there is preselected, two are not. In the
// last row equipment 5 comes from the first mould and beats the only machine, while two moulds
// leave the mould open.
it.each([
  [[machine(1, 3), machine(2, 4)], [], 1, null],
  [[machine(1, 3), machine(2, 3)], [mold(8)], null, 8],
  [[machine(1, 3)], [mold(8, { equipmentId: 5 }), mold(9)], 5, null],
])(
  'preselects equipment and mould only where there is no choice (%#)',
  (machines, molds, equipmentId, moldId) => {
    const order = { qty: 1, finishedQty: 0, ops: [op] }
    expect(proposedReport(order, op, machines, molds)).toMatchObject({ equipmentId, moldId })
  },
)

it('counts a begun shot as a whole one', () => {
  // 11 pieces from 4 cavities take 3 shots, on top of the 1000 already used.
  expect(shotsHint(mold(1, { designLife: 5000 }), { goodQty: 10, scrapQty: 1 })).toBe(
    '本次 3 模次，累计 1003 / 寿命 5000',
  )
})
