import type { AiReportPeriod, AiReportStatus } from '@/enums'
import { apiClient, type PageQuery, type PageResult } from '../client'

export interface AiReport {
  id: number
  title: string
  periodType: AiReportPeriod
  periodStart: string
  periodEnd: string
  /** The server made it by itself. */
  auto: boolean
  userName?: string | null
  sourceLabels: string[]
  status: AiReportStatus
  error?: string | null
  promptTokens?: number | null
  completionTokens?: number | null
  createTime?: string | null
  /** Markdown; only in the single report. */
  content?: string | null
}

export interface AiReportSource {
  key: string
  label: string
  /** False where the user's data scope limits it. */
  allData: boolean
}

export interface AiReportRequest {
  periodType: AiReportPeriod
  /** A day of the week, or the first of the month. */
  date: string
}

export interface AiAlertAnalysis {
  content: string
  sourceLabels: string[]
}

export const listAiReports = (params: PageQuery & { periodType?: AiReportPeriod }) =>
  apiClient.get<PageResult<AiReport>>('/ai/report', { params })
export const listAiReportSources = () => apiClient.get<AiReportSource[]>('/ai/report/sources')
export const getAiReport = (id: number) => apiClient.get<AiReport>(`/ai/report/${id}`)
export const getAiReportSnapshot = (id: number) => apiClient.get(`/ai/report/${id}/snapshot`)
/** Answers the id of the report, which is still being written then. */
export const generateAiReport = (body: AiReportRequest) =>
  apiClient.post<number>('/ai/report', body, { timeout: 60_000 })
export const deleteAiReport = (id: number) => apiClient.delete(`/ai/report/${id}`)
export const analyzeAlertRule = (ruleId: number) =>
  apiClient.post<AiAlertAnalysis>(`/ai/report/alerts/${ruleId}/analysis`, undefined, { timeout: 150_000 })
