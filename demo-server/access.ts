// Who may do what: accounts, roles, the menu tree and who is signed in.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Text } from './answers.ts'
import { now } from './clock.ts'
import { topMenus } from './menus.ts'
import { loadedModules, type PageGroup, type PageMenu } from './module.ts'
import { departments, people, roles as companyRoles } from './people.ts'
import { defineState, defineTable, type Database, type Row } from './state.ts'
import { PLATFORM_TENANT, withinTenant } from './tenants.ts'
import type { Actor, User } from './user.ts'

export type { Actor, User }

export const PERM_ALL = '*:*:*'
export const ADMIN_ROLE = 'admin'

export interface Dept extends Row {
  /** 0 for a top-level department. */
  parentId: number
  name: string
  sort: number
  leaderUserId: number | null
  phone: string
  email: string
  status: number
}

export interface RoleRecord extends Row {
  name: string
  code: string
  sort: number
  status: number
  remark: string
  /** 1 all data, 2 that of `deptIds`, 3 the own department's, 4 also those below it, 5 one's own */
  dataScope: number
  menuIds: number[]
  deptIds: number[]
  /** Absent for the platform's own roles. */
  tenantId?: number
}

export interface MenuRow extends Row {
  parentId: number
  type: 'M' | 'C' | 'F'
  name: string
  /** Absent once an administrator has renamed the menu. */
  english?: string
  path: string
  component: string
  perms: string
  icon: string
  sort: number
  visible: number
  status: number
}

export interface Session {
  token: string
  userId: number
  ip: string
  agent: string
  loginTime: string
}

export const users = defineTable<User>(() =>
  people.map((person) => ({
    id: person.id,
    username: person.username,
    nickname: person.name,
    avatar: null,
    phone: person.phone,
    email: person.email,
    deptId: person.deptId || null,
    status: 1,
    roleIds: companyRoles.filter((role) => person.roles.includes(role.code)).map((role) => role.id),
    supplierId: person.supplierId ?? null,
    customerId: person.customerId ?? null,
    tenantId: PLATFORM_TENANT,
  })),
)

export const depts = defineTable<Dept>(() =>
  departments.map(({ id, parentId, name, leaderId }) => {
    const leader = people.find((person) => person.id === leaderId)
    return {
      id,
      parentId,
      name,
      sort: id,
      leaderUserId: leaderId,
      phone: leader?.phone ?? '',
      email: leader?.email ?? '',
      status: 1,
    }
  }),
)

/** Salespeople see what their department sells; the others work on the whole company's documents. */
const NARROW_SCOPES: Record<string, number> = { sales: 4, staff: 5, supplier: 5, dealer: 5 }

export const roles = defineTable<RoleRecord>((db) => {
  const { granted } = db(menuCatalogue)
  return companyRoles.map((role, index) => ({
    ...role,
    sort: index + 1,
    status: 1,
    remark: '',
    dataScope: NARROW_SCOPES[role.code] ?? 1,
    menuIds: granted.get(role.code) ?? [],
    deptIds: [],
  }))
})

export const menus = defineTable<MenuRow>((db) => db(menuCatalogue).rows)

/** By token. */
export const sessions = defineState(() => new Map<string, Session>())

export function signIn(db: Database, userId: number, ip = '', agent = ''): string {
  const token = crypto.randomUUID().replaceAll('-', '')
  db(sessions).set(token, { token, userId, ip, agent, loginTime: now() })
  return token
}

/** Everywhere. */
export function signOut(db: Database, { id }: User): void {
  for (const [token, { userId }] of db(sessions)) if (userId === id) db(sessions).delete(token)
}

export function rolesOf(db: Database, user: User): RoleRecord[] {
  return db(roles).rows.filter((role) => role.status === 1 && user.roleIds.includes(role.id))
}

export function menusOf(db: Database, user: User): MenuRow[] {
  const mine = rolesOf(db, user)
  const rows = withinTenant(db, user.tenantId, db(menus).rows).filter((menu) => menu.status === 1)
  if (mine.some((role) => role.code === ADMIN_ROLE)) return rows
  const ids = new Set(mine.flatMap((role) => role.menuIds))
  return rows.filter((menu) => ids.has(menu.id))
}

/** The addresses of the pages that a user has. */
export function pagesOf(db: Database, user: User): Set<string> {
  const address = ({ path, parentId }: MenuRow): string => {
    const parent = path.startsWith('/') ? undefined : db(menus).find(parentId)
    return parent ? [address(parent), path].filter(Boolean).join('/') : path
  }
  return new Set(menusOf(db, user).flatMap((menu) => (menu.type === 'C' ? address(menu) : [])))
}

