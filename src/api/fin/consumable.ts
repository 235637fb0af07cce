/*
 * Records consumables that departments take from a warehouse, and sums them up in a ledger. A use
 * is saved with its lines as one document and then confirmed by a separate call, after which it
 * can name its stock issue. The list gives heads without lines, so fetch the detail before
 * editing.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { ConsumableStatus } from '@/enums'

/**
 * The fields that the payload and the stored document have in common; a field added here appears
 * in both.
 */
interface ConsumableUseHead {
  deptId: number
  userId: number | null
  warehouseId: number
  useDate: string
  expenseAccountId: number
  remark: string | null
}

export interface ConsumableUseLinePayload {
  materialId: number
  locationId: number | null
  batchNo: string | null
  qty: number
  remark: string | null
}

export interface ConsumableUsePayload extends ConsumableUseHead {
  items: ConsumableUseLinePayload[]
}

export interface ConsumableUse extends ConsumableUseHead {
  id: number
  useNo: string
  deptName: string
  userName?: string | null
  warehouseName: string
  expenseAccountName: string
  status: ConsumableStatus
  totalQty: number
  /** The materials' value at their reference cost. */
  refAmount: number
  /** The stock issue, once confirmed. */
  wmsDocNo?: string | null
}

/**
 * Repeats what was entered and adds names and reference values for display. The reference cost and
 * amount may be missing on a line, though the head's refAmount is a plain number.
 */
export interface ConsumableUseLine extends ConsumableUseLinePayload {
  id: number
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
  locationName?: string | null
  refUnitCost?: number | null
  refAmount?: number | null
}

export interface ConsumableUseDetail extends ConsumableUse {
  items: ConsumableUseLine[]
}

export interface ConsumableUseQuery extends PageQuery {
  status?: ConsumableStatus
  deptId?: number | null
  keyword?: string
}

/**
 * Has no id, so a table key has to be built from other fields, such as deptId and materialId.
 */
export interface ConsumableLedgerRow {
  deptId: number
  deptName: string
  materialId: number
  materialCode: string
  materialName: string
  unit?: string | null
  qty: number
  refAmount: number
}

export const listConsumableUses = (query: ConsumableUseQuery) =>
  apiClient.get<PageResult<ConsumableUse>>('/fin/consumable', { params: query })

export const getConsumableUse = (id: number) => apiClient.get<ConsumableUseDetail>(`/fin/consumable/${id}`)

/** Answers the new document's id. */
export const createConsumableUse = (body: ConsumableUsePayload) =>
  apiClient.post<number>('/fin/consumable', body)

/**
 * Payload lines carry no id, so an edit sends the full list of lines and not changes to single
 * ones.
 */
export const updateConsumableUse = (id: number, body: ConsumableUsePayload) =>
  apiClient.put(`/fin/consumable/${id}`, body)

export const confirmConsumableUse = (id: number) => apiClient.post(`/fin/consumable/${id}/confirm`)

export const deleteConsumableUse = (id: number) => apiClient.delete(`/fin/consumable/${id}`)

export const listConsumableLedger = (query: {
  beginDate?: string
  endDate?: string
  deptId?: number | null
}) => apiClient.get<ConsumableLedgerRow[]>('/fin/consumable/ledger', { params: query })
