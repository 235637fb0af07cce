import { apiClient } from '@/api/client'
import type { SupplyType } from '@/enums'

/** How a material is planned; what is null follows the bill of materials or the supplier. */
export interface MaterialPlan {
  /** The material's id. */
  id: number
  supplyType: SupplyType | null
  /** The supply type in force when none is set. */
  effectiveSupplyType: SupplyType
  leadDays: number | null
  bomLeadDays: number | null
  supplierLeadDays: number | null
  minLot: number | null
  lotMultiple: number | null
  /** Percent of its demand that a work order may draw beyond it. */
  overIssueRate: number
  substituteCount: number
}

export interface MaterialPlanDetail extends MaterialPlan {
  code: string
  name: string
  spec: string
  unit: string
  category: string | null
  barcode: string | null
  onHandQty: number
  safetyStock: number | null
  bomVersion: string | null
  supplierName: string | null
  fqcRequired: number
  planner: string | null
  whereUsed: MaterialUse[]
  substitutes: Substitute[]
}

/** A bill of materials that holds the material. */
export interface MaterialUse {
  bomId: number
  productCode: string
  productName: string
  version: string
  isDefault: number
  bomStatus: number
  qty: number
  /** Percent. */
  lossRate: number
}

export interface SubstitutePayload {
  substituteId: number
  /** Its quantity in place of one of the material. */
  ratio: number
  priority: number
  remark: string | null
}

export interface Substitute extends SubstitutePayload {
  id: number
  substituteCode: string
  substituteName: string
  onHandQty: number
  unit: string
}

export interface MaterialPlanPayload {
  supplyType: SupplyType | null
  leadDays: number | null
  minLot: number | null
  lotMultiple: number | null
  overIssueRate: number
  fqcRequired: number
  planner: string | null
  substitutes: SubstitutePayload[]
}

export const listMaterialPlans = (ids: number[]) =>
  apiClient.get<MaterialPlan[]>('/mes/material/plans', { params: { ids: ids.join(',') } })

export const getMaterialPlan = (id: number) => apiClient.get<MaterialPlanDetail>(`/mes/material/${id}`)

export const updateMaterialPlan = (id: number, body: MaterialPlanPayload) =>
  apiClient.put(`/mes/material/${id}/plan`, body)
