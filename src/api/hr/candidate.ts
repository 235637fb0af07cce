/*
 * Follows a job candidate from entry through interviews to an offer, a rejection or a hire. The
 * payload holds the personal details, and the record adds the stage and the state of the
 * interviews. The stage is not part of the payload, so saving a candidate does not send one;
 * offer, reject and hire are requests of their own. Interviews are listed and created under their
 * candidate.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { CandidateStage, InterviewMethod, InterviewResult } from '@/enums'

export interface CandidatePayload {
  recruitId: number | null
  name: string
  gender: 'M' | 'F' | null
  phone: string | null
  email: string | null
  education: string | null
  school: string | null
  workYears: number | null
  source: string | null
  expectedSalary: number | null
  resume: string | null
  remark: string | null
}

export interface Candidate extends CandidatePayload {
  id: number
  recruitTitle: string
  recruitNo: string
  stage: CandidateStage
  interviewCount: number
  lastResult: InterviewResult | null
  /** Once hired. */
  empNo: string | null
  createTime: string
}

export interface CandidateQuery {
  recruitId?: number
  stage?: string
  keyword?: string
}

export interface InterviewPayload {
  interviewTime: string
  method: InterviewMethod
  /**
   * Can be a number or a string, so convert before comparing: '12' === 12 is false.
   */
  interviewerId: number | string | null
  result: InterviewResult
  score: number | null
  feedback: string | null
}

/**
 * The round comes with the record and is not something the payload can set.
 */
export interface Interview extends InterviewPayload {
  id: number
  round: number
  interviewerName: string | null
}

export interface HirePayload {
  empNo: string
  entryDate: string
  /** Null for that of the requisition. */
  positionId: number | null
  empType: string
  regularDate: string | null
  /** Makes the salary profile, too. */
  baseSalary: number | null
  /**
   * Required here, although a candidate's phone may be null, so a hire needs one filled in first.
   */
  phone: string
}

export const listCandidates = (params: CandidateQuery & PageQuery) =>
  apiClient.get<PageResult<Candidate>>('/hr/candidate', { params })

export const getCandidate = (id: number) => apiClient.get<Candidate>(`/hr/candidate/${id}`)

export const createCandidate = (body: CandidatePayload) => apiClient.post<number>('/hr/candidate', body)

export const updateCandidate = (id: number, body: CandidatePayload) =>
  apiClient.put(`/hr/candidate/${id}`, body)

export const deleteCandidates = (ids: number | number[]) => apiClient.delete(`/hr/candidate/${idPath(ids)}`)

export const listInterviews = (candidateId: number) =>
  apiClient.get<Interview[]>(`/hr/candidate/${candidateId}/interviews`)

export const createInterview = (candidateId: number, body: InterviewPayload) =>
  apiClient.post(`/hr/candidate/${candidateId}/interview`, body)

/**
 * Takes the interview's own id, unlike the list and create calls, which take the candidate's. Both
 * are numbers, so a swap still compiles.
 */
export const updateInterview = (id: number, body: InterviewPayload) =>
  apiClient.put(`/hr/interview/${id}`, body)

export const offerCandidate = (id: number) => apiClient.post(`/hr/candidate/${id}/offer`)

/**
 * The reason is a required argument, but the type lets an empty string through.
 */
export const rejectCandidate = (id: number, reason: string) =>
  apiClient.post(`/hr/candidate/${id}/reject`, { reason })

export const hireCandidate = (id: number, body: HirePayload) =>
  apiClient.post(`/hr/candidate/${id}/hire`, body)
