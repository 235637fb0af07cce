import type { FastifyReply, FastifyRequest } from 'fastify'
import type { CodeFormat } from '../src/api/system/codeRule.ts'
import type { Text } from './answers.ts'
import type { DocumentProcess } from './modules/workflow/design.ts'
import { defineState, type Database, type Row, type State, type Table } from './state.ts'
import type { Story } from './story.ts'
import type { Actor, User } from './user.ts'

/**
 * One business area of the demo server, or a part of one. Every file below `modules/` whose default export is a module
 * joins by being there:
 *
 *     export const carriers = defineTable<Carrier>(() => [{ code: 'SF', name: '顺丰速运', status: 1 }])
 *
 *     export default defineModule({
 *       name: 'scm',
 *       menus: {
 *         '/scm': [
 *           { id: 5021, name: ['承运商', 'Carriers'], path: 'carrier', component: 'scm/carrier/index',
 *             icon: 'CarOutlined', perms: 'scm:carrier:list', roles: ['sales'] },
 *         ],
 *       },
 *       routes({ resource }) {
 *         resource('/scm/carrier', carriers, { perms: 'scm:carrier', unique: ['code'] })
 *       },
 *     })
 */
export interface Module {
  name: string
  /** Pages by the path of the top-level menu they belong to (see `menus.ts`). */
  menus?: Record<string, (PageMenu | PageGroup)[]>
  dicts?: Record<string, Dictionary>
  /** Switches and limits that administrators set; `rule(db, key)` reads one (see `modules/system/rules.ts`). */
  rules?: BizRule[]
  /** What its documents are submitted to, by `startApproval` of `modules/workflow/start.ts`. */
  processes?: DocumentProcess[]
  /** How its documents are numbered, by the key that `nextNo` takes (see `numbers.ts`). */
  codeRules?: Record<string, CodeRule>
  /**
   * Its records that carry files and a history, by their business type: where one is read, and the right to add files.
   * Whoever may read the record may see both.
   */
  records?: Record<string, [path: string, write: string]>
  /** What it does when something happens in another module (see `signals.ts`). */
  listeners?: Listener[]
  /** Runs once the server is ready, for seeds that need the module's own behaviour or span several tables. */
  seed?: (db: Database) => void
  /** Its documents of the last fourteen months; played after every `seed` (see `history.ts`). */
  history?: (story: Story) => void
  routes?: (api: Api) => void
  /** What the module adds to the home page of whoever asks. */
  dashboard?: (call: Call) => { todos?: DashboardTodo[]; figures?: DashboardFigure[] }
  /**
   * For the page walk, by page file: the address of a page that needs a value in it, or something made ready first.
   * `{ 'screen/index': () => '/screen/sales' }`
   */
  addresses?: Record<string, (db: Database) => string>
  /** Suppliers and dealers may use the module too; without it they are refused whatever their permissions. */
  partners?: boolean
  /** So may other tenants' people, who find there what is their own. */
  tenants?: boolean
}

export const defineModule = (module: Module): Module => module

export interface PageMenu {
  /** The number of its top-level menu, then three free digits (7001 below menu 7), by which its pages are ordered. */
  id: number
  name: Text
  /** Relative to the top-level menu, or absolute. */
  path: string
  /** The page file under `src/views`, without extension. The menu is left out while that file is missing. */
  component: string
  icon?: string
  perms?: string
  /** Who has the page beside the administrator, by role key (see `people.ts`); `staff` is everyone in the company. */
  roles?: string[]
  /** Who has it without its buttons. */
  readers?: string[]
  /** Not in the menus, but opened from links. */
  hidden?: boolean
  /** Permissions of single buttons. */
  buttons?: Record<string, Text>
  /** Buttons that only some of the page's roles get, by permission. */
  buttonRoles?: Record<string, string[]>
}

export interface DashboardTodo {
  module: string
  title: string
  count: number
  level: 'danger' | 'warning' | 'normal'
  link: string
}

export interface DashboardFigure {
  key: 'sales' | 'purchase' | 'receivable' | 'payable' | 'toShip' | 'wip'
  label: string
  value: number
  /** The same figure last month; null when it isn't compared. */
  previous: number | null
  kind: 'MONEY' | 'COUNT'
  /** Only for those who may see the page. */
  link?: string
}

/** A heading in the side menu. Several modules may add pages to one. */
export interface PageGroup {
  id: number
  name: Text
  icon?: string
  pages: PageMenu[]
}

/** `const ledgerGroup = pageGroup(…)` gives the heading, and `ledgerGroup(…pages)` puts pages below it. */
export const pageGroup =
  (id: number, name: Text, icon: string) =>
  (...pages: PageMenu[]): PageGroup => ({ id, name, icon, pages })

export interface Dictionary {
  name: string
  kind: 'SYSTEM' | 'BUSINESS'
  items: { value: string; label: string; tagColor: string }[]
}

/**
 * `dict('凭证状态', { DRAFT: '未审核', POSTED: '已记账|success' })`: labels by value, with a tag colour where it helps.
 * Numeric values go into a list of pairs, since an object would sort them. BUSINESS dictionaries can be extended by users.
 */
export function dict(
  name: string,
  items: Record<string, string> | [value: string | number, label: string][],
  kind: Dictionary['kind'] = 'SYSTEM',
): Dictionary {
  const pairs = Array.isArray(items) ? items : Object.entries(items)
  return {
    name,
    kind,
    items: pairs.map(([value, text]) => {
      const [label = '', tagColor = 'default'] = text.split('|')
      return { value: String(value), label, tagColor }
    }),
  }
}

