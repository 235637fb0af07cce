/*
 * Checks a fixed set of plug-ins once, then opens scopes in which each plug-in contributes anew,
 * and closes them when their session, page or client ends. `attach` ties this to a client: it
 * opens an instance scope, then a session scope as soon as a user is known. Page scopes come
 * through `pageScopeHolder`, yet `endSession` closes them too, by their session key. Open scopes
 * share one set, which a scope leaves only after its cleanup. Once `dispose` has begun, no scope
 * can be opened.
 */
import { markRaw } from 'vue'
import type { ImClient } from '../../engine/client'
import { isCustomContentType } from '../presentation/content'
import {
  allClosed,
  ignoreFailure,
  PluginScope,
  type PluginContext,
  type PluginContribution,
  type ScopeKind,
} from './scope'

export interface ImPlugin {
  id: string
  version: string
  apiVersion: number
  /** The registry's services that it uses. */
  capabilities?: readonly string[]
  messageTypes?: readonly string[]
  /** Each begins with the plug-in's id and a dot. */
  actionIds?: readonly string[]
  /** Called once for every scope. */
  create(context: PluginContext): PluginContribution
}

interface AttachableClient extends Pick<ImClient, 'on' | 'getSessionSnapshot'> {
  onBeforeSessionEnd?(listener: (reason: string) => Promise<void>): () => void
}

export class PluginRegistry {
  readonly plugins: readonly ImPlugin[]
  readonly services: Readonly<Record<string, unknown>>
  readonly messageTypes: readonly string[]
  private readonly scopes = new Set<PluginScope>()
  private detach: (() => void) | undefined
  private disposing: Promise<void> | undefined

  constructor(plugins: readonly ImPlugin[], services: Record<string, unknown> = {}) {
    this.services = Object.freeze({ ...services })
    this.plugins = Object.freeze(plugins.map(frozen))
    // Runs on the frozen copies, so a caller that changes its arrays afterwards can't get round
    // the checks.
    validate(this.plugins, this.services)
    this.messageTypes = Object.freeze(plugins.flatMap((plugin) => plugin.messageTypes ?? []))
    // Keeps Vue from wrapping the registry in a reactive proxy when a configuration holding it is
    // made reactive.
    markRaw(this)
  }

  openScope(kind: ScopeKind, id: string, sessionKey?: string): PluginScope {
    // Session and page scopes need a session key, because `endSession` finds them by it.
    const isKnown = kind === 'instance' || ((kind === 'session' || kind === 'page') && sessionKey)
    if (this.disposing || !isKnown || !id?.trim()) throw new Error('invalid_plugin_scope')
    // The callback may name `scope` before it is assigned, since it runs only at the end of the
    // asynchronous cleanup.
    const scope: PluginScope = new PluginScope(kind, id, sessionKey, this.services, () =>
      this.scopes.delete(scope),
    )
    this.scopes.add(scope)
    try {
      scope.contributions = Object.freeze(
        this.plugins.map((plugin) => Object.freeze({ ...plugin.create(scope.context) })),
      )
    } catch (failure) {
      // Plug-ins created before the failing one may already have deferred cleanups, and closing
      // runs them. A failure of that closing is dropped so that the caller sees the original
      // error.
      ignoreFailure(scope.close())
      throw failure
    }
    return scope
  }

  /** Without a key it ends every session. */
  endSession(sessionKey?: string): Promise<void> {
    return this.closeScopes(
      (scope) => scope.kind !== 'instance' && (!sessionKey || scope.sessionKey === sessionKey),
    )
  }

