/*
 * Lists, reads, creates, edits and deletes projects, and moves them from one status to another.
 * ProjectForm is what a user fills in; Project adds the names, dates, totals and task counts that
 * come back for display. A status change has its own request because it may have to wait for
 * approval.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { ProjectStatus } from '@/enums'

export interface ProjectForm {
  code: string
  name: string
  /** Dictionary pm_project_type */
  type: string
  /** Null for an internal project. */
  customerId: number | null
  opportunityId: number | null
  salesOrderId: number | null
  /** Null makes the sender the manager. */
  managerId: number | null
  /** Dictionary pm_priority */
  priority: string
  planStart: string | null
  planEnd: string | null
  /** Tax included. */
  contractAmount: number
  /** In percent. */
  taxRate: number
  description: string | null
  /** 1 = costs beyond the budget are controlled. */
  budgetControl: number
}

/**
 * Extends the form, so a loaded project can fill it; the added fields are not part of what
 * updateProject declares.
 */
export interface Project extends ProjectForm {
  id: number
  /**
   * Can still be the old one after changeProjectStatus succeeds, namely when the change went to
   * approval. Read the project again before showing a new status.
   */
  status: ProjectStatus
  customerName?: string | null
  salesOrderNo?: string | null
  managerName?: string | null
  deptName?: string | null
  actualStart?: string | null
  actualEnd?: string | null
  /** In percent. */
  progress: number
  /**
   * The money totals may be absent or null, unlike the task counts, so treat a missing figure as
   * unknown rather than as 0.
   */
  budgetAmount?: number | null
  laborCost?: number | null
  expenseCost?: number | null
  taskCount: number
  doneTaskCount: number
  overdueTaskCount: number
  flowInstanceId?: number | null
  createTime?: string | null
  updateTime?: string | null
}

export type ProjectOption = Pick<Project, 'id' | 'code' | 'name' | 'status'>

export interface ProjectQuery extends PageQuery {
  keyword?: string
  status?: ProjectStatus
  type?: string
  mine?: boolean
  customerId?: number | null
}

export const listProjects = (query: ProjectQuery) =>
  apiClient.get<PageResult<Project>>('/pm/project', { params: query })

/**
 * Answers a plain array without paging. Status is included, so a caller can tell or filter
 * projects by it without loading each one.
 */
export const listProjectOptions = (mine?: boolean) =>
  apiClient.get<ProjectOption[]>('/pm/project/options', { params: { mine } })

export const getProject = (id: number) => apiClient.get<Project>(`/pm/project/${id}`)

export const createProject = (body: ProjectForm) => apiClient.post('/pm/project', body)

export const updateProject = (id: number, body: ProjectForm) => apiClient.put(`/pm/project/${id}`, body)

/** The answer is truthy when the change went to approval instead of being made. */
export const changeProjectStatus = (id: number, status: ProjectStatus) =>
  apiClient.put(`/pm/project/${id}/status`, { status })

/**
 * Accepts one id or several; idPath turns either into the last part of the path.
 */
export const deleteProjects = (ids: number | number[]) => apiClient.delete(`/pm/project/${idPath(ids)}`)
