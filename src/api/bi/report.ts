import { apiClient } from '../client'
import type { ChartType, PivotQuery } from './olap'

/** What reports and boards have in common. */
export interface Shareable {
  id: number
  name: string
  shared: number
  remark: string | null
  /** Only then may the user change or delete it. */
  mine: boolean
  createByName?: string | null
}

export interface BiReport extends Shareable {
  /** The cube's key. */
  dataset: string
  /** A `PivotQuery` as JSON. */
  config: string
  updateTime: string
}

export interface BoardWidget {
  reportId: number
  /** In 24ths of a row. */
  span?: number
  /** Null for the report's own. */
  chart?: ChartType | null
}

export interface BiBoard extends Shareable {
  /** The list of `BoardWidget` as JSON. */
  widgets?: string | null
}

type Head = Pick<Shareable, 'name' | 'shared' | 'remark'>
export type BiReportBody = Head & { config: PivotQuery }
export type BiBoardBody = Head & { widgets: BoardWidget[] }

export const listBiReports = ({ keyword, cube }: { keyword?: string; cube?: string } = {}) =>
  apiClient.get<BiReport[]>('/bi/report', {
    params: { keyword: keyword || undefined, cube: cube || undefined },
  })
export const getBiReport = (id: number) => apiClient.get<BiReport>(`/bi/report/${id}`)
export const createBiReport = (body: BiReportBody) => apiClient.post<number>('/bi/report', body)
export const updateBiReport = (id: number, body: BiReportBody) => apiClient.put(`/bi/report/${id}`, body)
export const deleteBiReport = (id: number) => apiClient.delete(`/bi/report/${id}`)

export const listBiBoards = () => apiClient.get<BiBoard[]>('/bi/board')
export const getBiBoard = (id: number) => apiClient.get<BiBoard>(`/bi/board/${id}`)
export const createBiBoard = (body: BiBoardBody) => apiClient.post<number>('/bi/board', body)
export const updateBiBoard = (id: number, body: BiBoardBody) => apiClient.put(`/bi/board/${id}`, body)
export const deleteBiBoard = (id: number) => apiClient.delete(`/bi/board/${id}`)
