/*
 * Holds one interface and imports nothing but types, so it vanishes at run time and adds no import
 * cycle among the modules it names.
 */
import type { Announcer } from './announcer'
import type { ImPlatformAdapter } from './browser'
import type { Clock } from './clock'
import type { ResolvedImClientConfig } from './config'
import type { Http } from './http'
import type { Login } from './login'
import type { ImLocalStore } from './store'

/** What every part of a session may use. */
export interface Foundation {
  clock: Clock
  adapter: ImPlatformAdapter
  config: ResolvedImClientConfig
  store: ImLocalStore
  announcer: Announcer
  login: Login
  http: Http
}
