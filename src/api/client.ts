import axios, { type AxiosError, type AxiosRequestConfig, type AxiosResponse } from 'axios'
import { h } from 'vue'
import { message } from '@/ui'
import { halfWidth } from '@/utils/halfWidth'
import { currentLocale, translate } from '@/utils/i18n'
import { ongoingUntilDone } from '@/utils/ongoing'
import { readText, removeStorage, writeText } from '@/utils/storage'
import { answerTo } from './ahead'

export interface ApiEnvelope<T = unknown> {
  code: number
  msg?: string | null
  data: T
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
    /** Sent in place of the page's own; null sends none. */
    token?: string | null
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
  /** The server's own, where it has refused the request. */
  code?: number | string
}

/** True for a failure that the user has already been told of. */
export function isHandled(error: unknown): boolean {
  return typeof error === 'object' && error !== null && Boolean((error as HandledError).handled)
}

/** True when the server has answered that it won't do it: often because somebody else has been faster. */
export function isRefusal(error: unknown): boolean {
  if (!axios.isAxiosError(error)) return typeof (error as HandledError | null)?.code === 'number'
  const { status = 0 } = error.response ?? {}
  return status >= 400 && status <= 500 && status !== 401
}

/** True when the server says that there is no such record, or none any more. */
export function isMissing(error: unknown): boolean {
  if (axios.isAxiosError(error)) return error.response?.status === 404
  return (error as HandledError | undefined)?.code === 404
}

export function markHandled(error: HandledError): Promise<never> {
  error.handled = true
  return Promise.reject(error)
}

/** True when no answer came from the server, which may have stored what it was sent all the same. */
export function isOutcomeUnknown(error: unknown): boolean {
  if (!axios.isAxiosError(error)) return Boolean((error as HandledError | null)?.isOutcomeUnknown)
  if (error.code === 'ERR_CANCELED') return false
  if (error.config?.method !== 'post') return false
  return !error.response || [502, 504].includes(error.response.status)
}

/** The text is the key, so that a repeated failure replaces its message instead of stacking up. */
export function showRequestError(text: string): void {
  message.error({ content: text, key: text })
}

let holdsInput = () => false

/** A page with unsaved input is never left by itself. */
export function stayWhile(isUnsaved: () => boolean): void {
  holdsInput = isUnsaved
}

let reloginUnderWay = false
const isSignInPage = () => location.pathname.startsWith('/login')

export function startRelogin(): void {
  if (reloginUnderWay) return
  removeToken()
  if (isSignInPage()) return
  if (holdsInput()) return offerSignInElsewhere()
  reloginUnderWay = true
  message.warning({ content: translate('layout.relogin'), key: 'relogin', duration: 1.5 })
  setTimeout(goToSignIn, 800)
  // Should the browser not leave, the next attempt must not fail in silence.
  setTimeout(() => {
    reloginUnderWay = false
  }, 5000)
}

function goToSignIn(): void {
  // While the application starts, the router has led there by now, and the user may be typing.
  if (isSignInPage()) return
  if (holdsInput()) return offerSignInElsewhere()
  location.assign(`/login?redirect=${encodeURIComponent(location.pathname + location.search)}`)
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

interface ShownUser {
  token: string | null
  owns: (token: string) => Promise<boolean>
}

let shownUser: ShownUser | undefined
let ownerCheck: { token: string; isSameUser: Promise<boolean> } | undefined
let toldOfOtherUser = false
let sentHome = false

/** All tabs share the stored token: from now on another one than this is sent only if the shown user `owns` it too. */
export function sendOnlyAs(user: ShownUser | undefined): void {
  shownUser = user
  ownerCheck = undefined
}

/** Somebody who signs in again in another tab can go on with a form in this one; nobody else can. */
async function checkOwner(token: string, user: ShownUser, silent?: boolean): Promise<void> {
  if (ownerCheck?.token !== token) ownerCheck = { token, isSameUser: user.owns(token) }
  const isSameUser = await ownerCheck.isSameUser.catch((error: Error) => {
    ownerCheck = undefined
    if (!silent) showRequestError(translate('layout.requestFailed'))
    return markHandled(error)
  })
  if (isSameUser) return
  if (!silent || !toldOfOtherUser) showRequestError(translate('layout.otherUser'))
  toldOfOtherUser = true
  if (!sentHome && !holdsInput()) {
    sentHome = true
    setTimeout(() => {
      sentHome = !holdsInput()
      if (sentHome) location.assign('/dashboard')
    }, 1500)
  }
  await markHandled(new Error('Another user has signed in'))
}

/** The end of an earlier session must not end the one that has begun since. */
export function endSession({ token, silent }: AxiosRequestConfig = {}): void {
  if (!getToken() || getToken() === token) startRelogin()
  else if (!silent) showRequestError(translate('layout.requestFailed'))
}

async function unwrap(response: AxiosResponse): Promise<unknown> {
  let body = response.data as unknown
  if (response.config.responseType === 'blob') {
    const file = body as Blob
    if (!file.type.includes('application/json')) return file
    body = JSON.parse(await file.text())
  }
  const { code, msg, data } = (body ?? {}) as Partial<ApiEnvelope>
  if (code === 200) return data
  if (code === 401) endSession(response.config)
  else if (!response.config.silent) showRequestError(msg || translate('layout.requestFailed'))
  return markHandled(Object.assign(new Error(msg ?? ''), code !== 401 && { code: Number(code) || 500 }))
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
  else if (!error.config?.silent) showRequestError(failureText(error))
  // Pages that tell of a failure in their own place show its message, which the library writes in English.
  if (!axios.isCancel(error)) error.message = failureText(error)
  return markHandled(error)
}

// Without a cookie to look for, requests leave at once.
const http = axios.create({ baseURL: '/api', timeout: 15_000, xsrfCookieName: '' })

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

/** For a request that doesn't go through the client. */
export async function tokenToSend(): Promise<string | null> {
  const token = getToken()
  if (token && shownUser && token !== shownUser.token) await checkOwner(token, shownUser)
  return token
}

async function request<T>(config: AxiosRequestConfig): Promise<T> {
  const token = config.token === undefined ? getToken() : config.token
  if (token && !config.token && shownUser && token !== shownUser.token) {
    await checkOwner(token, shownUser, config.silent)
  }
  const answer = http.request({ ...config, token })
  // What is only read comes again with the page; changes and files don't.
  const isLasting = config.method !== 'get' || config.responseType === 'blob'
  const response = await (isLasting ? ongoingUntilDone(answer) : answer).catch(reportFailure)
  return (await unwrap(response)) as T
}

/** The one client for the application server: answers are the envelope's data, or the file itself. */
export const apiClient = {
  get: <T = unknown>(url: string, config?: AxiosRequestConfig) =>
    answerTo(url, config?.params as object | undefined, () => request<T>({ ...config, method: 'get', url })),
  post: <T = unknown>(url: string, data?: unknown, config?: AxiosRequestConfig) =>
    request<T>({ ...config, method: 'post', url, data }),
  put: <T = unknown>(url: string, data?: unknown, config?: AxiosRequestConfig) =>
    request<T>({ ...config, method: 'put', url, data }),
  delete: <T = unknown>(url: string, config?: AxiosRequestConfig) =>
    request<T>({ ...config, method: 'delete', url }),
}

/** Ids as one path segment: a single one alone, several joined by commas. */
export function idPath(ids: number | string | readonly (number | string)[]): string {
  return [ids]
    .flat()
    .map((id) => encodeURIComponent(id))
    .join(',')
}
