/*
 * Fetches the figures for CRM analysis, one parameterless GET per report. Nothing is calculated,
 * sorted or filled in here: the rows and rates are handed on as the client returns them. The
 * overview and RFM reports are single objects whose fields may be absent, while the others are
 * arrays of rows.
 */
import { apiClient } from '@/api/client'
import type { OpportunityStage } from '@/enums'

/**
 * A null rate or satisfaction is distinct from 0 and has to be handled before formatting. As
 * winRate is in percent, 25 means a quarter, not 0.25.
 */
export interface CrmOverview {
  newCustomers: number
  ownedCustomers: number
  poolCustomers: number
  newLeads: number
  convertedLeads: number
  pipeline: number
  openOpps: number
  weightedPipeline: number
  wonAmount: number
  wonCount: number
  /** In percent. */
  winRate: number | null
  wonTotal: number
  lostTotal: number
  openTickets: number
  overdueTickets: number
  satisfaction: number | null
  customerStages: { stage: string; count: number }[]
}

/**
 * The stage is typed by the OpportunityStage enum, unlike the plain string in customerStages, so
 * the two kinds of stage should not share a lookup.
 */
export interface CrmFunnelRow {
  stage: OpportunityStage
  count: number
  amount: number
  reached: number
  /** In percent. */
  conversion: number | null
}

export interface CrmRfmRow {
  customerId: number
  code: string
  name: string
  ownerName?: string | null
  recency: number
  frequency: number
  monetary: number
  /** Better than the average in recency, frequency and amount. */
  recent: boolean
  frequent: boolean
  valuable: boolean
  /** The segment's Chinese name. */
  segment: string
}

/**
 * Each row names its segment with the same field as the totals in segments, which lets a list of
 * customers be matched to a segment's count and amount.
 */
export interface CrmRfm {
  segments: { segment: string; count: number; amount: number }[]
  rows: CrmRfmRow[]
  avgRecency: number
  avgFrequency: number
  avgMonetary: number
}

export interface CrmTrendRow {
  period: number
  sales: number
  wonAmount: number
}

export interface CrmSourceRow {
  source: string
  leads: number
  converted: number
  opps: number
  wonAmount: number
}

export interface CrmOwnerRow {
  userId: number
  name: string
  customers: number
  openOpps: number
  pipeline: number
  wonCount: number
  wonAmount: number
  followups: number
}

export interface CrmIndustryRow {
  /** Dictionary crm_industry, or UNKNOWN. */
  industry: string
  sales: number
  customers: number
}

/**
 * With avgMinutes or satisfaction null there is no number to show; treating null as 0 would read
 * as an instant or worst result.
 */
export interface CrmTicketStatsRow {
  type: string
  count: number
  open: number
  avgMinutes: number | null
  onTime: number
  resolved: number
  satisfaction: number | null
}

/**
 * Partial makes every field possibly undefined, so callers need defaults, for lists such as
 * customerStages as well as for numbers.
 */
export const getCrmOverview = () => apiClient.get<Partial<CrmOverview>>('/crm/analysis/overview')

export const getCrmFunnel = () => apiClient.get<CrmFunnelRow[]>('/crm/analysis/funnel')

/**
 * Partial reaches only the top level: rows may be absent, but a row that is present is typed as
 * complete.
 */
export const getCrmRfm = () => apiClient.get<Partial<CrmRfm>>('/crm/analysis/rfm')

export const getCrmTrend = () => apiClient.get<CrmTrendRow[]>('/crm/analysis/trend')

export const getCrmSources = () => apiClient.get<CrmSourceRow[]>('/crm/analysis/sources')

/** Best first. */
export const getCrmOwners = () => apiClient.get<CrmOwnerRow[]>('/crm/analysis/owners')

export const getCrmIndustries = () => apiClient.get<CrmIndustryRow[]>('/crm/analysis/industries')

export const getCrmTicketStats = () => apiClient.get<CrmTicketStatsRow[]>('/crm/analysis/tickets')
