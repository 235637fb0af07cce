// What MRP and kitting share: how a material is supplied, what is on its way, and the documents that bring more.
import type { SupplyType } from '../../../src/enums.ts'
import { leftToReceive, withoutReplacements } from '../../../src/utils/mes/wo.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { materialText, stock } from '../../books/stockTables.ts'
import { addDays, day } from '../../clock.ts'
import { round4, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { comingQty } from '../scm/orderBook.ts'
import { supplierPrices } from '../scm/prices.ts'
import { placeByContract } from '../scm/contracts.ts'
import { materials } from '../wms/catalogue.ts'
import { transitQty } from '../wms/docBook.ts'
import { warehouses } from '../wms/places.ts'
import { planOf } from './materials.ts'
import { supplements } from './supplements.ts'
import { draftWorkOrder, openWorkOrders, type StoredWorkOrder } from './workOrderBook.ts'

const USUAL_LEAD_DAYS = 7

/** Without what is defective, on quality hold or at a customer's. */
export function usableQty(db: Database, materialId: number): number {
  const counts = (warehouseId: number) =>
    !['DEFECT', 'CONSIGN_OUT'].includes(db(warehouses).get(warehouseId).type ?? '')
  const rows = db(stock).rows.filter((row) => row.materialId === materialId && counts(row.warehouseId))
  return sumOf(rows, ({ qty, frozenQty }) => qty - frozenQty)
}

/** What is still to be made of it: parts issued again for scrap bring other products, those for lost parts none. */
export function asPlanned(db: Database, order: StoredWorkOrder): StoredWorkOrder {
  const isMadeUp = db(supplements).rows.some(
    ({ woId, reason, docNo }) => woId === order.id && reason === 'SCRAP' && docNo,
  )
  return isMadeUp ? order : withoutReplacements(order)
}

export const toReceiveQty = (db: Database, order: StoredWorkOrder): number =>
  leftToReceive(asPlanned(db, order))

/** Drafts count, so that what has been released isn't suggested again. */
export function onOrderQty(db: Database, materialId: number): number {
  const made = openWorkOrders(db).filter((order) => order.materialId === materialId)
  const toCome = sumOf(made, (order) => toReceiveQty(db, order))
  return round4(comingQty(db, materialId) + toCome + transitQty(db, materialId))
}

export const usualSupplierId = (db: Database, materialId: number): number | null =>
  db(materials).get(materialId).supplierId ??
  db(supplierPrices).rows.find((row) => row.materialId === materialId)?.supplierId ??
  null

export function leadDaysOf(db: Database, materialId: number): number {
  const { leadDays, effectiveSupplyType, bomLeadDays, supplierLeadDays } = planOf(db, materialId)
  if (effectiveSupplyType === 'PHANTOM') return 0
  return leadDays ?? (effectiveSupplyType === 'MAKE' ? bomLeadDays : supplierLeadDays) ?? USUAL_LEAD_DAYS
}

/** A need rounded up to the material's lots, or to whole units. */
export function lotFor(db: Database, materialId: number, need: number): number {
  if (need <= 0) return 0
  const { minLot, lotMultiple } = planOf(db, materialId)
  const step = lotMultiple || 1
  return round4(Math.ceil(round4(Math.max(need, minLot ?? 0) / step)) * step)
}

export const notBeforeToday = (date: string): string => (date < day() ? day() : date)

export interface Supply {
  materialId: number
  supplyType: SupplyType
  qty: number
  requiredDate: string
  supplierId: number | null
  price?: number | null
  /** The production plan that it carries out, when it is made here. */
  plan?: { planNo: string; salesOrderId: number | null }
}

/** Drafts a work order for each made material and an order for each supplier; answers each supply's document. */
export function orderSupplies(
  by: Actor,
  supplies: Supply[],
  {
    source,
    sourceNo,
    warehouseId,
  }: { source: 'MRP' | 'KIT'; sourceNo?: string; warehouseId?: number | null },
): string[] {
  const { db } = by
  const orderNos = new Map<number, string>()

  function make({ materialId, qty, requiredDate, plan }: Supply): string {
    const leadDays = leadDaysOf(db, materialId)
    const planStart = notBeforeToday(addDays(requiredDate, -leadDays))
    const planEnd = addDays(planStart, leadDays)
    const origin = { source, sourceNo: plan?.planNo ?? sourceNo, salesOrderId: plan?.salesOrderId }
    return draftWorkOrder(by, { materialId, qty, planStart, planEnd, warehouseId, ...origin }).woNo
  }

  function buy(partnerId: number): string {
    const items = supplies
      .filter(({ supplyType, supplierId }) => supplyType !== 'MAKE' && supplierId === partnerId)
      .map(({ materialId, qty, price, requiredDate }) => ({
        materialId,
        qty,
        price: price ?? undefined,
        // Planning writes today for what is late already.
        deliveryDate: requiredDate > day() ? requiredDate : addDays(day(), leadDaysOf(db, materialId)),
      }))
    const [deliveryDate] = items.map((item) => item.deliveryDate).toSorted()
    return placeByContract(by, {
      partnerId,
      deliveryDate,
      warehouseId,
      source,
      remark: sourceNo,
      items,
    }).orderNo
  }

  return supplies.map((supply) => {
    const { materialId, supplyType, qty, supplierId } = supply
    const name = materialText(db, materialId)
    if (!(qty > 0)) throw new Refusal(`${name} 没有需要下达的数量`, `There is nothing to release of ${name}`)
    if (supplyType === 'MAKE') return make(supply)
    if (!supplierId) throw new Refusal(`${name} 还没有供应商`, `${name} has no supplier yet`)
    if (!orderNos.has(supplierId)) orderNos.set(supplierId, buy(supplierId))
    return orderNos.get(supplierId)!
  })
}
