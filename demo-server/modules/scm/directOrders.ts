// A receipt, delivery or return that is entered without an order gets an approved one made for it.
import type { TradeDocLinePayload, TradeDocPayload } from '../../../src/api/scm/trade.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { round4, sumOf } from '../../money.ts'
import { rule } from '../system/rules.ts'
import { approveOrder, placeOrder, recordProgress, type StoredLine, type StoredOrder } from './orderBook.ts'

/** Answers the order, and the document's lines with their order lines named. */
export function directOrder(
  by: Actor,
  kind: OrderKind,
  returns: boolean,
  input: TradeDocPayload,
): { order: StoredOrder; items: TradeDocLinePayload[] } {
  // The rule is compared as text, so a value other than exactly 'true' refuses the document.
  if (rule(by.db, 'scm.directDoc.enabled') !== 'true') {
    throw new Refusal('业务规则未开启直接开单，需引用订单', 'Direct documents are disabled: choose an order')
  }
  if (!input.partnerId) throw new Refusal('请选择往来单位', 'Select a partner')
  // Paid lines keep the document's order, and `placeOrder` stores them in that order with the
  // promotions' gifts behind them. The lookup by index in `lineOf` depends on this.
  const paid = input.items.filter(({ gift }) => !gift)
  const order = placeOrder(by, kind, {
    source: 'DIRECT',
    partnerId: input.partnerId,
    salesmanId: kind === 'sales' ? input.salesmanId : null,
    orderDate: input.bizDate,
    warehouseId: input.warehouseId,
    wholeDiscount: input.wholeDiscount,
    remark: input.remark,
    promotions: returns ? 'none' : 'all',
    settles: returns,
    items: paid.map(({ materialId, qty, price, taxRate }) => ({
      materialId: materialId!,
      qty,
      price: price ?? undefined,
      taxRate: taxRate ?? undefined,
    })),
  })
  // Gifts come from the promotions, not from the document: its own gift lines are left out above
  // and only compared with what is due.
  const gifts = joinGifts(order)
  checkGifts(
    gifts,
    input.items.filter(({ gift }) => gift),
  )
  // Approval has to come first, because `recordProgress` refuses an order that isn't under way.
  approveOrder(by, kind, order)
  // What comes back went out before the books knew of it.
  if (returns) for (const line of order.items) recordProgress(by, kind, order, line, { qty: line.qty })

  // `indexOf` finds the item by identity, so two paid lines of the same material still get an
  // order line each.
  const lineOf = (item: TradeDocLinePayload) =>
    item.gift ? gifts.get(item.materialId!) : order.items[paid.indexOf(item)]
  return { order, items: input.items.map((item) => ({ ...item, orderItemId: lineOf(item)!.id })) }
}

/** Leaves one gift line per material, since the document doesn't tell the promotions apart. */
function joinGifts(order: StoredOrder): Map<number, StoredLine> {
  const gifts = new Map<number, StoredLine>()
  for (const line of order.items.filter(({ gift }) => gift)) {
    const first = gifts.get(line.materialId)
    // Gifts of 2 and 3 pieces become one line of 5. The later line is missing from the map, and so
    // from the rebuilt `order.items`.
    if (first) first.qty = round4(first.qty + line.qty)
    else gifts.set(line.materialId, line)
  }
  order.items = [...order.items.filter(({ gift }) => !gift), ...gifts.values()]
  return gifts
}

/**
 * Compares both ways: a given material must be due, and what is due must be given in full. Given
 * lines of 1 and 2 match a due 3. With nothing due, a single gift line is refused.
 */
function checkGifts(due: Map<number, StoredLine>, given: TradeDocLinePayload[]): void {
  const givenOf = (id: number) => sumOf(given, ({ materialId, qty }) => (materialId === id ? qty : 0))
  const areDue = given.every(({ materialId }) => due.has(materialId!))
  if (areDue && [...due].every(([id, { qty }]) => givenOf(id) === qty)) return
  throw new Refusal(
    '赠品与促销规则不一致，请核对赠品行',
    'The gift lines differ from what the promotions give',
  )
}
