import type { ImPlatformAdapter } from './browser'
import {
  checkSession,
  resolveConfig,
  sessionSnapshot,
  type ImClientConfig,
  type ImSession,
  type ImSessionSnapshot,
  type ResolvedImClientConfig,
} from './config'
import type { ImStorageDriver } from './database'
import { request } from './dispatcher'
import { check } from './errors'
import { Events, type ImClientEvents, type ImConnectionState } from './events'
import { deepCopy } from './json'
import type { BrowserMediaResolver } from './media'
import { newest } from './newest'
import { Session } from './session'
import type { PlainObject } from './values'

export type { ImClientEvents, ImConnectionState } from './events'

export interface ImCapabilities {
  runtime: string
  persistence: boolean
  localSearch: boolean
  attachments: boolean
  calls: boolean
  releaseReady: boolean
}

const TICK_MS = 250

/** A user's access to the messaging service, one session after another. */
export class ImClient {
  readonly config: ResolvedImClientConfig
  private readonly events = new Events()
  private readonly stopObserving: () => void
  private session: Session | undefined
  private timer: ReturnType<typeof setInterval> | undefined
  private disposed = false
  /** Sessions share one storage, which the first has to close before the next opens it. */
  private queue: Promise<unknown> = Promise.resolve()
  /** At each call of `connect` and `disconnect`: the last one decides. */
  private readonly begin = newest()
  private readonly underWay = new Set<Promise<unknown>>()

  constructor(
    config: ImClientConfig,
    readonly adapter: ImPlatformAdapter,
    readonly driver: ImStorageDriver,
  ) {
    this.config = resolveConfig(config)
    this.stopObserving = adapter.observeLifecycle(
      () => this.session?.resume(),
      () => {},
    )
    // What can neither be stored nor read must not look connected.
    driver.onLost = () => void this.disconnect().catch((failure) => this.events.report(failure))
  }

  get media(): BrowserMediaResolver {
    return this.adapter.media
  }

  getConnectionState(): ImConnectionState {
    return this.session?.connection.state ?? 'disconnected'
  }

  /** The service's date: this device's clock may be wrong. */
  now(): number {
    return this.session?.clock.serviceTime() ?? this.adapter.now()
  }

  getSessionSnapshot(): ImSessionSnapshot | null {
    return this.session ? deepCopy(sessionSnapshot(this.session.login.user)) : null
  }

  getCapabilities(): ImCapabilities {
    return {
      runtime: this.adapter.environment.runtime,
      persistence: this.driver.persistent,
      localSearch: true,
      attachments: true,
      calls: false,
      releaseReady: false,
    }
  }

  on<E extends keyof ImClientEvents>(event: E, listener: (payload: ImClientEvents[E]) => void): () => void {
    check(!this.disposed, 'disposed')
    return this.events.on(event, listener)
  }

  async request<T = unknown>(name: string, args: PlainObject = {}): Promise<T> {
    check(!this.disposed, 'disposed')
    if (name === 'getCapabilities') return this.getCapabilities() as T
    if (name === 'getConnectionState') return this.getConnectionState() as T
    if (name === 'getSessionSnapshot') return this.getSessionSnapshot() as T
    check(this.session, 'session_changed')
    return (await request(this.session, name, args)) as T
  }

  /** Something is under way that ends with the session and can't go on in another tab. */
  get isBusy(): boolean {
    return this.underWay.size > 0
  }

  /** Has `whenIdle` wait for the work. */
  keepBusy(work: Promise<unknown>): void {
    const ended: Promise<unknown> = work.catch(() => {}).then(() => this.underWay.delete(ended))
    this.underWay.add(ended)
  }

  async whenIdle(): Promise<void> {
    while (this.isBusy) await Promise.all(this.underWay)
  }

  /** Resolves with the first login of this session. A connection lost later comes back by itself. */
  async connect(user: ImSession): Promise<void> {
    check(!this.disposed, 'disposed')
    const accepted = checkSession(user)
    this.end()
    const isNewest = this.begin()
    const checkCurrent = () => check(isNewest(), 'session_changed')
    const { connection } = await this.inTurn(async () => {
      await this.close()
      checkCurrent()
      const { apiBaseUrl: service, storageNamespace: namespace } = this.config
      await this.driver.open({ service, namespace, userId: accepted.userId })
      // Whoever has called `connect` or `disconnect` meanwhile closes the storage again.
      checkCurrent()
      const session = new Session(accepted, this.events, this.config, this.adapter, this.driver)
      this.session = session
      this.startTimer()
      return session
    })
    void connection.connect()
    return connection.firstLogin.promise
  }

  disconnect(): Promise<void> {
    this.end()
    return this.inTurn(() => this.close())
  }

  async dispose(): Promise<void> {
    if (this.disposed) return
    try {
      await this.disconnect()
    } finally {
      this.disposed = true
      this.stopObserving()
      this.events.clear()
    }
  }

  private startTimer(): void {
    this.timer = setInterval(() => this.session?.tick(), TICK_MS)
  }

  private end(): void {
    this.begin()
    clearInterval(this.timer)
    this.session?.end()
    this.session = undefined
  }

  private async close(): Promise<void> {
    try {
      await this.driver.close()
    } finally {
      this.events.emit('connectionState', { state: 'disconnected', reconnectAttempt: 0 })
    }
  }

  private inTurn<T>(task: () => Promise<T>): Promise<T> {
    const turn = this.queue.then(task)
    this.queue = turn.catch(() => {})
    return turn
  }
}
