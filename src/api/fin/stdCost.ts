/*
 * Maintains versions of standard costs, each with items per material that split into material,
 * labor and overhead. A breakdown shows the components and operations of one item. Items are
 * addressed by the version's id together with the material's id, not by their own id. Roll-up,
 * release and its undoing act on a whole version and send no body; an empty rollupTime tells that
 * a version has yet to be rolled up.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { StdCostStatus } from '@/enums'
import type { Period } from '@/utils/fin/period'
import type { CostedMaterial } from './cost'

export interface StdCostVersion {
  id: number
  name: string
  effectivePeriod: Period
  remark: string | null
  status: StdCostStatus
  itemCount: number
  makeCount: number
  zeroCount: number
  /** Empty while the version needs a roll-up. */
  rollupTime?: string | null
  releaseTime?: string | null
  createByName?: string | null
  createTime?: string | null
}

/**
 * Pick keeps these fields in step with the version's own types. copyFromId is a required key, so
 * an update has to carry it as well, as null.
 */
export interface StdCostVersionPayload extends Pick<StdCostVersion, 'name' | 'effectivePeriod' | 'remark'> {
  /** Only for a new version. */
  copyFromId: number | null
}

export interface StdCostParts {
  /** Rolled up for a made part; the standard price of a bought one. */
  materialCost: number
  laborCost: number
  overheadCost: number
}

export interface StdCostItem extends CostedMaterial, StdCostParts {
  id: number
  materialId: number
  /** 1 = made, 0 = bought. */
  make: number
  bomVersion?: string | null
  stdHours?: number | null
  unitCost: number
}

export interface StdCostComponent extends CostedMaterial {
  materialId: number
  make: number
  qty: number
  /** In percent. */
  lossRate: number
  /** For one unit of the product, loss included. */
  unitQty: number
  unitCost: number
  amount: number
}

export interface StdCostOperation {
  seq: number
  name: string
  workCenterName?: string | null
  stdHours: number
  laborRate: number
  labor: number
  overheadRate: number
  overhead: number
}

/**
 * The items explain the material side, while each operation carries both a labor and an overhead
 * amount.
 */
export interface StdCostBreakdown {
  row: StdCostParts
  items: StdCostComponent[]
  ops: StdCostOperation[]
}

export const listStdCostVersions = (query: PageQuery) =>
  apiClient.get<PageResult<StdCostVersion>>('/fin/std-cost', { params: query })

export const getStdCostVersion = (id: number) => apiClient.get<StdCostVersion>(`/fin/std-cost/${id}`)

/** Answers the new version's id. */
export const createStdCostVersion = (body: StdCostVersionPayload) =>
  apiClient.post<number>('/fin/std-cost', body)

export const updateStdCostVersion = (id: number, body: StdCostVersionPayload) =>
  apiClient.put(`/fin/std-cost/${id}`, body)

export const deleteStdCostVersion = (id: number) => apiClient.delete(`/fin/std-cost/${id}`)

/**
 * The make filter may be a boolean, although the items themselves carry 1 or 0.
 */
export const listStdCostItems = (
  id: number,
  query: PageQuery & { make?: number | boolean; keyword?: string },
) => apiClient.get<PageResult<StdCostItem>>(`/fin/std-cost/${id}/items`, { params: query })

export const getStdCostBreakdown = (id: number, materialId: number) =>
  apiClient.get<StdCostBreakdown>(`/fin/std-cost/${id}/items/${materialId}/breakdown`)

/**
 * The material is named in the body here, while the breakdown and the deletion put it in the path.
 */
export const updateStdCostItem = (id: number, body: { materialId: number; price: number }) =>
  apiClient.put(`/fin/std-cost/${id}/items`, body)

/**
 * Takes the item's materialId, not its id. Both are plain numbers, so the compiler does not notice
 * a mix-up.
 */
export const deleteStdCostItem = (id: number, materialId: number) =>
  apiClient.delete(`/fin/std-cost/${id}/items/${materialId}`)

/** Answers the number of parts that came out without a cost. */
export const rollupStdCostVersion = (id: number) => apiClient.post<number>(`/fin/std-cost/${id}/rollup`)

export const releaseStdCostVersion = (id: number) => apiClient.post(`/fin/std-cost/${id}/release`)

export const unreleaseStdCostVersion = (id: number) => apiClient.post(`/fin/std-cost/${id}/unrelease`)
