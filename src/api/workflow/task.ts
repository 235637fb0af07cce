/*
 * Reads the signed-in user's approval lists a page at a time and sends decisions on single tasks.
 * The to-do and done lists share one row type, so what exists only after handling is optional
 * there. Copied requests have a row type of their own, keyed by `id` instead of `taskId`. The
 * decisions post to sub-paths of one task address, and nothing here updates a list that was loaded
 * before.
 */
import type { WorkflowStatus } from '@/enums'
import { apiClient, type PageQuery, type PageResult } from '../client'

/** A row of the to-do and the done lists. */
export interface ApprovalTask {
  taskId: string
  processInstanceId: string
  processName: string
  documentNo?: string | null
  taskName?: string | null
  nodeName?: string | null
  startUserName?: string | null
  startTime?: string | null
  /** When the task arrived. */
  createTime: string
  endTime?: string | null
  /** A value of the dictionary wf_task_action, once handled. */
  action?: string | null
  /** The request's. */
  status?: WorkflowStatus | null
}

/** A request that was copied to the signed-in user. */
export interface ApprovalCopy {
  id: string
  processInstanceId: string
  processName: string
  documentNo?: string | null
  nodeName?: string | null
  startUserName?: string | null
  status?: WorkflowStatus | null
  createTime: string
}

export interface TaskQuery extends PageQuery {
  name?: string
}

/**
 * Encoded because the id is a free string inside a path: `a/b` becomes `a%2Fb` and stays one
 * segment.
 */
const taskPath = (id: string) => `/workflow/task/${encodeURIComponent(id)}`

export const listTodoTasks = (params: TaskQuery) =>
  apiClient.get<PageResult<ApprovalTask>>('/workflow/task/todo', { params })

export const listDoneTasks = (params: TaskQuery) =>
  apiClient.get<PageResult<ApprovalTask>>('/workflow/task/done', { params })

export const listCopiedApprovals = (params: TaskQuery) =>
  apiClient.get<PageResult<ApprovalCopy>>('/workflow/copy', { params })

export const approveTask = (id: string, comment?: string) =>
  apiClient.post(`${taskPath(id)}/approve`, { comment })

export const rejectTask = (id: string, comment?: string) =>
  apiClient.post(`${taskPath(id)}/reject`, { comment })

export const transferTask = (id: string, userId: number | string, comment?: string) =>
  apiClient.post(`${taskPath(id)}/transfer`, { userId, comment })
