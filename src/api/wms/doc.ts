import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { StockDocStatus } from '@/enums'
import type { StockDocKind } from '@/utils/wms/helpers'

export interface StockDocLinePayload {
  materialId: number
  qty: number
  /** Of a transfer: where the goods come from. */
  locationId?: number | null
  toLocationId?: number | null
  batchNo?: string | null
  productionDate?: string | null
  expiryDate?: string | null
  /** Of a receipt; the current average without it. */
  costPrice?: number | null
  /** With commas between them. */
  serialNos?: string | null
  remark?: string | null
}

export interface StockDocPayload {
  bizType?: string | null
  ioCategory?: string | null
  warehouseId: number
  toWarehouseId?: number | null
  bizDate: string
  /** A transfer that is shipped now and received later. */
  inTransit?: boolean
  remark?: string | null
  items: StockDocLinePayload[]
}

export interface StockDocLine extends StockDocLinePayload {
  id: number
  materialCode: string
  materialName: string
  spec: string
  unit: string
  batchEnabled: number
  serialEnabled: number
  /** Only where the lines have warehouses of their own. */
  warehouseId?: number | null
  warehouseName?: string | null
  locationCode: string | null
  toLocationCode: string | null
}

export interface StockDocRow extends Omit<StockDocPayload, 'items' | 'inTransit'> {
  id: number
  docNo: string
  status: StockDocStatus
  inTransit: boolean | number
  warehouseName: string
  warehouseNames: string[] | null
  toWarehouseName: string | null
  totalQty: number
  /** The business document that made it. */
  sourceNo?: string | null
  partnerName?: string | null
  /** Of a red document: the one that it reverses. */
  redOf?: number | null
  redOfNo?: string | null
  reversed?: number
  flowInstanceId?: number | null
  createBy: number
  createByName: string
  createTime: string
  confirmBy?: number | null
  confirmByName?: string | null
  confirmTime?: string | null
  receiveBy?: number | null
  receiveByName?: string | null
  receiveTime?: string | null
}

export interface StockDoc extends StockDocRow {
  items: StockDocLine[]
}

export interface StockDocQuery extends PageQuery {
  docNo?: string
  bizType?: string
  ioCategory?: string
  status?: string
  warehouseId?: number
  beginDate?: string
  endDate?: string
}

export const listStockDocs = (kind: StockDocKind, query: StockDocQuery) =>
  apiClient.get<PageResult<StockDocRow>>(`/wms/${kind}`, { params: query })

export const getStockDoc = (kind: StockDocKind, id: number) => apiClient.get<StockDoc>(`/wms/${kind}/${id}`)

/** Answers the new draft's id. */
export const createStockDoc = (kind: StockDocKind, body: StockDocPayload) =>
  apiClient.post<number>(`/wms/${kind}`, body)

export const updateStockDoc = (kind: StockDocKind, id: number, body: StockDocPayload) =>
  apiClient.put(`/wms/${kind}/${id}`, body)

export const deleteStockDocs = (kind: StockDocKind, ids: number[]) =>
  apiClient.delete(`/wms/${kind}/${idPath(ids)}`)

/** True when it went to approval, and no stock has moved yet. */
export const confirmStockDoc = (kind: StockDocKind, id: number) =>
  apiClient.post<boolean>(`/wms/${kind}/${id}/confirm`)

export const reverseStockDoc = (kind: StockDocKind, id: number) =>
  apiClient.post(`/wms/${kind}/${id}/reverse`)

export const receiveTransfer = (id: number) => apiClient.post(`/wms/transfer/${id}/receive`)
