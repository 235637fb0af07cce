import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { SupplementStatus, WoDocKind, WorkOrderSource, WorkOrderStatus, WorkOrderType } from '@/enums'

export interface WoItem {
  materialId: number
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
  batchEnabled: number
  serialEnabled: number
}

export interface WorkOrderPayload {
  materialId: number
  /** Null stands for the default version. */
  bomId: number | null
  qty: number
  planStart: string | null
  planEnd: string | null
  /** Where the finished goods go. */
  warehouseId: number | null
  remark: string | null
}

export interface WorkOrderRow extends WorkOrderPayload, WoItem {
  id: number
  woNo: string
  woType: WorkOrderType
  source: WorkOrderSource
  status: WorkOrderStatus
  bomVersion: string | null
  finishedQty: number
  warehouseName: string | null
  /** The order that this one reworks, or was split from. */
  sourceWoId: number | null
  createBy: number
  createByName: string
  createTime: string
  releaseTime: string | null
  releaseByName: string | null
  finishTime: string | null
  finishByName: string | null
  /** The cost settled at the close, and the part of it that went to stock. */
  closeCost: number | null
  closeStockCost: number | null
}

export interface WoMaterial extends WoItem {
  id: number
  /** For one unit of the product. */
  unitQty: number
  requiredQty: number
  supplementQty?: number | null
  issuedQty: number
}

export interface WoOp {
  id: number
  seq: number
  name: string
  workCenterId: number
  workCenterName: string
  /** For one unit of the product. */
  stdHours: number
  pieceRate: number | null
  firstArticle: number
  goodQty: number
  scrapQty: number
  hours: number
  /** Empty while the operation is unscheduled. */
  planStart: string | null
  planEnd: string | null
}

export interface WorkOrder extends WorkOrderRow {
  materials: WoMaterial[]
  ops: WoOp[]
}

export interface WorkOrderQuery extends PageQuery {
  woNo?: string
  /** Looks in the product's code and name. */
  keyword?: string
  status?: WorkOrderStatus
  /** The range of the planned start. */
  beginDate?: string
  endDate?: string
  /** In progress after the planned finish. */
  late?: boolean
  /** In progress, with materials still to be issued. */
  toIssue?: boolean
}

export type WoSplitPayload = Pick<WorkOrderPayload, 'qty' | 'planStart' | 'planEnd'>

export type WoReworkPayload = Omit<WorkOrderPayload, 'bomId'>

export interface WoCloseCost {
  /** The order is costed at standard cost. */
  standard: boolean
  finishedQty: number
  costVisible: boolean
  total: number | null
  toStock: number | null
  toExpense: number | null
}

export interface WoDoc {
  id: number
  docNo: string
  kind: WoDocKind
  warehouseName: string
  bizDate: string
  totalQty: number
  materialCost?: number | null
  laborCost?: number | null
  overheadCost?: number | null
  /** Empty while the cost of a receipt is an estimate. */
  costBasis?: string | null
  /** What a return changed the value of the stock by. */
  stockCostAdjust?: number | null
  wmsDocNo: string
  createByName: string
}

/** The documents that are posted to the order itself; a supplement is issued through its request. */
export type WoPostKind = 'issue' | 'return' | 'finish' | 'scrap'

export interface WoDocItemPayload {
  materialId: number
  locationId: number | null
  batchNo: string | null
  productionDate: string | null
  expiryDate: string | null
  qty: number
  /** Joined by commas. */
  serialNos: string | null
  costPrice: number | null
}

export interface WoDocPayload {
  warehouseId: number
  bizDate: string
  remark: string | null
  items: WoDocItemPayload[]
}

export interface WoReportPayload {
  opId: number
  reportDate: string | null
  goodQty: number | null
  scrapQty: number | null
  hours: number | null
  remark: string
  operatorId: number | null
  equipmentId: number | null
  moldId: number | null
}

