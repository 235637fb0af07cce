/*
 * Runs performance appraisals: a plan with its indicators is created and started for some
 * departments, which makes one appraisal after another to be scored. Each appraisal is scored by
 * its employee and by a reviewer, and the plan can then be finished. Plans and appraisals have ids
 * of their own, and each function takes the one its path names.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { AppraisalStatus, PerfPeriodType, PerfStatus } from '@/enums'

export interface PerfIndicator {
  name: string
  /** Percent. */
  weight?: number
  description: string | null
}

export interface PerfPlanPayload {
  name: string
  periodType: PerfPeriodType
  startDate: string
  endDate: string
  /** The month YYYYMM whose payroll pays the bonus; null for none. */
  payPeriod: number | null
  remark: string | null
  indicators: PerfIndicator[]
}

/**
 * `indicators` is omitted and declared again because an interface can't make an inherited required
 * property optional. A plan that has been read also has an id for each indicator.
 */
export interface PerfPlan extends Omit<PerfPlanPayload, 'indicators'> {
  id: number
  status: PerfStatus
  /** Not in lists. */
  indicators?: (PerfIndicator & { id: number })[]
  doneCount: number | null
  total: number | null
  createByName: string
}

export interface PerfPlanQuery {
  keyword?: string
  status?: PerfStatus
}

export interface GradeCount {
  grade: string
  count: number
}

/**
 * One indicator within an appraisal, with the employee's mark and the reviewer's side by side.
 * Either is null until it is given.
 */
export interface AppraisalScore {
  indicatorId: number
  indicatorName: string
  description: string | null
  weight: number
  selfScore: number | null
  score: number | null
}

export interface Appraisal {
  id: number
  planId: number
  planName: string
  planStatus: PerfStatus
  employeeUserId: number | null
  employeeName: string
  empNo: string
  deptName: string | null
  reviewerId: number | null
  reviewerName: string | null
  selfScore: number | null
  score: number | null
  grade: string | null
  status: AppraisalStatus
  selfComment: string | null
  reviewComment: string | null
  scores?: AppraisalScore[]
}

/**
 * The plan is required, so a list of appraisals stays within one plan; status and keyword narrow
 * it further.
 */
export interface AppraisalQuery {
  planId: number
  status?: AppraisalStatus
  keyword?: string
}

/**
 * Used for the self-assessment and the review alike. Scores are matched by `indicatorId`, which
 * comes from the appraisal's `scores`, and the function called decides whose scores they are.
 */
export interface ScoresPayload {
  scores: { indicatorId: number; score: number }[]
  comment: string | null
}

export const listPerfPlans = (params: PerfPlanQuery & PageQuery) =>
  apiClient.get<PageResult<PerfPlan>>('/hr/perf', { params })

export const getPerfPlan = (id: number) => apiClient.get<PerfPlan>(`/hr/perf/${id}`)

export const getPerfGrades = (id: number) => apiClient.get<GradeCount[]>(`/hr/perf/${id}/grades`)

export const createPerfPlan = (body: PerfPlanPayload) => apiClient.post<number>('/hr/perf', body)

export const updatePerfPlan = (id: number, body: PerfPlanPayload) => apiClient.put(`/hr/perf/${id}`, body)

export const deletePerfPlan = (id: number) => apiClient.delete(`/hr/perf/${id}`)

/** No departments mean everybody. Answers the number of appraisals made. */
export const startPerfPlan = (id: number, deptIds: number[]) =>
  apiClient.post<number>(`/hr/perf/${id}/start`, { deptIds })

export const finishPerfPlan = (id: number) => apiClient.post(`/hr/perf/${id}/finish`)

export const listAppraisals = (params: AppraisalQuery & PageQuery) =>
  apiClient.get<PageResult<Appraisal>>('/hr/perf/appraisal', { params })

export const getAppraisal = (id: number) => apiClient.get<Appraisal>(`/hr/perf/appraisal/${id}`)

/**
 * Sends the employee's own scores, on the self-service path. `reviewAppraisal` takes the same body
 * for the reviewer.
 */
export const submitSelfAppraisal = (id: number, body: ScoresPayload) =>
  apiClient.post(`/hr/self/appraisal/${id}/self`, body)

export const reviewAppraisal = (id: number, body: ScoresPayload) =>
  apiClient.post(`/hr/perf/appraisal/${id}/review`, body)

/**
 * Takes the id of a single appraisal, not of the plan.
 */
export const reopenAppraisal = (id: number) => apiClient.post(`/hr/perf/appraisal/${id}/reopen`)
