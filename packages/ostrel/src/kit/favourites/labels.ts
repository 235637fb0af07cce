import { textOf, type PlainObject } from '../../engine/values'
import { contentTypeName } from '../presentation/content'

const TYPE_LABELS = new Map([
  ['txt', '文字'],
  ['img', '图片'],
  ['voice', '语音'],
  ['file', '文件'],
  ['video', '视频'],
  ['x.vemla.card', '名片'],
  ['loc', '位置'],
  ['forward', '聊天记录'],
])

export function typeLabel(contentType: unknown): string {
  return TYPE_LABELS.get(textOf(contentType)) ?? '收藏'
}

/** For a favourite as the server lists it, whose type may be a legacy number. */
export function favoriteTypeLabel(favorite: PlainObject): string {
  return typeLabel(contentTypeName(favorite.contentType ?? favorite.type))
}
