import axios, { type AxiosError, type AxiosRequestConfig, type AxiosResponse } from 'axios'
import { h } from 'vue'
import { message } from '@/ui'
import { halfWidth } from '@/utils/halfWidth'
import { currentLocale, translate } from '@/utils/i18n'
import { ongoingUntilDone, wouldCutShort } from '@/utils/ongoing'
import { isPlain } from '@/utils/sameContent'
import { readText, removeStorage, writeText } from '@/utils/storage'
import { answerTo } from './ahead'
import { withPlainTimes } from './plainTimes'
import { untilSilent } from './untilSilent'

export interface ApiEnvelope<T = unknown> {
  code: number
  msg?: string | null
  data: T
}

/** What lists to choose from hold: everything that records may name, so that it can be told what is off. */
export interface Switchable {
  /** 0 when it is switched off. */
  status?: number
}

export interface PageQuery {
  current?: number
  size?: number
}

export interface PageResult<T> {
  records: T[]
  total: number
}

/** Filter fields of a list, as a page collects them. */
export type QueryFields = Record<string, unknown>

declare module 'axios' {
  interface AxiosRequestConfig {
    /** Shows no message when the call fails; an expired session still leads to the login page. */
    silent?: boolean
    /** Of what a page can do without: a server that has no such thing is no failure to tell of. */
    optional?: boolean
    /** Sent in place of the page's own; null sends none. */
    token?: string | null
    /** Of a POST that changes nothing: when its answer is lost, it can simply be sent again. */
    onlyReads?: boolean
  }
}

const TOKEN_KEY = 'kesto_erp_token'

/** What the browser refuses to store lasts at least as long as the page; else nobody could sign in. */
let unstoredToken: string | null = null

export const getToken = (): string | null => unstoredToken ?? (readText(TOKEN_KEY) || null)

export function setToken(token: string): void {
  writeText(TOKEN_KEY, token)
  unstoredToken = readText(TOKEN_KEY) === token ? null : token
}

export function removeToken(): void {
  unstoredToken = null
  removeStorage(TOKEN_KEY)
}

interface HandledError extends Error {
  handled?: boolean
  /** Set by requests that don't go through this client. */
  isOutcomeUnknown?: boolean
  /** The envelope's, where the server has refused the request. */
  code?: number | string
}

/** True for a failure that the user has already been told of. */
export function isHandled(error: unknown): boolean {
  return typeof error === 'object' && error !== null && Boolean((error as HandledError).handled)
}

export type FailureKind = 'refused' | 'missing' | 'trouble' | 'unknown'

/**
 * What a failure says about the request. `refused` and `missing` are the server's own word on it: it won't do it, or has no
 * such record. After `unknown` it may have been done all the same. `trouble` says nothing, so nothing that is shown or typed
 * may go for it.
 */
export function failureKind(error: unknown): FailureKind {
  if (!axios.isAxiosError(error)) {
    const { code, isOutcomeUnknown } = (error ?? {}) as HandledError
    if (typeof code === 'number') return code === 404 ? 'missing' : 'refused'
    return isOutcomeUnknown ? 'unknown' : 'trouble'
  }
  const status = error.response?.status ?? 0
  if (status === 404) return 'missing'
  // The session's end, a server that has waited too long, and one that is asked too often.
  if (status >= 400 && status < 500 && ![401, 408, 429].includes(status)) return 'refused'
  const isUnanswered = [0, 502, 504].includes(status) && error.code !== 'ERR_CANCELED'
  const { method, onlyReads } = error.config ?? {}
  // Whatever else changes data comes to the same when it is sent twice.
  return isUnanswered && method === 'post' && !onlyReads ? 'unknown' : 'trouble'
}

export const isRefusal = (error: unknown): boolean => ['refused', 'missing'].includes(failureKind(error))

export function markHandled(error: HandledError): Promise<never> {
  error.handled = true
  return Promise.reject(error)
}

/** The text is the key, so that a repeated failure replaces its message instead of stacking up. */
export function showRequestError(text: string): void {
  message.error({ content: text, key: text })
}

let reloginUnderWay = false
const isSignInPage = () => location.pathname.startsWith('/login')

/** The sign-in page leads back to here, or to where the user wanted to go. */
export function startRelogin(target?: string): void {
  if (reloginUnderWay) return
  removeToken()
  if (isSignInPage()) return
  reloginUnderWay = true
  message.warning({ content: translate('layout.relogin'), key: 'relogin', duration: 1.5 })
  setTimeout(goToSignIn, 800, target)
  // Should the browser not leave, the next attempt must not fail in silence.
  setTimeout(() => {
    reloginUnderWay = false
  }, 5000)
}

