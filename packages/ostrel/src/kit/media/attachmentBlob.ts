/*
 * Turns the address of an attachment into a Blob of at most FILE_BYTES. A web address goes through
 * the client's media cache and comes back as a blob: or data: address; other media addresses are
 * read as they are. Both ways end in readLocal.
 */
import { check, OstrelError } from '../../engine/errors'
import { FILE_BYTES } from '../../engine/limits'
import {
  finiteNumber,
  isMediaUrl,
  isWebUrl,
  type LooseMessage,
  mergedContent,
  trimmedText,
} from '../presentation/content'
import { declaredSize } from '../presentation/files'
import type { KitClient } from '../services/config'
import { failureCode, mediaIdentity } from './addresses'

export async function fetchAttachmentBlob(
  client: KitClient,
  message: LooseMessage,
  url: string,
  scope: string,
): Promise<Blob> {
  const content = mergedContent(message)
  // A declared size that is missing or no number counts as 0 and passes, so the real size is
  // tested again below once the bytes are there.
  check((finiteNumber(declaredSize(content)) ?? 0) <= FILE_BYTES, 'attachment_too_large')
  const { refreshUrl } = mediaIdentity(client, message, content)
  let address = url || (await refreshUrl?.())
  check(isMediaUrl(address), 'invalid_media_url')
  if (isWebUrl(address)) {
    check(client.media, 'attachment_load_failed')
    const objectId = [message.conversationId, message.clientMsgId, content.ossId].map(trimmedText).join('/')
    const request = { scope, objectId, variant: 'original', url: address, maxBytes: FILE_BYTES, refreshUrl }
    const media = await client.media.resolve(request).catch((failure: unknown) => {
      // The cache takes no empty file.
      if (finiteNumber(declaredSize(content)) === 0 && failureCode(failure) === 'attachment_too_large') return
      throw failure
    })
    // Nothing comes back only for a file declared as 0 bytes that the cache refused; the empty
    // file is made here.
    if (!media) return new Blob()
    address = media.url
    check(/^(?:blob|data):/.test(address), 'attachment_load_failed')
  }
  const blob = await readLocal(address)
  check(blob.size <= FILE_BYTES, 'attachment_too_large')
  return blob
}

async function readLocal(address: string): Promise<Blob> {
  try {
    const response = await fetch(address)
    check(response.ok)
    return await response.blob()
  } catch {
    throw new OstrelError('attachment_load_failed')
  }
}
