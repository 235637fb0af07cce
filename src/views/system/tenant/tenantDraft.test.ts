/*
 * Checks which fields of a draft are sent when a tenant is created and when it is edited.
 */
import { expect, it } from 'vitest'
import { emptyTenant, toNewTenant, toTenantBody } from './tenantDraft'

/**
 * Has both a package and ticked menus, so that each way of creating must leave out the other's
 * choice.
 */
const draft = {
  ...emptyTenant(),
  name: '甲',
  packageId: 3,
  menuIds: [1],
  adminUsername: 'jia',
  adminPassword: 'secret',
}
const common = {
  name: '甲',
  contactName: '',
  contactPhone: '',
  expireTime: null,
  accountLimit: null,
  status: 1,
  remark: '',
}

it('creates by template or by package, never by both', () => {
  const created = { ...common, adminUsername: 'jia', adminPassword: 'secret' }
  // The draft has no template name, so the translated word for a custom one is filled in.
  expect(toNewTenant(draft)).toEqual({ ...created, packageId: null, menuIds: [1], templateName: '自定义' })
  expect(toNewTenant({ ...draft, mode: 'package' })).toEqual({ ...created, packageId: 3 })
})

it('edits without the administrator, and gives unknown fields back', () => {
  // The form knows nothing of the domain, yet it must come back; the counts and names that the
  // server works out must not.
  const loaded = { ...draft, accountCount: 4, adminUserId: 9, packageName: '版', domain: 'jia.example.com' }
  expect(toTenantBody(loaded)).toEqual({ ...common, packageId: 3, domain: 'jia.example.com' })
})
