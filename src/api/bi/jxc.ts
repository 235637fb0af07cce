/*
 * Queries the sales and purchase reports, their detail lines and exports, and the related views of
 * business, assets, goods and customer segments. A page collects a `JxcFilter`, `filled` strips
 * its blank fields, and `apiClient` sends the rest as query parameters. `JxcFigures` is the common
 * set of figures behind grouped rows, trends and totals, so a change to it reaches all of these.
 * The calls only read.
 */
import type { GoodsRankBy, JxcDimension, RfmSegment, TradeKind } from '@/enums'
import { apiClient, type PageQuery, type PageResult } from '../client'

/**
 * Becomes a segment of the URL, so sales and purchases share the same three calls and row types.
 */
export type JxcReport = 'sales' | 'purchase'
export type GoodsView = 'top' | 'slow' | 'overstock' | 'shortage' | 'turnover'

/** Null for the lines that have no value for the dimension. */
export type GroupKey = string | number | null

export interface JxcFilter {
  begin: string
  end: string
  partnerId?: number | null
  salesmanId?: number | string | null
  category?: string | null
  brand?: string | null
  region?: string | null
  warehouseId?: number | null
  keyword?: string
}

/**
 * Narrows a report to the lines behind one of its groups: `dim` is the dimension it was grouped by
 * and `key` the `groupKey` of the row.
 */
export interface JxcDetailQuery extends JxcFilter {
  dim?: JxcDimension
  key?: GroupKey
}

/** Amounts are in the base currency and, but for `taxedAmount`, without tax; the margin is in percent. */
export interface JxcFigures {
  bizQty: number
  returnQty: number
  netQty: number
  bizAmount: number
  returnAmount: number
  netAmount: number
  taxedAmount: number
  /**
   * Cost, profit and margin may be missing or null, while quantities and amounts are required.
   * Treat a missing cost as unknown: as 0 it would turn the whole amount into profit.
   */
  cost?: number | null
  /** The lines that are valued at the reference cost. */
  missingCost?: number | null
  profit?: number | null
  margin?: number | null
  avgPrice: number | null
  docCount: number
}

export interface JxcGroupRow extends JxcFigures {
  groupKey: GroupKey
  groupName?: string | null
}

export interface JxcReportResult {
  rows: JxcGroupRow[]
  /** Of all data, also when the rows are cut short. */
  total: Partial<JxcFigures>
  /**
   * When true, adding up `rows` need not give `total`, so take sums from `total`.
   */
  truncated: boolean
}

export interface JxcDetailLine {
  docId: number
  docNo: string
  kind: TradeKind
  bizDate: string
  partnerName: string
  salesmanName?: string | null
  materialCode: string
  materialName: string
  spec?: string | null
  unit: string
  category?: string | null
  brand?: string | null
  warehouseName: string
  qty: number
  price: number
  amount: number
  taxedAmount: number
  cost?: number | null
  /** 0 or empty when the line is valued at the reference cost. */
  costed?: number | null
  profit?: number | null
  remark?: string | null
}

/**
 * Rows as JSON rather than a finished file, and without paging. The client's default time limit of
 * 15 seconds applies to it.
 */
export interface JxcDetailExport {
  rows: JxcDetailLine[]
  truncated: boolean
}

export interface JxcBusinessResult {
  total: Partial<JxcFigures>
  trend: JxcGroupRow[]
  /** Null unless the user's data scope covers everything. */
  cash: { period: number; receipt: number; payment: number; net: number }[] | null
  salesmen: JxcGroupRow[]
  /** The entry without a key stands for all others. */
  customers: JxcGroupRow[]
  /**
   * Don't use the length of `customers` instead, since one of its entries can stand for many
   * customers.
   */
  customerCount: number
}

export interface PartnerBalance {
  partnerId: number
  partnerName: string
  amount: number
}

export interface FundBalance {
  accountId: number
  code: string
  name: string
  balance: number
}

type Balance =
  | 'arBalance'
  | 'arOverdue'
  | 'notesReceivable'
  | 'advancePaid'
  | 'apBalance'
  | 'notesPayable'
  | 'advanceReceived'

