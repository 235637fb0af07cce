import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { MrpResultStatus, ProductionPlanSource, ProductionPlanStatus, SupplyType } from '@/enums'

interface MaterialNames {
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
}

export interface ProductionPlanPayload {
  materialId: number
  qty: number
  dueDate: string
  remark: string | null
}

export interface ProductionPlan extends ProductionPlanPayload, MaterialNames {
  id: number
  planNo: string
  /** Already put into work orders. */
  woQty: number
  finishedQty: number
  source: ProductionPlanSource
  salesOrderNo: string | null
  status: ProductionPlanStatus
  createByName: string
}

export interface ProductionPlanQuery {
  keyword?: string
  status?: ProductionPlanStatus
  /** Confirmed, and not all in work orders yet. */
  toWo?: boolean
}

export interface PlanWorkOrder {
  qty: number | null
  planStart: string | null
  planEnd: string | null
  warehouseId: number | null
}

export interface MrpDemand {
  planIds: number[]
  includeSales: boolean
  forecastMonths: number
}

export interface MrpRun {
  id: number
  runNo: string
  planNos: string | null
  sources: string | null
  resultCount: number
  /** The lines that can still be released. */
  pendingCount: number
  createByName: string
  createTime: string
}

export interface MrpResultPayload {
  suggestQty: number
  supplierId: number | null
  /** Null has the server look up the supplier's price. */
  price: number | null
}

export interface MrpResult extends MrpResultPayload, MaterialNames {
  id: number
  levelNo: number
  supplyType: SupplyType
  grossQty: number
  onHandQty: number
  scheduledQty: number
  allocatedQty: number
  safetyQty: number
  netQty: number
  requiredDate: string
  /** When to start making it, or to order it. */
  releaseDate: string
  supplierName: string | null
  status: MrpResultStatus
  releaseNo: string | null
}

export interface ForecastPayload {
  materialId: number
  /** YYYYMM. */
  period: number
  qty: number
  remark: string | null
}

export interface Forecast extends ForecastPayload, MaterialNames {
  id: number
}

export const listProductionPlans = (query: PageQuery & ProductionPlanQuery) =>
  apiClient.get<PageResult<ProductionPlan>>('/mes/plan', { params: query })

export const createProductionPlan = (body: ProductionPlanPayload) => apiClient.post('/mes/plan', body)

export const updateProductionPlan = (id: number, body: ProductionPlanPayload) =>
  apiClient.put(`/mes/plan/${id}`, body)

export const confirmProductionPlans = (ids: number | number[]) =>
  apiClient.post(`/mes/plan/confirm/${idPath(ids)}`)

export const closeProductionPlan = (id: number) => apiClient.post(`/mes/plan/${id}/close`)

export const createWorkOrderFromPlan = (id: number, body: PlanWorkOrder) =>
  apiClient.post(`/mes/plan/${id}/to-wo`, body)

export const deleteProductionPlans = (ids: number | number[]) => apiClient.delete(`/mes/plan/${idPath(ids)}`)

/** Answers how many plans were made. */
export const createPlansFromSalesOrder = (salesOrderId: number) =>
  apiClient.post<number>(`/mes/plan/from-sales/${salesOrderId}`)

export const listMrpRuns = (query: PageQuery) =>
  apiClient.get<PageResult<MrpRun>>('/mes/mrp', { params: query })

export const listMrpResults = (runId: number) => apiClient.get<MrpResult[]>(`/mes/mrp/${runId}/results`)

/** Answers the id of the run. */
export const runMrp = (body: MrpDemand) => apiClient.post<number>('/mes/mrp/run', body)

export const updateMrpResult = (id: number, body: MrpResultPayload) =>
  apiClient.put(`/mes/mrp/result/${id}`, body)

/** Answers the numbers of the documents created. */
export const releaseMrpResults = (body: { resultIds: number[]; warehouseId?: number | null }) =>
  apiClient.post<string[]>('/mes/mrp/release', body)

export const listForecasts = (query: PageQuery & { beginPeriod: number; keyword?: string }) =>
  apiClient.get<PageResult<Forecast>>('/mes/forecast', {
    params: { ...query, keyword: query.keyword || undefined },
  })

/** Replaces the forecast of the same material and month. */
export const saveForecast = (body: ForecastPayload) => apiClient.post('/mes/forecast', body)

export const deleteForecasts = (ids: number | number[]) => apiClient.delete(`/mes/forecast/${idPath(ids)}`)
