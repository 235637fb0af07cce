// Moves stock: slot, batch, serial numbers, average cost and journal change together, here and nowhere else.
import type { SerialStatus, StockBizType, StockInType, StockOutType } from '../../src/enums.ts'
import { madeBy, type Actor } from '../access.ts'
import { Refusal } from '../answers.ts'
import { day, now } from '../clock.ts'
import { materials } from '../modules/wms/catalogue.ts'
import { locations, warehouses } from '../modules/wms/places.ts'
import { round2, round4, sumOf } from '../money.ts'
import { announce, defineSignal } from '../signals.ts'
import type { Database } from '../state.ts'
import { holdsAt, holdStock, keepFrom, putBackInHolds, releasedHoldsAt, takeFromHolds } from './holds.ts'
import { reduceReservation, type ReservationSource } from './reservations.ts'
import {
  batches,
  changesValue,
  freeQty,
  holds,
  isOwned,
  isSameSlot,
  materialText,
  movements,
  serials,
  stock,
  stockAt,
  stockValues,
  unitCostOf,
  type Hold,
  type Movement,
  type Slot,
  type StoredStock,
} from './stockTables.ts'

export interface StockDocument {
  bizType: StockBizType
  /**
   * PURCHASE holds what needs an inspection and PURCHASE_RETURN takes held goods first; both are valued at their price.
   * SCRAP takes what was released to it.
   */
  docBizType?: StockInType | StockOutType | null
  docId?: number | null
  /** What `reverseStock` finds its movements by. */
  docNo: string
  sourceNo?: string | null
  /** Today unless given. */
  bizDate?: string
  partnerId?: number | null
  partnerName?: string | null
  /** Whose reservation it uses up; everybody else's is out of reach. */
  reservedFor?: ReservationSource
}

export interface StockLine {
  warehouseId: number
  locationId?: number | null
  materialId: number
  batchNo?: string | null
  /** In base units: positive in, negative out. A transfer is a line out and a line in. */
  qty: number
  serials?: string[] | null
  /** Of a batch that is new. */
  productionDate?: string | null
  expiryDate?: string | null
  /** The document's price of a base unit, in CNY without tax. */
  price?: number | null
  /** The cost of a base unit where it isn't the average: what was produced, what a customer returns. */
  cost?: number | null
  /** The part of that which a subcontractor has used up. */
  partsCost?: number
}

export const stockMoved = defineSignal<Movement[]>()

/** Books the lines in their order and answers a movement for each. */
export function moveStock(by: Actor, document: StockDocument, lines: StockLine[]): Movement[] {
  const { db } = by
  const { docBizType, reservedFor } = document
  const moved = lines.map((line) => {
    const slot = soundSlot(db, line)
    const qty = round4(line.qty)
    if (!qty || !Number.isFinite(qty)) throw new Refusal('数量必须大于 0', 'The quantity must be above 0')
    if (reservedFor && qty < 0) reduceReservation(by, reservedFor, { ...slot, qty: -qty })
    const isPriced = docBizType === 'PURCHASE' || docBizType === 'PURCHASE_RETURN'
    const cost = line.cost ?? (isPriced ? line.price : null) ?? unitCostOf(db, slot.materialId)
    const held = docBizType === 'PURCHASE_RETURN' ? holdsAt(db, slot) : []
    const from = docBizType === 'SCRAP' ? releasedHoldsAt(db, slot, document.docNo) : held
    return book(by, document, { ...line, ...slot, qty, amount: qty * cost, from })
  })
  // A count states what is there, whatever has been promised.
  if (document.bizType !== 'CHECK') checkReserved(db, moved)
  for (const movement of moved) {
    const isBought = docBizType === 'PURCHASE' && movement.qty > 0
    if (isBought && db(materials).get(movement.materialId).iqcRequired) holdStock(by, movement)
  }
  if (docBizType === 'SCRAP') keepFrom(by, document.docNo)
  announce(by, stockMoved, moved)
  return moved
}

/** The movements of a document that have not been taken back. */
export function movementsOf(db: Database, docNo: string): Movement[] {
  const { rows } = db(movements)
  const reversed = new Set(rows.flatMap(({ reversalOf }) => reversalOf ?? []))
  return rows.filter((row) => row.docNo === docNo && !row.reversalOf && !reversed.has(row.id))
}

