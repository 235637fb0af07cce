import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { SupplyType, TradeSide } from '@/enums'
import type { LineMaterial } from './recordTypes'

export interface AtpLine {
  date: string
  /** Supply is PO, WO or a transfer, TR; demand is SO, or WM for what work orders have yet to take. */
  type: string
  docNo: string
  /** Negative for demand. */
  qty: number
  balance: number
}

/** What can be promised of a material, and when. */
export interface AtpResult {
  available: number
  reserved: number
  free: number
  atp: number
  /** Null when the quantity asked for can't be met. */
  promiseDate: string | null
  lines: AtpLine[]
}

export const getAtp = (query: { materialId: number; warehouseId?: number; qty?: number }) =>
  apiClient.get<AtpResult>('/scm/atp', { params: query })

export interface BackorderLine extends LineMaterial {
  orderItemId: number
  kind: TradeSide
  orderId: number
  orderNo: string
  orderDate: string
  partnerId: number
  partnerName: string
  qty: number
  doneQty: number
  openQty: number
  deliveryDate: string | null
  /** Sales only, like the available stock. */
  reservedQty?: number | null
  availableQty?: number | null
  createByName: string
}

export interface BackorderQuery extends PageQuery {
  kind: TradeSide
  overdueOnly?: boolean
  keyword?: string
  partnerId?: number
}

export const listBackorders = (query: BackorderQuery) =>
  apiClient.get<PageResult<BackorderLine>>('/scm/backorder', { params: query })

export interface ReorderSuggestion {
  materialId: number
  code: string
  name: string
  spec: string
  unit: string
  serialEnabled?: number
  supplyType: SupplyType
  reorderPoint: number
  safetyStock: number | null
  reorderQty: number | null
  available: number
  poOpen: number
  soOpen: number
  /** What work orders will make, less what they will take. */
  woNet: number
  projected: number
  suggestQty: number
  supplierId: number | null
  supplierName: string | null
  /** The suggested supplier's. */
  price: number | null
}

export interface ReorderPayload {
  items: { materialId: number; qty: number; supplierId: number | null; requiredDate: string | null }[]
}

export const listReorderSuggestions = (query: { keyword?: string; onlyNeeded?: boolean }) =>
  apiClient.get<ReorderSuggestion[]>('/scm/reorder', { params: query })

/** Answers the requisition's id. */
export const createReorderRequisition = (body: ReorderPayload) =>
  apiClient.post<number>('/scm/reorder/requisition', body)
