/*
 * Types and requests for delivery notices and their boxes under `/scm/delivery`. A notice is
 * created from order lines, and the other calls address it by its id: picks are suggested, sent
 * back as picked, and the notice is then shipped on a given date or cancelled. Shipping sends no
 * body, so `undefined` holds that place and the date travels as a query parameter. Boxes have
 * their own requests below the notice's path and refer to its lines by `deliveryItemId`.
 */
import { apiClient, type PageResult } from '@/api/client'
import type { DeliveryStatus } from '@/enums'
import type { Created, DocumentQuery, LineMaterial, LineTracking } from './recordTypes'

export interface DeliveryItemPayload {
  orderItemId: number
  qty: number
  remark: string | null
}

export interface DeliveryPayload {
  orderId: number
  warehouseId: number
  shipDate: string | null
  remark: string | null
  items: DeliveryItemPayload[]
}

export interface DeliveryItem extends DeliveryItemPayload, LineMaterial, LineTracking {
  id: number
}

export interface DeliveryPickPayload {
  /**
   * The `id` of a `DeliveryItem`, not its `orderItemId`. Nothing in the type keeps two picks from
   * naming the same line, so a quantity of 10 can be given as 6 from one location and 4 from
   * another.
   */
  deliveryItemId: number
  locationId: number | null
  batchNo: string | null
  qty: number
  /** Joined by commas. */
  serialNos: string | null
}

export interface DeliveryPick extends DeliveryPickPayload {
  id: number
  materialId: number
  locationCode: string | null
  expiryDate: string | null
}

/**
 * Leaves out `items`, so a row of the list can't show its lines; they come only with
 * `getDelivery`.
 */
export interface DeliveryRow extends Omit<DeliveryPayload, 'items'>, Created {
  id: number
  deliveryNo: string
  orderNo: string
  customerName: string
  warehouseName: string
  status: DeliveryStatus
  totalQty: number
  /** The pick wave that holds it. */
  waveNo: string | null
  pickByName: string | null
  pickTime: string | null
  /** The sales delivery, once it is shipped. */
  tradeDocId: number | null
  tradeDocNo: string | null
}

export interface DeliveryNotice extends DeliveryRow {
  items: DeliveryItem[]
  /** A suggestion until the picking is confirmed. */
  picks: DeliveryPick[]
}

export interface DeliveryQuery extends DocumentQuery<DeliveryStatus> {
  warehouseId?: number
  orderId?: number
}

export const listDeliveries = (query: DeliveryQuery) =>
  apiClient.get<PageResult<DeliveryRow>>('/scm/delivery', { params: query })

export const getDelivery = (id: number) => apiClient.get<DeliveryNotice>(`/scm/delivery/${id}`)

export const createDelivery = (body: DeliveryPayload) => apiClient.post<number>('/scm/delivery', body)

/**
 * The answer is left untyped, so read the notice again with `getDelivery` to see the suggested
 * picks.
 */
export const suggestDeliveryPick = (id: number) => apiClient.post(`/scm/delivery/${id}/suggest`)

export const pickDelivery = (id: number, body: { picks: DeliveryPickPayload[] }) =>
  apiClient.post(`/scm/delivery/${id}/pick`, body)

/** Answers the id of the sales delivery that it makes. */
export const shipDelivery = (id: number, bizDate: string) =>
  apiClient.post<number>(`/scm/delivery/${id}/ship`, undefined, { params: { bizDate } })

export const cancelDelivery = (id: number) => apiClient.post(`/scm/delivery/${id}/cancel`)

export interface DeliveryPackagePayload {
  /** Gross, in kilograms. */
  weight: number | null
  /** In cubic metres. */
  volume: number | null
  remark: string | null
  items: { deliveryItemId: number; qty: number }[]
}

/**
 * Without `materialId`; to reach the material's id, look up `deliveryItemId` among the notice's
 * items.
 */
export interface DeliveryPackageItem extends Omit<LineMaterial, 'materialId'> {
  id: number
  deliveryItemId: number
  qty: number
}

export interface DeliveryPackage extends DeliveryPackagePayload {
  id: number
  boxNo: string
  /** Its place among the notice's boxes. */
  seq: number
  /**
   * Narrows the payload's `items`. This is allowed because the richer lines still have
   * `deliveryItemId` and `qty`.
   */
  items: DeliveryPackageItem[]
}

export const listDeliveryPackages = (id: number) =>
  apiClient.get<DeliveryPackage[]>(`/scm/delivery/${id}/packages`)

export const createDeliveryPackage = (id: number, body: DeliveryPackagePayload) =>
  apiClient.post(`/scm/delivery/${id}/packages`, body)

export const updateDeliveryPackage = (id: number, packageId: number, body: DeliveryPackagePayload) =>
  apiClient.put(`/scm/delivery/${id}/packages/${packageId}`, body)

export const deleteDeliveryPackage = (id: number, packageId: number) =>
  apiClient.delete(`/scm/delivery/${id}/packages/${packageId}`)
