// Work orders and the steps of their life. Their stock documents are in `workOrderDocs.ts`.
import type {
  WoDoc,
  WoOp,
  WoReport,
  WoReportPayload,
  WorkOrderPayload,
  WorkOrderRow,
  WoSplitPayload,
} from '../../../src/api/mes/wo.ts'
import type { WorkOrderSource, WorkOrderStatus } from '../../../src/enums.ts'
import {
  leftToReceive,
  leftToReport,
  madeQty,
  piecesFor,
  withoutReplacements,
} from '../../../src/utils/mes/wo.ts'
import { madeBy, users, type Actor, type Made } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, isDate, now } from '../../clock.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { announce, defineSignal } from '../../signals.ts'
import { defineState, defineTable, type Database, type Row } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { warehouses } from '../wms/places.ts'
import { boms, defaultBomOf } from './bomBook.ts'
import { partsOf } from './materials.ts'
import { workCenters } from './plant.ts'

/**
 * One material of an order. What is still to be issued follows from the three quantities, as
 * toIssueQty works out.
 */
export interface StoredWoMaterial extends Row {
  materialId: number
  /** With the expected loss. */
  unitQty: number
  /**
   * Derived from unitQty and the order's quantity by resize; change the quantity through resize or
   * the two drift apart.
   */
  requiredQty: number
  /** What supplements have added; counted when they are issued. */
  supplementQty: number
  /** Supplements included, returns taken off. */
  issuedQty: number
}

export type StoredWoOp = Omit<WoOp, 'workCenterName'>

type Names = 'materialCode' | 'materialName' | 'spec' | 'unit' | 'batchEnabled' | 'serialEnabled'

/**
 * Materials and operations live inside the order's row, so an order made from another needs new
 * line objects, or both would share their progress.
 */
export interface StoredWorkOrder extends Omit<WorkOrderRow, Names | 'warehouseName'> {
  /** The MRP run, plan or nonconformance report that asked for it. */
  sourceNo: string | null
  salesOrderId: number | null
  materials: StoredWoMaterial[]
  ops: StoredWoOp[]
}

/**
 * Copies the operation's name, sequence and standard hours, so the report stays as it was written
 * whatever happens to the operation.
 */
export interface StoredWoReport extends WoReport, Made {
  woId: number
  opId: number
  workCenterId: number
  /** For one unit, as the operation had them. */
  stdHours: number
  operatorId: number
  equipmentId: number | null
  moldId: number | null
  /** At the work centre's rates of that day. */
  laborCost: number
  overheadCost: number
}

/**
 * The three costs are positive for each kind that costsOf adds up; that function gives a RETURN
 * its minus sign.
 */
export interface StoredWoDoc extends Required<Omit<WoDoc, 'warehouseName'>>, Made {
  woId: number
  warehouseId: number
  materialCost: number
  laborCost: number
  overheadCost: number
  remark: string | null
}

export const workOrders = defineTable<StoredWorkOrder>()
export const woReports = defineTable<StoredWoReport>()
export const woDocs = defineTable<StoredWoDoc>()

/** Lines and operations are numbered across orders, since kitting and inspections refer to them. */
const lineIds = defineState(() => ({ last: 0 }))

/** The plant adds the names of equipment and mould and the shots; a listener may refuse the report. */
export const woReported = defineSignal<StoredWoReport>()
/** Before finished goods are received; a listener may refuse them. */
export const woFinishing = defineSignal<{ order: StoredWorkOrder; qty: number }>()
/** Completed or closed. */
export const woEnded = defineSignal<StoredWorkOrder>()
/** In the history only, just before a report (which listeners may complete) or, without one, a receipt of `qty`. */
export const woStepDue = defineSignal<{ order: StoredWorkOrder; qty: number; report?: WoReportPayload }>()

export const isInProgress = ({ status }: Pick<StoredWorkOrder, 'status'>): boolean =>
  status === 'RELEASED' || status === 'STARTED'

/** Not finished by the planned day. */
export const isLate = (order: StoredWorkOrder): boolean =>
  isInProgress(order) && (order.planEnd ?? '9') < day()

/** Something may still be made of it: drafts too. */
export const isOpen = (order: StoredWorkOrder): boolean => order.status === 'DRAFT' || isInProgress(order)

