/**
 * Reads a cloud file's reference out of a chat message, builds the link that opens it, and works
 * out where a conversation's messages go. Parsing and link building share one pattern, so an id
 * that was parsed also yields a link. Input that doesn't fit gives null or an empty string instead
 * of an error.
 */
export const CLOUD_FILE_CONTENT_TYPE = 'x.oa.cloud.file'

/**
 * With no slash, dot or blank allowed, an id can't change the path or the query of the link built
 * from it.
 */
const REFERENCE = /^[\w-]{1,80}$/
const LEGACY_REFERENCE = /^[0-9a-f]{48}$/
const LEGACY_TEXT = '[云盘文件] /cloud/chat?reference='

/** The content of a message that stands for a cloud file. */
export interface CloudFileCard {
  schemaVersion?: unknown
  reference?: unknown
  text?: unknown
}

export interface CloudChatTarget {
  conversationType: 'GROUP' | 'PRIVATE'
  /** The chat service's id of the group or the peer. */
  targetId: string
}

interface AnyMessage {
  contentType?: unknown
  content?: unknown
  sdkStatus?: unknown
  deleted?: unknown
  isDeleted?: unknown
}

export interface AnyConversation {
  conversationType?: unknown
  groupId?: unknown
  targetId?: unknown
}

export function parseCloudReference(message: AnyMessage | null | undefined): { id: string } | null {
  if (!message || message.sdkStatus === 'revoked' || message.deleted || message.isDeleted) return null
  const isLegacy = message.contentType === 'txt'
  if (!isLegacy && message.contentType !== CLOUD_FILE_CONTENT_TYPE) return null
  // Broken JSON and empty content both continue as an empty card, which the type check below
  // refuses.
  const { schemaVersion, reference, text } = readCard(message.content) ?? {}
  if (typeof reference !== 'string' || !REFERENCE.test(reference)) return null
  // A txt message is ordinary chat unless its text is exactly the prefix plus the same 48-digit
  // reference that the card names.
  if (isLegacy && !(LEGACY_REFERENCE.test(reference) && text === LEGACY_TEXT + reference)) return null
  return schemaVersion === 1 || schemaVersion === '1' ? { id: reference } : null
}

export function buildCloudReferenceLink(reference: { id?: string } | null | undefined): string {
  const id = reference?.id ?? ''
  return REFERENCE.test(id) ? `/cloud/index?reference=${encodeURIComponent(id)}` : ''
}

export function resolveCloudChatTarget(
  conversation: AnyConversation | null | undefined,
): CloudChatTarget | null {
  if (!conversation) return null
  // A group id is enough to make a group; without one, only the number 2 does.
  const isGroup = Boolean(conversation.groupId) || conversation.conversationType === 2
  // `||` also skips an empty group id. If both ids are missing, the text is "undefined", which the
  // digit test refuses.
  const targetId = String(conversation.groupId || conversation.targetId)
  return /^\d{1,24}$/.test(targetId) ? { conversationType: isGroup ? 'GROUP' : 'PRIVATE', targetId } : null
}

function readCard(content: unknown): CloudFileCard | null | undefined {
  try {
    // The cast checks nothing, so the caller must test each field itself.
    return (typeof content === 'string' ? JSON.parse(content) : content) as CloudFileCard | null
  } catch {
    return null
  }
}
