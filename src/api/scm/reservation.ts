/*
 * Reads, replaces or releases the stock held for one sales order. All four calls share the order's
 * reservation path and differ by HTTP method, except that automatic reserving has a path of its
 * own.
 */
import { apiClient } from '@/api/client'
import type { ReservationRow } from '@/api/wms/reservation'

export interface OrderReservation extends ReservationRow {
  /** The order line that it serves. */
  sourceItemId: number
}

export interface ReservationPayload {
  /**
   * Each entry names its own warehouse, so the lines of one order can draw on different ones.
   */
  lines: { orderItemId: number; warehouseId: number; qty: number }[]
}

export const getSalesReservation = (orderId: number) =>
  apiClient.get<OrderReservation[]>(`/scm/sales/order/${orderId}/reservation`)

export const saveSalesReservation = (orderId: number, body: ReservationPayload) =>
  apiClient.post(`/scm/sales/order/${orderId}/reservation`, body)

/** Answers how many lines got stock: 0 when none was free. */
export const autoReserveSalesOrder = (orderId: number, warehouseId?: number | null) =>
  apiClient.post<number>(`/scm/sales/order/${orderId}/reservation/auto`, undefined, {
    params: { warehouseId },
  })

/**
 * Takes no line, so it addresses the order's reservation as a whole.
 */
export const releaseSalesReservation = (orderId: number) =>
  apiClient.delete(`/scm/sales/order/${orderId}/reservation`)
