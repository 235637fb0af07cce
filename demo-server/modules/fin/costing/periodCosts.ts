// A month's costs, summed from the stock movements and the work orders' documents that its run has seen.
import type { CostMaterialRow, CostRollStep, CostWorkOrderRow } from '../../../../src/api/fin/cost.ts'
import { changesValue, movements, type Movement } from '../../../books/stockTables.ts'
import { periodOf } from '../../../clock.ts'
import { round2, round4, sumOf } from '../../../money.ts'
import type { Database } from '../../../state.ts'
import {
  totalCost,
  woDocs,
  woReports,
  workOrders,
  type CostElements,
  type StoredWorkOrder,
} from '../../mes/workOrderBook.ts'
import { materials } from '../../wms/catalogue.ts'
import { materialNames } from '../names.ts'

/** A month, and the newest rows that count for it. */
export interface Cutoff {
  period: number
  /**
   * Ids, not dates, decide what a run has seen: a movement entered later but dated back into the
   * month stays out until the next run.
   */
  lastMovementId: number
  lastReportId: number
  lastDocId: number
}

/**
 * Takes the last row as the newest, which relies on rows being kept in ascending id order. An
 * empty table gives 0, so nothing counts.
 */
export const cutoffNow = (db: Database, period: number): Cutoff => ({
  period,
  lastMovementId: db(movements).rows.at(-1)?.id ?? 0,
  lastReportId: db(woReports).rows.at(-1)?.id ?? 0,
  lastDocId: db(woDocs).rows.at(-1)?.id ?? 0,
})

/**
 * Each name is also the prefix of two row fields, such as openQty and openAmount.
 */
const STEPS: CostRollStep[] = ['open', 'purchase', 'make', 'otherIn', 'issue', 'sales', 'otherOut', 'close']
/**
 * Movements out carry negative quantities; these steps are turned round so that the row shows them
 * as positive.
 */
const OUTGOING: CostRollStep[] = ['issue', 'sales', 'otherOut']

/**
 * Returns share the step of what they reverse and so reduce it instead of appearing as other
 * receipts or issues.
 */
const STEP_OF: Record<string, CostRollStep> = {
  OPENING: 'open',
  PURCHASE: 'purchase',
  PURCHASE_RETURN: 'purchase',
  PRODUCTION_RETURN: 'issue',
  SALES: 'sales',
  SALES_RETURN: 'sales',
  CONSIGN: 'sales',
}

function stepOf({ bizType, docBizType, qty }: Movement): CostRollStep {
  if (docBizType === 'PRODUCTION') return bizType === 'IN' ? 'make' : 'issue'
  // Kinds not in the table are sorted by direction.
  return STEP_OF[docBizType ?? ''] ?? (qty > 0 ? 'otherIn' : 'otherOut')
}

export function materialCosts(db: Database, { period, lastMovementId }: Cutoff): CostMaterialRow[] {
  const rows = new Map<number, CostMaterialRow>()
  for (const movement of db(movements).rows) {
    const { id, materialId, qty, costAmount } = movement
    const month = periodOf(movement.bizDate)
    // Later months are skipped, but earlier ones are kept because they make up the opening
    // balance.
    if (id > lastMovementId || month > period || !changesValue(db, movement)) continue
    if (!rows.has(materialId)) rows.set(materialId, blankRow(db, materialId))
    const row = rows.get(materialId)!
    // Each movement counts twice, in its step and in the closing balance. A sale of 3 with cost 30
    // arrives as -3 and -30: it adds 3 and 30 to sales, and takes 3 and 30 off the close.
    for (const step of [month < period ? 'open' : stepOf(movement), 'close'] as const) {
      const sign = OUTGOING.includes(step) ? -1 : 1
      // Rounding after each addition keeps floating-point remainders from building up, so a
      // balance that nets out is exactly 0 and the tests below can rely on it.
      row[`${step}Qty`] = round4(row[`${step}Qty`] + sign * qty)
      row[`${step}Amount`] = round2(row[`${step}Amount`] + sign * costAmount)
    }
  }
  for (const row of rows.values()) {
    // The unit cost is the average of what went out; issues of 4 for 40 and sales of 6 for 66 give
    // 106 / 10 = 10.6. If nothing went out on balance, the closing stock is used.
    const steps: CostRollStep[] = sumOf(OUTGOING, (step) => row[`${step}Qty`]) > 0 ? OUTGOING : ['close']
    const qty = sumOf(steps, (step) => row[`${step}Qty`])
    row.unitCost = qty ? round4(sumOf(steps, (step) => row[`${step}Amount`]) / qty) : 0
  }
  return [...rows.values()]
    .filter((row) => STEPS.some((step) => row[`${step}Qty`]))
    .toSorted((a, b) => a.id - b.id)
}

