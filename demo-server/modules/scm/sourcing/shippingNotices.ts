// Suppliers announce what they have shipped against an order; receiving a notice posts the purchase receipt.
import type { AsnLine, AsnReceipt, AsnRow } from '../../../../src/api/scm/asn.ts'
import type { Actor } from '../../../access.ts'
import { expectDate, Refusal } from '../../../answers.ts'
import { day, now } from '../../../clock.ts'
import { defineModule } from '../../../module.ts'
import { round4, sumOf } from '../../../money.ts'
import { codeRule, nextNo } from '../../../numbers.ts'
import { defineTable, type Database } from '../../../state.ts'
import { materials, usualShelf } from '../../wms/catalogue.ts'
import { warehouseIds } from '../../wms/places.ts'
import { approveFully } from '../../workflow/start.ts'
import { smallestFirst, surplusOf, takeOff } from '../coveredNotices.ts'
import {
  expectUnderWay,
  openQty,
  orderClosed,
  orders,
  orderSaved,
  orderUnapproved,
  placeOrder,
  submitOrder,
  type OrderNews,
  type StoredLine,
  type StoredOrder,
} from '../orderBook.ts'
import { suppliers } from '../partners.ts'
import { postTradeDoc, tradePosted, type StoredTradeDoc } from '../tradeBook.ts'
import { expectStatus, nextLineId, purchasingMenu, usualLots, withMaterial } from './documents.ts'

/**
 * `orderItemId` ties a notice line to the order line it ships, while `id` is the notice line's own
 * number, which a receipt names as `asnItemId`. The same order line can so turn up in several
 * notices, or twice in one.
 */
type NoticeLine = Pick<AsnLine, 'id' | 'materialId' | 'qty' | 'batchNo' | 'remark'> & { orderItemId: number }

/**
 * The supplier's name and the total quantity are left out because `showNoticeRow` works them out
 * on each showing. `tradeDocNo` and `receivedTime` stay null until goods have been booked against
 * the notice.
 */
export interface StoredNotice extends Omit<AsnRow, 'supplierName' | 'totalQty'> {
  supplierId: number
  orderId: number
  createTime: string
  items: NoticeLine[]
}

export const shippingNotices = defineTable<StoredNotice>()

export interface NoticeInput extends Partial<
  Pick<AsnRow, 'shipDate' | 'expectedDate' | 'carrier' | 'trackingNo' | 'remark'>
> {
  orderId: number
  items: (Pick<NoticeLine, 'orderItemId' | 'qty'> & Partial<Pick<NoticeLine, 'batchNo' | 'remark'>>)[]
}

/**
 * Only SUBMITTED notices count as on their way. Received and cancelled ones drop out of every sum
 * and check that starts here, without being deleted.
 */
const awaited = (db: Database) => db(shippingNotices).rows.filter(({ status }) => status === 'SUBMITTED')

/** What the order's line still has open, less what is on its way. */
export function unannouncedQty(db: Database, line: StoredLine): number {
  // One notice may name the order line more than once, so its lines are gathered flat before they
  // are summed.
  const lines = awaited(db).flatMap(({ items }) => items.filter(({ orderItemId }) => orderItemId === line.id))
  // With 10 open and notices for 4 and 3 on their way, 3 may still be announced. The floor of 0
  // holds when the order has shrunk below what was announced, for callers use the result as an
  // upper limit.
  return Math.max(0, round4(openQty(line) - sumOf(lines, ({ qty }) => qty)))
}

/** Whether the order is the caller's own is for the caller to check. */
export function sendNotice({ db }: Actor, input: NoticeInput): StoredNotice {
  const { shipDate = day(), expectedDate = null, carrier = null, trackingNo = null, remark = null } = input
  const order = db(orders.purchase).get(input.orderId)
  expectUnderWay(order)
  expectDate(shipDate)
  if (expectedDate) expectDate(expectedDate)
  if (!input.items?.length) throw new Refusal('请至少填写一行发货数量', 'Ship at least one line')
  // All lines are checked before the insert below, so a refusal on the last line leaves no
  // half-made notice behind.
  const items = input.items.map(({ orderItemId, qty, ...texts }) => {
    const line = order.items.find(({ id }) => id === orderItemId)
    if (!line) throw new Refusal('订单明细不存在', 'The order has no such line')
    const most = unannouncedQty(db, line)
    // The quantities are summed over the whole input for the same order line. Two lines of 6
    // against 10 open would each pass alone, but together make 12 and are refused. Writing `!(qty
    // > 0)` also catches a missing quantity, which `qty <= 0` would let through.
    if (!(qty > 0) || sumOf(input.items, (item) => (item.orderItemId === line.id ? item.qty : 0)) > most) {
      const { materialCode: code } = withMaterial(db, line)
      throw new Refusal(`${code} 的数量须大于 0 且不超过 ${most}`, `${code} takes above 0 and up to ${most}`)
    }
    // An empty text is stored as null, so that later code has one way to see that no batch or
    // remark was given.
    const optional = { batchNo: texts.batchNo || null, remark: texts.remark || null }
    // The material is taken from the order line and not from the input, so a notice can't announce
    // something other than what was ordered.
    return { id: nextLineId(db), orderItemId, materialId: line.materialId, qty, ...optional }
  })
  return db(shippingNotices).insert({
    asnNo: nextNo(db, 'scm_asn', shipDate),
    status: 'SUBMITTED',
    supplierId: order.partnerId,
    orderId: order.id,
    orderNo: order.orderNo,
    warehouseId: order.warehouseId,
    shipDate,
    expectedDate,
    carrier,
    trackingNo,
    remark,
    items,
    tradeDocNo: null,
    receivedTime: null,
    createTime: now(),
  })
}

