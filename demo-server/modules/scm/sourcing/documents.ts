// What requisitions, inquiries and tenders have in common: lines of demand that end up in purchase orders.
import type { OrderSource } from '../../../../src/enums.ts'
import type { Actor } from '../../../access.ts'
import { expectDate, Refusal, type Text } from '../../../answers.ts'
import { addDays, day, unlessOver } from '../../../clock.ts'
import type { Module, PageMenu } from '../../../module.ts'
import { round4 } from '../../../money.ts'
import { announce } from '../../../signals.ts'
import { defineState, type Database } from '../../../state.ts'
import type { Story } from '../../../story.ts'
import { leadDaysOf } from '../../mes/supply.ts'
import { materials } from '../../wms/catalogue.ts'
import { approveFully } from '../../workflow/start.ts'
import { purchasingGroup } from '../menuGroups.ts'
import { isUnderWay, orderFallsDue, placeOrder, submitOrder, type StoredOrder } from '../orderBook.ts'
import { supplierPrices } from '../prices.ts'
import { materialByCode } from '../pricing.ts'
import { lineMaterial } from '../promotions.ts'
import { placeByContract } from '../contracts.ts'

/**
 * An input line. A missing date or remark and an empty one mean the same thing, since demandLines
 * stores both as null.
 */
export interface Demand {
  materialId: number
  qty: number
  requiredDate?: string | null
  remark?: string | null
}

/**
 * Required removes the optional marks but keeps null, so a stored line holds null and not
 * undefined. Quotes refer to a line by this id.
 */
export type DemandLine = Required<Demand> & { id: number }

/** The purchase order that a line went into. */
export interface Ordered {
  orderId: number | null
  orderNo: string | null
}

/**
 * Spread or assigned into lines, so its fields are copied and the lines never share this object.
 */
export const UNORDERED: Ordered = { orderId: null, orderNo: null }

/**
 * One counter per database, shared by demand lines and quote lines, so an id is never given out
 * twice between them.
 */
const lineIds = defineState(() => ({ last: 0 }))

export const nextLineId = (db: Database): number => (db(lineIds).last += 1)

/**
 * Turns raw input into lines with fresh ids, in the order of the input. The requisitions rely on
 * that order when they match suppliers to lines by index.
 */
export function demandLines(db: Database, items: Demand[] | undefined): DemandLine[] {
  if (!items?.length) throw new Refusal('请至少添加一种物料', 'Add at least one material')
  return items.map(({ materialId, qty, requiredDate, remark }) => {
    const { code } = db(materials).get(materialId)
    // The negated comparison also refuses NaN and a missing quantity, which `qty <= 0` would let
    // through.
    if (!(qty > 0)) throw new Refusal(`${code} 的数量必须大于 0`, `The quantity of ${code} must be above 0`)
    if (requiredDate) expectDate(requiredDate)
    const optional = { requiredDate: requiredDate || null, remark: remark || null }
    return { id: nextLineId(db), materialId, qty: round4(qty), ...optional }
  })
}

export const withMaterial = <Line extends { materialId: number }>(db: Database, line: Line) => ({
  ...line,
  ...lineMaterial(db, line.materialId),
})

/**
 * Zero is a valid price. NaN fails the comparisons and an infinite tax rate exceeds 100, so only
 * the price needs the finite check.
 */
export function expectPrice(price: number, taxRate: number): void {
  const isSound = Number.isFinite(price) && price >= 0 && taxRate >= 0 && taxRate <= 100
  if (!isSound) throw new Refusal('单价或税率无效', 'The price or the tax rate is not valid')
}

interface Numbered {
  reqNo?: string
  inquiryNo?: string
  tenderNo?: string
  asnNo?: string
}

/**
 * NoInfer makes the compiler take Status from the document alone, so a misspelt allowed status is
 * a type error and doesn't widen the type.
 */
export function expectStatus<Status>(
  { status, reqNo, inquiryNo, tenderNo, asnNo }: Numbered & { status: Status },
  ...allowed: NoInfer<Status>[]
): void {
  if (allowed.includes(status)) return
  const no = reqNo ?? inquiryNo ?? tenderNo ?? asnNo
  throw new Refusal(`${no} 的当前状态不允许此操作`, `The status of ${no} does not allow this`)
}

