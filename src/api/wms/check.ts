import type { AxiosRequestConfig } from 'axios'
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { Created, LineMaterial, LineTracking, SentToApproval } from '@/api/scm/recordTypes'
import type { StockDocStatus } from '@/enums'

export interface StockCheckLinePayload {
  materialId: number
  locationId: number | null
  batchNo: string | null
  /** Null while the line is not counted; 0 is a count. */
  actualQty: number | null
  /** Joined by commas. */
  serialNos: string | null
  remark: string | null
  /** What a gain is received at; null for the average cost. */
  costPrice: number | null
}

export interface StockCheckPayload {
  warehouseId: number
  bizDate: string
  freeze: boolean
  remark: string | null
  items: StockCheckLinePayload[]
}

export interface StockCheckLine extends StockCheckLinePayload, LineMaterial, LineTracking {
  id?: number
  locationCode: string | null
  /** The stock at the draft's last save, and at last that at the confirmation. */
  bookQty: number | null
  avgCost?: number | null
  /** Once the difference is booked. */
  diffAmount?: number | null
}

export interface StockCheckHead extends Omit<StockCheckPayload, 'freeze' | 'items'>, Created {
  id: number
  docNo: string
  warehouseName: string
  freeze: boolean | number
  status: StockDocStatus
  confirmBy: number | null
  confirmByName: string | null
  confirmTime: string | null
}

export interface StockCheckRow extends StockCheckHead {
  itemCount: number
  diffCount: number
}

export interface StockCheck extends StockCheckHead {
  costVisible: boolean
  items: StockCheckLine[]
}

export interface StockCheckQuery extends PageQuery {
  docNo?: string
  warehouseId?: number
  status?: StockDocStatus
  beginDate?: string
  endDate?: string
}

export const listStockChecks = (query: StockCheckQuery) =>
  apiClient.get<PageResult<StockCheckRow>>('/wms/check', { params: query })

export const getStockCheck = (id: number) => apiClient.get<StockCheck>(`/wms/check/${id}`)

/** One line for each slot that holds stock. */
export const getStockCheckSnapshot = (
  query: { warehouseId: number; locationId?: number; keyword?: string },
  config?: AxiosRequestConfig,
) => apiClient.get<StockCheckLine[]>('/wms/check/snapshot', { params: query, ...config })

export const createStockCheck = (body: StockCheckPayload) => apiClient.post<number>('/wms/check', body)

/** Replaces the header and all lines of a draft. */
export const updateStockCheck = (id: number, body: StockCheckPayload) =>
  apiClient.put(`/wms/check/${id}`, body)

export const confirmStockCheck = (id: number) => apiClient.post<SentToApproval>(`/wms/check/${id}/confirm`)

export const deleteStockChecks = (ids: number | number[]) => apiClient.delete(`/wms/check/${idPath(ids)}`)
