/*
 * Holds the form of a stock document and the rules between its fields. A document enters through
 * toFields or emptyFields, is altered in place by the change and apply functions, and leaves
 * through toPayload. Type, warehouse and material depend on each other: a change of type can clear
 * the warehouse, and a change of warehouse clears the lines or moves them to their default
 * locations. Lines picked from stock are matched by slot, so that one already on the form is not
 * added twice.
 */
import type { StockDoc, StockDocLine, StockDocPayload } from '@/api/wms/doc'
import type { StockRow } from '@/api/wms/stock'
import { generateRowKey } from '@/composables/useLineItems'
import { StockInType } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { fillIn, fillOver } from '@/utils/fillIn'
import { calcAvailableQty, getStockDocCategoryDict, type StockDocKind } from '@/utils/wms/helpers'
import { isTypedSince } from '@/utils/typedSince'
import type { MaterialSelectEvent } from '../MaterialSelect.vue'

/**
 * Batch number and remark are undefined when empty, unlike the null of the document. The key, the
 * defaults and the available quantity serve the form alone; toPayload leaves them out.
 */
export interface LineFields extends Partial<Omit<StockDocLine, 'batchNo' | 'remark'>> {
  key: string
  batchNo?: string
  remark?: string
  defaultWarehouseId?: number | null
  defaultLocationId?: number | null
  /** Of a line that was taken from stock, at that time. */
  available?: number
}

export interface StockDocFields {
  id?: number
  bizType?: string
  ioCategory?: string
  warehouseId?: number | null
  warehouseName?: string | null
  toWarehouseId?: number | null
  toWarehouseName?: string | null
  bizDate: string
  inTransit: boolean
  remark: string
  items: LineFields[]
}

export const emptyFields = (): StockDocFields => ({
  bizDate: getTodayDate(),
  inTransit: false,
  remark: '',
  items: [],
})

export const newLine = (): LineFields => ({ key: generateRowKey(), locationId: null, toLocationId: null })

/**
 * The spreads come first so that the converted values win over them. A location of 0 becomes null,
 * and inTransit becomes true for 1 only.
 */
export const toFields = (doc: StockDoc): StockDocFields => ({
  ...doc,
  bizType: doc.bizType ?? undefined,
  ioCategory: doc.ioCategory || undefined,
  inTransit: Number(doc.inTransit) === 1,
  remark: doc.remark ?? '',
  items: doc.items.map((line) => ({
    ...line,
    key: `item-${line.id}`,
    locationId: line.locationId || null,
    toLocationId: line.toLocationId || null,
    batchNo: line.batchNo || undefined,
    remark: line.remark ?? undefined,
  })),
})

/** A supplier's goods on consignment have no cost. */
export const hasCostPrice = (kind: StockDocKind, { bizType }: StockDocFields): boolean =>
  kind === 'in' && bizType !== StockInType.CONSIGN_IN

/**
 * Warehouse, material and quantity are asserted, not checked, so the form has to be validated
 * before. Fields that do not apply go out as null even if the form still holds them: the category
 * when kind and type have no dictionary for it, the cost when hasCostPrice denies it.
 */
export function toPayload(kind: StockDocKind, form: StockDocFields): StockDocPayload {
  const { bizType, toWarehouseId, inTransit } = form
  return {
    ...(kind === 'transfer' ? { toWarehouseId, inTransit } : { bizType }),
    ioCategory: (getStockDocCategoryDict(kind, bizType) && form.ioCategory) || null,
    warehouseId: form.warehouseId!,
    bizDate: form.bizDate,
    remark: form.remark,
    items: form.items.map((line) => ({
      materialId: line.materialId!,
      costPrice: hasCostPrice(kind, form) ? (line.costPrice ?? null) : null,
      locationId: line.locationId || null,
      toLocationId: line.toLocationId || null,
      batchNo: line.batchNo || null,
      productionDate: line.productionDate || null,
      expiryDate: line.expiryDate || null,
      qty: line.qty!,
      serialNos: line.serialNos || null,
      remark: line.remark || null,
    })),
  }
}

/**
 * The category survives if both types share a dictionary, as when an issue turns from OTHER to
 * SCRAP.
 */
