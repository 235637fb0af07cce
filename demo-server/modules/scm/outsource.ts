// Components that a subcontractor gets for the outsourced lines of a purchase order.
import type { OutsourceMaterial, OutsourceMovement } from '../../../src/api/scm/outsource.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { expectIssuedBatch } from '../../books/issuedBatches.ts'
import { outgoing } from '../../books/opening.ts'
import { moveStock } from '../../books/stock.ts'
import { materialText, movements } from '../../books/stockTables.ts'
import { day, isDate } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round4, spread, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { outsourcedParts } from '../mes/materials.ts'
import { warehouseIds } from '../wms/places.ts'
import { approveOrder, isApproved, orders, placeOrder, type StoredOrder } from './orderBook.ts'
import { issuedCost } from './outsourceBook.ts'
import { materialByCode } from './pricing.ts'
import { lineMaterial } from './promotions.ts'
import { carryOut } from './tradeSeeds.ts'

type Direction = 'OUTSOURCE' | 'OUTSOURCE_RETURN'

/** What was issued and returned is read from the journal; lines that need the same component share it by their needs. */
export function componentsOf(db: Database, order: StoredOrder): OutsourceMaterial[] {
  const rows = order.items.flatMap((line) => {
    const { materialCode: productCode, materialName: productName } = lineMaterial(db, line.materialId)
    return outsourcedParts(db, line.materialId).map(({ materialId, unitQty }) => ({
      ...lineMaterial(db, materialId),
      productCode,
      productName,
      unitQty,
      requiredQty: round4(line.qty * unitQty),
      consumedQty: round4((line.doneQty - line.returnQty) * unitQty),
    }))
  })
  const journal = db(movements).rows.filter(({ sourceNo }) => sourceNo === order.orderNo)
  return rows.map((row, index) => {
    const sharing = rows.filter(({ materialId }) => materialId === row.materialId)
    const needs = sharing.map(({ requiredQty }) => requiredQty)
    function share(direction: Direction) {
      const own = journal.filter(
        (move) => move.docBizType === direction && move.materialId === row.materialId,
      )
      const qty = Math.abs(sumOf(own, (move) => move.qty))
      // Quantities have two decimals more than the money that is spread in cents.
      return sharing.length > 1 ? round4(spread(qty * 100, needs)[sharing.indexOf(row)]! / 100) : qty
    }
    return { ...row, id: index + 1, issuedQty: share('OUTSOURCE'), returnedQty: share('OUTSOURCE_RETURN') }
  })
}

function moveComponents(by: Actor, order: StoredOrder, direction: Direction, input: OutsourceMovement): void {
  const { db } = by
  const { warehouseId, bizDate, items } = input
  const isIssue = direction === 'OUTSOURCE'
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
    const left = sumOf(own, (row) => Math.max(0, row.issuedQty - row.returnedQty - row.consumedQty))
    if (!isIssue && sumOf(items, (item) => (item.materialId === materialId ? item.qty : 0)) > left) {
      throw new Refusal(`${name} 在加工商处只结存 ${left}`, `The subcontractor has only ${left} of ${name}`)
    }
  }
  if (!isIssue) for (const item of items) expectIssuedBatch(db, order.orderNo, item)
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
      const slot = { warehouseId, materialId, locationId, batchNo }
      return isIssue ? { ...slot, qty: -qty } : { ...slot, qty, cost: issuedCost(db, sourceNo, materialId) }
    }),
  )
}

export default defineModule({
  name: 'scm',
  history({ db, on, after }) {
    on(-9, 'buy', 'buyer', (by) => {
      const order = placeOrder(by, 'purchase', {
        partnerId: 3,
        deliveryDate: day(14),
        warehouseId: warehouseIds.workshop,
        remark: '主板委外贴片',
        items: [{ materialId: materialByCode(db, 'PCBA-THA-110').id, qty: 100, price: 6.5 }],
      })
      approveOrder(by, 'purchase', order)
      after(1, 'buy', 'warehouse', (then) => {
        const warehouseId = warehouseIds.raw
        const items = componentsOf(db, order).flatMap(({ materialId, requiredQty }) =>
          outgoing(then, materialId, requiredQty, warehouseId),
        )
        moveComponents(then, order, 'OUTSOURCE', { warehouseId, bizDate: day(), items })
      })
      after(7, 'buy', 'warehouse', (then) => carryOut(then, 'purchase', order, 0.4))
    })
  },

  routes({ db, get, post }) {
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
