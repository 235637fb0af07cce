/*
 * Picks the pictures and videos out of a run of messages and gives each its addresses and its
 * cache identity. The order of the messages is kept. Other kinds, and messages without an address
 * for their own kind, leave no item.
 */
import type { ImMessage } from '../../engine/recordTypes'
import { messageKind } from '../presentation/card'
import { mergedContent, urlKeys } from '../presentation/content'
import type { KitClient } from '../services/config'
import { firstMediaUrl } from '../services/content'
import {
  LOCAL_PREVIEW_KEYS,
  mediaIdentity,
  type MediaIdentity,
  mediaLink,
  snapshotUrl,
  THUMBNAIL_KEYS,
} from './addresses'

export interface GalleryItem extends MediaIdentity {
  message: ImMessage
  kind: 'img' | 'video'
  imageUrl: string
  videoUrl: string
  posterUrl: string
}

const POSTER_KEYS = [...LOCAL_PREVIEW_KEYS, ...THUMBNAIL_KEYS, ...urlKeys('cover', 'image')]

export function galleryItems(messages: readonly ImMessage[], client: KitClient): GalleryItem[] {
  return messages.flatMap((message): GalleryItem[] => {
    const kind = messageKind(message)
    if (kind !== 'img' && kind !== 'video') return []
    const content = mergedContent(message)
    const imageUrl = mediaLink(message, 'img', content)
    const videoUrl = mediaLink(message, 'video', content)
    if (!(kind === 'img' ? imageUrl : videoUrl)) return []
    // Without a cover the video's address goes in twice: equal arguments are what makes
    // snapshotUrl ask for a frame, while a cover of its own comes back unchanged.
    const posterUrl = snapshotUrl(firstMediaUrl(content, POSTER_KEYS) || videoUrl, videoUrl)
    return [{ message, kind, imageUrl, videoUrl, posterUrl, ...mediaIdentity(client, message, content) }]
  })
}
