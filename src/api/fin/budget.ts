/*
 * Reads and saves yearly budgets by account and department, and fetches how far they are used.
 * Lines come back with one field per month, but are sent as an array of twelve, so an edit form
 * has to convert between the two shapes. The execution rows point back to a line through budgetId.
 */
import { apiClient, idPath } from '@/api/client'
import type { BudgetControl } from '@/enums'

export type BudgetMonth = `m0${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9}` | `m1${0 | 1 | 2}`

/**
 * To send a line back, collect the month fields in calendar order into BudgetPayload.months, and
 * turn a deptId of 0 into null, which is how the payload writes the whole company.
 */
export interface BudgetLine extends Record<BudgetMonth, number> {
  id: number
  budgetYear: number
  /** 0 = the whole company. */
  deptId: number
  deptName?: string | null
  accountId: number
  accountCode: string
  accountName: string
  total: number
  controlMode?: BudgetControl | null
  remark?: string | null
}

export interface BudgetPayload {
  budgetYear: number
  /** Null for the whole company. */
  deptId: number | null
  accountId: number
  /** Twelve amounts, January first. */
  months: number[]
  controlMode: BudgetControl
  remark?: string | null
}

export interface BudgetExecutionRow {
  budgetId: number
  accountCode: string
  accountName: string
  deptName?: string | null
  /** Twelve amounts each, January first. */
  budgets: number[]
  actuals: number[]
  totalBudget: number
  totalActual: number
  /** In percent. */
  rate: number | null
}

export interface BudgetQuery {
  year: number
  deptId?: number | null
}

export const listBudgets = (query: BudgetQuery) =>
  apiClient.get<BudgetLine[]>('/fin/budget', { params: query })

export const getBudgetExecution = (query: BudgetQuery) =>
  apiClient.get<BudgetExecutionRow[]>('/fin/budget/execution', { params: query })

export const createBudget = (body: BudgetPayload) => apiClient.post('/fin/budget', body)

export const updateBudget = (id: number, body: BudgetPayload) => apiClient.put(`/fin/budget/${id}`, body)

/**
 * Takes one id or a list; idPath turns either into the path segment.
 */
export const deleteBudgets = (ids: number | number[]) => apiClient.delete(`/fin/budget/${idPath(ids)}`)
