/*
 * Gives plug-ins a limited lifetime: a scope hands out a frozen context through which they reach
 * services and register cleanups, and closing it withdraws both. `PluginScope` is the owner's
 * side, `PluginContext` the plug-in's. `active` turns false as soon as `close` is called, before
 * the first cleanup runs, so work resumed after a wait can find out through `assertActive` that it
 * is too late.
 */
import type { VNodeChild } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import type { KitAction } from '../../policy'
import type { Builder, ComposerContext, FeatureActionContext, MessageContext } from '../services/builders'

export type ScopeKind = 'instance' | 'session' | 'page'

export interface PluginContext {
  readonly kind: ScopeKind
  readonly id: string
  readonly sessionKey?: string
  readonly active: boolean
  service<T = unknown>(name: string): T
  /** Runs when the scope closes, the newest first. */
  defer(cleanUp: () => unknown): void
  assertActive(): void
}

export interface PluginContribution {
  renderers?: Record<string, Builder<MessageContext>>
  preview?(message: ImMessage): string | null | undefined
  quote?(context: MessageContext, renderDefault: () => VNodeChild): VNodeChild
  featureActions?: Record<string, (context: FeatureActionContext) => KitAction<FeatureActionContext>[]>
  messageActions?(context: MessageContext): KitAction<MessageContext>[]
  composerActions?(context: ComposerContext): KitAction<ComposerContext>[]
}

/** The lifetime of one set of contributions. Once closed it never opens again. */
export class PluginScope {
  contributions: readonly PluginContribution[] = []
  readonly context: PluginContext
  private readonly cleanUps: (() => unknown)[] = []
  private closing: Promise<void> | undefined

  constructor(
    readonly kind: ScopeKind,
    readonly id: string,
    readonly sessionKey: string | undefined,
    services: Readonly<Record<string, unknown>>,
    private readonly onClosed: () => void,
  ) {
    // Inside the getter below `this` is the context object, so the scope is reached through this
    // arrow function.
    const isActive = () => this.active
    this.context = Object.freeze({
      kind,
      id,
      sessionKey,
      get active() {
        return isActive()
      },
      service: <T>(name: string) => {
        this.assertActive()
        // Own properties only, or a name such as `toString` would yield an inherited function.
        if (!Object.hasOwn(services, name)) throw new Error(`plugin_capability_missing:${name}`)
        return services[name] as T
      },
      defer: (cleanUp: () => unknown) => {
        this.assertActive()
        this.cleanUps.push(cleanUp)
      },
      assertActive: () => this.assertActive(),
    })
  }

  get active(): boolean {
    return !this.closing
  }

  assertActive(): void {
    if (!this.active) throw new Error('plugin_scope_closed')
  }

  close(): Promise<void> {
    // The cleanup starts a microtask later so that `closing` is set first. Started at once, a
    // cleanup could still find the scope active, and calling `close` from it would begin a second
    // run. Later calls get the same promise.
    return (this.closing ??= Promise.resolve().then(() => this.cleanUp()))
  }

  private async cleanUp(): Promise<void> {
    const failures: unknown[] = []
    // One at a time, because a newer cleanup may rely on what an older one will take down.
    for (const cleanUp of this.cleanUps.splice(0).reverse()) {
      try {
        await cleanUp()
      } catch (failure) {
        failures.push(failure)
      }
    }
    // Comes before the throw, so a scope whose cleanup failed still leaves its owner's set.
    this.onClosed()
    throwIfAny(failures)
  }
}

/** Waits for all of them, then reports their failures together. */
export async function allClosed(closings: Iterable<Promise<void>>): Promise<void> {
  // `Promise.all` would reject at the first failure while other closings were still running.
  const outcomes = await Promise.allSettled(closings)
  throwIfAny(outcomes.flatMap((outcome) => (outcome.status === 'rejected' ? [outcome.reason] : [])))
}

export function ignoreFailure(closing: Promise<void>): void {
  closing.catch(() => undefined)
}

function throwIfAny(failures: unknown[]): void {
  if (failures.length) throw new AggregateError(failures, 'plugin_cleanup_failed')
}
