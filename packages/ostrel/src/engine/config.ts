import { check } from './errors'
import { compare, type IntegerText } from './integers'
import { FILE_BYTES } from './limits'
import { isPlainObject, trim } from './values'

const PLATFORMS = ['android', 'ios', 'web', 'wechat', 'windows', 'macos'] as const
export type ImPlatform = (typeof PLATFORMS)[number]

/** HTTP status or envelope code of an answer that says: log in again. */
export const AUTHENTICATION_FAILURE_CODES: readonly number[] = [401, 40101, 40102, 40103, 10001, 11001]
export const ENVELOPE_SUCCESS_CODES: readonly number[] = [0, 200, 10000]

/** What listeners and `refreshSession` see of a session. */
export interface ImSessionSnapshot {
  userId: string
  deviceCode: string
  platform: ImPlatform
  avatar?: string
  [field: string]: unknown
}

export interface ImSession extends ImSessionSnapshot {
  accessToken: string
  /** Milliseconds since 1970; a session without it is never refreshed ahead of time. */
  expiresAt?: number
}

export interface ImClientConfig {
  apiBaseUrl: string
  websocketUrl: string
  storageNamespace: string
  refreshSession: (session: ImSessionSnapshot) => ImSession | Promise<ImSession>
  connectTimeoutMs?: number | null
  heartbeatIntervalMs?: number | null
  heartbeatTimeoutMs?: number | null
  maxReconnectDelayMs?: number | null
  clientMetadata?: Record<string, unknown> | null
}

/** The checked configuration: endpoints normalised, defaults filled in. `apiBaseUrl` ends in exactly one "/". */
export interface ResolvedImClientConfig {
  apiBaseUrl: string
  websocketUrl: string
  storageNamespace: string
  refreshSession: ImClientConfig['refreshSession']
  connectTimeoutMs: number
  heartbeatIntervalMs: number
  heartbeatTimeoutMs: number
  maxReconnectDelayMs: number
  clientMetadata: Record<string, unknown>
}

export function resolveConfig(config: ImClientConfig): ResolvedImClientConfig {
  check(isPlainObject(config), 'invalid_configuration')
  const { apiBaseUrl, websocketUrl, storageNamespace, refreshSession } = config as ImClientConfig
  check(isEndpoint(apiBaseUrl, /^https?:$/, /[\s#?]/, /@/), 'invalid_endpoint')
  check(isEndpoint(websocketUrl, /^wss?:$/, /[\s#]/, /[@?]/), 'invalid_endpoint')
  check(typeof storageNamespace === 'string' && trim(storageNamespace))
  check(typeof refreshSession === 'function', 'invalid_configuration')
  return {
    apiBaseUrl: `${withoutTrailingSlashes(apiBaseUrl)}/`,
    websocketUrl,
    storageNamespace,
    refreshSession,
    connectTimeoutMs: config.connectTimeoutMs ?? 30_000,
    heartbeatIntervalMs: config.heartbeatIntervalMs ?? 5_000,
    heartbeatTimeoutMs: config.heartbeatTimeoutMs ?? 15_000,
    maxReconnectDelayMs: config.maxReconnectDelayMs ?? 300_000,
    clientMetadata: config.clientMetadata ?? {},
  }
}

/**
 * Returns a copy, so that later changes by the caller don't reach the engine. Whether the session is still good is for
 * the service to say: this device's clock may be wrong.
 */
export function checkSession(session: unknown): ImSession {
  check(isPlainObject(session), 'invalid_session')
  for (const field of ['userId', 'accessToken', 'deviceCode']) {
    const value = session[field]
    check(typeof value === 'string' && value !== '' && !/[\s\u0085]/.test(value), 'invalid_session')
  }
  check(PLATFORMS.includes(session.platform as ImPlatform), 'invalid_session')
  const { expiresAt } = session
  check(
    expiresAt === undefined ||
      expiresAt === null ||
      (Number.isSafeInteger(expiresAt) && (expiresAt as number) > 0),
    'invalid_session',
  )
  return { ...session } as ImSession
}

export function sessionSnapshot(session: ImSession): ImSessionSnapshot {
  const { accessToken: _accessToken, expiresAt: _expiresAt, ...snapshot } = session
  return snapshot as ImSessionSnapshot
}

export interface ImAttachmentFile {
  name: string
  size: number
  mimeType?: string | null
  data: Blob
}

export function checkAttachmentFile(file: unknown): asserts file is ImAttachmentFile {
  check(isPlainObject(file), 'invalid_attachment')
  const { name, size, mimeType } = file
  check(typeof name === 'string' && trim(name) && !/[\r\n]/.test(name), 'invalid_attachment')
  check(Number.isSafeInteger(size) && (size as number) >= 0, 'invalid_attachment')
  check(!/[\r\n]/.test(String(mimeType ?? '')), 'invalid_attachment')
  check((size as number) <= FILE_BYTES, 'attachment_too_large', '文件超过 100 MiB 安全上限')
}

/** The one-to-one conversation of two users; both of them get the same id. */
export function singleConversationId(userA: string, userB: string): string {
  const numeric = [userA, userB].every((id) => /^[+-]?\d+$/.test(id))
  const swapped = numeric ? compare(userA, userB) > 0 : userA > userB
  return swapped ? `si_${userB}_${userA}` : `si_${userA}_${userB}`
}

export function groupConversationId(groupId: IntegerText): string {
  return `g_${groupId}`
}

function isEndpoint(url: unknown, scheme: RegExp, banned: RegExp, bannedInHost: RegExp): url is string {
  if (typeof url !== 'string' || banned.test(url) || url.includes('\u0085')) return false
  const [protocol, gap, host = ''] = url.split('/')
  return scheme.test(protocol) && gap === '' && host !== '' && !bannedInHost.test(host)
}

function withoutTrailingSlashes(url: string): string {
  let end = url.length
  while (url[end - 1] === '/') end--
  return url.slice(0, end)
}
