import { apiClient, idPath, type PageQuery, type Switchable } from '@/api/client'
import type { CloudEntry, CloudPage, CloudPermissionFlags, CloudRole } from '@/utils/cloud/recordTypes'
import type { PersonInfo } from '@/utils/person'

export type * from '@/utils/cloud/recordTypes'

export type CloudDocumentType = 'docx' | 'xlsx' | 'pptx' | 'txt' | 'md'
export type CloudFileCategory = 'recent' | 'personal' | 'company' | 'chat' | 'star' | 'trash'
export type CloudOperation = 'move' | 'copy' | 'trash' | 'restore' | 'purge'
export type CloudPerson = PersonInfo & { id: number }

export interface CloudSpaceSettings {
  name: string
  publicRole: CloudRole
  quotaBytes: number
}

export interface CloudSpace extends CloudSpaceSettings {
  id: number
  kind: string
  rootId: number
  usedBytes: number
  canManage?: boolean
  permissions?: CloudPermissionFlags
}

export interface CloudNavigation {
  spaces: CloudSpace[]
  /** Whose personal files the user may look into. */
  members: CloudPerson[]
  canCreateSpace?: boolean
  canViewMembers?: boolean
}

export interface CloudCapabilities {
  /** Empty or absent means all. */
  documentTypes?: CloudDocumentType[]
}

export interface CloudOptions {
  users: CloudPerson[]
  departments: ({ id: number; name: string } & Switchable)[]
}

export interface CloudCrumb {
  id: number
  name: string
}

export interface CloudFilePage extends CloudPage<CloudEntry> {
  breadcrumbs?: CloudCrumb[]
  currentFolder?: CloudEntry | null
}

export interface CloudFileQuery extends PageQuery {
  category: CloudFileCategory
  spaceId?: number
  parentId?: number
  ownerId?: number
  keyword?: string
  extension?: string
}

/** A folder that things are put into. */
export interface CloudPlace {
  spaceId: number
  parentId: number
}

export interface CloudOperationRequest {
  operation: CloudOperation
  ids: number[]
  targetSpaceId?: number
  targetParentId?: number
}

/** For what moves whole files. */
export const CLOUD_TRANSFER = { timeout: 120_000 }

export const getCloudCapabilities = () => apiClient.get<CloudCapabilities>('/cloud/capabilities')
export const getCloudNavigation = () => apiClient.get<CloudNavigation>('/cloud/navigation')
export const getCloudOptions = () => apiClient.get<CloudOptions>('/cloud/options')
export const listCloudFiles = (params: CloudFileQuery) =>
  apiClient.get<CloudFilePage>('/cloud/files', { params })
export const getCloudFile = (id: number | string) => apiClient.get<CloudEntry>(`/cloud/files/${idPath(id)}`)

export const createCloudSpace = (space: CloudSpaceSettings) =>
  apiClient.post<CloudSpace>('/cloud/spaces', space)
export const updateCloudSpace = (id: number, space: CloudSpaceSettings) =>
  apiClient.put<CloudSpace>(`/cloud/spaces/${id}`, space)
export const deleteCloudSpace = (id: number) => apiClient.delete(`/cloud/spaces/${id}`)
export const transferCloudSpace = (id: number, userId: number) =>
  apiClient.post(`/cloud/spaces/${id}/transfer`, { userId })

export const createCloudFolder = (folder: CloudPlace & { name: string }) =>
  apiClient.post('/cloud/folders', folder)
export const createCloudDocument = (file: CloudPlace & { name: string; type: CloudDocumentType }) =>
  apiClient.post<CloudEntry>('/cloud/documents', file)
export const renameCloudFile = (id: number, name: string) =>
  apiClient.post(`/cloud/files/${id}/rename`, { name })
export const starCloudFile = (id: number, star: boolean) =>
  apiClient.post(`/cloud/files/${id}/star`, { star })
export const operateCloudFiles = (request: CloudOperationRequest) =>
  apiClient.post('/cloud/files/operate', request, CLOUD_TRANSFER)

export const getCloudFileContent = (id: number, params: { download: boolean; version?: number }) =>
  apiClient.get<Blob>(`/cloud/files/${id}/content`, { ...CLOUD_TRANSFER, params, responseType: 'blob' })
export const getCloudFileMedia = (id: number, version?: number) =>
  apiClient.post<{ url: string }>(`/cloud/files/${id}/media`, { version })
