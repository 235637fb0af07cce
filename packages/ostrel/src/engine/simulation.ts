// The chat service and real clients in one process, without a network: a seed decides all that happens, and when.
import 'fake-indexeddb/auto'
import Fastify from 'fastify'
import { IDBFactory } from 'fake-indexeddb'
import { EventEmitter } from 'node:events'
import { vi } from 'vitest'
import { chatService, type Frame, type FrameFault } from '../../../../demo-server/chat/index'
import type {
  ImHttpRequest,
  ImPlatformAdapter,
  ImRequestHandle,
  ImSocketHandlers,
  ImUploadRequest,
} from './browser'
import { ImClient } from './client'
import { IndexedDbStorage } from './database'
import { OstrelError } from './errors'
import { withManagers, type ImWebClient } from './index'
import { BrowserMediaResolver } from './media'
import { cancellable } from './scripted'

const ADDRESS = 'http://chat.example/im'
const TICK_MS = 250

/** Numbers from 0 up to 1 that are the same for every run with the same seed. */
export function randomNumbers(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const { setImmediate: nextTurn } = globalThis
/** Steps of the page and of the database that are still to come. */
let waiting = 0

/** Takes the clock, the timers and chance into the test's hands. */
export function startSimulation(seed: number): () => number {
  const random = randomNumbers(seed)
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'],
    now: new Date('2027-03-01T08:00:00+08:00'),
  })
  vi.spyOn(Math, 'random').mockImplementation(random)
  vi.spyOn(crypto, 'getRandomValues').mockImplementation(
    (bytes) => (bytes as Uint8Array).fill(0).map(() => Math.floor(random() * 256)) as never,
  )
  vi.stubGlobal('setImmediate', (task: (...args: unknown[]) => void, ...args: unknown[]) => {
    waiting++
    return nextTurn(() => {
      waiting--
      task(...args)
    })
  })
  vi.stubGlobal('MessageChannel', InstantChannel)
  return random
}

/** Node's own needs real time to carry a message. */
class InstantChannel {
  readonly port1 = { onmessage: () => {}, close() {} }
  readonly port2 = { postMessage: () => void setImmediate(() => this.port1.onmessage()) }
}

/** Lets everything go on by so many steps, or until nothing is left to do without time passing. */
export async function goOn(steps = Infinity): Promise<void> {
  for (let step = 0, idle = 0; step < steps && idle < 3; step++) {
    if (step > 100_000) throw new Error('The clients never rest')
    await new Promise<void>((resolve) => nextTurn(resolve))
    idle = waiting ? 0 : idle + 1
  }
}

export async function pass(milliseconds: number, steps = Infinity): Promise<void> {
  for (let passed = 0; passed < milliseconds; passed += TICK_MS) {
    vi.advanceTimersByTime(TICK_MS)
    await goOn(steps)
  }
}

export class SimulatedService {
  readonly chat = chatService({ empty: true, answerMs: 0, resendMs: 3_000, now: () => Date.now() })
  readonly app = Fastify()
  readonly devices: Device[] = []
  /** How many of a hundred frames or requests go wrong. */
  trouble = 0

  constructor(readonly random: () => number) {
    const fault = (frame: Frame): FrameFault | undefined =>
      frame.op === 'login' || frame.op === 'login.ok' ? undefined : this.fault()
    Object.assign(this.chat.faults, { toClient: fault, fromClient: fault })
    void this.app.register(this.chat.plugin, { prefix: '/im' })
  }

  private fault(): FrameFault | undefined {
    const faults: FrameFault[] = ['drop', 'drop', 'twice', 'late', 'swap', 'truncate', 'garble', 'cut']
    return this.goesWrong() ? faults[Math.floor(this.random() * faults.length)] : undefined
  }

  goesWrong(): boolean {
    return this.random() * 100 < this.trouble
  }

  /** Leaves nothing behind that would disturb the next test. */
  async end(): Promise<void> {
    for (const device of this.devices) device.close()
    await goOn()
    await this.app.close()
    vi.useRealTimers()
  }

  newDevice(personId: number): Device {
    const device = new Device(this, personId)
    this.devices.push(device)
    return device
  }
}

/** One browser of a person. Its tabs come and go, what it stores stays. */
export class Device {
  readonly databases = new IDBFactory()
  readonly failures: string[] = []
  client!: ImWebClient
  isOnline = true
  /** How far its clock is ahead. */
  clockAhead = 0
  private tab!: Tab
  private storage!: IndexedDbStorage

  constructor(
    readonly service: SimulatedService,
    readonly personId: number,
  ) {}

  get userId(): string {
    return this.signIn().session.userId
  }

  signIn() {
    return this.service.chat.createSession(this.personId, ADDRESS)
  }

  now(): number {
    return Date.now() + this.clockAhead
  }

