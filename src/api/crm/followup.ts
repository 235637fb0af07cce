/*
 * Calls that page through, record and delete follow-ups on customers, leads and opportunities. A
 * follow-up points at its subject by targetType and targetId together. There is no update call
 * here, so correcting one means deleting it and recording it again.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'

export type FollowupTargetType = 'CUSTOMER' | 'LEAD' | 'OPPORTUNITY'

export interface FollowupPayload {
  targetType: FollowupTargetType
  /**
   * Read together with targetType: the id alone doesn't tell a lead from an opportunity.
   */
  targetId: number
  /** Dictionary crm_follow_method */
  method: string
  followTime: string
  content: string
  nextTime?: string | null
  nextPlan?: string | null
}

export interface Followup extends FollowupPayload {
  id: number
  targetName: string
  customerName?: string | null
  createBy: number
  createByName: string
}

export interface FollowupQuery extends PageQuery {
  customerId?: number
  targetType?: FollowupTargetType
  targetId?: number
  method?: string
  mine?: boolean
  beginDate?: string
  endDate?: string
}

export const listFollowups = (query: FollowupQuery) =>
  apiClient.get<PageResult<Followup>>('/crm/followup', { params: query })

export const createFollowup = (body: FollowupPayload) => apiClient.post('/crm/followup', body)

export const deleteFollowup = (id: number) => apiClient.delete(`/crm/followup/${id}`)
