/*
 * Sends a failed attachment message again, choosing by its content between the favourites' resend
 * and the client's own retry.
 */
import type { ImMessage } from '../../engine/recordTypes'
import type { KitClient } from '../services/config'
import { ATTACHMENT_TYPES, favoriteSourceId } from './favorites'

export function isRetryableAttachment(message: Pick<ImMessage, 'sdkStatus' | 'contentType'>): boolean {
  return message.sdkStatus === 'failed' && ATTACHMENT_TYPES.includes(message.contentType)
}

export async function retryAttachmentMessage(client: KitClient, message: ImMessage): Promise<void> {
  if (!isRetryableAttachment(message)) throw new Error('该消息不是待重发的附件')
  if (favoriteSourceId(message.content)) {
    // Imported here, so the module is loaded only when a message with a favourite's source id is
    // resent.
    const { resendFavoriteAttachment } = await import('../favourites/attachments')
    await resendFavoriteAttachment(client, message)
  } else {
    await client.request('messages.retry', { clientMessageId: message.clientMsgId })
  }
}
