import { OstrelError } from './errors'
import { decode, encode, isLosslessNumber } from './json'

export type PlainObject = Record<string, unknown>

/** Like `String.trim`, and the control character U+0085 too, which some senders use as a line end. */
export function trim(text: string): string {
  let start = 0
  let end = text.length
  while (start < end && isBlank(text[start])) start++
  while (end > start && isBlank(text[end - 1])) end--
  return text.slice(start, end)
}

function isBlank(character: string): boolean {
  return character === '\u0085' || character.trim() === ''
}

export function isPlainObject(value: unknown): value is PlainObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value) && !isLosslessNumber(value)
}

export function plainObject(value: unknown): PlainObject {
  return isPlainObject(value) ? value : {}
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** A plain object, or text that holds one as JSON; anything else gives null. */
export function parsedObject(value: unknown): PlainObject | null {
  if (typeof value !== 'string') return isPlainObject(value) ? value : null
  // Most text that reaches this is no object at all: spare it the reader and its exception.
  if (!/^\s*\{/.test(value)) return null
  try {
    const decoded = decode(value)
    return isPlainObject(decoded) ? decoded : null
  } catch (failure) {
    if (failure instanceof OstrelError) return null
    throw failure
  }
}

/** The text that goes into queries and number readers: objects as JSON, nothing as empty text. */
export function textOf(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (typeof value === 'string') return value
  return typeof value === 'object' && !isLosslessNumber(value) ? encode(value) : String(value)
}

export function isWebAddress(value: unknown): value is string {
  return typeof value === 'string' && /^https?:\/\//.test(value)
}

/** How identifiers and names of loose records read as text; an absent value reads as "null". */
export function displayForm(value: unknown): string {
  if (value === null || value === undefined) return 'null'
  if (Array.isArray(value)) return `[${value.map(displayForm).join(', ')}]`
  if (isPlainObject(value)) {
    return `{${Object.entries(value)
      .map(([key, entry]) => `${key}: ${displayForm(entry)}`)
      .join(', ')}}`
  }
  return String(value)
}

export function displayText(value: unknown): string {
  const text = displayForm(value)
  return text === 'null' ? '' : text
}

export function optionalText(value: unknown): string | null {
  return displayText(value) || null
}

/** Orders texts as the user's language does; one collator is far quicker than `localeCompare`. */
export const collate = new Intl.Collator().compare

export function compareCodeUnits(a: string, b: string): number {
  return a === b ? 0 : a < b ? -1 : 1
}

export function slices<T>(list: T[], size: number): T[][] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, i) => list.slice(i * size, (i + 1) * size))
}