export interface BizRule {
  key: string
  /** The tab it is shown under. */
  module: Text
  label: Text
  type: 'BOOL' | 'SELECT' | 'NUMBER' | 'DECIMAL' | 'TABLE'
  /** Text whatever the type; a table's rows are separated by ";" and its cells by ",". */
  defaultValue: string
  options?: [value: string, label: Text][]
  min?: number
  max?: number
  scale?: number
  columns?: { label: Text; min?: number; max?: number; scale?: number; nullable?: boolean }[]
  remark?: Text
}

/** How the numbers of one kind of document are made. */
export interface CodeRule extends CodeFormat {
  name: Text
}

export interface Listener {
  signal: object
  hear: (by: Actor, news: never) => void
}

export type Fields = Record<string, unknown>

export interface Upload {
  /** The plain parts of the form. */
  fields: Record<string, string>
  files: { part: string; name: string; type: string; data: Buffer }[]
}

/** A request as a route sees it. */
export interface Call<Body = Fields> {
  db: Database
  user: User
  params: Record<string, string>
  query: Record<string, string | undefined>
  body: Body
  /** The path's `:id`, and its `:ids` joined by commas. */
  id: number
  ids: number[]
  /** The text in the caller's language. */
  say: (zh: string, en: string) => string
  can: (perm: string) => boolean
  /** Whether the caller has one of these roles; the administrator has all. */
  hasRole: (...codes: string[]) => boolean
  /** The parts of a multipart request. */
  upload: () => Promise<Upload>
  request: FastifyRequest
  /** For answers written by hand, such as event streams: return it after sending. */
  reply: FastifyReply
}

export interface RouteOptions {
  /** The caller needs one of these permissions. */
  perm?: string | string[]
  /** Answers without a sign-in. */
  open?: boolean
  /** For partners and whoever hasn't signed in; 2,000 characters by itself. */
  longestText?: number
}

type Route = <Answer = unknown, Body = Fields>(
  path: string,
  handler: (call: Call<Body>) => Answer | Promise<Answer>,
  options?: RouteOptions,
) => void

/**
 * What `routes` gets. Paths begin below `/api`. A handler returns the envelope's data or a `FileAnswer`, and throws a
 * `Refusal` to tell the user why not. Name the answer's type, so that it follows the client: `get<Currency[]>(…)`.
 */
export interface Api {
  db: Database
  get: Route
  post: Route
  put: Route
  del: Route
  resource: Resource
}

type Key<T> = keyof T & string

export interface ResourceOptions<T extends Row, Shown extends object> {
  /** "fin:currency": fin:currency:list to read, :add, :edit and :remove to change. */
  perms?: string | { read?: string | string[]; write: string }
  /** Rights of other pages whose forms read it too. */
  readers?: string[]
  /** Pickers on other pages read it too, so every signed-in user may. */
  shared?: boolean
  /** Names of the fields, for messages and the change history. */
  labels?: Partial<Record<string, Text>>
  required?: Key<T>[]
  unique?: Key<T>[]
  /** Fields that `keyword` looks in. A filter named like a field of the record works by itself. */
  search?: Key<NoInfer<Shown>>[]
  /** The date that beginDate and endDate mean. */
  date?: Key<NoInfer<Shown>>
  /** Filters that are no field of the record. */
  filters?: Record<string, (row: NoInfer<Shown>, value: string, call: Call) => boolean>
  /** The values of filters that the request leaves out. */
  defaults?: Record<string, string>
  /** Lists start with the newest record unless sorted otherwise. */
  sort?: (a: NoInfer<Shown>, b: NoInfer<Shown>) => number
  /** False for a plain list instead of pages. */
  paged?: false
  /** The record as the client gets it, with the names behind its ids. Lists filter on what it shows. */
  show?: (row: T, call: Call) => Shown
  /** More for the single record. */
  detail?: (row: T, call: Call) => object
  /** Serves `/options`, the short list of the enabled records that selects load. */
  option?: (row: NoInfer<Shown>) => object
  /** Refuses or completes what is about to be saved. */
  check?: (values: Partial<T>, old: T | undefined, call: Call) => void
  saved?: (row: T, old: T | undefined, call: Call) => void
  /** Refuses a deletion. */
  removing?: (row: T, call: Call) => void
  removed?: (row: T, call: Call) => void
  /** Steps of the record's life: `approve` serves POST and PUT `/:id/approve`. */
  actions?: Record<string, (row: T, call: Call) => unknown>
  /** The business type under which changes are noted in the record's history. */
  log?: string
}

/**
 * Serves a table below a path: GET (pages with filters), GET `/:id`, POST, PUT `/:id`, PUT `/:id/status` and
 * DELETE `/:ids`. Creating answers the new id. Routes that a module writes by hand for the same paths must be left out
 * with `only`.
 */
export type Resource = <T extends Row, Shown extends object = T>(
  path: string,
  table: State<Table<T>>,
  options?: ResourceOptions<T, Shown> & { only?: Verb[] },
) => void

export type Verb = 'list' | 'get' | 'create' | 'update' | 'remove'

/** The modules of this server; filled at its start. */
export const loadedModules = defineState<Module[]>(() => [], { lasting: true })
