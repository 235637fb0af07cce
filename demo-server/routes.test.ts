import { join } from 'node:path'
import ts from 'typescript'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { isChosen, selection } from '../scripts/selection.ts'
import { apiClient } from '../src/api/client.ts'
import { users } from './access.ts'
import { setClock } from './clock.ts'
import { loadedModules, type Api, type Call } from './module.ts'
import { createResource } from './resource.ts'
import { createServer } from './server.ts'

vi.mock('../src/ui.ts', () => ({}))
vi.mock('../src/utils/i18n.ts', () => ({
  currentLocale: () => 'zh-CN',
  isZhLocale: () => true,
  translate: String,
}))

/** Stand in the path for a number and for a text that the caller gives. */
const SOME_ID = 987_654
const SOME_TEXT = '_any_'

const API = join(import.meta.dirname, '../src/api')
const files = Object.entries(
  import.meta.glob<Record<string, unknown>>(['../src/api/*/**/*.ts', '!**/*.test.ts']),
)
  .map(([path, load]) => ({ name: path.slice('../src/api/'.length), load }))
  .filter(({ name }) => isChosen(name))

const program = ts.createProgram(
  files.map(({ name }) => join(API, name)),
  {
    strict: true,
    lib: ['lib.es2023.d.ts'],
    types: [],
    moduleResolution: ts.ModuleResolutionKind.Bundler,
    paths: { '@/*': [join(API, '../*')] },
  },
)
const checker = program.getTypeChecker()

setClock('2026-12-15')
afterAll(() => setClock(null))
const { db } = await createServer({ dist: null, log: () => {} })

interface Route {
  parts: string[]
  answer: (call: Call<never>) => unknown
}
const routes: Route[] = []
/** What `resource` was sent and doesn't know. */
const unknown: string[] = []
const serve =
  (method: string): Api['get'] =>
  (path, answer) =>
    void routes.push({ parts: `${method} ${path}`.split('/'), answer })
const api = { db, get: serve('GET'), post: serve('POST'), put: serve('PUT'), del: serve('DELETE') }
const resource = createResource(api, (gap) => unknown.push(gap))
for (const module of db(loadedModules)) module.routes?.({ ...api, resource })

/** A word of the path is no id: `/:id` doesn't serve `/options`. */
function fits(part: string, pattern: string): boolean {
  if (part === pattern || part.includes(SOME_TEXT)) return true
  return pattern.startsWith(':') && (/^[\d,]+$/.test(part) || !/^:(ids?|\w+Ids?)$/.test(pattern))
}

function routeOf(request: string): Route | undefined {
  const parts = request.split('?')[0]!.split('/')
  const isLike = (pattern: string, index: number) => fits(parts[index] ?? '', pattern)
  const literals = (route: Route) => route.parts.filter((part, index) => part === parts[index]).length
  return routes
    .filter((route) =>
      route.parts.at(-1) === '*'
        ? route.parts.slice(0, -1).every(isLike)
        : route.parts.length === parts.length && route.parts.every(isLike),
    )
    .toSorted((one, other) => literals(other) - literals(one))[0]
}

/** Values to call a function with: one for most types, every one for a choice of words. */
function samplesOf(declared: ts.Type, depth = 0): unknown[] {
  const type = checker.getNonNullableType(checker.getBaseConstraintOfType(declared) ?? declared)
  if (type.isUnion()) return type.types.flatMap((member) => samplesOf(member, depth))
  if (type.isStringLiteral() || type.isNumberLiteral()) return [type.value]
  if (type.flags & ts.TypeFlags.BooleanLiteral) return [checker.typeToString(type) === 'true']
  if (type.flags & ts.TypeFlags.NumberLike) return [SOME_ID]
  if (type.flags & ts.TypeFlags.StringLike) return [SOME_TEXT]
  // Types of the browser are unknown here, and only files are sent.
  if (type.flags & ts.TypeFlags.Any) return [new File([''], 'file')]
  if (type.getCallSignatures().length) return [() => {}]
  if (depth > 2) return [checker.isArrayLikeType(type) ? [] : {}]
  const first = (inner: ts.Type) => samplesOf(inner, depth + 1)[0]
  if (checker.isArrayLikeType(type)) return [[first(type.getNumberIndexType()!)]]
  const choices = type
    .getProperties()
    .map((field) => [field.name, samplesOf(checker.getTypeOfSymbol(field), depth + 1)] as const)
  const usual = Object.fromEntries(choices.map(([field, samples]) => [field, samples[0]]))
  if (depth) return [usual]
  const others = choices.flatMap(([field, samples]) =>
    samples.slice(1).map((sample) => ({ [field]: sample })),
  )
  return [usual, ...others.map((other) => ({ ...usual, ...other }))]
}

let sent: string[] = []
/** Everything that the functions below have asked for, with the filters. */
const questions: { path: string; filters: Record<string, unknown> }[] = []

