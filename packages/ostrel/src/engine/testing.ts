// Real clients for tests: each has a browser of its own, and they talk through the demo server's chat service.
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import Fastify, { type FastifyInstance } from 'fastify'
import { expect, vi } from 'vitest'
import { WebSocket as NodeWebSocket } from 'ws'
import { chatService, type ChatService } from '../../../../demo-server/chat/index'
import { BrowserAdapter, type ImHttpRequest, type ImRequestHandle, type ImSocketHandlers } from './browser'
import { ImClient } from './client'
import { singleConversationId } from './config'
import { IndexedDbStorage } from './database'
import { OstrelError } from './errors'
import { withManagers, type ImWebClient } from './index'
import type { ImMessage } from './recordTypes'

/** Browsers don't mind a socket that is closed before it has opened; Node's would end the process. */
class QuietWebSocket extends NodeWebSocket {
  constructor(url: string, protocols: string[]) {
    super(url, protocols)
    this.on('error', () => {})
  }
}
globalThis.WebSocket = QuietWebSocket as unknown as typeof WebSocket

// The machine may be busy with other tests at the same time.
vi.setConfig({ testTimeout: 30_000 })

/** How much faster than the real time the tests' time passes: waits of seconds then take a moment. */
const SPEED = 10

/** The service, and the time that it shares with all clients. */
export class TestChat {
  service: ChatService
  private app: FastifyInstance | undefined
  private port = 0
  private readonly started = Date.now()
  private skipped = 0
  private readonly tabs: TestTab[] = []

  constructor() {
    this.service = this.createService()
  }

  readonly now = (): number => this.started + Math.round((Date.now() - this.started) * SPEED) + this.skipped

  private createService(state?: ChatService['state']): ChatService {
    return chatService({ state, empty: true, answerMs: 0, resendMs: 100, now: this.now })
  }

  get address(): string {
    return `http://127.0.0.1:${this.port}/im`
  }

  async start(): Promise<void> {
    this.app = Fastify({ forceCloseConnections: true })
    await this.app.register(this.service.plugin, { prefix: '/im' })
    const address = await this.app.listen({ port: this.port, host: '127.0.0.1' })
    this.port = Number(new URL(address).port)
  }

  async stop(): Promise<void> {
    await this.app?.close()
  }

  /** A new service that remembers what the old one knew. */
  async restart(): Promise<void> {
    this.service = this.createService(this.service.state)
    await this.start()
  }

  skip(milliseconds: number): void {
    this.skipped += milliseconds
  }

  newTab(browser: TestBrowser, takeOver = false): TestTab {
    const tab = new TestTab(this, browser, takeOver)
    this.tabs.push(tab)
    return tab
  }

  async end(): Promise<void> {
    await Promise.all(this.tabs.map((tab) => tab.close()))
    await this.stop()
  }
}

/** One person's browser: what its tabs share. */
export class TestBrowser {
  readonly databases = new IDBFactory()
  readonly locks: LockManager | undefined
  offline = false

  constructor(
    readonly personId: number,
    { hasLocks = true } = {},
  ) {
    this.locks = hasLocks ? lockManager() : undefined
  }
}

export class TestTab {
  readonly client: ImWebClient
  readonly failures: string[] = []
  private readonly storage: IndexedDbStorage
  private readonly adapter: TestAdapter

  constructor(
    private readonly chat: TestChat,
    readonly browser: TestBrowser,
    takeOver: boolean,
  ) {
    const { databases, locks } = browser
    this.adapter = new TestAdapter(chat, browser)
    this.storage = new IndexedDbStorage(databases, 15_000, chat.now, locks ?? (null as never), takeOver)
    const { apiBaseUrl, websocketUrl, storageNamespace } = this.signIn()
    const config = {
      apiBaseUrl,
      websocketUrl,
      storageNamespace,
      refreshSession: async () => this.signIn().session,
    }
    this.client = withManagers(new ImClient(config, this.adapter, this.storage))
    this.client.on('runtimeError', ({ code }) => this.failures.push(code))
  }

  private signIn() {
    return this.chat.service.createSession(this.browser.personId, this.chat.address)
  }

  get userId(): string {
    return this.signIn().session.userId
  }

  async open(): Promise<this> {
    await this.client.connect(this.signIn().session)
    return this
  }

  /** The tab stops in the middle of whatever it does; the browser gives back its locks and connections. */
  kill(): void {
    this.freeze()
    this.adapter.isGone = true
    this.storage.database?.close()
    void this.storage.releaseLock?.()
    this.chat.service.cutConnections(this.userId)
  }

