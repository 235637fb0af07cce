/*
 * Turns a favourite into a File that can be uploaded again. The favourite's content gives a stored
 * address, which is replaced by a freshly authorised one where the favourite has both an id and an
 * ossId. That address passes through the host's resolveDownloadUrl and the client's media.resolve
 * before the bytes are fetched, and the file's name and type are put together from the content,
 * the access answer and the address. All of it runs inside withinSession, so a change of sign-in
 * on the way makes the whole procedure fail.
 */
import type { ImCapabilities } from '../../engine/client'
import { FILE_BYTES } from '../../engine/limits'
import { check } from '../../engine/errors'
import { plainObject, type PlainObject } from '../../engine/values'
import { firstFilled, parseObject, trimmedText } from '../presentation/content'
import { ATTACHMENT_TYPES, favoriteToMessage, isUnsupportedOperation } from '../presentation/favorites'
import type { KitClient } from '../services/config'
import { withinSession } from './sessionGuard'

export interface DownloadOptions {
  /** From an attachment's address to the one to download. */
  resolveDownloadUrl?: (url: string) => string
}

const UNREACHABLE = '收藏的附件已不可访问'

/** The desktop client uploads a favourite's stored file by itself. */
export function isNativeClient(client: KitClient & { getCapabilities?: () => ImCapabilities }): boolean {
  return client.getCapabilities?.().runtime === 'electron-native'
}

export function favoriteAttachmentFile(
  client: KitClient,
  favorite: PlainObject,
  { resolveDownloadUrl = (url) => url }: DownloadOptions = {},
): Promise<File> {
  return withinSession(client, async (session) => {
    const message = favoriteToMessage(favorite)
    if (!ATTACHMENT_TYPES.includes(message.type)) throw new Error('该收藏不是附件')
    const content = parseObject(message.content) ?? {}
    const storedUrl = trimmedText(content.url)
    // Runs even when a fresh address will be requested, so a malformed stored address stops the
    // procedure before any request. Without a stored address the name is simply empty.
    const storedName = storedUrl && nameInAddress(storedUrl)
    if (!client.media) throw new Error('当前客户端无法读取收藏附件')

    const ossId = trimmedText(content.ossId)
    const id = trimmedText(favorite.id)
    const source = `favorite_${id}`
    const canRefresh = !!ossId && !!id
    let access: PlainObject = {}
    async function refresh(): Promise<string> {
      const reference = {
        conversationId: source,
        clientMessageId: trimmedText(favorite.fingerprint) || source,
      }
      access = plainObject(
        await session.request('attachments.refreshAccess', { ...reference, attachmentId: ossId }),
      )
      check(trimmedText(access.url), 'invalid_attachment', '收藏的附件授权无效')
      return trimmedText(access.url)
    }
    // Only a server that doesn't support the refresh leads back to the stored address. Any other
    // failure, including a refused authorisation, is passed on.
    function keepStoredUrl(failure: unknown): string {
      if (isUnsupportedOperation(failure)) return storedUrl
      throw failure
    }

    // The host's mapping applies to the fresh address and the stored one alike, and again to each
    // later refresh through refreshUrl below.
    const url = resolveDownloadUrl(canRefresh ? await refresh().catch(keepStoredUrl) : storedUrl)
    if (!url) throw new Error(UNREACHABLE)
    const media = await client.media.resolve({
      scope: client.getSessionSnapshot()?.userId ?? 'anonymous',
      objectId: ossId || source,
      variant: 'original',
      url,
      maxBytes: FILE_BYTES,
      refreshUrl: canRefresh ? async () => resolveDownloadUrl(await refresh()) : undefined,
    })
    // media.resolve isn't a request of the session, so nothing has checked the sign-in since it
    // began.
    session.verify()
    const bytes = await readBytes(media.url)
    const name =
      firstFilled(content, ['name', 'fileName', 'originalName']) || trimmedText(access.fileName) || storedName
    const type = firstFilled(content, ['mime', 'mimeType']) || trimmedText(access.mimeType) || bytes.type
    return new File([bytes], safeFileName(name), { type })
  })
}

/** Also refuses an address that mustn't be fetched. */
function nameInAddress(address: string): string {
  const url = attempt(() => new URL(address))
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) {
    throw new Error('收藏的附件地址已失效')
  }
  const segment = url.pathname.split('/').at(-1)!
  // 'a%20b.png' becomes 'a b.png'. A malformed escape such as '%zz' makes decodeURIComponent
  // throw, and the segment is then kept as it stands.
  return attempt(() => decodeURIComponent(segment)) ?? segment
}

async function readBytes(url: string): Promise<Blob> {
  // A redirect counts as a failure and, like a network error, ends in the same message as a bad
  // status.
  const response = await fetch(url, { credentials: 'omit', redirect: 'error' }).catch(() => undefined)
  if (!response?.ok) throw new Error(UNREACHABLE)
  const bytes = await response.blob()
  if (!bytes.size || bytes.size > FILE_BYTES) throw new Error('收藏的附件为空或超过 100 MiB')
  return bytes
}

/**
 * Replaces before it cuts, so 'a/b.png' gives 'a_b.png'. An empty name becomes 'favorite'.
 */
function safeFileName(name: string): string {
  // oxlint-disable-next-line no-control-regex
  return name.replace(/[\\/\u0000-\u001f\u007f]/g, '_').slice(0, 128) || 'favorite'
}

function attempt<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}
