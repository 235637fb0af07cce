import { publicValue } from '../../engine/codecs'
import type { ImMessage } from '../../engine/recordTypes'
import { isPlainObject, listOf } from '../../engine/values'
import { asText, type LooseMessage, mergedContent } from '../presentation/content'

/** The messages inside a forwarded record. Its sender wrote them, so any field may be missing or of another type. */
export function forwardedRecords(message: ImMessage & Pick<LooseMessage, 'carrier'>): ImMessage[] {
  const { conversationId, clientMsgId, carrier = { conversationId, clientMsgId } } = message
  return listOf(mergedContent(message).messages)
    .filter(isPlainObject)
    .map((record, position) => ({
      ...(publicValue(record) as ImMessage),
      clientMsgId: asText(record.clientMsgId) || `${message.clientMsgId}/${position}`,
      contentType: asText(record.contentType ?? record.type),
      content: asText(record.content),
      carrier,
    }))
}
