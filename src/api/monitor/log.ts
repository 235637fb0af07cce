/*
 * Reads and deletes two separate logs, one of operations and one of sign-ins. Both are paged with
 * the filters of LogQuery plus their own, and both can be deleted by ids or cleaned with one call.
 * Only operations have a detail request, since a LoginLog row already holds all its fields.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'

export interface OperLogRow {
  id: number
  /** The area that the operation belongs to, such as a page's name. */
  title: string
  /** Dictionary sys_oper_type */
  operType: number
  operator: string
  requestMethod: string
  url: string
  ip: string
  location?: string | null
  /** Dictionary sys_success_fail */
  status: number
  /** Milliseconds. */
  costTime: number
  operTime: string
}

/**
 * The list is typed without these longer texts, so a detail view has to fetch the entry through
 * getOperLog first.
 */
export interface OperLog extends OperLogRow {
  /** The server's handler. */
  method?: string | null
  params?: string | null
  result?: string | null
  errorMsg?: string | null
}

export interface LoginLog {
  id: number
  username: string
  ip: string
  location: string
  browser: string
  os: string
  status: number
  msg: string
  loginTime: string
}

/**
 * Kept unexported because callers use one of the two queries built on it.
 */
interface LogQuery extends PageQuery {
  status?: number
  /** Dates, "YYYY-MM-DD". */
  beginTime?: string
  endTime?: string
}

export interface OperLogQuery extends LogQuery {
  title?: string
  operator?: string
  operType?: number
}

export interface LoginLogQuery extends LogQuery {
  username?: string
  ip?: string
  location?: string
}

export const listOperLogs = (query: OperLogQuery) =>
  apiClient.get<PageResult<OperLogRow>>('/monitor/operlog', { params: query })

export const getOperLog = (id: number) => apiClient.get<OperLog>(`/monitor/operlog/${id}`)

export const deleteOperLogs = (ids: number[]) => apiClient.delete(`/monitor/operlog/${idPath(ids)}`)

/**
 * Takes no ids and no filters, so a filter set on the list doesn't narrow what is cleaned. The
 * word "clean" stands where deleteOperLogs puts its ids.
 */
export const cleanOperLogs = () => apiClient.delete('/monitor/operlog/clean')

export const listLoginLogs = (query: LoginLogQuery) =>
  apiClient.get<PageResult<LoginLog>>('/monitor/loginlog', { params: query })

export const deleteLoginLogs = (ids: number[]) => apiClient.delete(`/monitor/loginlog/${idPath(ids)}`)

export const cleanLoginLogs = () => apiClient.delete('/monitor/loginlog/clean')