export function permsOf(db: Database, user: User): string[] {
  const isAdmin = rolesOf(db, user).some((role) => role.code === ADMIN_ROLE)
  if (isAdmin && user.tenantId === PLATFORM_TENANT) return [PERM_ALL]
  return [...new Set(menusOf(db, user).flatMap((menu) => menu.perms || []))]
}

/** A user as the lists and pickers show one. */
export function showUser(db: Database, user: User) {
  const mine = db(roles).rows.filter((role) => user.roleIds.includes(role.id))
  return {
    ...user,
    deptName: db(depts).find(user.deptId)?.name ?? '',
    roles: mine.map((role) => role.code),
    roleNames: mine.map((role) => role.name),
  }
}

export const userName = (db: Database, id: number | null | undefined): string =>
  db(users).find(id)?.nickname ?? ''

/** Somebody by user name or id, for what happens outside their own request. */
export function actor(db: Database, who: string | number): Actor {
  const user = db(users).rows.find(({ id, username }) => id === who || username === who)
  if (!user) throw new Error(`There is no user ${who}`)
  return { db, user }
}

/** What a new record says of its making. */
export const madeBy = ({ user }: Actor) => ({
  createBy: user.id,
  createByName: user.nickname,
  createTime: now(),
})

export type Made = ReturnType<typeof madeBy>

/** Where page files are looked for; without the folder (an installed server) every page counts as there. */
const VIEWS = join(import.meta.dirname, '../src/views')
export const hasPage = (component: string) =>
  !existsSync(VIEWS) || existsSync(join(VIEWS, `${component}.vue`))

const isGroup = (entry: PageMenu | PageGroup): entry is PageGroup => 'pages' in entry

const byId = (a: { id: number }, b: { id: number }) => a.id - b.id

/** The modules' pages as rows of the menu table, with the ids that each role gets at first. */
const menuCatalogue = defineState((db) => {
  const rows = new Map<number, MenuRow>()
  const childCounts = new Map<number, number>()
  const granted = new Map<string, number[]>()
  const modules = db(loadedModules)

  function add(id: number, name: Text, values: Partial<MenuRow> & Pick<MenuRow, 'parentId' | 'type'>) {
    if (rows.has(id)) throw new Error(`Two menus have the id ${id}: ${rows.get(id)!.name} and ${name[0]}`)
    const blank = { path: '', component: '', perms: '', icon: '', visible: 1, status: 1 }
    const sort = childCounts.get(values.parentId) ?? 0
    childCounts.set(values.parentId, sort + 1)
    rows.set(id, { ...blank, id, name: name[0], english: name[1], sort, ...values })
  }

  function addPage(page: PageMenu, parents: number[]) {
    const { id, name, path, component, perms = '', icon = '', hidden } = page
    add(id, name, {
      parentId: parents.at(-1)!,
      type: 'C',
      path,
      component,
      perms,
      icon,
      visible: hidden ? 0 : 1,
    })
    const buttonIds = Object.entries(page.buttons ?? {}).map(([perm, label], index) => {
      const buttonId = 1_000_000 + id * 100 + index
      add(buttonId, label, { parentId: id, type: 'F', perms: perm })
      return buttonId
    })
    for (const role of page.roles ?? []) {
      const own = buttonIds.filter(
        (each) => page.buttonRoles?.[rows.get(each)!.perms]?.includes(role) ?? true,
      )
      granted.set(role, [...new Set([...(granted.get(role) ?? []), ...parents, id, ...own])])
    }
  }

  const unknown = modules.flatMap((module) => Object.keys(module.menus ?? {})).find((path) => !topMenu(path))
  if (unknown) throw new Error(`There is no top-level menu ${unknown}: add it to menus.ts`)

  for (const top of topMenus) {
    const entries = modules
      .flatMap((module) => module.menus?.[top.path] ?? [])
      .map((entry) =>
        isGroup(entry) ? { ...entry, pages: entry.pages.filter((page) => hasPage(page.component)) } : entry,
      )
      .filter((entry) => (isGroup(entry) ? entry.pages.length : hasPage(entry.component)))
    if (!entries.length) continue
    entries.sort(byId)
    add(top.id, top.name, { parentId: 0, type: 'M', path: top.path, icon: top.icon })
    for (const entry of entries) {
      if (!isGroup(entry)) {
        addPage(entry, [top.id])
        continue
      }
      // Several modules may give pages to one group.
      const parts = entries.filter(isGroup).filter(({ id }) => id === entry.id)
      if (entry !== parts[0]) continue
      add(entry.id, entry.name, { parentId: top.id, type: 'M', icon: entry.icon ?? '' })
      for (const page of parts.flatMap(({ pages }) => pages).sort(byId)) addPage(page, [top.id, entry.id])
    }
  }
  return { rows: [...rows.values()], granted }
})

const topMenu = (path: string) => topMenus.find((menu) => menu.path === path)
