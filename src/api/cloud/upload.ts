import { apiClient } from '@/api/client'
import { CLOUD_TRANSFER, type CloudEntry, type CloudPlace } from './drive'

export interface CloudUploadRequest extends CloudPlace {
  name: string
  totalBytes: number
  /** For a new version of a file, with the version that it replaces. */
  fileId?: number
  expectedVersion?: number
}

export interface CloudUploadSession {
  id: string
  /** The size of every chunk but the last. */
  chunkBytes: number
  chunks: number
  /** The indexes of the chunks that the server holds already. */
  received?: number[]
}

export const createCloudUpload = (request: CloudUploadRequest) =>
  apiClient.post<CloudUploadSession>('/cloud/uploads', request)

export function uploadCloudChunk(uploadId: string, index: number, chunk: Blob, signal?: AbortSignal) {
  const form = new FormData()
  form.append('file', chunk, 'chunk')
  return apiClient.put(`/cloud/uploads/${uploadId}/chunks/${index}`, form, {
    ...CLOUD_TRANSFER,
    silent: true,
    signal,
  })
}

export const completeCloudUpload = (uploadId: string) =>
  apiClient.post<CloudEntry>(`/cloud/uploads/${uploadId}/complete`, undefined, CLOUD_TRANSFER)
export const cancelCloudUpload = (uploadId: string) =>
  apiClient.delete(`/cloud/uploads/${uploadId}`, { silent: true })
