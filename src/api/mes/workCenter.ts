/*
 * Describes work centers and wraps the requests that list, read, create, edit, switch and delete
 * them. WorkCenterPayload is the part a user edits; the server's id and status join it in
 * WorkCenter, which both the list and the single read answer with.
 */
import { apiClient, idPath, type PageQuery, type PageResult, type Switchable } from '@/api/client'

export interface WorkCenterPayload {
  code: string
  name: string
  /** Money per hour. */
  laborRate: number
  overheadRate: number
  dailyHours: number
  /** How many people or machines work side by side. */
  resources: number
  /** 1 = Monday to 7 = Sunday, ascending and joined by commas. */
  workDays: string
  remark?: string | null
}

export interface WorkCenter extends WorkCenterPayload {
  id: number
  status: number
}

/**
 * Picks only what a selection list needs, so rates and working days must come from getWorkCenter.
 */
export type WorkCenterOption = Pick<WorkCenter, 'id' | 'code' | 'name'> & Switchable

export const listWorkCenters = (query: PageQuery & { keyword?: string; status?: number }) =>
  apiClient.get<PageResult<WorkCenter>>('/mes/work-center', { params: query })

export const getWorkCenter = (id: number) => apiClient.get<WorkCenter>(`/mes/work-center/${id}`)

/**
 * The answer may be null, so a caller needs a path for having no reference rate.
 */
export const getLaborRateReference = () =>
  apiClient.get<number | null>('/mes/work-center/labor-rate-reference')

export const createWorkCenter = (body: WorkCenterPayload) => apiClient.post('/mes/work-center', body)

export const updateWorkCenter = (id: number, body: WorkCenterPayload) =>
  apiClient.put(`/mes/work-center/${id}`, body)

/**
 * Status travels alone because WorkCenterPayload has no such field; saving the form leaves it out.
 */
export const updateWorkCenterStatus = (id: number, status: number) =>
  apiClient.put(`/mes/work-center/${id}/status`, { status })

export const deleteWorkCenters = (ids: number | number[]) =>
  apiClient.delete(`/mes/work-center/${idPath(ids)}`)

export const listWorkCenterOptions = () => apiClient.get<WorkCenterOption[]>('/mes/work-center/options')
