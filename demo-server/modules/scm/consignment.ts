// Consignment stock that was sold or used becomes an order, which is carried out at once.
import type {
  ConsignSettlement,
  ConsignSettlementResult,
  SupplierConsignSettlement,
} from '../../../src/api/scm/consignment.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { moveStock } from '../../books/stock.ts'
import { defineModule } from '../../module.ts'
import { nextNo } from '../../numbers.ts'
import { stockDocs } from '../wms/docBook.ts'
import { warehouses } from '../wms/places.ts'
import { approveOrder, placeOrder } from './orderBook.ts'
import { postTradeDoc } from './tradeBook.ts'

/**
 * Places and approves the order, and prepares the document that will carry it out.
 * `input.warehouseId` is the consignment warehouse, while `warehouseId` is the one the order is
 * made for; they differ for purchases.
 */
function orderFor(by: Actor, kind: OrderKind, input: ConsignSettlement, warehouseId: number) {
  const { type, partnerId } = by.db(warehouses).get(input.warehouseId)
  // The partner is taken from the warehouse and not from the input, so a warehouse without one
  // cannot be settled. Its type must also fit the direction of the trade.
  if (type !== (kind === 'sales' ? 'CONSIGN_OUT' : 'CONSIGN_IN') || !partnerId) {
    throw new Refusal('请选择已关联往来单位的寄售仓', "Select a partner's consignment warehouse")
  }
  const order = placeOrder(by, kind, {
    source: 'CONSIGN',
    partnerId,
    warehouseId,
    orderDate: input.bizDate,
    remark: input.remark,
    settles: true,
    items: (input.items ?? []).map(({ materialId, qty, price, taxRate }) => {
      return { materialId, qty, price: price ?? undefined, taxRate: taxRate ?? undefined }
    }),
  })
  approveOrder(by, kind, order)
  // Document lines are matched to order lines by position, so `placeOrder` has to keep the order
  // of the input's items.
  const items = input.items.map(({ locationId, batchNo, qty, serialNos }, index) => {
    return { orderItemId: order.items[index]!.id, locationId, batchNo, qty, serialNos }
  })
  return {
    order,
    doc: { orderId: order.id, warehouseId, bizDate: input.bizDate, remark: input.remark, items },
  }
}

/**
 * The goods leave the consignment warehouse itself, so order and document both name it.
 */
function settleSold(by: Actor, input: ConsignSettlement): ConsignSettlementResult {
  const { order, doc } = orderFor(by, 'sales', input, input.warehouseId)
  postTradeDoc(by, 'salesOut', doc)
  return { orderId: order.id }
}

/**
 * Used goods are booked twice: out of the supplier's consignment warehouse, then into an own
 * warehouse as a purchase. The target must therefore not be a consignment warehouse.
 */
function settleUsed(by: Actor, input: SupplierConsignSettlement): ConsignSettlementResult {
  const { db } = by
  const { warehouseId, bizDate } = input
  const target = db(warehouses).find(input.targetWarehouseId)
  if (!target || target.type?.startsWith('CONSIGN'))
    throw new Refusal('请选择自有仓库', 'Select an own warehouse')
  const { order, doc } = orderFor(by, 'purchase', input, target.id)
  const { orderNo: sourceNo, partnerId, partnerName } = order
  // The number is drawn here because it both marks the movement and finds its document again at
  // the end.
  const docNo = nextNo(db, 'wms_out', bizDate)
  moveStock(
    by,
    { bizType: 'OUT', docBizType: 'CONSIGN', docNo, sourceNo, bizDate, partnerId, partnerName },
    input.items.map(({ materialId, locationId, batchNo, qty, serialNos }) => {
      // The quantity is negated to take goods out. Serial numbers arrive as one text separated by
      // commas.
      return { warehouseId, materialId, locationId, batchNo, qty: -qty, serials: serialNos?.split(',') }
    }),
  )
  // The locations given belong to the consignment warehouse, so they are cleared for the receipt
  // into the other one.
  postTradeDoc(by, 'purchaseIn', { ...doc, items: doc.items.map((item) => ({ ...item, locationId: null })) })
  // Without a document of that number, `consumeDocId` is undefined.
  return { orderId: order.id, consumeDocId: db(stockDocs).rows.findLast((row) => row.docNo === docNo)?.id }
}

export default defineModule({
  name: 'scm',
  routes({ post }) {
    const settling = { perm: 'scm:consign:settle' }
    post<ConsignSettlementResult, ConsignSettlement>(
      '/scm/consign/customer',
      (call) => settleSold(call, call.body),
      settling,
    )
    post<ConsignSettlementResult, SupplierConsignSettlement>(
      '/scm/consign/supplier',
      (call) => settleUsed(call, call.body),
      settling,
    )
  },
})
