import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { StockHoldStatus } from '@/enums'

/** Bought goods that wait for their inspection, or have failed it. */
export interface StockHoldRow {
  id: number
  sourceNo: string
  partnerName: string | null
  materialCode: string
  materialName: string
  spec: string
  unit: string
  warehouseName: string
  locationCode: string | null
  batchNo: string | null
  /** Frozen now, and at first. */
  qty: number
  holdQty: number
  status: StockHoldStatus
  inspNo: string | null
  releaseByName: string | null
  releaseTime: string | null
  remark: string | null
}

export interface HoldQuery extends PageQuery {
  status?: string
  /** Material code, material name or the receipt's number. */
  keyword?: string
}

export const listHolds = (query: HoldQuery) =>
  apiClient.get<PageResult<StockHoldRow>>('/wms/hold', { params: query })

export const releaseHold = (id: number, remark: string | null) =>
  apiClient.post(`/wms/hold/${id}/release`, { remark })
