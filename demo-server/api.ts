/*
 * Turns the modules' route tables into Fastify routes and wraps what their handlers return in `{
 * code, msg, data }`. A request first passes `onRequest`, where `openCall` finds the user and
 * checks permissions, and the resulting `Call` waits in a `WeakMap` until the body has been
 * parsed. The route wrapper then adds the body, reads an upload if there is one and runs the
 * handler, inside `asRequest` unless the method is GET. Whatever is thrown on the way ends in the
 * error handler, which gives it the same envelope.
 */
import compress from '@fastify/compress'
import multipart from '@fastify/multipart'
import type { FastifyInstance, FastifyReply, FastifyRequest, RouteShorthandOptions } from 'fastify'
import {
  ADMIN_ROLE,
  isPartner,
  mayUse,
  PERM_ALL,
  permsOf,
  rolesOf,
  signedInUser,
  tokenOf,
  type User,
} from './access.ts'
import { shownFileName } from '../src/utils/fileName.ts'
import { FileAnswer, Forbidden, Refusal } from './answers.ts'
import { beginDay } from './days.ts'
import type { Api, Call, Fields, Module, RouteOptions, Upload } from './module.ts'
import { createResource } from './resource.ts'
import { announcing } from './served.ts'
import { publicConfig, setting } from './settings.ts'
import { asRequest, type Database } from './state.ts'
import { keep } from './undo.ts'

interface ApiOptions {
  db: Database
  modules: Module[]
  /** Notes what went wrong for want of a route, a filter or sound code. */
  reportGap: (text: string) => void
}

/**
 * These are also the names of the Fastify methods, since a route is registered by `app[method]`.
 */
type Method = 'get' | 'post' | 'put' | 'delete'

/** Workbooks to import and documents to print. All else is a form, for which the server's own limit is plenty. */
const LARGE = /\/(import|print)(-|\/|$)/
/**
 * 64 MiB. The pattern above wants a whole word or a hyphen behind it: `/stock/import-check` gets
 * this limit, `/imports` does not.
 */
const LARGE_BYTES = 1 << 26

/**
 * Stands for a caller without a session. It is recognised by identity (`=== nobody`), so pass on
 * this very object and never a copy.
 */
const nobody = { id: 0, username: '', nickname: '', roleIds: [] as number[] } as User

