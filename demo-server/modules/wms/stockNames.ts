// What the lists of the warehouse share: the names behind their ids and common filters.
import type { Call } from '../../module.ts'
import type { Database } from '../../state.ts'
import { matches, materials } from './catalogue.ts'
import { locations, warehouses } from './places.ts'

export const COST_PERM = 'wms:stock:cost'

export function materialNames(db: Database, materialId: number) {
  const { code, name, spec, unit, category, batchEnabled, serialEnabled } = db(materials).get(materialId)
  return { materialCode: code, materialName: name, spec, unit, category, batchEnabled, serialEnabled }
}

export const warehouseName = (db: Database, id: number | null | undefined): string =>
  db(warehouses).find(id)?.name ?? ''

export const locationCode = (db: Database, id: number | null | undefined): string | null =>
  db(locations).find(id)?.code ?? null

/** The row with the names of its material and place. */
export function named<T extends { materialId: number; warehouseId: number; locationId?: number | null }>(
  db: Database,
  row: T,
) {
  return {
    ...row,
    ...materialNames(db, row.materialId),
    warehouseName: warehouseName(db, row.warehouseId),
    locationCode: locationCode(db, row.locationId),
  }
}

/** A filter that is left out lets everything pass. */
export const equals = (value: unknown, wanted: string | undefined): boolean =>
  !wanted || String(value).toLowerCase() === wanted.trim().toLowerCase()

export const isInRange = (date: string, { beginDate, endDate }: Call['query']): boolean =>
  date >= (beginDate || '') && date <= (endDate || '9')

/** The ids of the materials that `materialId`, `keyword` and `category` ask for. */
export function wantedMaterials({ db, query }: Call): Set<number> {
  const found = db(materials).rows.filter(
    (material) =>
      equals(material.id, query.materialId) &&
      equals(material.category, query.category) &&
      matches(material, query.keyword),
  )
  return new Set(found.map(({ id }) => id))
}

export const serialList = (text: string | null | undefined): string[] =>
  (text ?? '').split(/[,，;；\s]+/).filter(Boolean)
