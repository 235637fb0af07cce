/*
 * Covers three ways of opening a file to others: shares with users, departments or the company,
 * external links, and requests for access that someone reviews. Shares and links are created under
 * a file id but changed and revoked under their own id. A request starts from a share's id and a
 * wish, appears in the request list, and is settled by a review under the request's id.
 */
import { apiClient, idPath, type PageQuery } from '@/api/client'
import type { CloudEntry, CloudList, CloudRole } from './drive'

export type CloudShareScope = 'USER' | 'DEPARTMENT' | 'COMPANY'
export type CloudShareStatus = 'active' | 'expired' | 'revoked' | 'unavailable'
export type CloudRequestStatus = 'pending' | 'approved' | 'rejected' | 'invalid' | 'satisfied'

/**
 * Sent whole on create and on update alike: expiresAt must be given even when it stays the same,
 * because null is itself a setting.
 */
export interface CloudShareSettings {
  scope: CloudShareScope
  targets: number[]
  role: CloudRole
  /** "YYYY-MM-DD HH:mm:ss"; null never expires. */
  expiresAt: string | null
}

/**
 * Unlike a share, a link carries no scope, targets or role.
 */
export interface CloudLinkSettings {
  protected: boolean
  expiresAt: string | null
  resetCode?: boolean
}

/**
 * The fields that shares and external links have in common, so that code showing either can rely
 * on them.
 */
interface SharedFile {
  fileId: number
  fileName: string
  status: CloudShareStatus
  /** May be relative to the page's origin. */
  url: string
  canManage?: boolean
  canRead?: boolean
  reason?: string
  reply?: string
}

export interface CloudShare extends SharedFile, CloudShareSettings {
  id: number
}

/**
 * The id is a string here and a number in CloudShare, which is why the two kinds cannot be mixed
 * in one id-typed list.
 */
export interface CloudExternalShare extends SharedFile, CloudLinkSettings {
  id: string
  /** The access code, only in the answer that made it. */
  code?: string
}

/**
 * The id is the share's, as applyCloudShareAccess expects, while fileId names the file behind it.
 */
export interface CloudShareLanding {
  id: number
  fileId: number
  fileName: string
  canRead: boolean
  availableRoles?: CloudRole[]
}

/**
 * Also the body of an access request made from a chat reference, so a change here alters both
 * calls.
 */
export interface CloudAccessWish {
  role: CloudRole
  reason: string
}

export interface CloudAccessRequest extends CloudAccessWish {
  id: number
  fileName: string
  applicantName: string
  status: CloudRequestStatus
  reply?: string
  createdAt: string
  canReview?: boolean
  availableRoles?: CloudRole[]
}

/**
 * The role is separate from the one in the wish, so a reviewer can answer a request for one role
 * with another.
 */
export interface CloudReview {
  approved: boolean
  role: CloudRole
  expiresAt: string | null
  reply: string
}

/** What an anonymous visitor learns of an external link. */
export interface PublicShareLanding {
  /**
   * Can be absent, so test it before reading the name or permissions. The picked fields leave out
   * the file's id.
   */
  file?: Pick<CloudEntry, 'name' | 'sizeBytes' | 'extension' | 'kind' | 'permissions'>
  protected: boolean
  unlocked: boolean
  canPreview?: boolean
  download?: boolean
  expiresAt?: string | null
  /** Only in the answer to the right code. */
  ticket?: string
}

/**
 * One query type serves the share, request and external link lists. The compiler does not tie a
 * tab to its list, so the caller must pair them.
 */
export interface CloudSharingQuery extends PageQuery {
  tab: 'sent' | 'received' | 'external' | 'mine' | 'review'
  keyword?: string
}

export const listCloudShares = (params: CloudSharingQuery) =>
  apiClient.get<CloudList<CloudShare>>('/cloud/shares', { params })
export const createCloudShare = (fileId: number, share: CloudShareSettings) =>
  apiClient.post<CloudShare>(`/cloud/files/${fileId}/shares`, share)
export const updateCloudShare = (id: number | string, share: CloudShareSettings) =>
  apiClient.put<CloudShare>(`/cloud/shares/${id}`, share)
export const revokeCloudShare = (id: number | string) => apiClient.delete(`/cloud/shares/${id}`)
export const getCloudShareLanding = (id: number | string) =>
  apiClient.get<CloudShareLanding>(`/cloud/shares/${idPath(id)}/landing`)

export const listCloudRequests = (params: CloudSharingQuery) =>
  apiClient.get<CloudList<CloudAccessRequest>>('/cloud/requests', { params })
export const applyCloudShareAccess = (id: number, wish: CloudAccessWish) =>
  apiClient.post(`/cloud/shares/${id}/requests`, wish)
export const reviewCloudRequest = (id: number, review: CloudReview) =>
  apiClient.post(`/cloud/requests/${id}/review`, review)

export const listExternalShares = (params: CloudSharingQuery) =>
  apiClient.get<CloudList<CloudExternalShare>>('/cloud/external-shares', { params })
/**
 * Keep the code from this answer if it is to be shown, since later listings do not carry it.
 */
export const createExternalShare = (fileId: number, link: CloudLinkSettings) =>
  apiClient.post<CloudExternalShare>(`/cloud/files/${fileId}/external-shares`, link)
export const updateExternalShare = (id: number | string, link: CloudLinkSettings) =>
  apiClient.put<CloudExternalShare>(`/cloud/external-shares/${id}`, link)
export const revokeExternalShare = (id: number | string) => apiClient.delete(`/cloud/external-shares/${id}`)
