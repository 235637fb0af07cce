import { WorkOrderStatus } from '@/enums'

/** Materials, reports and receipts can be booked on it. */
export const isInProgress = ({ status }: { status: WorkOrderStatus }): boolean =>
  status === WorkOrderStatus.RELEASED || status === WorkOrderStatus.STARTED

export const workOrderLabel = (order: { woNo: string; materialCode: string; materialName: string }): string =>
  `${order.woNo}  ${order.materialCode} ${order.materialName}`
