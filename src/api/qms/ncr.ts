/*
 * Records nonconforming goods and what is decided about them. NcrPayload describes the finding,
 * and reviewNcr adds the decision afterwards, which is why disposition, responsibility and opinion
 * are optional in Ncr but required in NcrReview. Cancelling and deleting are separate calls.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { NcrDisposition, NcrSource, NcrStatus } from '@/enums'

export interface NcrPayload {
  source: NcrSource
  materialId: number
  qty: number
  /**
   * Clients send the work order's number; its id, woId, appears only in what is read back.
   */
  woNo: string | null
  batchNo: string | null
  supplierId: number | null
  /** Dictionary mes_defect_type */
  defectType: string | null
  description: string
}

/** A nonconformance report. */
export interface Ncr extends NcrPayload {
  id: number
  ncrNo: string
  /** The inspection that raised it, and that inspection's receipt or work order. */
  inspNo: string | null
  sourceNo: string | null
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
  woId: number | null
  supplierName?: string | null
  status: NcrStatus
  /**
   * Missing or null as long as there is no decision, so don't use it to look up a label without a
   * check.
   */
  disposition?: NcrDisposition | null
  /** Dictionary qms_responsibility */
  responsibility?: string | null
  reviewOpinion?: string | null
  resultNote?: string | null
  reworkWoNo?: string | null
  doneTime?: string | null
  flowInstanceId?: number | null
  createBy: number
  createByName: string
  createTime: string
}

export interface NcrReview {
  disposition: NcrDisposition
  responsibility: string
  reviewOpinion: string
  /** Where reworked goods are received. */
  reworkWarehouseId?: number
}

export interface NcrQuery extends PageQuery {
  status?: NcrStatus
  keyword?: string
}

export const listNcrs = (query: NcrQuery) => apiClient.get<PageResult<Ncr>>('/qms/ncr', { params: query })

export const getNcr = (id: number) => apiClient.get<Ncr>(`/qms/ncr/${id}`)

/**
 * The answer isn't typed. A caller that needs the new report's id has to get it from a list.
 */
export const createNcr = (body: NcrPayload) => apiClient.post('/qms/ncr', body)

/** Answers whether the disposition waits for approval. */
export const reviewNcr = (id: number, body: NcrReview) =>
  apiClient.post<boolean>(`/qms/ncr/${id}/review`, body)

export const cancelNcr = (id: number) => apiClient.post(`/qms/ncr/${id}/cancel`)

export const deleteNcr = (id: number) => apiClient.delete(`/qms/ncr/${id}`)
