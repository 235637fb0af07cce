import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { menus, menusOf, users, type MenuRow } from '../../demo-server/access.ts'
import { loadModules } from '../../demo-server/loadModules.ts'
import { loadedModules } from '../../demo-server/module.ts'
import { createDatabase, type Database } from '../../demo-server/state.ts'
import { isChosen, selection } from '../../scripts/selection.ts'

export interface PageEntry {
  /** Under `src/views`, without its extension. */
  file: string
  /** The name of its route; the running client knows the address. */
  route: string
  /** For a page that needs something in its address: makes that ready and returns the address. */
  prepare?: (db: Database) => string
}

const SOURCES = join(import.meta.dirname, '../../src')
const modules = await loadModules()
const db = createDatabase()
db(loadedModules).push(...modules)

const exists = (file: string) => existsSync(join(SOURCES, 'views', `${file}.vue`))

const entry = (file: string, route: string): PageEntry => ({
  file,
  route,
  prepare: modules.find(({ addresses }) => addresses?.[file])?.addresses?.[file],
})

const isWanted = ({ file }: { file: string }) =>
  isChosen(file) && (!selection.pages.length || selection.pages.some((word) => file.includes(word)))

const pagesIn = (rows: MenuRow[]) =>
  rows
    .filter(({ type, component }) => type === 'C' && component)
    .map((row) => entry(row.component, `Menu${row.id}`))

/** Read from the text of the route table, which only a browser can load. */
const fixedPages = [
  ...readFileSync(join(SOURCES, 'router/routes.ts'), 'utf8').matchAll(
    /\broute\([^,]+,\s*'(\w+)',\s*'([\w/-]+)'/g,
  ),
]
  .map(([, route, file]) => entry(file!, route!))
  .filter(({ file }) => exists(file))

/** They only pass somebody on who comes from an office platform, or show that there is no page. */
const PASSAGES = ['ImCallback', 'ImEntry', 'NotFound']

/** The pages of an account that this run is about; without an account, the sign-in page. */
export function pagesOf(username: string | undefined): PageEntry[] {
  const user = db(users).rows.find((row) => row.username === username)
  const fixed = fixedPages.filter(({ route }) => {
    if (!user || route === 'Login') return !user && route === 'Login'
    if (username === 'admin') return !PASSAGES.includes(route)
    return route === 'Dashboard' && !user.supplierId && !user.customerId
  })
  return [...fixed, ...pagesIn(user ? menusOf(db, user) : [])].filter(isWanted)
}

/** What colleagues can be given; the pages of suppliers and dealers need an account of theirs. */
export function pagesOfStaff(): PageEntry[] {
  const ofPartners = new Set(['supplier', 'dealer'].flatMap(pagesOf).map(({ route }) => route))
  return pagesOf('admin').filter(({ route }) => route.startsWith('Menu') && !ofPartners.has(route))
}

/** The demo server leaves out a menu without its page, so nobody would come across a misspelt one. */
export function menusWithoutPage(): string[] {
  return modules
    .flatMap((module) => Object.values(module.menus ?? {}).flat())
    .flatMap((menu) => ('pages' in menu ? menu.pages : [menu]))
    .filter(({ component }) => isWanted({ file: component }) && !exists(component))
    .map(({ id, component }) => `menu ${id} names src/views/${component}.vue, which doesn't exist`)
}

export function pagesWithoutWay(): string[] {
  const reached = new Set([...fixedPages, ...pagesIn(db(menus).rows)].map(({ file }) => file))
  return readdirSync(join(SOURCES, 'views'), { recursive: true, encoding: 'utf8' })
    .map((path) => path.replaceAll('\\', '/'))
    .filter((path) => path.endsWith('/index.vue'))
    .map((path) => path.slice(0, -'.vue'.length))
    .filter((file) => isWanted({ file }) && !reached.has(file))
    .map((file) => `no menu and no route leads to src/views/${file}.vue`)
}

/** What the keys of the message tables begin with. */
export const textModules = [
  ...new Set(readdirSync(join(SOURCES, 'locales/zh-CN')).map((name) => name.replace(/\.ts$/, ''))),
]
