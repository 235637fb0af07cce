/*
 * Keeps one page scope open for a screen while a user is online, and merges its contributions into
 * the configuration. Changes of registry, client, page or connection all lead to `follow`, which
 * closes the old scope, waits for its cleanup and only then opens the next. Until that has
 * happened, and while offline, the plain configuration is given.
 */
import { computed, onBeforeUnmount, ref, shallowRef, watch, type ComputedRef } from 'vue'
import { newest } from '../../engine/newest'
import type { KitClient, UIKitConfig } from '../services/config'
import { useClientEvents } from '../services/context'
import { pluginUIKitConfig } from './mergeConfig'
import { pageScopeHolder } from './registry'
import type { PluginScope } from './scope'

/** The configuration with the plug-ins of this screen; without a registry, the configuration itself. */
export function usePluginUIKitConfig(
  getConfig: () => UIKitConfig | null | undefined,
  getClient: () => KitClient,
  getPageId: () => string,
): ComputedRef<UIKitConfig> {
  const scope = shallowRef<PluginScope>()
  let holder: ReturnType<typeof pageScopeHolder> | undefined
  const connectionChanges = ref(0)
  let wanted: unknown[] = []
  const begin = newest()
  let isSwitching = false
  /** Whether every closing so far succeeded; after a failed one this screen opens no more scopes. */
  let closed = Promise.resolve(true)

  function closeScope() {
    begin()
    const closing = holder?.close().then(
      () => true,
      () => false,
    )
    scope.value = holder = undefined
    // Each closing is joined to the earlier ones, so one `false` stays for good.
    if (closing) closed = Promise.all([closed, closing]).then((outcomes) => outcomes.every(Boolean))
  }

  async function follow() {
    const registry = getConfig()?.pluginRegistry
    const client = getClient()
    const isOnline =
      registry && !['disconnected', 'authenticationRequired'].includes(client.getConnectionState())
    // Offline counts as having no user, which closes the page scope; other states, such as a
    // connection still being made, keep it.
    const userId = isOnline ? client.getSessionSnapshot()?.userId : undefined
    const pageId = getPageId()
    const next = [registry, client, userId, pageId]
    // Nothing to do if the same scope is already being opened or is active. If it was closed from
    // elsewhere, the same values open a new one.
    if (next.every((part, index) => part === wanted[index]) && (isSwitching || scope.value?.active)) return
    wanted = next
    closeScope()
    isSwitching = Boolean(userId && pageId)
    if (!isSwitching) return
    const isCurrent = begin()
    const isClean = await closed
    // Registry, user or page may have changed during the wait, or the component may be gone; only
    // the latest run may open a scope.
    if (!isCurrent()) return
    isSwitching = false
    if (!isClean || !registry) return
    holder = pageScopeHolder(registry)
    scope.value = holder.update(userId, pageId)
  }

  useClientEvents(getClient, { connectionState: () => connectionChanges.value++ })
  watch([() => getConfig()?.pluginRegistry, getClient, getPageId, connectionChanges], follow, {
    immediate: true,
  })
  onBeforeUnmount(closeScope)

  return computed(() => {
    const config = getConfig() ?? {}
    return scope.value?.active ? pluginUIKitConfig(scope.value, config) : config
  })
}
