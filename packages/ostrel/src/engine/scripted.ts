// A client against a service that answers by script, with a clock that only the test moves.
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, beforeEach, vi } from 'vitest'
import type {
  ImHttpRequest,
  ImPlatformAdapter,
  ImRequestHandle,
  ImSocketHandlers,
  ImUploadRequest,
} from './browser'
import { ImClient, type ImClientEvents } from './client'
import type { ImClientConfig, ImSession } from './config'
import { IndexedDbStorage } from './database'
import { OstrelError } from './errors'
import type { ImFrame } from './frames'
import { withManagers } from './index'
import type { PlainObject } from './values'

/**
 * `request` cuts '/api/' out of the path name, so scripts are keyed by what follows it, such as
 * 'app/group/lifecycle/sync'.
 */
const API = 'https://im.example/api/'
export const ME = '5'
export const PEER = '7'
export const CHAT = 'si_5_7'

export interface ScriptedRequest {
  method: string
  path: string
  query: Record<string, string>
  body: PlainObject
  token: string
}

/** An answer with a status of its own; everything else becomes the `data` of a successful envelope. */
export class Answer {
  constructor(
    readonly status: number,
    readonly body: unknown,
  ) {}
}

/**
 * The result is awaited, so a script may also return a promise. Returning nothing gives `data:
 * null`, and throwing makes the request itself fail, as if no answer had come.
 */
type Script = (request: ScriptedRequest) => unknown

/**
 * Copied into each `Scripted`, so a test can replace entries of its `script` without changing what
 * the next test gets.
 */
const answers: Record<string, Script> = {
  'app/im/session/websocket-ticket': () => ({ ticket: 'a'.repeat(43), expires_at: Number.MAX_SAFE_INTEGER }),
  'chat/conversation/cloud/cursor-list': () => [],
  'app/group/lifecycle/sync': () => ({ items: [] }),
}

export class Scripted implements ImPlatformAdapter {
  readonly environment = { runtime: 'web', framework: 'test', os: '' }
  readonly media = null as never
  /**
   * In milliseconds. Both `now()` and the storage read it afresh on each call, so they agree after
   * every step.
   */
  time = 1_800_000_000_000
  readonly script: Record<string, Script> = { ...answers }
  readonly requests: ScriptedRequest[] = []
  readonly sockets: ScriptedSocket[] = []
  /** What the service sends back for a frame; by default it answers logins and heartbeats. */
  reply: (frame: ImFrame) => PlainObject | undefined = ({ op, fp }) => {
    if (op === 'login') return { op: 'login.ok', d: { code: 0 } }
    if (op === 'ping') return { op: 'pong' }
    // The acknowledgement repeats the `fp` of the frame it answers. Other ops get undefined, and
    // then `send` brings nothing back.
    return op === 'msg' ? { op: 'ack', fp } : undefined
  }
  resume: () => void = () => {}
  /**
   * Clients made by `newClient` on the same service share this factory, so a second one can find
   * what the first has stored.
   */
  readonly databases = new IDBFactory()
  readonly events: [keyof ImClientEvents, unknown][] = []
  tokens = 0
  /**
   * Field initialisers run from top to bottom, so this one has to stay below `databases`, which
   * `newClient` hands over at once.
   */
  readonly client = this.newClient()

  newClient(config: Partial<ImClientConfig> = {}) {
    const storage = new IndexedDbStorage(this.databases, 15_000, () => this.time, null as never)
    const settings = {
      apiBaseUrl: API,
      websocketUrl: 'wss://im.example/ws',
      storageNamespace: 'test',
      // Each renewal gives a new token, so the `token` of a noted request tells which login it was
      // sent under. `config` is spread afterwards and can replace this.
      refreshSession: () => this.session(),
      ...config,
    }
    const client = withManagers(new ImClient(settings, this, storage))
    for (const event of [
      'runtimeError',
      'connectionState',
      'incomingMessage',
      'syncState',
      'messageChanged',
    ] as const) {
      // Later clients write into the same list, so `payloads` mixes the events of several clients
      // in the order they came.
      client.on(event, (payload) => this.events.push([event, payload]))
    }
    return client
  }

  /** A login with a new token. */
  session(more: Partial<ImSession> = {}): ImSession {
    return { userId: ME, accessToken: `token-${++this.tokens}`, deviceCode: 'tab', platform: 'web', ...more }
  }

  /**
   * The default is evaluated on each call, so connecting twice without an argument uses `token-1`
   * and then `token-2`, if nothing else has asked for a session.
   */
  async connect(session = this.session()): Promise<void> {
    const connected = this.client.connect(session)
    // A refusal may come while `settled()` is still running, when nobody awaits `connected` yet,
    // and would be reported as unhandled. The caller still gets it from the returned promise.
    connected.catch(() => {})
    await settled()
    return connected
  }

  payloads<E extends keyof ImClientEvents>(event: E): ImClientEvents[E][] {
    return this.events.filter(([name]) => name === event).map(([, payload]) => payload as ImClientEvents[E])
  }

  requestsTo(path: string): ScriptedRequest[] {
    return this.requests.filter((request) => request.path === path)
  }

  get socketNow(): ScriptedSocket {
    return this.sockets.at(-1)!
  }

  /** Lets time pass, with everything that is due in it. */
  async pass(milliseconds: number): Promise<void> {
    // Goes in whole steps of 250, so `pass(1000)` takes four and `pass(300)` moves the clock by
    // 500. What one step sets off can finish before the next begins.
    for (let passed = 0; passed < milliseconds; passed += 250) {
      // The clock moves before the timers fire, so a tick already sees the new time.
      this.time += 250
      vi.advanceTimersByTime(250)
      await settled()
    }
  }

  now(): number {
    return this.time
  }

