/*
 * Turns a message, or a conversation's record of its last one, into a line of preview text.
 * messageConversationPreview settles the type first, then tries the fixed labels, then the types
 * whose text depends on the content, and ends with a label for unsupported ones. messagePreview
 * sends a bare message down the same path.
 */
import { callKindLabel } from './calls'
import { asText, contentTypeName, isImageLikeFile, type LooseMessage, typedText } from './content'
import { systemNoticeText } from './notices'
import { type Translate, untranslated, worded } from './wording'

/** A message, or a conversation standing for its last message. */
export interface PreviewSource extends LooseMessage {
  lastMessage?: unknown
  lastMessageType?: unknown
  conversationType?: unknown
  isConversation?: boolean
}

const FIXED_PREVIEWS = new Map([
  ['img', '[图片]'],
  ['voice', '[语音]'],
  ['video', '[视频]'],
  ['x.vemla.card', '[名片]'],
  ['loc', '[位置]'],
  ['forward', '[聊天记录]'],
  ['ntf.group', '[群公告]'],
  ['cmd.revoke', '[消息已撤回]'],
])

export function messageConversationPreview(
  record: PreviewSource,
  me: unknown = '',
  t: Translate = untranslated,
): string {
  const incoming = asText(record.contentType ?? record.lastMessageType) || 'txt'
  // The revoked status outranks the content type, so a withdrawn text yields the recall label and
  // not its words.
  const type = record.sdkStatus === 'revoked' ? 'cmd.revoke' : contentTypeName(incoming)
  const content = record.content ?? record.lastMessage
  const fixed = FIXED_PREVIEWS.get(type)
  if (fixed) return t(fixed)
  switch (type) {
    case 'txt':
    case 'x.vemla.agent':
      return typedText(content)
    case 'file':
      return t(isImageLikeFile(content) ? '[图片]' : '[文件]')
    case 'call':
      return t(callKindLabel(content, isGroupRecord(record)))
    case 'ntf.system':
      return systemNoticeText(content, me, t)
    case 'cmd.delete':
    case 'evt.legacy.99':
      return ''
  }
  // A message of an unsupported type 'x.foo' names it, as in [暂不支持的消息：x.foo]; a conversation gets
  // the label without the name.
  const named = asText(record.rawContentType ?? incoming)
  if (record.isConversation || named === '' || named === 'unknown') return t('[暂不支持的消息]')
  return worded(t, '[暂不支持的消息：{p0}]', named)
}

/** Knows no reader and no status: callers deal with revoked messages first. */
export function messagePreview({ content, contentType }: LooseMessage, t: Translate = untranslated): string {
  return messageConversationPreview({ content, contentType, rawContentType: contentType }, '', t)
}

export function isGroupRecord({ conversationType, groupId, conversationId }: PreviewSource): boolean {
  // One sign is enough: a conversationId of 'g_5' makes a group even without a type or groupId.
  return asText(conversationType) === '2' || !!asText(groupId) || asText(conversationId).startsWith('g_')
}
