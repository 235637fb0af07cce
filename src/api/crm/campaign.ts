/*
 * Lists, reads, creates, updates and deletes CRM campaigns. The editable fields form the payload,
 * and a stored campaign adds its id and result figures to them. Create and update declare no
 * response type, so read the campaign again for its current state.
 */
import { apiClient, idPath, type PageQuery, type PageResult, type Switchable } from '@/api/client'
import type { CampaignStatus } from '@/enums'

/**
 * Nullable fields are still required keys: an empty budget is passed as null, not left out.
 */
export interface CampaignPayload {
  name: string
  /** Dictionary crm_campaign_type */
  type: string
  status: CampaignStatus
  startDate: string
  endDate: string
  budget: number | null
  actualCost: number | null
  targetLeads: number | null
  ownerId: number | null
  description: string | null
}

export interface Campaign extends CampaignPayload {
  id: number
  ownerName?: string | null
  leadCount: number
  convertedCount: number
  oppCount: number
  wonAmount: number
  orderAmount: number
  receivedAmount: number
}

export type CampaignOption = Pick<Campaign, 'id' | 'name'> & Switchable

export interface CampaignQuery extends PageQuery {
  keyword?: string
  type?: string
  status?: CampaignStatus
}

export const listCampaigns = (query: CampaignQuery) =>
  apiClient.get<PageResult<Campaign>>('/crm/campaign', { params: query })

export const listCampaignOptions = () => apiClient.get<CampaignOption[]>('/crm/campaign/options')

export const getCampaign = (id: number) => apiClient.get<Campaign>(`/crm/campaign/${id}`)

export const createCampaign = (body: CampaignPayload) => apiClient.post('/crm/campaign', body)

/**
 * Takes the full payload, not a patch of the changed fields.
 */
export const updateCampaign = (id: number, body: CampaignPayload) =>
  apiClient.put(`/crm/campaign/${id}`, body)

/**
 * Takes one id or several; idPath turns either into the path segment.
 */
export const deleteCampaigns = (ids: number | number[]) => apiClient.delete(`/crm/campaign/${idPath(ids)}`)