/**
 * Works on the stored row itself. A notice already received has a receipt behind it, hence the
 * status check first.
 */
export function cancelNotice(notice: StoredNotice): void {
  expectStatus(notice, 'SUBMITTED')
  notice.status = 'CANCELLED'
}

/** What came without a notice, by phone or with the order in hand, is no longer awaited by one. */
function coverNotices(db: Database, { docNo, orderId, items }: StoredTradeDoc): void {
  // `smallestFirst` sorts a copy, which leaves the table's own order as it was. The notices that
  // `takeOff` hands back are closed with the number of the receipt that covered them.
  const waiting = awaited(db).filter((each) => each.orderId === orderId)
  for (const notice of takeOff(waiting.toSorted(smallestFirst), items)) {
    Object.assign(notice, { status: 'RECEIVED', tradeDocNo: docNo, receivedTime: now() })
  }
}

/** Nobody awaits more than the order has open. */
function fitNotices(db: Database, order: StoredOrder): void {
  // The list is reversed so that the notices entered last are offered to `takeOff` first, and the
  // earlier announcements are the ones to stand.
  const waiting = awaited(db).filter(({ orderId }) => orderId === order.id)
  takeOff(waiting.toReversed(), surplusOf(order, waiting)).forEach(cancelNotice)
}

/**
 * Orders of other kinds reach the same listeners and are passed over, since notices belong to
 * purchase orders alone.
 */
const followOrder = ({ db }: Actor, { kind, order }: OrderNews) =>
  kind === 'purchase' && fitNotices(db, order)

/**
 * The piece number is padded to four digits, so 9999 is the last one that keeps all numbers of a
 * line equally long.
 */
const MOST_PIECES = 9999

/** Neither the notice nor its receipt names serial numbers, so the pieces are numbered after the notice's line. */
const numberPieces = (prefix: string, qty: number): string =>
  Array.from({ length: qty }, (_, index) => `${prefix}-${String(index + 1).padStart(4, '0')}`).join()

export function receiveNotice(by: Actor, notice: StoredNotice, receipt: AsnReceipt): void {
  expectStatus(notice, 'SUBMITTED')
  // An empty array drops a line from the receipt. `index` still counts the notice's lines, so when
  // the first is left out the second keeps its 2 in the serial numbers.
  const items = notice.items.flatMap(({ id, orderItemId, materialId, batchNo }, index) => {
    const line = receipt.lines?.find(({ asnItemId }) => asnItemId === id)
    // A line that the receipt doesn't mention is treated like one with quantity 0: nothing of it
    // came.
    if (!line?.qty) return []
    const { qty } = line
    const locationId = line.locationId ?? usualShelf(by.db, materialId, receipt.warehouseId)
    const { serialEnabled, code } = by.db(materials).get(materialId)
    // One number is made for each piece, so 1.5 pieces can't be numbered. The check throws before
    // the notice changes, and the same notice can be received again with a corrected quantity.
    if (serialEnabled && !(Number.isInteger(qty) && qty <= MOST_PIECES)) {
      throw new Refusal(
        `${code} 按序列号管理，实收数量须为不超过 ${MOST_PIECES} 的整数`,
        `${code} has serial numbers and takes a whole quantity up to ${MOST_PIECES}`,
      )
    }
    // For 2 pieces of the first line this gives the notice number followed by `-1-0001` and
    // `-1-0002`, joined by a comma.
    const serialNos = serialEnabled ? numberPieces(`${notice.asnNo}-${index + 1}`, qty) : null
    // The batch the supplier announced wins over the one entered on receipt. A blank one counts as
    // not announced.
    return { orderItemId, qty, locationId, batchNo: batchNo?.trim() || line.batchNo, serialNos }
  })
  if (!items.length) throw new Refusal('实收数量不能全部为 0', 'Receive at least one line')
  const { warehouseId, bizDate } = receipt
  const head = { orderId: notice.orderId, warehouseId, bizDate, remark: `送货通知 ${notice.asnNo}` }
  // Must come before the posting. The `tradePosted` listener below knows a notice in the middle of
  // its receipt by RECEIVED without a `tradeDocNo`; if it were still SUBMITTED, it would be taken
  // for one that the receipt has yet to cover.
  notice.status = 'RECEIVED'
  const { docNo } = postTradeDoc(by, 'purchaseIn', { ...head, items })
  // Filling in `tradeDocNo` ends that in-between state, and the next purchase receipt is matched
  // against waiting notices again.
  Object.assign(notice, { tradeDocNo: docNo, receivedTime: now() })
}

