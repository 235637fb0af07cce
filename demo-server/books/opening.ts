// What the company had when its books began, and what seeds may draw on.
import { actor, type Actor } from '../access.ts'
import { addDays, atTime, day } from '../clock.ts'
import { booksBegin } from '../history.ts'
import { materials, usualShelf, type StoredMaterial } from '../modules/wms/catalogue.ts'
import { locations, warehouseIds } from '../modules/wms/places.ts'
import { round2, sumOf } from '../money.ts'
import { nextNo } from '../numbers.ts'
import { dealerCustomerId } from '../people.ts'
import { defineState, type Database } from '../state.ts'
import { accountByCode, accountFor } from './accounts.ts'
import { bills, raiseBill } from './bills.ts'
import { moveStock, pickStock, type Picked, type StockLine } from './stock.ts'
import { freeQty, stockValues } from './stockTables.ts'
import { openingBalances } from './vouchers.ts'

export function openBooks(db: Database): void {
  const stocked = db(materials).rows.filter((material) => !material.isTemplate && !isOutOfStock(material))
  const eve = addDays(db(booksBegin).date, -1)
  const lines = stocked.flatMap((material) => [...usualStock(material), ...stockElsewhere(db, material)])
  atTime(`${eve} 17:00:00`, () => {
    for (const warehouseId of Object.values(warehouseIds)) {
      const here = lines.filter((line) => line.warehouseId === warehouseId)
      receive(actor(db, 'warehouse'), 'OPENING', here)
    }
    openBills(actor(db, 'accountant'))
  })
  openAccounts(db)
}

const isOutOfStock = ({ id, category }: StoredMaterial) => category !== 'FINISHED' && id % 23 === 0

/** Below its safety stock, so that reordering and planning have something to find. */
const isScarce = ({ id, category }: StoredMaterial) => category !== 'FINISHED' && id % 11 === 0

/** For seeds: the materials of a category that began with plenty, in their default warehouse. All products did. */
export const plentiful = (db: Database, category: string): StoredMaterial[] =>
  db(materials).rows.filter(
    (material) =>
      material.category === category &&
      !material.isTemplate &&
      !isOutOfStock(material) &&
      !isScarce(material),
  )

/** For seeds and tests: a line that brings goods in, with today's batch and new serial numbers where they are needed. */
export function incoming(
  db: Database,
  materialId: number,
  qty: number,
  more: Partial<StockLine> = {},
): StockLine {
  const material = db(materials).get(materialId)
  const { code, serialEnabled, defaultWarehouseId } = material
  const warehouseId = more.warehouseId ?? defaultWarehouseId!
  const serialNo = () => `${code.replaceAll('-', '')}${String((db(lastSerial).count += 1)).padStart(6, '0')}`
  return {
    warehouseId,
    locationId: usualShelf(db, materialId, warehouseId),
    materialId,
    qty,
    serials: serialEnabled ? Array.from({ length: qty }, serialNo) : [],
    ...batchOf(material, day()),
    ...more,
  }
}

const lastSerial = defineState(() => ({ count: 0 }))

/**
 * For seeds and tests: where to take the goods from, in positive quantities. When other stories have used them up,
 * a receipt brings more, so that none fails for want of stock. Move the picks before asking for the material again.
 */
export function outgoing(by: Actor, materialId: number, qty: number, warehouseId?: number): Picked[] {
  const { db } = by
  const wanted = {
    materialId,
    qty,
    warehouseId: warehouseId ?? db(materials).get(materialId).defaultWarehouseId!,
  }
  const found = sumOf(pickStock(db, wanted), (pick) => pick.qty)
  const missing = Math.ceil(qty - Math.min(found, freeQty(db, materialId, wanted.warehouseId)))
  if (missing > 0) receive(by, 'OTHER', [{ ...wanted, qty: missing + 4 * Math.ceil(qty) }])
  return pickStock(db, wanted)
}

