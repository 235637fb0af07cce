// Nonconformance reports and what their dispositions do.
import type { NcrReview } from '../../../src/api/qms/ncr.ts'
import type { NcrDisposition } from '../../../src/enums.ts'
import { madeBy, rolesOf, users, type Actor, type Made } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { isHeld, keepFrom, releaseHold, releaseTo } from '../../books/holds.ts'
import { holds, materialText, movements, type Hold } from '../../books/stockTables.ts'
import { serialsAt } from '../../books/stock.ts'
import { day, now } from '../../clock.ts'
import { notify, settleMessages } from '../../messages.ts'
import { sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { draftWorkOrder, workOrders, type StoredWorkOrder } from '../mes/workOrderBook.ts'
import { tradeDocs } from '../scm/tradeBook.ts'
import { checkLine, draftStockDoc, type StoredStockDoc } from '../wms/docBook.ts'
import { startApproval } from '../workflow/start.ts'
import { ncrs, type StoredNcr } from './tables.ts'

/**
 * The checks come before nextNo, so a report refused for a blank description draws no number. The
 * caller supplies the source and holdIds; the status starts at OPEN whatever the source.
 */
export function raiseNcr(
  by: Actor,
  input: Omit<StoredNcr, 'id' | 'ncrNo' | 'status' | keyof Made>,
): StoredNcr {
  const { db } = by
  checkLine(db, input)
  if (!input.description?.trim()) throw new Refusal('请填写不合格描述', 'Describe the nonconformance')
  return db(ncrs).insert({ ...input, ncrNo: nextNo(db, 'qms_ncr'), status: 'OPEN', ...madeBy(by) })
}

/**
 * The values these fields have before a review. A refused approval and an undone scrap document
 * both fall back to them, which lets expectOpen admit the report again.
 */
const UNREVIEWED = {
  status: 'OPEN',
  disposition: null,
  responsibility: null,
  reviewOpinion: null,
  resultNote: null,
  doneTime: null,
} as const

/** What was to scrap them is taken back: the goods wait for another review. */
export function keepFromScrap(by: Actor, { docNo }: StoredStockDoc): void {
  const [hold] = keepFrom(by, docNo)
  const ncr = hold && by.db(ncrs).rows.findLast(({ holdIds }) => holdIds.includes(hold.id))
  if (ncr) Object.assign(ncr, UNREVIEWED)
}

/** As if they had just come in. */
function inspectAgain(db: Database, ncr: StoredNcr): void {
  // Holds already released are left out, so goods that have moved on do not return to PENDING.
  for (const hold of stillHeld(db, ncr))
    Object.assign(hold, { status: 'PENDING', inspNo: null, remark: null })
}

/** Answers whether the disposition waits for approval. */
export function reviewNcr(by: Actor, ncr: StoredNcr, review: NcrReview): boolean {
  const { db } = by
  const { disposition, responsibility, reviewOpinion } = review
  expectOpen(ncr)
  // hasOwn rejects inherited names such as "toString", which a plain lookup in DISPOSITIONS would
  // find.
  if (!Object.hasOwn(DISPOSITIONS, disposition) || !responsibility) {
    throw new Refusal('请选择处置方式和责任方', 'Select the disposition and the responsibility')
  }
  // REWORK below reads woId with a non-null assertion and relies on this check.
  if (disposition === 'REWORK' && !(ncr.woId && review.reworkWarehouseId)) {
    throw new Refusal(
      '返工需要关联工单并选择完工入库仓库',
      'Rework needs a work order and a completion warehouse',
    )
  }
  if (disposition === 'RETURN' && !(ncr.supplierId && ncr.sourceNo)) {
    throw new Refusal('只有来料可以退货', 'Only incoming goods can be returned')
  }
  // This must precede startApproval: the record is handed over there, and the approval flow picks
  // its branch by disposition.
  Object.assign(ncr, { disposition, responsibility, reviewOpinion })

  function carryOut(last: Actor) {
    // The handler runs before the status is set, so a handler that throws does not leave the
    // report DONE.
    ncr.resultNote = DISPOSITIONS[disposition](last, ncr, review)
    Object.assign(ncr, { status: 'DONE', doneTime: now() })
  }
  const submitted = startApproval(db, {
    kind: 'qms_ncr',
    record: ncr,
    documentNo: ncr.ncrNo,
    link: `/qms/ncr?chatKind=ncr&chatId=${ncr.id}`,
    userId: by.user.id,
    details: [{ field: 'material', label: '物料', type: 'INPUT', value: materialText(db, ncr.materialId) }],
    // Follow-up documents are made under the actor passed in at the end of the approval, not under
    // the reviewer. Any outcome but APPROVED reopens the report for another review.
    ended({ status }, last) {
      if (status === 'APPROVED') carryOut(last)
      else Object.assign(ncr, UNREVIEWED)
    },
  })
  if (!submitted) carryOut(by)
  return submitted
}

/** The inspection was misjudged: its goods wait for a new one. */
export function cancelNcr({ db }: Actor, ncr: StoredNcr): void {
  expectOpen(ncr)
  if (ncr.source !== 'INSPECTION')
    throw new Refusal('手工登记的处理单请直接删除', 'Delete a report made by hand')
  ncr.status = 'CANCELLED'
  inspectAgain(db, ncr)
}

/**
 * A missing or empty number is allowed and gives undefined, but a number that matches no order is
 * refused.
 */
export function workOrderByNo(db: Database, woNo: string | null): StoredWorkOrder | undefined {
  if (!woNo) return undefined
  const order = db(workOrders).rows.findLast((each) => each.woNo === woNo)
  if (!order) throw new Refusal(`工单 ${woNo} 不存在`, `Work order ${woNo} does not exist`)
  return order
}

/**
 * The source number may be that of the purchase receipt or of its warehouse document, so both are
 * compared. A null would match a receipt whose wmsDocNo is null, which is why RETURN reviews
 * require a source number.
 */
const receiptOf = (db: Database, no: string | null) =>
  db(tradeDocs).rows.find(
    ({ kind, docNo, wmsDocNo }) => kind === 'purchaseIn' && (docNo === no || wmsDocNo === no),
  )

/** Each answers the note of its result. */
const DISPOSITIONS: Record<NcrDisposition, (by: Actor, ncr: StoredNcr, review: NcrReview) => string> = {
  // No stock moves here and the holds stay as they are. The message carries ncrNo as its matter,
  // the key by which settleReturns later closes it. Without a matching receipt the link opens
  // without a source document.
  RETURN({ db }, { ncrNo, sourceNo, materialId, qty }) {
    const receipt = receiptOf(db, sourceNo)
    const buyers = db(users).rows.filter((user) => rolesOf(db, user).some(({ code }) => code === 'purchaser'))
    notify(
      db,
      buyers.map(({ id }) => id),
      {
        category: 'REMIND',
        title: `请办理采购退货：${sourceNo}`,
        content: `${materialText(db, materialId)} × ${qty} 检验不合格（${ncrNo}），评审结论为退货。`,
        link: `/scm/purchase-return${receipt ? `?sourceDocId=${receipt.id}` : ''}`,
        matter: ncrNo,
      },
    )
    return '来料保持冻结，已通知采购办理退货'
  },
  // The material comes from the source work order and the quantity from the report. The new order
  // names the report as its sourceNo, and its own number is kept on the report.
  REWORK(by, ncr, { reworkWarehouseId: warehouseId }) {
    const { id: sourceWoId, materialId } = by.db(workOrders).get(ncr.woId!)
    const { qty, ncrNo: sourceNo, description: remark } = ncr
    const input = { materialId, qty, warehouseId, remark, sourceNo, sourceWoId }
    ncr.reworkWoNo = draftWorkOrder(by, { ...input, source: 'REWORK' }).woNo
    return '已生成返工工单'
  },
  SCRAP(by, ncr) {
    // One document is drafted for each hold still in force. A report without holds, such as one
    // made by hand, drafts none and gets the shorter note.
    const numbers = stillHeld(by.db, ncr).map((hold) => draftScrap(by, hold, ncr))
    return numbers.length ? `已生成报废出库单 ${numbers.join('、')}，待仓库确认` : '已判定报废'
  },
  CONCESSION(by, ncr) {
    // The list is taken before the loop because a second look after the releases would no longer
    // find these holds.
    const held = stillHeld(by.db, ncr)
    for (const { id } of held) releaseHold(by, id, `让步接收 ${ncr.ncrNo}`)
    return held.length ? '冻结库存已放行' : '已让步接收'
  },
  // The report ends as DONE although its goods go back to PENDING; a later inspection decides
  // about them.
  SORT({ db }, ncr) {
    inspectAgain(db, ncr)
    return '全检挑选，合格品重新送检'
  },
}

function draftScrap(by: Actor, hold: Hold, { ncrNo }: StoredNcr): string {
  const { db } = by
  const { warehouseId, locationId, materialId, batchNo, qty } = hold
  // The movement lists the serials that came in with the hold. Those no longer at its place are
  // dropped, so the document names just serials that are still there.
  const present = new Set(serialsAt(db, hold))
  const serials = db(movements)
    .get(hold.movementId)
    .serials.filter((serialNo) => present.has(serialNo))
  const remark = `不合格品报废 ${ncrNo}`
  // Joining no serials gives an empty string, which is stored as null.
  const items = [{ materialId, locationId, batchNo, qty, serialNos: serials.join() || null }]
  const head = { bizType: 'SCRAP', warehouseId, bizDate: day(), remark } as const
  // The document comes first because its number is what the hold is released to, and keepFromScrap
  // finds the hold by that number.
  const { docNo } = draftStockDoc(by, 'out', { ...head, items })
  releaseTo(by, docNo, hold.id, remark)
  return docNo
}

/** Whoever was asked to return goods needn't any more once these are gone. */
export function settleReturns(db: Database): void {
  for (const ncr of db(ncrs).rows) {
    if (ncr.disposition === 'RETURN' && ncr.status === 'DONE' && isReturned(db, ncr)) {
      settleMessages(db, ncr.ncrNo)
    }
  }
}

/** Goods that were never held are known by their order. */
function isReturned(db: Database, ncr: StoredNcr): boolean {
  if (ncr.holdIds.length) return !stillHeld(db, ncr).length
  const orderId = receiptOf(db, ncr.sourceNo)?.orderId
  // These are the requests up to and including this one for the same order and material, so the
  // list has at least one row. Earlier requests are served first: with reports of 3 and then 5, a
  // return of 4 settles the first (4 >= 3) but not the second (4 < 8).
  const asked = db(ncrs).rows.filter(
    (other) =>
      other.id <= ncr.id &&
      other.disposition === 'RETURN' &&
      other.status === 'DONE' &&
      !other.holdIds.length &&
      other.materialId === ncr.materialId &&
      receiptOf(db, other.sourceNo)?.orderId === orderId,
  )
  // Returns created before the first of these requests was decided do not count towards them.
  const returned = db(tradeDocs).rows.filter(
    (doc) =>
      doc.kind === 'purchaseReturn' && doc.orderId === orderId && doc.createTime >= asked[0]!.doneTime!,
  )
  const lines = returned.flatMap(({ items }) =>
    items.filter(({ materialId }) => materialId === ncr.materialId),
  )
  return sumOf(lines, ({ qty }) => qty) >= sumOf(asked, ({ qty }) => qty)
}

/**
 * These are the table's own rows, so inspectAgain changes the stored holds by assigning to them.
 */
const stillHeld = (db: Database, { holdIds }: StoredNcr) =>
  holdIds.map((id) => db(holds).get(id)).filter(isHeld)

/**
 * This also stops a second review or a cancellation while an approval is running.
 */
function expectOpen({ status, ncrNo }: StoredNcr): void {
  if (status !== 'OPEN')
    throw new Refusal(`${ncrNo} 已不是待评审状态`, `${ncrNo} is no longer pending review`)
}
