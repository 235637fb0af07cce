import { DeliveryStatus, OrderStatus } from '@/enums'

const { APPROVED, PARTIAL, COMPLETED, CLOSED } = OrderStatus

/** Approved, with goods still to come or to go. */
export const OPEN_ORDER_STATUSES: readonly OrderStatus[] = [APPROVED, PARTIAL]
export const ONCE_APPROVED_STATUSES: readonly OrderStatus[] = [...OPEN_ORDER_STATUSES, COMPLETED, CLOSED]

export const isOpenOrder = ({ status }: { status?: OrderStatus }): boolean =>
  OPEN_ORDER_STATUSES.some((open) => open === status)

/** Of a delivery: its goods are still here. */
export const isOpenNotice = ({ status }: { status: DeliveryStatus }): boolean =>
  status === DeliveryStatus.PENDING || status === DeliveryStatus.PICKED
