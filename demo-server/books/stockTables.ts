// What is in stock, and how it came to be. Only `stock.ts`, `holds.ts` and `reservations.ts` change these tables.
import type { StockRow } from '../../src/api/wms/stock.ts'
import type { ReservationSourceType, SerialStatus, StockBizType, StockHoldStatus } from '../../src/enums.ts'
import type { Made } from '../access.ts'
import { materials } from '../modules/wms/catalogue.ts'
import { warehouses } from '../modules/wms/places.ts'
import { round4, sumOf } from '../money.ts'
import { defineTable, type Database, type Row } from '../state.ts'

export type Slot = Pick<StockRow, 'warehouseId' | 'locationId' | 'materialId' | 'batchNo'>

type Dates = Pick<StockRow, 'productionDate' | 'expiryDate'>

/** One row per place, material and batch; it stays when it is empty. */
export type StoredStock = Row & Slot & Dates & Pick<StockRow, 'qty' | 'frozenQty'>

export interface Batch extends Row, Dates {
  materialId: number
  batchNo: string
  createTime: string
}

/** A piece, where it is or where it was last. Its log are the movements that name it. */
export interface SerialNumber extends Row, Slot {
  serialNo: string
  status: SerialStatus
  createTime: string
  updateTime: string
}

/** A line of the journal; quantity and cost are positive in and negative out. */
export interface Movement extends Row, Slot, Made {
  bizType: StockBizType
  /** A value of wms_in_type or wms_out_type. */
  docBizType: string | null
  docId: number | null
  docNo: string
  sourceNo: string | null
  bizDate: string
  partnerId: number | null
  partnerName: string | null
  qty: number
  serials: string[]
  bizPrice: number | null
  costPrice: number
  costAmount: number
  /** Of the cost of one piece, what a subcontractor has used up; all else of a purchase is on the bill. */
  partsCost: number
  /** What it took out of quality holds, for a reversal to put back. */
  unheld: { holdId: number; qty: number; status: StockHoldStatus }[]
  /** The movement that it takes back. */
  reversalOf: number | null
}

export interface Hold extends Row, Slot {
  /** The movement that brought the goods, with its document's id and number. */
  movementId: number
  sourceId: number | null
  sourceNo: string
  partnerId: number | null
  partnerName: string | null
  /** Frozen now, and at first. */
  qty: number
  holdQty: number
  status: StockHoldStatus
  /** The draft that it was released to, which has the goods to itself. */
  releasedTo: string | null
  /** Kept by the quality module. */
  inspNo: string | null
  releaseByName: string | null
  releaseTime: string | null
  remark: string | null
  createTime: string
}

export interface Reservation extends Row, Made {
  sourceType: ReservationSourceType
  sourceId: number
  sourceNo: string
  warehouseId: number
  materialId: number
  qty: number
  remark: string | null
}

export const stock = defineTable<StoredStock>()
export const batches = defineTable<Readonly<Batch>>()
export const serials = defineTable<SerialNumber>()
export const movements = defineTable<Readonly<Movement>>()
export const holds = defineTable<Hold>()
export const reservations = defineTable<Reservation>()

/** What the company owns of a material, goods in transit included, and its worth. The id is the material's. */
export const stockValues = defineTable<{ id: number; qty: number; amount: number }>()

export const isSameSlot = (a: Slot, b: Slot): boolean =>
  a.materialId === b.materialId &&
  a.warehouseId === b.warehouseId &&
  a.locationId === b.locationId &&
  a.batchNo === b.batchNo

export const stockAt = (db: Database, slot: Slot): StoredStock | undefined =>
  db(stock).rows.find((row) => isSameSlot(row, slot))

/** A supplier's goods on consignment lie here without being the company's. */
export const isOwned = (db: Database, warehouseId: number): boolean =>
  db(warehouses).find(warehouseId)?.type !== 'CONSIGN_IN'

/** Whether the movement changes what the company owns, as transfers don't. */
export const changesValue = (db: Database, movement: Pick<Movement, 'bizType' | 'warehouseId'>): boolean =>
  movement.bizType !== 'TRANSFER' && isOwned(db, movement.warehouseId)

/** The moving average over all warehouses; the reference cost while there is no stock. */
export function unitCostOf(db: Database, materialId: number): number {
  const value = db(stockValues).find(materialId)
  return value?.qty ? value.amount / value.qty : (db(materials).get(materialId).refCost ?? 0)
}

/** What lies in a warehouse, or in all of them without defective goods. */
export function quantityOf(db: Database, materialId: number, warehouseId?: number): number {
  const counts = (id: number) =>
    warehouseId ? id === warehouseId : db(warehouses).find(id)?.type !== 'DEFECT'
  const rows = db(stock).rows.filter((row) => row.materialId === materialId && counts(row.warehouseId))
  return sumOf(rows, ({ qty }) => qty)
}

/** Neither held nor reserved. */
export function freeQty(db: Database, materialId: number, warehouseId: number): number {
  const isHere = (row: StoredStock | Reservation) =>
    row.materialId === materialId && row.warehouseId === warehouseId
  return round4(
    sumOf(db(stock).rows.filter(isHere), ({ qty, frozenQty }) => qty - frozenQty) -
      sumOf(db(reservations).rows.filter(isHere), ({ qty }) => qty),
  )
}

/** A material as refusals name it. */
export function materialText(db: Database, materialId: number): string {
  const { code, name } = db(materials).get(materialId)
  return `${code} ${name}`
}