export const showNoticeRow = (db: Database, { items, ...notice }: StoredNotice): AsnRow => ({
  ...notice,
  supplierName: db(suppliers).get(notice.supplierId).name,
  totalQty: sumOf(items, ({ qty }) => qty),
})

export const showNoticeLines = (db: Database, { items }: StoredNotice): AsnLine[] =>
  items.map((line) => withMaterial(db, line))

export default defineModule({
  name: 'scm',
  menus: purchasingMenu({
    id: 5054,
    name: ['供应商送货通知', 'Supplier Shipping Notices'],
    path: 'asn',
    component: 'scm/asn/index',
    icon: 'TruckOutlined',
    perms: 'scm:asn:list',
    roles: ['purchaser', 'warehouse', 'gm'],
    buttons: { 'scm:asn:receive': ['收货', 'Receive'] },
  }),
  codeRules: { scm_asn: codeRule(['送货通知', 'Shipping notice'], 'ASN') },
  listeners: [
    orderUnapproved.listen(({ db }, { kind, order }) => {
      // A received or cancelled notice doesn't hold the approval; only goods still on their way
      // do.
      if (kind !== 'purchase' || !awaited(db).some(({ orderId }) => orderId === order.id)) return
      throw new Refusal('供应商已发货，不能撤销审核', 'The supplier has shipped; the order stays approved')
    }),
    orderSaved.listen(followOrder),
    orderClosed.listen(followOrder),
    tradePosted.listen(({ db }, { doc, order }) => {
      if (doc.kind !== 'purchaseIn') return
      // The notice that is being received has no receipt yet.
      const isNoticed = db(shippingNotices).rows.some((row) => row.status === 'RECEIVED' && !row.tradeDocNo)
      // A receipt posted from a notice already has its notice, so it mustn't close others of the
      // same order as well. The fitting below runs in both cases, because either receipt reduces
      // what the order has open.
      if (!isNoticed) coverNotices(db, doc)
      fitNotices(db, order)
    }),
  ],

  history({ db, on, after }) {
    // Placing, submitting and approving have to come first, since `sendNotice` accepts only an
    // order that is under way.
    function ship(by: Actor, partnerId: number, codes: string[]): StoredNotice {
      const head = { partnerId, warehouseId: warehouseIds.raw, deliveryDate: day(3) }
      const order = placeOrder(by, 'purchase', { ...head, items: usualLots(db, codes, day(3)) })
      submitOrder(by, 'purchase', order)
      approveFully(db, order)
      const date = day().replaceAll('-', '')
      // Only the first line gets a batch number, and only if its material is kept by batch. A day
      // such as 2030-01-05 gives HX300105.
      const items = order.items.map((line, index) => ({
        orderItemId: line.id,
        qty: line.qty,
        batchNo: withMaterial(db, line).batchEnabled && !index ? `HX${date.slice(2)}` : null,
      }))
      const logistics = { carrier: '顺丰速运', trackingNo: `SF${date}${order.id}`, expectedDate: day(3) }
      return sendNotice(by, { orderId: order.id, items, ...logistics })
    }
    on(-18, 'buy', 'buyer', (by) => {
      const notice = ship(by, 1, ['MCU-003'])
      // Every line is received in full. With no location given, `receiveNotice` falls back to the
      // usual shelf.
      const lines = notice.items.map(({ id, qty }) => ({
        asnItemId: id,
        qty,
        locationId: null,
        batchNo: null,
      }))
      after(3, 'buy', 'warehouse', (then) =>
        receiveNotice(then, notice, { warehouseId: warehouseIds.raw, bizDate: day(), lines }),
      )
    })
    // Nothing receives this one, so the demo data holds a notice that is still waiting.
    on(-1, 'buy', 'buyer', (by) => ship(by, 1, ['MCU-001', 'MCU-002']))
  },

  routes({ db, post, resource }) {
    // Notices can be read here but not created or edited. Their state changes through
    // `sendNotice`, `receiveNotice` and the listeners.
    resource<StoredNotice, AsnRow>('/scm/asn', shippingNotices, {
      only: ['list', 'get'],
      perms: 'scm:asn',
      search: ['asnNo', 'orderNo', 'supplierName'],
      show: (notice) => showNoticeRow(db, notice),
      detail: (notice) => ({ items: showNoticeLines(db, notice) }),
    })
    post<void, AsnReceipt>(
      '/scm/asn/:id/receive',
      (call) => receiveNotice(call, db(shippingNotices).get(call.id), call.body),
      { perm: 'scm:asn:receive' },
    )
  },

  dashboard: ({ db, can, say }) => ({
    todos: [
      {
        module: say('采购与销售', 'Purchasing & Sales'),
        title: say('待收货的送货通知', 'Shipping notices to receive'),
        count: can('scm:asn:receive') ? awaited(db).length : 0,
        level: 'normal',
        link: '/scm/asn?status=SUBMITTED',
      },
    ],
  }),
})
