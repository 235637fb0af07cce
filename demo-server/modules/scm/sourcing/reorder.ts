/*
 * Works out which materials should be bought and how much of each. The projected stock is what is
 * available and in transit, plus what is on order or requested, plus open work, less what is still
 * owed to customers. Materials with a reorder point are compared with it; those without one matter
 * only when they are sold and the projection falls below zero. The dashboard counts both groups,
 * and a chosen list becomes a draft requisition, which then counts as being on its way.
 */
import type { ReorderPayload, ReorderSuggestion } from '../../../../src/api/scm/planning.ts'
import type { Actor } from '../../../access.ts'
import { defineModule, type Call } from '../../../module.ts'
import { round4, sumOf } from '../../../money.ts'
import type { Database } from '../../../state.ts'
import { planOf } from '../../mes/materials.ts'
import { matches, materials, type StoredMaterial } from '../../wms/catalogue.ts'
import { transitQty } from '../../wms/docBook.ts'
import { availableToPromise } from '../atp.ts'
import { comingQty, isUnderWay, openQty, orders } from '../orderBook.ts'
import { suppliers } from '../partners.ts'
import { defaultPrice } from '../pricing.ts'
import { purchasingMenu, usualSupplierId } from './documents.ts'
import { draftRequisition, requisitions } from './requisitions.ts'

/**
 * Counts what is still open on sales orders under way, so deliveries already made don't weigh on
 * the projection again.
 */
const soldQty = (db: Database, materialId: number) =>
  sumOf(db(orders.sales).rows.filter(isUnderWay), ({ items }) =>
    sumOf(items, (line) => (line.materialId === materialId ? openQty(line) : 0)),
  )

/** What somebody has asked for is on its way: else everybody who sees the shortage would order it once more. */
const onTheirWay = (db: Database, materialId: number) =>
  comingQty(db, materialId) +
  sumOf(db(requisitions).rows, ({ status, items }) =>
    status === 'CLOSED'
      ? 0
      : sumOf(items, (line) => (line.materialId === materialId && !line.orderId ? line.qty : 0)),
  )

/** At or below the reorder point it suggests as many lots as bring the stock above it. */
function suggestionFor(by: Actor, material: StoredMaterial): ReorderSuggestion {
  const { db } = by
  const { id: materialId, code, name, spec, unit, serialEnabled, safetyStock, reorderQty } = material
  // Materials without a reorder point arrive here through soldWithoutStock; with 0 the suggestion
  // covers just what is missing.
  const reorderPoint = material.reorderPoint ?? 0
  const { available: inStock, lines } = availableToPromise(by, { materialId })
  const available = round4(inStock + transitQty(db, materialId))
  const [poOpen, soOpen] = [onTheirWay(db, materialId), soldQty(db, materialId)]
  // Only WO and WM lines are taken from the promise. Purchases and sales enter the projection
  // through poOpen and soOpen, and would count twice if their lines were added here.
  const woNet = sumOf(lines, ({ type, qty }) => (type === 'WO' || type === 'WM' ? qty : 0))
  const projected = round4(available + poOpen + woNet - soOpen)
  const gap = round4(reorderPoint - projected)
  // With a reorder point of 50, lots of 20 and 10 projected, the gap is 40: floor(40 / 20) + 1
  // makes 3 lots, 60, and brings the stock to 70. Without the + 1 it would stop at 50, which is
  // still at the point. At a gap of 0 one lot is suggested; without a lot size the gap itself is.
  const suggestQty = gap < 0 ? 0 : reorderQty ? round4((Math.floor(gap / reorderQty) + 1) * reorderQty) : gap
  const supplier = db(suppliers).find(usualSupplierId(db, materialId))
  // The price is asked for the suggested quantity. Without a usual supplier there is no question,
  // and supplier and price are null.
  const question = supplier && { partnerId: supplier.id, materialId, qty: suggestQty }
  return {
    materialId,
    code,
    name,
    spec,
    unit,
    serialEnabled,
    supplyType: planOf(db, materialId).effectiveSupplyType,
    reorderPoint,
    safetyStock,
    reorderQty,
    available,
    poOpen,
    soOpen,
    woNet,
    projected,
    suggestQty,
    supplierId: supplier?.id ?? null,
    supplierName: supplier?.name ?? null,
    price: question ? defaultPrice(db, 'purchase', question).price : null,
  }
}

/** What is at or below its reorder point, also what is made here and so can't be requested. */
const suggestions = (call: Call): ReorderSuggestion[] =>
  call
    .db(materials)
    .rows.filter((row) => row.status === 1 && !row.isTemplate && row.reorderPoint != null)
    .filter((row) => matches(row, call.query.keyword))
    .map((row) => suggestionFor(call, row))
    .filter((row) => call.query.onlyNeeded === 'false' || row.projected <= row.reorderPoint)

/** What has no reorder point is bought when a customer wants it: this has been sold, and neither is there nor on its way. */
const soldWithoutStock = (by: Actor): ReorderSuggestion[] =>
  by
    .db(materials)
    .rows.filter(({ id, reorderPoint }) => reorderPoint == null && soldQty(by.db, id))
    .map((row) => suggestionFor(by, row))
    .filter(({ projected }) => projected < 0)

export default defineModule({
  name: 'scm',
  menus: purchasingMenu({
    id: 5050,
    name: ['补货建议', 'Reorder Suggestions'],
    path: 'reorder',
    component: 'scm/reorder/index',
    icon: 'AlertOutlined',
    perms: 'scm:reorder:list',
  }),
  // Appears only for those who may add requisitions. The empty query drops keyword and filters, so
  // the counts cover everything needed, less what is made here and what has a suggestion of 0. A
  // page that the user may not list counts 0.
  dashboard(call) {
    const { can, say } = call
    if (!can('scm:requisition:add')) return {}
    const todo = (title: string, page: string, short: (by: Call) => ReorderSuggestion[]) => ({
      module: say('采购与销售', 'Purchasing & Sales'),
      title,
      count: can(`scm:${page}:list`)
        ? short({ ...call, query: {} }).filter(
            ({ supplyType, suggestQty }) => supplyType !== 'MAKE' && suggestQty,
          ).length
        : 0,
      level: 'warning' as const,
      link: `/scm/${page}`,
    })
    return {
      todos: [
        todo(say('待请购的物料', 'Materials to request'), 'reorder', suggestions),
        todo(say('待采购的订单物料', 'Sold materials to buy'), 'backorder', soldWithoutStock),
      ],
    }
  },
  routes({ get, post }) {
    get<ReorderSuggestion[]>('/scm/reorder', suggestions, { perm: 'scm:reorder:list' })
    // Creates only a draft, which still has to be submitted. Its lines count in poOpen at once, so
    // the same shortage isn't suggested again.
    post<number, ReorderPayload>(
      '/scm/reorder/requisition',
      (call) => draftRequisition(call, { remark: '按补货建议生成', items: call.body.items }).id,
      { perm: 'scm:requisition:add' },
    )
  },
})