/** Takes a document's movements back by opposite ones at the same cost, today; `as` names a reversal of its own. */
export function reverseStock(by: Actor, docNo: string, as: Partial<StockDocument> = {}): Movement[] {
  const { db } = by
  const originals = movementsOf(db, docNo).toReversed()
  if (!originals.length) throw new Refusal(`${docNo} 没有可冲销的库存流水`, `${docNo} has nothing to reverse`)
  const moved = originals.map((original) => {
    const { id, qty, costAmount, bizPrice: price } = original
    const document = { ...(original as StockDocument), bizDate: day(), ...as }
    const from = db(holds).rows.filter(({ movementId }) => movementId === id)
    const movement = book(by, document, {
      ...original,
      qty: -qty,
      amount: -costAmount,
      price,
      from,
      reversalOf: id,
    })
    putBackInHolds(db, original.unheld)
    return movement
  })
  checkReserved(db, moved)
  announce(by, stockMoved, moved)
  return moved
}

export type Picked = Slot & Pick<StoredStock, 'qty' | 'productionDate' | 'expiryDate'> & { serials: string[] }

/**
 * Where to take a quantity from: what expires first, then what is oldest, and nothing held or expired. It answers less
 * when there isn't enough, and changes nothing: `taken` are earlier picks that have not been moved yet.
 */
export function pickStock(
  db: Database,
  { warehouseId, materialId, qty }: Pick<StockLine, 'warehouseId' | 'materialId' | 'qty'>,
  taken: Picked[] = [],
): Picked[] {
  const today = day()
  const order = (row: StoredStock) => `${row.expiryDate ?? '9999'} ${row.productionDate ?? '9999'}`
  const rows = db(stock)
    .rows.filter((row) => row.materialId === materialId && row.warehouseId === warehouseId)
    .filter(({ expiryDate }) => !expiryDate || expiryDate >= today)
    .toSorted((a, b) => order(a).localeCompare(order(b)))
  let left = qty
  return rows.flatMap((row) => {
    const { locationId, batchNo, productionDate, expiryDate } = row
    const gone = taken.filter((pick) => isSameSlot(pick, row))
    const part = round4(Math.min(left, row.qty - row.frozenQty - sumOf(gone, (pick) => pick.qty)))
    if (part <= 0) return []
    left = round4(left - part)
    const used = new Set(gone.flatMap((pick) => pick.serials))
    const pieces = db(materials).get(materialId).serialEnabled ? serialsAt(db, row) : []
    const chosen = pieces.filter((serialNo) => !used.has(serialNo)).slice(0, part)
    return {
      warehouseId,
      locationId,
      materialId,
      batchNo,
      productionDate,
      expiryDate,
      qty: part,
      serials: chosen,
    }
  })
}

export const serialsAt = (db: Database, slot: Slot): string[] =>
  db(serials)
    .rows.filter((piece) => piece.status === 'IN_STOCK' && isSameSlot(piece, slot))
    .map(({ serialNo }) => serialNo)

function soundSlot(db: Database, { warehouseId, locationId, materialId, batchNo }: StockLine): Slot {
  const { batchEnabled, isTemplate } = db(materials).get(materialId)
  const name = materialText(db, materialId)
  if (isTemplate) throw new Refusal(`${name} 是款式，请选择具体的 SKU`, `${name} is a style: choose an SKU`)
  if (db(warehouses).find(warehouseId)?.status !== 1) {
    throw new Refusal('仓库不存在或已停用', 'The warehouse does not exist or is disabled')
  }
  if (locationId && db(locations).find(locationId)?.warehouseId !== warehouseId) {
    throw new Refusal('库位不属于所选仓库', 'The location is not in this warehouse')
  }
  if (batchEnabled && !batchNo?.trim()) throw new Refusal(`${name} 需要填写批次号`, `${name} needs a batch`)
  return {
    warehouseId,
    locationId: locationId || null,
    materialId,
    batchNo: batchEnabled ? batchNo!.trim() : null,
  }
}

/** A line that is ready for the books; `from` are the holds that it may empty. */
type Booking = Omit<StockLine, keyof Slot> & Slot & { amount: number; from: Hold[]; reversalOf?: number }

function book(by: Actor, document: StockDocument, booking: Booking): Movement {
  const { db } = by
  const { bizType, docNo } = document
  const { warehouseId, locationId, materialId, batchNo, qty } = booking
  const slot = { warehouseId, locationId, materialId, batchNo }
  if (bizType === 'TRANSFER' && !isOwned(db, warehouseId)) {
    throw new Refusal('供应商寄售仓的库存不能调拨', "A supplier's consignment stock cannot be transferred")
  }
  const unheld = qty < 0 ? takeFromHolds(db, booking.from, -qty) : []
  changeSlot(db, slot, booking)
  const pieces = moveSerials(db, slot, booking)
  const costAmount = changesValue(db, { bizType, warehouseId })
    ? changeValue(db, booking)
    : round2(isOwned(db, warehouseId) ? booking.amount : 0)
  return Object.freeze(
    db(movements).insert({
      bizType,
      docBizType: document.docBizType ?? null,
      docId: document.docId ?? null,
      docNo,
      sourceNo: document.sourceNo ?? null,
      bizDate: document.bizDate ?? day(),
      partnerId: document.partnerId ?? null,
      partnerName: document.partnerName ?? null,
      qty,
      serials: pieces,
      bizPrice: booking.price ?? null,
      costPrice: round4(costAmount / qty),
      costAmount,
      partsCost: booking.partsCost ?? 0,
      unheld,
      reversalOf: booking.reversalOf ?? null,
      ...slot,
      ...madeBy(by),
    }),
  )
}

