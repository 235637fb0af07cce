/*
 * Sends a failed message again after giving it a new upload of its attachment. On a native client
 * the client itself uploads the favourite's file. Elsewhere the file is downloaded through
 * favoriteAttachmentFile and uploaded from here, with a search through the favourites list if the
 * message's own favourite no longer opens it. Both ways return the upload, the file's description
 * and the media metadata, from which the new content is built. One guarded session spans
 * everything, so nothing is sent under another sign-in.
 */
import { add, compare } from '../../engine/integers'
import { encode } from '../../engine/json'
import type { ImMessage } from '../../engine/recordTypes'
import { listOf, plainObject, textOf, type PlainObject } from '../../engine/values'
import { parseObject, trimmedText } from '../presentation/content'
import { favoriteSourceId } from '../presentation/favorites'
import { attachmentContent, fileMimeType, probeMediaMetadata, storedMetadata } from '../services/attachments'
import type { KitClient } from '../services/config'
import { favoriteAttachmentFile, isNativeClient } from './attachmentFile'
import { withinSession, type GuardedSession } from './sessionGuard'

const PAGE_SIZE = 100
const MOST_PAGES = 100
/** After these, another favourite of the same attachment may still open it. */
const GONE_CODES = ['unsupported_attachment_context', 'unsupported_operation', 'attachment_not_found']

/** A failed message that referred to a favourite's attachment is sent again with an upload of its own. */
export function resendFavoriteAttachment(client: KitClient, message: ImMessage): Promise<void> {
  return withinSession(client, async (session) => {
    const { uploaded, file, metadata } = await (isNativeClient(client)
      ? uploadNatively(session, message)
      : uploadAgain(client, session, message))
    const now = String(client.now())
    // The message keeps its clientMsgId, while the server's id, the sequence and the failure are
    // cleared. Its time must move forward even if the clock is behind: with an old time of 1500, a
    // clock at 1000 gives 1501 and a clock at 2000 gives 2000.
    await session.request('sendMessage', {
      ...message,
      content: encode(attachmentContent(message.contentType, uploaded, file, metadata)),
      sendTime: compare(now, message.sendTime) > 0 ? now : add(message.sendTime, '1'),
      seq: null,
      serverMsgId: null,
      sdkStatus: 'pending',
      status: 0,
      failureCode: null,
      failureReason: null,
    })
  })
}

async function uploadNatively(session: GuardedSession, message: ImMessage) {
  // The favourites are searched only when the content doesn't name its favourite.
  const favoriteId = favoriteSourceId(message.content) || textOf((await findFavorite(session, message))?.id)
  if (!favoriteId) throw new Error('未找到这条旧消息对应的收藏，无法重新上传附件')
  const { uploaded, size, name, mimeType } = await session.request<PlainObject>(
    'favorites.reuploadAttachment',
    {
      favoriteId,
    },
  )
  const file = { size: Number(size), name: textOf(name), mimeType: textOf(mimeType) }
  return { uploaded, file, metadata: storedMetadata(message.contentType, message.content) }
}

async function uploadAgain(client: KitClient, session: GuardedSession, message: ImMessage) {
  const data = await fetchAttachment(client, session, message)
  const file = { data, size: data.size, name: data.name, mimeType: fileMimeType(data) }
  // The file is probed only when the message has no stored metadata, so a known width and height
  // are carried over.
  const metadata = storedMetadata(message.contentType, message.content) ?? (await probeMediaMetadata(data))
  const uploaded = await session.request('attachments.upload', { file, clientTag: message.clientMsgId })
  return { uploaded, file, metadata }
}

async function fetchAttachment(
  client: KitClient,
  session: GuardedSession,
  message: ImMessage,
): Promise<File> {
  const { contentType: type, content } = message
  const fingerprint = parseObject(content)?.forwardSourceClientMsgId
  try {
    // The message is dressed up as a favourite: its own type and content, with the id and
    // fingerprint taken from where it was forwarded from.
    return await favoriteAttachmentFile(client, { id: favoriteSourceId(content), type, content, fingerprint })
  } catch (failure) {
    const code = textOf(plainObject(failure).code)
    // An error without a code, such as a failed download, also starts the search. Other codes,
    // such as a changed session, are thrown as they are.
    const other = (!code || GONE_CODES.includes(code)) && (await findFavorite(session, message))
    if (!other) throw failure
    // There is one second attempt only; if this favourite fails too, its error reaches the caller.
    return favoriteAttachmentFile(client, other)
  }
}

/** The first favourite that holds the message's attachment. */
async function findFavorite(session: GuardedSession, message: ImMessage): Promise<PlainObject | undefined> {
  const attachmentOf = (content: unknown) => trimmedText(parseObject(content)?.ossId)
  const wanted = attachmentOf(message.content)
  if (!wanted) return undefined
  // At most 100 pages of 100 are read, so a match beyond the first 10,000 favourites isn't found.
  for (let page = 1; page <= MOST_PAGES; page++) {
    const answer = await session.request('favorites.list', { page, pageSize: PAGE_SIZE })
    const { rows, list, records } = plainObject(answer)
    const favorites = listOf(rows ?? list ?? records ?? answer).map(plainObject)
    const found = favorites.find((favorite) => attachmentOf(favorite.content) === wanted)
    // A page that isn't full is the last one: 250 favourites take three requests, and the 50 rows
    // of the third end the search.
    if (found || favorites.length < PAGE_SIZE) return found
  }
  return undefined
}
