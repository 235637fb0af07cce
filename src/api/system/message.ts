import type { AxiosRequestConfig } from 'axios'
import { apiClient, idPath, type PageResult, type QueryFields } from '../client'

export interface SystemMessage {
  /** Newer messages have larger ids. */
  id: number | string
  title: string
  content?: string | null
  category: string
  /** In-app path of the related record. */
  link?: string | null
  readFlag: number
  createTime: string
}

export const listSystemMessages = (params: QueryFields, options?: AxiosRequestConfig) =>
  apiClient.get<PageResult<SystemMessage>>('/system/message', { ...options, params })

type Ids = SystemMessage['id'] | SystemMessage['id'][]

/** An empty list marks everything read. */
export const markSystemMessagesRead = (ids: Ids) => apiClient.put('/system/message/read', [ids].flat())
export const deleteSystemMessages = (ids: Ids) => apiClient.delete(`/system/message/${idPath(ids)}`)
