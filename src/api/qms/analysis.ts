/*
 * Fetches the figures behind the quality charts: pass rates by month, defects by type, a
 * comparison of suppliers and statistical process control. The first three depend on a date range
 * alone. For process control, pick an option from listSpcItems first and hand its planItemId to
 * getSpcAnalysis, which answers the points together with the limits to draw.
 */
import { apiClient } from '@/api/client'
import type { InspectionType, SpcChartType } from '@/enums'

export interface AnalysisRange {
  beginDate?: string
  endDate?: string
}

export interface PassRateTrendRow {
  month: string
  type: InspectionType
  total: number
  /** With the lots accepted on concession. */
  pass: number
}

export interface DefectParetoRow {
  defectType: string
  /**
   * Convert it before summing or scaling the bars: it may be text, and '2' + '3' gives '23'.
   */
  qty: number | string | null
}

export interface SupplierQualityRow {
  groupKey: string
  groupName: string
  totalCount: number
  passCount: number
  failCount: number
  concessionCount: number
  /** In percent. */
  passRate: number | null
  /**
   * Null isn't 0. JavaScript compares null as 0 with < and >, so a sort by rate has to place such
   * rows deliberately.
   */
  defectRate: number | null
  defectQty: number
  sampleQty: number
}

export interface SpcItemOption {
  planItemId: number
  itemName: string
  unit?: string | null
  planName: string
  materialName?: string | null
  subgroups: number
}

/** Decimals may come as text. */
export type SpcFigure = number | string | null

export interface SpcPoint {
  inspNo: string
  date: string
  mean: SpcFigure
  /** The moving range, the range or the standard deviation. */
  spread?: SpcFigure
}

export interface SpcResult {
  chart: SpcChartType
  /** The size of a subgroup. */
  n?: number | null
  lowerLimit?: SpcFigure
  upperLimit?: SpcFigure
  unit?: string | null
  standard?: string | null
  /**
   * The centre and control limits for the mean of the points; the three spread fields below do the
   * same for their spread. Both sets are apart from lowerLimit and upperLimit.
   */
  meanCenter?: SpcFigure
  meanUcl?: SpcFigure
  meanLcl?: SpcFigure
  spreadCenter?: SpcFigure
  spreadUcl?: SpcFigure
  spreadLcl?: SpcFigure
  sigma?: SpcFigure
  cp?: SpcFigure
  cpk?: SpcFigure
  signals?: string[] | null
  points: SpcPoint[]
}

export const getPassRateTrend = (range: AnalysisRange) =>
  apiClient.get<PassRateTrendRow[]>('/qms/analysis/trend', { params: range })

export const getDefectPareto = (range: AnalysisRange) =>
  apiClient.get<DefectParetoRow[]>('/qms/analysis/pareto', { params: range })

export const getSupplierQualityRanking = (range: AnalysisRange) =>
  apiClient.get<SupplierQualityRow[]>('/qms/analysis/supplier', { params: range })

export const listSpcItems = () => apiClient.get<SpcItemOption[]>('/qms/analysis/spc-items')

export const getSpcAnalysis = (query: AnalysisRange & { planItemId: number }) =>
  apiClient.get<SpcResult>('/qms/analysis/spc', { params: query })
