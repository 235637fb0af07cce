/*
 * Handles purchase requisitions from entry to the purchase orders made of them. The payloads hold
 * what is entered, while the answers add number, status, approval and the names to display. List
 * rows and the full record share one head and differ in their lines: a row only counts them.
 * Submitting, converting and closing are separate posts, since the payload carries no status.
 */
import { apiClient, idPath, type PageResult } from '@/api/client'
import type { RequisitionStatus } from '@/enums'
import type { Approved, Created, DocumentQuery, LineMaterial, SentToApproval } from './recordTypes'

export interface RequisitionLinePayload {
  materialId: number
  qty: number
  requiredDate: string | null
  /** The suggested supplier. */
  supplierId: number | null
  remark: string | null
}

export interface RequisitionPayload {
  reqDate: string
  remark: string | null
  items: RequisitionLinePayload[]
}

/**
 * Supplier and order are kept by line rather than on the head, so the lines of one requisition can
 * point to different purchase orders. That is also why the conversion answers a list of ids.
 */
export interface RequisitionLine extends RequisitionLinePayload, LineMaterial {
  id: number
  supplierName: string | null
  /** The purchase order that the line went into. */
  orderId: number | null
  orderNo: string | null
}

/**
 * A field added here reaches both the list and the full record; one that only the single read
 * answers belongs in Requisition.
 */
interface RequisitionHead extends Omit<RequisitionPayload, 'items'>, Created, Approved {
  id: number
  reqNo: string
  status: RequisitionStatus
  deptName: string | null
}

export interface RequisitionRow extends RequisitionHead {
  itemCount: number
}

export interface Requisition extends RequisitionHead {
  items: RequisitionLine[]
}

export type RequisitionQuery = DocumentQuery<RequisitionStatus>

export const listRequisitions = (query: RequisitionQuery) =>
  apiClient.get<PageResult<RequisitionRow>>('/scm/requisition', { params: query })

export const getRequisition = (id: number) => apiClient.get<Requisition>(`/scm/requisition/${id}`)

export const createRequisition = (body: RequisitionPayload) =>
  apiClient.post<number>('/scm/requisition', body)

export const updateRequisition = (id: number, body: RequisitionPayload) =>
  apiClient.put(`/scm/requisition/${id}`, body)

/**
 * One id or several go into a single request, with idPath forming the last part of the path.
 */
export const deleteRequisitions = (ids: number | number[]) =>
  apiClient.delete(`/scm/requisition/${idPath(ids)}`)

export const submitRequisition = (id: number) =>
  apiClient.post<SentToApproval>(`/scm/requisition/${id}/submit`)

/** Answers the ids of the purchase orders. */
export const convertRequisitionToOrders = (id: number, warehouseId?: number | null) =>
  apiClient.post<number[]>(`/scm/requisition/${id}/to-order`, undefined, { params: { warehouseId } })

export const closeRequisition = (id: number) => apiClient.post(`/scm/requisition/${id}/close`)
