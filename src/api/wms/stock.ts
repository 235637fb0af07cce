/*
 * Reads stock from several sides: what lies in which place, sums by material, the movements behind
 * them, and the traces of batches and serial numbers. All requests here are GETs that differ in
 * their filters and in the shape of their rows. Small shared types supply the material's texts,
 * the movement fields, the common filters and the period, so a change to one of them reaches
 * several rows or queries at once. Costs and amounts are optional as well as nullable, so code
 * that shows them has to cope with both.
 */
import type { AxiosRequestConfig } from 'axios'
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { SerialStatus, StockBizType } from '@/enums'

/** What a material is called wherever its stock is listed. */
interface MaterialText {
  materialCode: string
  materialName: string
  spec: string
}

/** The quantity of one material in one place and batch. */
export interface StockRow extends MaterialText {
  id: number
  materialId: number
  unit: string
  batchEnabled: number
  serialEnabled: number
  warehouseId: number
  warehouseName: string
  /** Null or 0 without a location. */
  locationId: number | null
  locationCode: string | null
  batchNo: string | null
  productionDate: string | null
  expiryDate: string | null
  qty: number
  /** The part of it that may not be used. */
  frozenQty: number
  /** Costs are answered to people who may see them. */
  unitCost?: number | null
  amount?: number | null
}

/**
 * Has no location or batch: the quantities are those of a material, not of one place.
 */
export interface StockSummaryRow extends MaterialText {
  materialId: number
  category: string | null
  unit: string
  serialEnabled: number
  safetyStock: number | null
  qty: number
  frozenQty: number
  unitCost?: number | null
  amount?: number | null
}

export interface StockTotals {
  qty: number
  amount?: number | null
}

/** Where serial numbers are held. */
export interface SerialSource {
  warehouseId?: number | null
  locationId?: number | null
  materialId?: number | null
  batchNo?: string | null
}

/** A movement of stock; quantities and cost amounts are positive in and negative out. */
interface Movement {
  id: number
  docNo: string
  bizType: StockBizType
  warehouseName: string
  partnerName: string | null
  qty: number
  bizPrice?: number | null
  costPrice?: number | null
  /** 1 when the cost is an estimate. */
  costEstimated?: number
  costAmount?: number | null
}

export interface StockLedgerRow extends Movement {
  bizDate: string
  /**
   * Can be null, so check it before opening a document by it.
   */
  docId: number | null
  sourceNo: string | null
  /** The business type of the stock document. */
  docBizType: string | null
  balanceQty: number
  balanceAmount?: number | null
}

/**
 * Answered as one object and not in pages, because the rows only make sense after the opening
 * figures. Quantities are signed, so a balance follows by adding alone: from an opening 10, rows
 * of 5 and -3 lead to 12.
 */
export interface StockLedger {
  beginDate: string
  openingQty: number
  openingAmount?: number | null
  openingEstimated?: boolean
  costVisible: boolean
  rows: StockLedgerRow[]
}

export interface StockFlowRow extends Movement, MaterialText {
  createTime: string
  createByName: string
  unit: string
  locationCode: string | null
  batchNo: string | null
}

/**
 * Each name becomes a required number of StockInOutRow through the Record there, so the columns
 * are added or removed here.
 */
type InOutQuantity =
  | 'openQty'
  | 'purchaseIn'
  | 'productionIn'
  | 'salesReturn'
  | 'otherIn'
  | 'salesOut'
  | 'productionOut'
  | 'purchaseReturn'
  | 'otherOut'
  | 'closeQty'

export interface StockInOutRow extends MaterialText, Record<InOutQuantity, number> {
  materialId: number
  category: string | null
  unit: string
}

export interface BatchTraceRow extends MaterialText {
  id: number
  materialId: number
  batchNo: string
  unit: string
  productionDate: string | null
  expiryDate: string | null
  qty: number
  createTime: string
}

export interface SerialTraceRow extends MaterialText {
  id: number
  serialNo: string
  status: SerialStatus
  warehouseName: string
  locationCode: string | null
  batchNo: string | null
  createTime: string
  updateTime: string
}

