import { Announcer } from './announcer'
import type { ImPlatformAdapter } from './browser'
import { Clock } from './clock'
import type { ImSession, ResolvedImClientConfig } from './config'
import { Connection, type Line } from './connection'
import type { ImStorageDriver } from './database'
import { Deletions } from './deletions'
import { OstrelError } from './errors'
import type { Events } from './events'
import { Http } from './http'
import { Inbox } from './inbox'
import { Lifecycles } from './lifecycles'
import { Login } from './login'
import { Outbox } from './outbox'
import type { ImGroupLifecycle } from './recordTypes'
import { ImLocalStore } from './store'
import { Synchroniser } from './sync'

/**
 * One user's stay, from `connect` to the next `connect` or `disconnect`, with all that works for it and is thrown away
 * with it. Each part calls only those above it in this list; what it has to tell those below comes through the methods
 * at the end.
 */
export class Session {
  readonly clock: Clock
  readonly store: ImLocalStore
  readonly announcer: Announcer
  readonly login: Login
  readonly http = new Http(this)
  readonly lifecycles = new Lifecycles(this)
  readonly synchroniser = new Synchroniser(this)
  readonly connection = new Connection(this)
  readonly outbox = new Outbox(this)
  readonly deletions = new Deletions(this)
  private readonly inbox = new Inbox(this)

  constructor(
    user: ImSession,
    readonly events: Events,
    readonly config: ResolvedImClientConfig,
    readonly adapter: ImPlatformAdapter,
    driver: ImStorageDriver,
  ) {
    this.clock = new Clock(() => adapter.now())
    const { userId } = user
    this.store = new ImLocalStore(driver, userId, (ids) => void adapter.media.clearObjects(userId, ids))
    this.announcer = new Announcer(this)
    this.login = new Login(user, this)
  }

  /** Does what is due; everything that waits in the engine waits for this. */
  tick(): void {
    this.announcer.tick()
    if (this.login.isRefused) return
    this.login.tick()
    this.connection.tick()
    if (!this.connection.isConnected) return
    this.lifecycles.tick()
    this.synchroniser.tick()
    this.deletions.tick()
    this.outbox.tick()
  }

  /** The page is shown again or the network is back. */
  resume(): void {
    if (this.connection.isConnected) this.synchroniser.request()
    else this.connection.resume()
  }

  end(): void {
    const failure = new OstrelError('session_changed')
    this.announcer.end()
    this.store.end()
    this.http.end()
    this.connection.end(failure)
    this.outbox.rejectSignals(failure)
  }

  tokenRenewed(): void {
    void this.connection.connect()
  }

  loginRefused(): void {
    const failure = new OstrelError('authentication_required')
    this.http.cancelAll()
    this.connection.requireAuthentication(failure)
    this.outbox.rejectSignals(failure)
  }

  connected(): void {
    // What can't be read from the store can't be sent: another login tries again.
    this.outbox.sendAll().catch((failure) => {
      this.announcer.report(failure)
      this.connection.lost()
    })
    this.synchroniser.request()
    this.lifecycles.request()
    this.deletions.request()
  }

  received(text: string, line: Line): void {
    this.inbox.accept(text, line)
  }

  standingChanged({ groupId, state }: ImGroupLifecycle): void {
    // Who comes back into a group has missed what was said in it at once.
    if (state === 'active') this.synchroniser.noticeGap()
    else this.outbox.endGroup(groupId)
  }
}
