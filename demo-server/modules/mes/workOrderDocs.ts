// What a work order takes out of stock and brings in.
import type { WoDocItemPayload, WoDocPayload } from '../../../src/api/mes/wo.ts'
import type { WoDocKind } from '../../../src/enums.ts'
import { leftToReceive } from '../../../src/utils/mes/wo.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { expectIssued, issuedCost } from '../../books/issuedParts.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import { moveStock, type StockDocument } from '../../books/stock.ts'
import { materialText, unitCostOf } from '../../books/stockTables.ts'
import { isDate } from '../../clock.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { announce } from '../../signals.ts'
import type { Database } from '../../state.ts'
import { usualShelf } from '../wms/catalogue.ts'
import { warehouses } from '../wms/places.ts'
import { serialList } from '../wms/stockNames.ts'
import { planOf } from './materials.ts'
import { workCenters } from './plant.ts'
import {
  costsOf,
  endWorkOrder,
  expectInProgress,
  totalCost,
  woDocs,
  woFinishing,
  type CostElements,
  type StoredWoDoc,
  type StoredWoMaterial,
  type StoredWorkOrder,
} from './workOrderBook.ts'

export type WoDocItem = Pick<WoDocItemPayload, 'materialId' | 'qty'> & Partial<WoDocItemPayload>
export type WoDocInput = Pick<WoDocPayload, 'warehouseId' | 'bizDate'> & {
  remark?: string | null
  items: WoDocItem[]
}

export function issueMaterials(by: Actor, order: StoredWorkOrder, input: WoDocInput): StoredWoDoc {
  for (const [line, qty] of linesOf(by.db, order, input)) {
    // overIssueRate is a percentage, so 5 gives 1.05. The sum is rounded to four places before
    // Math.ceil, or a floating-point remainder such as 10.0000000001 would allow an eleventh
    // piece. With a need of 10.5, a rate of 0 and nothing issued, 11 may go out.
    const allowance = 1 + planOf(by.db, line.materialId).overIssueRate / 100
    // Nobody hands out half a sensor.
    const left = round4(Math.ceil(round4(line.requiredQty * allowance + line.supplementQty)) - line.issuedQty)
    if (qty > left) {
      const name = materialText(by.db, line.materialId)
      throw new Refusal(
        `${name} 最多还能领 ${left}，超出部分请申请补料`,
        `At most ${left} more of ${name} can be issued; request a supplement for the rest`,
      )
    }
    line.issuedQty = round4(line.issuedQty + qty)
  }
  order.status = 'STARTED'
  return post(by, order, 'ISSUE', input)
}

/** The request has set the limit. */
export function issueExtraMaterials(by: Actor, order: StoredWorkOrder, input: WoDocInput): StoredWoDoc {
  // Both quantities grow by the same amount, so an extra issue uses up none of the normal
  // allowance. With 10 required at a rate of 0, 5 issued and 2 extra, issueMaterials still has
  // room for 12 - 7 = 5.
  for (const [line, qty] of linesOf(by.db, order, input)) {
    line.supplementQty = round4(line.supplementQty + qty)
    line.issuedQty = round4(line.issuedQty + qty)
  }
  order.status = 'STARTED'
  return post(by, order, 'SUPPLEMENT', input)
}

export function returnMaterials(by: Actor, order: StoredWorkOrder, input: WoDocInput): StoredWoDoc {
  for (const [line, qty] of linesOf(by.db, order, input)) {
    if (qty > line.issuedQty) {
      const name = materialText(by.db, line.materialId)
      throw new Refusal(`${name} 只领了 ${line.issuedQty}`, `Only ${line.issuedQty} of ${name} was issued`)
    }
    // The quantity on the line says nothing about batches or serial numbers, so every item of this
    // material is also held against what the order was issued.
    for (const item of input.items)
      if (item.materialId === line.materialId) expectIssued(by.db, order.woNo, item)
    // What was issued again isn't needed any more, unless there was more than that, or it makes up for scrap.
    const surplus = Math.max(0, line.issuedQty - line.requiredQty - line.supplementQty)
    const scrapped = line.unitQty * sumOf(order.ops, ({ scrapQty }) => scrapQty)
    // A return first uses up the surplus, then the supplement. Required 6, supplement 1 and 10
    // issued make a surplus of 3, so returning 3 leaves the supplement at 1. Required 10,
    // supplement 2 and 7 issued have no surplus: returning 3 would bring the supplement to 0,
    // unless 2 pieces at a unitQty of 1 were scrapped, which holds it at 2.
    const needed = Math.max(scrapped, line.supplementQty - Math.max(0, qty - surplus))
    // Scrap without a supplement can make needed the larger number, and a return must not raise
    // the supplement.
    line.supplementQty = round4(Math.min(line.supplementQty, needed))
    line.issuedQty = round4(line.issuedQty - qty)
  }
  const doc = post(by, order, 'RETURN', input)
  return Object.assign(doc, { stockCostAdjust: doc.materialCost })
}

