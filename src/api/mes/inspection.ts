import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { InspectionMethod, InspectionResult, InspectionStatus, InspectionType } from '@/enums'

interface InspectionHead {
  type: InspectionType
  /** The receipt of incoming goods, else the work order. */
  sourceNo: string | null
  /** Only for a first article. */
  woOpId: number | null
  materialId: number
  batchNo: string | null
  inspectQty: number
  /** Dictionary mes_defect_type */
  defectType: string | null
  defectDesc: string | null
  inspectDate: string
  remark: string | null
}

interface InspectionVerdict {
  sampleQty: number
  defectQty: number
  result: InspectionResult
}

export interface Inspection extends InspectionHead, InspectionVerdict {
  id: number
  inspNo: string
  woNo?: string | null
  opName?: string | null
  supplierName?: string | null
  materialCode: string
  materialName: string
  planId?: number | null
  planName?: string | null
  /** Ac, Re and the code letter of the sampling. */
  acceptQty?: number | null
  rejectQty?: number | null
  sampleCode?: string | null
  status: InspectionStatus
  createBy?: number | null
  createByName?: string | null
}

/** An item of the plan as it was then, with what was found. */
export interface InspectionItemResult {
  id: number
  planItemId: number
  name: string
  method: InspectionMethod
  standard?: string | null
  lowerLimit?: number | null
  upperLimit?: number | null
  unit?: string | null
  critical: number
  /** A list, or the values in one text. */
  measured?: number[] | string | null
  defectCount: number
  result: InspectionResult
}

export interface InspectionDetail extends Inspection {
  items: InspectionItemResult[]
}

export interface InspectionItemPayload {
  planItemId: number
  /** For a quantitative item, else null. */
  measured: number[] | null
  /** For a qualitative item, else null. */
  defectCount: number | null
}

/** With a plan the server gives the verdict; without one the inspector does. */
export type InspectionPayload = InspectionHead &
  ({ planId: number; items: InspectionItemPayload[] } | InspectionVerdict)

export interface InspectionQuery extends PageQuery {
  type?: InspectionType
  result?: InspectionResult
  status?: InspectionStatus
  keyword?: string
  beginDate?: string
  endDate?: string
}

export const listInspections = (query: InspectionQuery) =>
  apiClient.get<PageResult<Inspection>>('/mes/inspection', { params: query })

export const getInspection = (id: number) => apiClient.get<InspectionDetail>(`/mes/inspection/${id}`)

export const createInspection = (body: InspectionPayload) => apiClient.post('/mes/inspection', body)

export const updateInspection = (id: number, body: InspectionPayload) =>
  apiClient.put(`/mes/inspection/${id}`, body)

export const deleteInspections = (ids: number | number[]) =>
  apiClient.delete(`/mes/inspection/${idPath(ids)}`)

export const confirmInspection = (id: number) => apiClient.post(`/mes/inspection/${id}/confirm`)
