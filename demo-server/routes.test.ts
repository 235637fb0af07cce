import { join } from 'node:path'
import createFastify from 'fastify'
import ts from 'typescript'
import { expect, it, vi } from 'vitest'
import { isChosen } from '../scripts/selection.ts'
import { apiClient } from '../src/api/client.ts'
import { serveApi } from './api.ts'
import { loadModules } from './loadModules.ts'
import { loadedModules } from './module.ts'
import { createDatabase } from './state.ts'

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
const routes = await servedRoutes()

async function servedRoutes(): Promise<string[][]> {
  const found: string[][] = []
  const app = createFastify()
  app.addHook('onRoute', ({ method, url }) => {
    if (url !== '/*') found.push(`${method} ${url}`.split('/'))
  })
  const db = createDatabase()
  db(loadedModules).push(...(await loadModules()))
  await app.register(serveApi, { db, modules: db(loadedModules), reportGap: () => {} })
  await app.close()
  return found
}

/** A word of the path is no id: `/:id` doesn't serve `/options`. */
function fits(part: string, pattern: string): boolean {
  if (part === pattern || part.includes(SOME_TEXT)) return true
  return pattern.startsWith(':') && (/^[\d,]+$/.test(part) || !/^:(ids?|\w+Ids?)$/.test(pattern))
}

function isServed(request: string): boolean {
  const parts = request.split('?')[0]!.split('/')
  return routes.some((route) =>
    route.at(-1) === '*'
      ? route.slice(0, -1).every((pattern, index) => fits(parts[index] ?? '', pattern))
      : route.length === parts.length && route.every((pattern, index) => fits(parts[index]!, pattern)),
  )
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
  return [
    Object.fromEntries(
      type.getProperties().map((field) => [field.name, first(checker.getTypeOfSymbol(field))]),
    ),
  ]
}

let sent: string[] = []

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
          .filter((request) => !isServed(request))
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
  expect(isServed(`PUT /wms/warehouse/${SOME_ID}/status`)).toBe(true)
  expect(isServed(`POST /wms/warehouse/${SOME_ID}/status`)).toBe(false)
  expect(isServed('GET /wms/warehouse/nowhere')).toBe(false)
})

it.each(files.map(({ name, load }) => [name, load] as const))(
  'serves the requests of src/api/%s',
  async (name, load) => {
    for (const method of ['get', 'post', 'put', 'delete'] as const) {
      vi.spyOn(apiClient, method).mockImplementation((url: string) => {
        sent.push(`${method.toUpperCase()} ${url}`)
        return new Promise(() => {})
      })
    }
    vi.stubGlobal('fetch', (url: string, { method = 'GET' }: RequestInit = {}) => {
      if (url.startsWith('/api/')) sent.push(`${method.toUpperCase()} ${url.slice('/api'.length)}`)
      return new Promise(() => {})
    })
    const path = join(API, name)
    const exported = checker.getTypeOfSymbol(checker.getSymbolAtLocation(program.getSourceFile(path)!)!)
    expect(await unserved('', await load(), exported)).toEqual([])
  },
)
