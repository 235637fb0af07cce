/*
 * Manages a tenant's roles: their details, menus, data scope and members. Routes for a single role
 * find it through roleOf, which searches only the caller's own roles, so any other id ends as not
 * found. Membership is stored in each user's roleIds, not in the role. Edits are written straight
 * onto the rows found, after protect has guarded the administrator role and checked has validated
 * the details.
 */
import type * as Client from '../../../src/api/system/role.ts'
import { ADMIN_ROLE, menus, PERM_ALL, roles, showUser, users, type RoleRecord } from '../../access.ts'
import { Forbidden, NotFound, Refusal } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { bySort, type Database } from '../../state.ts'
import { isOwn, tenants, withinTenant } from '../../tenants.ts'
import { accessGroup } from './menuGroups.ts'
import { peopleFilters } from './people.ts'

/**
 * Only what the helpers use, so calls with different bodies fit, and a copy with another id can be
 * passed to roleOf.
 */
type Caller = Pick<Call, 'db' | 'user' | 'id' | 'can'>

const BASE = '/system/role'
const CUSTOM_SCOPE = 2
const OWN_DEPARTMENT_AND_BELOW = 4
/**
 * For example, needs('list') gives the permission sys:role:list.
 */
const needs = (action: string) => ({ perm: `sys:role:${action}` })

export default defineModule({
  name: 'system',
  tenants: true,
  menus: {
    '/system': [
      accessGroup({
        id: 1001,
        name: ['角色权限', 'Roles'],
        path: 'role',
        component: 'system/role/index',
        icon: 'SafetyOutlined',
        perms: 'sys:role:list',
        buttons: {
          'sys:role:add': ['新增角色', 'Add roles'],
          'sys:role:edit': ['编辑角色', 'Edit roles'],
          'sys:role:dataScope': ['设置数据权限', 'Set data scopes'],
          'sys:role:assignUser': ['分配成员', 'Assign members'],
          'sys:role:remove': ['删除角色', 'Delete roles'],
        },
      }),
    ],
  },

  routes({ db, get, post, put, del }) {
    // Menu and department ids are left out of the list; the route for a single role returns them.
    get<Client.RoleRecord[]>(
      `${BASE}/list`,
      (call) =>
        ownRoles(call).map(({ menuIds: _menus, deptIds: _depts, ...role }) => ({
          ...role,
          userCount: membersOf(db, role.id).length,
        })),
      needs('list'),
    )
    get<Client.RoleOption[]>(`${BASE}/options`, (call) =>
      ownRoles(call).map(({ id, name, code, status }) => ({ id, name, code, status })),
    )
    get<Client.RoleRecord>(`${BASE}/:id`, (call) => roleOf(call), needs('list'))

    post<number, Client.NewRole>(
      BASE,
      (call) => {
        // checked leaves menuIds out when none are sent, so the blank list supplies the empty one.
        // The tenant comes from the caller and not from the body.
        const blank = { status: 1, dataScope: OWN_DEPARTMENT_AND_BELOW, menuIds: [], deptIds: [] }
        return db(roles).insert({ ...blank, ...checked(call, call.body), tenantId: call.user.tenantId }).id
      },
      needs('add'),
    )
    put<void, Client.RoleChange>(
      `${BASE}/:id`,
      (call) => {
        const role = roleOf(call)
        setStatus(role, call.body.status ?? role.status)
        // Menus stay as they are when the body has none, but a missing sort or remark is reset to
        // 0 or empty text.
        Object.assign(role, checked(call, call.body, role))
      },
      needs('edit'),
    )
    put<void, { status: number }>(
      `${BASE}/:id/status`,
      (call) => setStatus(roleOf(call), call.body.status),
      needs('edit'),
    )
    put<void, Client.RoleDataScope>(
      `${BASE}/:id/data-scope`,
      (call) => {
        const role = roleOf(call)
        const { dataScope } = call.body
        // Departments sent along with any other scope are dropped, so an earlier custom choice
        // does not linger in the role.
        const deptIds = dataScope === CUSTOM_SCOPE ? (call.body.deptIds ?? []) : []
        protect(role)
        if (dataScope === CUSTOM_SCOPE && !deptIds.length) {
          throw new Refusal('请至少选择一个部门', 'Choose at least one department')
        }
        Object.assign(role, { dataScope, deptIds })
      },
      needs('dataScope'),
    )
    del(
      `${BASE}/:ids`,
      (call) => {
        // All the roles are checked before the first is removed, so one refusal keeps the whole
        // selection. roleOf reads call.id, hence the copy of the call for each id.
        for (const id of call.ids) {
          protect(roleOf({ ...call, id }))
          if (membersOf(db, id).length) throw new Refusal('角色下还有成员', 'The role still has members')
        }
        db(roles).remove(call.ids)
      },
      needs('remove'),
    )

    get(
      `${BASE}/:id/users`,
      (call) => {
        const { id } = roleOf(call)
        // Anything but 'false' lists the members; 'false' lists the users without this role.
        const wantsMembers = call.query.assigned !== 'false'
        // The filters expect users as showUser returns them, with deptName, so that step comes
        // first. An empty value or a name without a filter, such as assigned, lets the user pass.
        const found = ownUsers(call)
          .filter(({ roleIds }) => roleIds.includes(id) === wantsMembers)
          .map((user) => showUser(db, user))
          .filter((user) =>
            Object.entries(call.query).every(
              ([name, value]) => !value || (peopleFilters?.[name]?.(user, value, call) ?? true),
            ),
          )
        return toPage(found, call.query)
      },
      needs('list'),
    )
    post<void, { userIds: (number | string)[] }>(
      `${BASE}/:id/users`,
      (call) => {
        const { id } = assignableRole(call)
        const wanted = (call.body.userIds ?? []).map(Number)
        // Ids of users in other tenants match nothing and are passed over without an error.
        for (const user of ownUsers(call).filter((each) => wanted.includes(each.id))) {
          // The set keeps a role from being listed twice: adding 5 to [1, 5] leaves [1, 5].
          user.roleIds = [...new Set([...user.roleIds, id])]
        }
      },
      needs('assignUser'),
    )
    del(
      `${BASE}/:id/users/:ids`,
      (call) => {
        const role = assignableRole(call)
        // The tenant names one user who has to keep this role. The test covers the whole selection
        // before anyone is taken out.
        if (role.code === ADMIN_ROLE && call.ids.includes(db(tenants).get(call.user.tenantId).adminUserId)) {
          throw new Refusal('内置管理员不能移出管理员角色', 'The built-in administrator stays in this role')
        }
        for (const user of membersOf(db, role.id).filter(({ id }) => call.ids.includes(id))) {
          user.roleIds = user.roleIds.filter((id) => id !== role.id)
        }
      },
      needs('assignUser'),
    )
  },
})

