import type { ImPlatformAdapter, ImRequestHandle, ImSocket } from './browser'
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
import { check, OstrelError, toOstrelError } from './errors'
import {
  loginFrame,
  parseFrame,
  pingFrame,
  type ImFrame,
  type ImOutgoingFrame,
  type ImSignalFrame,
} from './frames'
import { http } from './http'
import { largest, smallInteger, add } from './integers'
import { copier, decode, deepCopy, encode } from './json'
import type { BrowserMediaResolver } from './media'
import { resendDue, restoreOutbound, type OutboundItem } from './outbound'
import type { ImMutationEvent } from './pages'
import { deferred, type Deferred } from './promises'
import { receiveIncoming } from './receive'
import type { ImConversation, ImGroupLifecycle, ImMessage } from './records'
import { ImLocalStore } from './store'
import { flushDeletions, requestSync, syncLifecycles } from './sync'
import { isPlainObject, plainObject, type PlainObject } from './values'

export type ImConnectionState =
  | 'disconnected'
  | 'connecting'
  | 'reconnecting'
  | 'connected'
  /** Only `connect` with a new session leads out of it. */
  | 'authenticationRequired'

export interface ImClientEvents {
  /** Work in the background failed. `message` repeats the code. */
  runtimeError: { code: string; message: string; recoverable: boolean }
  connectionState: { state: ImConnectionState; reconnectAttempt: number }
  conversationsChanged: ImConversation[]
  /** Decimal text. */
  unreadCount: string
  messageChanged: ImMessage
  messagesChanged: { conversationId: string }
  messagesDeleted: { conversationId: string; clientMessageIds: string[] }
  conversationCleared: { conversationId: string }
  incomingMessage: ImMessage
  controlSignal: ImSignalFrame
  signal: ImSignalFrame
  groupLifecycle: ImGroupLifecycle
  contactsChanged: PlainObject[]
  groupsChanged: PlainObject[]
  profileChanged: ImSessionSnapshot
  uploadProgress: { clientTag: string; sent: number; total: number }
  syncState: { state: 'running' | 'completed' | 'failed'; errorCode?: string }
  mutationsApplied: ImMutationEvent[]
}

export interface ImCapabilities {
  runtime: string
  persistence: boolean
  localSearch: boolean
  attachments: boolean
  calls: boolean
  releaseReady: boolean
}

type SharedTask = 'syncing' | 'lifecycleSync' | 'deletionSync'
type Listener = (payload: never) => void

const TICK_MS = 250
const DELETION_CHECK_MS = 5_000
const REFRESH_RETRY_MS = 5_000
const SYNC_RETRY_MS = 5_000
const MAX_SYNC_RETRY_MS = 60_000
/** Late frames may still fill a gap by themselves. */
const GAP_PATIENCE_MS = 1_000
const SILENT_CODES: readonly string[] = ['session_changed', 'disposed', 'request_cancelled', 'storage_closed']

/**
 * One user's connection to the messaging service. All its work belongs to a session generation, the `epoch`: whoever
 * waits for something calls `guard` afterwards and so ends with the session. Times are milliseconds of the adapter's
 * clock, 0 for none; a single interval drives them all.
 */
export class ImClient {
  readonly config: ResolvedImClientConfig
  lifecycleRetry = 0
  session: ImSession | null = null
  store: ImLocalStore | undefined
  contactProfiles: PlainObject[] = []
  state: ImConnectionState = 'disconnected'
  epoch = 0
  /** Counts connection attempts, so that late answers and events of an older one are ignored. */
  connection = 0
  disposed = false
  /** The client wants to be connected. */
  active = false
  socket: ImSocket | undefined
  readonly lifecycle: () => void
  timer: ReturnType<typeof setInterval> | undefined
  tickBusy = false
  attempts = 0
  reconnectAt = 0
  deadline = 0
  lastPing = 0
  nextPing = 0
  refreshAt = 0
  refresh: Promise<void> | undefined
  syncing: Promise<void> | undefined
  deletionSync: Promise<void> | undefined
  lifecycleSync: Promise<void> | undefined
  connecting: Deferred<void> | undefined
  sessionQueue: Promise<unknown> = Promise.resolve()
  sendQueue: Promise<unknown> = Promise.resolve()
  waitingSends = 0
  /** Frames that wait for their turn; most of them are still to be read. */
  incoming: (string | ImFrame)[] = []
  receiving = false
  readonly requests = new Set<ImRequestHandle>()
  readonly pending = new Map<string, OutboundItem>()
  readonly listeners = new Map<string, Set<Listener>>()
  activeConversation = ''
  deletionCheck = 0
  /** The service has answered a message or signal since the last login. */
  hasDelivered = false
  /** False once the service is known to have heard of all of them. */
  hasPendingDeletions = true
  /** The token was renewed since the last login. */
  hasFreshToken = false
  /** Something happened at the service since the running synchronisation began. */
  syncRequested = false
  syncRetry = 0
  syncFailures = 0
  announcedAt = 0
  announcementDue = false
  private lastSendTime = '0'
  /** Counts the calls of `connect` and `disconnect`: the last one decides. */
  private intent = 0

