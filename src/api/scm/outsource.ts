/*
 * Lists the components of a subcontracted order and records their movements to and from the
 * subcontractor. Issue and return share one body; the address alone decides the direction.
 */
import type { AxiosRequestConfig } from 'axios'
import { apiClient } from '@/api/client'

/** A component that the subcontractor gets, once for each product of the order that needs it. */
export interface OutsourceMaterial {
  id: number
  productCode: string
  productName: string
  materialId: number
  materialCode: string
  materialName: string
  spec: string
  batchEnabled: number
  /** For one product. */
  unitQty: number
  requiredQty: number
  issuedQty: number
  returnedQty: number
  consumedQty: number
}

export interface OutsourceMovement {
  warehouseId: number
  bizDate: string
  /**
   * Names the material but not the `OutsourceMaterial` row. When two products need the same
   * component, the body can't tell which of them a quantity is for.
   */
  items: { materialId: number; locationId: number | null; batchNo: string | null; qty: number }[]
}

export const listOutsourceMaterials = (orderId: number, config?: AxiosRequestConfig) =>
  apiClient.get<OutsourceMaterial[]>(`/mes/outsource/${orderId}/materials`, config)

export const issueOutsourceMaterials = (orderId: number, body: OutsourceMovement) =>
  apiClient.post(`/mes/outsource/${orderId}/issue`, body)

export const returnOutsourceMaterials = (orderId: number, body: OutsourceMovement) =>
  apiClient.post(`/mes/outsource/${orderId}/return`, body)