  private freeze(): void {
    clearInterval(this.client['timer'])
    clearInterval(this.storage.renew)
  }

  /** The machine sleeps: no timer runs and nothing is heard. */
  sleep(): void {
    this.freeze()
    this.adapter.fallAsleep()
  }

  wake(): void {
    this.storage.renew = setInterval(() => this.storage['renewLease'](), 500)
    this.client['startTimer']()
    this.adapter.wake()
    this.adapter.resume()
  }

  setOffline(offline: boolean): void {
    this.browser.offline = offline
    if (offline) this.chat.service.cutConnections(this.userId)
    else this.adapter.resume()
  }

  async close(): Promise<void> {
    if (!this.adapter.isGone) await this.client.dispose()
  }

  /** Writes to another person, or to a group by its id. */
  say(to: TestTab | string, text: string, more: Partial<ImMessage> = {}): Promise<ImMessage> {
    const target =
      typeof to === 'string'
        ? { conversationId: `g_${to}`, groupId: to }
        : { conversationId: singleConversationId(this.userId, to.userId), receiverId: to.userId }
    return this.client.messages.send({
      ...target,
      clientMsgId: `${this.browser.personId}: ${text}`,
      contentType: 'txt',
      content: JSON.stringify({ text }),
      ...more,
    })
  }

  /** The conversation with `other` as it is shown, oldest first: who said what, and where it stands. */
  async shown(other: TestTab): Promise<string[]> {
    const conversationId = singleConversationId(this.userId, other.userId)
    const messages = await this.client.messages.cachedPage(conversationId, 1000)
    return messages.map(({ seq, clientMsgId }) => `${seq} ${clientMsgId}`)
  }
}

class TestAdapter extends BrowserAdapter {
  isGone = false
  resume: () => void = () => {}
  private held: (() => void)[] | undefined

  constructor(
    private readonly chat: TestChat,
    private readonly browser: TestBrowser,
  ) {
    // With a context uploads go through fetch, which Node has.
    super(() => null)
  }

  fallAsleep(): void {
    this.held = []
  }

  wake(): void {
    const held = this.held ?? []
    this.held = undefined
    for (const event of held) event()
  }

  override now(): number {
    return this.chat.now()
  }

  override request(request: ImHttpRequest): ImRequestHandle {
    if (this.browser.offline || this.isGone) {
      return {
        promise: Promise.reject(new OstrelError('network_unavailable', undefined, true)),
        cancel: () => {},
      }
    }
    const { promise, cancel } = super.request(request)
    return { cancel, promise: promise.finally(() => new Promise<void>((resolve) => this.whenAwake(resolve))) }
  }

  override socket(url: string, protocols: string[], handlers: ImSocketHandlers) {
    return super.socket(url, protocols, {
      open: () => this.whenAwake(() => handlers.open()),
      close: () => this.whenAwake(() => handlers.close()),
      error: () => this.whenAwake(() => handlers.error()),
      message: (text) => this.whenAwake(() => handlers.message(text)),
    })
  }

  override observeLifecycle(onResume: () => void): () => void {
    this.resume = onResume
    return () => {}
  }

  private whenAwake(event: () => void): void {
    if (this.held) this.held.push(event)
    else if (!this.isGone) event()
  }
}

/** The browser's locks, as far as exclusive ones go that nobody waits for. */
function lockManager(): LockManager {
  let release: ((reason: Error) => void) | undefined
  return {
    async request(_name: string, { steal }: LockOptions, work: (lock: Lock | null) => Promise<unknown>) {
      if (release && !steal) return work(null)
      release?.(new DOMException('stolen', 'AbortError'))
      const stolen = new Promise<never>((_, reject) => (release = reject))
      const own = release
      try {
        return await Promise.race([work({ name: '', mode: 'exclusive' }), stolen])
      } finally {
        if (release === own) release = undefined
      }
    },
  } as unknown as LockManager
}

/** Waits until both show the same conversation with all that was said, and answers it. */
export async function agreed(a: TestTab, b: TestTab, said: string[]): Promise<string[]> {
  const expected = said.toSorted()
  await expect
    .poll(async () => (await Promise.all([a.shown(b), b.shown(a)])).map(withoutPlace), {
      timeout: 25000,
      interval: 50,
    })
    .toEqual([expected, expected])
  const [here, there] = await Promise.all([a.shown(b), b.shown(a)])
  expect(here).toEqual(there)
  return here
}

/** Only what is numbered has reached the service. */
const withoutPlace = (lines: string[]) =>
  lines
    .filter((line) => !line.startsWith('null'))
    .map((line) => line.replace(/^\d+ /, ''))
    .toSorted()
