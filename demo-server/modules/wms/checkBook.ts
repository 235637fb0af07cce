// Stock counts: a draft states what was found, and its confirmation books the differences.
import type { StockCheckHead, StockCheckLinePayload, StockCheckPayload } from '../../../src/api/wms/check.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import { moveStock, serialsAt, type StockLine } from '../../books/stock.ts'
import { isSameSlot, materialText, stockAt, type Movement, type Slot } from '../../books/stockTables.ts'
import { now } from '../../clock.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { listed, startApproval } from '../workflow/start.ts'
import { materials } from './catalogue.ts'
import { locations, warehouses } from './places.ts'

/**
 * One slot of a count, identified by warehouse, location, material and batch. bookQty is what the
 * books held when readBooks last ran, actualQty is null while the slot is uncounted, and
 * diffAmount stays null until adjustStock has booked a difference.
 */
export interface StoredCheckLine extends StockCheckLinePayload, Slot {
  id: number
  bookQty: number
  diffAmount: number | null
}

/**
 * diffCount is derived from items, so both are replaced together with the result of readBooks. It
 * counts lines, not pieces: a serial line with one piece missing and another one extra counts
 * once.
 */
export interface StoredCheck extends StockCheckHead {
  flowInstanceId?: number | null
  diffCount: number
  items: StoredCheckLine[]
}

export const stockChecks = defineTable<StoredCheck>()

/**
 * The payload is checked by contentOf before nextNo runs, so a refused draft uses up no document
 * number.
 */
export function draftCheck(by: Actor, payload: StockCheckPayload): StoredCheck {
  const { db } = by
  return db(stockChecks).insert({
    ...contentOf(db, payload),
    docNo: nextNo(db, 'wms_check'),
    status: 'DRAFT',
    confirmBy: null,
    confirmByName: null,
    confirmTime: null,
    ...madeBy(by),
  })
}

/**
 * Replaces the lines as a whole: they are numbered from 1 again and their book quantities are read
 * anew.
 */
export function editCheck({ db }: Actor, check: StoredCheck, payload: StockCheckPayload): void {
  expectDraft(check)
  Object.assign(check, contentOf(db, payload))
}

/** Answers whether the differences went to approval. Lines that are not counted leave their stock alone. */
export function confirmCheck(by: Actor, check: StoredCheck): boolean {
  const { db, user } = by
  expectDraft(check)
  if (check.items.every(({ actualQty }) => actualQty === null)) {
    throw new Refusal('请先录入实盘数量', 'Enter the counted quantities first')
  }
  // The books may have moved since the draft was saved, so quantities and diffCount are refreshed
  // before anything is compared or submitted.
  Object.assign(check, readBooks(db, check.items))
  // What is confirmed are these differences: goods may come and go until the approval.
  const corrections = check.items.flatMap((line) => correctionsOf(db, line))
  const differs = (line: StoredCheckLine) => correctionsOf(db, line).length > 0
  const own = check.items.filter(differs)
  // Two counts of one slot would each book the same difference. A count in approval therefore
  // blocks this one if both have a differing line for the same slot; lines that agree with the
  // books don't block.
  const waiting = db(stockChecks).rows.find(
    ({ status, items }) =>
      status === 'APPROVING' &&
      items.some((line) => differs(line) && own.some((slot) => isSameSlot(slot, line))),
  )
  if (waiting) {
    throw new Refusal(
      `盘点单 ${waiting.docNo} 的差异正在审批，请等审批结束`,
      `The differences of ${waiting.docNo} are in approval; wait until that has ended`,
    )
  }
  // Without differences there is nothing to approve, and the count goes straight to adjustStock,
  // which then only closes it.
  const submitted =
    check.diffCount > 0 &&
    startApproval(db, {
      kind: 'wms_check',
      record: check,
      documentNo: check.docNo,
      link: `/wms/check?id=${check.id}`,
      userId: user.id,
      details: [
        listed(
          own.map(({ materialId, batchNo, bookQty, actualQty }) => {
            return `${materialText(db, materialId)} ${batchNo ?? ''}：账面 ${bookQty}，实盘 ${actualQty}`
          }),
          '差异',
        ),
      ],
      // Runs when the approval ends and books the corrections captured above, in the approver's
      // name. Any outcome but APPROVED makes the count a draft again, so it can be edited and
      // confirmed anew.
      ended: ({ status }, approver) =>
        status === 'APPROVED' ? adjustStock(approver, check, corrections) : (check.status = 'DRAFT'),
    })
  if (!submitted) adjustStock(by, check, corrections)
  return submitted
}

export function expectDraft({ status }: StoredCheck): void {
  if (status !== 'DRAFT')
    throw new Refusal('盘点单不是草稿，不能操作', 'The stock count is no longer a draft')
}

/**
 * Freezing starts with the draft and lasts until the count is DONE. Movements of type CHECK pass,
 * because adjustStock moves the stock while its own count is not yet DONE and would otherwise
 * block itself.
 */
export function refuseWhileFrozen({ db }: Actor, moved: Movement[]): void {
  for (const { freeze, status, warehouseId, warehouseName, docNo } of db(stockChecks).rows) {
    if (!freeze || status === 'DONE') continue
    if (moved.some((movement) => movement.warehouseId === warehouseId && movement.bizType !== 'CHECK')) {
      throw new Refusal(
        `${warehouseName}正在盘点（${docNo}），不能出入库`,
        `${warehouseName} is frozen by the count ${docNo}`,
      )
    }
  }
}

