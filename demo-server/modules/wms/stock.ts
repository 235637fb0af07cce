import type { StockRow } from '../../../src/api/wms/stock.ts'
import { day, moment } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { materials, type StoredMaterial } from './catalogue.ts'
import { locations, warehouseIds, warehouses } from './places.ts'

type Slot = Pick<StockRow, 'warehouseId' | 'locationId' | 'materialId' | 'batchNo'>

/** One row per place, material and batch. */
export type StoredStock = Row & Slot & Pick<StockRow, 'productionDate' | 'expiryDate' | 'qty' | 'frozenQty'>

export interface SerialNumber extends Row, Slot {
  serialNo: string
  status: 'IN_STOCK' | 'OUT'
  createTime: string
  updateTime: string
}

export const stock = defineTable<StoredStock>((db) => {
  const stocked = db(materials).rows.filter(({ id, isTemplate }) => !isTemplate && id % 23)
  return [...stocked.flatMap(regularStock), ...stocked.flatMap((material) => stockElsewhere(db, material))]
})

export const serials = defineTable<SerialNumber>((db) =>
  db(stock).rows.flatMap(({ warehouseId, locationId, materialId, batchNo, qty }) => {
    const { code, serialEnabled } = db(materials).get(materialId)
    if (!serialEnabled) return []
    return Array.from({ length: qty }, (_, index) => ({
      warehouseId,
      locationId,
      materialId,
      batchNo,
      serialNo: `${code.replaceAll('-', '')}${warehouseId}${String(index + 1).padStart(4, '0')}`,
      status: 'IN_STOCK' as const,
      createTime: moment(-40),
      updateTime: moment(-40),
    }))
  }),
)

/** What lies in a warehouse, or in all of them without defective goods. */
export function quantityOf(db: Database, materialId: number, warehouseId?: number): number {
  return db(stock)
    .rows.filter((row) => row.materialId === materialId)
    .filter((row) => (warehouseId ? row.warehouseId === warehouseId : !isDefective(db, row.warehouseId)))
    .reduce((sum, { qty }) => sum + qty, 0)
}

const isDefective = (db: Database, warehouseId: number) => db(warehouses).get(warehouseId).type === 'DEFECT'

export default defineModule({
  name: 'wms',
  routes({ db, get, resource }) {
    resource<StoredStock, StockRow & { category: string | null }>('/wms/stock', stock, {
      only: ['list'],
      shared: true,
      search: ['materialCode', 'materialName'],
      filters: { showZero: (row, value) => value === 'true' || row.qty !== 0 },
      sort: (a, b) =>
        a.materialCode.localeCompare(b.materialCode) || (a.batchNo ?? '').localeCompare(b.batchNo ?? ''),
      show(row) {
        const { code, name, spec, unit, category, batchEnabled, serialEnabled } = db(materials).get(
          row.materialId,
        )
        return {
          ...row,
          materialCode: code,
          materialName: name,
          spec,
          unit,
          category,
          batchEnabled,
          serialEnabled,
          warehouseName: db(warehouses).get(row.warehouseId).name,
          locationCode: db(locations).find(row.locationId)?.code ?? null,
        }
      },
    })

    get<string[]>('/wms/stock/serials', ({ query }) =>
      db(serials)
        .rows.filter(
          (piece) =>
            piece.status === 'IN_STOCK' &&
            piece.warehouseId === Number(query.warehouseId) &&
            piece.materialId === Number(query.materialId) &&
            (!query.locationId || piece.locationId === Number(query.locationId)) &&
            (!query.batchNo || piece.batchNo === query.batchNo),
        )
        .map(({ serialNo }) => serialNo),
    )
  },
})

/** At its usual place: some materials have plenty, some are below their safety stock; batches come in pairs. */
function regularStock(material: StoredMaterial): Omit<StoredStock, 'id'>[] {
  const { id, safetyStock, defaultWarehouseId, defaultLocationId, category, iqcRequired } = material
  const qty = Math.round((safetyStock ?? 10) * (0.4 + ((id * 7) % 11) / 4))
  const common = { materialId: id, warehouseId: defaultWarehouseId!, locationId: defaultLocationId }
  if (!material.batchEnabled) {
    return [{ ...common, batchNo: null, productionDate: null, expiryDate: null, qty, frozenQty: 0 }]
  }
  const perishable = category !== 'SEMI' && category !== 'FINISHED'
  return [0.35, 0.65].map((share, index) => {
    const age = -(id % 90) - (index ? 20 : 290)
    const lot = Math.round(qty * share)
    return {
      ...common,
      batchNo: `B${day(age).slice(2).replaceAll('-', '')}`,
      productionDate: day(age),
      expiryDate: perishable ? day(age + 365) : null,
      qty: lot,
      frozenQty: index && iqcRequired && id % 3 === 0 ? Math.round(lot / 4) : 0,
    }
  })
}

/** On consignment, and what is waiting to go back or to be scrapped. */
function stockElsewhere(db: Database, material: StoredMaterial): Omit<StoredStock, 'id'>[] {
  const { id, category, supplierId, batchEnabled } = material
  const places: [warehouseId: number, qty: number][] = []
  if (category === 'FINISHED' && id % 3 === 0) places.push([warehouseIds.atDealer, 4 + (id % 7)])
  if (supplierId === 1 && batchEnabled) places.push([warehouseIds.ofSupplier, 1000])
  if (id % 29 === 0) places.push([warehouseIds.defective, 1 + (id % 5)])
  return places.map(([warehouseId, qty]) => {
    const here = db(locations).rows.filter((location) => location.warehouseId === warehouseId)
    return {
      warehouseId,
      locationId: here[id % here.length]!.id,
      materialId: id,
      batchNo: batchEnabled ? `B${day(-60).slice(2).replaceAll('-', '')}` : null,
      productionDate: batchEnabled ? day(-60) : null,
      expiryDate: null,
      qty,
      frozenQty: 0,
    }
  })
}
