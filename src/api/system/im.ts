/*
 * Covers signing in through messaging platforms and binding accounts to them. A caller fetches an
 * authorisation or binding address, opens it, and hands the returned code and state to
 * `submitImCallback`, which answers for both purposes. The remaining calls configure, check and
 * synchronise a platform and manage the bindings of other users.
 */
import type { ImPlatform } from '@/enums'
import { apiClient, type PageResult, type QueryFields } from '../client'

export interface ImProvider {
  platform: ImPlatform
}

/** The signed-in user's own account on a platform. */
export interface ImBinding {
  platform: ImPlatform
  bound: boolean
  imName?: string | null
  imUserId?: string | null
  bindTime?: string | null
}

export interface ImAuthorizeQuery {
  tenantName?: string
  tenantId?: string
  /** The page runs inside the platform's own client. */
  inApp?: boolean
  redirect?: string
  agreementVersion?: string
}

/**
 * One shape for two outcomes: with `bind` set there need be no token, so tell them apart before
 * using it.
 */
export interface ImCallbackResult {
  platform: ImPlatform
  /** An account was bound, nobody was signed in. */
  bind?: boolean
  token?: string
  passwordExpired?: boolean
  redirect?: string | null
}

export interface ImPlatformConfig {
  platform: ImPlatform
  enabled: boolean
  corpId?: string | null
  appKey?: string | null
  agentId?: string | null
  /**
   * Tells that a secret is stored without showing it, as `robotSecretSet` does for the robot; the
   * secrets themselves are fields of `ImConfigForm` only.
   */
  appSecretSet: boolean
  homeUrl?: string | null
  callbackUrl?: string | null
  entryUrl?: string | null
  loginEnabled: boolean
  messageEnabled: boolean
  syncCreate: boolean
  robotWebhook?: string | null
  robotSecretSet: boolean
  /** Message categories, joined by commas. */
  robotCategories?: string | null
  lastSyncTime?: string | null
  lastSyncResult?: string | null
}

/** Secrets only travel to the server: an empty one keeps what is stored. */
export interface ImConfigForm {
  platform: ImPlatform
  enabled: boolean
  corpId: string
  appKey: string
  appSecret: string
  agentId: string
  homeUrl: string
  loginEnabled: boolean
  messageEnabled: boolean
  syncCreate: boolean
  robotWebhook: string
  robotSecret: string
  /**
   * Needed because an empty `robotSecret` keeps the stored one, so clearing the input could not
   * remove it.
   */
  clearRobotSecret: boolean
  robotCategories: string
}

export interface ImSyncResult {
  memberTotal: number
  matched: number
  created: number
  alreadyBound: number
  deptCreated: number
  warning?: string | null
  /**
   * The full count, so use it and not the length of `unmatched`: it may say 250 while the list
   * holds 100.
   */
  unmatchedCount: number
  /** Possibly only the first of them. */
  unmatched: string[]
}

export interface ImMemberRow {
  userId: number
  username: string
  nickname?: string | null
  deptName?: string | null
  phone?: string | null
  /**
   * The id that `deleteImBinding` takes. It may be null or absent, so test it before offering to
   * unbind.
   */
  bindingId?: number | null
  imUserId?: string | null
  imName?: string | null
  bindTime?: string | null
}

/**
 * Keeps a platform name within one path segment, whatever characters it holds.
 */
const segment = encodeURIComponent

export const listImProviders = (tenantName?: string) =>
  apiClient.get<ImProvider[]>('/auth/im/providers', { params: { tenantName } })
/** The address of the platform's own authorisation page, which returns to `/im-callback`. */
export const getImAuthorizeUrl = (platform: string, params: ImAuthorizeQuery) =>
  apiClient.get<string>(`/auth/im/${segment(platform)}/authorize`, { params })
/**
 * Pass both values on exactly as the platform returned them; `state` ties the return to the
 * request that began it.
 */
export const submitImCallback = (code: string, state: string) =>
  apiClient.post<ImCallbackResult>('/auth/im/callback', { code, state })

export const listMyImBindings = () => apiClient.get<ImBinding[]>('/system/im/mine')
/**
 * Answers an address and binds nothing yet; that happens once the callback is submitted.
 */
export const getMyImBindUrl = (platform: string) =>
  apiClient.get<string>(`/system/im/mine/${segment(platform)}/bind-url`)
export const deleteMyImBinding = (platform: string) =>
  apiClient.delete(`/system/im/mine/${segment(platform)}`)

export const getImConfig = () => apiClient.get<ImPlatformConfig[]>('/system/im/config')
export const updateImConfig = (form: ImConfigForm) => apiClient.put('/system/im/config', form)
export const verifyImPlatform = (platform: string) =>
  apiClient.post<string>(`/system/im/${segment(platform)}/verify`)
export const testImRobot = (platform: string) => apiClient.post(`/system/im/${segment(platform)}/robot-test`)
/**
 * The `undefined` fills the place of the body, so that the options arrive as the third argument.
 * The counts come with the answer, so the request stays open for the whole run, up to three
 * minutes.
 */
export const syncImPlatform = (platform: string) =>
  apiClient.post<ImSyncResult>(`/system/im/${segment(platform)}/sync`, undefined, { timeout: 180_000 })
export const listImBindings = (params: QueryFields) =>
  apiClient.get<PageResult<ImMemberRow>>('/system/im/bindings', { params })
/**
 * `userId` is the application's account and `imUserId` the member's id on the platform; do not
 * swap them.
 */
export const createImBinding = (body: { userId: number; platform: ImPlatform; imUserId: string }) =>
  apiClient.post('/system/im/bindings', body)
export const deleteImBinding = (bindingId: number) => apiClient.delete(`/system/im/bindings/${bindingId}`)