export interface JxcAssetsResult {
  asOf: string
  live: boolean
  inventoryEstimated: boolean
  unvouchered?: { count: number; receipt: number; payment: number } | null
  cashBalance: number
  bankBalance: number
  inventoryAmount: number
  netAssets: number
  /**
   * A balance may be absent here, unlike the cash, bank and stock amounts above, which are
   * required.
   */
  balances: Partial<Record<Balance, number>>
  funds: FundBalance[]
  inventoryByWarehouse: { name: string; amount: number }[]
  inventoryByCategory: { key: string | null; amount: number }[]
  topReceivables: PartnerBalance[]
  topPayables: PartnerBalance[]
}

/**
 * Leaves out partner, salesman and region, so the compiler rejects an object literal that passes
 * them, and adds paging.
 */
export interface JxcGoodsQuery extends Omit<JxcFilter, 'partnerId' | 'salesmanId' | 'region'>, PageQuery {
  rankBy: GoodsRankBy
  slowQty?: number | null
  overstockDays?: number | null
}

/**
 * One row type serves all five views. Which figures are filled depends on the view asked for, and
 * the compiler can't tell, so each one needs a check before use.
 */
export type GoodsFigure =
  | 'salesQty'
  | 'salesAmount'
  | 'cost'
  | 'profit'
  | 'margin'
  | 'stockQty'
  | 'stockAmount'
  | 'coverDays'
  | 'availableQty'
  | 'safetyStock'
  | 'soOpen'
  | 'gapQty'
  | 'poOpen'
  | 'openQty'
  | 'closeQty'
  | 'turnover'
  | 'turnoverDays'

/** With the figures of its view. */
export interface JxcGoodsRow extends Partial<Record<GoodsFigure, number | null>> {
  materialId: number
  code: string
  name: string
  spec?: string | null
  unit: string
  category?: string | null
  brand?: string | null
  lastSaleDate?: string | null
}

export interface JxcRfmRow extends Record<'recency' | 'frequency' | 'monetary' | 'r' | 'f' | 'm', number> {
  customerId: number
  code: string
  name: string
  lastDate: string
  segment: RfmSegment
}

/**
 * Comes in one piece, without paging: the customers, the averages over them and the summary by
 * segment.
 */
export interface JxcRfmResult extends Record<'avgR' | 'avgF' | 'avgM', number> {
  rows: JxcRfmRow[]
  segments: { segment: RfmSegment; count: number; monetary: number }[]
}

/** Without the fields that have no value. */
const filled = (query: object) => ({
  params: Object.fromEntries(Object.entries(query).filter(([, value]) => value != null && value !== '')),
})

/**
 * `filled` drops null, undefined and empty text but keeps 0. From `{ warehouseId: 3, brand: '',
 * region: null }` only `warehouseId=3` is sent. The client then trims a `keyword` and brings it to
 * half width.
 */
export const getJxcReport = (report: JxcReport, query: JxcFilter & { groupBy: JxcDimension }) =>
  apiClient.get<JxcReportResult>(`/bi/jxc/${report}`, filled(query))
export const getJxcDetail = (report: JxcReport, query: JxcDetailQuery & PageQuery) =>
  apiClient.get<PageResult<JxcDetailLine>>(`/bi/jxc/${report}/detail`, filled(query))
export const exportJxcReport = (report: JxcReport, query: JxcDetailQuery) =>
  apiClient.get<JxcDetailExport>(`/bi/jxc/${report}/export`, filled(query))
export const getJxcBusiness = (query: JxcFilter) =>
  apiClient.get<JxcBusinessResult>('/bi/jxc/business', filled(query))
/**
 * Takes a single day instead of a period and none of the other filters.
 */
export const getJxcAssets = (query: { asOf: string }) =>
  apiClient.get<JxcAssetsResult>('/bi/jxc/assets', filled(query))
/**
 * A limit of 0 is a value of its own here: `slowQty: 0` is sent, whereas `slowQty: null` is left
 * out.
 */
export const getJxcGoods = (view: GoodsView, query: JxcGoodsQuery) =>
  apiClient.get<PageResult<JxcGoodsRow>>(`/bi/jxc/goods/${view}`, filled(query))
export const getJxcRfm = (query: Pick<JxcFilter, 'begin' | 'end' | 'region' | 'keyword'>) =>
  apiClient.get<JxcRfmResult>('/bi/jxc/rfm', filled(query))
