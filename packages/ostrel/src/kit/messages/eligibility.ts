/*
 * Decides which actions a message allows: selecting, forwarding, keeping as a favourite and
 * revoking. The functions hold no state and judge by the type, content, status and time of the
 * message; the current time is handed in by the caller.
 */
import type { ImMessage } from '../../engine/recordTypes'
import { contentTypeName, parseObject } from '../presentation/content'

export const favoritableTypes = ['txt', 'img', 'voice', 'file', 'video', 'x.vemla.card', 'loc', 'forward']

const REVOKE_WINDOW_MS = 120_000

/** Not an answer that is still being written, nor a file that is not uploaded yet. */
export function messageSelectable(message: ImMessage): boolean {
  const type = contentTypeName(message.contentType)
  const { temporary, localPath } = parseObject(message.content) ?? {}
  // As text, true, 1 and '1' all match, while a missing flag becomes 'undefined' and leaves the
  // message selectable.
  if (type === 'agent' || type === 'x.vemla.agent') return !['true', '1'].includes(String(temporary))
  return !['img', 'video', 'file'].includes(type) || !String(localPath ?? '').trim()
}

export function messageForwardable(message: ImMessage): boolean {
  return (
    messageSelectable(message) &&
    message.sdkStatus !== 'revoked' &&
    !['revoked', 'deleted', 'cmd.revoke', 'cmd.delete'].includes(contentTypeName(message.contentType))
  )
}

export function messageFavoritable(message: ImMessage, extraTypes: readonly string[] = []): boolean {
  return (
    isDelivered(message) &&
    (favoritableTypes.includes(contentTypeName(message.contentType)) ||
      extraTypes.includes(message.contentType))
  )
}

export function isDelivered({ sdkStatus }: ImMessage): boolean {
  return sdkStatus === 'sent' || sdkStatus === 'read'
}

export function revokeWindowOpen({ sendTime }: ImMessage, now: number): boolean {
  // Exactly 120,000 ms is still inside. A time that is no number gives NaN, and the comparison
  // then fails, so the window counts as closed.
  return now - Number(sendTime) <= REVOKE_WINDOW_MS
}
