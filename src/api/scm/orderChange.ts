import { apiClient } from '@/api/client'
import type { OrderChangeAction, OrderChangeStatus } from '@/enums'
import type { OrderKind } from '@/utils/scm/kinds'

interface NewTerms {
  materialId: number
  qty: number
  price: number
  taxRate: number
  deliveryDate: string | null
}

export type OrderChangeLinePayload =
  | ({ action: typeof OrderChangeAction.ADD } & NewTerms)
  | ({ action: typeof OrderChangeAction.MODIFY; orderItemId: number } & NewTerms)
  | { action: typeof OrderChangeAction.REMOVE; orderItemId: number }

export interface OrderChangePayload {
  reason: string
  lines: OrderChangeLinePayload[]
  /** Null leaves it as it is. */
  wholeDiscount: number | null
}

export interface OrderChangeLine {
  action: OrderChangeAction
  materialCode: string
  materialName: string
  unit: string
  oldQty: number | null
  newQty: number | null
  oldPrice: number | null
  newPrice: number | null
  oldDeliveryDate: string | null
  newDeliveryDate: string | null
}

export interface OrderChange {
  id: number
  changeNo: string
  /** The version of the order that it makes. */
  version: number
  status: OrderChangeStatus
  reason: string
  oldAmount: number
  newAmount: number
  oldWholeDiscount: number | null
  newWholeDiscount: number | null
  createByName: string
  createTime: string
  /** When it took effect or was rejected. */
  approveTime: string | null
  items: OrderChangeLine[]
}

/** Answers the change's id; only its record tells whether it is in effect or waits for approval. */
export const changeOrder = (kind: OrderKind, id: number, body: OrderChangePayload) =>
  apiClient.post<number>(`/scm/${kind}/order/${id}/change`, body)

export const listOrderChanges = (kind: OrderKind, id: number) =>
  apiClient.get<OrderChange[]>(`/scm/${kind}/order/${id}/changes`)
