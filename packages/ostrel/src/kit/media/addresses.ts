// Where a message's media are found, and under which names the engine's cache keeps them.
import type { ImMediaRequest } from '../../engine/media'
import {
  asText,
  type Fields,
  isMediaUrl,
  isWebUrl,
  type LooseMessage,
  mergedContent,
  trimmedText,
  urlKeys,
} from '../presentation/content'
import type { KitClient } from '../services/config'
import { firstMediaUrl } from '../services/content'

export type RefreshUrl = () => Promise<string | undefined>

export interface MediaIdentity {
  scope: string
  objectId: string
  refreshUrl?: RefreshUrl
}

export const LOCAL_KEYS = ['localPath', 'local_path']
export const LOCAL_PREVIEW_KEYS = ['localPreviewPath', 'local_preview_path']
export const THUMBNAIL_KEYS = urlKeys('thumbnail', 'thumb')
const VIDEO_KEYS = [...LOCAL_KEYS, ...urlKeys('', 'media', 'video', 'file', 'image', 'download', 'oss')]
const OTHER_KEYS = [
  ...LOCAL_KEYS,
  ...urlKeys('', 'media', 'image', 'file', 'video', 'audio', 'download', 'oss'),
]
const SNAPSHOT_PROCESS = 'video/snapshot,t_1000,f_jpg,m_fast,ar_auto'

/** A content that is nothing but an address counts too. */
export function mediaLink(message: LooseMessage, kind: string, content = mergedContent(message)): string {
  const bare = trimmedText(message.content)
  return firstMediaUrl(content, kind === 'video' ? VIDEO_KEYS : OTHER_KEYS) || (isMediaUrl(bare) ? bare : '')
}

/** A video without a cover of its own gets a frame from the object store. */
export function snapshotUrl(poster: string, video: string): string {
  if (poster !== video || !isWebUrl(video) || /[?&]x-oss-process=/.test(video)) return poster
  // Appended as text: writing the query anew could break its signature.
  const [address] = video.split('#', 1)
  const separator = address.includes('?') ? (/[?&]$/.test(address) ? '' : '&') : '?'
  return `${address}${separator}x-oss-process=${SNAPSHOT_PROCESS}`
}

export function mediaScope(client: KitClient): string {
  return asText(client.getSessionSnapshot()?.userId) || 'anonymous'
}

/** Names the message by which the service decides who may open a file. */
export function fileReference(message: LooseMessage) {
  const { conversationId, clientMsgId } = message.carrier ?? message
  return { conversationId, clientMessageId: asText(clientMsgId) }
}

export function mediaIdentity(
  client: KitClient,
  message: LooseMessage,
  content = mergedContent(message),
): MediaIdentity {
  const attachmentId = trimmedText(content.ossId)
  async function refreshUrl() {
    const args = { ...fileReference(message), attachmentId }
    const answer = await client.request<Fields | null>('attachments.refreshAccess', args)
    return firstMediaUrl(answer ?? {}, urlKeys('', 'file', 'media', 'image')) || undefined
  }
  return {
    scope: mediaScope(client),
    objectId: attachmentId || asText(message.clientMsgId),
    refreshUrl: attachmentId ? refreshUrl : undefined,
  }
}

/** An address that the page can show, from the cache where possible; empty when there is none. */
export async function resolveAddress(client: KitClient, request: ImMediaRequest): Promise<string> {
  const { url, objectId, scope } = request
  if (!isMediaUrl(url)) return ''
  if (!isWebUrl(url) || !client.media || !objectId.trim()) return url
  try {
    return (await client.media.resolve({ ...request, scope: scope || 'anonymous' })).url
  } catch (failure) {
    // A store that refuses scripts of other sites still serves the browser's own elements.
    if (failureCode(failure) === 'network_unavailable') return url
    throw failure
  }
}

export function failureCode(failure: unknown): unknown {
  return (failure as { code?: unknown } | null | undefined)?.code
}
