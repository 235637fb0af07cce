import type { MenuRecord } from '@/utils/menus'
import { apiClient } from '../client'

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

export interface SystemConfig {
  tenantEnabled: boolean
  systemName: string
  showDemoAccount: boolean
  demoAccounts: { username: string; label?: string }[]
  demoPassword: string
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
export const getUserInfo = () => apiClient.get<UserInfo>('/auth/info')
export const getUserMenus = () => apiClient.get<MenuRecord[]>('/auth/menus')
export const getPublicConfig = () => apiClient.get<Partial<SystemConfig>>('/auth/config')
export const getCaptcha = () => apiClient.get<Captcha>('/auth/captcha')