export function changeType(kind: StockDocKind, form: StockDocFields, type: string): void {
  const before = form.bizType
  form.bizType = type
  if (getStockDocCategoryDict(kind, type) !== getStockDocCategoryDict(kind, before))
    form.ioCategory = undefined
  // True on the way into or out of consignment, false between two other types; a form without a
  // type counts as not consigned. A receipt then loses its warehouse, and through changeWarehouse
  // its lines' locations.
  const crosses = (type === StockInType.CONSIGN_IN) !== (before === StockInType.CONSIGN_IN)
  if (kind === 'in' && form.warehouseId && crosses) changeWarehouse(kind, form, null)
}

/** Answers whether lines were dropped, since they named another warehouse's stock. */
export function changeWarehouse(kind: StockDocKind, form: StockDocFields, id: number | null): boolean {
  // Choosing the same warehouse again must not cost the user any lines.
  if (id === form.warehouseId) return false
  form.warehouseId = id
  // Issues and transfers draw on the stock of the old warehouse, so their lines go. splice empties
  // the array in place and returns what it removed, whose length gives the answer.
  if (kind !== 'in') return form.items.splice(0).length > 0
  // A receipt's lines stay and only their locations change. A line whose default is location 21 in
  // warehouse 2 gets 21 there and null in any other warehouse.
  for (const line of form.items)
    fillOver(line, { locationId: defaultLocation(form, line) }, { locationCode: null })
  return false
}

/**
 * Target locations belong to the destination that was left. The source side of the lines is not
 * touched.
 */
export function changeDestination(form: StockDocFields, id: number | null): void {
  form.toWarehouseId = id
  for (const line of form.items) Object.assign(line, { toLocationId: null, toLocationCode: null })
}

export function applyLineMaterial(
  form: StockDocFields,
  line: LineFields,
  material: MaterialSelectEvent,
): void {
  const { id: materialId, code: materialCode, name: materialName, spec, unit } = material
  const { batchEnabled, serialEnabled, defaultWarehouseId, defaultLocationId, scanRatio } = material
  // Has to be read before the assignment below replaces the code; afterwards both would be equal
  // and the cost of the former material would stay.
  const isOther = Boolean(line.materialCode) && line.materialCode !== materialCode
  // One that was there before any material is the user's own.
  if (isOther && !isTypedSince(line, 'costPrice', material.chosenAt)) line.costPrice = null
  Object.assign(line, { materialId, materialCode, materialName, spec, unit, batchEnabled, serialEnabled })
  // Comes before fillIn, since defaultLocation reads these two from the line.
  Object.assign(line, { defaultWarehouseId, defaultLocationId })
  // Batch and serial data of the former material must not stay on one that does not use them.
  if (!batchEnabled) Object.assign(line, { batchNo: undefined, productionDate: null, expiryDate: null })
  if (!serialEnabled) line.serialNos = null
  fillIn(line, {
    locationId: defaultLocation(form, line),
    qty: (!serialEnabled && scanRatio) || undefined,
  })
}

/** Answers how many of the rows were lines already. */
export function addLinesFromStock(form: StockDocFields, rows: StockRow[]): number {
  const taken = new Set(form.items.map(slotKey))
  const fresh = rows.filter((row) => !taken.has(slotKey(row)))
  form.items.push(...fresh.map(lineOf))
  return rows.length - fresh.length
}

function lineOf(row: StockRow): LineFields {
  const { materialId, materialCode, materialName, spec, unit, batchEnabled, serialEnabled, locationCode } =
    row
  const material = { materialId, materialCode, materialName, spec, unit, batchEnabled, serialEnabled }
  const place = { locationId: row.locationId || null, locationCode, batchNo: row.batchNo || undefined }
  return { ...newLine(), ...material, ...place, available: calcAvailableQty(row) }
}

/**
 * No location may be 0 or null and no batch null, undefined or empty. Both are levelled, so a line
 * and a stock row of the same slot give the same key: material 5 at location 11 without a batch is
 * 11|5| for either.
 */
const slotKey = ({ locationId, materialId, batchNo }: LineFields | StockRow) =>
  [locationId || 0, materialId, batchNo ?? ''].join('|')

/**
 * The default counts only in the warehouse it belongs to. Without a warehouse or a default the
 * result is null.
 */
const defaultLocation = ({ warehouseId }: StockDocFields, line: LineFields) =>
  (warehouseId && line.defaultWarehouseId === warehouseId && line.defaultLocationId) || null
