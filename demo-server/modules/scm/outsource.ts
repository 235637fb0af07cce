// Components that a subcontractor gets for the outsourced lines of a purchase order.
import type { OutsourceMaterial, OutsourceMovement } from '../../../src/api/scm/outsource.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { expectIssued, issuedCost } from '../../books/issuedParts.ts'
import { outgoing } from '../../books/opening.ts'
import { moveStock } from '../../books/stock.ts'
import { materialText, movements } from '../../books/stockTables.ts'
import { day, isDate } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round4, spread, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { warehouseIds } from '../wms/places.ts'
import {
  approveOrder,
  isApproved,
  orderApproved,
  orders,
  orderSaved,
  orderUnapproved,
  placeOrder,
  type OrderNews,
  type StoredOrder,
} from './orderBook.ts'
import { suppliedQty, type StoredLine } from './orderLines.ts'
import { forgetParts, keepParts, partsOfLine } from './outsourceBook.ts'
import { materialByCode } from './pricing.ts'
import { lineMaterial } from './promotions.ts'
import { carryOut } from './tradeSeeds.ts'

/**
 * The two journal document types that tell components sent out from components taken back. They
 * serve both to filter the movements in componentsOf and to book them in moveComponents, so the
 * two must stay the same.
 */
type Direction = 'OUTSOURCE' | 'OUTSOURCE_RETURN'

/** What was issued and returned is read from the journal, where also stands what the order needs no more. */
export function componentsOf(db: Database, order: StoredOrder): OutsourceMaterial[] {
  // One row for each part of each order line, so a material that two lines use has two rows. Their
  // movements carry only the material, which is why the quantities are shared out below.
  const rows = order.items.flatMap((line) => needsOf(db, line))
  const journal = db(movements).rows.filter(({ sourceNo }) => sourceNo === order.orderNo)
  // Finds materials that went out although no line needs them now. The row gets zero needs but
  // still shows what lies with the subcontractor. As the test looks at the rows already pushed, a
  // second issue of the same material adds no second row.
  for (const { docBizType, materialId } of journal) {
    if (docBizType === 'OUTSOURCE' && !rows.some((row) => row.materialId === materialId))
      rows.push({ materialId, productCode: '', productName: '', unitQty: 0, requiredQty: 0, consumedQty: 0 })
  }
  // The id is just the row's place in this answer; it isn't stored and may shift when the order's
  // lines change.
  return rows.map((row, index) => {
    const sharing = rows.filter(({ materialId }) => materialId === row.materialId)
    const moved = (direction: Direction) => {
      const own = journal.filter(
        (move) => move.docBizType === direction && move.materialId === row.materialId,
      )
      // Issues are booked as negative quantities and returns as positive ones, so the sign is
      // dropped here and the callers subtract.
      return Math.abs(sumOf(own, ({ qty }) => qty))
    }
    const returned = moved('OUTSOURCE_RETURN')
    const needs = sharing.map(({ requiredQty }) => requiredQty)
    const used = sharing.map(({ consumedQty }) => consumedQty)
    const open = sharing.map(({ requiredQty, consumedQty }) => Math.max(0, requiredQty - consumedQty))
    // Finds the row by identity, so the rows in `sharing` must be the very objects of `rows`, not
    // copies.
    const at = sharing.indexOf(row)
    const returnedQty = shareOut(returned, needs)[at]!
    // What stayed out covers first what was used up, then what is still to be made. Say two lines
    // need 100 and 50, and have used 40 and 0. Of 160 kept out, 40 goes to the first line's use,
    // then 60 and 50 to the open needs, and the last 10 to the first line: 110 and 50.
    const keptQty = shareOut(moved('OUTSOURCE') - returned, used, open)[at]!
    return {
      ...lineMaterial(db, row.materialId),
      ...row,
      id: index + 1,
      issuedQty: round4(keptQty + returnedQty),
      returnedQty,
    }
  })
}

/**
 * With 2 parts to a piece, a line of 100 pieces with 40 supplied requires 200 and has consumed 80.
 * partsOfLine prefers the list kept at approval, so a later change to the bill of materials leaves
 * these figures alone.
 */
function needsOf(db: Database, line: StoredLine) {
  const { materialCode: productCode, materialName: productName } = lineMaterial(db, line.materialId)
  return partsOfLine(db, line).map(({ materialId, unitQty }) => ({
    materialId,
    productCode,
    productName,
    unitQty,
    requiredQty: round4(line.qty * unitQty),
    consumedQty: round4(suppliedQty(line) * unitQty),
  }))
}

/** Each claim is met before the next one; what nobody claims lies with the first line. */
function shareOut(qty: number, ...claims: number[][]): number[] {
  // There must be at least one list of claims, and the lists must be equally long, since a share
  // is found by its place.
  const shares = claims[0]!.map(() => 0)
  let left = qty
  for (const claim of claims) {
    // Never hands out more than the claims of this round add up to; the rest waits for the next
    // round.
    const part = Math.min(left, sumOf(claim, Number))
    // Quantities have two decimals more than the money that is spread in cents.
    spread(part * 100, claim).forEach((share, at) => (shares[at] = round4(shares[at]! + share / 100)))
    left = round4(left - part)
  }
  shares[0] = round4(shares[0]! + left)
  return shares
}

/**
 * Cut off at 0 row by row, so a line that used more than it was given doesn't hide what lies there
 * for another.
 */
