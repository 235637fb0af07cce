import type { ImSocket } from './browser'
import { AUTHENTICATION_FAILURE_CODES } from './config'
import { check, OstrelError, toOstrelError } from './errors'
import type { ImConnectionState } from './events'
import type { Foundation } from './foundation'
import { loginFrame, parseFrame, pingFrame, type ImFrame, type ImOutgoingFrame } from './frames'
import { smallInteger, toInt64Text } from './integers'
import { decode, encode } from './json'
import { deferred } from './promises'
import { plainObject, textOf, type PlainObject } from './values'

/** One attempt to connect, and the socket that it leads to. */
export class Line {
  isOpen = true
  socket: ImSocket | undefined

  send(frame: ImOutgoingFrame): void {
    check(this.isOpen && this.socket, 'not_connected')
    this.socket.send(encode(frame))
  }

  close(): void {
    this.isOpen = false
    this.socket?.close()
  }
}

interface Surroundings extends Foundation {
  connected(): void
  received(text: string, line: Line): void
}

/** Keeps a line to the service: connects again after each loss, every time a little later. */
export class Connection {
  state: ImConnectionState = 'disconnected'
  /** Fails when the first attempt does. */
  readonly firstLogin = deferred<void>()
  private line: Line | undefined
  private isWanted = true
  /** Failed ones since the last login. */
  private attempts = 0
  private reconnectAt = Infinity
  /** When an attempt is given up that has led to no login. */
  private deadline = Infinity
  private nextPing = Infinity
  /** When the line counts as dead, because a heartbeat stayed unanswered. */
  private pongBy = Infinity

  constructor(private readonly session: Surroundings) {}

  get isConnected(): boolean {
    return this.state === 'connected'
  }

  /** Gets a ticket and opens a socket with it, which logs in. */
  async connect(): Promise<void> {
    const { adapter, announcer, clock, config, http, login } = this.session
    if (!this.isWanted || login.isRenewing) return
    this.line?.close()
    const line = (this.line = new Line())
    this.pongBy = this.reconnectAt = Infinity
    this.deadline = clock.now() + config.connectTimeoutMs
    this.setState(this.attempts ? 'reconnecting' : 'connecting')
    try {
      const ticket = readTicket(await http.post('app/im/session/websocket-ticket'))
      if (!line.isOpen) return
      const whileOpen = (handle: () => void) => () => line.isOpen && handle()
      line.socket = adapter.socket(config.websocketUrl, ['chat', `im-ticket.${ticket}`], {
        open: whileOpen(() => this.logIn()),
        message: (text) => line.isOpen && this.receive(text, line),
        close: whileOpen(() => this.lost()),
        error: whileOpen(() => this.lost()),
      })
    } catch (failure) {
      if (!line.isOpen) return
      this.firstLogin.reject(toOstrelError(failure))
      announcer.report(failure)
      this.lost()
    }
  }

  /** The page is shown again or the network is back. */
  resume(): void {
    if (this.deadline === Infinity && this.reconnectAt === Infinity) void this.connect()
  }

  send(frame: ImOutgoingFrame): void {
    check(this.line, 'not_connected')
    this.line.send(frame)
  }

  /** For frames that go again after the next login: a line that takes nothing more counts as lost. */
  trySend(frame: ImOutgoingFrame): boolean {
    try {
      this.send(frame)
      return true
    } catch {
      this.lost()
      return false
    }
  }

  /** Starts over, each time a little later. */
  lost(): void {
    if (!this.isWanted || this.reconnectAt < Infinity) return
    const { clock, config } = this.session
    this.hangUp(new OstrelError('connection_unavailable', undefined, true))
    const delay = Math.min(config.maxReconnectDelayMs, 1000 * 2 ** Math.min(this.attempts++, 8))
    this.reconnectAt = clock.now() + delay * (0.8 + 0.4 * Math.random())
    this.setState('reconnecting')
  }

  /** Frames about the connection itself; true when this was one. */
  takes({ op, d, sm }: ImFrame): boolean {
    const { announcer, clock, login } = this.session
    // What others have said may have waited; an answer is fresh.
    if (Number(sm) > 0 && op !== 'msg') clock.serviceHas(Number(sm))
    if (op === 'login.ok') {
      if (toInt64Text(d.code, '-1') !== '0') announcer.background(login.rejected())
      else if (!this.isConnected) this.loggedIn()
    } else if (op === 'kick') {
      if (['1', '2', '3'].includes(textOf(d.code))) login.refuse()
      else announcer.background(login.renew())
    } else if (op === 'err' && isLoginRefused(d)) {
      announcer.background(login.rejected())
    } else {
      return false
    }
    return true
  }

  tick(): void {
    const { adapter, clock, config, login } = this.session
    const now = clock.now()
    if (now >= this.reconnectAt) void this.connect()
    else if (now >= this.deadline || now >= this.pongBy) this.lost()
    else if (this.isConnected && this.pongBy === Infinity && now >= this.nextPing) {
      this.pongBy = now + config.heartbeatTimeoutMs
      this.nextPing = now + config.heartbeatIntervalMs
      this.trySend(pingFrame(login.user, adapter.now()))
    }
  }

  end(failure: OstrelError): void {
    this.isWanted = false
    this.hangUp(failure)
  }

  requireAuthentication(failure: OstrelError): void {
    this.end(failure)
    this.setState('authenticationRequired')
  }

  private hangUp(failure: OstrelError): void {
    this.line?.close()
    this.line = undefined
    this.deadline = this.pongBy = Infinity
    this.firstLogin.reject(failure)
  }

  private setState(state: ImConnectionState): void {
    this.state = state
    this.session.announcer.emit('connectionState', { state, reconnectAttempt: this.attempts })
  }

  private logIn(): void {
    const { adapter, config, login } = this.session
    const { runtime } = adapter.environment
    const metadata = { ...adapter.environment, ...config.clientMetadata, runtime }
    this.trySend(loginFrame(login.user, metadata, adapter.now()))
  }

  private loggedIn(): void {
    const { clock, config, login } = this.session
    login.accepted()
    this.attempts = 0
    this.deadline = this.pongBy = Infinity
    this.nextPing = clock.now() + config.heartbeatIntervalMs
    this.state = 'connected'
    // What the listeners send now must not overtake what has waited.
    this.session.connected()
    this.setState('connected')
    this.firstLogin.resolve()
  }

  private receive(text: string, line: Line): void {
    const pong = readPong(text)
    if (!pong) return this.session.received(text, line)
    // It answers a question about the line, not about the frames that still wait for the store.
    this.pongBy = Infinity
    this.takes(pong)
  }
}

function readTicket(answer: unknown): string {
  const { ticket, expires_at, expiresAt } = plainObject(answer)
  // Whether it is still good is for the service to say: this device's clock may be wrong.
  const isValid =
    typeof ticket === 'string' && /^[\w-]{43}$/.test(ticket) && smallInteger(expires_at ?? expiresAt) > 0
  check(isValid, 'invalid_websocket_ticket')
  return ticket
}

function readPong(text: string): ImFrame | undefined {
  if (!/"op"\s*:\s*"pong"/.test(text)) return undefined
  try {
    const frame = parseFrame(decode(text))
    return frame.op === 'pong' ? frame : undefined
  } catch {
    return undefined
  }
}

function isLoginRefused({ isUnlogin, errorCode }: PlainObject): boolean {
  return isUnlogin === true || AUTHENTICATION_FAILURE_CODES.includes(smallInteger(errorCode, -1))
}
