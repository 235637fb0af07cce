import { apiClient, idPath, type PageQuery, type PageResult, type Switchable } from '@/api/client'
import type { CostMethod } from '@/enums'
import type { Importer, ImportResult } from '@/utils/importRows'

/** Sales prices per base unit, tax included, by price level: 0 is retail, 1 to 8 are wholesale. */
export const PRICE_LEVEL_FIELDS = [
  'retailPrice',
  'wholesalePrice1',
  'wholesalePrice2',
  'wholesalePrice3',
  'wholesalePrice4',
  'wholesalePrice5',
  'wholesalePrice6',
  'wholesalePrice7',
  'wholesalePrice8',
] as const

export type PriceLevelField = (typeof PRICE_LEVEL_FIELDS)[number]

/** What a user writes about a material. Quantities, prices and costs are per base unit. */
export interface MaterialPayload extends Record<PriceLevelField, number | null> {
  code: string
  name: string
  spec: string
  /** The base unit. */
  unit: string
  category: string | null
  brand: string | null
  batchEnabled: number
  serialEnabled: number
  /** Receipts stay frozen until they are inspected. */
  iqcRequired: number
  safetyStock: number | null
  reorderPoint: number | null
  reorderQty: number | null
  barcode: string | null
  defaultWarehouseId: number | null
  defaultLocationId: number | null
  refCost: number | null
  costMethod: CostMethod
  remark: string
}

export interface Material extends MaterialPayload {
  id: number
  status: number
}

export interface MaterialRow extends Material {
  createTime: string
  /** 1 for a style, whose variants are materials of their own. */
  isTemplate: number
  /** The style of a variant. */
  templateId: number | null
  /** A variant's attribute values in one text. */
  variantText: string | null
}

export interface MaterialQuery extends PageQuery {
  /** Code or name. */
  keyword?: string
  category?: string
  brand?: string
  status?: number
}

/** A material as pickers know it. */
export type MaterialOption = Pick<
  Material,
  | 'id'
  | 'code'
  | 'name'
  | 'spec'
  | 'unit'
  | 'barcode'
  | 'batchEnabled'
  | 'serialEnabled'
  | 'defaultWarehouseId'
  | 'defaultLocationId'
> &
  Switchable

export interface MaterialUnit {
  unit: string
  /** Base units in one of this unit. */
  ratio: number
  barcode: string | null
}

export interface MaterialBarcodeHit {
  material: MaterialOption
  /** Set when the barcode is that of an alternate unit. */
  unit?: string | null
  ratio?: number | null
}

export interface VariantValue {
  id: number
  value: string
  /** Its part of the variants' codes; the value itself when empty. */
  code: string | null
}

export interface VariantAttribute {
  id: number
  name: string
  sort: number
  status: number
  remark: string
  values: VariantValue[]
}

export type VariantAttributePayload = Omit<VariantAttribute, 'id' | 'values'> & {
  /** In their order; a value without an id is new, one that is missing is removed. */
  values: (Omit<VariantValue, 'id'> & { id?: number })[]
}

export interface MaterialVariant {
  id: number
  code: string
  name: string
  spec: string
  unit: string
  serialEnabled: number
  status: number
  variantText: string
  /** Attribute id to value id. */
  values: Record<number, number>
}

export interface MaterialVariants {
  template: Pick<Material, 'id' | 'code' | 'name' | 'unit'>
  attributes: Pick<VariantAttribute, 'id' | 'name' | 'values'>[]
  variants: MaterialVariant[]
}

const path = '/wms/material'

export const listMaterials = (query: MaterialQuery) =>
  apiClient.get<PageResult<MaterialRow>>(path, { params: query })

export const getMaterial = (id: number) => apiClient.get<Material>(`${path}/${id}`)

/** Answers the new material's id. */
export const createMaterial = (body: MaterialPayload) => apiClient.post<number>(path, body)

export const updateMaterial = (id: number, body: MaterialPayload) => apiClient.put(`${path}/${id}`, body)

export const updateMaterialStatus = (id: number, status: number) =>
  apiClient.put(`${path}/${id}/status`, { status })

export const deleteMaterials = (ids: number | number[]) => apiClient.delete(`${path}/${idPath(ids)}`)

/** The materials whose code, name or barcode holds the keyword. */
export const listMaterialOptions = (keyword?: string) =>
  apiClient.get<MaterialOption[]>(`${path}/options`, { params: { keyword: keyword || undefined } })

export const importMaterials: Importer = (body, settings) =>
  apiClient.post<ImportResult>(`${path}/import`, body, settings)

export const listMaterialUnits = (id: number) => apiClient.get<MaterialUnit[]>(`${path}/${id}/units`)

/** Replaces the whole list. */
export const saveMaterialUnits = (id: number, units: MaterialUnit[]) =>
  apiClient.put(`${path}/${id}/units`, units)

export const getMaterialByBarcode = (code: string) =>
  apiClient.get<MaterialBarcodeHit | null>(`${path}/barcode`, { params: { code } })

export const listMaterialTemplates = (keyword?: string) =>
  apiClient.get<Pick<Material, 'id' | 'code' | 'name'>[]>(`${path}/templates`, {
    params: { keyword: keyword || undefined },
  })

export const getMaterialVariants = (id: number) => apiClient.get<MaterialVariants>(`${path}/${id}/variants`)

/** Variant id to quantity, without defective goods. */
export const getVariantStock = (id: number) =>
  apiClient.get<Record<number, number>>(`${path}/${id}/variant-stock`)

/** Answers how many variants there are now that weren't before. */
export const generateVariants = (id: number, valueIds: Record<number, number[]>) =>
  apiClient.post<number>(`${path}/${id}/variants`, { valueIds })

export const listVariantAttributes = () => apiClient.get<VariantAttribute[]>('/wms/attribute')

export const createVariantAttribute = (body: VariantAttributePayload) =>
  apiClient.post('/wms/attribute', body)

export const updateVariantAttribute = (id: number, body: VariantAttributePayload) =>
  apiClient.put(`/wms/attribute/${id}`, body)

export const deleteVariantAttribute = (id: number) => apiClient.delete(`/wms/attribute/${id}`)
