/*
 * Gets the address to play a voice message from through the client's media service. The request
 * names the file, its known address and, if the message holds a file id, a way to ask for a new
 * one. The user id taken at the start is compared after each wait, so an answer for a previous
 * user ends in an error.
 */
import { decode, type ImMediaRequest, type ImMessage } from 'ostrel'
import { fileReference, type KitClient } from 'ostrel/kit'
import { sessionChanged } from '../client/wrapClient'

const MAX_BYTES = 100 * 2 ** 20

/** A playable address of a voice message; the one it was sent with may have expired. */
export async function resolveVoiceUrl(
  client: KitClient,
  message: ImMessage,
  address: string,
  invalidate = false,
): Promise<string> {
  if (!address) throw new Error('Voice attachment is unavailable')
  // A blob address already points to data in the browser, so neither session nor request is
  // needed.
  if (address.startsWith('blob:')) return address
  const scope = client.getSessionSnapshot()?.userId
  if (!scope || !client.media) throw new Error('Chat session is unavailable')
  const attachmentId = voiceFileId(message)

  function checkSession(): void {
    if (client.getSessionSnapshot()?.userId !== scope) throw sessionChanged()
  }

  async function refreshUrl(): Promise<string> {
    checkSession()
    const access = await client.request<{ url: string }>('attachments.refreshAccess', {
      ...fileReference(message),
      attachmentId,
    })
    checkSession()
    return access.url
  }

  const request: ImMediaRequest = {
    scope,
    objectId: attachmentId || message.clientMsgId,
    variant: 'original',
    url: address,
    maxBytes: MAX_BYTES,
    ...(attachmentId && { refreshUrl }),
  }
  // Comes before resolve, so that what the service holds for this request isn't simply handed out
  // again.
  if (invalidate) await client.media.invalidate(request)
  checkSession()
  const { url } = await client.media.resolve(request)
  checkSession()
  return url
}

export function voiceFileId({ content, ex }: ImMessage): string {
  // The content is read before `ex`; a number such as 7 becomes '7', and a message without an id
  // gives an empty string, which turns refreshing off.
  return String(ossIdIn(content) ?? ossIdIn(ex) ?? '').trim()
}

function ossIdIn(json: string | null): unknown {
  try {
    return (decode(json ?? 'null') as { ossId?: unknown } | null)?.ossId
  } catch {
    return undefined
  }
}