/** The last receipt takes all the cost that is left on the order; those before it are estimates. */
export function receiveProducts(by: Actor, order: StoredWorkOrder, input: WoDocInput): StoredWoDoc {
  const { db } = by
  const qty = productQty(db, order, input)
  // Without operations the ordered quantity is the limit. With them it's what the last one
  // reported as good: 19 good and none received leave 19, even for an order of 20.
  const left = round4((order.ops.at(-1)?.goodQty ?? order.qty) - order.finishedQty)
  if (qty > left) {
    throw new Refusal(
      `可入库数量只有 ${left}，请先完成末道工序报工`,
      `Only ${left} can be received; report the last operation first`,
    )
  }
  announce(by, woFinishing, { order, qty })
  Object.assign(order, { status: 'STARTED', finishedQty: round4(order.finishedQty + qty) })
  // Comes after the raise of finishedQty, since the order has to count this receipt before it can
  // turn out to be the last. An undefined result, from a part receipt or from remainingCost, falls
  // back to plannedCost.
  const actual = leftToReceive(order) ? undefined : remainingCost(db, order)
  const cost = actual ?? plannedCost(db, order, qty)
  // Stock takes one price per piece, whichever item it's on: elements of 70, 20 and 10 for 10
  // pieces give 10 each. post then books the whole value as materialCost, and the next step puts
  // the split over it.
  const doc = post(by, order, 'FINISH', input, () => totalCost(cost) / qty)
  Object.assign(doc, cost, { costBasis: actual ? 'ACTUAL' : null })
  if (order.finishedQty >= order.qty) endWorkOrder(by, order, 'COMPLETED')
  return doc
}

/** Scrap takes its value out of the order's cost, and no more than is left of that. */
export function receiveScrap(by: Actor, order: StoredWorkOrder, input: WoDocInput): StoredWoDoc {
  const { db } = by
  const qty = productQty(db, order, input)
  if (db(warehouses).get(input.warehouseId).type !== 'DEFECT') {
    throw new Refusal('报废品只能入不良品仓', 'Scrap goes into a warehouse for defective goods')
  }
  const stored = db(woDocs).rows.filter(({ woId, kind }) => woId === order.id && kind === 'SCRAP')
  const left = round4(sumOf(order.ops, (op) => op.scrapQty) - sumOf(stored, (doc) => doc.totalQty))
  if (qty > left) throw new Refusal(`待入库的报废数只有 ${left}`, `Only ${left} of reported scrap is left`)

  const rest = restOfCost(db, order)
  const most = Math.max(0, totalCost(rest))
  const priceOf = ({ costPrice }: WoDocItem) => costPrice ?? unitCostOf(db, order.materialId)
  const wanted = sumOf(input.items, (item) => item.qty * priceOf(item))
  // Where the wanted value exceeds what is left, all prices shrink by the same factor: 200 wanted
  // and 50 left book every item at a quarter. The 1 in place of a zero sum avoids 0 / 0, which
  // would be NaN.
  const doc = post(by, order, 'SCRAP', input, (item) => priceOf(item) * Math.min(1, most / (wanted || 1)))
  const part = most && doc.materialCost / most
  const [laborCost, overheadCost] = [round2(rest.laborCost * part), round2(rest.overheadCost * part)]
  // Material takes what the rounded shares leave, so the three add up to the document's value.
  // With 60, 30 and 10 left and 25 booked, labour gets 7.5, overhead 2.5 and material 15.
  const materialCost = round2(doc.materialCost - laborCost - overheadCost)
  return Object.assign(doc, { materialCost, laborCost, overheadCost })
}

function checkDoc(db: Database, order: StoredWorkOrder, { bizDate, items }: WoDocInput): void {
  expectInProgress(order)
  if (!isDate(bizDate) || !items?.length || !items.every(({ qty }) => qty > 0)) {
    throw new Refusal('请填写日期和大于 0 的数量', 'Enter a date and quantities above 0')
  }
  checkPeriodOpen(db, bizDate)
}

/** The order's material lines with what the document moves of each. */
function linesOf(db: Database, order: StoredWorkOrder, input: WoDocInput): Map<StoredWoMaterial, number> {
  checkDoc(db, order, input)
  // Items of the same material are added up before any limit is tested, so two batches of 6 count
  // as 12 against a limit of 10. The keys are the order's own lines, which the callers change in
  // place.
  const moved = new Map<StoredWoMaterial, number>()
  for (const { materialId, qty } of input.items) {
    const line = materialLineOf(db, order, materialId)
    moved.set(line, round4((moved.get(line) ?? 0) + qty))
  }
  return moved
}

