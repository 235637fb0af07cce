import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { PriceLevelField } from '@/api/wms/material'
import type { PriceSource } from '@/enums'
import type { Importer, ImportResult } from '@/utils/importRows'

/** Prices are per base unit, in the base currency and with tax; tax rates are percentages. */
export interface DefaultPrice {
  materialId: number
  /** Null when no price is known. */
  price: number | null
  taxRate: number | null
  source: PriceSource | null
}

export interface DefaultPriceQuery {
  /** "sales" or "purchase", in any case. */
  kind?: string
  partnerId?: number | null
  materialIds: number[]
  /** Beside the materials; an empty one counts as 1. */
  qtys?: (number | string | null | undefined)[]
  date?: string | null
}

/** One answer per material, in their order. */
export const getDefaultPrices = ({ kind, materialIds, qtys, ...query }: DefaultPriceQuery) =>
  apiClient.get<DefaultPrice[]>('/scm/pricing/default', {
    params: {
      ...query,
      kind: kind?.toUpperCase(),
      materialIds: materialIds.join(),
      qtys: qtys?.map((qty) => (qty || qty === 0 ? qty : 1)).join(),
    },
  })

export interface PriceReferenceQuery {
  materialId: number
  partnerId?: number
  kind: string
  /** Code or name of the partner. */
  keyword?: string
  start?: string
  end?: string
}

interface PriceReferencePartner {
  partnerCode: string
  partnerName: string
}

export interface PriceHistoryRow extends PriceReferencePartner {
  bizDate: string
  docNo: string
  qty: number
  price: number
  amount: number
  remark: string | null
}

export interface PurchaseQtyRow extends PriceReferencePartner {
  times: number
  qty: number
  amount: number
  avgPrice: number
  lastDate: string
}

export interface PriceComparisonRow extends PriceReferencePartner {
  lastDate: string
  lastPrice: number
  minDate: string
  minPrice: number
  maxDate: string
  maxPrice: number
}

/** Without the parts that the user may not see. */
export interface PriceReference {
  sales?: PriceHistoryRow[]
  quotations?: PriceHistoryRow[]
  customerCompare?: PriceComparisonRow[]
  purchases?: PriceHistoryRow[]
  purchaseQty?: PurchaseQtyRow[]
  supplierCompare?: PriceComparisonRow[]
}

export const getPriceReference = (query: PriceReferenceQuery) =>
  apiClient.get<PriceReference>('/scm/pricing/reference', { params: query })

/** A material's sales prices by level. */
export interface GoodsPrice extends Record<PriceLevelField, number | null> {
  id: number
  code: string
  name: string
  spec: string
  unit: string
  category: string | null
  brand: string | null
  refCost: number | null
}

export interface GoodsPriceQuery extends PageQuery {
  /** Code, name or barcode. */
  keyword?: string
  category?: string
  brand?: string
  status?: number
}

/** A material with the prices that change. */
export type GoodsPriceChange = { id: number } & Partial<Record<PriceLevelField, number | null>>

export const listGoodsPrices = (query: GoodsPriceQuery) =>
  apiClient.get<PageResult<GoodsPrice>>('/scm/goods-price', { params: query })

/** Answers how many materials were changed. */
export const updateGoodsPrices = (changes: GoodsPriceChange[]) =>
  apiClient.put<number>('/scm/goods-price', changes)

export interface CustomerPricePayload {
  materialId: number
  price: number
  /** Null to keep the document's. */
  taxRate: number | null
  remark: string | null
}

export interface CustomerPrice extends CustomerPricePayload {
  materialCode: string
  materialName: string
}

export interface CustomerPriceExportRow extends CustomerPrice {
  customerCode: string
  customerName: string
  spec: string
  unit: string
}

export const listCustomerPrices = (customerId: number) =>
  apiClient.get<CustomerPrice[]>(`/scm/customer/${customerId}/prices`)

/** Replaces the customer's whole list. */
export const updateCustomerPrices = (customerId: number, prices: CustomerPricePayload[]) =>
  apiClient.put(`/scm/customer/${customerId}/prices`, prices)

/** The prices of one customer, or of all whose code or name holds the keyword. */
export const exportCustomerPrices = (query: { customerId?: number; keyword?: string }) =>
  apiClient.get<CustomerPriceExportRow[]>('/scm/customer-price/export', { params: query })

export const importCustomerPrices: Importer = (body, settings) =>
  apiClient.post<ImportResult>('/scm/customer-price/import', body, settings)

/** One of the nine sales prices of every material, under the name that the company gives it. */
export interface PriceLevel {
  /** 0 is retail, 1 to 8 are wholesale. */
  level: number
  name: string
  /** 0 hides the price; what is stored stays. */
  status: number
}

export const listPriceLevels = () => apiClient.get<PriceLevel[]>('/wms/price-level')

export const updatePriceLevels = (levels: PriceLevel[]) => apiClient.put('/wms/price-level', levels)
