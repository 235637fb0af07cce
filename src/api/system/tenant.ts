/*
 * Manages tenants, the packages that bundle menus for them, and the catalogue of feature modules.
 * A tenant points at a package by `packageId`, or has none and is created from chosen modules. The
 * catalogue leads from an industry to module keys and from each module to menu ids, which are what
 * gets saved. Tenants are listed in pages, packages as a plain array.
 */
import type { MenuRecord } from '@/utils/layout/menus'
import { apiClient, idPath, type PageQuery, type PageResult } from '../client'

export interface TenantBody {
  name: string
  /** Null for a tenant that was given feature modules instead. */
  packageId: number | null
  contactName: string | null
  contactPhone: string | null
  /** Null for never. */
  expireTime: string | null
  /** Null for unlimited. */
  accountLimit: number | null
  status: number
  remark: string | null
}

export interface TenantRecord extends TenantBody {
  id: number
  /** The operator's own tenant. */
  platform: boolean
  packageName?: string | null
  accountCount: number
  adminUserId: number
  adminUsername: string
  createTime: string
}

/**
 * The administrator's name and password are given on creation only; `updateTenant` has no place
 * for them.
 */
export interface NewTenant extends TenantBody {
  adminUsername: string
  adminPassword: string
  /**
   * For a tenant whose `packageId` is null, the menu ids of its chosen modules.
   */
  menuIds?: number[]
  templateName?: string
}

export interface TenantQuery {
  name?: string
  status?: number
}

export interface TenantPackageBody {
  name: string
  status: number
  remark: string | null
  menuIds: number[]
}

export interface TenantPackage extends TenantPackageBody {
  id: number
  tenantCount: number
  createTime: string
}

/**
 * Find its `features` by key among the modules of the same catalogue to reach their menu ids.
 */
export interface IndustryTemplate {
  key: string
  name: string
  description: string
  /** Keys of feature modules. */
  features: string[]
}

/**
 * `requires` may be null, so test it before following the dependencies, which are module keys and
 * not menu ids.
 */
export interface FeatureModule {
  key: string
  name: string
  description: string
  /** The title that it is listed under. */
  group: string
  /** Part of every selection. */
  required: boolean
  /** The keys of the modules that it depends on. */
  requires: string[] | null
  /**
   * Tenants and packages accept these ids and no module keys, so a selection must be turned into
   * ids before it is saved.
   */
  menuIds: number[]
}

export interface FeatureCatalog {
  industries: IndustryTemplate[]
  features: FeatureModule[]
}

/**
 * One id or several, put into a single request by `idPath`.
 */
type Ids = number | number[]

export const listTenants = (params: TenantQuery & PageQuery) =>
  apiClient.get<PageResult<TenantRecord>>('/system/tenant', { params })
export const getTenant = (id: number) => apiClient.get<TenantRecord>(`/system/tenant/${id}`)
export const createTenant = (body: NewTenant) => apiClient.post('/system/tenant', body)
export const updateTenant = (id: number, body: TenantBody) => apiClient.put(`/system/tenant/${id}`, body)
/**
 * Sends the status alone, so a switch in a list need not gather the other fields that `TenantBody`
 * demands.
 */
export const setTenantStatus = (id: number, status: number) =>
  apiClient.put(`/system/tenant/${id}/status`, { status })
export const deleteTenants = (ids: Ids) => apiClient.delete(`/system/tenant/${idPath(ids)}`)

export const listTenantPackages = (params: { name?: string }) =>
  apiClient.get<TenantPackage[]>('/system/tenant-package', { params })
/**
 * Enough for choosing a package; its menus have to be fetched with `getTenantPackage`.
 */
export const listTenantPackageOptions = () =>
  apiClient.get<Pick<TenantPackage, 'id' | 'name'>[]>('/system/tenant-package/options')
export const getFeatureCatalog = () => apiClient.get<FeatureCatalog>('/system/tenant-package/features')
export const getPackageMenuTree = () => apiClient.get<MenuRecord[]>('/system/tenant-package/menu-tree')
export const getTenantPackage = (id: number) => apiClient.get<TenantPackage>(`/system/tenant-package/${id}`)
export const createTenantPackage = (body: TenantPackageBody) => apiClient.post('/system/tenant-package', body)
export const updateTenantPackage = (id: number, body: TenantPackageBody) =>
  apiClient.put(`/system/tenant-package/${id}`, body)
export const deleteTenantPackages = (ids: Ids) => apiClient.delete(`/system/tenant-package/${idPath(ids)}`)
