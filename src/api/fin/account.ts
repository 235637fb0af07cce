import { apiClient, idPath } from '@/api/client'
import type { AuxItemType, BalanceDirection } from '@/enums'

export interface AccountOption {
  id: number
  /** Four digits at the top level, and two more with each level below. */
  code: string
  name: string
  /** The auxiliary items that its entries must carry, joined by commas. */
  auxItems?: string | null
  /** 0 when it is switched off. */
  status?: number
}

export interface Account extends AccountOption {
  parentId: number | null
  /** Dictionary fin_account_category */
  category: string
  direction: BalanceDirection
  status: number
  remark?: string | null
  /** Absent on a leaf. */
  children?: Account[]
}

export interface AccountPayload extends Pick<
  Account,
  'code' | 'name' | 'parentId' | 'category' | 'direction' | 'remark'
> {
  auxItems: AuxItemType[]
}

/** By role, such as CASH or BANK: the digits with which the codes of its accounts begin. */
export type AccountScopes = Partial<Record<string, string>>

export const listAccounts = (keyword?: string) =>
  apiClient.get<Account[]>('/fin/account', { params: { keyword: keyword || undefined } })

/** Accounts of every level, as a flat list. */
export const listAllAccounts = () => apiClient.get<AccountOption[]>('/fin/account/all')

/** The leaf accounts, which alone take entries. */
export const listAccountOptions = () => apiClient.get<AccountOption[]>('/fin/account/options')

export const getAccountScopes = () => apiClient.get<AccountScopes>('/fin/account/scopes')

export const createAccount = (body: AccountPayload) => apiClient.post('/fin/account', body)

export const updateAccount = (id: number, body: AccountPayload) => apiClient.put(`/fin/account/${id}`, body)

export const setAccountStatus = (id: number, status: number) =>
  apiClient.put(`/fin/account/${id}/status`, { status })

export const deleteAccounts = (ids: number | number[]) => apiClient.delete(`/fin/account/${idPath(ids)}`)