/** Everything below `/api`: the modules' routes, their envelopes and who may call them. */
export async function serveApi(app: FastifyInstance, { db, modules, reportGap }: ApiOptions): Promise<void> {
  await app.register(compress, { threshold: 1024, encodings: ['gzip'] })
  // 1 GiB for each file, unless `readParts` sets a lower limit for its request.
  await app.register(multipart, { limits: { fileSize: 1 << 30 } })
  // Clients may say JSON and send nothing; parts of uploads come as plain bytes.
  app.removeContentTypeParser('application/json')
  // An empty body becomes undefined here and `{}` in the route wrapper; Fastify's own parser would
  // answer it with an error.
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (_request, text, done) => {
    try {
      done(null, text ? JSON.parse(text as string) : undefined)
    } catch {
      done(new Refusal('请求内容不是有效的 JSON', 'The request is not valid JSON'))
    }
  })
  app.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, data, done) => done(null, data))

  // The router prefers a more specific path to a wildcard, so this may be registered ahead of the
  // modules' routes.
  app.all('/*', (request, reply) => {
    const name = `${request.method} ${request.url.split('?')[0]}`
    reportGap(`${name}: no route`)
    return reply
      .code(404)
      .send({ code: 404, msg: say(request)(`演示服务没有接口 ${name}`, `No route ${name}`), data: null })
  })

  // A refusal travels with HTTP status 200 and its real code in the envelope, so `NotFound`
  // arrives as status 200 with code 404. Just 401 and 403 are HTTP statuses as well.
  app.setErrorHandler((error, request, reply) => {
    if (error instanceof Refusal) {
      const { code, text } = error
      return reply
        .code(code === 401 || code === 403 ? code : 200)
        .send({ code, msg: say(request)(...text), data: null })
    }
    const { message, statusCode, stack } = error as Error & { statusCode?: number }
    // Comes from a body above its route's limit as well as from an uploaded file above its own.
    if (statusCode === 413) {
      const msg = say(request)('一次提交的内容过多', 'That is too much at once')
      return reply.code(413).send({ code: 413, msg, data: null })
    }
    // Errors with a status below 500 are the client's and are not reported; one without a status
    // counts as 500.
    if (!statusCode || statusCode >= 500) reportGap(`${request.method} ${request.url}: ${stack ?? message}`)
    return reply.code(statusCode ?? 500).send({ code: statusCode ?? 500, msg: message, data: null })
  })

  // Carries the `Call` from `onRequest` to the handler; an entry goes when its request does.
  const calls = new WeakMap<FastifyRequest, Call>()
  for (const module of modules) {
    const route =
      (method: Method): Api['get'] =>
      (path, handler, options = {}) => {
        const settings: RouteShorthandOptions = {
          ...(LARGE.test(path) && { bodyLimit: LARGE_BYTES }),
          // Before the body: nobody has to read what was refused anyway.
          onRequest: async (request, reply) => {
            // Runs ahead of `openCall`, so that the session and permissions are looked up in the
            // data as it leaves them.
            beginDay(db)
            calls.set(request, openCall(db, request, reply, options, module))
          },
        }
        app[method](path, settings, async (request, reply) => {
          // The same object that `openCall` made, filled in now because the body had not been read
          // then.
          const call = Object.assign(calls.get(request)!, { body: request.body ?? {} })
          if (isOutsider(call.user)) expectSound(call.body, options.longestText)
          // Read first, so that the handler's work isn't interrupted by other requests.
          const upload =
            request.isMultipart() && call.user !== nobody
              ? await readParts(request, longestFile(call))
              : undefined
          if (upload) call.upload = () => Promise.resolve(upload)
          const work = () => {
            keep(call.user)
            return handler(call as Call<never>)
          }
          const about = { call, module: module.name, method: method.toUpperCase(), path }
          const access = { perms: [options.perm ?? []].flat(), isOpen: Boolean(options.open) }
          // GET handlers run directly. The other methods go through `asRequest`, which is also
          // told whether this route may change data.
          const answer = await announcing({ ...about, ...access }, () =>
            method === 'get' ? work() : asRequest(db, work, mayChange(db, path, options)),
          )
          // The handler has answered by itself; returning `reply` keeps Fastify from sending a
          // second answer.
          if (answer === reply || reply.sent) return reply
          if (answer instanceof FileAnswer) return sendFile(reply, answer)
          return { code: 200, msg: 'success', data: answer ?? null }
        })
      }
    // `createResource` gets the same four functions, so the routes it adds pass the same checks
    // and envelopes.
    const tools = { db, get: route('get'), post: route('post'), put: route('put'), del: route('delete') }
    module.routes?.({ ...tools, resource: createResource(tools, reportGap) })
  }
}

/** In demo mode, people still sign in and out, and administrators can end it. */
const mayChange = (db: Database, path: string, { open }: RouteOptions) =>
  open || ['/auth/logout', '/system/config'].includes(path) || setting(db, 'demoMode') !== 'true'

/** The language of the answer's texts: the client names it with every request. */
const say = (request: FastifyRequest) => (zh: string, en: string) =>
  request.headers['accept-language']?.startsWith('en') ? en : zh

/**
 * Decides who is calling and whether they may, before the body is read. Throws 401 without a user,
 * unless the route is open, and 403 without the permission.
 */