function goToSignIn(target = location.pathname + location.search): void {
  // While the application starts, the router has led there by now, and the user may be typing.
  if (isSignInPage()) return
  if (!wouldCutShort()) return location.assign(`/login?redirect=${encodeURIComponent(target)}`)
  reloginUnderWay = false
  offerSignInElsewhere()
}

/** All tabs share the session, so that a form can be saved here once its user has signed in again in another one. */
function offerSignInElsewhere(): void {
  const link = h(
    'a',
    { href: '/login', target: '_blank', rel: 'noopener' },
    translate('layout.signInElsewhere'),
  )
  const content = h('span', [translate('layout.reloginKeepsInput'), ' ', link])
  message.warning({ content, key: 'relogin', duration: 0 })
  const close = ({ key, newValue }: StorageEvent) => {
    if (key !== TOKEN_KEY || !newValue) return
    removeEventListener('storage', close)
    message.destroy('relogin')
  }
  addEventListener('storage', close)
}

type SessionOwner = 'nobody' | 'shown' | 'other'

interface ShownUser {
  token: string | null
  owns: (token: string) => Promise<boolean>
}

let shownUser: ShownUser | undefined
let ownerCheck: { token: string; owner: Promise<SessionOwner> } | undefined
let toldOfOtherUser = false
let sentHome = false

/** Whose names, menus and figures this page shows from now on. */
export function showsDataOf(user: ShownUser | undefined): void {
  shownUser = user
  ownerCheck = undefined
}

/**
 * All tabs share the stored token: it is nobody's, that of the user whom this page shows, or somebody else's. A promise only
 * where the server has to tell.
 */
export function sessionOwner(): SessionOwner | Promise<SessionOwner> {
  const token = getToken()
  if (!token) return 'nobody'
  if (!shownUser || token === shownUser.token) return 'shown'
  if (ownerCheck?.token !== token) ownerCheck = { token, owner: askForOwner(token, shownUser) }
  return ownerCheck.owner
}

async function askForOwner(token: string, user: ShownUser): Promise<SessionOwner> {
  try {
    if (!(await user.owns(token))) return 'other'
    user.token = token
    return 'shown'
  } catch (error) {
    ownerCheck = undefined
    throw error
  }
}

/**
 * The stored token, for whatever doesn't go through `apiClient`. Somebody who signs in again in another tab can go on with a form
 * in this one; anybody else gets a page of their own, and the promise rejects.
 */
export async function tokenToSend(silent?: boolean): Promise<string | null> {
  const owner = await Promise.resolve(sessionOwner()).catch((error: Error) => {
    if (!silent) showRequestError(translate('layout.requestFailed'))
    return markHandled(error)
  })
  if (owner !== 'other') return getToken()
  if (!silent || !toldOfOtherUser) showRequestError(translate('layout.otherUser'))
  toldOfOtherUser = true
  if (!sentHome && !wouldCutShort()) {
    sentHome = true
    setTimeout(() => {
      sentHome = !wouldCutShort()
      if (sentHome) location.assign('/dashboard')
    }, 1500)
  }
  return markHandled(new Error('Another user has signed in'))
}

/** The end of an earlier session must not end the one that has begun since. */
export function endSession({ token, silent }: AxiosRequestConfig = {}): void {
  if (!getToken() || getToken() === token) startRelogin()
  else if (!silent) showRequestError(translate('layout.requestFailed'))
}

const isTold = (code: unknown, { silent, optional }: AxiosRequestConfig = {}) =>
  !silent && !(optional && code === 404)

async function unwrap(response: AxiosResponse): Promise<unknown> {
  let body = response.data as unknown
  if (response.config.responseType === 'blob') {
    const file = body as Blob
    if (!file.type.includes('application/json')) return file
    body = JSON.parse(await file.text())
    // An attachment may be such a file itself.
    if (!isPlain(body) || !('code' in body)) return file
  }
  const { code, msg, data } = (body ?? {}) as Partial<ApiEnvelope>
  if (code === 200) return withPlainTimes(data)
  if (code === 401) endSession(response.config)
  else if (isTold(code, response.config)) showRequestError(msg || translate('layout.requestFailed'))
  return markHandled(Object.assign(new Error(msg ?? ''), isRefusing(code, msg, response.config) && { code }))
}

/**
 * The server answers 500 in an envelope both for a broken rule of the business ("not enough stock") and for a fault of its
 * own. The first has a text and meets what changes data. Of a reading nobody can tell, and there the harmless guess is a fault:
 * what is shown stays, and can be read again.
 */
function isRefusing(code: unknown, msg: unknown, { method }: AxiosRequestConfig): boolean {
  if (code === 500) return Boolean(msg) && method !== 'get'
  return typeof code === 'number' && code !== 401 && !(code > 500 && code < 600)
}

