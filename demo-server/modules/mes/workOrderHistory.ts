// Half a year of production, and the orders that are on the shop floor today.
import type { WoReportPayload } from '../../../src/api/mes/wo.ts'
import { actor, type Actor } from '../../access.ts'
import { incoming, outgoing } from '../../books/opening.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2 } from '../../money.ts'
import { announce } from '../../signals.ts'
import type { Story } from '../../story.ts'
import { isUnderWay, orders } from '../scm/orderBook.ts'
import { materials } from '../wms/catalogue.ts'
import { approveFully } from '../workflow/start.ts'
import { issueSupplement, requestSupplement } from './supplements.ts'
import {
  closeWorkOrder,
  draftWorkOrder,
  releaseWorkOrder,
  reportWork,
  woStepDue,
  workOrders,
  type StoredWoOp,
  type StoredWorkOrder,
  type WorkOrderInput,
} from './workOrderBook.ts'
import { issueMaterials, receiveProducts, type WoDocInput } from './workOrderDocs.ts'

const PRODUCTS = ['THA-100', 'PCBA-THA-100', 'VAC-020', 'RLM-404', 'PCBA-RLM-404', 'SEN-T01', 'DIM-402']
const OPERATORS = ['renxue', 'baiyang', 'dengjun', 'panlei']

interface Run {
  code: string
  qty: number
  /** Days from today. */
  start: number
  /** Of the planned finish, where the run doesn't keep it. */
  due?: number
  /** After so many reports, two to an operation, the work stands still. */
  reports?: number
  /** The goods wait for their receipt, or the rest is given up. */
  end?: 'waiting' | 'closed'
  isDraft?: boolean
  more?: Partial<WorkOrderInput>
}

/**
 * Runs with a start after 0 get no further than their release, and drafts not even there. The
 * supplements at the end of the module look for VAC-025, THB-200 and RLM-808.
 */
const TODAYS_RUNS: Run[] = [
  { code: 'VAC-025', qty: 90, start: -12, due: -3, reports: 3 },
  { code: 'SEN-H04', qty: 60, start: -8, due: 1, end: 'waiting' },
  { code: 'THB-200', qty: 120, start: -3, more: { source: 'PLAN' } },
  { code: 'RLM-808', qty: 400, start: -1, due: 2, more: { source: 'MRP' } },
  { code: 'PCBA-SEN-C02', qty: 200, start: -1, more: { source: 'MRP' } },
  { code: 'PCBA-GTW-300', qty: 300, start: 2, more: { source: 'MRP' } },
  { code: 'PCBA-DDC-016', qty: 80, start: 6 },
  { code: 'SEN-T01', qty: 150, start: 4, isDraft: true },
  { code: 'ASM-GTW-300', qty: 200, start: 7, isDraft: true, more: { source: 'KIT' } },
]

function play(story: Story, { code, qty, start, due, reports, end, isDraft, more }: Run): void {
  const { db, on, after } = story
  // Planning happens two days before the start, but no later than yesterday: a start of -8 is
  // planned on -10, one of 4 on -1.
  const planned = Math.min(start - 2, -1)
  on(planned, 'plan', 'planner', (by) => {
    const materialId = db(materials).rows.find((row) => row.code === code)!.id
    const sale = db(orders.sales).rows.findLast(
      (each) => isUnderWay(each) && each.items.some((line) => line.materialId === materialId),
    )
    const order = draftWorkOrder(by, { materialId, qty, salesOrderId: sale?.id, ...more })
    // Inside the story dates count from the planning day, not from today. A start of -12 is
    // planned on -14, so lead is 2 and a due of -3 lies 11 days on.
    const [lead, steps] = [start - planned, order.ops.length * 2]
    Object.assign(order, { planStart: day(lead), planEnd: day((due ?? start + steps) - planned) })
    if (isDraft) return
    releaseWorkOrder(by, order)
    if (start > 0) return
    after(lead, 'make', 'warehouse', (then) => issueAll(then, order))
    // Each step is one report on a day of its own. A halted run simply schedules fewer: with 3,
    // the second operation gets half its quantity.
    for (let step = 0; step < (reports ?? steps); step += 1) {
      const op = order.ops[Math.floor(step / 2)]!
      // A run that will be closed falls 4 short in the second report of each operation: 100 are
      // reported as 50 and 46, so 96 are received and the order is still open for closeWorkOrder a
      // day later.
      const goodQty = step % 2 && end === 'closed' ? qty / 2 - 4 : qty / 2
      // The first report sets planStart unless there is one, and planEnd moves on with the second.
      Object.assign(op, { planStart: op.planStart ?? day(lead + step), planEnd: day(lead + step) })
      after(lead + step, 'make', 'dengjun', (then) => report(story, then, order, op, goodQty))
    }
    if (reports !== undefined || end === 'waiting') return
    after(lead + steps, 'make', 'warehouse', (then) => receive(then, order))
    if (end === 'closed') after(lead + steps + 1, 'plan', 'planner', (then) => closeWorkOrder(then, order))
  })
}

