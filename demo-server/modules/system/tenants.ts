/*
 * Defines the tenant and tenant package pages, seeds examples of both and serves their routes. A
 * new tenant, seeded or posted, goes through `openTenant`, which also creates its administrator's
 * role and account. A tenant opened with a package starts with an empty menu list of its own; one
 * opened without a package stores the list chosen for it, cut down by `granted`. `checkTenant`
 * guards both posting and updating, and disabling or removing a tenant signs its accounts out.
 */
import type { NewTenant, TenantBody, TenantRecord } from '../../../src/api/system/tenant.ts'
import { accountsOf, ADMIN_ROLE, roles, signOut, users } from '../../access.ts'
import { Refusal, type Text } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { setPassword } from '../../passwords.ts'
import type { Database } from '../../state.ts'
import { PLATFORM_TENANT, tenantPackages, tenants, type Tenant } from '../../tenants.ts'
import { menuTree } from '../auth.ts'
import { featureCatalog, grantableMenus } from './features.ts'
import { platformGroup } from './menuGroups.ts'
import { withAncestors } from './menus.ts'

const PACKAGES = '/system/tenant-package'
const EITHER_PAGE = { perm: ['sys:tenant:list', 'sys:tenantPackage:list'] }

/**
 * Builds the three button permissions of a page: `sys:tenant` with its names gives
 * `sys:tenant:add` labelled "Add tenants", and likewise for edit and remove.
 */
const buttons = (perms: string, [zh, en]: Text): Record<string, Text> => ({
  [`${perms}:add`]: [`新增${zh}`, `Add ${en}`],
  [`${perms}:edit`]: [`编辑${zh}`, `Edit ${en}`],
  [`${perms}:remove`]: [`删除${zh}`, `Delete ${en}`],
})

export default defineModule({
  name: 'system',
  menus: {
    '/system': [
      platformGroup(
        {
          id: 1003,
          name: ['租户管理', 'Tenants'],
          path: 'tenant',
          component: 'system/tenant/index',
          icon: 'ClusterOutlined',
          perms: 'sys:tenant:list',
          buttons: buttons('sys:tenant', ['租户', 'tenants']),
        },
        {
          id: 1004,
          name: ['租户套餐', 'Tenant Packages'],
          path: 'tenant-package',
          component: 'system/tenant-package/index',
          icon: 'GiftOutlined',
          perms: 'sys:tenantPackage:list',
          buttons: buttons('sys:tenantPackage', ['套餐', 'packages']),
        },
      ),
    ],
  },

  seed(db) {
    const year = Number(now().slice(0, 4))
    db(tenants).get(PLATFORM_TENANT).createTime = `${year - 2}-01-05 09:00:00`
    const { industries, features } = featureCatalog(db)
    for (const { name, description, features: keys } of industries) {
      // Required features go into every package, others only where the industry lists their key.
      // An empty array makes `flatMap` skip a feature.
      const ids = features.flatMap(({ key, required, menuIds }) =>
        required || keys.includes(key) ? menuIds : [],
      )
      db(tenantPackages).insert({
        name: `${name}版`,
        status: 1,
        remark: description,
        menuIds: withAncestors(db, ids),
        createTime: `${year - 2}-01-10 09:00:00`,
      })
    }
    // The last column is the year in which the terms end: one customer has until the end of next
    // year, the other ran out last year, so both states can be seen.
    const customers = [
      ['无锡启明精密机械有限公司', 'qiming', '华文', 1, 50, year + 1],
      ['杭州禾风商贸有限公司', 'hefeng', '章蕾', 2, 1, year - 1],
    ] as const
    // The package number also supplies the last digit of the phone number and, plus two, the month
    // of opening: package 2 gives month 04.
    for (const [name, adminUsername, contactName, packageId, accountLimit, lastYear] of customers) {
      const terms = { packageId, accountLimit, expireTime: `${lastYear}-12-31 23:59:59`, status: 1 }
      const contact = { contactName, contactPhone: `1370000100${packageId}`, remark: '' }
      const tenant = openTenant(db, { name, ...terms, ...contact }, adminUsername, [])
      tenant.createTime = `${year - 2}-0${packageId + 2}-18 10:30:00`
    }
  },

  routes({ db, get, post, resource }) {
    resource<Tenant, TenantRecord>('/system/tenant', tenants, {
      only: ['list', 'get', 'update', 'remove'],
      perms: 'sys:tenant',
      sort: (a, b) => a.id - b.id,
      // Leaves the menu list out of the answer and adds what the page shows. Only enabled accounts
      // are counted, and a tenant without a package gets null as its package name.
      show: ({ menuIds: _menuIds, ...tenant }) => ({
        ...tenant,
        platform: tenant.id === PLATFORM_TENANT,
        packageName: db(tenantPackages).find(tenant.packageId)?.name ?? null,
        accountCount: accountsOf(db, tenant.id).filter(({ status }) => status === 1).length,
        adminUsername: db(users).find(tenant.adminUserId)?.username ?? '',
      }),
      // Changed values are laid over the stored ones so that a partial update is checked as a
      // whole tenant. The menus come from the package held before the update: a tenant that leaves
      // package 2 keeps the menus package 2 holds at that moment.
      check(values, old) {
        checkTenant(db, { ...old!, ...values }, old)
        // Without its package it keeps what it had.
        values.menuIds = (db(tenantPackages).find(old!.packageId) ?? old!).menuIds
      },
      saved: ({ id, status }) => status !== 1 && signOutAll(db, id),
      // The refusal comes before anything is changed. Accounts are signed out while their rows
      // still exist, because `accountsOf` is needed to find them.
      removing({ id }) {
        if (id === PLATFORM_TENANT)
          throw new Refusal('平台租户不能删除', 'The platform tenant cannot be deleted')
        signOutAll(db, id)
        db(users).remove(accountsOf(db, id).map((user) => user.id))
        db(roles).remove(db(roles).rows.flatMap((role) => (role.tenantId === id ? role.id : [])))
      },
    })

    post<number, NewTenant>(
      '/system/tenant',
      ({ body }) => {
        // Taking these fields out of the body keeps the administrator's password and the template
        // name off the tenant row, which is built from the remaining `values`.
        const { adminUsername = '', adminPassword = '', menuIds = [], templateName: _name, ...values } = body
        const username = adminUsername.trim()
        checkTenant(db, values)
        // The sign-in page asks for the tenant only when it is told to, so names must differ across tenants.
        if (!username || db(users).rows.some((user) => [user.username, user.phone].includes(username))) {
          throw new Refusal('管理员账号为空或已被使用', 'The administrator’s username is empty or taken')
        }
        // `granted` runs before `openTenant` is entered, so an empty choice of menus is refused
        // before any row is inserted.
        const tenant = openTenant(db, values, username, values.packageId ? [] : granted(db, menuIds))
        setPassword(db, tenant.adminUserId, adminPassword)
        return tenant.id
      },
      { perm: 'sys:tenant:add' },
    )

    get(`${PACKAGES}/features`, ({ say }) => featureCatalog(db, say), EITHER_PAGE)
    get(`${PACKAGES}/menu-tree`, ({ say }) => menuTree(grantableMenus(db), say), EITHER_PAGE)
    get(
      `${PACKAGES}/options`,
      () => db(tenantPackages).rows.flatMap(({ id, name, status }) => (status === 1 ? { id, name } : [])),
      EITHER_PAGE,
    )

    // Serves both the count shown for a package and the refusal to delete one that is in use.
    const tenantCount = (id: number) => db(tenants).rows.filter(({ packageId }) => packageId === id).length
    resource(PACKAGES, tenantPackages, {
      perms: 'sys:tenantPackage',
      paged: false,
      labels: { name: ['套餐名称', 'Name'] },
      required: ['name'],
      unique: ['name'],
      sort: (a, b) => a.id - b.id,
      show: (row) => ({ ...row, tenantCount: tenantCount(row.id) }),
      check(values, old) {
        // An update that sends no menus has its old list filtered again. A new package without
        // menus ends up with an empty list, which `granted` refuses.
        values.menuIds = granted(db, values.menuIds ?? old?.menuIds ?? [])
      },
      removing({ id }) {
        if (tenantCount(id)) throw new Refusal('套餐正被租户使用，不能删除', 'Tenants still use the package')
      },
    })
  },
})

