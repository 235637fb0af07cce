import type { Announcer } from './announcer'
import type { ImPlatformAdapter } from './browser'
import type { Clock } from './clock'
import { checkSession, sessionSnapshot, type ImSession, type ResolvedImClientConfig } from './config'
import { check, toOstrelError } from './errors'
import { deepCopy } from './json'
import { isPlainObject } from './values'

const RETRY_MS = 5_000
/** Between two renewals, each of which logs in anew: a clock that is ahead sees every token about to expire. */
const RENEWAL_PAUSE_MS = 30_000

interface Surroundings {
  clock: Clock
  announcer: Announcer
  adapter: ImPlatformAdapter
  config: ResolvedImClientConfig
  tokenRenewed(): void
  loginRefused(): void
}

/** Who is signed in, with a token that is renewed before it expires. */
export class Login {
  /** The service no longer accepts this login: only another `connect` helps. */
  isRefused = false
  private renewing: Promise<void> | undefined
  private refreshAt = Infinity
  private expiresAt = Infinity
  /** The token was renewed since the service last accepted one. */
  private isFresh = false

  constructor(
    public user: ImSession,
    private readonly session: Surroundings,
  ) {
    this.scheduleRefresh()
  }

  get isRenewing(): boolean {
    return this.renewing !== undefined
  }

  /** Gets a new token; callers share a renewal under way. */
  renew(): Promise<void> {
    if (this.renewing) return this.renewing
    const renewing = this.fetchToken().finally(() => (this.renewing = undefined))
    this.renewing = renewing
    renewing.then(
      () => this.session.tokenRenewed(),
      () => {},
    )
    return renewing
  }

  tick(): void {
    if (!this.renewing && this.session.clock.now() >= this.refreshAt) {
      this.session.announcer.background(this.renew())
    }
  }

  accepted(): void {
    this.isFresh = false
  }

  /** A token that is refused although it is new would be refused again and again. */
  async rejected(): Promise<void> {
    // The machine may have slept between the renewal and the login.
    if (this.isFresh && this.session.clock.now() < this.expiresAt) this.refuse()
    else await this.renew()
  }

  refuse(): void {
    if (this.isRefused) return
    this.isRefused = true
    this.session.loginRefused()
  }

  private async fetchToken(): Promise<void> {
    const { user } = this
    try {
      const renewed = checkSession(await this.session.config.refreshSession(deepCopy(sessionSnapshot(user))))
      const isSameLogin = (['userId', 'deviceCode', 'platform'] as const).every(
        (key) => renewed[key] === user[key],
      )
      check(isSameLogin && renewed.accessToken !== user.accessToken, 'invalid_refreshed_session')
      check(!this.isRefused, 'authentication_required')
      this.user = renewed
      this.isFresh = true
      this.scheduleRefresh(RENEWAL_PAUSE_MS)
    } catch (failure) {
      if (!isUnreachable(failure)) {
        this.refuse()
        throw failure
      }
      // Nobody has refused this user: after a night's sleep the network comes back later than the clock.
      this.refreshAt = this.session.clock.now() + RETRY_MS
      throw toOstrelError(failure)
    }
  }

  /** A device whose clock is far ahead believes a new token to be old already; the service says when it really is. */
  private scheduleRefresh(pause = 250): void {
    const left = (this.user.expiresAt ?? 0) - this.session.adapter.now()
    const now = this.session.clock.now()
    this.expiresAt = left > 0 ? now + left : Infinity
    this.refreshAt = left > 0 ? now + Math.max(pause, left - Math.min(30_000, left / 5)) : Infinity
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