export const openWorkOrders = (db: Database): StoredWorkOrder[] => db(workOrders).rows.filter(isOpen)

/**
 * Never below zero: with 10 required, 2 supplemented and 13 issued the answer is 0, not -1.
 */
export const toIssueQty = ({ requiredQty, supplementQty, issuedQty }: StoredWoMaterial): number =>
  Math.max(0, round4(requiredQty + supplementQty - issuedQty))

/** Not all has been issued that its pieces are made of. Scrapped ones need no more, unless they are made anew. */
export function lacksMaterials(order: StoredWorkOrder): boolean {
  // The part of the order that still counts. With 100 ordered, 40 finished and 50 left to receive
  // the share is 0.9, so a line requiring 200 needs 180 issued.
  const share = (order.finishedQty + leftToReceive(withoutReplacements(order))) / order.qty
  // Supplements are added whole and not scaled by the share, because they are extra material on
  // top of the recipe.
  const isLacking = ({ requiredQty, supplementQty, issuedQty }: StoredWoMaterial) =>
    round4(requiredQty * share + supplementQty) > issuedQty
  return isInProgress(order) && order.materials.some(isLacking)
}

export const remainingHours = (order: StoredWorkOrder, op: StoredWoOp): number =>
  round2(leftToReport(order, op) * op.stdHours)

export interface WorkOrderInput extends Partial<WorkOrderPayload> {
  materialId: number
  qty: number
  /** REWORK makes a rework order, which needs only the product itself. */
  source?: WorkOrderSource
  sourceNo?: string | null
  sourceWoId?: number | null
  salesOrderId?: number | null
}

/**
 * Creates a draft from the recipe. soundContents is spread first and throws on bad input before
 * unstarted draws a number, so a refused order uses none up.
 */
export function draftWorkOrder(by: Actor, input: WorkOrderInput): StoredWorkOrder {
  const { source = 'MANUAL', sourceNo = null, sourceWoId = null, salesOrderId = null } = input
  const woType = source === 'REWORK' ? 'REWORK' : 'NORMAL'
  return by.db(workOrders).insert({
    ...soundContents(by.db, input, woType === 'REWORK'),
    ...unstarted(by),
    woType,
    source,
    sourceNo,
    sourceWoId,
    salesOrderId,
    status: 'DRAFT',
    releaseTime: null,
    releaseByName: null,
  })
}

/**
 * Builds materials and operations anew from the bill of materials, with new line ids. That is why
 * it is limited to drafts: on a running order it would wipe what was issued and reported.
 */
export function editWorkOrder({ db }: Actor, order: StoredWorkOrder, input: WorkOrderPayload): void {
  expectStatus(order, 'DRAFT')
  Object.assign(order, soundContents(db, input, order.woType === 'REWORK'))
}

export function releaseWorkOrder({ user }: Actor, order: StoredWorkOrder): void {
  expectStatus(order, 'DRAFT')
  Object.assign(order, { status: 'RELEASED', releaseTime: now(), releaseByName: user.nickname })
}

/**
 * Adjusts a running order. With 60 made of 100, it can go down to 60 but not to 59.
 */
export function changeWorkOrderQty(by: Actor, order: StoredWorkOrder, qty: number): void {
  expectInProgress(order)
  checkQty(by.db, order.materialId, qty)
  const made = madeQty(order)
  if (qty < made) {
    throw new Refusal(
      `计划数量不能少于已生产的 ${made}`,
      `The quantity cannot be below the ${made} already made`,
    )
  }
  resize(order, qty)
  // Lowering the quantity to what has already been received leaves nothing to wait for, so the
  // order completes at once.
  if (order.finishedQty >= qty) endWorkOrder(by, order, 'COMPLETED')
}

