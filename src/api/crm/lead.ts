/*
 * Calls for the life of a lead, from its entry to its invalidation or its conversion into a
 * customer. Create and update share LeadPayload, which has no status, so an ordinary save doesn't
 * send one; invalidating and converting are posts of their own.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { LeadStatus } from '@/enums'

export interface LeadPayload {
  company: string
  contactName: string | null
  title: string | null
  phone: string | null
  email: string | null
  /** Dictionary crm_source */
  source: string | null
  campaignId: number | null
  /** Dictionary crm_industry */
  industry: string | null
  /** Dictionary scm_region */
  region: string | null
  requirement: string | null
  /** Null makes the sender the owner. */
  ownerId: number | null
}

export interface Lead extends LeadPayload {
  id: number
  leadNo: string
  campaignName?: string | null
  ownerName?: string | null
  status: LeadStatus
  /** Once converted. */
  customerId?: number | null
  customerName?: string | null
  invalidReason?: string | null
  lastFollowTime?: string | null
  createTime: string
}

export interface LeadQuery extends PageQuery {
  keyword?: string
  status?: LeadStatus
  source?: string
  campaignId?: number | null
  mine?: boolean
}

export interface LeadConversion {
  customerCode: string
  createOpportunity: boolean
  /**
   * Required by the type even when createOpportunity is false, so such a caller still has to pass
   * a string.
   */
  opportunityName: string
  amount?: number | null
  expectedDate?: string | null
}

export const listLeads = (query: LeadQuery) => apiClient.get<PageResult<Lead>>('/crm/lead', { params: query })

export const getLead = (id: number) => apiClient.get<Lead>(`/crm/lead/${id}`)

export const createLead = (body: LeadPayload) => apiClient.post('/crm/lead', body)

export const updateLead = (id: number, body: LeadPayload) => apiClient.put(`/crm/lead/${id}`, body)

export const deleteLeads = (ids: number | number[]) => apiClient.delete(`/crm/lead/${idPath(ids)}`)

/**
 * An empty reason goes out as null, not as '', and an undefined one does too, so the body always
 * holds the key.
 */
export const invalidateLead = (id: number, reason?: string | null) =>
  apiClient.post(`/crm/lead/${id}/invalid`, { reason: reason || null })

/**
 * opportunityId may be null or absent, as createOpportunity can be false; rely on customerId alone
 * afterwards.
 */
export const convertLead = (id: number, body: LeadConversion) =>
  apiClient.post<{ customerId: number; opportunityId?: number | null }>(`/crm/lead/${id}/convert`, body)
