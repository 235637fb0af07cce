/*
 * Sends the requests for the warehouse records and for the short options that pickers show. The
 * full record is the source of the payload and option types, so a new field has to be weighed for
 * both. Status is missing from the payload, which leaves its own request as the way to change it
 * here.
 */
import { apiClient, idPath, type PageQuery, type PageResult, type Switchable } from '@/api/client'
import type { WarehouseType } from '@/enums'

export interface Warehouse {
  id: number
  code: string
  name: string
  type: WarehouseType | null
  /** The customer or supplier of a consignment warehouse. */
  partnerId: number | null
  contact: string
  phone: string
  address: string
  sort: number
  remark: string
  status: number
}

export type WarehousePayload = Omit<Warehouse, 'id' | 'status'>

/**
 * Keeps `type`, so that a picker can tell kinds of warehouses apart without loading the full
 * record.
 */
export type WarehouseOption = Pick<Warehouse, 'id' | 'code' | 'name' | 'type'> & Switchable

export interface WarehouseQuery extends PageQuery {
  /** Code or name. */
  keyword?: string
  status?: number
}

export const listWarehouses = (query: WarehouseQuery) =>
  apiClient.get<PageResult<Warehouse>>('/wms/warehouse', { params: query })

export const getWarehouse = (id: number) => apiClient.get<Warehouse>(`/wms/warehouse/${id}`)

export const createWarehouse = (body: WarehousePayload) => apiClient.post('/wms/warehouse', body)

export const updateWarehouse = (id: number, body: WarehousePayload) =>
  apiClient.put(`/wms/warehouse/${id}`, body)

export const updateWarehouseStatus = (id: number, status: number) =>
  apiClient.put(`/wms/warehouse/${id}/status`, { status })

export const deleteWarehouses = (ids: number | number[]) => apiClient.delete(`/wms/warehouse/${idPath(ids)}`)

/**
 * Takes no query and answers a plain array, not a page.
 */
export const listWarehouseOptions = () => apiClient.get<WarehouseOption[]>('/wms/warehouse/options')
