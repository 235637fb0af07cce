/*
 * Calls for the fixed asset register: the cards, their disposal and moves, and the depreciation by
 * period. AssetCard is what is both sent and read back; a loaded asset adds figures such as the
 * months depreciated and the net value. Moves and disposals act on one asset by its id, while
 * depreciation is run, and deleted, for a whole period at once.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { AssetMoveType, AssetStatus } from '@/enums'
import type { Period } from '@/utils/fin/period'
import type { VoucherLink } from './voucher'

interface AssetCard {
  code: string
  name: string
  /** Dictionary fin_asset_category */
  category: string
  model: string | null
  deptId: number | null
  custodianId: number | null
  location: string | null
  useDate: string
  /**
   * At an original value of 12000 and a residual rate of 5, the residual value is 600, which
   * depreciation leaves standing.
   */
  originalValue: number
  /** In percent. */
  residualRate: number | null
  usefulMonths: number
  expenseAccountId: number
  status: AssetStatus
  remark: string | null
  /** Depreciation from before these books began. */
  openingMonths: number | null
  /**
   * Goes with openingMonths: the months already taken and the sum that they came to.
   */
  openingAccumulated: number | null
}

export interface AssetPayload extends AssetCard {
  /** Raises a payable; only for a new asset without earlier depreciation. */
  supplierId: number | null
  taxAmount: number | null
}

export interface FixedAsset extends AssetCard {
  id: number
  deptName?: string | null
  custodianName?: string | null
  expenseAccountName?: string | null
  depreciatedMonths: number
  monthlyDepreciation: number
  accumulated: number
  /**
   * The original value less the accumulated depreciation: 12000 less 3000 gives 9000.
   */
  netValue: number
  disposeDate?: string | null
}

export interface AssetQuery extends PageQuery {
  keyword?: string
  category?: string
  status?: AssetStatus
}

export interface AssetDisposalPayload {
  date: string
  income?: number | null
  expense?: number | null
  /**
   * Income, expense and this account can all be left out, as when an asset is scrapped and no
   * money changes hands.
   */
  settleAccountId?: number | null
  remark: string
}

export interface AssetMovePayload {
  moveType: AssetMoveType
  moveDate: string
  /**
   * Where the asset goes; the payload names no origin, which AssetMove shows in its from fields.
   */
  deptId?: number | null
  userId?: number | null
  location: string | null
  remark: string | null
}

export interface AssetMove {
  id: number
  moveType: AssetMoveType
  moveDate: string
  fromDeptName?: string | null
  toDeptName?: string | null
  fromUserName?: string | null
  toUserName?: string | null
  fromLocation?: string | null
  toLocation?: string | null
  remark?: string | null
  createByName?: string | null
  createTime?: string | null
}

export interface AssetDepreciationLine extends VoucherLink {
  id: number
  period: Period
  assetCode: string
  assetName: string
  deptName?: string | null
  amount: number
}

export const listAssets = (query: AssetQuery) =>
  apiClient.get<PageResult<FixedAsset>>('/fin/asset', { params: query })

export const getAsset = (id: number) => apiClient.get<FixedAsset>(`/fin/asset/${id}`)

export const createAsset = (body: AssetPayload) => apiClient.post('/fin/asset', body)

export const updateAsset = (id: number, body: AssetPayload) => apiClient.put(`/fin/asset/${id}`, body)

/**
 * Accepts one id or several, so a selection goes out as a single request.
 */
export const deleteAssets = (ids: number | number[]) => apiClient.delete(`/fin/asset/${idPath(ids)}`)

export const disposeAsset = (id: number, body: AssetDisposalPayload) =>
  apiClient.post(`/fin/asset/${id}/dispose`, body)

export const moveAsset = (id: number, body: AssetMovePayload) => apiClient.post(`/fin/asset/${id}/move`, body)

export const listAssetMoves = (id: number) => apiClient.get<AssetMove[]>(`/fin/asset/${id}/moves`)

export const listAssetDepreciation = (query: PageQuery & { period?: Period }) =>
  apiClient.get<PageResult<AssetDepreciationLine>>('/fin/asset/depreciation', { params: query })

/** Answers the number of assets depreciated. */
export const runAssetDepreciation = (period: Period) =>
  apiClient.post<number>(`/fin/asset/depreciation/${period}`)

/**
 * Covers the whole period, as the path has no asset id to narrow it.
 */
export const deleteAssetDepreciation = (period: Period) =>
  apiClient.delete(`/fin/asset/depreciation/${period}`)
