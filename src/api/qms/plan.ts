/*
 * Maintains inspection plans and finds the one that suits a lot. PlanHead holds the fields that
 * reading and writing share, including the sampling settings from Sampling, and items are added on
 * top in two shapes. matchInspectionPlan takes type, material and lot size and answers the plan
 * with the sample size and the acceptance numbers.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { InspectionMethod, InspectionType } from '@/enums'
import type { Sampling } from '@/utils/qms/sampling'

export interface InspectionPlanItem {
  id: number
  name: string
  method: InspectionMethod
  standard: string | null
  lowerLimit: number | null
  upperLimit: number | null
  unit: string | null
  /** 1 when a single defect fails the whole lot. */
  critical: number
}

/**
 * A change here reaches both the plans that are read and the payload that is saved.
 */
interface PlanHead extends Sampling {
  name: string
  inspType: InspectionType
  /** A plan has either a material or a category (dictionary wms_material_category). */
  materialId: number | null
  materialCategory: string | null
  status: number
  remark: string | null
}

export interface InspectionPlan extends PlanHead {
  id: number
  materialCode?: string | null
  materialName?: string | null
  /** In lists only. */
  itemCount?: number
}

export interface InspectionPlanDetail extends InspectionPlan {
  items: InspectionPlanItem[]
}

export interface InspectionPlanPayload extends PlanHead {
  /**
   * Items go out without ids, so the payload can't say which stored item a line came from.
   * critical is a boolean here but a number when read: a stored 1 has to become true before
   * saving.
   */
  items: (Omit<InspectionPlanItem, 'id' | 'critical'> & { critical: boolean })[]
}

export interface InspectionPlanQuery extends PageQuery {
  type?: InspectionType
  keyword?: string
}

export interface InspectionLot {
  type: InspectionType
  materialId: number
  lotQty: number
}

/** The plan that applies to a lot, if any, and the sample that it asks for. */
export interface InspectionPlanMatch {
  /**
   * Can be missing even when the match itself isn't null, so reach the items through
   * match?.plan?.items.
   */
  plan?: InspectionPlanDetail | null
  sampleCode?: string | null
  sampleQty: number
  acceptQty: number
  rejectQty?: number | null
}

export const listInspectionPlans = (query: InspectionPlanQuery) =>
  apiClient.get<PageResult<InspectionPlan>>('/qms/plan', { params: query })

export const getInspectionPlan = (id: number) => apiClient.get<InspectionPlanDetail>(`/qms/plan/${id}`)

export const createInspectionPlan = (body: InspectionPlanPayload) => apiClient.post('/qms/plan', body)

export const updateInspectionPlan = (id: number, body: InspectionPlanPayload) =>
  apiClient.put(`/qms/plan/${id}`, body)

/**
 * Accepts one id or several; idPath puts them into the path, which lets a row action and a bulk
 * action share the call.
 */
export const deleteInspectionPlans = (ids: number | number[]) => apiClient.delete(`/qms/plan/${idPath(ids)}`)

/**
 * The lot travels as query parameters, since this only looks up a plan.
 */
export const matchInspectionPlan = (lot: InspectionLot) =>
  apiClient.get<InspectionPlanMatch | null>('/qms/plan/match', { params: lot })
