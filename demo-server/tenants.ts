// The companies that use this installation, and which menus each may have. All keep their own people and roles here, but
// business data has only the platform's own company: whatever else others ask for is refused (see `api.ts`).
import type { TenantPackageBody, TenantBody } from '../src/api/system/tenant.ts'
import { companyName } from './people.ts'
import { defineTable, type Database, type Row } from './state.ts'

export const PLATFORM_TENANT = 1

export interface Tenant extends TenantBody, Row {
  adminUserId: number
  createTime: string
  /** What it may use while it has no package. */
  menuIds: number[]
}

export const tenantPackages = defineTable<TenantPackageBody & Row & { createTime: string }>()

export const tenants = defineTable<Tenant>(() => [
  {
    id: PLATFORM_TENANT,
    name: companyName,
    packageId: null,
    contactName: '沈嘉禾',
    contactPhone: '13800001001',
    expireTime: null,
    accountLimit: null,
    status: 1,
    remark: '',
    adminUserId: 1,
    menuIds: [],
  },
])

/** Whether a role, a department or a position is the user's own company's; the platform's own may leave the tenant out. */
export const isOwn =
  ({ tenantId: own }: { tenantId: number }) =>
  ({ tenantId = PLATFORM_TENANT }: { tenantId?: number }): boolean =>
    tenantId === own

/** Of the given menus, those that the tenant's people may be granted. */
export function withinTenant<Menu extends Row>(db: Database, tenantId: number, all: Menu[]): Menu[] {
  if (tenantId === PLATFORM_TENANT) return all
  const tenant = db(tenants).find(tenantId)
  const ids = new Set((db(tenantPackages).find(tenant?.packageId) ?? tenant)?.menuIds)
  return all.filter(({ id }) => ids.has(id))
}
