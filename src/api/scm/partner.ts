import { apiClient, idPath, type PageQuery, type PageResult, type Switchable } from '@/api/client'
import type { CustomerChannel } from '@/enums'
import type { Importer, ImportResult } from '@/utils/importRows'

/** What a user writes about a customer or a supplier. */
interface PartnerPayload {
  code: string
  name: string
  level: string | null
  contact: string | null
  phone: string | null
  address: string | null
  taxNo: string | null
  /** 0 for cash. */
  paymentDays: number | null
  remark: string | null
}

export interface CustomerPayload extends PartnerPayload {
  /** Which of the materials' sales prices applies when nothing better is agreed: 0 is retail. */
  priceLevel: number | null
  /** Null for no limit. */
  creditLimit: number | null
  channel: CustomerChannel | null
  region: string | null
  ownerId: number | null
}

export interface SupplierPayload extends PartnerPayload {
  email: string | null
  bankName: string | null
  bankAccount: string | null
}

export interface Customer extends CustomerPayload {
  id: number
  status: number
  ownerName: string | null
}

export interface Supplier extends SupplierPayload {
  id: number
  status: number
}

/** The records of each kind; the kind is also their place in the path. */
interface Records {
  customer: { row: Customer; payload: CustomerPayload }
  supplier: { row: Supplier; payload: SupplierPayload }
}

export type PartnerKind = keyof Records
export type Partner<Kind extends PartnerKind = PartnerKind> = Records[Kind]['row']

export interface PartnerQuery extends PageQuery {
  /** Code or name. */
  keyword?: string
  level?: string
  status?: number
  /** Customers only, like the region. */
  channel?: string
  region?: string
}

/** A partner as pickers know it. */
export type PartnerOption = Pick<
  Partner,
  'id' | 'code' | 'name' | 'level' | 'contact' | 'phone' | 'address'
> &
  Switchable

export interface CustomerCredit {
  /** Null for no limit. */
  creditLimit: number | null
  receivable?: number | null
  /** What is ordered but not yet delivered. */
  openOrders?: number | null
}

export const listPartners = <Kind extends PartnerKind>(kind: Kind, query: PartnerQuery) =>
  apiClient.get<PageResult<Partner<Kind>>>(`/scm/${kind}`, { params: query })

export const getPartner = <Kind extends PartnerKind>(kind: Kind, id: number) =>
  apiClient.get<Partner<Kind>>(`/scm/${kind}/${id}`)

/** Answers the new record's id. */
export const createPartner = <Kind extends PartnerKind>(kind: Kind, body: Records[Kind]['payload']) =>
  apiClient.post<number>(`/scm/${kind}`, body)

export const updatePartner = <Kind extends PartnerKind>(
  kind: Kind,
  id: number,
  body: Records[Kind]['payload'],
) => apiClient.put(`/scm/${kind}/${id}`, body)

export const updatePartnerStatus = (kind: PartnerKind, id: number, status: number) =>
  apiClient.put(`/scm/${kind}/${id}/status`, { status })

export const deletePartners = (kind: PartnerKind, ids: number | number[]) =>
  apiClient.delete(`/scm/${kind}/${idPath(ids)}`)

/** The partners whose code or name holds the keyword. */
export const listPartnerOptions = (kind: PartnerKind, keyword?: string) =>
  apiClient.get<PartnerOption[]>(`/scm/${kind}/options`, { params: { keyword: keyword || undefined } })

export const importPartners = (kind: PartnerKind, ...[body, settings]: Parameters<Importer>) =>
  apiClient.post<ImportResult>(`/scm/${kind}/import`, body, settings)

export const getCustomerCredit = (id: number) => apiClient.get<CustomerCredit>(`/scm/customer/${id}/credit`)

/** A better price from a quantity on. */
export interface SupplierPriceTier {
  minQty: number | null
  price: number | null
}

export interface SupplierPricePayload {
  supplierId: number
  materialId: number
  /** Per base unit, tax included. */
  price: number
  /** Percent. */
  taxRate: number | null
  leadDays: number
  minQty: number | null
  /** 1 for the material's usual supplier. */
  isDefault: number
  remark: string | null
  /** Dates; null for no limit. */
  validFrom: string | null
  validTo: string | null
  tiers: SupplierPriceTier[]
}

export interface SupplierPrice extends Omit<SupplierPricePayload, 'tiers'> {
  id: number
  materialCode: string
  materialName: string
  spec: string
  unit: string
  tiers?: SupplierPriceTier[]
}

/** What was paid on a receipt. */
export interface SupplierPriceHistoryRow {
  bizDate: string
  docNo: string
  supplierName: string
  qty: number
  price: number
  taxRate: number | null
}

const pricePath = '/scm/supplier-price'

export const listSupplierPrices = (query: PageQuery & { supplierId?: number; keyword?: string }) =>
  apiClient.get<PageResult<SupplierPrice>>(pricePath, { params: query })

export const listSupplierPricesBySupplier = (supplierId: number) =>
  apiClient.get<SupplierPrice[]>(`${pricePath}/supplier/${supplierId}`)

export const createSupplierPrice = (body: SupplierPricePayload) => apiClient.post(pricePath, body)

export const updateSupplierPrice = (id: number, body: SupplierPricePayload) =>
  apiClient.put(`${pricePath}/${id}`, body)

export const deleteSupplierPrices = (ids: number | number[]) =>
  apiClient.delete(`${pricePath}/${idPath(ids)}`)

export const listSupplierPriceTiers = (id: number) =>
  apiClient.get<SupplierPriceTier[]>(`${pricePath}/${id}/tiers`)

/** All suppliers' receipts of the material, or those of one. */
export const listSupplierPriceHistory = (query: { materialId: number; supplierId?: number }) =>
  apiClient.get<SupplierPriceHistoryRow[]>(`${pricePath}/history`, { params: query })

/** What a supplier delivered in a period, with its latest evaluation. Rates are percentages, null without a basis. */
export interface SupplierKpi {
  supplierId: number
  supplierCode: string
  supplierName: string
  level: string | null
  orderCount: number
  purchaseAmount: number
  onTimeRate: number | null
  onTimeLines: number
  inLines: number
  iqcPassRate: number | null
  iqcPassBatches: number
  iqcBatches: number
  claimCount: number
  claimAmount: number
  returnRate: number | null
  returnQty: number
  inQty: number
  lastScore: number | null
  lastGrade: string | null
  lastPeriod: string | null
}

export interface SupplierEvalPayload {
  supplierId: number
  /** A quarter, such as 2026-Q1. */
  period: string
  qualityScore: number
  deliveryScore: number
  priceScore: number
  serviceScore: number
  remark: string | null
}

export interface SupplierEval extends SupplierEvalPayload {
  id: number
  supplierCode: string
  supplierName: string
  totalScore: number
  grade: string
  createByName: string
  createTime: string
}

const evalPath = '/scm/supplier-eval'

export const listSupplierKpis = (
  query: PageQuery & { keyword?: string; beginDate?: string; endDate?: string },
) => apiClient.get<PageResult<SupplierKpi>>('/scm/supplier/kpi', { params: query })

export const listSupplierEvals = (query: PageQuery & { supplierId?: number; period?: string }) =>
  apiClient.get<PageResult<SupplierEval>>(evalPath, { params: query })

export const createSupplierEval = (body: SupplierEvalPayload) => apiClient.post(evalPath, body)

export const deleteSupplierEvals = (ids: number | number[]) => apiClient.delete(`${evalPath}/${idPath(ids)}`)
