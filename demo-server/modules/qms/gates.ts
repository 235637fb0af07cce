// Production waits for quality: an operation for its first article, a product for its final inspection.
import { arrivedQty } from '../../../src/utils/mes/wo.ts'
import { actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round4, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { planOf } from '../mes/materials.ts'
import {
  woFinishing,
  workOrders,
  woReported,
  woStepDue,
  type StoredWoOp,
  type StoredWorkOrder,
} from '../mes/workOrderBook.ts'
import { confirmInspection, draftInspection } from './inspectionBook.ts'
import { inspections } from './tables.ts'

/**
 * Anything but FAIL counts, so goods accepted by concession satisfy the gates as a pass does.
 * Drafts don't count, whatever their result.
 */
const accepted = (db: Database, { id }: StoredWorkOrder) =>
  db(inspections).rows.filter(
    ({ woId, status, result }) => woId === id && status === 'CONFIRMED' && result !== 'FAIL',
  )

/**
 * Comparing woOpId is enough without testing the type, because workOf in inspectionBook.ts stores
 * an operation for FAI inspections only.
 */
const lacksFirstArticle = (db: Database, order: StoredWorkOrder, opId: number) =>
  order.ops.some(({ id, firstArticle }) => id === opId && firstArticle === 1) &&
  !accepted(db, order).some(({ woOpId }) => woOpId === opId)

/** How much of a receipt has not passed the final inspection that its product needs. */
function uninspectedQty(db: Database, order: StoredWorkOrder, qty: number): number {
  if (!planOf(db, order.materialId).fqcRequired) return 0
  const passed = sumOf(accepted(db, order), ({ type, inspectQty }) => (type === 'FQC' ? inspectQty : 0))
  // Reckons over the whole order, not just this receipt: with 40 finished, 30 more arriving and 50
  // passed, 20 are missing. Goods passed in advance give 0 instead of a negative quantity.
  return Math.max(0, round4(order.finishedQty + qty - passed))
}

/** What production waits for: first articles of operations that pieces have reached, and finished goods. */
export function inspectionsDue(db: Database): { order: StoredWorkOrder; op?: StoredWoOp; qty: number }[] {
  const started = db(workOrders).rows.filter(({ status }) => status === 'STARTED')
  return started.flatMap((order) => {
    // The good quantity of the last operation is the output; an order without operations counts as
    // made in full.
    const made = order.ops.at(-1)?.goodQty ?? order.qty
    const articles = order.ops.filter((op) => lacksFirstArticle(db, order, op.id) && arrivedQty(order, op))
    // As finishedQty cancels out, the last entry comes to made less passed: 100 made, 60 finished
    // and 70 passed leave 30. The filter drops it when it is 0.
    return [
      ...articles.map((op) => ({ order, op, qty: 1 })),
      { order, qty: made > order.finishedQty ? uninspectedQty(db, order, made - order.finishedQty) : 0 },
    ].filter(({ qty }) => qty)
  })
}

/** For seeds and tests: the first article of an operation passes, or the final inspection of a quantity. */
export function passInspection(
  db: Database,
  order: StoredWorkOrder,
  of: { opId: number } | { qty: number },
): void {
  const by = actor(db, 'tangli')
  const inspectQty = 'qty' in of ? of.qty : 1
  // Without a planId, verdictOf takes the result as given, if defects, sample and lot are in
  // ascending order. Capping the sample at the quantity keeps lots below 8 within that rule. The
  // order number as source is what links the inspection to the order, where accepted looks for it.
  const inspection = draftInspection(by, {
    type: 'qty' in of ? 'FQC' : 'FAI',
    sourceNo: order.woNo,
    woOpId: 'opId' in of ? of.opId : null,
    materialId: order.materialId,
    batchNo: null,
    inspectQty,
    defectType: null,
    defectDesc: null,
    inspectDate: day(),
    remark: null,
    sampleQty: Math.min(inspectQty, 8),
    defectQty: 0,
    result: 'PASS',
  })
  confirmInspection(by, inspection)
}

export default defineModule({
  name: 'qms',
  listeners: [
    woReported.listen(({ db }, { woId, opId, opName }) => {
      // Throwing is how this listener and the next one stop the step that announced itself.
      if (!lacksFirstArticle(db, db(workOrders).get(woId), opId)) return
      throw new Refusal(
        `工序「${opName}」首件检验合格后才能报工`,
        `"${opName}" needs a passed first article first`,
      )
    }),
    woFinishing.listen(({ db }, { order, qty }) => {
      const missing = uninspectedQty(db, order, qty)
      if (missing)
        throw new Refusal(`还有 ${missing} 未通过成品检验`, `${missing} have not passed the final inspection`)
    }),
    woStepDue.listen(({ db }, { order, qty, report }) => {
      // Here what is missing gets passed instead of refused. A step with a report concerns an
      // operation, so only its first article matters; one without concerns finished goods.
      if (report && lacksFirstArticle(db, order, report.opId))
        passInspection(db, order, { opId: report.opId })
      const missing = report ? 0 : uninspectedQty(db, order, qty)
      if (missing) passInspection(db, order, { qty: missing })
    }),
  ],
})
