/*
 * Lists the scheduled jobs, changes their settings, runs one at once and pages through past runs.
 * JobOutcome is shared by the answer of a manual run and by each log row, so both can be shown the
 * same way.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { JobRunStatus, JobTriggerType } from '@/enums'

export interface JobPayload {
  /** Second, minute, hour, day of the month, month, day of the week. */
  cron: string
  /** "key=value", joined by commas. */
  params: string
  status: number
  remark: string
}

/**
 * Name and jobKey are outside JobPayload, so updateJob can't send a change to them.
 */
export interface ScheduledJob extends JobPayload {
  id: number
  name: string
  jobKey: string
  lastRunTime?: string | null
  lastStatus?: JobRunStatus | null
  lastMessage?: string | null
}

export interface JobOutcome {
  status: JobRunStatus
  message?: string | null
}

export interface JobRunLog extends JobOutcome {
  id: number
  jobKey: string
  triggerType: JobTriggerType
  startTime: string
  costMs: number
}

export const listJobs = () => apiClient.get<ScheduledJob[]>('/monitor/job')

export const updateJob = (id: number, body: JobPayload) => apiClient.put(`/monitor/job/${id}`, body)

export const runJob = (id: number) => apiClient.post<JobOutcome>(`/monitor/job/${id}/run`)

/**
 * Logs are filtered by jobKey, not by the numeric id that updateJob and runJob take. Without a
 * jobKey the query names no job.
 */
export const listJobLogs = (query: PageQuery & { jobKey?: string }) =>
  apiClient.get<PageResult<JobRunLog>>('/monitor/job/logs', { params: query })
