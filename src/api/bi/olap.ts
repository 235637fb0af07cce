import type { CubeDateFilter, MeasureFormat } from '@/enums'
import { apiClient } from '../client'

export interface OlapDimension {
  key: string
  label: string
  /** The dictionary whose labels name the values. */
  dictType?: string | null
}

export interface OlapMeasure {
  key: string
  label: string
  format: MeasureFormat
}

export interface OlapCube {
  key: string
  label: string
  dateFilter: CubeDateFilter
  dims: OlapDimension[]
  measures: OlapMeasure[]
}

export type PivotRange = 'THIS_MONTH' | 'THIS_QUARTER' | 'THIS_YEAR' | 'LAST_12M' | 'ALL'
export type ChartType = 'bar' | 'line' | 'pie' | 'table'

/** Also the configuration of a saved report. */
export interface PivotQuery {
  cube: string
  row: string
  col?: string | null
  /** None means all. */
  measures?: string[]
  /** Null for the dates of `begin` and `end`. */
  range?: PivotRange | null
  begin?: string | null
  end?: string | null
  filters?: Record<string, string[]>
  chart?: ChartType
}

/** Null is a blank value, and "-" marks a total line. */
export type DimValue = string | number | null

/** One field per measure; `r` is the row's value and `c` the column's. */
export type PivotEntry = Record<string, DimValue | undefined>

export interface PivotResult {
  rowTotals: PivotEntry[]
  colTotals?: PivotEntry[] | null
  cells?: PivotEntry[] | null
  total?: PivotEntry | null
  labels?: { rows?: Record<string, string>; cols?: Record<string, string> } | null
  begin?: string | null
  end?: string | null
}

export const listCubes = () => apiClient.get<OlapCube[]>('/bi/olap/cubes')
export const runPivot = (query: PivotQuery) =>
  apiClient.post<PivotResult>('/bi/olap/pivot', query, { onlyReads: true })
