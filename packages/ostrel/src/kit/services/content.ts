/*
 * Small helpers that read text, links and ids out of loosely typed records, and make new ids.
 */
import { isPlainObject, parsedObject, textOf, type PlainObject } from '../../engine/values'

export { publicValue as normalizeWireValue } from '../../engine/codecs'
export { toInt64Text as canonicalInteger } from '../../engine/integers'
export { textOf }

/**
 * The order is the priority: the first field that isn't null or undefined wins, even when it is an
 * empty string.
 */
const TEXT_FIELDS = ['text', 'content', 'title', 'value', 'message', 'description', 'introduce']

/** The readable text inside a content, however deeply it is wrapped. */
export function contentText(value: unknown): string {
  if (value === null || value === undefined || Array.isArray(value)) return ''
  if (isPlainObject(value)) return contentText(TEXT_FIELDS.map((name) => value[name]).find((v) => v != null))
  const parsed = parsedObject(value)
  // Text that parses to an object is unwrapped further, so '{"content":{"text":"hi"}}' gives "hi";
  // an empty object stays the text it was.
  return parsed && Object.keys(parsed).length ? contentText(parsed) : textOf(value)
}

export function firstMediaUrl(record: PlainObject, fields: readonly string[]): string {
  return fields.map((field) => textOf(record[field])).find((url) => /^(https?:\/\/|blob:)/.test(url)) ?? ''
}

export function contentObject(content: unknown): PlainObject {
  return parsedObject(content) ?? {}
}

export function sameUserId(a: unknown, b: unknown): boolean {
  // Blank ids never match, not even each other.
  const id = textOf(a).trim()
  return id !== '' && id === textOf(b).trim()
}

/** A random UUID, also on plain http, where the browser offers no `randomUUID`. */
export function randomId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  // These bits mark version 4, and those of byte 8 the variant: 0xff becomes 0x4f here and 0xbf
  // there.
  bytes[6] = (bytes[6] & 0x0f) | 0x40
  bytes[8] = (bytes[8] & 0x3f) | 0x80
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}
