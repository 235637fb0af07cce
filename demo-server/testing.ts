/*
 * Starts a demo server within a test and sends it requests through Fastify's `inject`, which needs
 * no port. The helpers share one token: `signIn` stores it, `request` sends it along, and `call`
 * unpacks the JSON answer.
 */
import type { InjectOptions } from 'fastify'
import { onTestFinished } from 'vitest'
import type { LoginResult } from '../src/api/system/auth.ts'
import { setClock } from './clock.ts'
import { createServer, type ServerOptions } from './server.ts'
import { demoPassword } from './settings.ts'

export interface Answer<T> {
  status: number
  code: number
  msg: string
  data: T
}

/**
 * A server for one test. `call('GET /path', body)` speaks for whoever signed in last. `now` sets the clock before the
 * seeds are made; it is put right after the test.
 */
export async function startServer({ now, ...options }: ServerOptions & { now?: string } = {}) {
  if (now) setClock(now)
  onTestFinished(() => setClock(null))
  // `options` comes last, so a test may still ask for a client folder or a log.
  const server = await createServer({ dist: null, log: () => {}, ...options })
  onTestFinished(() => server.close())
  let token = ''

  async function request(
    line: string,
    payload?: InjectOptions['payload'],
    headers: Record<string, string> = {},
  ) {
    const [method, url] = line.split(' ') as [InjectOptions['method'], string]
    return server.inject({
      method,
      url: `/api${url}`,
      payload,
      headers: { authorization: `Bearer ${token}`, 'accept-language': 'zh-CN', ...headers },
    })
  }

  async function call<T = unknown>(line: string, payload?: InjectOptions['payload'], language = 'zh-CN') {
    const answer = await request(line, payload, { 'accept-language': language })
    // The HTTP status is put in last and wins over a `status` in the body.
    return { ...(answer.json() as object), status: answer.statusCode } as Answer<T>
  }

  async function signIn(username: string, password = demoPassword) {
    const answer = await call<LoginResult | null>('POST /auth/login', { username, password })
    // A refused sign-in empties the token, so later calls don't go on as the user before.
    token = answer.data?.token ?? ''
    return answer
  }

  return { server, request, call, signIn }
}
