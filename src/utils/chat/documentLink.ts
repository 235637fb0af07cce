/** Points a colleague at a business record. */
export interface DocumentLink {
  title: string
  /** Path and query, never the origin. */
  link: string
}

/** What a chat message must tell to be recognised; messages come from the messaging library. */
export interface LinkMessage {
  contentType?: string | null
  content?: string | null
  ex?: string | null
  sdkStatus?: string
  deleted?: unknown
  isDeleted?: unknown
}

const MAX_TITLE = 300
const MAX_LINK = 2048
const PAGE_PATH = /^\/(scm|wms|mes|qms|fin|pm|hr|crm|workflow)\/[A-Za-z0-9/_-]+$/

export const DOCUMENT_LINK_CONTENT_TYPES: ReadonlySet<string> = new Set(['txt', 'text', '0', ''])
export const CHAT_LINK_QUERY_KEYS: ReadonlySet<string> = new Set(['chatKind', 'chatId', 'chatKeyword'])

/**
 * The path and query of a link to a record of this client, else nothing. Links are shown as cards that colleagues
 * click without a second thought, so they can lead nowhere else.
 */
export function normalizeDocumentLink(link: unknown, origin = location.origin): string {
  if (typeof link !== 'string' || !link || link.length > MAX_LINK) return ''
  if (/[\\\r\n]/.test(link) || link.startsWith('//') || !URL.canParse(link, origin)) return ''
  const url = new URL(link, origin)
  const isOurs = /^https?:$/.test(url.protocol) && url.origin === new URL(origin).origin
  if (!isOurs || url.username || url.password || url.hash) return ''
  if (!PAGE_PATH.test(url.pathname) || url.pathname.includes('//')) return ''
  return namesRecord(url.searchParams) ? url.pathname + url.search : ''
}

function namesRecord(query: URLSearchParams): boolean {
  const keys = [...query.keys()]
  if (new Set(keys).size < keys.length || keys.some((key) => !CHAT_LINK_QUERY_KEYS.has(key))) return false
  const { chatKind = '', chatId = '', chatKeyword = '' } = Object.fromEntries(query)
  const byId = /^[A-Za-z][A-Za-z0-9]*$/.test(chatKind) && /^\d{1,24}$/.test(chatId)
  return byId || (chatKeyword.trim() !== '' && chatKeyword.length <= 200)
}

export function makeDocumentLink(title: unknown, link: unknown, origin?: string): DocumentLink | null {
  if (typeof title !== 'string' || !title.trim() || title.length > MAX_TITLE || /[\r\n]/.test(title))
    return null
  const page = normalizeDocumentLink(link, origin)
  return page ? { title: title.trim(), link: page } : null
}

/** The message that carries a link. Its text is for readers that know no cards. */
export function documentLinkMessage(
  { title, link }: { title?: unknown; link?: unknown },
  origin = location.origin,
): { contentType: string; content: string; ex: string } | null {
  const line = typeof title === 'string' ? title.replace(/[\r\n]+/g, ' ').trim() : ''
  const made = makeDocumentLink(line.slice(0, MAX_TITLE), link, origin)
  if (!made) return null
  return {
    contentType: 'txt',
    content: JSON.stringify({ text: `${made.title}\n${new URL(made.link, origin).href}` }),
    ex: JSON.stringify({ kestoDocument: { version: 1, title: made.title, link: made.link } }),
  }
}

export function parseDocumentLink(
  message: LinkMessage | null | undefined,
  origin?: string,
): DocumentLink | null {
  if (!message || message.sdkStatus === 'revoked' || message.deleted || message.isDeleted) return null
  if (!DOCUMENT_LINK_CONTENT_TYPES.has(message.contentType ?? '')) return null
  const record = jsonObject(jsonObject(message.ex).kestoDocument)
  const made = record.version === 1 ? makeDocumentLink(record.title, record.link, origin) : null
  return made ?? linkInText(jsonObject(message.content).text, origin)
}

/** The link of a conversation's last message. */
export function conversationDocumentLink(
  conversation: { lastMessage?: string | null; lastMessageType?: string | null } | null | undefined,
  origin?: string,
): DocumentLink | null {
  if (!conversation) return null
  const { lastMessage, lastMessageType } = conversation
  return parseDocumentLink({ contentType: lastMessageType, content: lastMessage }, origin)
}

function linkInText(text: unknown, origin?: string): DocumentLink | null {
  if (typeof text !== 'string') return null
  const lines = text.trim().split(/\r?\n/)
  return lines.length === 2 ? makeDocumentLink(lines[0], lines[1], origin) : null
}

/** An object as it is or as JSON text; anything else counts as an empty one. */
function jsonObject(value: unknown): Record<string, unknown> {
  let parsed = value
  try {
    if (typeof value === 'string') parsed = JSON.parse(value)
  } catch {
    return {}
  }
  return typeof parsed === 'object' && parsed !== null && !Array.isArray(parsed)
    ? (parsed as Record<string, unknown>)
    : {}
}
