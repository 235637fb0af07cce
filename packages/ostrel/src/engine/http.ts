import type { ImHttpAnswer, ImRequestHandle } from './browser'
import type { ImClient } from './client'
import { publicValue } from './codecs'
import { AUTHENTICATION_FAILURE_CODES, ENVELOPE_SUCCESS_CODES, type ImAttachmentFile } from './config'
import { check, OstrelError } from './errors'
import { smallInteger } from './integers'
import { decode, encode } from './json'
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

/** A request to the service as the signed-in user; answers the envelope's data. */
export async function http(
  client: ImClient,
  method: string,
  path: string,
  body?: unknown,
  query: PlainObject = {},
  upload?: ImUpload,
): Promise<unknown> {
  const { epoch } = client
  client.guard(epoch)
  check(client.requests.size < MAX_REQUESTS, 'request_limit')
  const url = client.config.apiBaseUrl + path + queryText(query)
  const text =
    body === undefined || body === null || method === 'GET' || method === 'HEAD' ? null : encode(body)

  for (let retried = false; ; retried = true) {
    const { session } = client.guard(epoch)
    check(client.state !== 'authenticationRequired', 'authentication_required')
    const { accessToken, userId } = session
    const headers = {
      Authorization: `Bearer ${accessToken}`,
      uid: userId,
      'Content-Type': 'application/json',
    }
    const handle = upload
      ? client.adapter.upload({
          method,
          url,
          headers,
          file: upload.file,
          timeoutMs: UPLOAD_TIMEOUT_MS,
          progress(sent, total) {
            if (client.epoch === epoch)
              client.emit('uploadProgress', { clientTag: upload.clientTag, sent, total })
          },
        })
      : client.adapter.request({ method, url, headers, body: text, timeoutMs: REQUEST_TIMEOUT_MS })
    const answer = readAnswer(await client.during(epoch, settled(client, handle)))

    if (!isAuthenticationFailure(answer)) return resultOf(answer)
    if (retried) {
      client.requireAuthentication()
      throw new OstrelError('authentication_required')
    }
    // Another request may have brought a new token while this one was under way.
    if (client.guard(epoch).session.accessToken === accessToken)
      await client.during(epoch, client.authenticate())
  }
}

/** The rows of a list answer, whichever way the service wraps them. */
export function rowsOf(answer: unknown): PlainObject[] {
  const { rows, list, records } = plainObject(answer)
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
  check(next && next !== current, 'invalid_paginated_response')
  return next
}

async function settled(client: ImClient, handle: ImRequestHandle): Promise<ImHttpAnswer> {
  client.requests.add(handle)
  try {
    return await handle.promise
  } finally {
    client.requests.delete(handle)
  }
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
  return Object.hasOwn(envelope, 'data') ? publicValue(envelope.data) : publicValue(body)
}
