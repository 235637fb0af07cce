export type CloudFlag = 'read' | 'download' | 'update' | 'create' | 'delete'
export type CloudPermissionFlags = Partial<Record<CloudFlag, boolean>>
export type CloudRole = 'none' | 'viewer' | 'downloader' | 'editor'

export interface CloudEntry {
  id: number
  name: string
  /** "FOLDER"; anything else is a file. */
  kind: string
  extension?: string | null
  sizeBytes?: number | null
  versionNo?: number
  spaceId: number
  /** "PERSONAL" or "CHAT"; anything else is a company space. */
  spaceKind?: string
  parentId: number | null
  ownerId?: number
  ownerName?: string
  star?: boolean
  permissions?: CloudPermissionFlags
  canManage?: boolean
  /** False refuses online editing; absent allows it. */
  canEdit?: boolean
  updatedAt?: string | null
  trashedAt?: string | null
}

/** The drive's lists come in several shapes: read them with `cloudRecords` and `cloudTotal`. */
export interface CloudPage<Row> {
  records?: Row[]
  list?: Row[]
  total?: number | string
  count?: number | string
}

export type CloudList<Row> = CloudPage<Row> | Row[]