/** The new order has the same materials and operations; what was issued and reported stays with the old one. */
export function splitWorkOrder(by: Actor, order: StoredWorkOrder, input: WoSplitPayload): StoredWorkOrder {
  const { db } = by
  const { qty, planStart = null, planEnd = null } = input
  expectStatus(order, 'DRAFT', 'RELEASED', 'STARTED')
  checkQty(db, order.materialId, qty)
  checkDates(planStart, planEnd)
  const rest = round4(order.qty - qty)
  // Two limits on what stays behind. It must exceed the finished quantity, or the old order would
  // stay open with nothing left to receive, and it must cover what is already made. Of 100 with 70
  // made and 50 finished, 30 can be split off but 31 cannot.
  if (rest <= order.finishedQty || rest < madeQty(order)) {
    throw new Refusal('只能拆出尚未生产的一部分数量', 'Only a part of what is not made yet can be split off')
  }
  // The order of the spreads matters: unstarted replaces the copied number, progress and creator,
  // and the cleared id keeps the new row from taking the old one's. A part of a STARTED order
  // becomes RELEASED, since nothing has been reported on it.
  const part = db(workOrders).insert({
    ...order,
    ...unstarted(by),
    id: undefined,
    source: 'SPLIT',
    sourceWoId: order.id,
    status: order.status === 'DRAFT' ? 'DRAFT' : 'RELEASED',
    planStart,
    planEnd,
    materials: order.materials.map((line) => newLine(db, line)),
    ops: order.ops.map((op) => newOp(db, op)),
  })
  // The copied lines start with a required quantity of 0, so this call fills them in; the next one
  // shrinks the old order's needs to match.
  resize(part, qty)
  resize(order, rest)
  return part
}

/**
 * Books output and hours on an operation. The function's own checks come before the first change,
 * so input they refuse leaves operation and order untouched.
 */
export function reportWork(by: Actor, order: StoredWorkOrder, input: WoReportPayload): StoredWoReport {
  const { db, user } = by
  const { reportDate, goodQty, hours, equipmentId = null, moldId = null } = input
  const scrapQty = input.scrapQty ?? 0
  expectInProgress(order)
  const op = order.ops.find(({ id }) => id === input.opId)
  if (!op) throw new Refusal('工序不属于该工单', 'The operation does not belong to this work order')
  if (!isDate(reportDate) || reportDate > day()) {
    throw new Refusal('请选择今天或之前的报工日期', 'Choose a report date up to today')
  }
  if (!isAmount(hours)) throw new Refusal('请填写实际工时', 'Enter the actual hours')
  // Either quantity may be 0, but not both; a report of scrap alone is valid.
  if (!isAmount(goodQty) || !isAmount(scrapQty) || !(goodQty + scrapQty)) {
    throw new Refusal('请填写合格数或报废数', 'Enter a good or a scrap quantity')
  }
  // The limit applies to the running total. If 80 pieces reach the operation and 60 are reported
  // good, 20 more pass and 25 are refused.
  const most = piecesFor(order, op)
  if (round4(op.goodQty + goodQty) > most) {
    throw new Refusal(
      `累计合格数不能超过到达该工序的 ${most}`,
      `Good output cannot exceed the ${most} that reach this operation`,
    )
  }
  // Without an operator the work counts for the user who reports it. A work centre that is not
  // found gives rates of 0, so the report is still booked, at no cost.
  const operator = input.operatorId ? db(users).get(input.operatorId) : user
  const { laborRate = 0, overheadRate = 0 } = db(workCenters).find(op.workCenterId) ?? {}
  // Rounding after each addition keeps floating-point remainders from piling up and tripping the
  // limit above.
  op.goodQty = round4(op.goodQty + goodQty)
  op.scrapQty = round4(op.scrapQty + scrapQty)
  op.hours = round2(op.hours + hours)
  order.status = 'STARTED'
  // The piece wage pays for good pieces alone: 12 good and 3 scrapped at 0.5 give 6. It stays null
  // without a piece rate, which tells "not paid by piece" from a wage of 0.
  const report = db(woReports).insert({
    woId: order.id,
    opId: op.id,
    opSeq: op.seq,
    opName: op.name,
    workCenterId: op.workCenterId,
    stdHours: op.stdHours,
    reportDate,
    goodQty,
    scrapQty,
    hours,
    operatorId: operator.id,
    operatorName: operator.nickname,
    pieceWage: op.pieceRate === null ? null : round2(op.pieceRate * goodQty),
    laborCost: round2(hours * laborRate),
    overheadCost: round2(hours * overheadRate),
    equipmentId,
    equipmentName: null,
    moldId,
    moldCode: null,
    shots: null,
    remark: input.remark || null,
    ...madeBy(by),
  })
  // Announced last, so that listeners get the stored row and can complete it.
  announce(by, woReported, report)
  return report
}

