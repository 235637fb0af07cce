/*
 * Turns a stored favourite into a message type with encoded content, and reads back from such
 * content which favourite it came from. The two directions meet in the prefixed conversation id:
 * favoriteToMessage writes it into attachments and favoriteSourceId strips it off again.
 */
import { encode } from '../../engine/json'
import { asText, contentTypeName, parseJson, parseObject, trimmedText } from './content'

interface Favorite {
  id?: unknown
  type?: unknown
  contentType?: unknown
  content?: unknown
  fingerprint?: unknown
}

export const ATTACHMENT_TYPES: readonly string[] = ['img', 'voice', 'video', 'file']
const SENDABLE_TYPES = ['txt', ...ATTACHMENT_TYPES, 'x.vemla.card', 'loc', 'forward']
const NUMBERED_TYPES = ['0', '1', '2', '5', '6', '7', '8', '11']
const SOURCE_PREFIX = 'favorite_'

/** A favourite as a message that is ready to be sent. */
export function favoriteToMessage(favorite: Favorite): { type: string; content: string } {
  // A listed number is translated to its type name; otherwise contentType wins over type.
  const type = NUMBERED_TYPES.includes(asText(favorite.type))
    ? contentTypeName(favorite.type)
    : asText(favorite.contentType ?? favorite.type)
  if (!SENDABLE_TYPES.includes(type)) throw new Error('unsupported_favorite_type')
  const content = typeof favorite.content === 'string' ? favorite.content : encode(favorite.content)
  // Text that doesn't parse as JSON gets its wrapper here; content that parses is taken as already
  // encoded.
  if (type === 'txt' && parseJson(content) === undefined) return { type, content: encode({ text: content }) }

  const id = asText(favorite.id)
  const fingerprint = asText(favorite.fingerprint ?? SOURCE_PREFIX + id)
  const object = parseObject(content)
  // Without an id or an ossId there is nothing to mark, so the content goes out untouched.
  if (!ATTACHMENT_TYPES.includes(type) || !id || !fingerprint || !object?.ossId) return { type, content }
  const source = { forwardSourceConversationId: SOURCE_PREFIX + id, forwardSourceClientMsgId: fingerprint }
  // The marks are spread last, so they replace those of an earlier forward.
  return { type, content: encode({ ...object, ...source }) }
}

/** The favourite that an attachment was sent from, or empty text. */
export function favoriteSourceId(content: unknown): string {
  const source = trimmedText(parseObject(content)?.forwardSourceConversationId)
  return source.startsWith(SOURCE_PREFIX) ? source.slice(SOURCE_PREFIX.length) : ''
}

export function isUnsupportedOperation(failure: unknown): boolean {
  const code = asText((failure as { code?: unknown } | null | undefined)?.code)
  // The pattern covers the whole code: http_404 matches, http_4040 doesn't.
  return /^(?:unsupported_(?:operation|attachment_context)|(?:http|server)_(?:404|405|501))$/.test(code)
}
