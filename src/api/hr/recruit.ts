/*
 * Handles requisitions for new staff, from draft through approval to closing. The payload is what
 * a user fills in, and the record adds the number, names, status and progress counts. Status isn't
 * part of the payload: it is changed by the approve, withdraw and close calls.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { RecruitStatus } from '@/enums'

export interface RecruitPayload {
  title: string
  deptId: number | null
  positionId: number | null
  headcount: number
  salaryRange: string | null
  requirement: string | null
  reason: string | null
  /** The day by which the new people should have started. */
  deadline: string | null
}

export interface Recruit extends RecruitPayload {
  id: number
  recruitNo: string
  deptName: string
  positionName: string | null
  status: RecruitStatus
  /**
   * Counted against the payload's `headcount`: with a headcount of 3 and 2 hired, one place is
   * left.
   */
  hiredCount: number
  candidateCount: number
  createByName: string
  flowInstanceId?: number | null
}

/**
 * Just enough to label a choice; fetch the full requisition by `id` for the rest.
 */
export type RecruitOption = Pick<Recruit, 'id' | 'recruitNo' | 'title'>

export interface RecruitQuery {
  keyword?: string
  status?: RecruitStatus
}

export const listRecruits = (params: RecruitQuery & PageQuery) =>
  apiClient.get<PageResult<Recruit>>('/hr/recruit', { params })

/**
 * Returns a plain array without paging, unlike `listRecruits`.
 */
export const listOpenRecruits = () => apiClient.get<RecruitOption[]>('/hr/recruit/open')

export const getRecruit = (id: number) => apiClient.get<Recruit>(`/hr/recruit/${id}`)

export const createRecruit = (body: RecruitPayload) => apiClient.post<number>('/hr/recruit', body)

export const updateRecruit = (id: number, body: RecruitPayload) => apiClient.put(`/hr/recruit/${id}`, body)

/**
 * A single id and a list both work, since `idPath` builds the path segment from either.
 */
export const deleteRecruits = (ids: number | number[]) => apiClient.delete(`/hr/recruit/${idPath(ids)}`)

/** Answers whether the requisition went to approval. */
export const approveRecruit = (id: number) => apiClient.post<boolean | null>(`/hr/recruit/${id}/approve`)

export const withdrawRecruit = (id: number) => apiClient.post(`/hr/recruit/${id}/withdraw`)

export const closeRecruit = (id: number) => apiClient.post(`/hr/recruit/${id}/close`)
