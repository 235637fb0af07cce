/*
 * Tests the browser adapter against a local HTTP server whose path decides the answer: `/slow`
 * gets none, `/moved` a redirect and `/broken` a 503. The server records what reaches it in
 * `received`, which is emptied before each test. Node's own fetch serves the plain requests; where
 * a test needs XMLHttpRequest, a document or a WebSocket, globals are stubbed and taken away again
 * after it.
 */
import { Window } from 'happy-dom'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { BrowserAdapter, type ImNetworkContext } from './browser'

let server: Server
let base: string
let received: { request: IncomingMessage; body: string }[]

beforeAll(async () => {
  server = createServer(async (request, response) => {
    response.setHeader('access-control-allow-origin', '*')
    response.setHeader('access-control-allow-headers', 'x-own, x-host, content-type')
    // Preflights are answered before anything is recorded, so `received` holds the requests
    // proper.
    if (request.method === 'OPTIONS') return response.end()
    let body = ''
    for await (const piece of request) body += piece
    received.push({ request, body })
    // The request is recorded and then left open, so a test can wait for its arrival and cancel it
    // while it hangs.
    if (request.url === '/slow') return
    if (request.url === '/moved') response.writeHead(302, { location: '/' })
    if (request.url === '/broken') response.statusCode = 503
    response.end('answer')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  // `close` waits for open connections to end, and those of `/slow` may still be open.
  server.closeAllConnections()
  server.close()
})
beforeEach(() => {
  received = []
})
afterEach(() => vi.unstubAllGlobals())

/** What Node lacks of a browser. */
function openPage(): void {
  const page = new Window({ url: base })
  const { XMLHttpRequest, FormData, Blob, File, Event, document } = page
  for (const [name, value] of Object.entries({
    XMLHttpRequest,
    FormData,
    Blob,
    File,
    Event,
    document,
    window: page,
  })) {
    vi.stubGlobal(name, value)
  }
}

const withHeader: ImNetworkContext = (_url, kind) => ({ headers: { 'x-host': kind, 'x-own': 'host' } })

describe('a request', () => {
  const send = (path: string, adapter = new BrowserAdapter(), timeoutMs = 5_000) =>
    adapter.request({
      method: 'POST',
      url: base + path,
      headers: { 'x-own': 'client' },
      body: '{}',
      timeoutMs,
    })

  it('answers status and text, also of an HTTP failure, with what the host adds', async () => {
    // A 503 resolves like any other answer, as judging the status is left to the caller. Both
    // sides set `x-own`, and the server has to see the host's value.
    expect(await send('/broken', new BrowserAdapter(withHeader)).promise).toEqual({
      status: 503,
      body: 'answer',
    })
    expect(received[0]).toMatchObject({
      body: '{}',
      request: { headers: { 'x-host': 'http', 'x-own': 'host' } },
    })
  })

  it('that takes too long or is cancelled says so', async () => {
    const failure = { code: 'request_cancelled', recoverable: true }
    // Passing `undefined` picks the default adapter, so that the timeout can be cut to 30 ms.
    // Timeout and `cancel` are expected to give the same failure.
    await expect(send('/slow', undefined, 30).promise).rejects.toMatchObject(failure)
    const cancelled = send('/slow')
    cancelled.cancel()
    await expect(cancelled.promise).rejects.toMatchObject(failure)
  })

  it('follows no redirect', async () => {
    // The server would answer `/` as well, so a followed redirect would show up as a second
    // recorded path.
    await expect(send('/moved').promise).rejects.toMatchObject({
      code: 'network_unavailable',
      recoverable: true,
    })
    // The request that the test before has cancelled may still arrive.
    expect(received.map(({ request }) => request.url).filter((url) => url !== '/slow')).toEqual(['/moved'])
  })
})

describe.each([
  ['of its own', undefined],
  ['of a host', withHeader],
])('an upload over a network %s', (_, context) => {
  beforeEach(() => {
    // Without a context the adapter uploads through XMLHttpRequest, which Node doesn't have. With
    // one it uses fetch, and no page is needed.
    if (!context) openPage()
  })

  // The odd capitals of `content-TYPE` check that the header is dropped however it is written. If
  // it were sent, the server would see JSON instead of a multipart type with its boundary.
  const upload = (path: string, data: Blob, progress = vi.fn()) =>
    new BrowserAdapter(context).upload({
      method: 'POST',
      url: base + path,
      headers: { 'content-TYPE': 'application/json', 'x-own': 'client' },
      file: { name: '报表.txt', size: data.size, data },
      timeoutMs: 5_000,
      progress,
    })

  it('sends the file as a form that the server can read', async () => {
    expect(await upload('/', new File(['hello'], '报表.txt')).promise).toEqual({
      status: 200,
      body: 'answer',
    })
    const { body, request } = received[0]
    expect(request.headers['content-type']).toMatch(/^multipart\/form-data; *boundary=/)
    expect(body).toContain('name="file"; filename="报表.txt"')
    expect(body).toContain('hello')
  })

  it('refuses what is no file, and can be cancelled', async () => {
    // The file is checked while the form is being built, before anything is sent, so the server
    // must not have heard of it.
    await expect(upload('/', { size: 1 } as Blob).promise).rejects.toThrow('invalid_attachment')
    expect(received).toHaveLength(0)
    const slow = upload('/slow', new Blob(['hello']))
    // Cancelling before the request has arrived would test a different case, so the test waits
    // until the server has recorded it.
    await vi.waitFor(() => expect(received).toHaveLength(1))
    slow.cancel()
    await expect(slow.promise).rejects.toThrow('request_cancelled')
  })
})

describe('a socket', () => {
  // Stands in for the browser's WebSocket. It never opens by itself: the test sets `readyState`
  // and calls the handlers through `last`, the instance that the adapter made. `close` calls
  // `onclose` at once, so a handler that is still attached would be heard.
  class FakeSocket {
    static readonly OPEN = 1
    static last: FakeSocket
    readyState = 0
    sent: string[] = []
    onopen?: (() => void) | null
    onclose?: (() => void) | null
    onerror?: (() => void) | null
    onmessage?: ((event: { data: unknown }) => void) | null
    constructor(
      readonly url: string,
      readonly protocols: string[],
    ) {
      FakeSocket.last = this
    }
    send(text: string) {
      this.sent.push(text)
    }
    close() {
      this.onclose?.()
    }
  }

  it('hands on texts, counts binary data as a fault, and is silent once closed', () => {
    vi.stubGlobal('WebSocket', FakeSocket)
    const handlers = { open: vi.fn(), close: vi.fn(), error: vi.fn(), message: vi.fn() }
    const socket = new BrowserAdapter().socket('wss://im.example', ['chat'], handlers)
    const { last } = FakeSocket
    // `readyState` is still 0 here, and sending has to fail instead of losing the text.
    expect(() => socket.send('early')).toThrow('not_connected')
    last.readyState = FakeSocket.OPEN
    socket.send('text')
    expect(last.sent).toEqual(['text'])
    last.onmessage?.({ data: 'hello' })
    last.onmessage?.({ data: new ArrayBuffer(1) })
    expect(handlers.message.mock.calls).toEqual([['hello']])
    expect(handlers.error).toHaveBeenCalledOnce()
    socket.close()
    expect(handlers.close).not.toHaveBeenCalled()
  })
})

it('tells when the page comes back and when it goes, until it is told to stop', () => {
  openPage()
  const resume = vi.fn()
  const pause = vi.fn()
  const stop = new BrowserAdapter().observeLifecycle(resume, pause)
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  // One round resumes twice, by `online` and by becoming visible, and pauses twice, by being
  // hidden and by `pagehide`. The round after `stop` must add nothing; otherwise the counts would
  // be 4 and 4 instead of 2 and 2.
  const fire = () => {
    window.dispatchEvent(new Event('online'))
    visibility.mockReturnValue('hidden')
    document.dispatchEvent(new Event('visibilitychange'))
    visibility.mockReturnValue('visible')
    document.dispatchEvent(new Event('visibilitychange'))
    window.dispatchEvent(new Event('pagehide'))
  }
  fire()
  stop()
  fire()
  expect([resume.mock.calls.length, pause.mock.calls.length]).toEqual([2, 2])
})

it('makes ids of 32 hexadecimal digits', () => {
  const adapter = new BrowserAdapter()
  expect(adapter.randomId()).toMatch(/^[0-9a-f]{32}$/)
  expect(adapter.randomId()).not.toBe(adapter.randomId())
})