const atSupplier = (rows: OutsourceMaterial[]): number =>
  sumOf(rows, (row) => Math.max(0, row.issuedQty - row.returnedQty - row.consumedQty))

/** A draft takes nothing back, and may be deleted. */
function expectNothingOut({ db }: Actor, { kind, order }: OrderNews): void {
  // Has to be asked while the kept part lists still exist, because componentsOf counts consumption
  // with them. That is why this listener is registered ahead of forgetParts.
  if (kind !== 'purchase' || !atSupplier(componentsOf(db, order))) return
  throw new Refusal(
    '加工商处还有子件，请先委外退料',
    'The subcontractor still has components: return them first',
  )
}

/**
 * Checks the whole request before it takes a number or touches the stock, so a refusal leaves
 * nothing half booked. An issue may exceed what the order requires; a return is held to what is
 * still out.
 */
function moveComponents(by: Actor, order: StoredOrder, direction: Direction, input: OutsourceMovement): void {
  const { db } = by
  const { warehouseId, bizDate, items } = input
  const isIssue = direction === 'OUTSOURCE'
  // A closed order gets no more components, but what is left over can still come back.
  if (!isApproved(order) || (isIssue && order.status === 'CLOSED')) {
    throw new Refusal('订单未审核或已关闭', 'The order is not approved, or closed')
  }
  if (!isDate(bizDate) || !items?.length || !items.every(({ qty }) => qty > 0)) {
    throw new Refusal('请填写日期和大于 0 的数量', 'Enter a date and quantities above 0')
  }
  const components = componentsOf(db, order)
  for (const { materialId } of items) {
    const name = materialText(db, materialId)
    const own = components.filter((row) => row.materialId === materialId)
    if (!own.length) throw new Refusal(`${name} 不是委外用料`, `${name} is not a component of this order`)
    const left = atSupplier(own)
    // Adds up the request's lines of the same material first: with 5 left, two lines of 3 are
    // refused, though either would pass alone.
    if (!isIssue && sumOf(items, (item) => (item.materialId === materialId ? item.qty : 0)) > left) {
      throw new Refusal(`${name} 在加工商处只结存 ${left}`, `The subcontractor has only ${left} of ${name}`)
    }
  }
  // Comes after the totals per material, because it looks at a single item with its own details.
  if (!isIssue) for (const item of items) expectIssued(db, order.orderNo, item)
  const { orderNo: sourceNo, partnerId, partnerName } = order
  const docNo = nextNo(db, isIssue ? 'wms_out' : 'wms_in', bizDate)
  moveStock(
    by,
    {
      bizType: isIssue ? 'OUT' : 'IN',
      docBizType: direction,
      docNo,
      sourceNo,
      bizDate,
      partnerId,
      partnerName,
    },
    items.map(({ materialId, locationId, batchNo, qty }) => {
      // Going out turns the quantity negative. Coming back carries the cost from issuedCost, so
      // the return is valued by what was issued for this order.
      const slot = { warehouseId, materialId, locationId, batchNo }
      return isIssue ? { ...slot, qty: -qty } : { ...slot, qty, cost: issuedCost(db, sourceNo, materialId) }
    }),
  )
}

export default defineModule({
  name: 'scm',
  listeners: [
    orderApproved.listen(keepParts),
    orderSaved.listen(keepParts),
    orderUnapproved.listen(expectNothingOut),
    orderUnapproved.listen(forgetParts),
  ],

  history({ db, on, after }) {
    on(-9, 'buy', 'buyer', (by) => {
      const order = placeOrder(by, 'purchase', {
        partnerId: 3,
        deliveryDate: day(14),
        warehouseId: warehouseIds.workshop,
        remark: '主板委外贴片',
        items: [{ materialId: materialByCode(db, 'PCBA-THA-110').id, qty: 100, price: 6.5 }],
      })
      // The issue a day later depends on this: moveComponents refuses an order that isn't
      // approved.
      approveOrder(by, 'purchase', order)
      after(1, 'buy', 'warehouse', (then) => {
        const warehouseId = warehouseIds.raw
        // Turns the full requirement of each component into items that can be taken from the raw
        // materials warehouse.
        const items = componentsOf(db, order).flatMap(({ materialId, requiredQty }) =>
          outgoing(then, materialId, requiredQty, warehouseId),
        )
        moveComponents(then, order, 'OUTSOURCE', { warehouseId, bizDate: day(), items })
      })
      after(7, 'buy', 'warehouse', (then) => carryOut(then, 'purchase', order, 0.4))
    })
  },

  routes({ db, get, post }) {
    // Looks among the purchase orders alone, so a sales order's id can't be used here.
    const orderOf = (id: number) => db(orders.purchase).get(id)
    get<OutsourceMaterial[]>('/mes/outsource/:id/materials', ({ id }) => componentsOf(db, orderOf(id)), {
      perm: ['scm:purchase:list', 'scm:purchaseIn:add'],
    })
    for (const [name, direction] of [
      ['issue', 'OUTSOURCE'],
      ['return', 'OUTSOURCE_RETURN'],
    ] as const) {
      post<void, OutsourceMovement>(
        `/mes/outsource/:id/${name}`,
        (call) => moveComponents(call, orderOf(call.id), direction, call.body),
        { perm: 'scm:purchaseIn:add' },
      )
    }
  },
})