export interface WoReport {
  id: number
  reportDate: string
  opSeq: number
  opName: string
  goodQty: number
  scrapQty: number
  hours: number
  operatorName: string | null
  createByName: string
  pieceWage: number | null
  equipmentName: string | null
  moldCode: string | null
  shots: number | null
  remark: string | null
}

export interface SupplementPayload {
  woId: number
  /** Dictionary mes_supplement_reason */
  reason: string
  remark: string | null
  items: { materialId: number; qty: number }[]
}

export interface SupplementRow extends Omit<SupplementPayload, 'items'> {
  id: number
  suppNo: string
  woNo: string
  productCode: string
  productName: string
  totalQty: number
  status: SupplementStatus
  flowInstanceId: number | null
  createBy: number
  createByName: string
  createTime: string
  approveByName: string | null
  approveTime: string | null
  issueByName: string | null
  issueTime: string | null
  /** The issue document. */
  docNo: string | null
}

export interface SupplementItem extends WoItem {
  id: number
  qty: number
  issuedQty: number
}

export interface Supplement extends SupplementRow {
  items: SupplementItem[]
}

export interface SupplementQuery extends PageQuery {
  keyword?: string
  status?: SupplementStatus
  reason?: string
}

export const listWorkOrders = (query: WorkOrderQuery) =>
  apiClient.get<PageResult<WorkOrderRow>>('/mes/wo', { params: query })

export const getWorkOrder = (id: number) => apiClient.get<WorkOrder>(`/mes/wo/${id}`)

export const createWorkOrder = (body: WorkOrderPayload) => apiClient.post('/mes/wo', body)

export const updateWorkOrder = (id: number, body: WorkOrderPayload) => apiClient.put(`/mes/wo/${id}`, body)

export const releaseWorkOrder = (id: number) => apiClient.post(`/mes/wo/${id}/release`)

export const closeWorkOrder = (id: number) => apiClient.post(`/mes/wo/${id}/close`)

export const getWorkOrderCloseCost = (id: number) => apiClient.get<WoCloseCost>(`/mes/wo/${id}/close-cost`)

export const reportWorkOrder = (id: number, body: WoReportPayload) =>
  apiClient.post(`/mes/wo/${id}/report`, body)

export const listWorkOrderReports = (query: PageQuery & { woId: number }) =>
  apiClient.get<PageResult<WoReport>>('/mes/wo/reports', { params: query })

export const changeWorkOrderQty = (id: number, qty: number) => apiClient.put(`/mes/wo/${id}/qty`, { qty })

/** Answers the new order's id. */
export const splitWorkOrder = (id: number, body: WoSplitPayload) =>
  apiClient.post<number>(`/mes/wo/${id}/split`, body)

/** Answers the new order's id. */
export const createReworkOrder = (body: WoReworkPayload, sourceWoId?: number) =>
  apiClient.post<number>('/mes/wo/rework', body, { params: { sourceWoId } })

export const postWorkOrderDoc = (id: number, kind: WoPostKind, body: WoDocPayload) =>
  apiClient.post(`/mes/wo/${id}/${kind}`, body)

export const listWorkOrderDocs = (query: PageQuery & { woId: number }) =>
  apiClient.get<PageResult<WoDoc>>('/mes/wo/docs', { params: query })

export const listSupplements = (query: SupplementQuery) =>
  apiClient.get<PageResult<SupplementRow>>('/mes/supplement', { params: query })

export const getSupplement = (id: number) => apiClient.get<Supplement>(`/mes/supplement/${id}`)

export const createSupplement = (body: SupplementPayload) => apiClient.post('/mes/supplement', body)

export const cancelSupplement = (id: number) => apiClient.post(`/mes/supplement/${id}/cancel`)

/** Answers the number of the issue document. */
export const issueSupplement = (id: number, body: WoDocPayload) =>
  apiClient.post<string>(`/mes/supplement/${id}/issue`, body)