function blankRow(db: Database, id: number): CostMaterialRow {
  // All step fields start at 0 so that the running additions never meet undefined.
  const zeros = STEPS.flatMap((step) => [`${step}Qty`, `${step}Amount`]).map((key) => [key, 0])
  const costMethod = db(materials).find(id)?.costMethod ?? 'WEIGHTED'
  return { ...Object.fromEntries(zeros), ...materialNames(db, id), id, costMethod, unitCost: 0 }
}

export const hasEnded = ({ status }: StoredWorkOrder) => status === 'COMPLETED' || status === 'CLOSED'

/** What the order was charged and what it delivered in the months that count. */
export function activityOf(
  db: Database,
  { id }: StoredWorkOrder,
  counts: (month: number) => boolean,
  cutoff?: Cutoff,
) {
  // Without a cutoff, Infinity lets rows of any id through, so the answer reflects the present
  // state.
  const { lastDocId = Infinity, lastReportId = Infinity } = cutoff ?? {}
  const docs = db(woDocs).rows.filter(
    (doc) => doc.woId === id && doc.id <= lastDocId && counts(periodOf(doc.bizDate)),
  )
  const reports = db(woReports).rows.filter(
    (report) => report.woId === id && report.id <= lastReportId && counts(periodOf(report.reportDate)),
  )
  const receipts = docs.filter(({ kind }) => kind === 'FINISH' || kind === 'SCRAP')
  // Whatever is not a receipt counts as material taken; a RETURN is then subtracted.
  const issues = docs.filter((doc) => !receipts.includes(doc))
  const charged = {
    materialCost: sumOf(issues, ({ kind, materialCost }) =>
      kind === 'RETURN' ? -materialCost : materialCost,
    ),
    laborCost: sumOf(reports, ({ laborCost }) => laborCost),
    overheadCost: sumOf(reports, ({ overheadCost }) => overheadCost),
  }
  const finishedAmount = sumOf(receipts, totalCost)
  const products = receipts.filter(({ kind }) => kind === 'FINISH')
  // Scrap is left out of the quantity and the unit cost, though its value has left the order.
  // Charged 1,000, with 8 finished for 720 and scrap of 80: the unit cost is 90 and 200 is left.
  const finishedQty = sumOf(products, ({ totalQty }) => totalQty)
  const rest = (element: keyof CostElements) =>
    round2(charged[element] - sumOf(receipts, (doc) => doc[element]))
  return {
    ...charged,
    held: {
      materialCost: rest('materialCost'),
      laborCost: rest('laborCost'),
      overheadCost: rest('overheadCost'),
    },
    count: docs.length + reports.length,
    hours: sumOf(reports, ({ hours }) => hours),
    finishedQty,
    // With what scrap was worth, which is no part of a product's cost.
    finishedAmount,
    unitCost: finishedQty ? round4(sumOf(products, totalCost) / finishedQty) : null,
    left: round2(totalCost(charged) - finishedAmount),
  }
}

/**
 * Looks at documents after the period, because the status is today's. A completed order whose last
 * document is in May was still under way at the end of April and is over by May.
 */
const isOverBy = (db: Database, order: StoredWorkOrder, period: number) =>
  hasEnded(order) && !activityOf(db, order, (month) => month > period).count

/** What the orders that are under way at a month's end have taken and not delivered. */
export function workInProgress(db: Database, period: number): CostElements {
  // Sums all months up to the period without a cutoff, so it follows later entries, unlike the
  // figures of a run.
  const held = db(workOrders)
    .rows.filter((order) => !isOverBy(db, order, period))
    .map((order) => activityOf(db, order, (month) => month <= period).held)
  return {
    materialCost: sumOf(held, ({ materialCost }) => materialCost),
    laborCost: sumOf(held, ({ laborCost }) => laborCost),
    overheadCost: sumOf(held, ({ overheadCost }) => overheadCost),
  }
}

/** What an ended order has not delivered is lost in the month of its last document. */
export function workOrderCosts(db: Database, cutoff: Cutoff): CostWorkOrderRow[] {
  const { period } = cutoff
  return db(workOrders).rows.flatMap((order) => {
    // The month's own figures; held is taken out so that it does not end up in the row.
    const { count, left, held: _held, ...own } = activityOf(db, order, (month) => month === period, cutoff)
    const wipOpen = activityOf(db, order, (month) => month < period, cutoff).left
    const isOver = isOverBy(db, order, period)
    // An order without activity this month is listed only while it is under way and still holds a
    // value from before.
    if (!count && (isOver || !wipOpen)) return []
    // Goes entirely to one side: with 200 open, 1,000 charged and 1,150 delivered, the remaining
    // 50 is a loss if the order is over, otherwise work in progress.
    const rest = round2(wipOpen + left)
    return {
      id: order.id,
      woNo: order.woNo,
      ...materialNames(db, order.materialId),
      ...own,
      wipOpen,
      wipClose: isOver ? 0 : rest,
      lossAmount: isOver ? rest : 0,
    }
  })
}
