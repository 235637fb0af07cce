/*
 * Reads and maintains the price limits of materials. One list is paged for upkeep; the other takes
 * material ids and answers bare limits without paging. It joins the ids into one parameter, so 3
 * and 7 are sent as `3,7`.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { PriceControlMode } from '@/enums'
import type { LineMaterial } from './recordTypes'

/** At least one of the two prices is set. */
export interface PriceLimits {
  materialId: number
  /**
   * Null when only the purchase price is limited.
   */
  minSalePrice: number | null
  maxPurchasePrice: number | null
  controlMode: PriceControlMode
}

export interface PriceControlPayload extends PriceLimits {
  remark: string | null
}

/**
 * `id` is the record's own and is what updates and deletions take, whereas `listPriceControlsOf`
 * asks by `materialId`.
 */
export interface PriceControl extends PriceControlPayload, LineMaterial {
  id: number
}

export interface PriceControlQuery extends PageQuery {
  keyword?: string
}

export const listPriceControls = (query: PriceControlQuery) =>
  apiClient.get<PageResult<PriceControl>>('/scm/price-list/control', { params: query })

/** Materials without limits are missing from the answer. */
export const listPriceControlsOf = (materialIds: readonly number[]) =>
  apiClient.get<PriceLimits[]>('/scm/price-list/control/of', { params: { materialIds: materialIds.join() } })

export const createPriceControl = (body: PriceControlPayload) =>
  apiClient.post('/scm/price-list/control', body)

export const updatePriceControl = (id: number, body: PriceControlPayload) =>
  apiClient.put(`/scm/price-list/control/${id}`, body)

export const deletePriceControls = (ids: number | number[]) =>
  apiClient.delete(`/scm/price-list/control/${idPath(ids)}`)