export interface SerialLog {
  id: number
  /** Above 0 for a movement in. */
  direction: number
  bizType: StockBizType
  docNo: string
  warehouseName: string
  locationCode: string | null
  createTime: string
  createByName: string | null
}

interface StockFilters {
  warehouseId?: number
  materialId?: number
  /** Material code or name. */
  keyword?: string
  category?: string
}

export interface StockQuery extends StockFilters, PageQuery {
  showZero?: boolean
  locationId?: number
  batchNo?: string
}

/**
 * Offers no filter by location or batch, in line with its rows, which don't have these fields.
 */
export interface StockSummaryQuery extends StockFilters, PageQuery {
  showZero?: boolean
  lowStock?: boolean
}

/**
 * Either end may be left out; axios drops undefined parameters from the query string.
 */
interface Period {
  beginDate?: string
  endDate?: string
}

export const listStock = (query: StockQuery) =>
  apiClient.get<PageResult<StockRow>>('/wms/stock', { params: query })

export const listStockSummary = (query: StockSummaryQuery) =>
  apiClient.get<PageResult<StockSummaryRow>>('/wms/stock/summary', { params: query })

/**
 * Takes the filters of both lists without their paging, as a total is not about one page. Omit
 * works on types only: a variable that still holds paging fields is accepted, and they are sent
 * along.
 */
export const getStockTotals = (
  query: Omit<StockQuery & StockSummaryQuery, keyof PageQuery> & { summary?: boolean },
) => apiClient.get<StockTotals>('/wms/stock/total', { params: query })

/** By material id; materials without a cost are missing. Only for people who may see costs. */
export const getStockUnitCosts = (materialIds: number[]) =>
  apiClient.get<Record<number, number>>('/wms/stock/unit-cost', {
    params: { materialIds: materialIds.join() },
  })

/**
 * A ledger follows a single material, so `materialId` is required here, while StockFilters leaves
 * it optional.
 */
export const listStockHistory = (query: Period & { materialId: number; warehouseId?: number }) =>
  apiClient.get<StockLedger>('/wms/stock/history', { params: query })

/**
 * The four fields are picked by name, so a whole StockRow can be passed as the source without its
 * other fields reaching the query. Stock without a location has null or 0 as its location id; `||
 * undefined` turns both into undefined, which axios leaves out, and does the same for an empty
 * batch number. So warehouse 2, location 0 and material 5 are sent as warehouseId=2&materialId=5.
 * `config` comes last, and `params` in it would replace all of these.
 */
export const listStockSerials = (
  { warehouseId, locationId, materialId, batchNo }: SerialSource,
  config?: AxiosRequestConfig,
) =>
  apiClient.get<string[]>('/wms/stock/serials', {
    params: { warehouseId, locationId: locationId || undefined, materialId, batchNo: batchNo || undefined },
    ...config,
  })

export const listStockInOut = (query: PageQuery & Period & StockFilters) =>
  apiClient.get<PageResult<StockInOutRow>>('/wms/stock/in-out', { params: query })

export const listStockFlows = (
  query: PageQuery & Period & StockFilters & { bizType?: string; docNo?: string; batchNo?: string },
) => apiClient.get<PageResult<StockFlowRow>>('/wms/flow', { params: query })

export const listBatchTraces = (
  query: PageQuery & { batchNo?: string; keyword?: string; expireBefore?: string; inStock?: boolean },
) => apiClient.get<PageResult<BatchTraceRow>>('/wms/trace/batch', { params: query })

/**
 * Goes by the id of the trace row; the batch number is only a filter of the list.
 */
export const getBatchTrace = (id: number) => apiClient.get<BatchTraceRow>(`/wms/trace/batch/${id}`)

export const listSerialTraces = (
  query: PageQuery & { serialNo?: string; keyword?: string; status?: string; warehouseId?: number },
) => apiClient.get<PageResult<SerialTraceRow>>('/wms/trace/serial', { params: query })

/**
 * Needs the id of a SerialTraceRow, not the serial number printed in it.
 */
export const listSerialLogs = (id: number) => apiClient.get<SerialLog[]>(`/wms/trace/serial/${id}/logs`)
