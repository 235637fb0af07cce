// Receipts, deliveries and returns. Posting one moves the stock, advances its order and raises the bill.
import type { TradeDoc, TradeDocLinePayload, TradeDocPayload } from '../../../src/api/scm/trade.ts'
import type { OrderKind, TradeDocKind } from '../../../src/utils/scm/kinds.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { raiseBill, type BillShare } from '../../books/bills.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import { moveStock, type StockLine } from '../../books/stock.ts'
import { materialText, movements, stockAt, type Movement } from '../../books/stockTables.ts'
import { isDate } from '../../clock.ts'
import { partOf } from '../../dataScope.ts'
import { round2, round4, spread, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { announce, defineSignal } from '../../signals.ts'
import { defineTable, type Database } from '../../state.ts'
import { rule } from '../system/rules.ts'
import { materials } from '../wms/catalogue.ts'
import { locations, warehouses } from '../wms/places.ts'
import { directOrder } from './directOrders.ts'
import {
  expectUnderWay,
  openQty,
  orders,
  partnerOfOrder,
  recordProgress,
  type StoredLine,
  type StoredOrder,
} from './orderBook.ts'
import { partsCost } from './outsourceBook.ts'
import { lineMaterial } from './promotions.ts'
import { dueByContract } from './purchaseContracts.ts'

/**
 * `sign` is the direction of the stock: 1 brings goods in, -1 takes them out. It says nothing
 * about the bill, which goes by `returns`: a sales return has sign 1 and a negative bill.
 */
export const TRADES = {
  purchaseIn: { orderKind: 'purchase', code: 'PURCHASE_IN', stockType: 'PURCHASE', sign: 1, returns: false },
  purchaseReturn: {
    orderKind: 'purchase',
    code: 'PURCHASE_RETURN',
    stockType: 'PURCHASE_RETURN',
    sign: -1,
    returns: true,
  },
  salesOut: { orderKind: 'sales', code: 'SALES_OUT', stockType: 'SALES', sign: -1, returns: false },
  salesReturn: {
    orderKind: 'sales',
    code: 'SALES_RETURN',
    stockType: 'SALES_RETURN',
    sign: 1,
    returns: true,
  },
} as const satisfies Record<TradeDocKind, object>

/** Amounts and prices are in CNY, and positive on returns too. */
export type StoredTradeDoc = TradeDoc & { kind: TradeDocKind }

/** All four kinds; a document never changes. */
export const tradeDocs = defineTable<Readonly<StoredTradeDoc>>()

// A document has no scope of its own: it is visible to those who can see its order. The kind tells
// which of the two order tables orderId points into.
partOf(tradeDocs, ({ kind, orderId }, seen) => seen(orders[TRADES[kind].orderKind]).find(orderId))

export const tradePosted = defineSignal<{ doc: StoredTradeDoc; order: StoredOrder; movements: Movement[] }>()

export const tradeDocsOf = (db: Database, orderKind: OrderKind, orderId: number): StoredTradeDoc[] =>
  db(tradeDocs).rows.filter((doc) => doc.orderId === orderId && TRADES[doc.kind].orderKind === orderKind)

/** A line of the document with what it is worth in the order's currency. */
interface Part extends ReturnType<typeof recordProgress> {
  item: TradeDocLinePayload
  line: StoredLine
}

/**
 * The steps build on each other. Progress on the order gives each line its amount, the amount
 * gives the stock its price, the movements give the document its line ids, and the bill needs the
 * document's id and number.
 */
export function postTradeDoc(by: Actor, kind: TradeDocKind, input: TradeDocPayload): StoredTradeDoc {
  const { db } = by
  const { orderKind, returns, sign, stockType } = TRADES[kind]
  checkInput(db, kind, input)
  // Without an orderId, directOrder supplies an order and lines that point to it, so everything
  // below works the same for both cases.
  const { order, items } = input.orderId
    ? { order: db(orders[orderKind]).get(input.orderId), items: input.items }
    : directOrder(by, orderKind, returns, input)
  // Replacement goods need an order that can still take deliveries, so the wish is dropped for
  // direct and closed orders.
  const replenish =
    returns && Boolean(input.replenish) && order.source !== 'DIRECT' && order.status !== 'CLOSED'
  // Has to come before recordProgress, which advances the quantities these limits are taken from.
  checkLimits(db, order, items, returns)
  // A return without an order has no earlier deliveries to compare with, so its serial numbers are
  // not checked here.
  if (kind === 'salesReturn' && input.orderId) checkSerialsShipped(db, order, items)
  // Lines are recorded one after the other, so a second line on the same order line builds on the
  // progress of the first.
  const parts = items.map((item): Part => {
    const line = order.items.find(({ id }) => id === item.orderItemId)
    if (!line) throw new Refusal('订单明细不存在', 'The order has no such line')
    return {
      item,
      line,
      ...recordProgress(by, orderKind, order, line, { qty: item.qty, returns, replenish }),
    }
  })

  const { bizDate } = input
  const {
    id: partnerId,
    code: partnerCode,
    name: partnerName,
  } = partnerOfOrder(db, orderKind, order.partnerId)
  const docNo = nextNo(db, `scm_${kind}`, bizDate)
  // The warehouse has its own numbers, by direction. The movements carry this one as docNo and the
  // trade document's number as sourceNo.
  const wmsDocNo = nextNo(db, sign > 0 ? 'wms_in' : 'wms_out', bizDate)
  const movements = moveStock(
    by,
    {
      bizType: sign > 0 ? 'IN' : 'OUT',
      docBizType: stockType,
      docNo: wmsDocNo,
      sourceNo: docNo,
      bizDate,
      partnerId,
      partnerName,
      reservedFor: kind === 'salesOut' ? { sourceType: 'SALES', sourceId: order.id } : undefined,
    },
    parts.map((part) => {
      // For purchases the price without tax, in CNY, is also the base of the cost.
      const line = stockLine(part, input.warehouseId, sign, order.exchangeRate)
      // Sales deliveries pass no cost and leave it to moveStock. Returns bring the cost at which
      // the goods went out, if it is known.
      if (orderKind === 'sales')
        return { ...line, cost: returns ? shippedCost(db, order, part.line) : undefined }
      // A subcontracted product is worth its fee plus the parts used up in it: a fee of 5.75 with
      // parts of 20 enters the stock at 25.75.
      const ofParts = partsCost(db, order.orderNo, part.line)
      return { ...line, cost: line.price + ofParts, partsCost: ofParts }
    }),
  )

  const doc = db(tradeDocs).insert({
    kind,
    docNo,
    wmsDocNo,
    bizDate,
    orderId: order.id,
    orderNo: order.orderNo,
    orderSource: order.source,
    partnerId,
    partnerCode,
    partnerName,
    replenish: returns ? Number(replenish) : null,
    remark: input.remark || null,
    ...contentsOf(db, order, input.warehouseId, parts, movements),
    ...madeBy(by),
  })
  // Frozen after the insert and before the bill and the listeners get it, so none of them can
  // change its fields.
  bill(by, order, Object.freeze(doc), parts)
  announce(by, tradePosted, { doc, order, movements })
  return doc
}

function checkInput(
  db: Database,
  kind: TradeDocKind,
  { bizDate, warehouseId, items }: TradeDocPayload,
): void {
  if (!isDate(bizDate)) throw new Refusal('业务日期无效', 'The business date is not valid')
  checkPeriodOpen(db, bizDate)
  if (!db(warehouses).find(warehouseId)) throw new Refusal('请选择仓库', 'Select a warehouse')
  if (!items?.length) throw new Refusal('请至少添加一行明细', 'Add at least one line')
  // A line may name another warehouse on sales deliveries alone, and only while the rule is
  // switched on. Naming the head's warehouse again is fine for any kind.
  const mayDiffer = kind === 'salesOut' && rule(db, 'scm.salesOut.lineWarehouse') === 'true'
  for (const item of items) {
    if (item.warehouseId && item.warehouseId !== warehouseId && !mayDiffer) {
      throw new Refusal('明细不能使用其他仓库', 'Lines cannot have a warehouse of their own')
    }
    // ISO dates compare correctly as text. Equal dates pass, and with one of them missing there is
    // nothing to compare.
    if (item.productionDate && item.expiryDate && item.expiryDate < item.productionDate) {
      throw new Refusal('有效期不能早于生产日期', 'The expiry date cannot be before the production date')
    }
  }
}

/** Several lines of the document may draw on one line of the order. */
function checkLimits(db: Database, order: StoredOrder, items: TradeDocLinePayload[], returns: boolean): void {
  // Returns skip this check, so goods can still go back after the order is closed.
  if (!returns) expectUnderWay(order)
  for (const line of order.items) {
    // With 1 received and none returned, a return of 2 is refused and the limit shown is 1.
    // Rounding removes float residue: 0.3 - 0.1 would otherwise fall just short of 0.2.
    const most = returns ? round4(line.doneQty - line.returnQty) : openQty(line)
    if (sumOf(items, ({ orderItemId, qty }) => (orderItemId === line.id ? qty : 0)) <= most) continue
    const name = materialText(db, line.materialId)
    throw new Refusal(
      `${name} 的数量合计应不超过 ${most}`,
      `The quantities of ${name} must not exceed ${most}`,
    )
  }
}

/**
 * Compares with the deliveries of the same order line: a number shipped on another line of the
 * order is refused too.
 */
function checkSerialsShipped(db: Database, order: StoredOrder, items: TradeDocLinePayload[]): void {
  const shipped = tradeDocsOf(db, 'sales', order.id).flatMap((doc) =>
    doc.kind === 'salesOut' ? doc.items : [],
  )
  for (const { orderItemId, serialNos } of items) {
    // Deliveries of other lines and those without serial numbers yield a falsy value here, which
    // becomes an empty list.
    const known = shipped.flatMap(
      (line) => (line.orderItemId === orderItemId && line.serialNos?.split(',')) || [],
    )
    const stranger = serialNos?.split(',').find((serial) => !known.includes(serial))
    if (stranger) {
      throw new Refusal(
        `序列号 ${stranger} 不是本订单发出的`,
        `Serial number ${stranger} was not shipped for this order`,
      )
    }
  }
}

/**
 * The amount is in the order's currency with tax: 113 with 13 of tax, at a rate of 7 and for 10
 * pieces, gives a price of 70. The quantity takes the sign, the price stays positive.
 */
function stockLine({ item, line, amount, taxAmount }: Part, warehouseId: number, sign: number, rate: number) {
  const { locationId, batchNo, productionDate, expiryDate, qty } = item
  return {
    warehouseId: item.warehouseId ?? warehouseId,
    locationId,
    materialId: line.materialId,
    batchNo,
    productionDate,
    expiryDate,
    qty: sign * qty,
    serials: item.serialNos?.split(','),
    price: ((amount - taxAmount) * rate) / qty,
  } satisfies StockLine
}

/** What comes back is worth what it was when it left. Nobody knows that of goods that were sold without this order. */
function shippedCost(db: Database, order: StoredOrder, { id }: StoredLine): number | undefined {
  // A document line has the id of its stock movement, given in contentsOf, so the cost can be
  // looked up directly.
  const shipped = tradeDocsOf(db, 'sales', order.id)
    .flatMap(({ kind, items }) => (kind === 'salesOut' ? items : []))
    .filter(({ orderItemId }) => orderItemId === id)
    .map((item) => db(movements).get(item.id))
  // Quantity and cost are both negative on deliveries, so their quotient is positive: -70 over -10
  // makes 7.
  const qty = sumOf(shipped, (movement) => movement.qty)
  return qty ? sumOf(shipped, ({ costAmount }) => costAmount) / qty : undefined
}

function contentsOf(db: Database, order: StoredOrder, warehouseId: number, parts: Part[], moved: Movement[]) {
  const { currency, exchangeRate } = order
  // Converts the sum and rounds once, instead of rounding line by line: 33.33 USD at 7.1234 is
  // 237.42.
  const inYuan = (value: (part: Part) => number) => round2(sumOf(parts, value) * exchangeRate)
  const nameOf = (id: number) => db(warehouses).get(id).name
  const totalAmount = inYuan(({ amount }) => amount)
  // Shares the rounded total out over the lines, so that they add up to it to the cent.
  const amounts = spread(
    totalAmount,
    parts.map(({ amount }) => amount),
  )
  // The shares have those of the rebate and of reductions in them.
  const discounts = sumOf(order.items, ({ discountShare }) => discountShare)
  // The part of all discounts that is the whole discount. With 100 of 150 it is two thirds, and
  // two thirds of each share count. With no discounts the && stops at 0 and avoids a division by
  // zero.
  const wholePart = discounts && (order.wholeDiscount ?? 0) / discounts
  const used = [...new Set(moved.map((movement) => nameOf(movement.warehouseId)))]
  const items = parts.map(({ line }, index) => {
    // Relies on moveStock returning one movement for each line, in the order given.
    const movement = moved[index]!
    // Batch dates come from the stock and not from the input, as a line may name a batch without
    // repeating them.
    const { productionDate, expiryDate } = stockAt(db, movement)!
    // Null stands for the head's warehouse, so a line names one just when it differs.
    const own = movement.warehouseId === warehouseId ? null : movement.warehouseId
    const [qty, amount] = [Math.abs(movement.qty), amounts[index]!]
    return {
      ...lineMaterial(db, line.materialId),
      id: movement.id,
      orderItemId: line.id,
      gift: Number(line.gift),
      warehouseId: own,
      warehouseName: own ? nameOf(own) : null,
      locationId: movement.locationId,
      locationCode: db(locations).find(movement.locationId)?.code ?? null,
      batchNo: movement.batchNo,
      productionDate,
      expiryDate,
      qty,
      price: unitPrice(line.price, exchangeRate, { qty, amount }),
      taxRate: line.taxRate,
      amount,
      serialNos: movement.serials.join() || null,
    }
  })
  return {
    warehouseId,
    warehouseName: nameOf(warehouseId),
    warehouseNames: used.length > 1 ? used : null,
    items,
    totalQty: sumOf(items, ({ qty }) => qty),
    totalAmount,
    taxAmount: inYuan(({ taxAmount }) => taxAmount),
    wholeDiscount: inYuan(({ share }) => share * wholePart) || null,
    currency,
    exchangeRate,
    amountFc: sumOf(parts, ({ amount }) => amount),
  }
}

/** The agreed price; but a changed order's line may hold two of them, and then it is what this quantity comes to. */
function unitPrice(agreed: number, rate: number, { qty, amount }: { qty: number; amount: number }): number {
  // Allows for the cents lost in rounding, more for larger quantities and rates. 9 pieces at
  // 0.0088 with a rate of 7 should make 0.5544; an amount of 0.56 is within 0.0263 of that, so the
  // price stays 0.0616 and does not become 0.0622.
  const rounding = 0.02 + 0.0001 * qty * rate
  // Beyond the tolerance the average counts: 10 pieces agreed at 12 but amounting to 110 show 11.
  return round4(Math.abs(agreed * rate * qty - amount) <= rounding ? agreed * rate : amount / qty)
}

/** Gifts alone make no bill. */
function bill(by: Actor, order: StoredOrder, doc: StoredTradeDoc, parts: Part[]): void {
  if (!doc.amountFc) return
  const { orderKind, code, returns } = TRADES[doc.kind]
  // Returns make a negative bill, although the document keeps its amounts positive.
  const sign = returns ? -1 : 1
  // Weights are the amounts without tax, by material category, and stay positive on returns; the
  // sign sits on the bill's own amounts.
  const shares = parts.map(({ line, amount, taxAmount }): BillShare => {
    const { category } = by.db(materials).get(line.materialId)
    return {
      account: [orderKind === 'sales' ? 'REVENUE' : 'INVENTORY', category],
      weight: amount - taxAmount,
    }
  })
  // The bill is in the order's currency, with the rate beside it. Its due date follows the order's
  // contract and counts from the document's date.
  raiseBill(by, {
    kind: orderKind === 'sales' ? 'AR' : 'AP',
    partnerId: doc.partnerId,
    sourceType: code,
    sourceId: doc.id,
    sourceNo: doc.docNo,
    billDate: doc.bizDate,
    dueDate: dueByContract(by.db, order.contractId, doc.bizDate),
    currency: doc.currency,
    exchangeRate: doc.exchangeRate,
    amount: sign * doc.amountFc,
    taxAmount: sign * sumOf(parts, ({ taxAmount }) => taxAmount),
    shares,
  })
}
