// Answers that are shown while they are written. The HTTP client waits for whole bodies, so these use `fetch`.
import { currentLocale, translate } from '@/utils/i18n'
import { ongoingUntilDone } from '@/utils/ongoing'
import { endSession, markHandled, showRequestError, tokenToSend, type ApiEnvelope } from './client'

export interface StreamHandlers {
  onEvent: (name: string, payload: unknown) => void
}

export const sendAiMessage = (
  conversationId: number,
  content: string,
  handlers: StreamHandlers,
  signal: AbortSignal,
) => postAiStream(`/ai/chat/conversations/${conversationId}/send`, { content }, handlers, signal)

/** Resolves when the stream has ended or was aborted. */
export async function postAiStream(
  path: string,
  body: object,
  handlers: StreamHandlers,
  signal: AbortSignal,
): Promise<void> {
  // Kept for `refused`, so that `endSession` is told which token this request was sent with.
  const token = await tokenToSend()
  const headers = {
    'Content-Type': 'application/json',
    Accept: 'text/event-stream, application/json',
    'Accept-Language': currentLocale(),
    ...(token && { Authorization: `Bearer ${token}` }),
  }
  const response = await fetch(`/api${path}`, {
    method: 'POST',
    headers,
    body: JSON.stringify(body),
    signal,
  }).catch(() => undefined)
  // An abort makes `fetch` reject too, so this has to come before the check for a missing
  // response, or stopping an answer would show a network error.
  if (signal.aborted) return
  if (!response) return failWithMessage(translate('layout.networkError'))
  // Refusals come as JSON, even with status 200, so the content type decides and not the status.
  if (!response.headers.get('content-type')?.includes('text/event-stream')) return refused(response, token)
  try {
    if (response.body) await ongoingUntilDone(readEvents(response.body, handlers))
  } catch (error) {
    // An abort while reading ends quietly; other errors, also those thrown by `onEvent`, reach the
    // caller.
    if (!signal.aborted) throw error
  }
}

export function failWithMessage(text: string): Promise<never> {
  showRequestError(text)
  return markHandled(new Error(text))
}

async function refused(response: Response, token: string | null): Promise<never> {
  const { status } = response
  // A body that isn't JSON, or is just `null`, counts as an empty envelope, which leaves the
  // decision to the status.
  const { code, msg } = ((await response.json().catch(() => null)) ?? {}) as Partial<ApiEnvelope>
  if (status === 401 || code === 401) {
    endSession({ token })
    return markHandled(new Error('The session has ended'))
  }
  if (status === 403) return failWithMessage(translate('layout.forbidden'))
  return failWithMessage(
    msg || translate(code === 403 ? 'layout.forbidden' : 'layout.serverError', { status }),
  )
}

async function readEvents(body: ReadableStream<Uint8Array>, handlers: StreamHandlers): Promise<void> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let rest = ''
  for (;;) {
    const { done, value } = await reader.read()
    // A piece can end inside a character; the decoder holds its bytes back until the next piece,
    // and gives out what is left at the end.
    const blocks = (rest + decoder.decode(value, { stream: !done })).split(/\r?\n\r?\n/)
    // The last block may be unfinished: `a\n\nb` yields `a` now, while `b` waits for more. At the
    // end of the stream it is parsed as it is.
    rest = done ? '' : blocks.pop()!
    for (const block of blocks) parseStreamBlock(block, handlers)
    if (done) return
  }
}

/**
 * Joins several `data:` lines with line breaks and takes off one space after the colon at most. A
 * block without data, such as a ping, calls nothing.
 */
export function parseStreamBlock(block: string, { onEvent }: StreamHandlers): void {
  let name = 'message'
  const data: string[] = []
  for (const line of block.split(/\r?\n/)) {
    if (line.startsWith('event:')) name = line.slice('event:'.length).trim()
    else if (line.startsWith('data:')) data.push(line.replace(/^data: ?/, ''))
  }
  if (data.length) onEvent(name, parsedOrText(data.join('\n')))
}

/**
 * Text that isn't JSON is passed on unchanged, so handlers can get a string as payload.
 */
function parsedOrText(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
