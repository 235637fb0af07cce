import compress from '@fastify/compress'
import multipart from '@fastify/multipart'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { ADMIN_ROLE, PERM_ALL, permsOf, rolesOf, sessions, users, type User } from './access.ts'
import { FileAnswer, Forbidden, Refusal } from './answers.ts'
import type { Api, Call, Fields, Module, RouteOptions, Upload } from './module.ts'
import { createResource } from './resource.ts'
import { announcing } from './served.ts'
import { asRequest, type Database } from './state.ts'
import { keep } from './undo.ts'

interface ApiOptions {
  db: Database
  modules: Module[]
  /** Notes what went wrong for want of a route, a filter or sound code. */
  reportGap: (text: string) => void
}

type Method = 'get' | 'post' | 'put' | 'delete'

const nobody = { id: 0, username: '', nickname: '', roleIds: [] as number[] } as User

/** Everything below `/api`: the modules' routes, their envelopes and who may call them. */
export async function serveApi(app: FastifyInstance, { db, modules, reportGap }: ApiOptions): Promise<void> {
  await app.register(compress, { threshold: 1024, encodings: ['gzip'] })
  await app.register(multipart, { limits: { fileSize: 1 << 30 } })
  // Clients may say JSON and send nothing; parts of uploads come as plain bytes.
  app.removeContentTypeParser('application/json')
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (_request, text, done) => {
    try {
      done(null, text ? JSON.parse(text as string) : undefined)
    } catch {
      done(new Refusal('请求内容不是有效的 JSON', 'The request is not valid JSON'))
    }
  })
  app.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, data, done) => done(null, data))

  app.all('/*', (request, reply) => {
    const name = `${request.method} ${request.url.split('?')[0]}`
    reportGap(`${name}: no route`)
    return reply
      .code(404)
      .send({ code: 404, msg: say(request)(`演示服务没有接口 ${name}`, `No route ${name}`), data: null })
  })

  app.setErrorHandler((error, request, reply) => {
    if (error instanceof Refusal) {
      const { code, text } = error
      return reply
        .code(code === 401 || code === 403 ? code : 200)
        .send({ code, msg: say(request)(...text), data: null })
    }
    const { message, statusCode, stack } = error as Error & { statusCode?: number }
    if (!statusCode || statusCode >= 500) reportGap(`${request.method} ${request.url}: ${stack ?? message}`)
    return reply.code(statusCode ?? 500).send({ code: statusCode ?? 500, msg: message, data: null })
  })

  for (const module of modules) {
    const route =
      (method: Method): Api['get'] =>
      (path, handler, options = {}) => {
        app[method](path, async (request, reply) => {
          const call = openCall(db, request, reply, options, module)
          // Read first, so that the handler's work isn't interrupted by other requests.
          const upload = request.isMultipart() ? await readParts(request) : undefined
          if (upload) call.upload = () => Promise.resolve(upload)
          const work = () => {
            keep(call.user)
            return handler(call as Call<never>)
          }
          const about = { call, module: module.name, method: method.toUpperCase(), path }
          const access = { perms: [options.perm ?? []].flat(), isOpen: Boolean(options.open) }
          const answer = await announcing({ ...about, ...access }, () =>
            method === 'get' ? work() : asRequest(db, work),
          )
          if (answer === reply || reply.sent) return reply
          if (answer instanceof FileAnswer) return sendFile(reply, answer)
          return { code: 200, msg: 'success', data: answer ?? null }
        })
      }
    const tools = { db, get: route('get'), post: route('post'), put: route('put'), del: route('delete') }
    module.routes?.({ ...tools, resource: createResource(tools, reportGap) })
  }
}

/** The language of the answer's texts: the client names it with every request. */
const say = (request: FastifyRequest) => (zh: string, en: string) =>
  request.headers['accept-language']?.startsWith('en') ? en : zh

function openCall(
  db: Database,
  request: FastifyRequest,
  reply: FastifyReply,
  options: RouteOptions,
  module: Module,
): Call {
  const params = request.params as Record<string, string>
  const token = request.headers.authorization?.replace(/^Bearer /, '') ?? ''
  const user = db(users).find(db(sessions).get(token)?.userId)
  if (user?.status !== 1 && !options.open)
    throw new Refusal('登录已过期，请重新登录', 'Please sign in again', 401)

  const perms = user ? permsOf(db, user) : []
  const can = (perm: string) => perms.includes(PERM_ALL) || perms.includes(perm)
  const isPartner = Boolean(user?.supplierId || user?.customerId)
  const wanted = [options.perm ?? []].flat()
  const allowed = !wanted.length || wanted.some(can)
  if (!options.open && (!allowed || (isPartner && !module.partners))) throw new Forbidden()

  return {
    db,
    user: user ?? nobody,
    params,
    query: Object.fromEntries(
      Object.entries(request.query as Fields).map(([key, value]) => [key.replace('[]', ''), String(value)]),
    ),
    body: (request.body ?? {}) as Fields,
    id: Number(params.id),
    ids: (params.ids ?? params.id ?? '').split(',').filter(Boolean).map(Number),
    say: say(request),
    can,
    hasRole: (...codes) =>
      rolesOf(db, user ?? nobody).some(({ code }) => code === ADMIN_ROLE || codes.includes(code)),
    upload: () => readParts(request),
    request,
    reply,
  }
}

async function readParts(request: FastifyRequest): Promise<Upload> {
  const upload: Upload = { fields: {}, files: [] }
  for await (const part of request.parts()) {
    if (part.type === 'field') upload.fields[part.fieldname] = String(part.value)
    else {
      const { fieldname, filename, mimetype } = part
      upload.files.push({ part: fieldname, name: filename, type: mimetype, data: await part.toBuffer() })
    }
  }
  return upload
}

function sendFile(reply: FastifyReply, { data, type, name }: FileAnswer) {
  if (name) reply.header('content-disposition', `attachment; filename*=UTF-8''${encodeURIComponent(name)}`)
  return reply.type(type).send(data)
}
