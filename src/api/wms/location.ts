/*
 * Sends the requests for the storage locations of warehouses: upkeep of the records, short options
 * for pickers and suggestions for putting goods away. The payload and option types are cut from
 * the full record, so they follow its fields. Status is not part of the payload and is changed by
 * a request of its own.
 */
import type { AxiosRequestConfig } from 'axios'
import { apiClient, idPath, type PageQuery, type PageResult, type Switchable } from '@/api/client'
import type { LocationType } from '@/enums'

export interface Location {
  id: number
  warehouseId: number
  warehouseName: string
  /** By convention zone-row-level, such as A-01-02. */
  code: string
  name: string
  zone: string | null
  locType: LocationType | null
  sort: number
  remark: string
  status: number
}

/**
 * Made by leaving fields out, so a field added to Location is also required here unless its name
 * is added to the omitted ones.
 */
export type LocationPayload = Omit<Location, 'id' | 'warehouseName' | 'status'>

export type LocationOption = Pick<Location, 'id' | 'code' | 'name'> & Switchable

export interface LocationQuery extends PageQuery {
  warehouseId?: number
  /** Code or name. */
  keyword?: string
  status?: number
}

/**
 * The lines have no ids of their own to match the answers by, so the caller has to keep the array
 * as it was sent until the answers are used.
 */
export interface PutawayRequest {
  warehouseId: number
  lines: { materialId: number; batchNo: string | null }[]
}

export const listLocations = (query: LocationQuery) =>
  apiClient.get<PageResult<Location>>('/wms/location', { params: query })

export const getLocation = (id: number) => apiClient.get<Location>(`/wms/location/${id}`)

export const createLocation = (body: LocationPayload) => apiClient.post('/wms/location', body)

export const updateLocation = (id: number, body: LocationPayload) =>
  apiClient.put(`/wms/location/${id}`, body)

export const updateLocationStatus = (id: number, status: number) =>
  apiClient.put(`/wms/location/${id}/status`, { status })

export const deleteLocations = (ids: number | number[]) => apiClient.delete(`/wms/location/${idPath(ids)}`)

/**
 * `config` is spread last, so `params` in it would replace the warehouse id instead of adding to
 * it.
 */
export const listLocationOptions = (warehouseId: number, config?: AxiosRequestConfig) =>
  apiClient.get<LocationOption[]>('/wms/location/options', { params: { warehouseId }, ...config })

/** One answer per line, in their order. */
export const suggestPutawayLocations = (request: PutawayRequest) =>
  apiClient.post<({ locationId?: number | null } | null)[]>('/wms/location/putaway', request, {
    onlyReads: true,
  })
