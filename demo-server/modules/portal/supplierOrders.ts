// A supplier's orders, its answers to them and what it ships.
import type { PageResult } from '../../../src/api/client.ts'
import type {
  PortalAsn,
  PortalAsnRequest,
  PortalOpenLine,
  PortalOrder,
  PortalOrderConfirmation,
} from '../../../src/api/portal/portal.ts'
import { Refusal } from '../../answers.ts'
import { day, isDate } from '../../clock.ts'
import { notify, settleMessages } from '../../messages.ts'
import { defineModule, type Call } from '../../module.ts'
import { suppliers } from '../../people.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import type { Database } from '../../state.ts'
import {
  expectUnderWay,
  isApproved,
  isUnderWay,
  openQty,
  orders,
  placeOrder,
  showOrder,
  submitOrder,
  type StoredOrder,
} from '../scm/orderBook.ts'
import { usualLots } from '../scm/sourcing/documents.ts'
import {
  cancelNotice,
  sendNotice,
  shippingNotices,
  showNoticeLines,
  showNoticeRow,
  unannouncedQty,
} from '../scm/sourcing/shippingNotices.ts'
import { warehouseIds } from '../wms/places.ts'
import { standIn } from '../workflow/approvers.ts'
import { approveFully } from '../workflow/start.ts'
import { isShown } from './orderNews.ts'
import { MATERIAL, oneOf, pick, supplierOf } from './partner.ts'

/**
 * Holds just the parts of a call that supplierOf and the table lookups below use.
 */
type Caller = Pick<Call, 'db' | 'user' | 'hasRole'>

/**
 * The routes look up an order id among these rows, not in the whole table, so an id that belongs
 * to another supplier, or to an order isShown.purchase holds back, is not there to be found.
 */
function ordersOf(call: Caller) {
  const supplierId = supplierOf(call)
  return call
    .db(orders.purchase)
    .rows.filter((order) => order.partnerId === supplierId && isShown.purchase(order))
}

/**
 * Notices are narrowed by supplier alone; unlike orders, they pass through no further filter.
 */
function noticesOf(call: Caller) {
  const own = supplierOf(call)
  return call.db(shippingNotices).rows.filter(({ supplierId }) => supplierId === own)
}

/**
 * Builds the supplier's view from showOrder by naming each field to pass on. A field added to
 * showOrder stays out of the portal until it is named here. A line without a delivery date of its
 * own takes the order's, so the supplier sees a date on the line whenever either has one.
 */
function showToSupplier(db: Database, stored: StoredOrder): PortalOrder {
  const order = showOrder(db, 'purchase', stored)
  return {
    ...pick(order, ['id', 'orderNo', 'contractNo', 'orderDate', 'deliveryDate', 'status', 'warehouseName']),
    ...pick(order, ['currency', 'totalAmount', 'totalQty', 'doneQty', 'remark']),
    ...pick(order, [
      'supplierConfirm',
      'promisedDate',
      'confirmRemark',
      'createByName',
      'createTime',
      'approveTime',
    ]),
    items: order.items.map((line) => ({
      ...pick(line, [
        ...MATERIAL,
        'qty',
        'doneQty',
        'returnQty',
        'price',
        'amount',
        'batchEnabled',
        'serialEnabled',
      ]),
      deliveryDate: line.deliveryDate ?? order.deliveryDate,
    })),
  }
}

/** Nobody expects what was refused any more, and a later day may be too late: the buyer has to hear of both. */
function answerOrder(db: Database, order: StoredOrder, answer: PortalOrderConfirmation): void {
  const { accept, promisedDate, remark } = answer
  expectUnderWay(order)
  if (accept && !isDate(promisedDate ?? '')) throw new Refusal('请填写承诺交期', 'Enter the promised date')
  if (!accept && !remark?.trim()) throw new Refusal('请填写拒绝原因', 'Enter the reason')
  // Each answer overwrites the one before, and an earlier answer does not block a new one, so a
  // supplier that refused can still accept. A refusal clears the promised date, or the old promise
  // would outlive it.
  order.supplierConfirm = accept ? 'ACCEPTED' : 'REJECTED'
  order.promisedDate = accept ? promisedDate : null
  order.confirmRemark = remark?.trim() || null

  // Earlier messages are settled under both the order number and the link. This has to come before
  // notify, because the new message carries the same two.
  const link = `/scm/purchase?id=${order.id}`
  for (const matter of [order.orderNo, link]) settleMessages(db, matter)
  // Dates are compared as strings, line by line, and a line with nothing open no longer matters.
  // With an open line due 2025-03-08, a promise of 2025-03-10 is late and one of 2025-03-08 is
  // not. Without a date on line or order, '9' sorts after the promise, so the line cannot make it
  // late.
  const isLate =
    accept &&
    order.items.some(
      (line) => openQty(line) && promisedDate! > (line.deliveryDate ?? order.deliveryDate ?? '9'),
    )
  // Accepting in time ends here without a message. What follows is either a refusal or a late
  // promise, and the title tells the two apart by accept alone.
  if (accept && !isLate) return
  const title = `${order.orderNo} ${accept ? `要到 ${promisedDate} 才能到货` : '被供应商拒绝'}`
  const content = `${order.partnerName} ${order.confirmRemark ?? ''}`
  // The message goes to whoever standIn names for the order's creator, or to the creator when it
  // names nobody.
  notify(db, [standIn(db, order.createBy)?.id ?? order.createBy], {
    title,
    content,
    category: 'REMIND',
    link,
  })
}

