/*
 * Covers a project's costs, its budget and the issue of stock materials to it. Costs are paged and
 * can be entered or deleted under their own path, while budget and material issue belong to the
 * project's path and need its id.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { ApprovalStatus, ProjectCostSource, ProjectCostType } from '@/enums'

export interface ProjectCostPayload {
  projectId: number
  costType: ProjectCostType
  costDate: string
  /** Without tax, like the budgets. */
  amount: number
  description: string | null
}

/**
 * Source and status are missing from the payload, so a manual entry can't set where it comes from
 * or whether it is approved.
 */
export interface ProjectCost extends ProjectCostPayload {
  id: number
  source: ProjectCostSource
  /** The stock issue or the claim behind it. */
  sourceNo?: string | null
  /** An entry without a status counts. */
  status?: ApprovalStatus | null
  createByName?: string | null
}

export interface ProjectCostQuery extends PageQuery {
  projectId?: number | null
  costType?: ProjectCostType
  beginDate?: string
  endDate?: string
}

/**
 * Sets the budget of one cost type against what was spent: an amount of 1000 with an actual of
 * 1200 is 200 over.
 */
export interface ProjectBudgetLine {
  costType: ProjectCostType
  amount: number
  actual: number
}

export interface MaterialIssueItem {
  materialId: number
  locationId: number | null
  batchNo: string | null
  qty: number
  /** Joined by commas. */
  serialNos: string | null
}

export interface MaterialIssueRequest {
  warehouseId: number
  bizDate: string
  remark: string | null
  items: MaterialIssueItem[]
}

export const listProjectCosts = (query: ProjectCostQuery) =>
  apiClient.get<PageResult<ProjectCost>>('/pm/cost', { params: query })

export const createProjectCost = (body: ProjectCostPayload) => apiClient.post('/pm/cost', body)

export const deleteProjectCosts = (ids: number | number[]) => apiClient.delete(`/pm/cost/${idPath(ids)}`)

export const getProjectBudget = (projectId: number) =>
  apiClient.get<ProjectBudgetLine[]>(`/pm/project/${projectId}/budget`)

/**
 * Sends the lines together under "items". Actual is left out of the type because it is a result to
 * be read, not a figure to be planned.
 */
export const saveProjectBudget = (projectId: number, items: Omit<ProjectBudgetLine, 'actual'>[]) =>
  apiClient.put(`/pm/project/${projectId}/budget`, { items })

export const issueProjectMaterial = (projectId: number, body: MaterialIssueRequest) =>
  apiClient.post(`/pm/project/${projectId}/issue`, body)
