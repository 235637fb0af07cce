/*
 * Follows the transport of a sales delivery, from the carrier's data to the customer's signature.
 * A shipment is created and edited through its payload, while its progress is reported as events,
 * each posted under the name of its action. The full record lists the tracks, each with a status
 * and a time; list rows come without them.
 */
import { apiClient, idPath, type PageResult } from '@/api/client'
import type { ShipmentStatus } from '@/enums'
import type { Created, DocumentQuery } from './recordTypes'

export interface ShipmentPayload {
  /** The sales delivery. */
  tradeDocId: number
  carrier: string
  trackingNo: string | null
  freight: number | null
  /** The supplier who is owed the freight. */
  carrierSupplierId: number | null
  receiver: string | null
  phone: string | null
  address: string | null
  remark: string | null
}

export interface ShipmentTrack {
  id: number
  status: ShipmentStatus
  content: string | null
  trackTime: string
  createByName: string
}

/**
 * Extends the payload, so a row already holds every field that an update has to send back.
 */
export interface ShipmentRow extends ShipmentPayload, Created {
  id: number
  shipNo: string
  status: ShipmentStatus
  tradeDocNo: string
  orderNo: string
  customerName: string
  carrierSupplierCode: string | null
  carrierSupplierName: string | null
  /** The payable for the freight, once it is raised. */
  freightBillId: number | null
  shipDate: string | null
  shipByName: string | null
  signDate: string | null
  signByName: string | null
}

export interface Shipment extends ShipmentRow {
  tracks: ShipmentTrack[]
}

/**
 * These words are also the last part of the request path, so renaming one changes the address that
 * is called.
 */
export type ShipmentAction = 'ship' | 'track' | 'exception' | 'sign'

/**
 * One shape serves all four actions. Number and content may be null but not left out, so a caller
 * states them even where the action has no use for them.
 */
export interface ShipmentEvent {
  date: string
  trackingNo: string | null
  content: string | null
}

export interface ShipmentQuery extends DocumentQuery<ShipmentStatus> {
  customerId?: number
  carrier?: string
}

export const listShipments = (query: ShipmentQuery) =>
  apiClient.get<PageResult<ShipmentRow>>('/scm/shipment', { params: query })

export const getShipment = (id: number) => apiClient.get<Shipment>(`/scm/shipment/${id}`)

export const createShipment = (body: ShipmentPayload) => apiClient.post('/scm/shipment', body)

export const updateShipment = (id: number, body: ShipmentPayload) =>
  apiClient.put(`/scm/shipment/${id}`, body)

export const deleteShipments = (ids: number | number[]) => apiClient.delete(`/scm/shipment/${idPath(ids)}`)

/**
 * For example, id 5 with 'sign' posts the event to /scm/shipment/5/sign.
 */
export const applyShipmentAction = (id: number, action: ShipmentAction, body: ShipmentEvent) =>
  apiClient.post(`/scm/shipment/${id}/${action}`, body)