/**
 * The price row marked as default wins over the supplier kept on the material itself; null means
 * that neither is there.
 */
export function usualSupplierId(db: Database, materialId: number): number | null {
  const agreed = db(supplierPrices).rows.find((row) => row.materialId === materialId && row.isDefault)
  return agreed?.supplierId ?? db(materials).get(materialId).supplierId ?? null
}

/**
 * Inquiries pass price, tax rate and lead days from the winning quote. Requisitions leave all
 * three out.
 */
interface Purchase {
  line: DemandLine & Ordered
  supplierId: number
  price?: number
  taxRate?: number
  /** As the supplier has quoted them. */
  leadDays?: number | null
}

/** One draft order for each supplier; the lines remember theirs. What nobody needs by a day is expected as usual. */
export function orderBySupplier(
  by: Actor,
  head: { source: OrderSource; remark: string; warehouseId: number | null },
  purchases: Purchase[],
): StoredOrder[] {
  // A Set keeps the order of first appearance, so the orders come in the order in which their
  // suppliers first occur in the purchases.
  return [...new Set(purchases.map(({ supplierId }) => supplierId))].map((partnerId) => {
    const own = purchases.filter(({ supplierId }) => supplierId === partnerId)
    const items = own.map(({ line: { materialId, qty, requiredDate, remark }, price, taxRate, leadDays }) => {
      // Where unlessOver gives no date, it is today plus the quoted lead days, or else the
      // material's usual ones. A quoted 0 counts and means today, since `??` passes over null and
      // undefined only.
      const deliveryDate =
        unlessOver(requiredDate) ?? addDays(day(), leadDays ?? leadDaysOf(by.db, materialId))
      return { materialId, qty, price, taxRate, remark, deliveryDate }
    })
    // Dates sort as text in calendar order, so the head takes the earliest date of its lines: with
    // goods due in 5 and in 12 days, the order is due in 5.
    const [deliveryDate] = items.map((item) => item.deliveryDate).toSorted()
    const input = { ...head, partnerId, deliveryDate, items }
    // Quotes and bids were agreed beside the contracts.
    const order =
      head.source === 'REQUISITION' ? placeByContract(by, input) : placeOrder(by, 'purchase', input)
    // Writes into the given line objects. Callers must pass the stored lines and not copies, or
    // the document won't know its orders.
    for (const { line } of own) Object.assign(line, { orderId: order.id, orderNo: order.orderNo })
    return order
  })
}

/** Answers whether any of the lines was in the order. */
export function forgetOrder(lines: Ordered[], { id }: StoredOrder): boolean {
  const own = lines.filter(({ orderId }) => orderId === id)
  for (const line of own) Object.assign(line, UNORDERED)
  return own.length > 0
}

const BUTTONS: Record<string, Text> = {
  add: ['新增', 'Add'],
  edit: ['修改', 'Edit'],
  remove: ['删除', 'Delete'],
}

/**
 * For 'inquiry' the keys are 'scm:inquiry:add', 'scm:inquiry:edit' and 'scm:inquiry:remove', the
 * same permissions that its routes ask for.
 */
export const editingButtons = (object: string): Record<string, Text> =>
  Object.fromEntries(Object.entries(BUTTONS).map(([action, name]) => [`scm:${object}:${action}`, name]))

export const purchasingMenu = (page: PageMenu): Module['menus'] => ({
  '/scm': [purchasingGroup({ roles: ['purchaser', 'gm'], ...page })],
})

/** For seeds: the usual lot of each material. */
export const usualLots = (db: Database, codes: string[], requiredDate: string): Demand[] =>
  codes.map((code) => {
    const { id, reorderQty } = materialByCode(db, code)
    return { materialId: id, qty: reorderQty ?? 100, requiredDate }
  })

/** For seeds: the order is approved, and its goods come a week later. */
export function seeThrough({ after }: Story, by: Actor, order: StoredOrder): void {
  // Submitting comes before approving. The goods are announced only if the order is still under
  // way after the seven days, as the story may have changed it by then.
  submitOrder(by, 'purchase', order)
  approveFully(by.db, order)
  after(7, 'buy', 'warehouse', (then) => {
    if (isUnderWay(order)) announce(then, orderFallsDue, { kind: 'purchase', order, share: 1 })
  })
}
