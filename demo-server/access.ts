// Who may do what: accounts, roles, the menu tree and who is signed in.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Refusal, type Text } from './answers.ts'
import { now } from './clock.ts'
import { topMenus } from './menus.ts'
import { loadedModules, type Module, type PageGroup, type PageMenu } from './module.ts'
import { departments, people, roles as companyRoles } from './people.ts'
import { defineState, defineTable, type Database, type Row } from './state.ts'
import { isOwn, PLATFORM_TENANT, tenants, withinTenant } from './tenants.ts'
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
  tenantId?: number
  /** Documents and those who have left go on naming it. */
  isDeleted?: boolean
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
  tenantId?: number
}

export interface MenuRow extends Row {
  parentId: number
  type: 'M' | 'C' | 'F'
  name: string
  /** What it was called at first; administrators may have renamed it. */
  given?: Text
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

/** Those that the user's company has now. */
export const deptsOf = ({ db, user }: Actor): Dept[] =>
  db(depts).rows.filter((dept) => !dept.isDeleted && isOwn(user)(dept))

export const roles = defineTable<RoleRecord>((db) => {
  const { granted } = db(menuCatalogue)
  return companyRoles.map((role, index) => ({
    ...role,
    sort: index + 1,
    status: 1,
    remark: role.code in NARROW_SCOPES ? '' : '含全部数据范围：兼任此角色的人也能看到同事的单据和客户',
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

export const tokenOf = ({ headers }: { headers: { authorization?: string } }): string =>
  headers.authorization?.replace(/^Bearer /, '') ?? ''

/** Who has signed in with the token. Whatever was opened on its strength, such as a chat, asks here how long it lasts. */
export function signedInUser(db: Database, token: string): User | undefined {
  const user = db(users).find(db(sessions).get(token)?.userId)
  return user?.status === 1 ? user : undefined
}

/** Everywhere but in the session that asks for it. */
export function signOut(db: Database, { id }: User, exceptToken?: string): void {
  for (const [token, { userId }] of db(sessions)) {
    if (userId === id && token !== exceptToken) db(sessions).delete(token)
  }
}

export const isPartner = ({ supplierId, customerId }: User): boolean => Boolean(supplierId || customerId)

/**
 * Of the company's business, partners get their portal, and other tenants only the records of their own staff, which go by
 * the rights that a route asks for.
 */
export function mayUse(user: User, { partners, tenants }: Module, perms: string[] = []): boolean {
  if (isPartner(user)) return Boolean(partners)
  const isStaffRecord = perms.some((perm) => perm.startsWith('hr:employee:'))
  return user.tenantId === PLATFORM_TENANT || Boolean(tenants) || isStaffRecord
}

/** Also asked before a closed account is opened again. */
export function expectRoomForAccount(db: Database, tenantId: number): void {
  const { accountLimit } = db(tenants).get(tenantId)
  const count = accountsOf(db, tenantId).filter(({ status }) => status === 1).length
  if (!accountLimit || count < accountLimit) return
  throw new Refusal(
    `账号数已达上限 ${accountLimit}，请停用不用的账号或联系平台运营方`,
    `All ${accountLimit} accounts are in use. Disable one, or ask the platform's operator for more.`,
  )
}

export const accountsOf = (db: Database, tenantId: number): User[] =>
  db(users).rows.filter((user) => user.tenantId === tenantId)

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

export function addressOf(db: Database, { path, parentId }: MenuRow): string {
  const parent = path.startsWith('/') ? undefined : db(menus).find(parentId)
  return parent ? [addressOf(db, parent), path].filter(Boolean).join('/') : path
}

/** The addresses of the pages that a user has. */
export function pagesOf(db: Database, user: User): Set<string> {
  return new Set(menusOf(db, user).flatMap((menu) => (menu.type === 'C' ? addressOf(db, menu) : [])))
}

/** Whether an address, such as a message's link, is on one of them. */
export const leadsTo = (pages: ReadonlySet<string>, address: string): boolean =>
  pages.has(address.split('?')[0]!)

/** Whoever is asked for something needs the page on which it is done. */
export function expectPage(db: Database, userId: number, address: string): void {
  const user = db(users).get(userId)
  if (leadsTo(pagesOf(db, user), address)) return
  const page = db(menus).rows.find((menu) => menu.type === 'C' && addressOf(db, menu) === address)
  const [name = '', nameInEnglish = name] = [page?.name, page?.given?.[1]]
  throw new Refusal(
    `${user.nickname}没有「${name}」页面，请改选其他人或先为其授权`,
    `${user.nickname} does not have the page "${nameInEnglish}": choose somebody else, or grant it first`,
  )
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

/** In a choice of people, whoever shares a name gets what tells them apart. */
export const nameAmong = (name: string, all: string[], ...marks: (string | null)[]): string =>
  all.filter((other) => other === name).length > 1 ? `${name}（${marks.filter(Boolean).join(' ')}）` : name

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
    rows.set(id, { ...blank, id, name: name[0], given: name, sort, ...values })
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
    const { readers = [] } = page
    for (const role of [...(page.roles ?? []), ...readers]) {
      const own = buttonIds.filter(
        (each) =>
          !readers.includes(role) && (page.buttonRoles?.[rows.get(each)!.perms]?.includes(role) ?? true),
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
