/*
 * Holds the calls around signing in: the public configuration and the captcha, the login that
 * answers a token, then the user's details and menus, and the logout. They go through the shared
 * client, except for `isSessionAlive`, which is handed its token and uses plain fetch.
 */
import type { AxiosRequestConfig } from 'axios'
import type { MenuRecord } from '@/utils/layout/menus'
import { apiClient, type ApiEnvelope } from '../client'

/**
 * Passed on so that users of `getUserMenus` can import its result type from here.
 */
export type { MenuRecord }

export interface LoginForm {
  tenantName?: string
  username: string
  password: string
  captchaId?: string
  captchaCode?: string
  agreementVersion?: string
}

export interface LoginResult {
  token: string
  passwordExpired?: boolean
}

export interface CurrentUser {
  id: number | string
  username: string
  nickname?: string
  avatar?: string | null
  phone?: string | null
  email?: string | null
  deptId?: number | null
  tenantId?: number | null
  supplierId?: number | null
  customerId?: number | null
}

export interface UserInfo {
  user: CurrentUser
  chatAvailable: boolean
  roles: string[]
  roleNames?: string[]
  perms: string[]
  tenantName?: string | null
}

export interface LoginAgreements {
  version: string
  userAgreement: string
  privacyPolicy: string
}

/** An account that a demo installation offers on the sign-in page. */
export interface DemoAccount {
  username: string
  kind: string
  label?: string
}

export interface SystemConfig {
  tenantEnabled: boolean
  systemName: string
  showDemoAccount: boolean
  demoAccounts: DemoAccount[] | null
  demoPassword: string | null
  watermark: boolean
  captchaMode: 'OFF' | 'ALWAYS' | 'AFTER_FAILURE'
  passwordMinLength: number
  passwordComplexity: string
  attachmentMaxMb: number
  demoMode: boolean
  agreements: LoginAgreements | null
}

export interface Captcha {
  captchaId: string
  image: string
}

export const authLogin = (form: LoginForm) => apiClient.post<LoginResult>('/auth/login', form)
export const authLogout = () => apiClient.post('/auth/logout')
export const getUserInfo = (options?: AxiosRequestConfig) => apiClient.get<UserInfo>('/auth/info', options)
export const getUserMenus = () => apiClient.get<MenuRecord[]>('/auth/menus')
/**
 * Partial, so callers need a fallback for each setting that the answer leaves out.
 */
export const getPublicConfig = (options?: AxiosRequestConfig) =>
  apiClient.get<Partial<SystemConfig>>('/auth/config', options)
export const getCaptcha = () => apiClient.get<Captcha>('/auth/captcha')

/**
 * Whether a token may still be good: only a 401 ends a session, while a server in trouble says nothing about it. Asks past the
 * shared client, so that an expired one disturbs nobody.
 */
export async function isSessionAlive(token: string): Promise<boolean> {
  try {
    const answer = await fetch('/api/auth/info', { headers: { Authorization: `Bearer ${token}` } })
    // Decided before the body is read, so that a 401 with an empty or non-JSON body still counts
    // as the end of the session.
    if (answer.status === 401) return false
    const { code } = (await answer.json()) as Partial<ApiEnvelope>
    // The envelope can refuse as well: status 200 with code 401 gives false, status 500 with code
    // 500 gives true. A missing code also gives true.
    return code !== 401
  } catch {
    // Reached when the network fails or the body is no JSON, such as an HTML error page; neither
    // proves that the token has ended.
    return true
  }
}