export type CostElements = Pick<StoredWoDoc, 'materialCost' | 'laborCost' | 'overheadCost'>

export const totalCost = ({ materialCost, laborCost, overheadCost }: CostElements): number =>
  round2(materialCost + laborCost + overheadCost)

/** What issues and reports have charged to the order, and what receipts have taken into stock. */
export function costsOf(
  db: Database,
  { id }: StoredWorkOrder,
): Record<'collected' | 'received', CostElements> {
  const docs = db(woDocs).rows.filter(({ woId }) => woId === id)
  const reports = db(woReports).rows.filter(({ woId }) => woId === id)
  // FINISH and SCRAP documents take cost out of the order; whatever is left counts as an issue.
  // Issues of 500 and a return of 80 collect 420 of material.
  const receipts = docs.filter(({ kind }) => kind === 'FINISH' || kind === 'SCRAP')
  const issues = docs.filter((doc) => !receipts.includes(doc))
  return {
    collected: {
      materialCost: sumOf(issues, ({ kind, materialCost }) =>
        kind === 'RETURN' ? -materialCost : materialCost,
      ),
      laborCost: sumOf(reports, ({ laborCost }) => laborCost),
      overheadCost: sumOf(reports, ({ overheadCost }) => overheadCost),
    },
    received: {
      materialCost: sumOf(receipts, ({ materialCost }) => materialCost),
      laborCost: sumOf(receipts, ({ laborCost }) => laborCost),
      overheadCost: sumOf(receipts, ({ overheadCost }) => overheadCost),
    },
  }
}

/**
 * Splits the collected cost at closing. With 1000 collected and 950 received, 950 goes to stock
 * and 50 to expense; with 1030 received, stock is capped at 1000 and expense is 0, never negative.
 */
export function closingCost(db: Database, order: StoredWorkOrder) {
  const { collected, received } = costsOf(db, order)
  const total = totalCost(collected)
  const toStock = Math.min(total, totalCost(received))
  return { total, toStock, toExpense: round2(total - toStock) }
}

/**
 * The costs are written before the order ends, so that listeners to woEnded already find them on
 * it.
 */
export function closeWorkOrder(by: Actor, order: StoredWorkOrder): void {
  expectInProgress(order)
  const { total, toStock } = closingCost(by.db, order)
  Object.assign(order, { closeCost: total, closeStockCost: toStock })
  endWorkOrder(by, order, 'CLOSED')
}

/**
 * Checks no status itself, so the caller must. Only completion stamps a finish time and name; a
 * closed order keeps them as they were.
 */
export function endWorkOrder(by: Actor, order: StoredWorkOrder, status: 'COMPLETED' | 'CLOSED'): void {
  order.status = status
  if (status === 'COMPLETED') Object.assign(order, { finishTime: now(), finishByName: by.user.nickname })
  announce(by, woEnded, order)
}

export const expectInProgress = (order: StoredWorkOrder): void => expectStatus(order, 'RELEASED', 'STARTED')

function expectStatus({ woNo, status }: StoredWorkOrder, ...allowed: WorkOrderStatus[]): void {
  if (allowed.includes(status)) return
  throw new Refusal(
    `工单 ${woNo} 当前状态不能执行此操作`,
    `The status of work order ${woNo} does not allow this`,
  )
}

/**
 * Number.isFinite refuses text, NaN and infinity without converting them. Zero passes, so callers
 * that need more than zero test for it separately.
 */
const isAmount = (value: unknown): value is number => Number.isFinite(value) && (value as number) >= 0

/**
 * The fields in which a new order differs from any it was copied from. Each call draws a work
 * order number, so call it after the checks.
 */
const unstarted = (by: Actor) => ({
  woNo: nextNo(by.db, 'mes_wo'),
  finishedQty: 0,
  finishTime: null,
  finishByName: null,
  closeCost: null,
  closeStockCost: null,
  ...madeBy(by),
})

/**
 * Sets quantity and needs together; issued and supplemented amounts stay. It takes just these two
 * fields, so it also works on contents that are not stored yet.
 */
function resize(order: Pick<StoredWorkOrder, 'qty' | 'materials'>, qty: number): void {
  order.qty = qty
  for (const line of order.materials) line.requiredQty = round4(line.unitQty * qty)
}

