import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { TrainingStatus } from '@/enums'

export interface TrainingPayload {
  title: string
  category: string | null
  trainer: string | null
  startDate: string
  endDate: string
  hours: number | null
  location: string | null
  cost: number | null
  content: string | null
}

export interface Training extends TrainingPayload {
  id: number
  status: TrainingStatus
  traineeCount: number
  attendedCount: number
  passedCount: number
}

export interface TrainingQuery {
  keyword?: string
  category?: string
  status?: TrainingStatus
  year?: number
}

export interface TrainingResult {
  id: number
  /** 1 or 0. */
  attended: number
  score: number | null
  /** 1 or 0; null while it isn't judged. */
  passed: number | null
  feedback: string | null
}

export interface TrainingRecord extends TrainingResult {
  employeeName: string
  empNo: string
  deptName: string | null
}

/** A training that an employee was enrolled in. */
export interface TrainingHistoryEntry
  extends TrainingResult, Pick<Training, 'category' | 'startDate' | 'hours' | 'status'> {
  trainingTitle: string
}

export const listTrainings = (params: TrainingQuery & PageQuery) =>
  apiClient.get<PageResult<Training>>('/hr/training', { params })

export const getTraining = (id: number) => apiClient.get<Training>(`/hr/training/${id}`)

export const listTrainingRecords = (id: number) =>
  apiClient.get<TrainingRecord[]>(`/hr/training/${id}/records`)

export const createTraining = (body: TrainingPayload) => apiClient.post<number>('/hr/training', body)

export const updateTraining = (id: number, body: TrainingPayload) => apiClient.put(`/hr/training/${id}`, body)

export const deleteTrainings = (ids: number | number[]) => apiClient.delete(`/hr/training/${idPath(ids)}`)

export const setTrainingStatus = (id: number, status: TrainingStatus) =>
  apiClient.put(`/hr/training/${id}/status`, { status })

/** Answers how many of them weren't enrolled yet. */
export const addTrainees = (id: number, employeeIds: number[]) =>
  apiClient.post<number>(`/hr/training/${id}/trainees`, employeeIds)

export const removeTrainees = (id: number, recordIds: number | number[]) =>
  apiClient.delete(`/hr/training/${id}/trainees/${idPath(recordIds)}`)

export const saveTrainingRecords = (id: number, items: TrainingResult[]) =>
  apiClient.put(`/hr/training/${id}/records`, { items })
