import { apiClient } from '@/api/client'
import type { KitStatus, SupplyType, WorkOrderStatus } from '@/enums'

export interface KitOrder {
  woId: number
  woNo: string
  status: WorkOrderStatus
  productCode: string
  productName: string
  qty: number
  finishedQty: number
  unit?: string | null
  planStart?: string | null
  kitStatus: KitStatus
  kitRate: number
  buildableQty: number
  lineCount: number
  shortLineCount: number
}

interface KitQuantities {
  requiredQty: number
  issuedQty: number
  toIssueQty: number
  shortageQty: number
}

interface KitSupply extends KitQuantities {
  materialId: number
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
  onHandQty: number
  onOrderQty: number
}

export interface KitSubstitute {
  substituteId: number
  substituteCode: string
  substituteName: string
  /** Its quantity in place of one of the material. */
  ratio: number
  unit?: string | null
  onHandQty: number
}

export interface KitOrderLine extends KitSupply {
  woMaterialId: number
  serialEnabled: number
  allocatedQty: number
  substitutes: KitSubstitute[]
}

export interface KitMaterial extends KitSupply {
  supplyType: SupplyType
  supplierName?: string | null
  woCount: number
  suggestQty: number
  requiredDate?: string | null
}

/** What an open work order needs of a material. */
export interface KitDemandLine extends KitQuantities {
  woMaterialId: number
  woNo: string
  woStatus: string
  productCode: string
  productName: string
  planStart: string
  allocatedQty: number
}

export interface KitSubstitution {
  woId: number
  materialId: number
  substituteId: number
  qty: number
}

export const listKitOrders = (woNo?: string) =>
  apiClient.get<KitOrder[]>('/mes/kit/orders', { params: { woNo: woNo || undefined } })

export const getKitOrder = (woId: number) => apiClient.get<KitOrderLine[]>(`/mes/kit/orders/${woId}`)

export const listKitMaterials = ({ keyword, onlyShort }: { keyword?: string; onlyShort: boolean }) =>
  apiClient.get<KitMaterial[]>('/mes/kit/materials', { params: { keyword: keyword || undefined, onlyShort } })

export const getKitMaterial = (materialId: number) =>
  apiClient.get<KitDemandLine[]>(`/mes/kit/materials/${materialId}`)

/** Answers the numbers of the supply documents created. */
export const releaseKitMaterials = (body: { materialIds: number[]; warehouseId?: number | null }) =>
  apiClient.post<string[]>('/mes/kit/release', body)

export const substituteKitMaterial = (body: KitSubstitution) => apiClient.post('/mes/kit/substitute', body)