/**
 * The required quantity is a placeholder until resize is called with the order's quantity.
 */
export function newLine(db: Database, { materialId, unitQty }: { materialId: number; unitQty: number }) {
  return { id: (db(lineIds).last += 1), materialId, unitQty, requiredQty: 0, supplementQty: 0, issuedQty: 0 }
}

/**
 * What a bill of materials' step and an existing operation have in common, so newOp serves both a
 * new order and a split.
 */
type Step = Pick<StoredWoOp, 'seq' | 'name' | 'workCenterId' | 'stdHours' | 'pieceRate' | 'firstArticle'>

/**
 * Picks the fields by name instead of spreading the step, so the progress and id of an operation
 * being split are not carried over.
 */
function newOp(
  db: Database,
  { seq, name, workCenterId, stdHours, pieceRate, firstArticle }: Step,
): StoredWoOp {
  const progress = { goodQty: 0, scrapQty: 0, hours: 0, planStart: null, planEnd: null }
  return {
    id: (db(lineIds).last += 1),
    seq,
    name,
    workCenterId,
    stdHours,
    pieceRate,
    firstArticle,
    ...progress,
  }
}

/**
 * Turns input into the contents of an order, for a new draft as well as an edited one. Quantity
 * and dates are checked before the recipe is looked up and line ids are drawn.
 */
function soundContents(db: Database, input: WorkOrderInput, isRework: boolean) {
  const { materialId, qty, planStart = null, planEnd = null, remark = null } = input
  checkQty(db, materialId, qty)
  checkDates(planStart, planEnd)
  const { bomId, bomVersion, parts, steps } = recipeOf(db, materialId, input.bomId ?? null, isRework)
  // The product's default warehouse fills in for a missing one. An id that matches no warehouse is
  // stored as null.
  const warehouseId = input.warehouseId ?? db(materials).get(materialId).defaultWarehouseId
  const contents = {
    materialId,
    bomId,
    bomVersion,
    qty,
    planStart,
    planEnd,
    warehouseId: db(warehouses).find(warehouseId)?.id ?? null,
    remark,
    materials: parts.map((part) => newLine(db, part)),
    ops: steps.map((step) => newOp(db, step)),
  }
  resize(contents, qty)
  return contents
}

/** Rework takes the product itself out of stock and passes it through the operations again. */
function recipeOf(db: Database, materialId: number, bomId: number | null, isRework: boolean) {
  // A BOM named in the input wins over the product's default.
  const bom = bomId ? db(boms).get(bomId) : defaultBomOf(db, materialId)
  const isUsable = bom?.materialId === materialId && bom.status === 1
  // A BOM must belong to the product and have status 1. A rework order that names none may go
  // without, and then has no operations; a BOM that is named must be usable even for rework.
  if (!isUsable && (bomId || !isRework)) {
    throw new Refusal('该产品没有可用的 BOM', 'This product has no usable bill of materials')
  }
  // The assertion holds because an ordinary order without a usable BOM was refused just above.
  const parts = isRework ? [{ materialId, unitQty: 1 }] : partsOf(db, bom!)
  return {
    bomId: bom?.id ?? null,
    bomVersion: bom?.version ?? null,
    parts,
    steps: bom?.ops ?? [],
  }
}

/**
 * A product with serial numbers is counted in whole pieces, so 2.5 is refused for it but accepted
 * for others.
 */
function checkQty(db: Database, materialId: number, qty: number): void {
  if (!isAmount(qty) || !qty) throw new Refusal('数量必须大于 0', 'The quantity must be above 0')
  if (db(materials).get(materialId).serialEnabled && !Number.isInteger(qty)) {
    throw new Refusal(
      '序列号管理的产品数量必须是整数',
      'A product with serial numbers needs a whole quantity',
    )
  }
}

function checkDates(start: string | null, end: string | null): void {
  // Covers malformed dates as well as a wrong order. Either date may be missing, and finishing on
  // the day of the start is allowed.
  if ([start, end].some((date) => date !== null && !isDate(date)) || (start && end && end < start)) {
    throw new Refusal(
      '计划完工日期不能早于计划开工日期',
      'The planned finish cannot be before the planned start',
    )
  }
}