function changeSlot(db: Database, slot: Slot, booking: Booking): void {
  const row = stockAt(db, slot)
  const { qty: present = 0, frozenQty = 0 } = row ?? {}
  const qty = round4(present + booking.qty)
  if (qty < frozenQty) {
    const name = [materialText(db, slot.materialId), slot.batchNo ?? ''].join(' ').trim()
    throw qty < 0
      ? new Refusal(`${name} 库存不足，现有 ${present}`, `Not enough of ${name}: ${present} in stock`)
      : new Refusal(
          `${name} 有 ${frozenQty} 被质检冻结，可用数量不足`,
          `${frozenQty} of ${name} is on quality hold`,
        )
  }
  if (row) row.qty = qty
  else db(stock).insert({ qty, frozenQty: 0, ...slot, ...batchDates(db, booking) })
}

/** A batch keeps the dates that it first came with. */
function batchDates(
  db: Database,
  { materialId, batchNo, productionDate = null, expiryDate = null }: Booking,
) {
  if (!batchNo) return { productionDate: null, expiryDate: null }
  const batch =
    db(batches).rows.find((row) => row.materialId === materialId && row.batchNo === batchNo) ??
    Object.freeze(db(batches).insert({ materialId, batchNo, productionDate, expiryDate, createTime: now() }))
  return { productionDate: batch.productionDate, expiryDate: batch.expiryDate }
}

function moveSerials(db: Database, slot: Slot, { materialId, qty, serials: given }: Booking): string[] {
  if (!db(materials).get(materialId).serialEnabled) return []
  const numbers = (given ?? []).map((serialNo) => serialNo.trim())
  const count = Math.abs(qty)
  if (numbers.length !== count || new Set(numbers.filter(Boolean)).size !== count) {
    const name = materialText(db, materialId)
    throw new Refusal(
      `${name} 需要 ${count} 个不重复的序列号`,
      `${name} needs ${count} different serial numbers`,
    )
  }
  const named = new Set(numbers)
  const own = db(serials).rows.filter((piece) => piece.materialId === materialId && named.has(piece.serialNo))
  const known = new Map(own.map((piece) => [piece.serialNo, piece]))
  const time = now()
  const status: SerialStatus = qty > 0 ? 'IN_STOCK' : 'OUT'
  for (const serialNo of numbers) {
    const piece = known.get(serialNo)
    const isIn = piece?.status === 'IN_STOCK'
    if (qty > 0 && isIn)
      throw new Refusal(`序列号 ${serialNo} 已在库`, `Serial ${serialNo} is already in stock`)
    if (qty < 0 && !(isIn && isSameSlot(piece, slot))) {
      throw new Refusal(
        `序列号 ${serialNo} 不在所选库位或批次`,
        `Serial ${serialNo} is not in this place or batch`,
      )
    }
    if (piece) Object.assign(piece, slot, { status, updateTime: time })
    else db(serials).insert({ serialNo, status, createTime: time, updateTime: time, ...slot })
  }
  return numbers
}

/** Answers the cost: never more than the stock is worth, and all of it with the last piece. */
function changeValue(db: Database, { materialId, qty, amount }: Booking): number {
  const value =
    db(stockValues).find(materialId) ?? db(stockValues).insert({ id: materialId, qty: 0, amount: 0 })
  value.qty = round4(value.qty + qty)
  const cost = round2(value.qty ? Math.max(amount, -value.amount) : -value.amount)
  value.amount = round2(value.amount + cost)
  return cost
}

/** Asked when all lines are booked, so that goods may change their shelf although they are reserved. */
function checkReserved(db: Database, moved: Movement[]): void {
  for (const { materialId, warehouseId } of moved.filter(({ qty }) => qty < 0)) {
    if (freeQty(db, materialId, warehouseId) >= 0) continue
    const here = moved.filter((row) => row.materialId === materialId && row.warehouseId === warehouseId)
    if (sumOf(here, ({ qty, unheld }) => qty + sumOf(unheld, (part) => part.qty)) >= 0) continue
    const name = materialText(db, materialId)
    throw new Refusal(`${name} 的库存已被其他订单预留，可用数量不足`, `${name} is reserved for other orders`)
  }
}
