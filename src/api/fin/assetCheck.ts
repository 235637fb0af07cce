/*
 * Calls for counting the fixed assets against the books. A count is created with a scope, its
 * items are then reported one by one with updateAssetCheckItem, and things found without a card
 * are added as gains. finishAssetCheck comes last, because it disposes of the lost assets. An
 * item's book fields stand beside its actual ones, so that the two can be compared.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { AssetCheckResult, AssetCheckStatus } from '@/enums'

export interface AssetCheck {
  id: number
  checkNo: string
  checkDate: string
  /** The scope; what is empty doesn't narrow it. */
  deptName?: string | null
  location?: string | null
  status: AssetCheckStatus
  /**
   * Read with checked to show progress: 25 checked of 40 leaves 15 still to look at.
   */
  total: number
  checked: number
  movedCount: number
  lossCount: number
  gainCount: number
  finishTime?: string | null
  createByName?: string | null
  checkByName?: string | null
  remark?: string | null
}

/**
 * Sent for an item and read back as part of it. It holds ids without names, which AssetCheckItem
 * adds for display.
 */
export interface AssetCheckFinding {
  result: AssetCheckResult
  actualDeptId?: number | null
  actualUserId?: number | null
  actualLocation?: string | null
  remark?: string | null
}

/** An asset on the books or, without one, a gain. */
export interface AssetCheckItem extends AssetCheckFinding {
  id: number
  /**
   * Empty on a gain, which has a gainName in place of an asset's code and name.
   */
  assetId?: number | null
  assetCode?: string | null
  assetName?: string | null
  model?: string | null
  gainName?: string | null
  bookDeptId?: number | null
  bookDeptName?: string | null
  bookUserId?: number | null
  bookUserName?: string | null
  bookLocation?: string | null
  actualDeptName?: string | null
  actualUserName?: string | null
  checkByName?: string | null
}

export interface AssetCheckDetail extends AssetCheck {
  items: AssetCheckItem[]
}

export interface AssetCheckPayload {
  checkDate: string
  deptId?: number | null
  location: string | null
  remark: string | null
}

/**
 * A gain has no asset on the books to refer to, so its name has to be given.
 */
export interface AssetGainPayload {
  name: string
  location: string | null
  remark: string | null
}

export const listAssetChecks = (query: PageQuery & { status?: AssetCheckStatus }) =>
  apiClient.get<PageResult<AssetCheck>>('/fin/asset-check', { params: query })

export const getAssetCheck = (id: number) => apiClient.get<AssetCheckDetail>(`/fin/asset-check/${id}`)

/** Answers the new count's id. */
export const createAssetCheck = (body: AssetCheckPayload) => apiClient.post<number>('/fin/asset-check', body)

export const updateAssetCheckItem = (checkId: number, itemId: number, body: AssetCheckFinding) =>
  apiClient.put(`/fin/asset-check/${checkId}/items/${itemId}`, body)

export const createAssetCheckGain = (checkId: number, body: AssetGainPayload) =>
  apiClient.post(`/fin/asset-check/${checkId}/gains`, body)

export const deleteAssetCheckGain = (checkId: number, gainId: number) =>
  apiClient.delete(`/fin/asset-check/${checkId}/gains/${gainId}`)

/** Disposes of the lost assets and answers their number. */
export const finishAssetCheck = (id: number) => apiClient.post<number>(`/fin/asset-check/${id}/finish`)

export const deleteAssetCheck = (id: number) => apiClient.delete(`/fin/asset-check/${id}`)