function receive(by: Actor, docBizType: 'OPENING' | 'OTHER', lines: StockLine[]): void {
  const whole = lines.map((line) => incoming(by.db, line.materialId, line.qty, line))
  moveStock(by, { bizType: 'IN', docBizType, docNo: nextNo(by.db, 'wms_in') }, whole)
}

/** Bought goods keep for two years. */
function batchOf({ batchEnabled, category }: StoredMaterial, productionDate: string): Partial<StockLine> {
  if (!batchEnabled) return {}
  const perishes = category !== 'SEMI' && category !== 'FINISHED'
  return {
    batchNo: `B${productionDate.slice(2).replaceAll('-', '')}`,
    productionDate,
    expiryDate: perishes ? addDays(productionDate, 730) : null,
  }
}

/** Batches come in pairs, of which the older expires about now. */
function usualStock(material: StoredMaterial): StockLine[] {
  const { id, safetyStock, batchEnabled, serialEnabled } = material
  const times = isScarce(material) ? 0.6 : (serialEnabled ? 5 : 8) + ((id * 7) % 11) / (serialEnabled ? 4 : 2)
  const qty = Math.round((safetyStock ?? 10) * times)
  const line = { materialId: id, warehouseId: material.defaultWarehouseId!, qty }
  if (!batchEnabled) return [line]
  const older = Math.round(qty * 0.2)
  return [
    { ...line, ...batchOf(material, day(-650 - (id % 90))), qty: older },
    { ...line, ...batchOf(material, day(-470 - (id % 30))), qty: qty - older },
  ]
}

/** On consignment, and what is waiting to go back or to be scrapped. */
function stockElsewhere(db: Database, material: StoredMaterial): StockLine[] {
  const { id, category, supplierId, batchEnabled } = material
  const places: [warehouseId: number, qty: number][] = []
  if (category === 'FINISHED' && id % 3 === 0) places.push([warehouseIds.atDealer, 24 + (id % 7)])
  if (supplierId === 1 && batchEnabled) places.push([warehouseIds.ofSupplier, 1000])
  if (id % 29 === 0) places.push([warehouseIds.defective, 1 + (id % 5)])
  return places.map(([warehouseId, qty]) => {
    const here = db(locations).rows.filter((location) => location.warehouseId === warehouseId)
    const locationId = here[id % here.length]!.id
    return { warehouseId, locationId, materialId: id, qty, ...batchOf(material, day(-465)) }
  })
}

function openBills(by: Actor): void {
  const owed = [
    ['AR', 1, 186_400],
    ['AR', 2, 92_750],
    ['AR', 4, 38_200],
    ['AR', dealerCustomerId, 124_000],
    ['AP', 1, 143_600],
    ['AP', 2, 27_850],
    ['AP', 3, 46_300],
  ] as const
  for (const [kind, partnerId, amount] of owed) {
    raiseBill(by, { kind, partnerId, amount, sourceType: 'MANUAL', remark: '期初余额' })
  }
}

/** Stock and bills as they have just been booked; retained profit makes up the balance. */
function openAccounts(db: Database): void {
  const balances = new Map<number, number>()
  const add = ({ id }: { id: number }, amount: number) =>
    balances.set(id, round2((balances.get(id) ?? 0) + amount))
  const given = {
    '1001': 28_600,
    '100201': 3_860_000,
    '100202': 1_240_000,
    '1601': 2_480_000,
    '1602': -612_000,
    '2001': -1_500_000,
    '4001': -8_000_000,
    '4101': -260_000,
  }
  for (const [code, amount] of Object.entries(given)) add(accountByCode(db, code), amount)
  for (const { id, amount } of db(stockValues).rows) {
    add(accountFor(db, 'INVENTORY', db(materials).get(id).category), amount)
  }
  for (const { kind, amount } of db(bills).rows) add(accountFor(db, kind), kind === 'AR' ? amount : -amount)
  add(accountFor(db, 'RETAINED_PROFIT'), -sumOf([...balances.values()], (amount) => amount))
  for (const [id, amount] of balances) {
    db(openingBalances).insert({ id, debit: Math.max(amount, 0), credit: Math.max(-amount, 0) })
  }
}
