import { apiClient } from '@/api/client'

export interface ConsignSettlementLine {
  materialId: number
  qty: number
  /** Null for the price list's, or the supplier's. */
  price: number | null
  taxRate: number | null
  locationId: number | null
  batchNo: string | null
  serialNos: string | null
}

export interface ConsignSettlement {
  /** The consignment warehouse. */
  warehouseId: number
  bizDate: string
  remark: string | null
  items: ConsignSettlementLine[]
}

export interface SupplierConsignSettlement extends ConsignSettlement {
  /** Our own warehouse that takes the goods over. */
  targetWarehouseId: number
}

export interface ConsignSettlementResult {
  orderId: number
  /** The issue from the consignment warehouse, where one was made. */
  consumeDocId?: number | null
}

export const settleCustomerConsignment = (body: ConsignSettlement) =>
  apiClient.post<ConsignSettlementResult>('/scm/consign/customer', body)

export const settleSupplierConsignment = (body: SupplierConsignSettlement) =>
  apiClient.post<ConsignSettlementResult>('/scm/consign/supplier', body)