function openCall(
  db: Database,
  request: FastifyRequest,
  reply: FastifyReply,
  options: RouteOptions,
  module: Module,
): Call {
  const params = request.params as Record<string, string>
  const user = signedInUser(db, tokenOf(request))
  if (!user && !options.open) throw new Refusal('登录已过期，请重新登录', 'Please sign in again', 401)

  const perms = user ? permsOf(db, user) : []
  const can = (perm: string) => perms.includes(PERM_ALL) || perms.includes(perm)
  const wanted = [options.perm ?? []].flat()
  // One of the listed permissions is enough, and an empty list admits whoever is signed in.
  const allowed = !wanted.length || wanted.some(can)
  if (user && !options.open) {
    if (!allowed || (isPartner(user) && !module.partners)) throw new Forbidden()
    if (!mayUse(user, module, wanted)) {
      throw new Refusal(
        '演示服务只保存平台公司的业务数据，其他租户可以管理自己的员工、账号和角色',
        'The demo server keeps business data of the platform’s own company only. Other tenants have their staff, accounts and roles.',
      )
    }
  }

  // Query values become strings and lose the `[]` of their keys: `status[]=1&status[]=2` is read
  // as `status: '1,2'`. A path value `3,4,,5` gives the ids 3, 4 and 5, as empty pieces are
  // dropped before `Number` could make them 0.
  return {
    db,
    user: user ?? nobody,
    params,
    query: Object.fromEntries(
      Object.entries(request.query as Fields).map(([key, value]) => [key.replace('[]', ''), String(value)]),
    ),
    body: {},
    id: Number(params.id),
    ids: (params.ids ?? params.id ?? '').split(',').filter(Boolean).map(Number),
    say: say(request),
    can,
    // Holders of `ADMIN_ROLE` pass for whichever codes are asked.
    hasRole: (...codes) =>
      rolesOf(db, user ?? nobody).some(({ code }) => code === ADMIN_ROLE || codes.includes(code)),
    upload: () => readParts(request),
    request,
    reply,
  }
}

/** Partners, and whoever calls without having signed in. */
const isOutsider = (user: User) => user === nobody || isPartner(user)

/**
 * Matches the end of a field's name in either case: `unitPrice` and `qty` are figures, `priceList`
 * is not.
 */
const FIGURE = /(qty|amount|price|rate|days)$/i
const MAX_FIGURE = 1e12

/** What outsiders send is counted with and listed here: figures are numbers, and no text is longer than its field. */
function expectSound(sent: unknown, longestText = 2000, name = ''): void {
  // Goes down to the single values, each checked under its own key: in `{ lines: [{ qty: '5' }] }`
  // the text `'5'` is refused, while the number 5 passes. Null, booleans and undefined pass.
  if (typeof sent === 'object' && sent) {
    for (const [key, value] of Object.entries(sent)) expectSound(value, longestText, key)
    return
  }
  const isSound =
    typeof sent === 'number'
      ? Math.abs(sent) <= MAX_FIGURE
      : typeof sent !== 'string' || (sent.length <= longestText && !FIGURE.test(name))
  if (!isSound) throw new Refusal(`提交的内容有误：${name}`, `What was sent is not valid: ${name}`)
}

/** Colleagues also keep films in the drive; each kind of upload has a limit of its own. */
const longestFile = ({ db, user }: Call) =>
  isPartner(user) ? publicConfig(db).attachmentMaxMb * 1024 * 1024 : undefined

async function readParts(request: FastifyRequest, fileSize?: number): Promise<Upload> {
  const upload: Upload = { fields: {}, files: [] }
  // Without `fileSize` the limit given at registration holds. Each file must be consumed before
  // the loop can reach the next part, hence `toBuffer` inside it.
  for await (const part of request.parts(fileSize ? { limits: { fileSize } } : {})) {
    if (part.type === 'field') upload.fields[part.fieldname] = String(part.value)
    else {
      const { fieldname, filename, mimetype } = part
      // A name that `shownFileName` would alter is refused rather than quietly changed.
      if (shownFileName(filename) !== filename)
        throw new Refusal('文件名含有无效字符', 'The file name holds characters that are not valid')
      upload.files.push({ part: fieldname, name: filename, type: mimetype, data: await part.toBuffer() })
    }
  }
  return upload
}

function sendFile(reply: FastifyReply, { data, type, name }: FileAnswer) {
  // The name is percent-encoded as UTF-8, so `报表.xlsx` is sent as `%E6%8A%A5%E8%A1%A8.xlsx`.
  // Without a name there is no such header, and the browser isn't told to save the file.
  if (name) reply.header('content-disposition', `attachment; filename*=UTF-8''${encodeURIComponent(name)}`)
  return reply.type(type).send(data)
}
