import { normalizeConversation, parseTimeMillis } from '../../engine/codecs'
import type { ImConversation } from '../../engine/recordTypes'
import { plainObject } from '../../engine/values'
import { isCustomContentType } from './content'

export { normalizeGroupLifecycle } from '../../engine/codecs'
export { singleConversationId } from '../../engine/config'

/** Like the engine's record, but a plug-in's content type stays the last message's type. */
export function normalizeKitConversation(raw: unknown): ImConversation {
  const source = plainObject(raw)
  const type = source.lastMessageType ?? (Object.hasOwn(source, 'lastMessage') ? source.lastMsgType : null)
  const conversation = normalizeConversation(source)
  return isCustomContentType(type) ? { ...conversation, lastMessageType: String(type) } : conversation
}

export function timestampMillis(value: unknown, now: number | string = Date.now()): string {
  return parseTimeMillis(value, String(now))
}

export function isInactiveGroup(conversation: Partial<ImConversation> | null | undefined): boolean {
  const lifecycle = conversation?.groupLifecycle
  return !!conversation?.groupId && !!lifecycle && lifecycle.state !== 'active'
}

/** The client hands out new copies each time. Keeping the old one where nothing differs spares drawing it again. */
export function keepUnchanged<T extends object>(old: T | undefined, fresh: T): T {
  if (!old) return fresh
  const keys = Object.keys(fresh) as (keyof T)[]
  const isSame = (key: keyof T) =>
    old[key] === fresh[key] ||
    (typeof fresh[key] === 'object' && JSON.stringify(old[key]) === JSON.stringify(fresh[key]))
  return keys.length === Object.keys(old).length && keys.every(isSame) ? old : fresh
}