/**
 * Filtering and sorting copy only the list. The roles in it are the stored rows, which is why
 * changes made through roleOf last.
 */
const ownRoles = ({ db, user }: Caller) => db(roles).rows.filter(isOwn(user)).toSorted(bySort)

const ownUsers = ({ db, user }: Caller) => db(users).rows.filter(({ tenantId }) => tenantId === user.tenantId)

/**
 * Looks at neither tenant nor status, so a disabled user still counts as a member and blocks
 * deletion of the role.
 */
const membersOf = (db: Database, roleId: number) =>
  db(users).rows.filter(({ roleIds }) => roleIds.includes(roleId))

function roleOf(call: Caller): RoleRecord {
  const role = ownRoles(call).find(({ id }) => id === call.id)
  if (!role) throw new NotFound()
  return role
}

/** Whoever may only assign members must not make administrators. */
function assignableRole(call: Caller): RoleRecord {
  const role = roleOf(call)
  if (role.code === ADMIN_ROLE && !call.can(PERM_ALL)) throw new Forbidden()
  return role
}

function protect({ code }: RoleRecord): void {
  if (code === ADMIN_ROLE) {
    throw new Refusal('内置管理员角色不允许此操作', 'This cannot be done to the administrator role')
  }
}

function setStatus(role: RoleRecord, status: number): void {
  // Switching on is allowed for every role. Any value other than 1 is stored as 0 and refused for
  // the administrator role.
  if (status !== 1) protect(role)
  role.status = status === 1 ? 1 : 0
}

function checked(call: Caller, body: Client.NewRole | Client.RoleChange, old?: RoleRecord) {
  const { name, code, sort, remark, menuIds } = body
  // A key starts with a letter, followed by letters, digits, underscores or hyphens:
  // 'sales_lead-2' passes, '2nd' and 'sales lead' do not. A missing key is tested as empty text
  // and fails.
  if (!name?.trim() || !/^[A-Za-z][\w-]*$/.test(code ?? '')) {
    throw new Refusal('请填写角色名称和有效的角色标识', 'A name and a valid key are required')
  }
  // The administrator role can be edited as long as its key stays the same, since other code finds
  // it by that key.
  if (old && old.code !== code) protect(old)
  // The role being edited is skipped by identity so that it can keep its key. For a new role old
  // is undefined, and all are compared.
  if (ownRoles(call).some((role) => role !== old && role.code === code)) {
    throw new Refusal('角色标识已存在', 'The role key already exists')
  }
  // Ids outside the tenant's menus are dropped without an error, so a role cannot hold a menu its
  // tenant lacks.
  const grantable = new Set(
    withinTenant(call.db, call.user.tenantId, call.db(menus).rows).map(({ id }) => id),
  )
  // menuIds is left out entirely when not sent; as undefined, it would overwrite the stored list
  // in Object.assign.
  return {
    name: name.trim(),
    code,
    sort: sort ?? 0,
    remark: remark ?? '',
    ...(menuIds && { menuIds: menuIds.filter((id) => grantable.has(id)) }),
  }
}