  constructor(
    config: ImClientConfig,
    readonly adapter: ImPlatformAdapter,
    readonly driver: ImStorageDriver,
  ) {
    this.config = resolveConfig(config)
    this.lifecycle = adapter.observeLifecycle(
      () => this.resume(),
      () => {},
    )
    // What can neither be stored nor read must not look connected.
    driver.onLost = () => this.background(this.disconnect())
  }

  get media(): BrowserMediaResolver {
    return this.adapter.media
  }

  getConnectionState(): ImConnectionState {
    return this.state
  }

  getSessionSnapshot(): ImSessionSnapshot | null {
    return this.session && deepCopy(sessionSnapshot(this.session))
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
    const listeners = this.listeners.get(event) ?? new Set()
    this.listeners.set(event, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  async request<T = unknown>(name: string, args: PlainObject = {}): Promise<T> {
    check(!this.disposed, 'disposed')
    if (name === 'getCapabilities') return this.getCapabilities() as T
    if (name === 'getConnectionState') return this.getConnectionState() as T
    if (name === 'getSessionSnapshot') return this.getSessionSnapshot() as T
    return (await request(this, name, args)) as T
  }

  /** Resolves with the first login of this session. A connection lost later comes back by itself. */
  async connect(session: ImSession): Promise<void> {
    check(!this.disposed, 'disposed')
    const accepted = checkSession(session, this.adapter.now())
    const intent = ++this.intent
    this.invalidate()
    const login = deferred<void>()
    try {
      await this.inSessionQueue(() => this.open(accepted, intent, login))
    } catch (failure) {
      login.reject(failure)
      throw failure
    }
    return login.promise
  }

  disconnect(): Promise<void> {
    this.intent++
    this.invalidate()
    return this.inSessionQueue(() => this.stop())
  }

  async dispose(): Promise<void> {
    if (this.disposed) return
    try {
      await this.disconnect()
    } finally {
      this.disposed = true
      this.lifecycle()
      this.listeners.clear()
    }
  }

  /** Fails once the session of `epoch` is over, otherwise answers it. */
  guard(epoch: number): { session: ImSession; store: ImLocalStore } {
    const { session, store } = this
    check(!this.disposed, 'disposed')
    check(epoch === this.epoch && session && store, 'session_changed')
    return { session, store }
  }

  /** Waits for a step of work that belongs to the session of `epoch`. */
  async during<T>(epoch: number, work: Promise<T>): Promise<T> {
    try {
      return await work
    } finally {
      this.guard(epoch)
    }
  }

  /** Runs a long task at most once at a time; whoever asks meanwhile gets the running one. */
  shared(task: SharedTask, run: (epoch: number) => Promise<void>): Promise<void> {
    const running = this[task]
    if (running) return running
    const { epoch } = this
    const started = Promise.resolve()
      .then(() => {
        this.guard(epoch)
        return run(epoch)
      })
      .finally(() => {
        if (this[task] === started) this[task] = undefined
      })
    this[task] = started
    return started
  }

  emit<E extends keyof ImClientEvents>(event: E, payload: ImClientEvents[E]): void {
    const listeners = this.listeners.get(event)
    if (this.disposed || !listeners?.size) return
    const copy = copier(payload)
    // A copy: a listener may add or remove listeners.
    for (const listener of Array.from(listeners)) {
      try {
        ;(listener as (payload: ImClientEvents[E]) => void)(copy())
      } catch {
        // A broken listener must not keep the others from hearing it.
      }
    }
  }

  error(failure: unknown): void {
    const { code, recoverable } = toOstrelError(failure)
    if (!SILENT_CODES.includes(code)) this.emit('runtimeError', { code, message: code, recoverable })
  }

  background(task: Promise<unknown>): void {
    task.catch((failure) => this.error(failure))
  }

  setState(state: ImConnectionState): void {
    this.state = state
    this.emit('connectionState', { state, reconnectAttempt: this.attempts })
  }

  send(frame: ImOutgoingFrame): void {
    check(this.socket, 'not_connected')
    this.socket.send(encode(frame))
  }

  /** For frames that go again after the next login: a socket that takes nothing more counts as lost. */
  trySend(frame: ImOutgoingFrame): boolean {
    try {
      this.send(frame)
      return true
    } catch {
      this.lost()
      return false
    }
  }

  /** Messages leave in the order in which they were handed over. */
  inSendQueue<T>(task: () => Promise<T>): Promise<T> {
    const { epoch } = this
    this.waitingSends++
    const turn = this.sendQueue.then(() => {
      if (this.epoch === epoch) this.waitingSends--
      return task()
    })
    this.sendQueue = turn.catch(() => {})
    return turn
  }

  /** Now, but never the same time twice: the time keeps messages in order until the service has numbered them. */
  nextSendTime(): string {
    const now = String(Math.floor(this.adapter.now()))
    this.lastSendTime = largest(now, add(this.lastSendTime, '1'))
    return this.lastSendTime
  }

  /** A message seems to be missing: has the next ticks look for it. */
  scheduleSync(delay = GAP_PATIENCE_MS): void {
    const due = this.adapter.now() + delay
    this.syncRetry = this.syncRetry ? Math.min(this.syncRetry, due) : due
  }

  /** A failed synchronisation is tried again: nothing else may come along to start the next one. */
  retrySync(): void {
    this.scheduleSync(Math.min(SYNC_RETRY_MS * 2 ** this.syncFailures++, MAX_SYNC_RETRY_MS))
  }

  loggedIn(): void {
    const now = this.adapter.now()
    this.hasFreshToken = false
    this.attempts = 0
    this.deadline = 0
    this.lastPing = 0
    this.nextPing = now + this.config.heartbeatIntervalMs
    this.setState('connected')
    this.connecting?.resolve()
    this.connecting = undefined
  }

  /** A login that is refused although its token is new would be refused again and again. */
  loginRefused(): void {
    // The machine may have slept between the renewal and the login.
    const hasExpired = (this.session?.expiresAt ?? Infinity) <= this.adapter.now()
    if (this.hasFreshToken && !hasExpired) this.requireAuthentication()
    else this.background(this.authenticate())
  }

  /** Starts over after a loss, each time a little later. */
  lost(): void {
    if (!this.active || this.reconnectAt) return
    this.dropSocket()
    this.failConnect(new OstrelError('connection_unavailable', undefined, true))
    this.attempts++
    this.deadline = 0
    this.lastPing = 0
    const delay = Math.min(this.config.maxReconnectDelayMs, 1000 * 2 ** Math.min(this.attempts - 1, 8))
    this.reconnectAt = this.adapter.now() + delay * (0.8 + 0.4 * Math.random())
    this.setState('reconnecting')
  }

  /** Gets a new token; the socket logs in again with it. */
  authenticate(): Promise<void> {
    if (this.refresh) return this.refresh
    const { epoch } = this
    const refresh = this.renewSession(epoch).finally(() => {
      if (this.refresh === refresh) this.refresh = undefined
    })
    this.refresh = refresh
    refresh.then(
      () => {
        if (this.epoch === epoch && this.active) this.background(this.begin())
      },
      () => {},
    )
    return refresh
  }

  /** The end of a session that the service no longer accepts. */
  requireAuthentication(): void {
    const failure = new OstrelError('authentication_required')
    this.active = false
    this.dropSocket()
    this.cancelRequests()
    this.failConnect(failure)
    for (const { done } of this.pending.values()) done?.reject(failure)
    this.setState('authenticationRequired')
  }

  private resume(): void {
    if (!this.active) return
    if (this.state === 'connected') requestSync(this)
    else if (!this.deadline && !this.reconnectAt) this.background(this.begin())
  }

  private inSessionQueue<T>(task: () => Promise<T>): Promise<T> {
    const turn = this.sessionQueue.then(task)
    this.sessionQueue = turn.catch(() => {})
    return turn
  }

  private async open(session: ImSession, intent: number, login: Deferred<void>): Promise<void> {
    const isCurrent = () => check(intent === this.intent, 'session_changed')
    await this.stop()
    isCurrent()
    const epoch = ++this.epoch
    const { apiBaseUrl: service, storageNamespace: namespace } = this.config
    await this.driver.open({ service, namespace, userId: session.userId })
    // Whoever has called `connect` or `disconnect` meanwhile closes the storage again.
    isCurrent()
    this.hasPendingDeletions = true
    this.hasFreshToken = this.hasDelivered = false
    this.session = session
    this.store = new ImLocalStore(this.driver, session.userId)
    this.active = true
    this.connecting = login
    this.attempts = 0
    this.scheduleRefresh()
    try {
      await restoreOutbound(this, epoch)
      this.guard(epoch)
    } catch (failure) {
      if (intent === this.intent) await this.stop()
      throw failure
    }
    this.startTimer(epoch)
    this.background(this.begin())
  }

  private async stop(): Promise<void> {
    this.invalidate()
    this.contactProfiles = []
    this.refresh = this.syncing = this.lifecycleSync = this.deletionSync = undefined
    this.reconnectAt = this.deadline = this.refreshAt = this.lastPing = 0
    this.lifecycleRetry = this.syncRetry = this.syncFailures = 0
    this.syncRequested = this.announcementDue = false
    try {
      await this.driver.close()
    } finally {
      this.store = undefined
      this.session = null
      this.setState('disconnected')
    }
  }

  private invalidate(): void {
    const failure = new OstrelError('session_changed')
    this.epoch++
    this.active = false
    clearInterval(this.timer)
    this.tickBusy = false
    this.dropSocket()
    this.cancelRequests()
    this.failConnect(failure)
    for (const { done } of this.pending.values()) done?.reject(failure)
    this.pending.clear()
    // Work that hangs must not hold up the next session.
    this.receiving = false
    this.sendQueue = Promise.resolve()
    this.waitingSends = 0
  }

  private dropSocket(): void {
    this.connection++
    this.incoming = []
    this.socket?.close()
    this.socket = undefined
  }

  private cancelRequests(): void {
    for (const handle of this.requests) handle.cancel()
    this.requests.clear()
  }

  private failConnect(failure: OstrelError): void {
    this.connecting?.reject(failure)
    this.connecting = undefined
  }

  private scheduleRefresh(): void {
    const expiresAt = this.session?.expiresAt
    if (!expiresAt) {
      this.refreshAt = 0
      return
    }
    const now = this.adapter.now()
    const left = expiresAt - now
    this.refreshAt = now + Math.max(250, left - Math.min(30_000, left / 5))
  }

  private async renewSession(epoch: number): Promise<void> {
    const { session } = this.guard(epoch)
    try {
      const answer = await this.config.refreshSession(deepCopy(sessionSnapshot(session)))
      const renewed = checkSession(answer, this.adapter.now())
      this.guard(epoch)
      const isSameLogin = (['userId', 'deviceCode', 'platform'] as const).every(
        (key) => renewed[key] === session[key],
      )
      check(isSameLogin && renewed.accessToken !== session.accessToken, 'invalid_refreshed_session')
      check(this.active, 'authentication_required')
      this.session = renewed
      this.hasFreshToken = true
      this.scheduleRefresh()
    } catch (failure) {
      if (this.epoch === epoch) {
        // Nobody has refused this user: after a night's sleep the network comes back later than the clock.
        if (isUnreachable(failure)) this.refreshAt = this.adapter.now() + REFRESH_RETRY_MS
        else this.requireAuthentication()
      }
      throw failure
    }
  }

  /** One attempt to connect: a ticket, the socket, the login frame. */
  private async begin(): Promise<void> {
    if (!this.active || !this.session || this.refresh) return
    const { epoch } = this
    this.dropSocket()
    const { connection } = this
    const isCurrent = () =>
      this.epoch === epoch && this.connection === connection && this.active && !this.disposed
    this.lastPing = 0
    this.deadline = this.adapter.now() + this.config.connectTimeoutMs
    this.reconnectAt = 0
    this.setState(this.attempts ? 'reconnecting' : 'connecting')
    try {
      const ticket = this.readTicket(
        await this.during(epoch, http(this, 'POST', 'app/im/session/websocket-ticket')),
      )
      if (!isCurrent()) return
      this.socket = this.adapter.socket(this.config.websocketUrl, ['chat', `im-ticket.${ticket}`], {
        open: () => {
          if (isCurrent()) this.login()
        },
        message: (text) => {
          if (isCurrent()) this.accept(text, epoch)
        },
        close: () => {
          if (isCurrent()) this.lost()
        },
        error: () => {
          if (isCurrent()) this.lost()
        },
      })
    } catch (failure) {
      if (!isCurrent()) return
      this.failConnect(toOstrelError(failure))
      this.error(failure)
      this.lost()
    }
  }

  private readTicket(answer: unknown): string {
    const { ticket, expires_at, expiresAt } = plainObject(answer)
    const isValid =
      typeof ticket === 'string' &&
      /^[\w-]{43}$/.test(ticket) &&
      smallInteger(expires_at ?? expiresAt) > this.adapter.now()
    check(isValid, 'invalid_websocket_ticket')
    return ticket
  }

  private login(): void {
    const { adapter, config } = this
    const { session } = this.guard(this.epoch)
    const metadata = {
      ...adapter.environment,
      ...config.clientMetadata,
      runtime: adapter.environment.runtime,
    }
    this.trySend(loginFrame(session, metadata, adapter.now()))
  }

  private accept(text: string, epoch: number): void {
    // It answers a question about the line, not about the frames that still wait for the store.
    if (isPong(text)) {
      if (this.state === 'connected') this.lastPing = 0
      return
    }
    this.incoming.push(text)
    if (this.receiving) return
    this.receiving = true
    void receiveIncoming(this, epoch).finally(() => {
      if (this.epoch === epoch) this.receiving = false
    })
  }

  private startTimer(epoch: number): void {
    this.timer = setInterval(() => {
      if (this.tickBusy) return
      this.tickBusy = true
      this.tick()
        .catch((failure) => {
          if (this.epoch === epoch) this.error(failure)
        })
        .finally(() => {
          if (this.epoch === epoch) this.tickBusy = false
        })
    }, TICK_MS)
  }

  private async tick(): Promise<void> {
    if (!this.active) return
    const { epoch } = this
    const now = this.adapter.now()
    const isDue = (time: number) => time > 0 && now >= time
    if (isDue(this.refreshAt) && !this.refresh) return this.authenticate()
    if (isDue(this.reconnectAt)) return this.begin()
    if (isDue(this.deadline)) return this.lost()
    if (this.state !== 'connected') return

    if (isDue(this.lifecycleRetry) && !this.lifecycleSync) {
      this.lifecycleRetry = 0
      this.background(syncLifecycles(this))
    }
    if (isDue(this.syncRetry)) {
      this.syncRetry = 0
      requestSync(this)
    }
    if (now >= this.deletionCheck) {
      this.deletionCheck = now + DELETION_CHECK_MS
      this.background(flushDeletions(this))
    }
    if (this.lastPing && now - this.lastPing >= this.config.heartbeatTimeoutMs) return this.lost()
    if (!this.lastPing && now >= this.nextPing) {
      this.lastPing = now
      this.nextPing = now + this.config.heartbeatIntervalMs
      if (!this.trySend(pingFrame(this.guard(epoch).session, now))) return
    }
    await resendDue(this, epoch, now)
  }
}

function isPong(text: string): boolean {
  try {
    return /"op"\s*:\s*"pong"/.test(text) && parseFrame(decode(text)).op === 'pong'
  } catch {
    return false
  }
}

/** The server gave no answer or had no time for one, as opposed to refusing. */
function isUnreachable(failure: unknown): boolean {
  if (!(failure instanceof Error)) return false
  const { recoverable, code, response } = failure as {
    recoverable?: unknown
    code?: unknown
    response?: unknown
  }
  if (recoverable === true) return true
  const { status } = isPlainObject(response) ? response : {}
  if (typeof status === 'number') return status >= 500
  return ['ERR_NETWORK', 'ECONNABORTED', 'ETIMEDOUT'].includes(String(code))
}
