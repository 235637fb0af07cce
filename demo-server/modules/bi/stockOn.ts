/*
 * Works out stock quantity and worth at a past day by replaying the movements up to and including
 * it, instead of reading current stock. Movements are grouped by material, then by warehouse, and
 * the material's total cost is spread over the places found.
 */
import { changesValue, isOwned, movements } from '../../books/stockTables.ts'
import { spread, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { groupRows } from '../fin/stockAge.ts'

export interface StockPosition {
  materialId: number
  /** Null for goods in transit. */
  warehouseId: number | null
  qty: number
  amount: number
}

/** What the company owned at the end of a day. A material's worth is shared among its warehouses by quantity. */
export function stockOn(db: Database, date: string): StockPosition[] {
  const moved = db(movements).rows.filter(
    ({ bizDate, warehouseId }) => bizDate <= date && isOwned(db, warehouseId),
  )
  const qtyOf = (rows: { qty: number }[]) => sumOf(rows, ({ qty }) => qty)
  return [...groupRows(moved, ({ materialId }) => materialId)].flatMap(([materialId, own]) => {
    const valued = own.filter((movement) => changesValue(db, movement))
    // Goods in transit are the difference between the movements that change value and all of them.
    // If 10 came in and a transfer that leaves value unchanged took 4 out, the warehouses hold 6
    // and 4 are under way.
    const places = [
      ...[...groupRows(own, ({ warehouseId }) => warehouseId)].map(([warehouseId, rows]) => ({
        warehouseId,
        qty: qtyOf(rows),
      })),
      { warehouseId: null, qty: qtyOf([{ qty: qtyOf(valued) }, { qty: -qtyOf(own) }]) },
    ].filter(({ qty }) => qty)
    // A material with no quantity in any place gives no position, and there is nothing to spread
    // its cost over.
    if (!places.length) return []
    const amounts = spread(
      sumOf(valued, ({ costAmount }) => costAmount),
      places.map(({ qty }) => qty),
    )
    // A share that is missing or not a number becomes 0.
    return places.map((place, index) => ({ materialId, ...place, amount: amounts[index] || 0 }))
  })
}
