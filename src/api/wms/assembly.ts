/*
 * Sends the requests that list, read, write, confirm and delete assembly documents. The head of a
 * document and each of its items share one part shape, so the kit and its components are described
 * by the same fields. What is written holds ids and quantities; what is read back adds the names,
 * codes and document numbers for display.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { AssemblyKind } from '@/enums'

/** The kit, or one of its components. */
export interface AssemblyPartPayload {
  materialId: number
  qty: number
  locationId: number | null
  batchNo: string | null
  /** As typed: with commas or line breaks between them. */
  serialNos: string | null
}

export interface AssemblyPart extends AssemblyPartPayload {
  id: number
  materialCode: string
  materialName: string
  spec: string
  unit: string
  batchEnabled: number
  serialEnabled: number
  locationCode: string | null
}

export interface AssemblyPayload extends AssemblyPartPayload {
  kind: AssemblyKind
  warehouseId: number
  bizDate: string
  remark: string | null
  items: AssemblyPartPayload[]
}

/**
 * `items` is left out because the rows of the list come without them; AssemblyDoc puts them back
 * as full parts, with an id and material texts.
 */
export interface AssemblyRow extends AssemblyPart, Omit<AssemblyPayload, 'items'> {
  assemblyNo: string
  warehouseName: string
  status: 'DRAFT' | 'DONE'
  outDocNo: string | null
  inDocNo: string | null
  createByName: string
}

export interface AssemblyDoc extends AssemblyRow {
  items: AssemblyPart[]
}

export interface AssemblyQuery extends PageQuery {
  docNo?: string
  /** The kind. */
  bizType?: string
  warehouseId?: number
  status?: string
}

const path = '/wms/assembly'

export const listAssemblies = (query: AssemblyQuery) =>
  apiClient.get<PageResult<AssemblyRow>>(path, { params: query })

export const getAssembly = (id: number) => apiClient.get<AssemblyDoc>(`${path}/${id}`)

export const createAssembly = (body: AssemblyPayload) => apiClient.post(path, body)

/**
 * Takes the whole payload, items included, and not just the fields that changed.
 */
export const updateAssembly = (id: number, body: AssemblyPayload) => apiClient.put(`${path}/${id}`, body)

export const confirmAssembly = (id: number) => apiClient.post(`${path}/${id}/confirm`)

export const deleteAssemblies = (ids: number[]) => apiClient.delete(`${path}/${idPath(ids)}`)
