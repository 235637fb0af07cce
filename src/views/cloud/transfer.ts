/*
 * Moves file content to and from the drive: uploads in chunks within a server session, downloads
 * as a blob. An upload creates a session, sends its chunks by index and then completes it, which
 * yields the new entry.
 */
import { getCloudFileContent, type CloudEntry } from '@/api/cloud/drive'
import {
  cancelCloudUpload,
  completeCloudUpload,
  createCloudUpload,
  uploadCloudChunk,
  type CloudUploadRequest,
  type CloudUploadSession,
} from '@/api/cloud/upload'
import { useAction } from '@/composables/useAction'
import { downloadBlob } from '@/utils/excel'

/**
 * Blob.slice stops at the end of the content, so 5 bytes in chunks of 2 give 2, 2 and 1.
 */
export const chunkOf = (content: Blob, { chunkBytes }: CloudUploadSession, index: number): Blob =>
  content.slice(index * chunkBytes, (index + 1) * chunkBytes)

/** The server ends forgotten sessions by itself, so a failure is nothing to the user. */
export function abandonUpload({ id }: CloudUploadSession): void {
  cancelCloudUpload(id).catch(() => undefined)
}

/**
 * The versionNo of the given entry goes along as the expected version, so pass the entry that the
 * edit began from.
 */
export function newVersionOf(file: CloudEntry, totalBytes: number): CloudUploadRequest {
  const { id, spaceId, parentId, name, versionNo } = file
  return { spaceId, parentId: parentId!, name, totalBytes, fileId: id, expectedVersion: versionNo }
}

/** All or nothing, for content that is small enough to be sent again. */
export async function storeVersion(file: CloudEntry, content: Blob): Promise<CloudEntry> {
  const upload = await createCloudUpload(newVersionOf(file, content.size))
  try {
    for (let index = 0; index < upload.chunks; index++)
      await uploadCloudChunk(upload.id, index, chunkOf(content, upload, index))
    // Without the await, a failed completion would bypass the catch and leave the session open.
    return await completeCloudUpload(upload.id)
  } catch (error) {
    abandonUpload(upload)
    throw error
  }
}

export const useDownload = () =>
  useAction(
    async ({ id, name }: Pick<CloudEntry, 'id' | 'name'>, version?: number) =>
      downloadBlob(await getCloudFileContent(id, { download: true, version }), name),
    { successKey: null },
  )
