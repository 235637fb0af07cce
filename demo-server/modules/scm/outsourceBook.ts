// What a subcontractor makes an article from goes there at a cost, and comes back as a part of the article's own.
import { movements, unitCostOf } from '../../books/stockTables.ts'
import { sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { outsourcedParts } from '../mes/materials.ts'

/** Of one piece. What was used up without being sent costs what it does now. */
export function issuedCost(db: Database, orderNo: string, materialId: number): number {
  const issued = db(movements).rows.filter(
    (move) => move.sourceNo === orderNo && move.docBizType === 'OUTSOURCE' && move.materialId === materialId,
  )
  const qty = sumOf(issued, (move) => move.qty)
  return qty ? sumOf(issued, ({ costAmount }) => costAmount) / qty : unitCostOf(db, materialId)
}

/** What the parts in one piece of an article are worth; nothing unless a subcontractor makes it. */
export const partsCost = (db: Database, orderNo: string, productId: number): number =>
  outsourcedParts(db, productId).reduce(
    (sum, { materialId, unitQty }) => sum + unitQty * issuedCost(db, orderNo, materialId),
    0,
  )
