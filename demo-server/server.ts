import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import fastifyStatic from '@fastify/static'
import websocket from '@fastify/websocket'
import createFastify, { type FastifyInstance } from 'fastify'
import { serveApi } from './api.ts'
import { loadModules } from './loadModules.ts'
import { loadedModules } from './module.ts'
import { forwardApi } from './proxy.ts'
import { createDatabase, type Database } from './state.ts'

export interface ServerOptions {
  /** The folder of the built client; without it only the interfaces are served. */
  dist?: string
  /** Listens at once when given; 0 takes any free port. */
  port?: number
  host?: string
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
  const { dist, port, host = '127.0.0.1', apiUrl, log = console.warn } = options
  const db = createDatabase()
  const unhandled: string[] = []
  const app = createFastify({ bodyLimit: 1 << 28, forceCloseConnections: true })
  const server = Object.assign(app, { db, unhandled, url: '' }) as unknown as DemoServer

  await app.register(websocket)
  if (apiUrl) await app.register(forwardApi, { prefix: '/api', target: apiUrl })
  else {
    const modules = await loadModules()
    db(loadedModules).push(...modules)
    const reportGap = (text: string) => {
      unhandled.push(text)
      log(`[demo server] ${text}`)
    }
    await app.register(serveApi, { prefix: '/api', db, modules, reportGap })
    for (const module of modules) module.seed?.(db)
  }
  if (dist) await serveClient(app, resolve(dist))

  if (port !== undefined) {
    await app.listen({ port, host })
    const address = app.server.address()
    server.url = `http://localhost:${typeof address === 'object' ? address?.port : port}`
  }
  return server
}

/** Built files carry a hash in their names, so browsers may keep them for good; pages are always asked for anew. */
async function serveClient(app: FastifyInstance, dist: string): Promise<void> {
  await app.register(fastifyStatic, {
    root: dist,
    preCompressed: true,
    cacheControl: false,
    setHeaders(response, path) {
      const lasting = path.startsWith(join(dist, 'assets'))
      response.setHeader('cache-control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache')
    },
  })
  app.setNotFoundHandler((request, reply) => {
    const path = request.url.split('?')[0]!
    const wantsPage = request.headers.accept?.includes('text/html') || !/\.\w+$/.test(path)
    const isPage = request.method === 'GET' && wantsPage && !/^\/(api|im|assets|downloads)(\/|$)/.test(path)
    if (!isPage || !existsSync(join(dist, 'index.html'))) return reply.code(404).type('text/plain').send('Not found')
    return reply.sendFile('index.html')
  })
}
