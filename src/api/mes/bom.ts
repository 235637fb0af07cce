import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { EcnStatus } from '@/enums'

/** One version of a product's bill of materials, as the list shows it. */
export interface BomRow {
  id: number
  materialId: number
  materialCode: string
  materialName: string
  spec?: string | null
  version: string
  leadDays: number
  isDefault: number
  itemCount: number
  opCount: number
  status: number
  remark: string | null
  updateTime?: string | null
  /** The change notice under way on this version. */
  ecnNo?: string | null
  ecnStatus?: EcnStatus | null
}

export interface BomItemPayload {
  materialId: number
  /** For one unit of the product. */
  qty: number
  /** In percent. */
  lossRate: number
  /** Reference designators, as typed. */
  refDes: string | null
  remark: string | null
}

export interface BomItem extends BomItemPayload {
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
  /** Set when the item is itself made. */
  childBomId?: number | null
}

export interface BomOperationPayload {
  seq: number
  name: string
  workCenterId: number
  /** For one unit. */
  stdHours: number
  pieceRate: number | null
  firstArticle: boolean
}

export interface BomOperation extends Omit<BomOperationPayload, 'firstArticle'> {
  id: number
  workCenterName: string
  firstArticle: number
}

export interface Bom extends BomRow {
  items: BomItem[]
  ops: BomOperation[]
}

export interface BomPayload extends Pick<
  BomRow,
  'materialId' | 'version' | 'leadDays' | 'isDefault' | 'remark'
> {
  items: BomItemPayload[]
  ops: BomOperationPayload[]
}

export type BomOption = Pick<BomRow, 'id' | 'version' | 'isDefault'>

export const listBoms = (query: PageQuery & { keyword?: string; status?: number }) =>
  apiClient.get<PageResult<BomRow>>('/mes/bom', { params: query })

export const getBom = (id: number) => apiClient.get<Bom>(`/mes/bom/${id}`)

export const listMaterialBoms = (materialId: number) =>
  apiClient.get<BomOption[]>(`/mes/bom/material/${materialId}`)

export const createBom = (body: BomPayload) => apiClient.post('/mes/bom', body)

export const updateBom = (id: number, body: BomPayload) => apiClient.put(`/mes/bom/${id}`, body)

export const updateBomStatus = (id: number, status: number) =>
  apiClient.put(`/mes/bom/${id}/status`, { status })

export const setDefaultBom = (id: number) => apiClient.put(`/mes/bom/${id}/default`)

export const deleteBoms = (ids: number | number[]) => apiClient.delete(`/mes/bom/${idPath(ids)}`)
