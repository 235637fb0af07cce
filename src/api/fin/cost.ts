/*
 * Runs the cost calculation of a period and reads its results: costs by material, costs by work
 * order, and variances against standard cost. The period is the key throughout and forms part of
 * the path, so a run is started, read and deleted without an id. Variances are read in two steps,
 * first the report with its work orders, then the components of one order.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { CostMethod, CostRunKind, WorkOrderStatus } from '@/enums'
import type { Period } from '@/utils/fin/period'
import type { VoucherLink } from './voucher'

export interface CostRun extends VoucherLink {
  period: Period
  kind: CostRunKind
  finishedCost: number
  salesCost: number
  wipCost: number
  overheadVariance: number
  createByName?: string | null
  createTime?: string | null
}

/**
 * A run can succeed and still leave materials without a cost, so check zeroCostMaterials before
 * relying on the figures.
 */
export interface CostRunResult {
  materialCount: number
  /** The names of the materials that came out without a cost. */
  zeroCostMaterials: string[]
}

export interface CostedMaterial {
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
}

/** The steps from a material's opening stock to its closing stock; each has a quantity and an amount. */
export type CostRollStep = 'open' | 'purchase' | 'make' | 'otherIn' | 'issue' | 'sales' | 'otherOut' | 'close'

/**
 * The mapped type joins the eight steps with the two suffixes into sixteen number fields;
 * purchase, for example, gives purchaseQty and purchaseAmount. A step added to CostRollStep adds
 * two required fields here.
 */
export interface CostMaterialRow
  extends CostedMaterial, Record<`${CostRollStep}${'Qty' | 'Amount'}`, number> {
  id: number
  costMethod: CostMethod
  unitCost: number
}

export interface CostWorkOrderRow extends CostedMaterial {
  id: number
  woNo: string
  wipOpen: number
  materialCost: number
  hours: number
  laborCost: number
  overheadCost: number
  finishedQty: number
  finishedAmount: number
  /**
   * May be null, unlike the unit cost of a material row, so handle that before formatting or
   * calculating.
   */
  unitCost: number | null
  wipClose: number
  /** Written off when the order was closed. */
  lossAmount: number
}

/**
 * Holds the total variance and its breakdown into two parts each for material, labor and overhead.
 * The same shape serves a single order and the report's total.
 */
export interface CostVariance {
  stdTotal: number
  actualTotal: number
  totalVariance: number
  materialPrice: number
  materialUsage: number
  laborRate: number
  laborEfficiency: number
  overheadSpending: number
  overheadEfficiency: number
}

export interface WorkOrderVarianceRow extends CostVariance, CostedMaterial {
  woId: number
  woNo: string
  status: WorkOrderStatus
  finishedQty: number
  hours: number
  stdHours: number
  lossAmount: number
  /**
   * Look at this and missingStd before reading the variances: an order may have no standard, or
   * one with gaps among its components.
   */
  hasStd: boolean
  /** How many of its components have no standard cost. */
  missingStd: number
}

/**
 * Check versionId and costRun first, as they tell whether there is a standard to compare with and
 * actual costs to compare.
 */
export interface CostVarianceReport {
  /** Empty when no standard cost applies to the period. */
  versionId?: number | null
  versionName?: string | null
  /** The period has been costed. */
  costRun: boolean
  total: CostVariance
  orders: WorkOrderVarianceRow[]
}

export interface ComponentVarianceRow extends CostedMaterial {
  materialId: number
  hasStd: boolean
  unitQty: number
  stdQty: number
  actualQty: number
  stdPrice: number
  actualAmount: number
  usageVariance: number
  priceVariance: number
}

export const listCostRuns = (query: PageQuery) =>
  apiClient.get<PageResult<CostRun>>('/fin/cost', { params: query })

export const runCost = (period: Period) => apiClient.post<CostRunResult>(`/fin/cost/${period}/run`)

export const deleteCostRun = (period: Period) => apiClient.delete(`/fin/cost/${period}`)

export const listCostMaterials = (period: Period, query: PageQuery & { keyword?: string }) =>
  apiClient.get<PageResult<CostMaterialRow>>(`/fin/cost/${period}/materials`, { params: query })

export const listCostWorkOrders = (period: Period, query: PageQuery) =>
  apiClient.get<PageResult<CostWorkOrderRow>>(`/fin/cost/${period}/work-orders`, { params: query })

export const getCostVariance = (period: Period) =>
  apiClient.get<CostVarianceReport>(`/fin/cost/${period}/variance`)

/**
 * Expects the woId of a WorkOrderVarianceRow from the report for the same period.
 */
export const getWorkOrderVariance = (period: Period, woId: number) =>
  apiClient.get<ComponentVarianceRow[]>(`/fin/cost/${period}/variance/${woId}`)
