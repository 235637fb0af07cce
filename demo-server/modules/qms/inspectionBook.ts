// Inspections: what they are about, their verdict, and what confirming one sets off.
import type { InspectionItemPayload, InspectionPayload } from '../../../src/api/mes/inspection.ts'
import type { InspectionPlanItem } from '../../../src/api/qms/plan.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { isHeld, rejectHold, releaseHold } from '../../books/holds.ts'
import { holds, materialText, movements, type Hold } from '../../books/stockTables.ts'
import { isDate } from '../../clock.ts'
import { round4, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { checkLine, expectDraft } from '../wms/docBook.ts'
import { raiseNcr, workOrderByNo } from './ncrBook.ts'
import { plans } from './plans.ts'
import { sampleFor } from './sampling.ts'
import { inspections, type StoredInspection } from './tables.ts'

export function draftInspection(by: Actor, input: InspectionPayload): StoredInspection {
  const { db } = by
  // Everything is checked and derived before nextNo is called, so refused input takes no number.
  const contents = soundContents(db, input)
  return db(inspections).insert({ ...contents, inspNo: nextNo(db, 'mes_qc'), status: 'DRAFT', ...madeBy(by) })
}

export function editInspection({ db }: Actor, inspection: StoredInspection, input: InspectionPayload): void {
  expectUnconfirmed(inspection)
  // The contents are built in full before the assignment, so a refusal leaves the draft untouched.
  // Number, status and maker stay, while the movements and the verdict are worked out afresh.
  Object.assign(inspection, soundContents(db, input))
}

/** A pass or a concession frees the held goods as far as they were inspected; a failure keeps them and raises a report. */
export function confirmInspection(by: Actor, inspection: StoredInspection): void {
  expectUnconfirmed(inspection)
  inspection.status = 'CONFIRMED'
  const { inspNo, result, movementIds, inspectQty, defectQty, defectDesc, items } = inspection
  // Only incoming inspections have movementIds, so for the other types this list is empty and no
  // stock is touched. Goods no longer held are passed over.
  const held = by.db(holds).rows.filter((hold) => isHeld(hold) && movementIds.includes(hold.movementId))
  if (result !== 'FAIL') return accept(by, inspection, held)
  for (const hold of held) {
    hold.inspNo = inspNo
    rejectHold(by, hold.id, '检验不合格')
  }
  const { type, sourceNo, materialId, batchNo, woId, woNo = null, supplierId, defectType } = inspection
  // Names the failed items for the description when no defect text was given. An inspection
  // without a plan has no items and gets the general wording.
  const failed = items.filter((item) => item.defectCount).map(({ name }) => name)
  // An incoming failure covers all the goods held, others just the defective pieces: holds of 30
  // and 20 with 3 defects give 50, while a final inspection of 120 with 3 defects gives 3. Where
  // that comes to 0, the inspected quantity is used.
  raiseNcr(by, {
    source: 'INSPECTION',
    inspNo,
    sourceNo,
    materialId,
    batchNo,
    woId,
    woNo,
    supplierId,
    defectType,
    qty: type === 'IQC' ? sumOf(held, ({ qty }) => qty) || inspectQty : defectQty || inspectQty,
    description: defectDesc || `${failed.join('、') || '检验'}不合格`,
    holdIds: held.map(({ id }) => id),
  })
}

/** What was sorted out beforehand isn't among the inspected goods and waits for its own inspection. */
function accept(by: Actor, { inspNo, inspectQty, result }: StoredInspection, held: Hold[]): void {
  // Spends the inspected quantity on the holds in turn: with 50 inspected and holds of 30 and 40,
  // the first is freed in full and the second for 20. The loop ends once nothing is left, and
  // rounding keeps a sliver from decimal arithmetic from freeing a little of the next hold.
  let left = inspectQty
  for (const hold of held) {
    const qty = Math.min(hold.qty, left)
    if (!qty) return
    left = round4(left - qty)
    hold.inspNo = inspNo
    releaseHold(by, hold.id, result === 'PASS' ? '检验合格' : '让步接收', qty)
  }
}

export const expectUnconfirmed = ({ status, inspNo }: StoredInspection): void =>
  expectDraft({ status, docNo: inspNo })

function soundContents(db: Database, input: InspectionPayload) {
  const { type, materialId, batchNo, inspectQty, defectType, defectDesc, inspectDate, remark } = input
  checkLine(db, { materialId, qty: inspectQty })
  if (!isDate(inspectDate)) throw new Refusal('检验日期无效', 'The inspection date is not valid')
  // A blank number becomes null. The type then decides what it refers to: a receipt for IQC, a
  // work order for the rest. The helper it doesn't concern is passed null and fills its fields
  // with empty values, so each stored inspection has the same fields.
  const sourceNo = input.sourceNo?.trim() || null
  return {
    type,
    sourceNo,
    materialId,
    batchNo,
    inspectQty,
    defectType,
    defectDesc,
    inspectDate,
    remark,
    ...receiptOf(db, type === 'IQC' ? sourceNo : null, input),
    ...workOf(db, type === 'IQC' ? null : sourceNo, input),
    ...verdictOf(db, input),
  }
}

/** Goods are known by the number of the purchase receipt or of its stock document. */
function receiptOf(db: Database, receiptNo: string | null, { materialId, batchNo }: InspectionPayload) {
  // Without a receipt number the inspection is tied to no movements, and confirming it frees or
  // rejects no goods.
  if (!receiptNo) return { movementIds: [], supplierId: null, supplierName: null }
  // Only movements with a positive quantity count as received. A batch narrows the choice, but
  // rows that carry no batch still match.
  const received = db(movements).rows.filter(
    (row) =>
      row.materialId === materialId &&
      row.qty > 0 &&
      (row.docNo === receiptNo || row.sourceNo === receiptNo) &&
      (!batchNo || !row.batchNo || row.batchNo === batchNo.trim()),
  )
  const [first] = received
  if (!first) {
    throw new Refusal(
      `收货单 ${receiptNo} 中没有该物料或批次`,
      `Receipt ${receiptNo} has no such material or batch`,
    )
  }
  // The partner of a sales return is not a supplier, so no supplier is recorded and none gets
  // blamed for a failure. Otherwise the first matching movement decides.
  const supplierId = first.docBizType === 'SALES_RETURN' ? null : first.partnerId
  return {
    movementIds: received.map(({ id }) => id),
    supplierId,
    supplierName: supplierId ? first.partnerName : null,
  }
}

/** A first article lets its operation begin, and a final inspection the product into stock. */
function workOf(db: Database, woNo: string | null, { type, woOpId, materialId }: InspectionPayload) {
  const order = workOrderByNo(db, woNo)
  // A first article and a final inspection must be of the product itself, as they open the gates
  // of its order. Other types may name an order while inspecting a different material, such as a
  // component.
  if (order && order.materialId !== materialId && (type === 'FAI' || type === 'FQC')) {
    const product = materialText(db, order.materialId)
    throw new Refusal(`工单 ${woNo} 生产的是 ${product}`, `Work order ${woNo} makes ${product}`)
  }
  // An operation is kept for first articles only, and they can't do without one; an unknown order
  // is refused here too, as it yields no operation.
  const op = type === 'FAI' ? order?.ops.find(({ id }) => id === woOpId) : undefined
  if (type === 'FAI' && !op) throw new Refusal('请选择该工单的工序', 'Select an operation of this work order')
  return { woId: order?.id ?? null, woNo, woOpId: op?.id ?? null, opName: op?.name ?? null }
}

function verdictOf(db: Database, input: InspectionPayload) {
  // The presence of the key, not its value, tells the two forms apart. Without a plan the
  // inspector's own result stands.
  if (!('planId' in input)) {
    const { sampleQty, defectQty, result } = input
    // Written as a negation so that a missing or NaN quantity is refused as well.
    if (!(defectQty >= 0 && defectQty <= sampleQty && sampleQty <= input.inspectQty)) {
      throw new Refusal(
        '不良数量不能大于抽样数量，抽样数量不能大于送检数量',
        'Defects cannot exceed the sample, nor the sample the lot',
      )
    }
    const noPlan = {
      planId: null,
      planName: null,
      sampleCode: null,
      acceptQty: null,
      rejectQty: null,
      items: [],
    }
    return { ...noPlan, sampleQty, defectQty, result }
  }
  const plan = db(plans).get(input.planId)
  const sample = sampleFor(plan, input.inspectQty)
  // Goes by the plan's items, so each needs an entry in the input; entries for items the plan
  // doesn't have are ignored.
  const items = plan.items.map((item) => {
    const found = input.items.find(({ planItemId }) => planItemId === item.id)
    if (!found)
      throw new Refusal('检验方案已变更，请重新打开检验单', 'The plan has changed: open the inspection again')
    return itemResult(item, found)
  })
  const defectQty = sumOf(items, ({ defectCount }) => defectCount)
  // Defects add up across items: with a reject number of 3, two items with 1 each still pass, but
  // a single defect on a critical item fails the lot.
  const fails = defectQty >= sample.rejectQty! || items.some((item) => item.critical && item.defectCount)
  return { planId: plan.id, planName: plan.name, ...sample, items, defectQty, result: verdict(fails) }
}

function itemResult(item: InspectionPlanItem, found: InspectionItemPayload) {
  // For measured items the defects are counted from the readings and any count sent along is
  // ignored. Values that aren't finite numbers are dropped.
  const measured = item.method === 'QUANTITATIVE' ? (found.measured ?? []).filter(Number.isFinite) : null
  // The limits themselves are within tolerance, and a missing limit is open: with 9.8 to 10.2,
  // readings of 9.8 and 10.25 give one defect.
  const isOut = (value: number) =>
    value < (item.lowerLimit ?? -Infinity) || value > (item.upperLimit ?? Infinity)
  const defectCount = measured ? measured.filter(isOut).length : Math.max(found.defectCount ?? 0, 0)
  // Frozen, so that a request needn't copy a year of measurements in order to be undone.
  return Object.freeze({
    ...item,
    planItemId: item.id,
    measured,
    defectCount,
    result: verdict(defectCount > 0),
  })
}

const verdict = (fails: boolean) => (fails ? ('FAIL' as const) : ('PASS' as const))
