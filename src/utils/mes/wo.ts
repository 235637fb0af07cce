import type { WoMaterial, WoOp, WorkOrder } from '../../api/mes/wo.ts'
import { WorkOrderStatus } from '../../enums.ts'
import { round4, sumBy, toNumber } from '../number.ts'

/** Materials, reports and receipts can be booked on it. */
export const isInProgress = ({ status }: { status: WorkOrderStatus }): boolean =>
  status === WorkOrderStatus.RELEASED || status === WorkOrderStatus.STARTED

type Output = Pick<WoOp, 'id' | 'goodQty' | 'scrapQty'>
type Supply = Pick<WoMaterial, 'unitQty' | 'requiredQty' | 'supplementQty' | 'issuedQty'>
type Planned = Pick<WorkOrder, 'qty'> & { ops: Output[]; materials?: Supply[] }
export type Made = Planned & Pick<WorkOrder, 'finishedQty'>

/**
 * How many of the scrapped pieces may be made up: those for which parts were granted again, and those for which there are enough
 * of all parts, as after a cut. A supplement names the parts that the new pieces lack; the others are used again.
 */
function replacedQty({ ops = [], materials = [] }: Omit<Planned, 'qty'>): number {
  if (!materials.length) return 0
  const enoughFor = (part: Supply, parts: number) => round4(parts / (toNumber(part.unitQty) || 1))
  // With an expected loss a piece needs a little more than it takes.
  const granted = materials.map((part) => Math.ceil(enoughFor(part, toNumber(part.supplementQty))))
  const left = materials.map((part) =>
    Math.floor(enoughFor(part, toNumber(part.issuedQty) - toNumber(part.requiredQty))),
  )
  return Math.min(sumBy(ops, 'scrapQty', round4), Math.max(0, Math.min(...left), ...granted))
}

/** Parts may as well have been granted for lost ones, so nothing asks for a piece in place of scrap before somebody has begun it. */
export const withoutReplacements = <Order extends Planned>(order: Order): Order => ({
  ...order,
  materials: [],
})

/**
 * How many pieces reach an operation, or the store: the order's without the scrap on the way, unless that is made up. What was
 * made in place of scrap is among the good ones.
 */
export function piecesFor(order: Planned, op?: { id: number }): number {
  return opsBefore(order, op).reduce(
    (pieces, { goodQty, scrapQty }) => Math.max(round4(pieces - toNumber(scrapQty)), toNumber(goodQty)),
    round4(toNumber(order.qty) + replacedQty(order)),
  )
}

const opsBefore = ({ ops = [] }: Planned, op?: { id: number }): Output[] =>
  op
    ? ops.slice(
        0,
        ops.findIndex(({ id }) => id === op.id),
      )
    : ops

const reportedQty = ({ goodQty, scrapQty }: Output): number => round4(toNumber(goodQty) + toNumber(scrapQty))

export const leftToReport = (order: Planned, op: Output): number =>
  Math.max(0, round4(piecesFor(order, op) - reportedQty(op)))

export const leftToReceive = (order: Made): number =>
  Math.max(0, round4(piecesFor(order) - toNumber(order.finishedQty)))

/**
 * How many pieces have arrived at an operation, or at the store, and are still to be done there: what a report or a receipt
 * proposes. More may come of it, since reports come late and in any order. An operation without any is passed over once a later
 * one has its own; where nothing was reported before, the whole rest counts.
 */
export function arrivedQty(order: Made, op?: Output): number {
  const before = opsBefore(order, op)
  const reported = before.filter((each) => reportedQty(each) > 0)
  if (!reported.length) return op ? leftToReport(withoutReplacements(order), op) : leftToReceive(order)
  const done = op ? reportedQty(op) : toNumber(order.finishedQty)
  const last = done ? reported.at(-1)! : before.at(-1)!
  return Math.max(0, round4(toNumber(last.goodQty) - done))
}

/** What was already made stays with the order. */
export const madeQty = ({ finishedQty, ops = [] }: Omit<Made, 'qty'>): number =>
  Math.max(toNumber(finishedQty), ...ops.map(({ goodQty }) => toNumber(goodQty)))

/** How many pieces may be split off: of what isn't made yet, one stays where the order would have nothing left to do. */
export function mostToSplit(order: Made): number {
  const made = madeQty(order)
  return Math.max(0, round4(toNumber(order.qty) - made - (made > toNumber(order.finishedQty) ? 0 : 1)))
}

/**
 * What the pieces made so far haven't taken of a material that was issued. What was issued again has gone into scrap or was
 * lost, and a part of a unit is what the need was rounded up by.
 */
export function unusedQty({ ops = [], finishedQty }: Omit<Made, 'qty'>, material: Supply): number {
  let scrapped = 0
  const begun = ops.map(({ goodQty, scrapQty }) => toNumber(goodQty) + (scrapped += toNumber(scrapQty)))
  const pieces = Math.max(toNumber(finishedQty) + scrapped, ...begun)
  const [unit, issued] = [toNumber(material.unitQty), toNumber(material.issuedQty)]
  const taken = Math.max(unit * pieces, unit * (pieces - scrapped) + toNumber(material.supplementQty))
  const unused = Math.max(0, round4(issued - taken))
  return Number.isInteger(issued) ? Math.floor(unused) : unused
}

export const workOrderLabel = (order: { woNo: string; materialCode: string; materialName: string }): string =>
  `${order.woNo}  ${order.materialCode} ${order.materialName}`
