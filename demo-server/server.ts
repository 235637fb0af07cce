import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import fastifyStatic from '@fastify/static'
import createFastify, { type FastifyInstance } from 'fastify'
import { serveApi } from './api.ts'
import { appPackage } from './appPackage.ts'
import { openBooks } from './books/opening.ts'
import { seedHistory } from './history.ts'
import { loadModules } from './loadModules.ts'
import { CHAT_PREFIX, chat } from './modules/system/chat.ts'
import { loadedModules } from './module.ts'
import { forwardApi } from './proxy.ts'
import { pagePolicy } from './pagePolicy.ts'
import { configure } from './settings.ts'
import { createDatabase, type Database } from './state.ts'

export const BUILT_CLIENT = join(import.meta.dirname, '../dist')

export interface ServerOptions {
  /** The folder of the built client, `dist` by itself; null serves the interfaces only. */
  dist?: string | null
  /** Listens at once when given; 0 takes any free port. */
  port?: number
  host?: string
  /** System parameters to begin with, such as `{ captchaMode: 'ALWAYS' }`. */
  settings?: Parameters<typeof configure>[1]
  /** The address that stands for `/api` of a real server; the stand-in is then switched off. */
  apiUrl?: string
  /** Hears of every request that went wrong here; `unhandled` counts them in any case. */
  log?: (text: string) => void
}

export interface DemoServer extends FastifyInstance {
  db: Database
  /** Requests for which there was no route or no filter, or whose code failed. */
  unhandled: string[]
  /** Where it listens, such as http://localhost:4173. */
  url: string
}

/** A server with a state of its own, so that several can run side by side. */
export async function createServer(options: ServerOptions = {}): Promise<DemoServer> {
  const { dist = BUILT_CLIENT, port, host = 'localhost', apiUrl, log = console.warn } = options
  const db = createDatabase()
  const unhandled: string[] = []
  // The ids of all ticked rows are one part of an address.
  const routerOptions = { maxParamLength: 1 << 14 }
  const app = createFastify({ bodyLimit: 1 << 20, forceCloseConnections: true, routerOptions })
  const server = Object.assign(app, { db, unhandled, url: '' }) as unknown as DemoServer

  if (apiUrl) await app.register(forwardApi, { prefix: '/api', target: apiUrl })
  else {
    const modules = await loadModules()
    db(loadedModules).push(...modules)
    configure(db, options.settings ?? {})
    const reportGap = (text: string) => {
      unhandled.push(text)
      log(`[demo server] ${text}`)
    }
    await app.register(serveApi, { prefix: '/api', db, modules, reportGap })
    await app.register(db(chat).plugin, { prefix: CHAT_PREFIX, reportGap })
    openBooks(db)
    for (const module of modules) module.seed?.(db)
    seedHistory(db, modules, reportGap)
  }
  await app.register(appPackage, { prefix: '/downloads', db })
  if (dist && existsSync(join(dist, 'index.html'))) await serveClient(app, resolve(dist), apiUrl)

  if (port !== undefined) {
    await app.listen({ port, host })
    const address = app.server.address()
    server.url = `http://localhost:${typeof address === 'object' ? address?.port : port}`
  }
  return server
}

/** Built files carry a hash in their names, so browsers may keep them for good; pages are always asked for anew. */
async function serveClient(app: FastifyInstance, dist: string, apiUrl?: string): Promise<void> {
  // A real server's office suite brings a script of its own.
  const others = apiUrl ? [new URL(apiUrl).origin] : []
  const policy = pagePolicy(readFileSync(join(dist, 'index.html'), 'utf8'), ...others)
  await app.register(fastifyStatic, {
    root: dist,
    preCompressed: true,
    cacheControl: false,
    setHeaders(reply, path) {
      const lasting = path.startsWith(join(dist, 'assets'))
      const isPage = path.endsWith('.html')
      reply.header('x-content-type-options', 'nosniff')
      if (!lasting) reply.header('content-security-policy', policy)
      if (isPage) reply.header('cross-origin-opener-policy', 'same-origin')
      reply.header(
        'cache-control',
        lasting ? 'public, max-age=31536000, immutable' : isPage ? 'no-cache' : 'public, max-age=600',
      )
    },
  })
  app.setNotFoundHandler((request, reply) => {
    const path = request.url.split('?')[0]!
    const wantsPage = request.headers.accept?.includes('text/html') || !/\.\w+$/.test(path)
    const isPage = request.method === 'GET' && wantsPage && !/^\/(api|im|assets|downloads)(\/|$)/.test(path)
    if (!isPage) return reply.code(404).type('text/plain').send('Not found')
    return reply.sendFile('index.html')
  })
}
