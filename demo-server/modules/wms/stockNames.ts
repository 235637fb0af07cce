// What the lists of the warehouse share: the names behind their ids and common filters.
import type { Call } from '../../module.ts'
import type { Database } from '../../state.ts'
import { materials } from './catalogue.ts'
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

export const contains = (text: string | null | undefined, part = ''): boolean =>
  (text ?? '').toLowerCase().includes(part.trim().toLowerCase())

/** A filter that is left out lets everything pass. */
export const equals = (value: unknown, wanted: string | undefined): boolean =>
  !wanted || String(value) === wanted.trim()

export const isInRange = (date: string, { beginDate, endDate }: Call['query']): boolean =>
  date >= (beginDate || '') && date <= (endDate || '9')

/** The ids of the materials that `materialId`, `keyword` and `category` ask for. */
export function wantedMaterials({ db, query }: Call): Set<number> {
  const found = db(materials).rows.filter(
    ({ id, code, name, category }) =>
      equals(id, query.materialId) &&
      equals(category, query.category) &&
      (contains(code, query.keyword) || contains(name, query.keyword)),
  )
  return new Set(found.map(({ id }) => id))
}

export const serialList = (text: string | null | undefined): string[] =>
  (text ?? '').split(/[,，;；\s]+/).filter(Boolean)
