// Goods that wait for their inspection, or have failed it. They count as stock but can't leave.
import type { Actor } from '../access.ts'
import { Refusal } from '../answers.ts'
import { now } from '../clock.ts'
import { round4 } from '../money.ts'
import type { Database } from '../state.ts'
import {
  holds,
  isSameSlot,
  materialText,
  stockAt,
  type Hold,
  type Movement,
  type Slot,
} from './stockTables.ts'

/** Freezes what a movement brought in. `moveStock` does so with purchases that need an inspection. */
export function holdStock(by: Actor, movement: Movement): Hold {
  const { db } = by
  const { warehouseId, locationId, materialId, batchNo, partnerId, partnerName, qty } = movement
  const hold = db(holds).insert({
    warehouseId,
    locationId,
    materialId,
    batchNo,
    movementId: movement.id,
    sourceId: movement.docId,
    sourceNo: movement.docNo,
    partnerId,
    partnerName,
    qty: 0,
    holdQty: qty,
    status: 'PENDING',
    releasedTo: null,
    inspNo: null,
    releaseByName: null,
    releaseTime: null,
    remark: null,
    createTime: now(),
  })
  freeze(db, hold, qty)
  return hold
}

/** Frees all of it, or a part while the rest stays held. To scrap or move held goods, release them first. */
export function releaseHold(
  { db, user }: Actor,
  id: number,
  remark: string | null = null,
  qty?: number,
): void {
  const hold = openHold(db, id)
  if (qty !== undefined && !(qty > 0 && qty <= hold.qty)) {
    throw new Refusal(`放行数量应大于 0 且不超过 ${hold.qty}`, `Release more than 0 and at most ${hold.qty}`)
  }
  freeze(db, hold, -(qty ?? hold.qty))
  Object.assign(hold, { remark, releaseByName: user.nickname, releaseTime: now() })
  if (!hold.qty) hold.status = 'RELEASED'
}

/** Released to a draft that takes the goods out. They stay frozen for everybody else. */
export function releaseTo({ db, user }: Actor, docNo: string, id: number, remark: string): void {
  const released = { status: 'RELEASED', releaseByName: user.nickname, releaseTime: now() } as const
  Object.assign(openHold(db, id), released, { releasedTo: docNo, remark })
}

/** What such a draft has left, once it is booked or gone, has failed its inspection as before. */
export function keepFrom({ db }: Actor, docNo: string): Hold[] {
  const left = db(holds).rows.filter(({ releasedTo, qty }) => releasedTo === docNo && qty > 0)
  for (const hold of left) Object.assign(hold, { status: 'REJECTED', releasedTo: null })
  return left
}

/** The inspection has failed; the goods stay frozen. */
export function rejectHold({ db }: Actor, id: number, remark: string | null = null): void {
  Object.assign(openHold(db, id), { status: 'REJECTED', remark })
}

/** Frozen, and nobody has decided to release it. */
export const isHeld = ({ qty, status }: Hold): boolean => qty > 0 && status !== 'RELEASED'

/** A slot's holds, the rejected ones first. */
export const holdsAt = (db: Database, slot: Slot): Hold[] =>
  db(holds)
    .rows.filter((hold) => isHeld(hold) && isSameSlot(hold, slot))
    .toSorted((a, b) => Number(b.status === 'REJECTED') - Number(a.status === 'REJECTED'))

export const releasedHoldsAt = (db: Database, slot: Slot, docNo: string): Hold[] =>
  db(holds).rows.filter((hold) => hold.releasedTo === docNo && isSameSlot(hold, slot))

/** For `moveStock`: goods that go back to the supplier, or are scrapped, come out of these holds as far as they reach. */
export function takeFromHolds(db: Database, from: Hold[], wanted: number): Movement['unheld'] {
  let left = wanted
  return from.flatMap((hold) => {
    const part = { holdId: hold.id, qty: Math.min(left, hold.qty), status: hold.status }
    if (!part.qty) return []
    left = round4(left - part.qty)
    freeze(db, hold, -part.qty)
    if (!hold.qty && !hold.releasedTo) hold.status = 'RETURNED'
    return part
  })
}

/** For `reverseStock`: what had come out of a hold is held again. */
export function putBackInHolds(db: Database, parts: Movement['unheld']): void {
  for (const { holdId, qty, status } of parts) {
    const hold = db(holds).get(holdId)
    if (!hold.qty) hold.status = status
    freeze(db, hold, qty)
  }
}

function openHold(db: Database, id: number): Hold {
  const hold = db(holds).get(id)
  if (!isHeld(hold)) throw new Refusal('该批库存已放行或已退回', 'These goods have been released or returned')
  return hold
}

function freeze(db: Database, hold: Hold, qty: number): void {
  const row = stockAt(db, hold)!
  const frozenQty = round4(row.frozenQty + qty)
  if (frozenQty > row.qty) {
    const name = materialText(db, hold.materialId)
    throw new Refusal(`${name} 库存不足，不能冻结`, `There is not enough of ${name} to hold`)
  }
  row.frozenQty = frozenQty
  hold.qty = round4(hold.qty + qty)
}
