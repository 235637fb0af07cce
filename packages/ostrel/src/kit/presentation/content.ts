// How the kit reads what a message holds. Nothing here throws on bad data.
import { decode } from '../../engine/json'
import { isPlainObject, parsedObject, textOf, type PlainObject } from '../../engine/values'

export type Fields = PlainObject

/** A message as far as it can be trusted: records inside a forward and favourites may lack any field. */
export interface LooseMessage {
  conversationId?: unknown
  clientMsgId?: unknown
  groupId?: unknown
  senderId?: unknown
  content?: unknown
  contentType?: unknown
  /** The content type as it came, so that an unsupported one can be named. */
  rawContentType?: unknown
  sdkStatus?: unknown
  status?: unknown
  ex?: unknown
  /** The older name of `ex`. */
  extra?: unknown
  /** For a record inside a forward: the message of the list that brought it. */
  carrier?: Pick<LooseMessage, 'conversationId' | 'clientMsgId'>
}

const LEGACY_TYPES = new Map([
  ['0', 'txt'],
  ['1', 'img'],
  ['2', 'voice'],
  ['5', 'file'],
  ['6', 'video'],
  ['7', 'x.vemla.card'],
  ['8', 'loc'],
  ['11', 'forward'],
  ['13', 'call'],
  ['20', 'ntf.group'],
  ['evt.legacy.100', 'cmd.revoke'],
])

const MIME_KEYS = [
  'mime',
  'mimeType',
  'mime_type',
  'contentMimeType',
  'content_mime_type',
  'mediaMimeType',
  'media_mime_type',
  'type',
  'contentType',
  'content_type',
]
export const FILE_NAME_KEYS = ['name', 'fileName', 'file_name', 'filename', 'originalName', 'original_name']
const TITLE_KEYS = [...FILE_NAME_KEYS, 'title']
const NAME_AND_ADDRESS_KEYS = [
  ...TITLE_KEYS,
  ...urlKeys('', 'file', 'media', 'image', 'download', 'oss', 'thumbnail'),
]
const NESTED_TEXT_KEYS = ['text', 'title', 'value', 'message', 'description', 'introduce']
const TEXT_KEYS = ['text', 'content', ...NESTED_TEXT_KEYS.slice(1)]

/** Senders spell an address field in two ways: "file" stands for `fileUrl` and `file_url`, "" for `url`. */
export function urlKeys(...names: string[]): string[] {
  return names.flatMap((name) => (name ? [`${name}Url`, `${name}_url`] : ['url']))
}

export const asText = textOf

export function trimmedText(value: unknown): string {
  return asText(value).trim()
}

/** The first of the fields that is neither missing nor null; an empty text counts. */
export function firstPresent(record: object | null | undefined, keys: readonly string[]): unknown {
  for (const key of keys) {
    const value = (record as Fields | null | undefined)?.[key]
    if (value !== undefined && value !== null) return value
  }
  return undefined
}

/** The first of the fields that is not blank, trimmed. */
export function firstFilled(record: object | null | undefined, keys: readonly string[]): string {
  for (const key of keys) {
    const text = trimmedText((record as Fields | null | undefined)?.[key])
    if (text) return text
  }
  return ''
}

export function contentTypeName(value: unknown): string {
  const type = trimmedText(value)
  return LEGACY_TYPES.get(type) ?? (type || 'txt')
}

export function isCustomContentType(type: unknown): boolean {
  return (
    typeof type === 'string' &&
    type.length <= 32 &&
    /^x\.[a-z0-9][a-z0-9_-]{0,15}\.[a-z0-9][a-z0-9._-]{0,15}$/.test(type)
  )
}

/** Numbers of a parsed text keep their digits: read them with `asText`, `finiteNumber` or `parseInteger`. */
export function parseObject(value: unknown): Fields | undefined {
  return parsedObject(value) ?? undefined
}

export function mergedContent(message: LooseMessage): Fields {
  return { ...parseObject(message.ex), ...parseObject(message.content) }
}

export function isRevoked(message: LooseMessage): boolean {
  return message.sdkStatus === 'revoked' || message.status === 'revoked'
}

export function isMediaUrl(value: unknown): value is string {
  return typeof value === 'string' && /^(?:https?:\/\/|blob:)/.test(value)
}

export function isWebUrl(value: string): boolean {
  return /^https?:\/\//.test(value)
}

export function finiteNumber(value: unknown): number | undefined {
  const text = trimmedText(value)
  return text !== '' && Number.isFinite(Number(text)) ? Number(text) : undefined
}

export function parseInteger(value: unknown): number | undefined {
  const number = Number(trimmedText(value))
  return Number.isFinite(number) ? Math.trunc(number) : undefined
}

export function boundedPositive(value: unknown, max: number): number | undefined {
  const number = finiteNumber(value) ?? 0
  return Number.isSafeInteger(number) && number > 0 && number <= max ? number : undefined
}

export function readableText(content: unknown): string {
  const object = parseObject(content)
  return object ? nestedText(firstPresent(object, TEXT_KEYS), 0) : asText(content)
}

/** The text of a text message: what somebody typed stays as typed, also when it looks like JSON. */
export function typedText(content: unknown): string {
  const text = parseObject(content)?.text
  return typeof text === 'string' ? text : readableText(content)
}

function nestedText(value: unknown, depth: number): string {
  if (depth > 3 || Array.isArray(value)) return ''
  if (isPlainObject(value)) return nestedText(firstPresent(value, NESTED_TEXT_KEYS), depth + 1)
  const text = asText(value)
  if (text === 'null') return ''
  const parsed = /^\s*["[{]/.test(text) ? parseJson(text) : undefined
  return parsed === undefined ? text : nestedText(parsed, depth + 1)
}

export function parseJson(text: string): unknown {
  try {
    return decode(text)
  } catch {
    return undefined
  }
}

/** Not one that its sender's browser couldn't show either. */
export function isImageLikeFile(content: unknown): boolean {
  if (parseObject(content)?.isPlain === true) return false
  return attachmentObjects(content).some(
    (object) =>
      MIME_KEYS.some((key) => /^image(?:\/|$)/i.test(trimmedText(object[key]))) ||
      NAME_AND_ADDRESS_KEYS.some((key) =>
        /\.(?:bmp|gif|heic|heif|jpe?g|png|svg|webp)$/i.test(asText(object[key]).split(/[?#]/, 1)[0]),
      ),
  )
}

export function attachmentTitle(content: unknown): string {
  const titles = attachmentObjects(content).map((object) => firstFilled(object, TITLE_KEYS))
  return titles.find(Boolean) ?? ''
}

function attachmentObjects(content: unknown): Fields[] {
  const outer = parseObject(content) ?? {}
  return [outer, outer.attachment, outer.file, outer.media, outer.payload].map(
    (value) => parseObject(value) ?? {},
  )
}
