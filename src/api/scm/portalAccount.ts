/*
 * Manages the sign-ins that belong to a customer or a supplier. Each path starts with the
 * partner's kind and id, and changes to an existing account add its `userId`, so callers need all
 * three.
 */
import { apiClient } from '@/api/client'
import type { PartnerKind } from './partner'

/** A supplier's sign-in to its portal, or a customer's to dealer ordering. */
export interface PortalAccount {
  userId: number
  username: string
  /** The contact's name. */
  nickname: string
  phone: string | null
  status: number
}

/**
 * Picks its fields from `PortalAccount` to keep their types in step. The password is only ever
 * sent: the account type has no field for it.
 */
export interface PortalAccountPayload extends Pick<PortalAccount, 'username' | 'nickname' | 'phone'> {
  password: string
}

export const listPortalAccounts = (kind: PartnerKind, partnerId: number) =>
  apiClient.get<PortalAccount[]>(`/scm/${kind}/${partnerId}/portal-accounts`)

export const createPortalAccount = (kind: PartnerKind, partnerId: number, body: PortalAccountPayload) =>
  apiClient.post(`/scm/${kind}/${partnerId}/portal-accounts`, body)

export const updatePortalAccountStatus = (
  kind: PartnerKind,
  partnerId: number,
  userId: number,
  status: number,
) => apiClient.put(`/scm/${kind}/${partnerId}/portal-accounts/${userId}/status`, { status })

export const resetPortalAccountPassword = (
  kind: PartnerKind,
  partnerId: number,
  userId: number,
  password: string,
) => apiClient.put(`/scm/${kind}/${partnerId}/portal-accounts/${userId}/password`, { password })
