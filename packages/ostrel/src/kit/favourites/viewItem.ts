/*
 * Brings the differing shapes of a favourite that hosts supply to one type, content, address and
 * text for the views.
 */
import { isPlainObject, textOf, type PlainObject } from '../../engine/values'
import { firstFilled, parseJson } from '../presentation/content'

/** A favourite as a host hands it to the views. */
export interface FavoriteViewItem {
  id: string | number
  favoriteType?: string
  type?: unknown
  title?: string
  subtitle?: string
  favoriteContent?: unknown
  content?: unknown
}

const ADDRESS_KEYS = ['url', 'imageUrl', 'fileUrl', 'audioUrl', 'videoUrl', 'mediaUrl']

export function readViewItem(item: FavoriteViewItem) {
  const content = contentOf(item.favoriteContent ?? item.content)
  // The address is the first candidate that is a full http or https one, in the order of
  // ADDRESS_KEYS. A favoriteContent that is itself an address comes last.
  return {
    type: textOf(item.favoriteType ?? item.type),
    content,
    url: [...ADDRESS_KEYS.map((key) => content[key]), item.favoriteContent].find(isWebAddress),
    text: firstFilled(content, ['text', 'title', 'name', 'fileName', 'address']),
  }
}

function contentOf(raw: unknown): PlainObject {
  // A string that isn't JSON, such as 'hello', ends up as { text: 'hello' }.
  const value = typeof raw === 'string' ? (parseJson(raw) ?? raw) : raw
  return isPlainObject(value) ? value : { text: textOf(value) }
}

function isWebAddress(value: unknown): value is string {
  return typeof value === 'string' && /^https?:\/\/\S+$/i.test(value)
}
