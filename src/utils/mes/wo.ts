import type { WoOp, WorkOrder } from '../../api/mes/wo.ts'
import { WorkOrderStatus } from '../../enums.ts'
import { round4, toNumber } from '../number.ts'

/** Materials, reports and receipts can be booked on it. */
export const isInProgress = ({ status }: { status: WorkOrderStatus }): boolean =>
  status === WorkOrderStatus.RELEASED || status === WorkOrderStatus.STARTED

type Output = Pick<WoOp, 'id' | 'goodQty' | 'scrapQty'>
type Made = Pick<WorkOrder, 'qty' | 'finishedQty'> & { ops: Output[] }

/**
 * How many pieces reach an operation, or the store: the order's without the scrap on the way. What was made in place of scrap
 * is among the good ones.
 */
export function piecesFor({ qty, ops = [] }: Pick<Made, 'qty' | 'ops'>, op?: { id: number }): number {
  const before = op
    ? ops.slice(
        0,
        ops.findIndex(({ id }) => id === op.id),
      )
    : ops
  return before.reduce(
    (pieces, { goodQty, scrapQty }) => Math.max(round4(pieces - toNumber(scrapQty)), toNumber(goodQty)),
    toNumber(qty),
  )
}

export const leftToReport = (order: Pick<Made, 'qty' | 'ops'>, op: Output): number =>
  Math.max(0, round4(piecesFor(order, op) - toNumber(op.goodQty) - toNumber(op.scrapQty)))

export const leftToReceive = (order: Made): number =>
  Math.max(0, round4(piecesFor(order) - toNumber(order.finishedQty)))

export const workOrderLabel = (order: { woNo: string; materialCode: string; materialName: string }): string =>
  `${order.woNo}  ${order.materialCode} ${order.materialName}`
