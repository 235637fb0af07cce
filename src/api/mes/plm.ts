import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { EcnStatus, TechDocStatus } from '@/enums'

export interface EcnPayload {
  title: string
  fromBomId: number
  newVersion: string
  reason: string
  description: string | null
  effectiveDate: string
  syncDraftWo: boolean
}

/** An engineering change notice: it moves a product from one version of its bill of materials to a new one. */
export interface Ecn extends Omit<EcnPayload, 'newVersion' | 'syncDraftWo'> {
  id: number
  ecnNo: string
  materialId: number
  materialCode: string
  materialName: string
  fromVersion: string
  toBomId: number | null
  toVersion: string | null
  status: EcnStatus
  syncDraftWo: number
  createBy: number
  createByName: string
  createTime: string
  approveTime: string | null
  effectTime: string | null
  resultNote: string | null
  flowInstanceId: string | null
}

export type ChangeAction = 'ADDED' | 'REMOVED' | 'CHANGED'

/** Each field as it was and as it will be; the side that doesn't exist is empty. */
export type Change<Fields> = { action: ChangeAction } & {
  [Name in keyof Fields & string as `${'old' | 'new'}${Name}`]?: Fields[Name] | null
}

export interface ItemChange extends Change<{ Qty: number; LossRate: number; RefDes: string }> {
  materialId: number
  materialCode: string
  materialName: string
  unit?: string | null
}

export interface OperationChange extends Change<{
  Name: string
  WorkCenter: string
  StdHours: number
  PieceRate: number
  FirstArticle: number
}> {
  seq: number
}

export interface EcnDiff {
  items: ItemChange[]
  ops: OperationChange[]
}

export interface TechnicalDocPayload {
  name: string
  docType: string
  version: string
  /** Null for a general document. */
  materialId: number | null
  ecnId: number | null
  description: string | null
}

/** One version of a technical document. */
export interface TechnicalDoc extends TechnicalDocPayload {
  id: number
  docNo: string
  materialCode?: string
  materialName?: string
  status: TechDocStatus
  /** The version that it revises. */
  prevId: number | null
  ecnNo: string | null
  fileCount: number
  releaseTime: string | null
  releaseByName: string | null
}

export type TechnicalDocVersion = Pick<
  TechnicalDoc,
  'id' | 'version' | 'status' | 'releaseTime' | 'releaseByName' | 'description'
>

export interface EcnQuery {
  status?: EcnStatus
  keyword?: string
}

export interface TechnicalDocQuery {
  docType?: string
  status?: TechDocStatus
  keyword?: string
}

export const listEcns = (query: PageQuery & EcnQuery) =>
  apiClient.get<PageResult<Ecn>>('/mes/ecn', { params: query })

export const getEcn = (id: number) => apiClient.get<Ecn>(`/mes/ecn/${id}`)

export const getEcnDiff = (id: number) => apiClient.get<EcnDiff>(`/mes/ecn/${id}/diff`)

export const createEcn = (body: EcnPayload) => apiClient.post<number>('/mes/ecn', body)

export const updateEcn = (id: number, body: EcnPayload) => apiClient.put(`/mes/ecn/${id}`, body)

export const deleteEcn = (id: number) => apiClient.delete(`/mes/ecn/${id}`)

/** Answers whether it went to approval; else it is approved. */
export const submitEcn = (id: number) => apiClient.post<boolean>(`/mes/ecn/${id}/submit`)

export const effectEcn = (id: number) => apiClient.post(`/mes/ecn/${id}/effect`)

export const cancelEcn = (id: number) => apiClient.post(`/mes/ecn/${id}/cancel`)

export const listTechnicalDocs = (query: PageQuery & TechnicalDocQuery) =>
  apiClient.get<PageResult<TechnicalDoc>>('/mes/doc', { params: query })

export const getTechnicalDoc = (id: number) => apiClient.get<TechnicalDoc>(`/mes/doc/${id}`)

/** The newest first. */
export const listTechnicalDocVersions = (id: number) =>
  apiClient.get<TechnicalDocVersion[]>(`/mes/doc/${id}/versions`)

export const listReleasedDocs = (materialIds: number | number[]) =>
  apiClient.get<TechnicalDoc[]>('/mes/doc/released', {
    params: { materialIds: [materialIds].flat().join(',') },
  })

export const createTechnicalDoc = (body: TechnicalDocPayload) => apiClient.post<number>('/mes/doc', body)

export const updateTechnicalDoc = (id: number, body: TechnicalDocPayload) =>
  apiClient.put(`/mes/doc/${id}`, body)

export const deleteTechnicalDoc = (id: number) => apiClient.delete(`/mes/doc/${id}`)

export const releaseTechnicalDoc = (id: number) => apiClient.post(`/mes/doc/${id}/release`)

/** Answers the id of the new draft. */
export const reviseTechnicalDoc = (id: number, body: { version: string; description: string }) =>
  apiClient.post<number>(`/mes/doc/${id}/revise`, body)
