// Attachments, kept in memory behind signed addresses that expire.
import { createHmac } from 'node:crypto'
import { nextId } from './ids.ts'
import { type Chat, ChatError, type ChatState, type JsonObject, type StoredFile } from './types.ts'

const HANDED_OUT_MS = 12 * 60 * 60 * 1000
const PICTURE_MS = 365 * 24 * 60 * 60 * 1000
export const REFRESHED_SECONDS = 120
const SNAPSHOT = 'x-oss-process=video/snapshot,t_1000,f_jpg,m_fast,ar_auto'

function signature(state: ChatState, id: string, expires: number): string {
  return createHmac('sha256', state.secret).update(`${id}:${expires}`).digest('hex').slice(0, 32)
}

export function storeFile(state: ChatState, file: Omit<StoredFile, 'id'>): StoredFile {
  const stored = { id: nextId(state), ...file }
  state.files.set(stored.id, stored)
  return stored
}

export function fileAddress(chat: Chat, file: StoredFile, address: string, lifetime = HANDED_OUT_MS): string {
  const expires = chat.now() + lifetime
  const name = encodeURIComponent(file.name)
  return `${address}/oss/file/${file.id}/${name}?expires=${expires}&signature=${signature(chat.state, file.id, expires)}`
}

/** For a person or a group. Another site's picture would tell that site who looks at it. */
export function pictureAddress(chat: Chat, given: unknown, address: string): string {
  if (!given) return ''
  const [, id = ''] = /\/oss\/file\/(\d+)\//.exec(String(given)) ?? []
  const file = chat.state.files.get(id)
  if (!file?.mime.startsWith('image/')) throw new ChatError('请上传图片', 400)
  return fileAddress(chat, file, address, PICTURE_MS)
}

/** In whatever depth, as in a message that was passed on. */
const ADDRESSES = /(?:url|avatar)\\*":\\*"(\w*:?\/\/[^"\\]*)/gi

/** The same goes for what people send. */
export function expectOwnPictures(content: JsonObject, address: string): void {
  const own = `${new URL(address).origin}/`
  for (const [, given] of JSON.stringify(content).matchAll(ADDRESSES))
    if (!given!.startsWith(own)) throw new ChatError('只能发送已上传的图片和文件', 400)
}

export const coverAddress = (url: string): string => `${url}&${SNAPSHOT}`

/** The message's content with a fresh address for the attachment that it names. */
export function attachmentsWithAddress(chat: Chat, content: JsonObject, address: string): JsonObject {
  const file = chat.state.files.get(String(content.ossId))
  if (!file) return content
  const url = fileAddress(chat, file, address)
  return { ...content, url, ...(content.coverUrl !== undefined && { coverUrl: coverAddress(url) }) }
}

export function openFile(chat: Chat, id: string, expires: number, signed: string): StoredFile {
  if (signed !== signature(chat.state, id, expires) || expires < chat.now()) {
    throw new ChatError('链接已过期', 403, 403)
  }
  const file = chat.state.files.get(id)
  if (!file) throw new ChatError('文件不存在', 404, 404)
  return file
}

const escapeXml = (text: string): string => text.replace(/[<>&"]/g, (char) => `&#${char.charCodeAt(0)};`)

/** A still for a video. The service can't decode videos, so it draws a title card. */
export function videoStill(file: StoredFile): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 360" width="640" height="360">
<rect width="640" height="360" fill="#1f2a37"/>
<text x="320" y="70" fill="#d5dbe3" font-size="30" text-anchor="middle" font-family="sans-serif">${escapeXml(file.name)}</text>
</svg>`
}
