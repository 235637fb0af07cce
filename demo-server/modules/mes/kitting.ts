// Whether open work orders have their materials: the stock goes to the one that starts first.
import type {
  KitDemandLine,
  KitMaterial,
  KitOrder,
  KitOrderLine,
  KitSubstitution,
} from '../../../src/api/mes/kit.ts'
import { Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { isFound } from '../../search.ts'
import type { Database } from '../../state.ts'
import { atpAsked } from '../scm/atp.ts'
import { suppliers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'
import { materialNames } from '../wms/stockNames.ts'
import { planOf } from './materials.ts'
import { planningGroup } from './menuGroups.ts'
import { lotFor, onOrderQty, orderSupplies, toReceiveQty, usableQty, usualSupplierId } from './supply.ts'
import { isInProgress, newLine, openWorkOrders, toIssueQty, type StoredWorkOrder } from './workOrderBook.ts'

/**
 * One material line of one work order with its share of the stock. The two ids let the views below
 * filter the same list by order or by material.
 */
interface Demand extends KitDemandLine {
  woId: number
  materialId: number
}

/**
 * Orders without a start date sort as '9', after any year beginning with 2, and so are served
 * last.
 */
export const ordersByStart = (db: Database): StoredWorkOrder[] =>
  openWorkOrders(db).toSorted((a, b) => (a.planStart ?? '9').localeCompare(b.planStart ?? '9'))

/**
 * An undated order gets an empty string as its start, which `showMaterial` turns back into null.
 */
function headOf(db: Database, { id, woNo, materialId, planStart }: StoredWorkOrder) {
  const { code: productCode, name: productName } = db(materials).get(materialId)
  return { woId: id, woNo, productCode, productName, planStart: planStart ?? '' }
}

/**
 * Hands out the stock order by order, earliest start first. With 100 usable and two orders wanting
 * 60 and 70, the first gets 60, the second 40 with 30 short. It has to run over all open orders,
 * even if only one is shown.
 */
function allocate(db: Database): Demand[] {
  // What is left of each material after the orders handled so far.
  const left = new Map<number, number>()
  return ordersByStart(db).flatMap((order) =>
    order.materials.map((line) => {
      const { id: woMaterialId, materialId, issuedQty } = line
      // Stock is read when a material first comes up. After that the remainder counts, and `??`
      // keeps a remainder of 0 from being read as full stock again.
      const [free, wanted] = [left.get(materialId) ?? usableQty(db, materialId), toIssueQty(line)]
      const allocatedQty = Math.min(free, wanted)
      // Rounded so that small floating-point remainders do not build up into false shortages.
      left.set(materialId, round4(free - allocatedQty))
      return {
        ...headOf(db, order),
        woStatus: order.status,
        woMaterialId,
        materialId,
        requiredQty: round4(line.requiredQty + line.supplementQty),
        issuedQty,
        toIssueQty: wanted,
        allocatedQty,
        shortageQty: round4(wanted - allocatedQty),
      }
    }),
  )
}

/**
 * `demands` must be the full allocation; the order's own lines are picked out of it here.
 */
function showOrder(db: Database, order: StoredWorkOrder, demands: Demand[]): KitOrder {
  const { id, status, qty, finishedQty, materialId } = order
  const lines = demands.filter(({ woId }) => woId === id)
  // `kitRate` counts lines and not quantities: one short line out of four gives 75.
  const short = lines.filter(({ shortageQty }) => shortageQty > 0)
  // The scarcest line sets the limit, and what has been issued already counts as available. For an
  // order of 50 that requires 200 and is 30 short, the share is 0.85, so 42 can be built.
  const share = Math.min(1, ...short.map(({ shortageQty, requiredQty }) => 1 - shortageQty / requiredQty))
  // Rounding before the floor keeps a product such as 28.999999999999996 from losing a whole
  // piece.
  const buildableQty = short.length ? Math.floor(round4(qty * share)) : qty
  // Applies only when nothing is short: COMPLETE if something is still to be issued, ISSUED if
  // not.
  const whenWhole = lines.some((line) => line.toIssueQty > 0) ? 'COMPLETE' : 'ISSUED'
  return {
    ...headOf(db, order),
    status,
    qty,
    finishedQty,
    unit: db(materials).get(materialId).unit,
    kitStatus: !short.length ? whenWhole : buildableQty ? 'PARTIAL' : 'SHORT',
    kitRate: short.length ? round2(100 - (100 * short.length) / lines.length) : 100,
    buildableQty,
    lineCount: lines.length,
    shortLineCount: short.length,
  }
}

const supplyOf = (db: Database, materialId: number) => ({
  ...materialNames(db, materialId),
  materialId,
  onHandQty: usableQty(db, materialId),
  onOrderQty: onOrderQty(db, materialId),
})

/**
 * Substitutes are listed by ascending priority. Their stock is the whole usable quantity, without
 * deducting what other orders have been allocated.
 */
const showLine = (db: Database, demand: Demand): KitOrderLine => ({
  ...demand,
  ...supplyOf(db, demand.materialId),
  substitutes: planOf(db, demand.materialId)
    .substitutes.toSorted((a, b) => a.priority - b.priority)
    .map(({ substituteId, ratio }) => {
      const { code: substituteCode, name: substituteName, unit } = db(materials).get(substituteId)
      return {
        substituteId,
        substituteCode,
        substituteName,
        ratio,
        unit,
        onHandQty: usableQty(db, substituteId),
      }
    }),
})

/**
 * Sums one material over the open orders. The lines are still in order of start, so the first
 * short one gives the date by which supply is needed. Orders are counted through a set because one
 * order can hold the material on several lines, and the suggested quantity starts from the
 * shortage less what is already on order.
 */
function showMaterial(db: Database, materialId: number, demands: Demand[]): KitMaterial {
  const lines = demands.filter((line) => line.materialId === materialId)
  const supply = supplyOf(db, materialId)
  const shortageQty = sumOf(lines, (line) => line.shortageQty)
  return {
    ...supply,
    supplyType: planOf(db, materialId).effectiveSupplyType,
    supplierName: db(suppliers).find(usualSupplierId(db, materialId))?.name ?? null,
    woCount: new Set(lines.map(({ woId }) => woId)).size,
    requiredQty: sumOf(lines, (line) => line.requiredQty),
    issuedQty: sumOf(lines, (line) => line.issuedQty),
    toIssueQty: sumOf(lines, (line) => line.toIssueQty),
    shortageQty,
    suggestQty: lotFor(db, materialId, round4(shortageQty - supply.onOrderQty)),
    requiredDate: lines.find((line) => line.shortageQty > 0)?.planStart || null,
  }
}

/**
 * Moves part of a line's requirement to a substitute within one open order. With a quantity of 10
 * and a ratio of 1.2, the main line drops by 10 and the substitute rises by 12.
 */
function substitute(db: Database, { woId, materialId, substituteId, qty }: KitSubstitution): void {
  const order = openWorkOrders(db).find(({ id }) => id === woId)
  const main = order?.materials.find((line) => line.materialId === materialId)
  const ratio = planOf(db, materialId).substitutes.find((each) => each.substituteId === substituteId)?.ratio
  // A ratio of 0 is refused like an unknown substitute, since it would remove demand without
  // replacing it.
  if (!order || !main || !ratio)
    throw new Refusal('该工单不能使用这种替代料', 'This work order cannot take that substitute')
  // What is already issued cannot be switched, and the second limit keeps the main requirement
  // from going below zero.
  const most = Math.min(toIssueQty(main), main.requiredQty)
  if (!(qty > 0 && qty <= most))
    throw new Refusal(`数量须大于 0 且不超过 ${most}`, `The quantity must be above 0 and at most ${most}`)
  // If the order already uses the substitute, that line is raised instead of adding a second one
  // for the same material.
  const known = order.materials.find((line) => line.materialId === substituteId)
  const other = known ?? newLine(db, { materialId: substituteId, unitQty: 0 })
  if (!known) order.materials.push(other)
  main.requiredQty = round4(main.requiredQty - qty)
  other.requiredQty = round4(other.requiredQty + qty * ratio)
  // Quantities per piece follow the new totals, so both lines stay in step with the order
  // quantity.
  for (const line of [main, other]) line.unitQty = line.requiredQty / order.qty
}

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      planningGroup({
        id: 6013,
        name: ['工单备料检查', 'Kitting Check'],
        path: 'kit',
        component: 'mes/kit/index',
        icon: 'CheckSquareOutlined',
        perms: 'mes:kit:list',
        roles: ['planner'],
        buttons: {
          'mes:kit:release': ['下达补货', 'Release supply'],
          'mes:kit:substitute': ['改用替代料', 'Switch to substitutes'],
        },
      }),
    ],
  },

  listeners: [
    atpAsked.listen(({ db }, { materialId, warehouseId, lines }) => {
      // Without a warehouse in the question, every warehouse matches.
      const isAsked = (id: number | null) => !warehouseId || id === warehouseId
      for (const order of openWorkOrders(db).filter(isInProgress)) {
        const { woNo: docNo, planStart, planEnd } = order
        // An order can matter in two ways: it brings in the material it makes, and it draws the
        // materials it still has to issue.
        const coming = order.materialId === materialId ? toReceiveQty(db, order) : 0
        const drawn = sumOf(order.materials, (line) =>
          line.materialId === materialId ? toIssueQty(line) : 0,
        )
        // Output arrives in the order's own warehouse at the planned end, or today if no end is
        // planned.
        if (coming > 0 && isAsked(order.warehouseId))
          lines.push({ type: 'WO', docNo, date: planEnd ?? day(), qty: coming })
        // Materials are drawn from their default warehouse at the planned start, as a negative
        // quantity.
        if (drawn && isAsked(db(materials).get(materialId).defaultWarehouseId)) {
          lines.push({ type: 'WM', docNo, date: planStart ?? day(), qty: -drawn })
        }
      }
    }),
  ],

  routes({ db, get, post }) {
    const reading = { perm: 'mes:kit:list' }
    get<KitOrder[]>(
      '/mes/kit/orders',
      ({ query }) => {
        // Allocated once for the whole list and before the search filter, so that hiding an order
        // does not free its stock for others.
        const demands = allocate(db)
        return ordersByStart(db)
          .filter(({ woNo }) => isFound(query.woNo, woNo))
          .map((order) => showOrder(db, order, demands))
      },
      reading,
    )
    // Filters after allocating: on its own, the order would seem to have the stock that earlier
    // orders take.
    get<KitOrderLine[]>(
      '/mes/kit/orders/:id',
      ({ id }) =>
        allocate(db)
          .filter(({ woId }) => woId === id)
          .map((demand) => showLine(db, demand)),
      reading,
    )
    get<KitMaterial[]>(
      '/mes/kit/materials',
      ({ query: { keyword, onlyShort } }) => {
        // `onlyShort` arrives as text, hence the comparison with 'true'.
        const demands = allocate(db)
        return [...new Set(demands.map(({ materialId }) => materialId))]
          .map((materialId) => showMaterial(db, materialId, demands))
          .filter((row) => isFound(keyword, row.materialCode, row.materialName))
          .filter(({ shortageQty }) => shortageQty > 0 || onlyShort !== 'true')
      },
      reading,
    )
    get<KitDemandLine[]>(
      '/mes/kit/materials/:id',
      ({ id }) => allocate(db).filter(({ materialId }) => materialId === id),
      reading,
    )
    post<string[], { materialIds: number[]; warehouseId?: number | null }>(
      '/mes/kit/release',
      (call) => {
        // Quantities and dates are worked out afresh from the present stock; the caller only
        // chooses the materials.
        const demands = allocate(db)
        // Repeated ids are dropped, otherwise the same shortage would be ordered twice.
        const supplies = [...new Set(call.body.materialIds)].map((materialId) => {
          const { supplyType, suggestQty: qty, requiredDate } = showMaterial(db, materialId, demands)
          return {
            materialId,
            supplyType,
            qty,
            requiredDate: requiredDate ?? day(),
            supplierId: usualSupplierId(db, materialId),
          }
        })
        // Several materials can share one document, whose number is returned once.
        return [
          ...new Set(orderSupplies(call, supplies, { source: 'KIT', warehouseId: call.body.warehouseId })),
        ]
      },
      { perm: 'mes:kit:release' },
    )
    post<void, KitSubstitution>('/mes/kit/substitute', ({ body }) => substitute(db, body), {
      perm: 'mes:kit:substitute',
    })
  },
})
