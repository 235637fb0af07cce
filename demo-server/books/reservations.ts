// Stock of a warehouse that is kept for a document, whatever its location and batch.
import { madeBy, type Actor } from '../access.ts'
import { Refusal } from '../answers.ts'
import { round4 } from '../money.ts'
import type { Database } from '../state.ts'
import { freeQty, materialText, reservations, type Reservation } from './stockTables.ts'

/**
 * A reservation is found by its document's type and id together with warehouse and material;
 * `sourceNo` plays no part in the match.
 */
export type ReservationSource = Pick<Reservation, 'sourceType' | 'sourceId'>

type Wanted = Pick<Reservation, 'warehouseId' | 'materialId' | 'qty'>

export const reservationsOf = (db: Database, { sourceType, sourceId }: ReservationSource): Reservation[] =>
  db(reservations).rows.filter((row) => row.sourceType === sourceType && row.sourceId === sourceId)

const reservationFor = (db: Database, source: ReservationSource, { warehouseId, materialId }: Wanted) =>
  reservationsOf(db, source).find((row) => row.warehouseId === warehouseId && row.materialId === materialId)

/** Adds to what the document has reserved. */
export function reserveStock(
  by: Actor,
  source: ReservationSource & { sourceNo: string },
  wanted: Wanted & { remark?: string | null },
): Reservation {
  const { db } = by
  const { warehouseId, materialId, remark = null } = wanted
  // `freeQty` has already taken off what this document holds, so the request is checked as an
  // addition: with 10 in stock, 2 frozen and 3 reserved, 5 can still be added.
  const [qty, free] = [round4(wanted.qty), freeQty(db, materialId, warehouseId)]
  // Tested after rounding and in this form, so that NaN is refused as well.
  if (!(qty > 0)) throw new Refusal('预留数量必须大于 0', 'The quantity to reserve must be above 0')
  if (qty > free) {
    const name = materialText(db, materialId)
    throw new Refusal(`${name} 可预留数量只有 ${free}`, `Only ${free} of ${name} can be reserved`)
  }
  const own = reservationFor(db, source, wanted)
  // Growing the row in place keeps one per document, warehouse and material, which
  // `reservationFor` relies on. The first remark stays and a later one is dropped.
  if (own) return Object.assign(own, { qty: round4(own.qty + qty) })
  const { sourceType, sourceId, sourceNo } = source
  const values = { sourceType, sourceId, sourceNo, warehouseId, materialId, qty, remark }
  return db(reservations).insert({ ...values, ...madeBy(by) })
}

export function releaseReservation({ db }: Actor, id: number): void {
  db(reservations).remove([db(reservations).get(id).id])
}

/** Frees all that a document has reserved. */
export function releaseReservations({ db }: Actor, source: ReservationSource): void {
  db(reservations).remove(reservationsOf(db, source).map(({ id }) => id))
}

/** Frees up to this quantity; `moveStock` does so for the document that it ships for. */
export function reduceReservation(by: Actor, source: ReservationSource, used: Wanted): void {
  const own = reservationFor(by.db, source, used)
  // A document may ship without having reserved; `moveStock` checks afterwards that others'
  // reservations are still covered.
  if (!own) return
  own.qty = round4(own.qty - used.qty)
  // Using more than was reserved is no error: 5 reserved and 8 used gives -3, and the row goes.
  if (own.qty <= 0) releaseReservation(by, own.id)
}
