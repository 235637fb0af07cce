// Receipts, issues and transfers: those entered by hand, and those that business documents leave behind.
import type { StockDocLinePayload, StockDocPayload, StockDocRow } from '../../../src/api/wms/doc.ts'
import type { StockInType, StockOutType } from '../../../src/enums.ts'
import type { StockDocKind } from '../../../src/utils/wms/helpers.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import { moveStock, reverseStock, type StockLine } from '../../books/stock.ts'
import { isOwned, materialText, quantityOf, stockAt, type Movement } from '../../books/stockTables.ts'
import { day, isDate, now } from '../../clock.ts'
import { round4, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { announce, defineSignal } from '../../signals.ts'
import { defineTable, type Database } from '../../state.ts'
import { listed, startApproval } from '../workflow/start.ts'
import { materials } from './catalogue.ts'
import { warehouses } from './places.ts'
import { serialList, warehouseName } from './stockNames.ts'

/**
 * Lines are frozen by withTotal, so a change means a new list. warehouseId is set only on lines
 * filed from movements; lines entered by hand use the warehouse of their document.
 */
export type StoredDocLine = Readonly<StockDocLinePayload & { warehouseId?: number }>

/**
 * Keeps warehouse ids without their names. The kind decides which way book moves the goods and
 * which number series the document gets.
 */
export interface StoredStockDoc extends Omit<
  StockDocRow,
  'warehouseName' | 'warehouseNames' | 'toWarehouseName'
> {
  kind: StockDocKind
  items: StoredDocLine[]
}

export const stockDocs = defineTable<StoredStockDoc>()

/** What of a material is between two of the company's warehouses: on its way to this one, or to any for good stock. */
export const transfersUnderWay = (db: Database, materialId: number, warehouseId?: number) =>
  db(stockDocs)
    .rows.filter(({ status }) => status === 'TRANSIT')
    .filter(({ toWarehouseId: to }) =>
      warehouseId ? to === warehouseId : db(warehouses).find(to)?.type !== 'DEFECT',
    )
    .flatMap(({ docNo, bizDate: date, items }) =>
      items.flatMap((line) => (line.materialId === materialId ? { docNo, date, qty: line.qty } : [])),
    )

/**
 * Counts only transfers in TRANSIT, whose goods have left one warehouse and not yet reached the
 * other. Without a warehouseId it covers the destinations that are not of type DEFECT.
 */
export const transitQty = (db: Database, materialId: number, warehouseId?: number): number =>
  sumOf(transfersUnderWay(db, materialId, warehouseId), ({ qty }) => qty)

/** Below its safety stock with what is on its way there. */
export const isLowStock = (db: Database, materialId: number, warehouseId?: number): boolean =>
  quantityOf(db, materialId, warehouseId) + transitQty(db, materialId, warehouseId) <
  (db(materials).get(materialId).safetyStock ?? 0)

/** A draft was deleted, or a document reversed. */
export const stockDocUndone = defineSignal<StoredStockDoc>()

/**
 * The types a person may enter; soundContents refuses others. Transfers have no entry because they
 * carry no type.
 */
const MANUAL_TYPES = { in: ['OTHER', 'CONSIGN_IN'], out: ['OTHER', 'SCRAP'] }
const BIZ_TYPES = { in: 'IN', out: 'OUT', transfer: 'TRANSFER' } as const

/**
 * The contents are checked before nextNo runs, so refused input uses up no number.
 */
export function draftStockDoc(by: Actor, kind: StockDocKind, input: StockDocPayload): StoredStockDoc {
  const contents = soundContents(by.db, kind, input)
  const docNo = nextNo(by.db, `wms_${kind}`)
  return by.db(stockDocs).insert({ kind, docNo, status: 'DRAFT', ...contents, ...madeBy(by) })
}

/**
 * Kind and number stay as they were; the input replaces the rest of the contents, including all
 * lines.
 */
export function editStockDoc({ db }: Actor, doc: StoredStockDoc, input: StockDocPayload): void {
  expectDraft(doc)
  Object.assign(doc, soundContents(db, doc.kind, input))
}

/**
 * Listeners are told after the removal, so they no longer find the document in the table.
 */
export function removeStockDoc(by: Actor, doc: StoredStockDoc): void {
  expectDraft(doc)
  by.db(stockDocs).remove([doc.id])
  announce(by, stockDocUndone, doc)
}

/** Answers whether it waits for approval. */
export function confirmStockDoc(by: Actor, doc: StoredStockDoc): boolean {
  const { db } = by
  expectDraft(doc)
  // Drafts may be saved without lines, so this is checked at confirmation.
  if (!doc.items.length) throw new Refusal('请至少添加一行明细', 'Add at least one line')
  const lines = doc.items.map(({ materialId, qty }) => `${materialText(db, materialId)} × ${qty}`)
  const submitted = startApproval(db, {
    kind: 'wms_doc',
    record: doc,
    documentNo: doc.docNo,
    link: `/wms/${doc.kind}?id=${doc.id}`,
    userId: by.user.id,
    details: [
      { field: 'warehouseName', label: '仓库', type: 'INPUT', value: warehouseName(db, doc.warehouseId) },
      doc.kind === 'transfer'
        ? {
            field: 'toWarehouseName',
            label: '调入仓库',
            type: 'INPUT',
            value: warehouseName(db, doc.toWarehouseId),
          }
        : {
            field: 'bizType',
            label: '业务类型',
            type: 'SELECT',
            dictType: `wms_${doc.kind}_type`,
            value: doc.bizType,
          },
      listed(lines),
    ],
    // Runs when the approval ends, perhaps much later, so the document is fetched again by its id.
    // The one who decided last books it; any outcome but APPROVED returns it to draft.
    ended({ status }, last) {
      const current = last.db(stockDocs).get(doc.id)
      if (status === 'APPROVED') book(last, current)
      else current.status = 'DRAFT'
    },
  })
  if (!submitted) book(by, doc)
  // Answers from the status, not from submitted, so a document that has already moved on from
  // APPROVING is not reported as waiting.
  return doc.status === 'APPROVING'
}

export function receiveTransfer(by: Actor, doc: StoredStockDoc): void {
  if (doc.status !== 'TRANSIT')
    throw new Refusal('只有在途的调拨单可以收货', 'The transfer is not in transit')
  // Receipt is dated with the later of today and the document's date, as sorting puts that one
  // second: for 2024-05-01 and 2024-05-03 it takes the 3rd. Goods thus never arrive on a date
  // before they left.
  moveStock(by, { ...heading(doc), bizDate: [day(), doc.bizDate].toSorted()[1] }, arrivals(doc))
  const { id: receiveBy, nickname: receiveByName } = by.user
  Object.assign(doc, { status: 'DONE', receiveBy, receiveByName, receiveTime: now() })
}

/** Answers the red document. */
export function reverseStockDoc(by: Actor, doc: StoredStockDoc): StoredStockDoc {
  // Only a finished document without a source number can be reversed, and only once; a red
  // document cannot be reversed in turn.
  if (doc.status !== 'DONE' || doc.sourceNo || doc.redOf || doc.reversed) {
    throw new Refusal(`${doc.docNo} 不能冲销`, `${doc.docNo} cannot be reversed`)
  }
  checkPeriodOpen(by.db, day())
  const { kind, bizType, ioCategory, warehouseId, toWarehouseId } = doc
  // The red document mirrors the original with negated quantities, so a line of 5 becomes -5 and
  // the total follows. It is inserted first because reverseStock needs its id and number for the
  // counter-movements.
  const red = by.db(stockDocs).insert({
    kind,
    bizType,
    ioCategory,
    warehouseId,
    toWarehouseId,
    docNo: nextNo(by.db, `wms_${kind}`),
    status: 'DONE',
    bizDate: day(),
    inTransit: false,
    redOf: doc.id,
    redOfNo: doc.docNo,
    ...withTotal(doc.items.map((line) => ({ ...line, qty: -line.qty }))),
    ...madeBy(by),
    ...confirmedBy(by),
  })
  reverseStock(by, doc.docNo, { docId: red.id, docNo: red.docNo })
  doc.reversed = 1
  announce(by, stockDocUndone, doc)
  return red
}

/** Whatever another module moves in or out gets its completed document, under the movements' number. */
export function fileMovements(by: Actor, moved: Movement[]): void {
  const { db } = by
  const [first] = moved
  // The first movement speaks for the whole batch. Transfers and counts are not filed here.
  if (!first || (first.bizType !== 'IN' && first.bizType !== 'OUT')) return
  const known = db(stockDocs).rows.findLast(({ docNo }) => docNo === first.docNo)
  // The movements come from the document that already bears this number, as with those booked
  // here, so nothing needs filing.
  if (known && known.id === first.docId) return
  const lines = moved.map((movement) => filedLine(db, movement))
  // Further movements under a number already filed extend that document, and the total is taken
  // over old and new lines: 5 followed by 3 gives 8.
  if (known) return void Object.assign(known, withTotal([...known.items, ...lines]))
  const { docNo, docBizType, warehouseId, bizDate, sourceNo, partnerName } = first
  // Filed documents are DONE from the start, since their goods have already moved. With a source
  // number they are also closed to reverseStockDoc.
  db(stockDocs).insert({
    kind: first.bizType === 'IN' ? 'in' : 'out',
    docNo,
    status: 'DONE',
    bizType: docBizType,
    warehouseId,
    bizDate,
    inTransit: false,
    sourceNo: sourceNo ?? (docBizType === 'OPENING' ? '期初库存' : null),
    partnerName,
    ...withTotal(lines),
    ...madeBy(by),
    ...confirmedBy(by),
  })
}

/**
 * Asks only for a status and a number, so it also serves documents of other kinds.
 */
export function expectDraft({ status, docNo }: { status: string; docNo: string }): void {
  if (status !== 'DRAFT') throw new Refusal(`${docNo} 已不是草稿`, `${docNo} is no longer a draft`)
}

export function checkHead(
  db: Database,
  bizDate: string,
  ...warehouseIds: (number | null | undefined)[]
): void {
  if (!isDate(bizDate)) throw new Refusal('业务日期无效', 'The business date is not valid')
  if (!warehouseIds.every((id) => db(warehouses).find(id)))
    throw new Refusal('请选择仓库', 'Select a warehouse')
}

export function checkLine(db: Database, { materialId, qty }: { materialId: number; qty: number }): void {
  if (!db(materials).find(materialId)) throw new Refusal('请选择物料', 'Select a material')
  // The rounded value is what soundLine stores, so a quantity that rounds to 0 is refused here, as
  // are NaN and infinity.
  if (!(Number.isFinite(qty) && round4(qty) > 0)) {
    throw new Refusal('数量必须大于 0', 'The quantity must be above 0')
  }
}

function soundContents(db: Database, kind: StockDocKind, input: StockDocPayload) {
  const { warehouseId, bizDate } = input
  const isTransfer = kind === 'transfer'
  // Only transfers have a second warehouse. For the other kinds the first is passed twice, so a
  // missing destination does not cause a refusal.
  checkHead(db, bizDate, warehouseId, isTransfer ? input.toWarehouseId : warehouseId)
  if (!isTransfer && !MANUAL_TYPES[kind].includes(input.bizType ?? '')) {
    throw new Refusal('该类型的单据不能手工录入', 'Documents of this type cannot be entered by hand')
  }
  // Refuses when both sides are equal: consignment into an owned warehouse, or any other receipt
  // into a supplier's. CONSIGN_IN with a supplier's warehouse and OTHER with an owned one pass.
  if (kind === 'in' && (input.bizType === 'CONSIGN_IN') === isOwned(db, warehouseId)) {
    throw new Refusal('寄售入库与供应商寄售仓须同时选择', "Only consignment goes into a supplier's warehouse")
  }
  return {
    bizType: isTransfer ? null : input.bizType,
    ioCategory: input.ioCategory ?? null,
    warehouseId,
    toWarehouseId: isTransfer ? input.toWarehouseId : null,
    bizDate,
    inTransit: isTransfer && Boolean(input.inTransit),
    remark: input.remark || null,
    ...withTotal((input.items ?? []).map((line) => soundLine(db, kind, line))),
  }
}

/**
 * Builds the line from named fields, so anything else in the input is dropped. Cost prices are
 * kept for receipts only; issues and transfers store null.
 */
function soundLine(db: Database, kind: StockDocKind, line: StockDocLinePayload): StoredDocLine {
  checkLine(db, line)
  const { materialId, locationId, toLocationId, batchNo, productionDate, expiryDate, serialNos, remark } =
    line
  if (productionDate && expiryDate && expiryDate < productionDate) {
    throw new Refusal('有效期不能早于生产日期', 'The expiry date cannot be before the production date')
  }
  const costPrice = kind === 'in' ? line.costPrice : null
  // An absent price passes: null converts to 0 and undefined to NaN, and neither is below 0.
  if (Number(costPrice) < 0) throw new Refusal('成本价不能小于 0', 'The cost price cannot be below 0')
  const place = { locationId, toLocationId, batchNo, productionDate, expiryDate }
  return { materialId, qty: round4(line.qty), costPrice, serialNos, remark, ...place }
}

function filedLine(db: Database, movement: Movement): StoredDocLine {
  const { warehouseId, locationId, materialId, batchNo, bizType, qty, serials } = movement
  // The dates are read from the stock row of the slot, which must still exist when the movement is
  // filed.
  const { productionDate, expiryDate } = stockAt(db, movement)!
  const place = { warehouseId, locationId, batchNo, productionDate, expiryDate }
  // Issues move negative quantities but are filed as positive ones: a movement of -5 becomes a
  // line of 5. Without serials the join gives an empty string, stored as null.
  return { materialId, qty: bizType === 'IN' ? qty : -qty, serialNos: serials.join() || null, ...place }
}

/**
 * Sets lines and total together so that they cannot drift apart. The given line objects are frozen
 * themselves, not copies of them.
 */
const withTotal = (items: StoredDocLine[]) => ({
  items: items.map((line) => Object.freeze(line)),
  totalQty: sumOf(items, ({ qty }) => qty),
})

const confirmedBy = ({ user }: Actor) => ({
  confirmBy: user.id,
  confirmByName: user.nickname,
  confirmTime: now(),
})

/**
 * The header that ties movements to their document. Using the document's own id and number lets
 * fileMovements recognise them as already documented.
 */
const heading = ({ id, kind, docNo, bizType, bizDate }: StoredStockDoc) => ({
  bizType: BIZ_TYPES[kind],
  docBizType: bizType as StockInType | StockOutType | null,
  docId: id,
  docNo,
  bizDate,
})

/**
 * Lines hold positive quantities, and sign gives the direction: 1 brings goods in, -1 takes them
 * out. The warehouseId given here overrides one on the line.
 */
const stockLine = (line: StoredDocLine, warehouseId: number, sign: number): StockLine => ({
  ...line,
  warehouseId,
  qty: sign * line.qty,
  serials: serialList(line.serialNos),
  cost: line.costPrice,
})

/**
 * The receiving side of a transfer: the same lines, placed at their destination location.
 */
const arrivals = ({ items, toWarehouseId }: StoredStockDoc) =>
  items.map((line) => stockLine({ ...line, locationId: line.toLocationId }, toWarehouseId!, 1))

function book(by: Actor, doc: StoredStockDoc): void {
  checkPeriodOpen(by.db, doc.bizDate)
  const { kind, items, warehouseId, toWarehouseId, inTransit } = doc
  // Goods in transit could never be received there.
  if (toWarehouseId && !isOwned(by.db, toWarehouseId)) {
    throw new Refusal(
      '不能调拨到供应商寄售仓',
      "Nothing can be transferred to a supplier's consignment warehouse",
    )
  }
  // A transfer starts like an issue, with negative quantities at the source warehouse.
  const lines = items.map((line) => stockLine(line, warehouseId, kind === 'in' ? 1 : -1))
  // A direct transfer of 10 books -10 and +10 in one call. One in transit books only the -10 and
  // stays in TRANSIT until receiveTransfer books the arrival.
  moveStock(by, heading(doc), kind === 'transfer' && !inTransit ? [...lines, ...arrivals(doc)] : lines)
  // Status and confirmer are set after the movement, so a refusal by moveStock leaves them as they
  // were.
  Object.assign(doc, { status: inTransit ? 'TRANSIT' : 'DONE' }, confirmedBy(by))
}
