/*
 * Sends requests and uploads through the platform adapter with the signed-in user's token, and
 * turns each answer into plain data or a thrown error. A call builds its URL and body once; each
 * attempt then registers its handle, waits for it, and has the answer parsed and judged. An
 * authentication failure leads to one second attempt, with a renewed token unless another call has
 * already replaced it. The map of handles under way serves the request limit, the cancelling of
 * uploads and the end of the session alike.
 */
import type { Announcer } from './announcer'
import type { ImHttpAnswer, ImPlatformAdapter, ImRequestHandle } from './browser'
import { publicValue } from './codecs'
import {
  AUTHENTICATION_FAILURE_CODES,
  ENVELOPE_SUCCESS_CODES,
  type ImAttachmentFile,
  type ResolvedImClientConfig,
} from './config'
import { check, OstrelError } from './errors'
import { smallInteger } from './integers'
import { decode, encode } from './json'
import type { Login } from './login'
import { serverError } from './routes'
import { isPlainObject, plainObject, textOf, type PlainObject } from './values'

const MAX_REQUESTS = 128
const REQUEST_TIMEOUT_MS = 30_000
const UPLOAD_TIMEOUT_MS = 30 * 60_000

export interface ImUpload {
  file: ImAttachmentFile
  /** Names the upload in its progress events. */
  clientTag: string
}

interface Answer {
  status: number
  body: unknown
  envelope: PlainObject
  code: number
}

interface Surroundings {
  adapter: ImPlatformAdapter
  config: ResolvedImClientConfig
  login: Login
  announcer: Announcer
}

/** Requests to the service as the signed-in user; they end with the session. */
export class Http {
  /** What is under way; uploads with their tag. */
  private readonly requests = new Map<ImRequestHandle, string | undefined>()
  private isOver = false

  constructor(private readonly session: Surroundings) {}

  get(path: string, query?: PlainObject): Promise<unknown> {
    return this.request('GET', path, undefined, query)
  }

  post(path: string, body?: unknown): Promise<unknown> {
    return this.request('POST', path, body)
  }

  /** Answers the envelope's data. */
  async request(
    method: string,
    path: string,
    body?: unknown,
    query: PlainObject = {},
    upload?: ImUpload,
  ): Promise<unknown> {
    // With 128 handles under way a further call fails at once instead of queueing. A call that is
    // renewing its token has no handle in the map and takes no place.
    check(this.requests.size < MAX_REQUESTS, 'request_limit')
    const { adapter, config, login } = this.session
    const url = config.apiBaseUrl + path + queryText(query)
    const hasBody = body !== undefined && body !== null && method !== 'GET' && method !== 'HEAD'
    const text = hasBody ? encode(body) : null

    for (let retried = false; ; retried = true) {
      // Asked again before the second attempt, because the session may have ended or the login
      // been refused while the token was renewed.
      this.checkSession()
      // Read anew in each round so that the second attempt carries the new token; the copy also
      // shows later whether another call has replaced it.
      const { accessToken, userId } = login.user
      const headers = {
        Authorization: `Bearer ${accessToken}`,
        uid: userId,
        'Content-Type': 'application/json',
      }
      const handle = upload
        ? adapter.upload({ method, url, headers, ...this.uploadOf(upload) })
        : adapter.request({ method, url, headers, body: text, timeoutMs: REQUEST_TIMEOUT_MS })
      const answer = readAnswer(await this.settled(handle, upload?.clientTag))

      if (!isAuthenticationFailure(answer)) return resultOf(answer)
      if (retried) {
        login.refuse()
        throw new OstrelError('authentication_required')
      }
      // Another request may have brought a new token while this one was under way.
      if (login.user.accessToken === accessToken) await login.renew()
    }
  }

  cancelUpload(clientTag: string): void {
    for (const [handle, tag] of this.requests) if (tag === clientTag) handle.cancel()
  }

  cancelAll(): void {
    // Clearing makes room under the limit before the cancelled promises settle. When `settled`
    // later deletes its handle again, nothing happens.
    for (const handle of this.requests.keys()) handle.cancel()
    this.requests.clear()
  }

  end(): void {
    // Set before cancelling, so that the calls cancelled here already find the session over when
    // they settle.
    this.isOver = true
    this.cancelAll()
  }

  private checkSession(): void {
    check(!this.isOver, 'session_changed')
    check(!this.session.login.isRefused, 'authentication_required')
  }

  private uploadOf({ file, clientTag }: ImUpload) {
    const progress = (sent: number, total: number) =>
      this.session.announcer.emit('uploadProgress', { clientTag, sent, total })
    return { file, progress, timeoutMs: UPLOAD_TIMEOUT_MS }
  }

  private async settled(handle: ImRequestHandle, clientTag?: string): Promise<ImHttpAnswer> {
    this.requests.set(handle, clientTag)
    try {
      return await handle.promise
    } finally {
      this.requests.delete(handle)
      // Throwing inside `finally` replaces both a result and an error: once the session is over,
      // even an answer that arrived in full becomes `session_changed`.
      check(!this.isOver, 'session_changed')
    }
  }
}

/** The rows of a list answer, whichever way the service wraps them. */
export function rowsOf(answer: unknown): PlainObject[] {
  const { rows, list, records } = plainObject(answer)
  // A null answer is an empty list, but an object with none of the three keys leaves `undefined`
  // and fails the check below.
  const found = Array.isArray(answer)
    ? answer
    : (rows ?? list ?? records ?? (answer === null ? [] : undefined))
  check(Array.isArray(found) && found.every(isPlainObject), 'invalid_paginated_response')
  return found
}

/** The cursor of the next page, or null after the last one. */
export function nextCursor(answer: unknown, current: string): string | null {
  const page = plainObject(answer)
  if (page.hasMore !== true) return null
  const next = textOf(page.nextCursor)
  // A cursor equal to the current one would make the caller fetch the same page forever.
  check(next && next !== current, 'invalid_paginated_response')
  return next
}

function queryText(query: PlainObject): string {
  const pairs = Object.entries(query)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(textOf(value))}`)
  return pairs.length ? `?${pairs.join('&')}` : ''
}

function isSuccess(status: number): boolean {
  return status >= 200 && status < 300
}

function readAnswer({ status, body: text }: ImHttpAnswer): Answer {
  const body = readBody(status, text)
  const envelope = plainObject(body)
  // Without a code of its own the answer takes one from its status: 200 gives 0, 503 gives 503.
  const given = envelope.code ?? (isSuccess(status) ? 0 : status)
  const code = smallInteger(given, null)
  check(code !== null, 'invalid_http_response')
  return { status, body, envelope, code }
}

function readBody(status: number, text: string): unknown {
  if (!text) return null
  try {
    return decode(text)
  } catch {
    // A gateway in front of the service answers errors in its own words; their status still tells what to do.
    check(!isSuccess(status), 'invalid_http_response')
    return null
  }
}

function isAuthenticationFailure({ status, envelope, code }: Answer): boolean {
  return status === 401 || AUTHENTICATION_FAILURE_CODES.includes(code) || envelope.isUnlogin === true
}

function resultOf({ status, body, envelope, code }: Answer): unknown {
  if (!isSuccess(status)) throw serverError(`http_${status}`, status >= 500, envelope)
  if (!ENVELOPE_SUCCESS_CODES.includes(code)) throw serverError(`server_${code}`, false, envelope)
  // Testing for the key keeps `data: null` as a null result; only an answer without the key is
  // handed over whole.
  return Object.hasOwn(envelope, 'data') ? publicValue(envelope.data) : publicValue(body)
}
