import { WorkOrderStatus } from '@/enums'
import { toNumber } from '@/utils/number'

export function percentOf(done: unknown, total: unknown): number {
  return toNumber(total) ? Math.min(100, Math.round((toNumber(done) * 100) / toNumber(total))) : 0
}

/** Materials, reports and receipts can be booked on it. */
export const isInProgress = ({ status }: { status: WorkOrderStatus }): boolean =>
  status === WorkOrderStatus.RELEASED || status === WorkOrderStatus.STARTED

export const workOrderLabel = (order: { woNo: string; materialCode: string; materialName: string }): string =>
  `${order.woNo}  ${order.materialCode} ${order.materialName}`