const signOutAll = (db: Database, tenantId: number) =>
  accountsOf(db, tenantId).forEach((account) => signOut(db, account))

/**
 * Quietly drops ids that may not be granted, then adds the ancestors of the rest so that each menu
 * can be reached in the tree. It refuses only when nothing is left.
 */
function granted(db: Database, wanted: number[]): number[] {
  const grantable = new Set(grantableMenus(db).map(({ id }) => id))
  const ids = withAncestors(
    db,
    wanted.filter((id) => grantable.has(id)),
  )
  if (!ids.length) throw new Refusal('请至少选择一个菜单', 'Choose at least one menu')
  return ids
}

/**
 * `old` must be the stored row itself, not a copy: it is compared by identity so that a tenant's
 * own name does not count as taken.
 */
function checkTenant(db: Database, values: TenantBody, old?: Tenant): void {
  const { name, packageId, expireTime, accountLimit, status } = values
  if (!name?.trim() || db(tenants).rows.some((row) => row !== old && row.name.trim() === name.trim())) {
    throw new Refusal('租户名称为空或已存在', 'The tenant’s name is empty or taken')
  }
  if (old?.id === PLATFORM_TENANT && (packageId || expireTime || accountLimit || status !== 1)) {
    throw new Refusal('平台租户不能停用或设置限制', 'The platform tenant cannot be disabled or limited')
  }
  // A disabled package is refused only when it is newly chosen. A tenant that already has it can
  // still be saved.
  if (packageId && packageId !== old?.packageId && db(tenantPackages).get(packageId).status !== 1) {
    throw new Refusal('套餐已停用', 'The package is disabled')
  }
}

/** A tenant begins with its administrator and their role. */
function openTenant(db: Database, values: TenantBody, username: string, menuIds: number[]): Tenant {
  const createTime = now()
  // Tenant, role and account refer to one another, so the tenant goes in first with 0 as
  // administrator. The role and the account then take its id, and the account's id replaces the 0.
  const tenant = db(tenants).insert({ ...values, menuIds, adminUserId: 0, createTime })
  const role = db(roles).insert({
    name: '系统管理员',
    code: ADMIN_ROLE,
    sort: 1,
    status: 1,
    remark: '',
    dataScope: 1,
    menuIds: [],
    deptIds: [],
    tenantId: tenant.id,
  })
  tenant.adminUserId = db(users).insert({
    username,
    nickname: values.contactName || username,
    avatar: null,
    phone: null,
    email: null,
    deptId: null,
    status: 1,
    roleIds: [role.id],
    supplierId: null,
    customerId: null,
    tenantId: tenant.id,
    createTime,
  }).id
  return tenant
}