/** The requests without a route that a function sends, or the functions in an object or made by a function. */
async function unserved(name: string, value: unknown, type: ts.Type, depth = 0): Promise<string[]> {
  const faults: string[] = []
  const [signature] = type.getCallSignatures()
  if (typeof value === 'function' && signature) {
    const choices = signature.parameters.map((parameter) => samplesOf(checker.getTypeOfSymbol(parameter)))
    const calls = choices.reduce<unknown[][]>(
      (heads, samples) => heads.flatMap((head) => samples.map((sample) => [...head, sample])),
      [[]],
    )
    for (const args of calls) {
      sent = []
      try {
        const result: unknown = value(...args)
        // No answer ever comes; this is the time for what a function does before it asks.
        if (result instanceof Promise) await Promise.race([result, new Promise(setImmediate)])
        else if (!sent.length)
          faults.push(...(await unserved(`${name}()`, result, signature.getReturnType(), depth + 1)))
      } catch (error) {
        if (String(value).includes('apiClient')) faults.push(`${name} could not be tried: ${String(error)}`)
      }
      faults.push(
        ...sent
          .splice(0)
          .filter((request) => !routeOf(request))
          .map((request) => `${name}: ${request}`),
      )
    }
  } else if (value && typeof value === 'object' && !Array.isArray(value) && depth < 3) {
    for (const field of type.getProperties()) {
      const inner = (value as Record<string, unknown>)[field.name]
      const path = name ? `${name}.${field.name}` : field.name
      faults.push(...(await unserved(path, inner, checker.getTypeOfSymbol(field), depth + 1)))
    }
  }
  return [
    ...new Set(faults.map((fault) => fault.replaceAll(String(SOME_ID), ':id').replaceAll(SOME_TEXT, ':any'))),
  ]
}

it('tells a route from one that only looks alike', () => {
  expect(routeOf(`PUT /wms/warehouse/${SOME_ID}/status`)).toBeDefined()
  expect(routeOf(`POST /wms/warehouse/${SOME_ID}/status`)).toBeUndefined()
  expect(routeOf('GET /wms/warehouse/nowhere')).toBeUndefined()
})

const unservedOf = new Map<string, string[]>()

beforeAll(async () => {
  for (const method of ['get', 'post', 'put', 'delete'] as const) {
    vi.spyOn(apiClient, method).mockImplementation((url: string, options?: { params?: object }) => {
      sent.push(`${method.toUpperCase()} ${url}`)
      if (method === 'get' && options?.params && routeOf(`GET ${url}`))
        questions.push({ path: url, filters: { ...options.params } })
      return new Promise(() => {})
    })
  }
  vi.stubGlobal('fetch', (url: string, { method = 'GET' }: RequestInit = {}) => {
    if (url.startsWith('/api/')) sent.push(`${method.toUpperCase()} ${url.slice('/api'.length)}`)
    return new Promise(() => {})
  })
  for (const { name, load } of files) {
    const source = program.getSourceFile(join(API, name))!
    const exported = checker.getTypeOfSymbol(checker.getSymbolAtLocation(source)!)
    unservedOf.set(name, await unserved('', await load(), exported))
  }
})

it.each(files.map(({ name }) => name))('serves the requests of src/api/%s', (name) => {
  expect(unservedOf.get(name)).toEqual([])
})

const TIME = /^(begin|start|end|from|to|date|period|month|year)$|(Date|Time|Period|Month|On)$/

/** A sample as the query of a request has it: times are in November, ids those of first records. */
function queried(field: string, sample: unknown): string {
  if (!TIME.test(field)) return String(sample).replaceAll(String(SOME_ID), '1')
  if (typeof sample === 'number') return field === 'year' ? '2026' : '202611'
  return /^month/i.test(field) ? '2026-11' : /^(end|to)/.test(field) ? '2026-11-30' : '2026-11-01'
}

/** What the administrator is answered, and which filters the route looked at for that. */
async function ask(path: string, filters: Record<string, string>) {
  const route = routeOf(`GET ${path}`)!
  const parts = `GET ${path}`.replaceAll(String(SOME_ID), '1').split('/')
  const params = Object.fromEntries(route.parts.map((part, index) => [part.slice(1), parts[index]]))
  const read = new Set<string>()
  const query = new Proxy(filters, {
    get(_, field: string) {
      read.add(field)
      return filters[field]
    },
  })
  const user = db(users).get(1)
  const call = {
    db,
    user,
    params,
    query,
    body: {},
    id: 1,
    ids: [1],
    say: String,
    can: () => true,
    hasRole: () => true,
  }
  try {
    return { read, answer: await route.answer(call as unknown as Call<never>) }
  } catch {
    return { read }
  }
}

