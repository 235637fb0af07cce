/*
 * Builds the bodies of forwarded messages, either a copy of one or a single record holding
 * several. Nothing is sent here, and the originals are not changed.
 */
import { decode, encode } from '../../engine/json'
import type { ImMessage } from '../../engine/recordTypes'
import { plainObject } from '../../engine/values'
import { contentTypeName } from '../presentation/content'

export type MessageBody = Pick<ImMessage, 'contentType' | 'content' | 'ex' | 'quote'>

/** What the copy of a message holds when it is forwarded on its own. */
export function forwardContent(message: ImMessage): MessageBody {
  const contentType = contentTypeName(message.contentType)
  if (contentType === 'call') {
    const { mediaType, mode, callType } = exactFields(message.content)
    // The first of the three fields that is present decides: {"mode":2} gives the video text,
    // while an unknown or unreadable kind gives the voice text.
    const kind = String(mediaType ?? mode ?? callType ?? '')
    const text = ['2', 'video'].includes(kind.trim().toLowerCase()) ? '[视频通话]' : '[语音通话]'
    return { contentType: 'txt', content: encode({ text }), ex: null, quote: null }
  }
  // The source fields come after the spread, so a copy of a copy names the message just forwarded
  // and not an earlier one.
  const content = ['img', 'voice', 'video', 'file'].includes(contentType)
    ? encode({
        ...exactFields(message.content),
        forwardSourceConversationId: message.conversationId,
        forwardSourceClientMsgId: message.clientMsgId,
      })
    : message.content
  return { contentType, content, ex: ownExtension(message.ex), quote: message.quote ?? null }
}

/** Mentions call the people of another group, the rest names the original's author as the sender. */
const OF_THE_ORIGINAL = ['mentions', 'senderId', 'senderName', 'senderAvatar', 'group']

function ownExtension(ex: string | null | undefined) {
  const fields = Object.entries(exactFields(ex ?? '')).filter(([name]) => !OF_THE_ORIGINAL.includes(name))
  // When no field is left the result is null, not an empty object.
  return fields.length ? encode(Object.fromEntries(fields)) : null
}

export function mergedRecord(
  conversationName: string | null | undefined,
  messages: ImMessage[],
): MessageBody {
  const title = conversationName ? `${conversationName}的聊天记录` : '聊天记录'
  return { contentType: 'forward', content: encode({ title, messages }), ex: null, quote: null }
}

/** Numbers keep their digits: attachment ids have nineteen. */
function exactFields(content: string) {
  try {
    return plainObject(decode(content))
  } catch {
    // Content that cannot be read counts as having no fields, so a broken ex is dropped and does
    // not stop the forwarding.
    return {}
  }
}