/** A document for each warehouse that the goods come from. */
function issuesOf(by: Actor, needs: { materialId: number; qty: number }[]): WoDocInput[] {
  // One material may be picked from several warehouses, while a document names a single one, so
  // the picks are grouped afterwards.
  const picks = needs.flatMap(({ materialId, qty }) => outgoing(by, materialId, qty))
  return [...new Set(picks.map(({ warehouseId }) => warehouseId))].map((warehouseId) => ({
    warehouseId,
    bizDate: day(),
    items: picks.filter((pick) => pick.warehouseId === warehouseId),
  }))
}

function issueAll(by: Actor, order: StoredWorkOrder): void {
  const needs = order.materials.map(({ materialId, requiredQty: qty }) => ({ materialId, qty }))
  for (const input of issuesOf(by, needs)) issueMaterials(by, order, input)
}

function report(
  { between, pick }: Story,
  by: Actor,
  order: StoredWorkOrder,
  op: StoredWoOp,
  goodQty: number,
) {
  // Draws below 0 count as no scrap, so only some reports have any. It comes on top of goodQty.
  const scrapQty = Math.max(0, between(-3, 2))
  // The hours are the standard time for good and scrapped pieces, raised by a drawn percentage: 50
  // pieces at 0.1 hours and 110 give 5.5.
  const input: WoReportPayload = {
    opId: op.id,
    reportDate: day(),
    goodQty,
    scrapQty,
    hours: round2(((goodQty + scrapQty) * op.stdHours * between(102, 120)) / 100),
    remark: '',
    operatorId: actor(by.db, pick(OPERATORS)).user.id,
    // Each work centre's running machine has the centre's id.
    equipmentId: op.workCenterId,
    moldId: null,
  }
  announce(by, woStepDue, { order, qty: goodQty, report: input })
  reportWork(by, order, input)
}

function receive(by: Actor, order: StoredWorkOrder): void {
  const qty = order.ops.at(-1)!.goodQty
  announce(by, woStepDue, { order, qty })
  const { serials, ...line } = incoming(by.db, order.materialId, qty)
  // A receipt takes serial numbers as one text, which join puts together with commas; where there
  // are none, it passes undefined.
  const items = [{ ...line, serialNos: serials?.join() }]
  receiveProducts(by, order, { warehouseId: line.warehouseId, bizDate: day(), items })
}

export default defineModule({
  name: 'mes',
  history(story) {
    const { db, on, between } = story
    let turn = 0
    // Steps of 8 days lead from -180 to exactly -36, then steps of 3 to exactly 0, which makes 31
    // runs, more closely spaced towards today.
    for (let start = -180; start <= 0; start += start < -36 ? 8 : 3) {
      turn += 1
      // Turns 9, 18 and 27 are closed short.
      const end = turn % 9 ? undefined : 'closed'
      play(story, { code: PRODUCTS[turn % PRODUCTS.length]!, qty: 20 * between(3, 6), start, end })
    }
    for (const run of TODAYS_RUNS) play(story, run)

    // Each request falls after the start of its order: VAC-025 starts on -12 and asks on -9,
    // THB-200 on -3 and -1, RLM-808 on -1 and 0.
    for (const [when, code, reason, remark, reach] of [
      [-9, 'VAC-025', 'SCRAP', '装配时压坏壳体', 'issued'],
      [-1, 'THB-200', 'DEFECT', '来料壳体有划痕', 'approved'],
      [0, 'RLM-808', 'LOSS', '调机损耗', 'asked'],
    ] as const) {
      on(when, 'make', 'dengjun', (by) => {
        const idOf = (wanted: string) => db(materials).rows.find((row) => row.code === wanted)!.id
        const order = db(workOrders).rows.findLast(({ materialId }) => materialId === idOf(code))!
        const items = [{ materialId: idOf(`ASM-${code}`), qty: 3 }]
        const request = requestSupplement(by, { woId: order.id, reason, remark, items })
        // Each reach includes the one before: asked stays a bare request, approved passes the
        // approval, issued also takes the goods from stock.
        if (reach !== 'asked') approveFully(db, request)
        if (reach === 'issued') issueSupplement(actor(db, 'warehouse'), request, issuesOf(by, items)[0]!)
      })
    }
  },
})
