/*
 * Reads and changes what belongs to one cloud file: its versions, its access rules and its
 * activity log. Calls are keyed by the numeric file id, and a restore also needs a versionNo such
 * as the version list supplies. Permissions are read as settings that extend the savable rules
 * with facts about the signed-in user.
 */
import { apiClient, type PageQuery } from '@/api/client'
import type { CloudList, CloudPermissionFlags } from './drive'
import type { CloudShareScope } from './sharing'

export interface CloudGrant {
  scope: CloudShareScope
  /** 0 for the whole company. */
  targetId?: number
  permissions: CloudPermissionFlags
}

/**
 * The part of the settings that can be written back.
 */
export interface CloudAccessRules {
  inherit: boolean
  grants: CloudGrant[]
}

export interface CloudAccessSource {
  type: 'owner' | 'direct' | 'inherited' | 'company' | 'share' | 'administrator'
  name?: string
  sourceName?: string
  fileName?: string
  permissions: CloudPermissionFlags
}

export interface CloudPermissionSettings extends CloudAccessRules {
  canManage: boolean
  /** Why the signed-in user has access. */
  sources: CloudAccessSource[]
}

export interface CloudVersion {
  versionNo: number
  createdAt: string
  creator?: string
  createdByName?: string
  actorName?: string
  sizeBytes: number
}

export interface CloudActivityEntry {
  actorName?: string
  action: string
  detail?: string
  createdAt: string
}

export const listCloudVersions = (id: number) =>
  apiClient.get<CloudList<CloudVersion>>(`/cloud/files/${id}/versions`)
/**
 * Restoring version 3 of file 7 posts to /cloud/files/7/versions/3/restore; the version travels in
 * the path and there is no body.
 */
export const restoreCloudVersion = (id: number, versionNo: number) =>
  apiClient.post(`/cloud/files/${id}/versions/${versionNo}/restore`)
export const getCloudPermissions = (id: number) =>
  apiClient.get<CloudPermissionSettings>(`/cloud/files/${id}/permissions`)
/**
 * A whole CloudPermissionSettings also fits the type of rules, but then canManage and sources are
 * passed on too; pick inherit and grants to send the rules alone.
 */
export const saveCloudPermissions = (id: number, rules: CloudAccessRules) =>
  apiClient.put(`/cloud/files/${id}/permissions`, rules)
export const listCloudActivity = (id: number, params: PageQuery) =>
  apiClient.get<CloudList<CloudActivityEntry>>(`/cloud/files/${id}/activity`, { params })
