// Sales and purchase orders are placed, approved, carried out and closed here and nowhere else.
import type { Order, OrderPayload, OrderRow } from '../../../src/api/scm/order.ts'
import type { OrderStatus } from '../../../src/enums.ts'
import { hasAgreedPrices } from '../../../src/utils/scm/agreedPrices.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import { isPartner, madeBy, userName, users, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { raiseBill } from '../../books/bills.ts'
import { releaseReservations } from '../../books/reservations.ts'
import { holds } from '../../books/stockTables.ts'
import { day, isDate, now } from '../../clock.ts'
import { ownedBy } from '../../dataScope.ts'
import { round2, round4, spread, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { announce, defineSignal } from '../../signals.ts'
import { defineTable, type Database } from '../../state.ts'
import { rateOn } from '../fin/currency.ts'
import { materials } from '../wms/catalogue.ts'
import { warehouses } from '../wms/places.ts'
import { instances, terminate, withdraw } from '../workflow/engine.ts'
import { listed, priced, startApproval } from '../workflow/start.ts'
import {
  executedQty,
  expectOn,
  includedTax,
  lineText,
  lowerPrice,
  newLine,
  openQty,
  otherDiscounts,
  revisedLines,
  suppliedQty,
  takeOff,
  takeWholeDiscount,
  type LineInput,
  type Revision,
  type StoredLine,
} from './orderLines.ts'
import { customers, suppliers } from './partners.ts'
import { checkPriceLimit, defaultPrice } from './pricing.ts'
import { lineMaterial, promote, runningPromotions, type PromotionUse } from './promotions.ts'
import { dueByContract } from './purchaseContracts.ts'

export { openQty, revisedLines, type StoredLine }

/**
 * Fields that `showOrderRow` works out afresh for each answer, so they can't go stale in the
 * table. `flowInstanceId` is stored as a number and answered as text.
 */
type Derived = 'partnerCode' | 'warehouseName' | 'salesmanName' | 'totalQty' | 'doneQty' | 'flowInstanceId'

export interface StoredOrder extends Omit<OrderRow, Derived> {
  flowInstanceId: number | null
  items: StoredLine[]
  promotionUses: PromotionUse[]
}

export const orders = { purchase: defineTable<StoredOrder>(), sales: defineTable<StoredOrder>() }

ownedBy(orders.purchase, ({ salesmanId, createBy }) => [salesmanId, createBy])
ownedBy(orders.sales, ({ salesmanId, createBy, partnerId }, db) => {
  const owners = [salesmanId, createBy, db(customers).find(partnerId)?.ownerId]
  // A dealer who orders is nobody in the company.
  return owners.filter((id) => !db(users).find(id)?.customerId)
})

export interface OrderNews {
  kind: OrderKind
  order: StoredOrder
}

/** Placed, edited or changed: contracts and rebates check their limits now. */
export const orderSaved = defineSignal<OrderNews>()
/**
 * Approval, like the other changes below, is announced after the order has been altered, so
 * listeners see its new status. After a removal the row is gone from the table, and the order
 * comes with the news instead.
 */
export const orderApproved = defineSignal<OrderNews>()
export const orderUnapproved = defineSignal<OrderNews>()
export const orderClosed = defineSignal<OrderNews>()
export const orderRemoved = defineSignal<OrderNews>()
/** In the history only: this share of the open quantities is received or shipped today. */
export const orderFallsDue = defineSignal<OrderNews & { share: number }>()

export const partnerOfOrder = (db: Database, kind: OrderKind, partnerId: number) =>
  kind === 'sales' ? db(customers).get(partnerId) : db(suppliers).get(partnerId)

/** Approved, with something left to receive or ship. */
export const isUnderWay = ({ status }: Pick<StoredOrder, 'status'>): boolean =>
  status === 'APPROVED' || status === 'PARTIAL'

/**
 * What is still to come or to go out of an order, and when: nothing that its supplier has refused, and nothing before the
 * day that they have promised.
 */
export function dueLines(order: StoredOrder): { line: StoredLine; qty: number; date: string }[] {
  if (order.status === 'CLOSED' || order.supplierConfirm === 'REJECTED') return []
  const { deliveryDate, orderDate, promisedDate } = order
  // `openQty` serves as the test itself: a line with 0 open drops out.
  return order.items.filter(openQty).map((line) => {
    // The line's own date goes first, then the order's delivery date, then the order date. Dates
    // are compared as text, and a promise only ever moves the day back.
    const wanted = line.deliveryDate ?? deliveryDate ?? orderDate
    const isLater = promisedDate && promisedDate > wanted
    return { line, qty: openQty(line), date: isLater ? promisedDate : wanted }
  })
}

/**
 * What is being bought: ordered, or waiting for its inspection. Drafts count, so that nobody orders once more what has been
 * asked for.
 */
export function comingQty(db: Database, materialId: number): number {
  // With 10 ordered and 4 of them received but held for inspection, 6 are still due and 4 are on
  // hold, so 10 are coming.
  const ordered = db(orders.purchase).rows.flatMap(dueLines)
  const received = db(holds).rows.filter(({ status }) => status === 'PENDING')
  return round4(
    sumOf(ordered, ({ line, qty }) => (line.materialId === materialId ? qty : 0)) +
      sumOf(received, (hold) => (hold.materialId === materialId ? hold.qty : 0)),
  )
}

/**
 * Unlike `isUnderWay`, this holds for completed and closed orders too.
 */
export const isApproved = ({ status }: Pick<StoredOrder, 'status'>): boolean =>
  status !== 'DRAFT' && status !== 'APPROVING'

/** After a change the open part may have another price, and what was booked is right as it is. */
const executedAmount = ({ version }: StoredOrder, line: StoredLine): number =>
  version === 1 ? round2((line.amount * executedQty(line)) / line.qty) : line.doneAmount

/**
 * What a line takes of contracts, rebates and limits and adds to sales: what was supplied, and what is still open unless
 * the order is closed. The amount and its discounts are in the order's currency.
 */
export function takenBy(
  order: StoredOrder,
  line: StoredLine,
): { qty: number; amount: number; share: number } {
  // Take a line of 10 for 100.00 with 6 executed, of which 4 stay supplied. While the order is
  // open it takes 6 × 4 / 6 + 4 = 8 pieces and 60 × 4 / 6 + 40 = 80.00. Once the order is closed,
  // 4 pieces and 40.00 are left.
  const [done, supplied] = [executedQty(line), suppliedQty(line)]
  const isOpen = order.status !== 'CLOSED'
  // `done &&` keeps an untouched line from dividing by zero: its first part is then just 0.
  const taken = (whole: number, ofDone: number) =>
    (done && (ofDone * supplied) / done) + (isOpen ? whole - ofDone : 0)
  return {
    qty: round4(taken(line.qty, done)),
    amount: round2(taken(line.amount, executedAmount(order, line))),
    share: round2(taken(line.discountShare, line.doneShare)),
  }
}

type Belongs = (line: StoredLine) => boolean

export const orderedQty = (placed: StoredOrder[], belongs: Belongs): number =>
  sumOf(placed, (order) => sumOf(order.items.filter(belongs), (line) => takenBy(order, line).qty))

/**
 * Adds the amounts as they stand, so orders passed together should share a currency.
 * `orderedValue` passes them one by one and converts each.
 */
export const orderedAmount = (placed: StoredOrder[], belongs: Belongs = () => true): number =>
  sumOf(placed, (order) => sumOf(order.items.filter(belongs), (line) => takenBy(order, line).amount))

/** In CNY. */
export const orderedValue = (placed: StoredOrder[]): number =>
  sumOf(placed, (order) => round2(orderedAmount([order]) * order.exchangeRate))

export function showOrderRow(db: Database, kind: OrderKind, order: StoredOrder): OrderRow {
  // Lines and promotion uses are taken out of `head`, so a row in a list doesn't carry them.
  const { items, promotionUses: _uses, flowInstanceId, ...head } = order
  const { code, name } = partnerOfOrder(db, kind, order.partnerId)
  return {
    ...head,
    flowInstanceId: flowInstanceId?.toString() ?? null,
    partnerCode: code,
    partnerName: name,
    warehouseName: db(warehouses).find(order.warehouseId)?.name ?? null,
    salesmanName: userName(db, order.salesmanId) || null,
    totalQty: sumOf(items, ({ qty }) => qty),
    doneQty: sumOf(items, executedQty),
  }
}

export const showOrder = (db: Database, kind: OrderKind, order: StoredOrder): Order => ({
  ...showOrderRow(db, kind, order),
  items: order.items.map((line) => ({ ...line, ...lineMaterial(db, line.materialId) })),
})

/** The date is today, the rate the one on file and a line's price the default one, unless they are given. */
export interface OrderInput
  extends
    Partial<Omit<OrderPayload, 'items'>>,
    Partial<Pick<OrderRow, 'source' | 'externalNo' | 'salesmanId'>> {
  partnerId: number
  items: LineInput[]
  /** For goods that come back or were handed over before: their partner may be switched off since. */
  settles?: boolean
  /** None for prices that were agreed elsewhere; the source may tell so, too. */
  promotions?: 'all' | 'none'
}

/**
 * Just the fields the check needs, so that new terms and a stored order both fit.
 */
type Deal = Pick<StoredOrder, 'partnerId'> & { items: Pick<StoredLine, 'materialId'>[] }

/** The partner and the goods; `before` is what a draft has had already. */
export function expectPartiesOn(db: Database, kind: OrderKind, deal: Deal, before?: Deal): void {
  // A partner that has been switched off is let through only if the draft had it before.
  // `submitOrder` passes no `before`, so such a draft can still be edited but not submitted.
  const { name, status } = partnerOfOrder(db, kind, deal.partnerId)
  if (status !== 1 && deal.partnerId !== before?.partnerId)
    throw new Refusal(`「${name}」已停用`, `"${name}" is disabled`)
  expectOn(db, deal.items, before?.items)
}

/** Makes a draft. */
export function placeOrder(by: Actor, kind: OrderKind, input: OrderInput): StoredOrder {
  const { db } = by
  // Everything is checked before the insert, so refused terms neither store an order nor use up a
  // number.
  const terms = termsOf(db, kind, input)
  // Passing the terms as their own `before` makes the partner and goods count as already accepted.
  expectPartiesOn(db, kind, terms, input.settles ? terms : undefined)
  const seller = isPartner(by.user) ? null : by.user.id
  // A sale belongs to the customer's owner, or else to whoever enters it. A partner who orders for
  // themselves is never put down as salesman, and a purchase gets one only from the input.
  const owner = kind === 'sales' ? (db(customers).get(input.partnerId).ownerId ?? seller) : null
  const order = db(orders[kind]).insert({
    ...terms,
    orderNo: nextNo(db, `scm_${kind}`, terms.orderDate),
    version: 1,
    status: 'DRAFT',
    source: input.source ?? 'MANUAL',
    externalNo: input.externalNo ?? null,
    salesmanId: input.salesmanId ?? owner,
    closeAdjust: null,
    supplierConfirm: null,
    promisedDate: null,
    confirmRemark: null,
    flowInstanceId: null,
    ...madeBy(by),
  })
  announce(by, orderSaved, { kind, order })
  return order
}

export function editOrder(by: Actor, kind: OrderKind, order: StoredOrder, input: OrderInput): void {
  expect(order, ['DRAFT'], '只有草稿可以修改', 'Only a draft can be edited')
  const terms = termsOf(by.db, kind, { ...input, source: order.source })
  // The order as it was serves as `before`, so what has been disabled since doesn't block the
  // edit.
  expectPartiesOn(by.db, kind, terms, order)
  // Lines, totals and promotions are replaced as a whole, while number, version and status stay. A
  // new order date doesn't change the number.
  Object.assign(order, terms)
  announce(by, orderSaved, { kind, order })
}

export function removeOrder(by: Actor, kind: OrderKind, order: StoredOrder): void {
  expect(order, ['DRAFT'], '只有草稿可以删除', 'Only a draft can be deleted')
  by.db(orders[kind]).remove([order.id])
  announce(by, orderRemoved, { kind, order })
}

/** Answers whether it went to approval; else it is approved. */
export function submitOrder(by: Actor, kind: OrderKind, order: StoredOrder): boolean {
  expect(order, ['DRAFT'], '只有草稿可以审核', 'Only a draft can be approved')
  // Checked again here, as a partner or a material may have been disabled since the draft was
  // saved.
  expectPartiesOn(by.db, kind, order)
  const isSent = startApproval(by.db, {
    kind: `scm_${kind}`,
    record: order,
    documentNo: order.orderNo,
    link: `/scm/${kind}?id=${order.id}`,
    userId: by.user.id,
    details: [
      ...priced('totalAmount', '订单金额', order.totalAmount, order),
      ...(order.wholeDiscount ? priced('wholeDiscount', '整单优惠', order.wholeDiscount, order) : []),
      listed(order.items.map((line) => lineText(by.db, line, order.currency))),
    ],
    // Runs when the approval ends, with the actor of its last step as `last`. An outcome other
    // than APPROVED makes the order a draft again.
    ended({ status }, last) {
      if (status === 'APPROVED') approveOrder(last, kind, order)
      else order.status = 'DRAFT'
    },
  })
  // When no approval was started, the order is approved by the person who submits it.
  if (!isSent) approveOrder(by, kind, order)
  return isSent
}

/** At once, without asking anybody. */
export function approveOrder(by: Actor, kind: OrderKind, order: StoredOrder): void {
  // No status is checked here, so callers must bring an order that is ready for it: `submitOrder`
  // insists on a draft, and `directOrder` passes the one it has just placed.
  const { id, nickname } = by.user
  Object.assign(order, { status: 'APPROVED', approveBy: id, approveByName: nickname, approveTime: now() })
  announce(by, orderApproved, { kind, order })
}

export function withdrawOrder({ db, user }: Actor, _kind: OrderKind, order: StoredOrder): void {
  expect(order, ['APPROVING'], '订单不在审批中', 'The order is not in approval')
  const instance = db(instances).get(order.flowInstanceId!)
  // Whoever started the approval withdraws it, and somebody else terminates it. The order's status
  // isn't set here but in `ended` of `submitOrder`.
  const stop = instance.startUserId === user.id ? withdraw : terminate
  stop(db, instance, user, '撤回订单审批')
}

/** What a supplier has accepted counts only for the order as it was then. */
const UNCONFIRMED = { supplierConfirm: null, promisedDate: null, confirmRemark: null }

export function unapproveOrder(by: Actor, kind: OrderKind, order: StoredOrder): void {
  // PARTIAL is refused as well, because goods that have moved can't go back into a draft.
  expectOwnOrder(order)
  expect(
    order,
    ['APPROVED'],
    '只有未执行的已审核订单可以撤销审核',
    'Only an untouched order can be unapproved',
  )
  // The old flow and approver are cleared, so the next submission starts afresh.
  const unapproved = { approveBy: null, approveByName: null, approveTime: null, flowInstanceId: null }
  Object.assign(order, { status: 'DRAFT' }, unapproved, UNCONFIRMED)
  freeStock(by, kind, order)
  announce(by, orderUnapproved, { kind, order })
}

export function closeOrder(by: Actor, kind: OrderKind, order: StoredOrder): void {
  expectOwnOrder(order)
  expectUnderWay(order)
  order.status = 'CLOSED'
  freeStock(by, kind, order)
  // Bills the difference between the executed share of the amount and the pieces booked so far.
  // With 7 pieces for 1.00 and two shipped singly, 0.14 + 0.14 = 0.28 is booked, but 2/7 is 0.29,
  // so 0.01 is billed. From version 2 on both sides are `doneAmount`, and nothing is left to bill.
  const amount = sumOf(order.items, (line) => executedAmount(order, line) - line.doneAmount)
  if (amount) {
    const { id: sourceId, orderNo: sourceNo, partnerId, currency, exchangeRate } = order
    const dueDate = dueByContract(by.db, order.contractId)
    const bill = { sourceId, sourceNo, partnerId, currency, exchangeRate, amount, dueDate }
    raiseBill(by, { ...bill, kind: kind === 'sales' ? 'AR' : 'AP', sourceType: 'ORDER_ADJUST' })
    order.closeAdjust = amount
  }
  announce(by, orderClosed, { kind, order })
}

/** Puts a change into effect. `revisedLines` tells beforehand what it would do, and refuses what can't be. */
export function reviseOrder(by: Actor, kind: OrderKind, order: StoredOrder, revision: Revision): void {
  expectOwnOrder(order)
  expectUnderWay(order)
  // Lines that are removed and gifts have no price to check. The others are converted first,
  // because price limits are in CNY.
  for (const line of revision.lines) {
    const isGift = order.items.some(
      ({ id, gift }) => gift && 'orderItemId' in line && id === line.orderItemId,
    )
    if (line.action === 'REMOVE' || isGift) continue
    checkPriceLimit(by.db, kind, line.materialId, line.price * order.exchangeRate)
  }
  // Has to be read before the lines are replaced, as the rebate below is worked out from the
  // difference.
  const before = otherDiscounts(order)
  // `revisedLines` may refuse, so it runs before the order is touched.
  const items = revisedLines(by.db, order, revision)
  // Compares old lines with new ones, so it must come before `totalsOf(items)` overwrites
  // `order.items`.
  order.promotionUses = usesAfter(order, items)
  order.discountAmount = promotedOff(order.promotionUses, order.exchangeRate) || null
  Object.assign(order, totalsOf(items), UNCONFIRMED)
  order.wholeDiscount = (revision.wholeDiscount ?? order.wholeDiscount) || null
  // What the lines no longer pay for, the customer keeps for other orders.
  const left = round2((before - otherDiscounts(order)) * order.exchangeRate)
  // The rebate is kept in CNY, hence the conversion above. If a rebate of 50 loses 20, it stands
  // at 30. It can't fall below 0, and 0 is stored as null.
  order.rebateAmount = Math.max(0, round2((order.rebateAmount ?? 0) - left)) || null
  // From version 2 on, `executedAmount` trusts what was booked and no longer works it out from the
  // line's present price.
  order.version += 1
  followProgress(order)
  announce(by, orderSaved, { kind, order })
}

const promotedOff = (uses: PromotionUse[], exchangeRate: number): number =>
  round2(sumOf(uses, ({ discountAmount }) => discountAmount) / exchangeRate)

/** Promotions go with their lines; only a reduction stays one sum. */
const usesAfter = ({ promotionUses, items: before }: StoredOrder, after: StoredLine[]): PromotionUse[] =>
  promotionUses.flatMap(({ discountAmount, giftQty, ...use }) => {
    // Measures the lines that carry the promotion's name, gifts by quantity and the others by
    // their amount before the whole discount.
    const worth = (lines: StoredLine[]) =>
      sumOf(
        lines.filter(({ promotionName }) => promotionName?.includes(use.name)),
        ({ gift, qty, amount, discountShare }) => (gift ? qty : amount + discountShare),
      )
    // If those lines fall from 200 to 150, the share is 0.75, and a discount of 20 becomes 15. A
    // share of 0 drops the promotion, and so does the NaN of 0 / 0.
    const left = use.promoType === 'REDUCE' ? 1 : worth(after) / worth(before)
    if (!left) return []
    return { ...use, discountAmount: round2(discountAmount * left), giftQty: round4(giftQty * left) }
  })

/**
 * Notes a receipt, a delivery or a return on a line, and answers what it is worth in the order's currency, with the
 * tax and the share of the whole discount in it. The last piece gets what rounding has left over.
 */
export function recordProgress(
  by: Actor,
  kind: OrderKind,
  order: StoredOrder,
  line: StoredLine,
  { qty, returns = false, replenish = false }: { qty: number; returns?: boolean; replenish?: boolean },
): { amount: number; taxAmount: number; share: number } {
  // Returns are let through on completed and closed orders too, since goods can come back later.
  if (!returns) expectUnderWay(order)
  const most = returns ? suppliedQty(line) : openQty(line)
  // Written as a negation so that NaN is refused along with zero, negative and excessive
  // quantities.
  if (!(qty > 0 && round4(qty) <= most)) {
    const { code } = by.db(materials).get(line.materialId)
    throw new Refusal(
      `${code} 的数量须大于 0 且不超过 ${most}`,
      `${code} takes a quantity above 0 and up to ${most}`,
    )
  }
  // The share is taken of what is still open, not of the whole line. With 10 pieces for 100.01,
  // deliveries of 3, 3 and 4 are worth 30.00, 30.00 and 40.01. The last has a share of 1 and so
  // takes the whole rest.
  const part = qty / (returns ? executedQty(line) : most)
  const amount = round2(part * (returns ? line.doneAmount : line.amount - line.doneAmount))
  const done = line.doneAmount + line.doneShare
  // `gross` is rounded by itself and the share is what remains of it, so amount and share add up
  // to it exactly.
  const gross = round2(part * (returns ? done : line.amount + line.discountShare - done))
  const share = round2(gross - amount)

  // A return raises `returnQty` and leaves `doneQty` alone, so the line still tells how much was
  // once delivered.
  if (!returns) line.doneQty = round4(line.doneQty + qty)
  else line.returnQty = round4(line.returnQty + qty)
  // Only goods to be replaced open the line again. If 2 of 10 pieces worth 100.00 come back for
  // replacement, `doneAmount` falls to 80.00 and 20.00 can be delivered anew. A plain return has
  // sign 0 and leaves the booked amounts as they are.
  const reopens = returns && replenish && order.status !== 'CLOSED'
  if (reopens) line.replenishQty = round4(line.replenishQty + qty)
  const sign = reopens ? -1 : returns ? 0 : 1
  line.doneAmount = round2(line.doneAmount + sign * amount)
  line.doneShare = round2(line.doneShare + sign * share)

  followProgress(order)
  // Nothing is left to ship, so stock still reserved for the order would only be kept from others.
  if (order.status === 'COMPLETED') freeStock(by, kind, order)
  return { amount, taxAmount: includedTax(amount, line.taxRate), share }
}

function followProgress(order: StoredOrder): void {
  // A closed order stays closed, even when goods come back. Otherwise the status follows the
  // quantities both ways: a replacement takes a completed order back to PARTIAL.
  if (order.status === 'CLOSED') return
  if (!order.items.some(openQty)) order.status = 'COMPLETED'
  else order.status = order.items.some(({ doneQty }) => doneQty) ? 'PARTIAL' : 'APPROVED'
}

function freeStock(by: Actor, kind: OrderKind, order: StoredOrder): void {
  // Only sales orders release reservations; for a purchase this does nothing.
  if (kind === 'sales') releaseReservations(by, { sourceType: 'SALES', sourceId: order.id })
}

function expect(order: StoredOrder, statuses: OrderStatus[], zh: string, en: string): void {
  if (!statuses.includes(order.status))
    throw new Refusal(`${order.orderNo}：${zh}`, `${order.orderNo}: ${en}`)
}

export const expectUnderWay = (order: StoredOrder): void =>
  expect(order, ['APPROVED', 'PARTIAL'], '订单未审核、已完成或已关闭', 'The order is not open')

/**
 * Guards unapproving, closing and revising, as a direct order exists only for the document it was
 * made for.
 */
function expectOwnOrder({ source }: StoredOrder): void {
  if (source !== 'DIRECT') return
  throw new Refusal('直接开单生成的订单只能通过退货冲回', 'A direct order is taken back by a return')
}

/**
 * Amounts have their tax in them, so `taxAmount` is a part of `totalAmount` and doesn't come on
 * top.
 */
export const totalsOf = (items: StoredLine[]) => ({
  items,
  totalAmount: sumOf(items, ({ amount }) => amount),
  taxAmount: sumOf(items, ({ amount, taxRate }) => includedTax(amount, taxRate)),
})

/** All that a draft's editor decides, checked and priced. */
function termsOf(db: Database, kind: OrderKind, input: OrderInput) {
  // Steps build on each other: price the lines, apply promotions and rebate, append the gifts,
  // then take the whole discount off and add up. Nothing is stored here, so a refusal leaves no
  // trace.
  const head = headOf(db, kind, input)
  const { partnerId, orderDate: date, exchangeRate } = head
  if (!input.items?.length) throw new Refusal('请至少添加一行明细', 'Add at least one line')
  const items = input.items.map((item) => {
    // A given price, even 0, wins over the default one. Default prices are in CNY: 72 at a rate of
    // 7.2 becomes 10. Where there is none either, `newLine` gets NaN as the price, and gifts get
    // 0.
    const usual = item.price == null ? defaultPrice(db, kind, { ...item, partnerId, date }) : null
    const price = item.gift ? 0 : (item.price ?? (usual?.price ?? Number.NaN) / exchangeRate)
    const line = newLine(db, { ...item, price, taxRate: item.taxRate ?? usual?.taxRate ?? undefined })
    if (!line.gift) checkPriceLimit(db, kind, line.materialId, line.price * exchangeRate)
    return line
  })

  // Promotions are for sales whose prices weren't settled elsewhere, by a sales contract, by the
  // caller or by the order's source.
  const isPromoted =
    kind === 'sales' && !head.salesContractId && input.promotions !== 'none' && !hasAgreedPrices(input)
  const paid = items.filter(({ gift }) => !gift)
  // Promotions reckon in CNY, so they get copies with converted prices, and the lines themselves
  // keep the order's currency.
  const inYuan = paid.map((line) => ({ ...line, price: line.price * exchangeRate }))
  const { lines, gifts, uses } = promote(
    db,
    { items: inYuan, rebateAmount: head.rebateAmount },
    isPromoted ? runningPromotions(db, partnerId, date) : [],
  )
  const discountAmount = promotedOff(uses, exchangeRate)
  const rebate = round2((head.rebateAmount ?? 0) / exchangeRate)
  // The rebate may use up what the paid lines cost after promotions, but no more: with 100 of
  // goods and 30 off, 70 is the most.
  if (rebate > round2(totalsOf(paid).totalAmount - discountAmount)) {
    throw new Refusal('返利抵扣不能超过订单金额', 'The rebate offset cannot exceed the order amount')
  }
  // Discounts by percentage lower the price, and the rest comes off as a sum. With 30 of discount,
  // 10 of it by percentage, and a rebate of 20, `asSum` is 30 + 20 - 10 = 40. The totals are
  // converted before they are spread, so rounding line by line can't shift them.
  const byPercent = round2(sumOf(lines, (line) => line.byPercent) / exchangeRate)
  const asSum = round2(discountAmount + rebate - byPercent)
  const [lowered, sums] = [
    spread(
      byPercent,
      lines.map((line) => line.byPercent),
    ),
    spread(
      asSum,
      lines.map((line) => line.asSum),
    ),
  ]
  // `lines` has to match `paid` index by index. The lines changed here are the same objects as in
  // `items`, so the totals below include the discounts.
  paid.forEach((line, index) => {
    lowerPrice(line, lowered[index]!)
    takeOff(line, sums[index]!)
    line.promotionName = lines[index]!.promotionName
  })
  // Gifts go behind the lines that were entered, which `directOrder` relies on when it finds paid
  // lines by their index.
  items.push(...gifts.map((gift) => newLine(db, { ...gift, price: 0, gift: true })))
  // The whole discount comes last, when promotions, rebate and gifts are already in the lines.
  takeWholeDiscount(items, head.wholeDiscount ?? 0)
  return { ...head, ...totalsOf(items), discountAmount: discountAmount || null, promotionUses: uses }
}

function headOf(db: Database, kind: OrderKind, input: OrderInput) {
  const { partnerId, orderDate = day(), deliveryDate = null, warehouseId = null } = input
  const { name } = partnerOfOrder(db, kind, partnerId)
  if (!isDate(orderDate) || (deliveryDate && !isDate(deliveryDate))) {
    throw new Refusal('订单日期或交货日期无效', 'The order date or the delivery date is not valid')
  }
  const currency = input.currency || 'CNY'
  // CNY has the rate 1 whatever was entered. For other currencies the entered rate goes before the
  // one on file, and 0 stands for neither, which the next check refuses.
  const exchangeRate = currency === 'CNY' ? 1 : (input.exchangeRate ?? rateOn(db, currency, orderDate) ?? 0)
  if (!(exchangeRate > 0)) throw new Refusal(`请填写 ${currency} 的汇率`, `Enter the rate of ${currency}`)
  // Each kind keeps only its own sort of contract; an id of the other sort is dropped without a
  // refusal.
  const salesContractId = (kind === 'sales' && input.salesContractId) || null
  // A missing rebate counts as 0, and the negated comparison catches NaN as well as negative sums.
  if (!((input.rebateAmount ?? 0) >= 0))
    throw new Refusal('返利抵扣不能为负数', 'The rebate cannot be negative')
  return {
    partnerId,
    partnerName: name,
    orderDate,
    deliveryDate,
    warehouseId: warehouseId && db(warehouses).get(warehouseId).id,
    currency,
    exchangeRate,
    // The contracts' modules fill in the numbers.
    contractId: (kind === 'purchase' && input.contractId) || null,
    contractNo: null,
    salesContractId,
    salesContractNo: null,
    // A sales contract's prices have their discounts in them.
    rebateAmount: (kind === 'sales' && !salesContractId && input.rebateAmount) || null,
    wholeDiscount: (!salesContractId && input.wholeDiscount) || null,
    remark: input.remark || null,
  }
}
