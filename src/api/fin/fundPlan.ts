/*
 * Forecasts funds over a number of coming periods and maintains the manual items in that forecast.
 * getFundPlan gives the totals per period, and listFundPlanEntries lists the single amounts within
 * a date range, such as that of one period. Manual items have their own calls to list, create,
 * update and delete them.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { FundFlowDirection, FundPlanGranularity, FundPlanSource } from '@/enums'

export interface FundPlanPeriod {
  label: string
  start?: string | null
  end: string
  /**
   * Sources may be absent from either map, so treat a missing key as zero when building columns.
   */
  inflow: Partial<Record<FundPlanSource, number>>
  outflow: Partial<Record<FundPlanSource, number>>
  totalIn: number
  totalOut: number
  /**
   * The funds left at the end of the period: an opening of 100 with 50 in and 70 out closes at 80.
   */
  closing: number
  shortage: boolean
}

export interface FundPlan {
  /** Today's funds. */
  opening: number
  periods: FundPlanPeriod[]
}

export interface FundPlanEntry {
  dueDate: string
  direction: FundFlowDirection
  source: FundPlanSource
  refNo?: string | null
  /** For a manual item, its description. */
  partnerName?: string | null
  amount: number
}

export interface FundPlanItemPayload {
  direction: FundFlowDirection
  planDate: string
  amount: number
  description: string
}

export interface FundPlanItem extends FundPlanItemPayload {
  id: number
}

export const getFundPlan = (query: { unit: FundPlanGranularity; periods: number }) =>
  apiClient.get<FundPlan>('/fin/fund-plan', { params: query })

/**
 * Takes a period's start and end as from and to; from may be null, just as a period's start may
 * be.
 */
export const listFundPlanEntries = (query: { from?: string | null; to: string }) =>
  apiClient.get<FundPlanEntry[]>('/fin/fund-plan/entries', { params: query })

export const listFundPlanItems = (query: PageQuery & { begin?: string }) =>
  apiClient.get<PageResult<FundPlanItem>>('/fin/fund-plan/items', { params: query })

export const createFundPlanItem = (body: FundPlanItemPayload) => apiClient.post('/fin/fund-plan/items', body)

export const updateFundPlanItem = (id: number, body: FundPlanItemPayload) =>
  apiClient.put(`/fin/fund-plan/items/${id}`, body)

export const deleteFundPlanItems = (ids: number | number[]) =>
  apiClient.delete(`/fin/fund-plan/items/${idPath(ids)}`)
