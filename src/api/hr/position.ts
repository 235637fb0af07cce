/*
 * Maintains the positions that employees can hold, and offers a short list for choosing one. The
 * payload holds what a user edits; the id, status and employee count appear only on the record.
 */
import { apiClient, idPath, type PageQuery, type PageResult, type Switchable } from '@/api/client'

export interface PositionPayload {
  code: string
  name: string
  category?: string | null
  grade: string
  sort: number
  /** Null for no limit. */
  headcount: number | null
  remark: string
}

export interface Position extends PositionPayload {
  id: number
  status: number
  employeeCount: number
}

/**
 * Picked from `Position`, so the shared fields can't drift apart.
 */
export type PositionOption = Pick<Position, 'id' | 'name' | 'grade'> & Switchable

export interface PositionQuery {
  keyword?: string
  category?: string
  status?: number
}

export const listPositions = (params: PositionQuery & PageQuery) =>
  apiClient.get<PageResult<Position>>('/hr/position', { params })

export const listPositionOptions = () => apiClient.get<PositionOption[]>('/hr/position/options')

export const createPosition = (body: PositionPayload) => apiClient.post<number>('/hr/position', body)

export const updatePosition = (id: number, body: PositionPayload) => apiClient.put(`/hr/position/${id}`, body)

/**
 * Status has a call of its own because the payload for create and update doesn't contain it.
 */
export const setPositionStatus = (id: number, status: number) =>
  apiClient.put(`/hr/position/${id}/status`, { status })

/**
 * One id or several, sent as one request.
 */
export const deletePositions = (ids: number | number[]) => apiClient.delete(`/hr/position/${idPath(ids)}`)
