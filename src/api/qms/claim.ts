/*
 * Handles quality claims against suppliers, from a draft payload to confirming, cancelling or
 * deleting. A claim may refer to a nonconformance report through ncrId, or stand alone with null.
 * The supplier portal builds its own narrower view from QualityClaim, so renaming a field here
 * also affects that type.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { QualityClaimStatus } from '@/enums'

export interface QualityClaimPayload {
  supplierId: number
  ncrId: number | null
  claimDate: string
  amount: number
  reason: string
}

export interface QualityClaim extends QualityClaimPayload {
  id: number
  claimNo: string
  supplierName: string
  ncrNo?: string | null
  status: QualityClaimStatus
  /** The red payable that confirming has raised. */
  billNo?: string | null
}

export interface QualityClaimQuery extends PageQuery {
  status?: QualityClaimStatus
  supplierId?: number | null
  keyword?: string
}

export const listQualityClaims = (query: QualityClaimQuery) =>
  apiClient.get<PageResult<QualityClaim>>('/qms/claim', { params: query })

export const getQualityClaim = (id: number) => apiClient.get<QualityClaim>(`/qms/claim/${id}`)

export const createQualityClaim = (body: QualityClaimPayload) => apiClient.post('/qms/claim', body)

export const updateQualityClaim = (id: number, body: QualityClaimPayload) =>
  apiClient.put(`/qms/claim/${id}`, body)

/**
 * Sends no body, so it acts on the claim as stored. Edits still open in a form must go through
 * updateQualityClaim first.
 */
export const confirmQualityClaim = (id: number) => apiClient.post(`/qms/claim/${id}/confirm`)

export const cancelQualityClaim = (id: number) => apiClient.post(`/qms/claim/${id}/cancel`)

export const deleteQualityClaim = (id: number) => apiClient.delete(`/qms/claim/${id}`)
