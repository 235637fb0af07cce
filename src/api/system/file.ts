/*
 * Stores, fetches and deletes the attachments of business records and reads their change log.
 * Lists and uploads name the record by business type and id together, whereas a download or
 * deletion needs the attachment's own id alone.
 */
import { apiClient, type PageQuery, type PageResult } from '../client'

export type RecordId = number | string

/** A file kept with a business record. */
export interface Attachment {
  id: RecordId
  fileName: string
  fileSize: number | null
  createByName: string | null
  createTime: string
}

/** One field of a business record that someone changed. */
export interface ChangeLogEntry {
  id: RecordId
  createTime: string
  createByName: string | null
  fieldName: string
  fieldLabel: string | null
  oldValue: string | null
  newValue: string | null
}

export interface ChangeLogQuery extends PageQuery {
  bizType: string
  bizId: RecordId
}

/**
 * Two minutes in milliseconds, for both directions of a transfer.
 */
const FILE_TIMEOUT = 120_000

export const listAttachments = (bizType: string, bizId: RecordId) =>
  apiClient.get<Attachment[]>('/system/attachment', { params: { bizType, bizId } })

export function uploadAttachment(bizType: string, bizId: RecordId, file: File) {
  const form = new FormData()
  form.append('bizType', bizType)
  // Form parts are text, so a numeric id such as 42 goes out as "42".
  form.append('bizId', String(bizId))
  form.append('file', file)
  return apiClient.post<Attachment>('/system/attachment', form, { timeout: FILE_TIMEOUT })
}

/**
 * Without `blob` the answer would be decoded as text, which damages binary files.
 */
export const downloadAttachment = (id: RecordId) =>
  apiClient.get<Blob>(`/system/attachment/${id}/download`, { responseType: 'blob', timeout: FILE_TIMEOUT })

export const deleteAttachment = (id: RecordId) => apiClient.delete<void>(`/system/attachment/${id}`)

export const listChangeLog = (query: ChangeLogQuery) =>
  apiClient.get<PageResult<ChangeLogEntry>>('/system/change-log', { params: query })