export default defineModule({
  name: 'portal',
  partners: true,
  menus: {
    '/portal': [
      {
        id: 15001,
        name: ['我的订单', 'My Orders'],
        path: 'order',
        component: 'portal/order/index',
        icon: 'ProfileOutlined',
        perms: 'portal:order:list',
        roles: ['supplier'],
        buttons: { 'portal:order:confirm': ['确认订单', 'Answer orders'] },
      },
      {
        id: 15002,
        name: ['我的送货', 'My Shipments'],
        path: 'asn',
        component: 'portal/asn/index',
        icon: 'TruckOutlined',
        perms: 'portal:asn:list',
        roles: ['supplier'],
        buttons: { 'portal:asn:add': ['发起与取消送货', 'Send and cancel notices'] },
      },
    ],
  },

  history({ db, on }) {
    on(-1, 'inspect', 'buyer', (by) => {
      // The sample answers are all given for the first supplier in the list.
      const partnerId = suppliers[0]!.id
      for (const order of db(orders.purchase).rows) {
        const isAnswered = order.partnerId === partnerId && isApproved(order) && order.source !== 'DIRECT'
        if (!isAnswered) continue
        // The promise equals the order's own delivery date. The fields are set directly rather
        // than through answerOrder, so the open messages must be settled here as well.
        Object.assign(order, { supplierConfirm: 'ACCEPTED', promisedDate: order.deliveryDate })
        settleMessages(db, order.orderNo)
      }
      // Placed after the loop, so the loop does not answer it and the supplier has an approved
      // order still waiting for its reply.
      const order = placeOrder(by, 'purchase', {
        partnerId,
        warehouseId: warehouseIds.raw,
        deliveryDate: day(12),
        remark: '请随货附出厂检验报告',
        items: usualLots(db, ['MCU-001', 'MCU-003'], day(12)),
      })
      submitOrder(by, 'purchase', order)
      approveFully(db, order)
    })
  },

  routes({ db, get, post }) {
    const [reading, shipping] = [{ perm: 'portal:order:list' }, { perm: 'portal:asn:add' }]

    // The keyword also searches material codes and names, so the items are built first and dropped
    // only after the search. Reversing the rows puts the one stored last on the first page.
    get<PageResult<Omit<PortalOrder, 'items'>>>(
      '/portal/order',
      (call) => {
        const { pending, keyword } = call.query
        const rows = ordersOf(call)
          .filter((order) => !pending || (isUnderWay(order) && !order.supplierConfirm))
          .map((order) => showToSupplier(db, order))
          .filter(({ orderNo, items }) =>
            isFound(keyword, orderNo, ...items.flatMap((line) => [line.materialCode, line.materialName])),
          )
          .map(({ items: _items, ...row }) => row)
        return toPage(rows.toReversed(), call.query)
      },
      reading,
    )
    get<PortalOrder>(
      '/portal/order/:id',
      (call) => showToSupplier(db, oneOf(ordersOf(call), call.id)),
      reading,
    )
    post<void, PortalOrderConfirmation>(
      '/portal/order/:id/confirm',
      (call) => answerOrder(db, oneOf(ordersOf(call), call.id), call.body),
      { perm: 'portal:order:confirm' },
    )
    // The openQty sent here comes from unannouncedQty, not from the order book's openQty that
    // answerOrder uses. The route asks for the shipping permission, so being allowed to read
    // orders is not enough.
    get<PortalOpenLine[]>(
      '/portal/order/:id/open-lines',
      (call) =>
        oneOf(ordersOf(call), call.id).items.map((line) => ({
          orderItemId: line.id,
          openQty: unannouncedQty(db, line),
        })),
      shipping,
    )

    get<PageResult<Omit<PortalAsn, 'items'>>>(
      '/portal/asn',
      (call) => {
        const { status, keyword } = call.query
        // Filtering works on the stored notices, and showNoticeRow runs only for those that match.
        const rows = noticesOf(call)
          .filter((notice) => !status || notice.status === status)
          .filter(({ asnNo, orderNo, trackingNo }) => isFound(keyword, asnNo, orderNo, trackingNo))
        return toPage(rows.map((notice) => showNoticeRow(db, notice)).toReversed(), call.query)
      },
      { perm: 'portal:asn:list' },
    )
    get<PortalAsn>(
      '/portal/asn/:id',
      (call) => {
        const notice = oneOf(noticesOf(call), call.id)
        return { ...showNoticeRow(db, notice), items: showNoticeLines(db, notice) }
      },
      { perm: 'portal:asn:list' },
    )
    post<number, PortalAsnRequest>(
      '/portal/asn',
      (call) => {
        // The order must be among the supplier's own before a notice is sent. Only an explicit
        // refusal stops it here: an order not yet answered passes this check and goes on to
        // sendNotice.
        if (oneOf(ordersOf(call), call.body.orderId).supplierConfirm === 'REJECTED') {
          throw new Refusal('订单已拒绝，请先重新确认', 'You have rejected the order; accept it first')
        }
        return sendNotice(call, call.body).id
      },
      shipping,
    )
    // Cancelling needs the same permission as sending, and the notice must be one of the
    // supplier's own.
    post('/portal/asn/:id/cancel', (call) => cancelNotice(oneOf(noticesOf(call), call.id)), shipping)
  },
})