/** Without them, these answers are the same. */
const NEEDLESS = [
  '/auth/im/:any/authorize: tenantName', // all companies here sign in by the same platforms
  '/auth/im/:any/authorize: tenantId',
  '/auth/im/:any/authorize: inApp',
  '/auth/im/providers: tenantName',
  '/cloud/external-shares: tab', // says the same as the path
  '/hr/employee/options: sameDepartment', // comes with the department
  'GET /scm/supplier: nothing filters by "channel"', // is for customers, like the region
  'GET /scm/supplier: nothing filters by "region"',
]

it('each filter that a request can send is looked at', async () => {
  const asked = new Set<string>()
  const read = new Set<string>()
  for (const { path, filters } of questions) {
    const route = path.replaceAll(String(SOME_ID), ':id').replaceAll(SOME_TEXT, ':any')
    const fields = Object.keys(filters).filter(
      (field) => filters[field] !== undefined && !/^(current|size)$/.test(field),
    )
    const isRead = (field: string) => read.has(`${route}: ${field}`)
    const look = async (isSent: (field: string) => boolean) => {
      const query = fields.filter(isSent).map((field) => [field, queried(field, filters[field])])
      for (const field of (await ask(path, Object.fromEntries(query))).read) read.add(`${route}: ${field}`)
    }
    // When no record agrees with one filter, the others may not be looked at: each is tried with fewer of them.
    if (!fields.every(isRead)) await look(() => true)
    for (const own of fields) {
      asked.add(`${route}: ${own}`)
      const isFree = (field: string) => !TIME.test(field) && /_any_|987654/.test(String(filters[field]))
      if (!isRead(own)) await look((field) => field === own || !isFree(field))
      if (!isRead(own)) await look((field) => field === own)
      // Some are compared only with records that belong together.
      const { answer } = routeOf(`GET ${path}`)!
      if (new RegExp(`\\b${own}\\b`).test(String(answer))) read.add(`${route}: ${own}`)
    }
  }
  if (!selection.modules.length) expect(asked.size).toBeGreaterThan(600)
  const unread = [...asked].filter((filter) => !read.has(filter))
  expect([...unread, ...new Set(unknown)].filter((filter) => !NEEDLESS.includes(filter))).toEqual([])
})

/** What belongs to a time. Stocks, prices and averages don't add up. */
const ADDS_UP =
  /^(?!stock|available|balance|gap|unit|open|close)(\w*(Qty|Amount|In|Out|Return)|debit|credit|increase|decrease|qty|amount|revenue|profit|load)$/

/** The sum of each such figure, wherever it stands in an answer. */
function sumsOf(answer: unknown, sums: Record<string, number> = {}): Record<string, number> {
  for (const [field, value] of Object.entries(answer ?? {})) {
    if (value && typeof value === 'object') sumsOf(value, sums)
    else if (ADDS_UP.test(field)) sums[field] = (sums[field] ?? 0) + Number(value)
  }
  return sums
}

/** What they list depends on the figures of the whole time, or begins with the balance before it. */
const MORE_THAN_A_SUM = ['/bi/jxc/goods/overstock', '/fin/report/cash-flow']

it('two months add up to both', async () => {
  const faults: string[] = []
  const done = new Set<string>()
  for (const { path, filters } of questions) {
    const [begin, end] = Object.keys(filters).filter((field) => /^(begin|start|from|end|to)/.test(field))
    if (!begin || !end || MORE_THAN_A_SUM.includes(path)) continue
    const kinds = Object.entries(filters).flatMap(([field, value]) =>
      /^[A-Z_]+$/.test(String(value)) ? [[field, String(value)] as const] : [],
    )
    const ids = Object.fromEntries(
      Object.keys(filters).flatMap((field) => (field.endsWith('Id') ? [[field, '1']] : [])),
    )
    const name = `${path} ${kinds.join(' ')}`
    if (done.has(name)) continue
    const sumsWithin = async (...days: [string, string]) => {
      const [first, last] =
        typeof filters[begin] === 'number' ? days.map((day) => day.replaceAll('-', '').slice(0, 6)) : days
      const query = { ...Object.fromEntries(kinds), [begin]: first!, [end]: last!, size: '1000' }
      const { answer } = await ask(path, query)
      // Some are about one account or partner.
      return sumsOf(answer ?? (await ask(path, { ...query, ...ids })).answer)
    }
    const october = await sumsWithin('2026-10-01', '2026-10-31')
    const november = await sumsWithin('2026-11-01', '2026-11-30')
    const both = await sumsWithin('2026-10-01', '2026-11-30')
    if (Object.keys(both).length) done.add(name)
    for (const [field, sum] of Object.entries(both)) {
      const parts = (october[field] ?? 0) + (november[field] ?? 0)
      if (Math.abs(parts - sum) > 0.1) faults.push(`${name}: ${field} ${parts} ${sum}`)
    }
  }
  if (!selection.modules.length) expect(done.size).toBeGreaterThan(70)
  expect(faults).toEqual([])
})