export function materialLineOf(db: Database, order: StoredWorkOrder, materialId: number): StoredWoMaterial {
  const line = order.materials.find((each) => each.materialId === materialId)
  if (line) return line
  const name = materialText(db, materialId)
  throw new Refusal(`${name} 不是该工单的用料`, `${name} is not a material of this work order`)
}

function productQty(db: Database, order: StoredWorkOrder, input: WoDocInput): number {
  checkDoc(db, order, input)
  if (input.items.some(({ materialId }) => materialId !== order.materialId)) {
    throw new Refusal('只能入库该工单的产品', 'Only the product of this work order can be received')
  }
  return sumOf(input.items, ({ qty }) => qty)
}

function plannedCost(db: Database, order: StoredWorkOrder, qty: number): CostElements {
  // Standard hours times the work centre's rate, over all operations: 4 pieces at 0.5 hours and a
  // rate of 30 cost 60. A work centre that isn't found, or has no rate, adds nothing.
  const charge = (rate: 'laborRate' | 'overheadRate') =>
    round2(qty * sumOf(order.ops, (op) => op.stdHours * (db(workCenters).find(op.workCenterId)?.[rate] ?? 0)))
  return {
    materialCost: round2(qty * materialCostOf(db, order)),
    laborCost: charge('laborRate'),
    overheadCost: charge('overheadRate'),
  }
}

/**
 * Parts are priced at what this order's issues cost, so an estimate also works when none of them
 * are in stock any more.
 */
const materialCostOf = (db: Database, { woNo, materials }: StoredWorkOrder): number =>
  sumOf(materials, ({ materialId, unitQty }) => unitQty * issuedCost(db, woNo, materialId))

function restOfCost(db: Database, order: StoredWorkOrder): CostElements {
  const { collected, received } = costsOf(db, order)
  const rest = (element: keyof CostElements) => round2(collected[element] - received[element])
  return {
    materialCost: rest('materialCost'),
    laborCost: rest('laborCost'),
    overheadCost: rest('overheadCost'),
  }
}

/** Nothing where the estimates have taken more than the order has collected. */
function remainingCost(db: Database, order: StoredWorkOrder): CostElements | undefined {
  const cost = restOfCost(db, order)
  return cost.materialCost > 0 && totalCost(cost) > 0 ? cost : undefined
}

const STOCK_TYPES: Record<WoDocKind, Pick<StockDocument, 'bizType' | 'docBizType'>> = {
  ISSUE: { bizType: 'OUT', docBizType: 'PRODUCTION' },
  SUPPLEMENT: { bizType: 'OUT', docBizType: 'PRODUCTION' },
  RETURN: { bizType: 'IN', docBizType: 'PRODUCTION_RETURN' },
  FINISH: { bizType: 'IN', docBizType: 'PRODUCTION' },
  SCRAP: { bizType: 'IN', docBizType: 'SCRAP_IN' },
}

function post(
  by: Actor,
  order: StoredWorkOrder,
  kind: WoDocKind,
  { warehouseId, bizDate, remark = null, items }: WoDocInput,
  costOf?: (item: WoDocItem) => number | null | undefined,
): StoredWoDoc {
  const { db } = by
  const isOut = STOCK_TYPES[kind].bizType === 'OUT'
  const wmsDocNo = nextNo(db, isOut ? 'wms_out' : 'wms_in', bizDate)
  // Going out is a negative quantity here, though the document keeps it positive. Goods that come
  // in without a shelf get the material's usual one; for those going out the place stays open.
  const moved = moveStock(
    by,
    { ...STOCK_TYPES[kind], docNo: wmsDocNo, sourceNo: order.woNo, bizDate },
    items.map((item) => ({
      warehouseId,
      materialId: item.materialId,
      locationId: item.locationId ?? (isOut ? null : usualShelf(db, item.materialId, warehouseId)),
      batchNo: item.batchNo,
      productionDate: item.productionDate,
      expiryDate: item.expiryDate,
      qty: isOut ? -item.qty : item.qty,
      serials: serialList(item.serialNos),
      cost: costOf?.(item),
    })),
  )
  // Math.abs makes an issue's value positive like a receipt's. Labour and overhead start at 0, and
  // receiveProducts and receiveScrap write their split over the row that comes back.
  return db(woDocs).insert({
    woId: order.id,
    docNo: nextNo(db, 'mes_wo_doc', bizDate),
    kind,
    warehouseId,
    bizDate,
    totalQty: sumOf(items, ({ qty }) => qty),
    materialCost: Math.abs(sumOf(moved, ({ costAmount }) => costAmount)),
    laborCost: 0,
    overheadCost: 0,
    costBasis: null,
    stockCostAdjust: null,
    wmsDocNo,
    remark,
    ...madeBy(by),
  })
}
