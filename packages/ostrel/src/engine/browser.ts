/*
 * Gives the client what it needs of a browser: requests, uploads, sockets, media, time, ids and
 * lifecycle events. Requests, and uploads for a host with a network context, run through
 * `cancellable`, which ties one abort signal to both `cancel` and the timeout and turns failures
 * into `OstrelError`. Uploads without a context go through XMLHttpRequest. The context is asked
 * before each fetch and can add headers and credentials; every fetch here refuses redirects.
 */
import type { ImAttachmentFile } from './config'
import { check, OstrelError } from './errors'
import { BrowserMediaResolver } from './media'

export interface ImHttpAnswer {
  status: number
  body: string
}

/** A request under way. */
export interface ImRequestHandle {
  promise: Promise<ImHttpAnswer>
  /**
   * Makes a pending `promise` reject with `request_cancelled`; once it has settled, this changes
   * nothing.
   */
  cancel(): void
}

export interface ImHttpRequest {
  method: string
  url: string
  headers: Record<string, string>
  body?: string | null
  /**
   * Covers the whole exchange, including the wait for the network context and the reading of the
   * body.
   */
  timeoutMs: number
}

export interface ImUploadRequest {
  method: string
  url: string
  headers: Record<string, string>
  file: ImAttachmentFile
  timeoutMs: number
  /**
   * Counts bytes. XMLHttpRequest measures the whole form, so its total can be somewhat larger than
   * the file.
   */
  progress(sent: number, total: number): void
}

export interface ImSocketHandlers {
  open(): void
  close(): void
  error(): void
  /**
   * Gets text only; binary data is reported through `error`.
   */
  message(text: string): void
}

export interface ImSocket {
  send(text: string): void
  /** Detaches the handlers first: closing never reports back. */
  close(): void
}

/** All that the client needs of the platform it runs on. */
export interface ImPlatformAdapter {
  readonly environment: { runtime: string; framework: string; os: string }
  readonly media: BrowserMediaResolver
  now(): number
  randomId(): string
  request(request: ImHttpRequest): ImRequestHandle
  upload(request: ImUploadRequest): ImRequestHandle
  socket(url: string, protocols: string[], handlers: ImSocketHandlers): ImSocket
  /** Returns a function that stops observing. */
  observeLifecycle(onResume: () => void, onPause: () => void): () => void
}

export interface ImNetworkAccess {
  /** Added to the request's own headers, and winning over them. */
  headers?: Record<string, string>
  /**
   * Without it `omit` applies, so cookies are sent only when the host asks for them.
   */
  credentials?: RequestCredentials
}

/** Asked before each network access, where a host has to add something of its own. */
export type ImNetworkContext = (
  url: string,
  kind: 'http' | 'upload' | 'media',
) => ImNetworkAccess | null | undefined | Promise<ImNetworkAccess | null | undefined>

const MEDIA_MEMORY_LIMIT = 256

export class BrowserAdapter implements ImPlatformAdapter {
  readonly environment = {
    runtime: 'web',
    framework: 'ostrel-web',
    os: globalThis.navigator?.platform ?? '',
  }
  /**
   * The callback reads `networkContext` when it fetches, not when this field is set, so it doesn't
   * matter which of the two is initialised first.
   */
  readonly media = new BrowserMediaResolver(MEDIA_MEMORY_LIMIT, async (url, init) => {
    const { headers, credentials = 'omit' } = (await this.networkContext?.(url, 'media')) ?? {}
    return fetch(url, { ...init, headers, credentials, redirect: 'error' })
  })

  constructor(private readonly networkContext?: ImNetworkContext) {}

  now(): number {
    return Date.now()
  }

  /**
   * Writes 16 random bytes as two hexadecimal digits each. Byte 10 is padded to `0a`; without the
   * padding the length would vary.
   */
  randomId(): string {
    const bytes = crypto.getRandomValues(new Uint8Array(16))
    return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  }

  request({ method, url, headers, body, timeoutMs }: ImHttpRequest): ImRequestHandle {
    return cancellable(timeoutMs, 'network_unavailable', async (signal) => {
      const access = await this.networkContext?.(url, 'http')
      // The later spread wins: `x-own: client` from the client and `x-own: host` from the host
      // send `host`.
      return send(url, access, { method, headers: { ...headers, ...access?.headers }, body, signal })
    })
  }

  /**
   * Without a context the upload starts before this call returns and reports its progress as it
   * goes. A context may answer later, so it is awaited inside `cancellable`; fetch tells nothing
   * of what has been sent, so progress is then reported twice, as 0 and as the full size.
   */
  upload(request: ImUploadRequest): ImRequestHandle {
    if (!this.networkContext) return uploadWithProgress(request)
    const { method, url, headers, file, timeoutMs, progress } = request
    return cancellable(timeoutMs, 'upload_failed', async (signal) => {
      const access = await this.networkContext?.(url, 'upload')
      // Built before the first progress report, so a file that isn't a Blob fails without having
      // reported any.
      const body = formOf(file)
      progress(0, file.size)
      const answer = await send(url, access, {
        method,
        headers: withoutContentType({ ...headers, ...access?.headers }),
        body,
        signal,
      })
      progress(file.size, file.size)
      return answer
    })
  }