  /** Opens a tab, which takes the database from the one before. */
  async open(): Promise<void> {
    const { session, ...addresses } = this.signIn()
    this.storage = new IndexedDbStorage(this.databases, 15_000, () => this.now(), null as never, true)
    this.tab = new Tab(this)
    const refreshSession = async () => {
      if (!this.isOnline) throw new OstrelError('network_unavailable', undefined, true)
      return this.signIn().session
    }
    this.client = withManagers(new ImClient({ ...addresses, refreshSession }, this.tab, this.storage))
    this.client.on('runtimeError', ({ code }) => this.failures.push(code))
    await this.client.connect(session)
  }

  /** Another tab gets the chat once all files have arrived. */
  async handOver(): Promise<void> {
    const { client } = this
    await client.whenIdle()
    if (client !== this.client) return
    await client.dispose()
    await this.open()
  }

  async reload(): Promise<void> {
    this.close()
    await this.open()
  }

  /** The tab is gone in the middle of what it did. */
  close(): void {
    this.tab.end()
    clearInterval(this.client['timer'])
    clearInterval(this.storage.renew)
    this.storage.database?.close()
  }

  setOnline(isOnline: boolean): void {
    this.isOnline = isOnline
    if (isOnline) this.tab.resume()
    else this.tab.cut()
  }
}

class Tab implements ImPlatformAdapter {
  readonly environment = { runtime: 'web', framework: 'test', os: '' }
  readonly media = new BrowserMediaResolver()
  resume = () => {}
  private isGone = false
  private ids = 0
  private socketNow: ServiceSocket | undefined

  constructor(private readonly device: Device) {}

  get isReachable(): boolean {
    return this.device.isOnline && !this.isGone
  }

  now(): number {
    return this.device.now()
  }

  randomId(): string {
    return `${this.device.personId}-${Date.now()}-${++this.ids}`
  }

  observeLifecycle(onResume: () => void): () => void {
    this.resume = onResume
    return () => {}
  }

  /** The line breaks without a word to the page, which has to notice by itself. */
  cut(): void {
    this.socketNow?.terminate()
  }

  end(): void {
    this.isGone = true
    this.cut()
  }

  request({ method, url, headers, body }: ImHttpRequest): ImRequestHandle {
    return this.send(method, url, headers, body)
  }

  upload({ method, url, headers, file }: ImUploadRequest): ImRequestHandle {
    const form = [
      `--part\r\ncontent-disposition: form-data; name="file"; filename="${file.name}"`,
      `content-type: ${file.mimeType}\r\n\r\n${file.name}\r\n--part--\r\n`,
    ]
    const type = { 'Content-Type': 'multipart/form-data; boundary=part' }
    // Also a good line brings files that the service doesn't take.
    const { random, trouble } = this.device.service
    if (trouble && random() < 0.1) return cancellable(Promise.resolve({ status: 413, body: '' }))
    return this.send(method, url, { ...headers, ...type }, form.join('\r\n'))
  }

  private send(method: string, url: string, headers: Record<string, string>, body?: string | null) {
    const { service } = this.device
    const failure = new OstrelError('network_unavailable', undefined, true)
    const answering = async () => {
      if (!this.isReachable || service.goesWrong()) throw failure
      const { pathname, search } = new URL(url)
      const answer = await service.app.inject({
        method: method as 'GET',
        url: pathname + search,
        headers,
        payload: body ?? undefined,
      })
      // Much can be said between what the service does and the moment in which the client hears of it.
      if (service.trouble && service.random() < 0.3) {
        await new Promise((resolve) => setTimeout(resolve, service.random() * 5_000))
      }
      if (this.isGone) return new Promise<never>(() => {})
      if (!this.isReachable || service.goesWrong()) throw failure
      return { status: answer.statusCode, body: answer.body }
    }
    return cancellable(answering())
  }

  socket(_url: string, protocols: string[], handlers: ImSocketHandlers) {
    const socket = new ServiceSocket((event, text) => {
      if (!this.isGone && isOpen) handlers[event](text!)
    })
    let isOpen = true
    this.socketNow = socket
    setImmediate(() => {
      if (!this.isReachable) return handlers.error()
      this.device.service.chat.connect(socket as never, protocols.join(', '))
      if (isOpen) handlers.open()
    })
    return {
      send: (text: string) => socket.receive(text),
      close() {
        isOpen = false
        socket.terminate()
      },
    }
  }
}

/** The service's end of a connection. */
class ServiceSocket extends EventEmitter {
  private isOpen = true

  constructor(private readonly tell: (event: 'message' | 'close', text?: string) => void) {
    super()
  }

  send(text: string): void {
    if (this.isOpen) setImmediate(() => this.tell('message', text))
  }

  receive(text: string): void {
    setImmediate(() => this.isOpen && this.emit('message', text))
  }

  close(): void {
    this.terminate()
  }

  terminate(): void {
    if (!this.isOpen) return
    this.isOpen = false
    setImmediate(() => {
      this.emit('close')
      this.tell('close')
    })
  }
}
