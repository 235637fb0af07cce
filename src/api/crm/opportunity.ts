/*
 * Calls for opportunities, their material lines, their stage history and the order made from one.
 * OpportunityHead holds what is both sent and read back; the payload adds bare lines, and the row
 * adds the number, the names and the outcome. The paged list answers rows without items, so a form
 * that edits an opportunity has to load it with getOpportunity first.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { OpportunityStage } from '@/enums'

interface OpportunityHead {
  name: string
  customerId: number
  contactId: number | null
  amount: number | null
  /**
   * Sent with create and update too, but those bodies have no lostReason; changeOpportunityStage
   * is the call that carries one.
   */
  stage: OpportunityStage
  /** In percent. */
  probability: number | null
  expectedDate: string | null
  /** Dictionary crm_source */
  source: string | null
  campaignId: number | null
  /** Null makes the sender the owner. */
  ownerId: number | null
  remark: string | null
}

export interface OpportunityItemPayload {
  materialId: number
  qty: number
  /** Tax included. */
  price: number
  taxRate: number
}

export interface OpportunityPayload extends OpportunityHead {
  /**
   * These lines carry no id, so an update can't say which stored line one stands for; send the
   * whole set, not just the changed ones.
   */
  items: OpportunityItemPayload[]
}

export interface OpportunityRow extends OpportunityHead {
  id: number
  oppNo: string
  customerName: string
  contactName?: string | null
  campaignName?: string | null
  ownerName?: string | null
  /** The day on which it was won or lost. */
  closeDate?: string | null
  lostReason?: string | null
  salesOrderId?: number | null
  salesOrderNo?: string | null
  createByName?: string | null
  createTime: string
}

export interface OpportunityItem extends OpportunityItemPayload {
  id: number
  materialCode: string
  materialName: string
  unit?: string | null
  serialEnabled?: number
  amount: number
}

export interface Opportunity extends OpportunityRow {
  items: OpportunityItem[]
}

export interface OpportunityStageChange {
  /**
   * May be missing, so a history view can't count on a stage to come from.
   */
  fromStage?: OpportunityStage | null
  toStage: OpportunityStage
  userName?: string | null
  createTime: string
}

export interface OpportunityQuery extends PageQuery {
  keyword?: string
  /**
   * Coarser than stage and a filter of its own: both can be sent together.
   */
  status?: 'OPEN' | 'WON' | 'LOST'
  stage?: OpportunityStage
  mine?: boolean
  /** Open after the expected close date. */
  late?: boolean
  customerId?: number | null
}

export const listOpportunities = (query: OpportunityQuery) =>
  apiClient.get<PageResult<OpportunityRow>>('/crm/opportunity', { params: query })

export const getOpportunity = (id: number) => apiClient.get<Opportunity>(`/crm/opportunity/${id}`)

/** Oldest first. */
export const listOpportunityStages = (id: number) =>
  apiClient.get<OpportunityStageChange[]>(`/crm/opportunity/${id}/stages`)

export const createOpportunity = (body: OpportunityPayload) => apiClient.post('/crm/opportunity', body)

export const updateOpportunity = (id: number, body: OpportunityPayload) =>
  apiClient.put(`/crm/opportunity/${id}`, body)

/**
 * lostReason is a required string, even for a stage that isn't a loss.
 */
export const changeOpportunityStage = (id: number, body: { stage: OpportunityStage; lostReason: string }) =>
  apiClient.put(`/crm/opportunity/${id}/stage`, body)

export const deleteOpportunities = (ids: number | number[]) =>
  apiClient.delete(`/crm/opportunity/${idPath(ids)}`)

export const createOrderFromOpportunity = (
  id: number,
  body: { warehouseId?: number | null; deliveryDate?: string | null },
) => apiClient.post(`/crm/opportunity/${id}/order`, body)