  /** Makes the scopes follow the client's sessions; gives the function that ends this. */
  attach(client: AttachableClient): () => void {
    if (!client.onBeforeSessionEnd) throw new Error('plugin_lifecycle_unsupported')
    if (this.detach || this.disposing) throw new Error('plugin_registry_already_bound')
    this.openScope('instance', 'sdk')
    let session: PluginScope | undefined
    const ensureSession = () => {
      // A repeated `connected` opens nothing while the session scope is active; after `endSession`
      // the next one opens a fresh scope.
      const userId = client.getSessionSnapshot()?.userId
      if (userId && !session?.active) session = this.openScope('session', userId, userId)
    }
    // Losing authentication ends the sessions but keeps the instance scope, so a later sign-in can
    // go on with this registry. The hook before a session's end returns the closing promise, which
    // gives the client something to wait for.
    const stops = [
      client.on('connectionState', ({ state }) => {
        if (state === 'connected') ensureSession()
        if (state === 'authenticationRequired') ignoreFailure(this.endSession())
      }),
      client.onBeforeSessionEnd((reason) => (reason === 'dispose' ? this.dispose() : this.endSession())),
    ]
    // `splice` empties the list, so a second call stops nothing twice. The field stays set, which
    // is why a registry can be attached only once.
    this.detach = () => stops.splice(0).forEach((stop) => stop())
    ensureSession()
    return this.detach
  }

  dispose(): Promise<void> {
    this.detach?.()
    // Repeated calls share one promise. It is set before any cleanup runs, so a cleanup can't open
    // a new scope.
    return (this.disposing ??= this.closeScopes(() => true))
  }

  private closeScopes(isEnding: (scope: PluginScope) => boolean): Promise<void> {
    // The set is copied before closing. Closings start with the newest scope but then run side by
    // side; only the cleanups within one scope wait for each other.
    return allClosed(
      [...this.scopes]
        .filter(isEnding)
        .reverse()
        .map((scope) => scope.close()),
    )
  }
}

/** Holds the one page scope of a screen. */
export function pageScopeHolder(registry: PluginRegistry) {
  // Kept after a change of page, so that the final `close` also reports failures of earlier
  // scopes.
  const closings: Promise<void>[] = []
  let current: PluginScope | undefined

  function closeCurrent() {
    const closing = current?.close()
    current = undefined
    if (!closing) return
    closings.push(closing)
    // Nobody may be waiting for this promise yet; without a handler its failure would surface as
    // an unhandled rejection. The stored promise still rejects for `close`.
    ignoreFailure(closing)
  }

  return {
    update(userId?: string, pageId?: string): PluginScope | undefined {
      // A scope closed from elsewhere, as by `endSession`, is replaced even when user and page are
      // the same.
      if (current?.active && current.sessionKey === userId && current.id === pageId) return current
      closeCurrent()
      if (userId && pageId) current = registry.openScope('page', pageId, userId)
      return current
    },
    close(): Promise<void> {
      closeCurrent()
      return allClosed(closings)
    },
  }
}

function frozen(plugin: ImPlugin): ImPlugin {
  const copy = (list: readonly string[] = []) => Object.freeze([...list])
  return Object.freeze({
    ...plugin,
    capabilities: copy(plugin.capabilities),
    messageTypes: copy(plugin.messageTypes),
    actionIds: copy(plugin.actionIds),
    // Calls through the original object, so a `create` that uses `this` keeps working on the copy.
    create: (context: PluginContext) => plugin.create(context),
  })
}

function validate(plugins: readonly ImPlugin[], services: Readonly<Record<string, unknown>>): void {
  const taken = new Set<string>()
  function claim(conflict: string, name: string, isValid: unknown) {
    // The error text doubles as the key in `taken`, which keeps ids, message types and actions
    // apart. With two plug-ins of id `a`, the first adds `invalid_or_duplicate_plugin:a` and the
    // second is refused with that same text.
    const failure = `${conflict}:${name}`
    if (!isValid || taken.has(failure)) throw new Error(failure)
    taken.add(failure)
  }
  for (const { id, version, apiVersion, capabilities = [], messageTypes = [], actionIds = [] } of plugins) {
    claim('invalid_or_duplicate_plugin', id, id?.trim() && version?.trim() && apiVersion === 1)
    // Capabilities aren't claimed: several plug-ins may use the same service.
    const missing = capabilities.find((name) => !Object.hasOwn(services, name))
    if (missing !== undefined) throw new Error(`plugin_capability_missing:${missing}`)
    for (const type of messageTypes) claim('plugin_message_type_conflict', type, isCustomContentType(type))
    for (const action of actionIds) claim('plugin_action_conflict', action, action.startsWith(`${id}.`))
  }
}