function failureText({ code, response }: AxiosError<Partial<ApiEnvelope> | undefined>): string {
  if (response?.status === 403) return translate('layout.forbidden')
  if (code === 'ECONNABORTED' || code === 'ETIMEDOUT') return translate('layout.timeout')
  const text = response?.data?.msg
  if (typeof text === 'string' && text) return text
  return response
    ? translate('layout.serverError', { status: response.status })
    : translate('layout.networkError')
}

function reportFailure(error: AxiosError<Partial<ApiEnvelope> | undefined>): Promise<never> {
  if (error.response?.status === 401) endSession(error.config)
  else if (isTold(error.response?.status, error.config)) showRequestError(failureText(error))
  // Pages that tell of a failure in their own place show its message, which the library writes in English.
  if (!axios.isCancel(error)) error.message = failureText(error)
  return markHandled(error)
}

const TIMEOUT = 15_000

// Without a cookie to look for, requests leave at once.
const http = axios.create({ baseURL: '/api', timeout: TIMEOUT, xsrfCookieName: '' })

/** Set at once, so that a page's request is on its way while the page is drawn. */
http.interceptors.request.use(
  (config) => {
    if (config.token) config.headers.set('Authorization', `Bearer ${config.token}`)
    config.headers.set('Accept-Language', currentLocale())
    const { keyword } = (config.params ?? {}) as QueryFields
    if (typeof keyword === 'string') config.params = { ...config.params, keyword: halfWidth(keyword).trim() }
    return config
  },
  undefined,
  { synchronous: true },
)

/** A field that couldn't take a number gives NaN, which would arrive as null. */
const holdsNaN = (value: unknown): boolean =>
  isPlain(value) ? Object.values(value).some(holdsNaN) : Number.isNaN(value)

/** A file may take as long as its bytes keep coming. The browser counts from the start, but takes a later end at any time. */
function extendTimeout(patience = TIMEOUT): AxiosRequestConfig['onDownloadProgress'] {
  const start = performance.now()
  return ({ event }) => {
    const request = event?.target as XMLHttpRequest | undefined
    if (request) request.timeout = performance.now() - start + patience
  }
}

async function request<T>(config: AxiosRequestConfig): Promise<T> {
  if (holdsNaN(config.data)) {
    showRequestError(translate('common.rule.notNumber'))
    return markHandled(new Error('A request holds NaN'))
  }
  const isShared = config.token === undefined
  if (isShared && sessionOwner() instanceof Promise) await tokenToSend(config.silent)
  const token = isShared ? getToken() : config.token
  const onDownloadProgress = config.responseType === 'blob' ? extendTimeout(config.timeout) : undefined
  const sent = { onDownloadProgress, ...config, token }
  const isUpload = config.data instanceof FormData
  const answer = isUpload
    ? untilSilent((upload) => http.request(upload), sent, config.timeout ?? TIMEOUT)
    : http.request(sent)
  // What is only read, or asked for by the page itself, comes again with the page; a user's changes and files don't.
  const isFile = config.responseType === 'blob' || isUpload
  const isLasting = isFile || (config.method !== 'get' && !config.silent)
  const response = await (isLasting ? ongoingUntilDone(answer) : answer).catch(reportFailure)
  return (await unwrap(response)) as T
}

/** The one client for the application server: answers are the envelope's data, or the file itself. */
export const apiClient = {
  get: <T = unknown>(url: string, config?: AxiosRequestConfig) =>
    answerTo(url, config?.params as object | undefined, (silent) =>
      request<T>({ ...config, ...(silent && { silent }), method: 'get', url }),
    ),
  post: <T = unknown>(url: string, data?: unknown, config?: AxiosRequestConfig) =>
    request<T>({ ...config, method: 'post', url, data }),
  put: <T = unknown>(url: string, data?: unknown, config?: AxiosRequestConfig) =>
    request<T>({ ...config, method: 'put', url, data }),
  delete: <T = unknown>(url: string, config?: AxiosRequestConfig) =>
    request<T>({ ...config, method: 'delete', url }),
}

/** Beyond 2^53 a number has lost its last digits, and is the id of another record. */
export const isExactId = (id: unknown): boolean => typeof id !== 'number' || Number.isSafeInteger(id)

/** Ids as one path segment: a single one alone, several joined by commas. */
export function idPath(ids: number | string | readonly (number | string)[]): string {
  const all = [ids].flat()
  if (!all.every(isExactId)) {
    showRequestError(translate('layout.requestFailed'))
    throw Object.assign(new Error('An id is inexact'), { handled: true })
  }
  return all.map((id) => encodeURIComponent(id)).join(',')
}
