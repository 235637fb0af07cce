// What a subcontractor makes an article from goes there at a cost, and comes back as a part of the article's own.
import type { Actor } from '../../access.ts'
import { issuedCost } from '../../books/issuedParts.ts'
import { defineState, type Database } from '../../state.ts'
import { outsourcedParts, type Part } from '../mes/materials.ts'
import { isApproved, type OrderNews, type StoredLine } from './orderBook.ts'

/** By the id of the order's line: a later bill of materials doesn't change what was sent and used up. */
const partLists = defineState((): Record<number, Part[]> => ({}))

export const partsOfLine = (db: Database, { id, materialId }: StoredLine): Part[] =>
  db(partLists)[id] ?? outsourcedParts(db, materialId)

/** Once an order is approved, and for the lines that a change adds to it. */
export function keepParts({ db }: Actor, { kind, order }: OrderNews): void {
  if (kind !== 'purchase' || !isApproved(order)) return
  for (const line of order.items) db(partLists)[line.id] = partsOfLine(db, line)
}

/** It may be approved again with other parts. */
export function forgetParts({ db }: Actor, { order }: OrderNews): void {
  for (const { id } of order.items) delete db(partLists)[id]
}

/** What the parts in one piece of an article are worth; nothing unless a subcontractor makes it. */
export const partsCost = (db: Database, orderNo: string, line: StoredLine): number =>
  partsOfLine(db, line).reduce(
    (sum, { materialId, unitQty }) => sum + unitQty * issuedCost(db, orderNo, materialId),
    0,
  )
