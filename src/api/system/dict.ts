import { apiClient, idPath, type PageResult, type QueryFields } from '../client'

export interface DictItem {
  id?: number
  dictType?: string
  value: string | number
  label: string
  /** A tag colour of the UI kit; "default" means none. */
  tagColor?: string | null
  sort?: number
  status?: number
  remark?: string | null
  /** 1 for an item that the system relies on. */
  builtin?: number
  /** It was given another name than the one that we translate. */
  renamed?: boolean
}

/** An item as its administrators see it. */
export type DictItemRecord = DictItem & { id: number }

/** Of a SYSTEM dictionary only the looks can be changed. */
export type DictKind = 'SYSTEM' | 'BUSINESS'

export interface DictType {
  id: number
  name: string
  type: string
  kind: DictKind
  status: number
  remark?: string | null
}

type Ids = number | number[]

export const getDictData = (type: string) =>
  apiClient.get<DictItem[] | null>(`/system/dict/data/type/${encodeURIComponent(type)}`, { optional: true })

export const listDictTypes = (params: QueryFields) =>
  apiClient.get<PageResult<DictType>>('/system/dict/type', { params })
export const createDictType = (body: Partial<DictType>) => apiClient.post('/system/dict/type', body)
export const updateDictType = (id: number, body: Partial<DictType>) =>
  apiClient.put(`/system/dict/type/${id}`, body)
export const deleteDictTypes = (ids: Ids) => apiClient.delete(`/system/dict/type/${idPath(ids)}`)

export const listDictData = (params: QueryFields) =>
  apiClient.get<PageResult<DictItemRecord>>('/system/dict/data', { params })
export const createDictData = (body: Partial<DictItem>) => apiClient.post('/system/dict/data', body)
export const updateDictData = (id: number, body: Partial<DictItem>) =>
  apiClient.put(`/system/dict/data/${id}`, body)
export const deleteDictData = (ids: Ids) => apiClient.delete(`/system/dict/data/${idPath(ids)}`)

export const listBizDictTypes = () => apiClient.get<DictType[]>('/system/biz-dict/types')
export const listBizDictData = (params: QueryFields) =>
  apiClient.get<PageResult<DictItemRecord>>('/system/biz-dict/data', { params })
export const createBizDictData = (body: Partial<DictItem>) => apiClient.post('/system/biz-dict/data', body)
export const updateBizDictData = (id: number, body: Partial<DictItem>) =>
  apiClient.put(`/system/biz-dict/data/${id}`, body)
export const deleteBizDictData = (ids: Ids) => apiClient.delete(`/system/biz-dict/data/${idPath(ids)}`)