function contentOf(db: Database, { warehouseId, bizDate, freeze, remark, items }: StockCheckPayload) {
  const warehouse = db(warehouses).find(warehouseId)
  if (!warehouse || !bizDate) throw new Refusal('请选择盘点仓库和日期', 'Choose the warehouse and the date')
  if (!items?.length) throw new Refusal('请添加盘点明细', 'Add the lines to count')
  const lines = items.map((item, index) => soundLine(db, warehouseId, item, index + 1))
  // A line is a repeat when the first line with its slot is not the line itself. With slots A, B,
  // A the third line finds the first one and is refused; two such lines would book the same
  // difference twice.
  const twice = lines.find((line) => lines.find((other) => isSameSlot(other, line)) !== line)
  if (twice) {
    const name = materialText(db, twice.materialId)
    throw new Refusal(`${name} 的库位和批次重复`, `${name} is listed twice for one location and batch`)
  }
  const head = { warehouseId, warehouseName: warehouse.name, bizDate, freeze: Boolean(freeze) }
  return { ...head, remark: remark ?? null, ...readBooks(db, lines) }
}

function soundLine(
  db: Database,
  warehouseId: number,
  item: StockCheckLinePayload,
  id: number,
): StoredCheckLine {
  const { materialId, locationId = null, actualQty = null, remark = null, costPrice = null } = item
  const { batchEnabled, serialEnabled } = db(materials).get(materialId)
  const name = materialText(db, materialId)
  // A blank batch number becomes null, and one given for a material without batches is dropped, so
  // that equal slots compare as equal.
  const batchNo = (batchEnabled && item.batchNo?.trim()) || null
  const serialNos = (serialEnabled && item.serialNos) || null
  if (locationId && db(locations).find(locationId)?.warehouseId !== warehouseId) {
    throw new Refusal('库位不属于所选仓库', 'The location is not in this warehouse')
  }
  if (batchEnabled && !batchNo) throw new Refusal(`${name} 需要填写批次号`, `${name} needs a batch`)
  // For serial materials the quantity must equal the number of distinct serials: "A,B,A" holds
  // two, so a count of 3 is refused. Without serials the set is empty, which fits both an
  // uncounted line and a count of 0.
  if ((actualQty ?? 0) < 0 || (serialEnabled && (actualQty ?? 0) !== new Set(serialNos?.split(',')).size)) {
    throw new Refusal(`${name} 的实盘数量有误`, `The counted quantity of ${name} is not valid`)
  }
  const slot = { warehouseId, locationId, materialId, batchNo }
  return { ...slot, id, actualQty, serialNos, remark, costPrice, bookQty: 0, diffAmount: null }
}

/**
 * Returns copies of the lines with fresh book quantities; a slot without a stock row counts as 0.
 * The corrections are counted on the copies because they depend on bookQty.
 */
function readBooks(db: Database, lines: StoredCheckLine[]): Pick<StoredCheck, 'items' | 'diffCount'> {
  const items = lines.map((line) => ({ ...line, bookQty: stockAt(db, line)?.qty ?? 0 }))
  return { items, diffCount: items.filter((line) => correctionsOf(db, line).length).length }
}

/**
 * Turns one line into the movements that bring the books to the count: none if uncounted or equal,
 * a negative quantity for a loss, a positive one for a gain. Only gains carry the entered cost
 * price.
 */
function correctionsOf(db: Database, line: StoredCheckLine): StockLine[] {
  const { warehouseId, locationId, materialId, batchNo, actualQty, bookQty, costPrice } = line
  if (actualQty === null) return []
  const change = (qty: number, serials?: string[]): StockLine[] =>
    qty
      ? [{ warehouseId, locationId, materialId, batchNo, qty, serials, cost: qty > 0 ? costPrice : null }]
      : []
  // Rounding keeps floating-point noise from passing as a difference: 0.3 - 0.1 gives
  // 0.19999999999999998 before it.
  if (!db(materials).get(materialId).serialEnabled) return change(round4(actualQty - bookQty))
  const booked = serialsAt(db, line)
  const found = line.serialNos?.split(',') ?? []
  const missing = booked.filter((serial) => !found.includes(serial))
  const extra = found.filter((serial) => !booked.includes(serial))
  // Serials are compared one by one, so equal totals can still differ. With A and B booked and B
  // and C found, A leaves with -1 and C comes in with +1.
  return [...change(-missing.length, missing), ...change(extra.length, extra)]
}

/**
 * Books the corrections and closes the count. The period check and moveStock come before the
 * status changes, so a refusal from either leaves the count unclosed.
 */
function adjustStock(by: Actor, check: StoredCheck, corrections: StockLine[]): void {
  const { db, user } = by
  const { id: docId, docNo, bizDate } = check
  checkPeriodOpen(db, bizDate)
  // Losses first: a piece that was found on another shelf leaves its old one before it comes in.
  const ordered = corrections.toSorted((a, b) => a.qty - b.qty)
  const moved = ordered.length ? moveStock(by, { bizType: 'CHECK', docId, docNo, bizDate }, ordered) : []
  for (const line of check.items) {
    const own = moved.filter((movement) => isSameSlot(movement, line))
    // A serial line can have both a loss and a gain, so its amount is the net of its movements.
    // Lines without a movement keep null.
    if (own.length) line.diffAmount = round2(sumOf(own, ({ costAmount }) => costAmount))
  }
  Object.assign(check, {
    status: 'DONE',
    confirmBy: user.id,
    confirmByName: user.nickname,
    confirmTime: now(),
  })
}