  randomId(): string {
    // Made from counts, so a test can predict it: `random-2-1` after two requests and one socket.
    // It repeats until either count changes.
    return `random-${this.requests.length}-${this.sockets.length}`
  }

  request({ method, url, headers, body }: ImHttpRequest): ImRequestHandle {
    const { pathname, searchParams } = new URL(url)
    const request: ScriptedRequest = {
      method,
      path: pathname.replace('/api/', ''),
      query: Object.fromEntries(searchParams),
      body: body ? JSON.parse(body) : {},
      token: headers.Authorization.replace('Bearer ', ''),
    }
    // Noted before the script runs, so requests that fail or are cancelled are found here too.
    this.requests.push(request)
    const answer = async () => {
      const data = await this.script[request.path]?.(request)
      // `[]` becomes `{ code: 200, data: [] }`. Undefined is turned into null because
      // `JSON.stringify` would leave `data` out altogether.
      const { status, body } =
        data instanceof Answer ? data : new Answer(200, { code: 200, data: data === undefined ? null : data })
      // A string goes out unchanged, so an `Answer` can also carry text that isn't JSON.
      return { status, body: typeof body === 'string' ? body : JSON.stringify(body) }
    }
    // The script is called before this returns. Cancelling only decides what the caller sees; it
    // doesn't stop the script.
    return cancellable(answer())
  }

  upload({ progress, file, ...request }: ImUploadRequest): ImRequestHandle {
    // Reports the whole size at once, before the request is made. The file itself isn't among what
    // `requests` notes.
    progress(file.size, file.size)
    return this.request(request)
  }

  socket(_url: string, protocols: string[], handlers: ImSocketHandlers): ScriptedSocket {
    const socket = new ScriptedSocket(this, protocols, handlers)
    this.sockets.push(socket)
    // Opening waits for a microtask, so the caller holds the socket before `open` is called. The
    // socket may have been closed by then, hence the check.
    queueMicrotask(() => socket.isOpen && handlers.open())
    return socket
  }

  observeLifecycle(onResume: () => void): () => void {
    // The last client to observe is the one that `resume` reaches.
    this.resume = onResume
    return () => {}
  }
}

/** That of the running test. */
export let service: Scripted

/** Gives each test of the calling file a service of its own. */
export function scriptEachTest(): void {
  beforeEach(() => {
    // `setImmediate` has to stay real, or `settled` would never return. The faking comes before
    // the client is built, so that an interval it sets is a fake one.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    service = new Scripted()
  })
  afterEach(async () => {
    // Disposed of while the timers are still fake, so that clearing an interval reaches the fake
    // one that was set.
    await service.client.dispose()
    vi.useRealTimers()
  })
}

/**
 * Both ends of one line: the client uses `send` and `close`, while the test plays the service with
 * `bring` and `break`. `sent` keeps the client's frames in order.
 */
export class ScriptedSocket {
  isOpen = true
  readonly sent: ImFrame[] = []

  constructor(
    private readonly service: Scripted,
    readonly protocols: string[],
    private readonly handlers: ImSocketHandlers,
  ) {}

  send(text: string): void {
    const frame = JSON.parse(text) as ImFrame
    this.sent.push(frame)
    const reply = this.service.reply(frame)
    if (reply) queueMicrotask(() => this.bring(reply))
  }

  /** A frame of the service arrives; text arrives as it is. */
  bring(frame: PlainObject | string): void {
    // The given frame is spread last, so its fields win over the defaults: a frame from
    // `chatFrame` keeps its own `f` of '7'. After `close`, frames are dropped.
    const text =
      typeof frame === 'string' ? frame : JSON.stringify({ v: 2, f: '0', t: ME, tk: 'user', d: {}, ...frame })
    if (this.isOpen) this.handlers.message(text)
  }

  /** The line breaks. */
  break(): void {
    // Only tells the client; `isOpen` stays true until `close` is called.
    if (this.isOpen) this.handlers.close()
  }

  close(): void {
    this.isOpen = false
  }

  framesOf(op: string): ImFrame[] {
    return this.sent.filter((frame) => frame.op === op)
  }
}

/** The request that gets this answer unless it is cancelled before. */
export function cancellable(answering: ImRequestHandle['promise']): ImRequestHandle {
  // The promise below runs its function at once, so the real `cancel` is in place before it is
  // returned.
  let cancel = () => {}
  const cancelled = new Promise<never>((_, reject) => {
    cancel = () => reject(new OstrelError('request_cancelled', undefined, true))
  })
  cancelled.catch(() => {})
  return { promise: Promise.race([answering, cancelled]), cancel }
}

/** All that can happen without time passing has happened. */
export async function settled(): Promise<void> {
  // Each turn lets pending callbacks and the promises that hang on them run. A chain that needs
  // more than 100 turns isn't finished afterwards.
  for (let turn = 0; turn < 100; turn++) await new Promise(setImmediate)
}

/**
 * `chatFrame(3)` is message `peer-3` with 'text 3', so the same `seq` gives the same id again.
 * `more` replaces whole fields: a `d` in it isn't merged with this one.
 */
export function chatFrame(seq: number, text = `text ${seq}`, more: PlainObject = {}): PlainObject {
  const id = `peer-${seq}`
  return {
    op: 'msg',
    f: PEER,
    fp: id,
    cid: id,
    seq,
    sm: seq,
    qos: true,
    d: { type: 'txt', content: { text } },
    ...more,
  }
}

/**
 * Here `content` is JSON text, while in the `d` of a frame it is an object.
 */
export function newMessage(id: string, more: PlainObject = {}) {
  return {
    conversationId: CHAT,
    clientMsgId: id,
    receiverId: PEER,
    contentType: 'txt',
    content: JSON.stringify({ text: id }),
    ...more,
  }
}
