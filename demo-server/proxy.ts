/*
 * Relays each API call as it comes in, with Node's own request and response in place of Fastify's
 * handling, and answers with code 502 if the server can't be reached.
 */
import { request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import { pipeline } from 'node:stream'
import type { FastifyInstance } from 'fastify'

/** Sends every request on to a real application server, bodies and answers streamed in both directions. */
export async function forwardApi(app: FastifyInstance, { target }: { target: string }): Promise<void> {
  const base = new URL(target.replace(/\/?$/, '/'))
  const open = base.protocol === 'https:' ? requestHttps : requestHttp
  app.removeAllContentTypeParsers()
  // Leaves the body unread, so that `pipe` can still send it on.
  app.addContentTypeParser('*', (_request, _payload, done) => done(null))

  app.all('/*', (request, reply) => {
    const path = request.url.slice('/api/'.length)
    const headers = { ...request.headers, host: base.host, 'x-forwarded-host': request.headers.host }
    reply.hijack()
    const onward = open(new URL(base.href + path), { method: request.method, headers }, (answer) => {
      reply.raw.writeHead(answer.statusCode ?? 502, answer.headers)
      pipeline(answer, reply.raw, () => {})
    })
    onward.on('error', (error) => {
      // Once the head is sent, no error answer can follow; cutting the connection is all that is
      // left.
      if (reply.raw.headersSent) return reply.raw.destroy()
      reply.raw.writeHead(502, { 'content-type': 'application/json; charset=utf-8' })
      reply.raw.end(JSON.stringify({ code: 502, msg: `${base.origin}: ${error.message}`, data: null }))
    })
    // Stops the onward request when the caller goes away.
    reply.raw.on('close', () => onward.destroy())
    request.raw.pipe(onward)
  })
}