  socket(url: string, protocols: string[], handlers: ImSocketHandlers): ImSocket {
    const socket = new WebSocket(url, protocols)
    socket.onopen = () => handlers.open()
    socket.onclose = () => handlers.close()
    socket.onerror = () => handlers.error()
    socket.onmessage = ({ data }: MessageEvent<unknown>) => {
      if (typeof data === 'string') handlers.message(data)
      else handlers.error()
    }
    return {
      send(text) {
        // A browser's socket throws when it is still connecting but silently drops text once it is
        // closing. The check turns both into `not_connected`.
        check(socket.readyState === WebSocket.OPEN, 'not_connected')
        socket.send(text)
      },
      close() {
        socket.onopen = socket.onclose = socket.onerror = socket.onmessage = null
        socket.close()
      },
    }
  }

  observeLifecycle(onResume: () => void, onPause: () => void): () => void {
    // Coming online and becoming visible both resume, being hidden and leaving the page both
    // pause. The callbacks can therefore be called twice in a row and have to bear it.
    const onVisibility = () => (document.visibilityState === 'visible' ? onResume() : onPause())
    window.addEventListener('online', onResume)
    window.addEventListener('pagehide', onPause)
    document.addEventListener('visibilitychange', onVisibility)
    return () => {
      window.removeEventListener('online', onResume)
      window.removeEventListener('pagehide', onPause)
      document.removeEventListener('visibilitychange', onVisibility)
    }
  }
}

/** Runs a request that ends when it is cancelled or takes too long. */
function cancellable(
  timeoutMs: number,
  failureCode: string,
  run: (signal: AbortSignal) => Promise<ImHttpAnswer>,
): ImRequestHandle {
  // One controller serves the timer and `cancel`, which is why a timeout is reported as
  // `request_cancelled` too.
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(), timeoutMs)
  const promise = run(controller.signal)
    .catch((failure: unknown) => {
      // Failures that already have a code, such as `invalid_attachment`, pass unchanged. Fetch
      // rejects for an abort and for a lost network alike, so the signal decides between the two
      // codes.
      if (failure instanceof OstrelError) throw failure
      throw new OstrelError(controller.signal.aborted ? 'request_cancelled' : failureCode, undefined, true)
    })
    .finally(() => clearTimeout(timer))
  return { promise, cancel: () => controller.abort() }
}

async function send(
  url: string,
  access: ImNetworkAccess | null | undefined,
  init: RequestInit,
): Promise<ImHttpAnswer> {
  // An HTTP failure is no error here: a 503 is answered with its status and body. With `redirect:
  // 'error'` fetch rejects instead of following.
  const response = await fetch(url, {
    ...init,
    credentials: access?.credentials ?? 'omit',
    redirect: 'error',
  })
  return { status: response.status, body: await response.text() }
}

/** The older request object is the only one that tells how much of an upload has been sent. */
function uploadWithProgress({
  method,
  url,
  headers,
  file,
  timeoutMs,
  progress,
}: ImUploadRequest): ImRequestHandle {
  const request = new XMLHttpRequest()
  const promise = new Promise<ImHttpAnswer>((resolve, reject) => {
    const fail = () => reject(new OstrelError('upload_failed', undefined, true))
    // Thrown inside the promise's executor, `invalid_attachment` becomes a rejection; outside it,
    // the caller of `upload` would get an exception instead of a handle.
    const body = formOf(file)
    request.open(method, url)
    request.timeout = timeoutMs
    for (const [name, value] of Object.entries(withoutContentType(headers)))
      request.setRequestHeader(name, value)
    // `onload` comes for any HTTP status, as the answer of `send` does.
    request.onload = () => resolve({ status: request.status, body: request.responseText })
    request.onerror = request.ontimeout = fail
    request.onabort = () => reject(new OstrelError('request_cancelled'))
    request.upload.onprogress = ({ loaded, lengthComputable, total }) =>
      progress(loaded, lengthComputable ? total : file.size)
    request.send(body)
  })
  return { promise, cancel: () => request.abort() }
}

function formOf({ data, name }: ImAttachmentFile): FormData {
  check(data instanceof Blob, 'invalid_attachment')
  const form = new FormData()
  form.append('file', data, name)
  return form
}

/** The form's own content type names its boundary; any other would make the upload unreadable. */
function withoutContentType(headers: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-type'))
}
