/*
 * Lists people to pick from and manages the departments they belong to. servePeople sets up the
 * same read-only list under two paths, the workflow one without partners. Department routes start
 * from deptsOf, which decides what the caller can reach, and either nest the result with branch or
 * check it before a change. The people filter and the parent check both rely on withBranches to
 * expand a department into its whole subtree.
 */
import {
  depts,
  deptsOf,
  isPartner,
  nameAmong,
  roles,
  showUser,
  users,
  userName,
  type Dept,
  type User,
} from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { defineModule, type Api } from '../../module.ts'
import type { ResourceOptions } from '../../module.ts'
import { isFound } from '../../search.ts'
import { bySort } from '../../state.ts'
import { isOwn } from '../../tenants.ts'
import { employees } from '../hr/staff.ts'
import { accessGroup } from './menuGroups.ts'

type ShownUser = ReturnType<typeof showUser>
type DeptNode = Dept & { leaderName: string; children: DeptNode[] }

/** The filters of every list that people are picked from. */
export const peopleFilters: ResourceOptions<ShownUser, ShownUser>['filters'] = {
  username: (user, text) => isFound(text, user.username, user.nickname, user.phone, user.deptName),
  ids: (user, ids) => ids.split(',').includes(String(user.id)),
  sameDepartment: () => true,
  // With 1 above 2 above 3, asking for 1 matches people of 1, 2 and 3 if includeChildren is
  // 'true', and only those of 1 otherwise. People without a department never match.
  deptId: (user, deptId, { db, query }) => {
    const within =
      query.includeChildren === 'true' ? withBranches(db(depts).rows, Number(deptId)) : [Number(deptId)]
    return user.deptId !== null && within.includes(user.deptId)
  },
  // Only deptId reads this value, so as a filter of its own it lets everyone pass.
  includeChildren: () => true,
}

export default defineModule({
  name: 'system',
  tenants: true,
  menus: {
    '/system': [
      accessGroup({
        id: 1012,
        name: ['部门管理', 'Department Management'],
        path: 'dept',
        component: 'system/dept/index',
        icon: 'ApartmentOutlined',
        perms: 'sys:dept:list',
        roles: ['hr', 'gm'],
        buttons: {
          'sys:dept:add': ['新增部门', 'Add departments'],
          'sys:dept:edit': ['编辑部门', 'Edit departments'],
          'sys:dept:remove': ['删除部门', 'Delete departments'],
        },
      }),
    ],
  },

  routes(api) {
    const { db, get, del, resource } = api
    servePeople(api, '/system/user')
    // Approvals and tasks stay in the company.
    servePeople(api, '/workflow/identity/users', (user) => !isPartner(user))
    get('/workflow/identity/roles', ({ user }) =>
      db(roles)
        .rows.filter(isOwn(user))
        .map(({ id, name, code, status }) => ({ id, name, code, status })),
    )

    // Builds one level and calls itself for the next. Starting from 0, it never reaches a
    // department whose parent is absent from the list, so that one and its subtree do not show.
    const branch = (all: Dept[], parentId: number): DeptNode[] =>
      all
        .filter((dept) => dept.parentId === parentId)
        .toSorted(bySort)
        .map((dept) => ({
          ...dept,
          leaderName: userName(db, dept.leaderUserId),
          children: branch(all, dept.id),
        }))
    get<DeptNode[]>('/system/dept', (call) => branch(deptsOf(call), 0))

    resource('/system/dept', depts, {
      only: ['create', 'update'],
      perms: 'sys:dept',
      labels: { name: ['部门名称', 'Name'] },
      required: ['name'],
      check(values, old, call) {
        const all = deptsOf(call)
        // Compared by identity, so deptsOf has to hand out the stored rows. A department beyond
        // the caller's reach is reported as not found.
        if (old && !all.includes(old)) throw new NotFound()
        // Set from the caller, whatever the form sent.
        values.tenantId = call.user.tenantId
        const { parentId } = values
        if (parentId && !all.some(({ id }) => id === parentId)) throw new NotFound()
        // The subtree includes the department itself, so choosing it as its own parent is refused
        // too. A loop would make withBranches call itself without end.
        if (old && parentId && withBranches(all, old.id).includes(parentId)) {
          throw new Refusal('上级部门不能是本部门或其下级', 'A department cannot stand below itself')
        }
      },
    })
    del(
      '/system/dept/:id',
      (call) => {
        const all = deptsOf(call)
        const dept = all.find(({ id }) => id === call.id)
        if (!dept) throw new NotFound()
        if (all.some(({ parentId }) => parentId === dept.id)) {
          throw new Refusal('请先删除下级部门', 'Delete its sub-departments first')
        }
        // One test serves both users and employees. Rows with status 0 or 'LEFT' do not hold the
        // department back from deletion.
        const isThere = ({ deptId, status }: { deptId: number | null; status: unknown }) =>
          deptId === dept.id && status !== 0 && status !== 'LEFT'
        if (db(users).rows.some(isThere) || db(employees).rows.some(isThere)) {
          throw new Refusal('部门下还有人员，不能删除', 'There are still people in the department')
        }
        // The row is only flagged and stays in the table, since people who have left may still
        // carry its id.
        dept.isDeleted = true
      },
      { perm: 'sys:dept:remove' },
    )
  },
})

function servePeople({ resource }: Api, path: string, isOffered = (_user: User) => true) {
  resource<User, ShownUser>(path, users, {
    only: ['list'],
    show(user, { db }) {
      const shown = showUser(db, user)
      // Only nicknames from the user's own tenant are handed to nameAmong, so a namesake in
      // another company plays no part.
      const colleagues = db(users).rows.filter(({ tenantId }) => tenantId === user.tenantId)
      const names = colleagues.map(({ nickname }) => nickname)
      return { ...shown, nickname: nameAmong(shown.nickname, names, shown.deptName, shown.username) }
    },
    filters: {
      ...peopleFilters,
      // The value is ignored; the default below supplies one so that the filter runs without being
      // asked for. Asking for ids lifts isOffered but not the tenant limit, so a partner can still
      // be looked up by id.
      tenant: (user, _own, call) =>
        user.tenantId === call.user.tenantId && (isOffered(user) || Boolean(call.query.ids)),
    },
    defaults: { tenant: 'own' },
    // Those who have left would fill the first pages.
    sort: (a, b) => b.status - a.status || a.id - b.id,
  })
}

/** The department's id and those of everything below it. */
function withBranches(all: Dept[], id: number): number[] {
  // The given id comes first and is returned even if the list has no such department.
  return [id, ...all.filter((dept) => dept.parentId === id).flatMap((dept) => withBranches(all, dept.id))]
}
