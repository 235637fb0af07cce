import { computed, inject, provide, watch, type ComputedRef, type InjectionKey } from 'vue'
import type { ImClientEvents } from '../../engine/client'
import type { PlainObject } from '../../engine/values'
import {
  featureEnabled,
  featureVisible,
  formatKitError,
  guardedRequest,
  translateKitText,
} from '../../policy'
import '../theme.css'
import type { KitClient, UIKitConfig } from './config'
import { describeError } from './errors'
import { actionToast } from './toast'
import { together } from './together'

/** The configuration and the client, with what every component does with them. */
export interface Kit {
  config: ComputedRef<UIKitConfig>
  client: ComputedRef<KitClient>
  userId: () => string
  /** For texts that the kit writes, never for what people wrote. */
  t: (text: string) => string
  errorText: (failure: unknown) => string
  /** Shows one of the kit's own texts, translated. */
  toast: (text: string) => void
  toastError: (failure: unknown) => void
  enabled: (feature: string) => boolean
  visible: (feature: string) => boolean
  /** Sends nothing when the request's feature is switched off. */
  request: <T = unknown>(name: string, args?: PlainObject) => Promise<T>
}

const KIT_KEY: InjectionKey<Kit> = Symbol('kit')

/** For the components that a host can place by themselves; everything inside them calls `useKit`. */
export function provideKit(
  getConfig: () => UIKitConfig | null | undefined,
  getClient?: () => KitClient | undefined,
): Kit {
  const kit = createKit(getConfig, getClient)
  provide(KIT_KEY, kit)
  return kit
}

export function useKit(): Kit {
  return inject(KIT_KEY, () => createKit(() => undefined), true)
}

/** Listens for as long as the component lives, and follows a change of client. */
export function useClientEvents(
  getClient: () => KitClient,
  listeners: { [E in keyof ImClientEvents]?: (payload: ImClientEvents[E]) => void },
): void {
  watch(
    getClient,
    (client, _, onCleanup) => {
      const stops = Object.entries(listeners).map(([event, listener]) =>
        client.on(event as keyof ImClientEvents, listener as (payload: unknown) => void),
      )
      onCleanup(() => stops.forEach((stop) => stop()))
    },
    { immediate: true },
  )
}

function createKit(
  getConfig: () => UIKitConfig | null | undefined,
  getClient?: () => KitClient | undefined,
): Kit {
  const config = computed(() => getConfig() ?? {})
  const client = computed(() => getClient?.() as KitClient)
  const t = translateKitText(() => config.value)
  const errorText = formatKitError(() => config.value, describeError)
  return {
    config,
    client,
    userId: () => getClient?.()?.getSessionSnapshot()?.userId ?? '',
    t,
    toast: (text) => actionToast(t(text)),
    errorText,
    toastError: (failure) => actionToast(errorText(failure)),
    enabled: (feature) => featureEnabled(config.value, feature),
    visible: (feature) => featureVisible(config.value, feature),
    request: (name, args) =>
      together(client.value, name, args, () => guardedRequest(config.value, client.value, name, args)),
  }
}
