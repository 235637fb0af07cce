/*
 * Manages corrective actions from creation through their steps to verification. createCapa and
 * updateCapa write the head only; the steps come with getCapa and are saved one at a time through
 * updateCapaStep. submitCapa carries no data and verifyCapa records whether the action was
 * effective, with its result.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { CapaSource, CapaStatus } from '@/enums'

export interface CapaPayload {
  source: CapaSource
  ncrId: number | null
  title: string
  description: string | null
  ownerId: number
  dueDate: string
}

/** A corrective and preventive action, worked in the eight disciplines. */
export interface Capa extends CapaPayload {
  id: number
  capaNo: string
  ncrNo?: string | null
  ownerName: string
  status: CapaStatus
  /** In lists only. */
  doneSteps?: number
  verifyResult?: string | null
  verifiedByName?: string | null
  verifyTime?: string | null
  createBy: number
  createByName: string
  createTime: string
}

export interface CapaStep {
  id: number
  /** D1 to D8 */
  step: string
  content: string | null
  ownerId: number | null
  ownerName?: string | null
  /**
   * A number when read but a boolean in CapaStepPayload, so convert it when a form is filled from
   * a step.
   */
  done: number
  /**
   * Not part of CapaStepPayload: a client can read the date but has no field to send it.
   */
  doneDate: string | null
}

export interface CapaDetail extends Capa {
  steps: CapaStep[]
}

export interface CapaStepPayload {
  content: string
  ownerId: number | null
  done: boolean
}

/**
 * The result text is required whether or not the action proved effective.
 */
export interface CapaVerification {
  effective: boolean
  verifyResult: string
}

export interface CapaQuery extends PageQuery {
  status?: CapaStatus
  keyword?: string
  /** Not closed although its day has passed. */
  overdue?: boolean
}

export const listCapas = (query: CapaQuery) => apiClient.get<PageResult<Capa>>('/qms/capa', { params: query })

export const getCapa = (id: number) => apiClient.get<CapaDetail>(`/qms/capa/${id}`)

export const createCapa = (body: CapaPayload) => apiClient.post('/qms/capa', body)

export const updateCapa = (id: number, body: CapaPayload) => apiClient.put(`/qms/capa/${id}`, body)

/**
 * stepId is the numeric id of the CapaStep, not its D1 to D8 label, and id is that of the action
 * it belongs to.
 */
export const updateCapaStep = (id: number, stepId: number, body: CapaStepPayload) =>
  apiClient.put(`/qms/capa/${id}/steps/${stepId}`, body)

export const submitCapa = (id: number) => apiClient.post(`/qms/capa/${id}/submit`)

export const verifyCapa = (id: number, body: CapaVerification) =>
  apiClient.post(`/qms/capa/${id}/verify`, body)

export const deleteCapa = (id: number) => apiClient.delete(`/qms/capa/${id}`)
