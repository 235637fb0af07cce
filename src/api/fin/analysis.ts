import { apiClient } from '@/api/client'
import type { GrossMarginGroup, TradeKind } from '@/enums'
import type { Period } from '@/utils/fin/period'

export interface GrossMargin {
  revenue: number
  cost: number
  profit: number
  /** In percent. */
  margin: number | null
}

export interface GrossMarginGroupRow extends GrossMargin {
  /** A period when grouped by month. */
  groupKey: number | string
  groupName: string
  qty: number
  /** How many of its lines were valued at the reference cost. */
  missingCost: number
}

export interface GrossMarginLine extends GrossMargin {
  docId: number
  docNo: string
  kind: TradeKind
  bizDate: string
  customerName: string
  materialCode: string
  materialName: string
  spec?: string | null
  qty: number
  unit?: string | null
  /** 0 when the cost is the reference cost. */
  costed: number
}

export interface GrossMarginReport<Row> {
  rows: Row[]
  total: GrossMargin
  /** The server has left rows out. */
  truncated: boolean
}

export interface GrossMarginQuery {
  begin: string
  end: string
  customerId?: number | null
}

export interface InventoryAccountRow {
  code: string
  name: string
  glBalance: number
  /** Null for an account that the cost ledger doesn't keep. */
  costAmount: number | null
  diff: number | null
}

export interface InventoryQtyDiff {
  materialId: number
  code: string
  name: string
  costQty: number
  stockQty: number
}

export interface InventoryAnalysis {
  period: Period
  accounts: InventoryAccountRow[]
  qtyDiffs: InventoryQtyDiff[]
}

export interface StockAgeQuery {
  asOf?: string
  warehouseId?: number | null
  category?: string
  keyword?: string
  /** The age limits in days, as the user typed them. */
  buckets?: string
}

export interface StockAgeRow {
  materialId: number
  code: string
  name: string
  spec?: string | null
  qty: number
  unit?: string | null
  amount: number
  /** One for each bucket. */
  ages: { qty: number; amount: number }[]
  /** Absent when the stock is older than the records. */
  oldestDate?: string | null
}

export interface StockAgeAnalysis {
  buckets: { label: string }[]
  total: { amount: number; ages: { amount: number }[] }
  rows: StockAgeRow[]
}

export const getGrossMarginAnalysis = (query: GrossMarginQuery & { groupBy: GrossMarginGroup }) =>
  apiClient.get<GrossMarginReport<GrossMarginGroupRow>>('/fin/analysis/gross-margin', { params: query })

export const getGrossMarginDetail = (query: GrossMarginQuery & { keyword?: string }) =>
  apiClient.get<GrossMarginReport<GrossMarginLine>>('/fin/analysis/gross-margin/detail', { params: query })

export const getInventoryAnalysis = (period: Period) =>
  apiClient.get<InventoryAnalysis>('/fin/analysis/inventory', { params: { period } })

export const getStockAgeAnalysis = (query: StockAgeQuery) =>
  apiClient.get<StockAgeAnalysis>('/fin/analysis/stock-age', { params: query })
