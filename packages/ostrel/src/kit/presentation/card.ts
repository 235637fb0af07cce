/*
 * Reduces a message of whatever type to the flat set of fields that a bubble is drawn from.
 * `messageKind` decides first what the message is shown as, and the kind then selects default
 * title, subtitle and media box. Bad or missing content doesn't stop this: each field falls back
 * to its blank value.
 */
import { PICTURE_BYTES } from '../../engine/limits'
import { isPlainObject, listOf } from '../../engine/values'
import {
  asText,
  attachmentTitle,
  contentTypeName,
  type Fields,
  finiteNumber,
  isImageLikeFile,
  isRevoked,
  type LooseMessage,
  mergedContent,
  parseObject,
  trimmedText,
} from './content'
import { declaredSize } from './files'
import { type MediaBox, messageMediaBox } from './mediaBox'
import { messagePreview } from './preview'
import { type Translate, untranslated, worded } from './wording'

/** What a bubble is drawn from. */
export interface MessageCard extends MediaBox {
  /** A content type name, or "revoked". */
  kind: string
  title: string
  subtitle: string
  /** The first lines of a forwarded record. */
  rows: string[]
  /** Whole seconds. */
  duration: number
  latitude: number | null
  longitude: number | null
}

/**
 * Spread first into a card, so that a field nobody fills is still present.
 */
const BLANK = { title: '', subtitle: '', width: 0, height: 0, duration: 0, latitude: null, longitude: null }
const DEFAULT_TITLES = new Map([
  ['forward', '聊天记录'],
  ['loc', '位置'],
  ['x.vemla.card', '个人名片'],
])

export function messageKind(message: LooseMessage): string {
  const type = contentTypeName(message.contentType ?? message.rawContentType)
  // Comes before the look at the type, so that a revoked picture doesn't stay a picture.
  if (isRevoked(message) || type === 'cmd.revoke') return 'revoked'
  if (type !== 'img' && (type !== 'file' || !isImageLikeFile(message.content))) return type
  const size = finiteNumber(declaredSize(mergedContent(message))) ?? 0
  // Applies to images as well as image-like files: above the limit, either is shown as a file. A
  // missing or unreadable size counts as 0 and stays a picture.
  return size > PICTURE_BYTES ? 'file' : 'img'
}

export function messageCard(message: LooseMessage, t: Translate = untranslated): MessageCard {
  const kind = messageKind(message)
  // Returns before the content is parsed, so nothing of a revoked message reaches the card.
  if (kind === 'revoked') return { ...BLANK, kind, title: t('消息已撤回'), rows: [] }
  const content = parseObject(message.content) ?? {}
  const defaultTitle = DEFAULT_TITLES.get(kind)
  const account = kind === 'x.vemla.card' ? worded(t, '账号：{p0}', asText(content.userId)) : ''
  // The first value that is neither missing nor null wins, so a 0 in the content hides a duration
  // in `ex`.
  const duration =
    content.duration ?? parseObject(message.ex)?.duration ?? parseObject(message.extra)?.duration
  // Later spreads override earlier ones, and an undefined `coordinatesOf` leaves the nulls of
  // `BLANK` in place. Rows are cut to four before bad entries are dropped: if the second of five
  // records is malformed, three rows remain and the fifth doesn't move up.
  return {
    ...BLANK,
    kind,
    title: attachmentTitle(content) || (defaultTitle ? t(defaultTitle) : ''),
    subtitle: asText(content.address ?? account),
    rows: listOf(content.messages)
      .slice(0, 4)
      .filter(isPlainObject)
      .map((item) => forwardedLine(item, t)),
    ...messageMediaBox({ ...message, content }, kind),
    duration: Math.max(0, Math.round(finiteNumber(duration) ?? 0)),
    ...coordinatesOf(content),
  }
}

function forwardedLine(item: Fields, t: Translate): string {
  const sender = trimmedText(item.senderName ?? item.nickname)
  const preview = messagePreview({ content: item.content, contentType: item.type ?? item.contentType }, t)
  return sender ? worded(t, '{p0}：{p1}', sender, preview) : preview
}

function coordinatesOf(content: Fields): { latitude: number; longitude: number } | undefined {
  // `NaN` fails both comparisons below, so one missing coordinate discards the pair. Latitude 0
  // with longitude 0 is kept, latitude 91 is not.
  const latitude = finiteNumber(content.latitude) ?? NaN
  const longitude = finiteNumber(content.longitude) ?? NaN
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? { latitude, longitude } : undefined
}
