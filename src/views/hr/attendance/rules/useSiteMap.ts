/*
 * Keeps a map in step with a host element, a point and the loaded configuration. The configuration
 * yields the tile sources; once these, a point and the host exist, the map is created, and further
 * watchers then give it tiles and redraw the site's overlay. Faults of the configuration and of
 * the map are held apart, so that each can be shown by itself. Cleaning up hangs on the calling
 * scope, so call it inside one.
 */
import { useResizeObserver, useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch, watchEffect, type Ref } from 'vue'
import { getMapConfig } from '@/api/hr/clock'
import { useLoader } from '@/composables/useLoader'
import type { GeoPoint } from '@/utils/hr/geoPoint'
import type { SiteMap } from './siteMap'
import { tiandituLayers } from './tileLayers'

export interface SiteMapState {
  loading: Readonly<Ref<boolean>>
  /** The message keys of what is wrong with the map's configuration, and with the map itself. */
  configFault: Readonly<Ref<string | undefined>>
  mapFault: Readonly<Ref<string | undefined>>
  centreOn: (point: GeoPoint) => void
  retry: () => Promise<void>
}

interface SiteMapOptions {
  point: Readonly<Ref<GeoPoint | undefined>>
  radius: () => number
  onPick: (point: GeoPoint) => void
  onFailed: () => void
}

/** By then the dialog has finished opening. */
const SETTLED = 350

/** The map around an office. It is drawn once there are both a real point and tiles to show. */
export function useSiteMap(
  host: Readonly<Ref<HTMLElement | null>>,
  { point, radius, onPick, onFailed }: SiteMapOptions,
): SiteMapState {
  // Shallow, so that Vue does not wrap the map's internals in reactive proxies.
  const map = shallowRef<SiteMap>()
  const creating = ref(false)
  const mapFault = ref<string>()
  // Tells a creation that is still waiting for its import that the scope has ended.
  let isClosed = false

  const config = useLoader(getMapConfig, undefined, { ifNull: {} })
  const sources = computed(() => tiandituLayers(config.data.value ?? {}))
  const configFault = computed(() => {
    // Sources outweigh a failed load: as long as there are tiles to show, no fault is reported.
    if (config.loading.value || sources.value.length) return undefined
    return config.failed.value ? 'hrClock.mapConfigFailed' : 'hrClock.mapNotConfigured'
  })

  const measure = () => map.value?.measure()
  const settling = useTimeoutFn(measure, SETTLED, { immediate: false })
  useResizeObserver(host, measure)

  async function create(): Promise<void> {
    // The watcher can fire again while the import is pending; without the creating flag, two maps
    // would be put into one host.
    if (map.value || creating.value || !point.value || !sources.value.length) return
    creating.value = true
    mapFault.value = undefined
    try {
      const { createMap } = await import('./siteMap')
      // The scope may have ended during the import. The disposal has then run already, and a map
      // made now would not be removed.
      if (isClosed || !host.value) return
      const onTileError = () => (mapFault.value = 'hrClock.mapTilesFailed')
      map.value = createMap(host.value, point.value, { onPick, onTileError })
      settling.start()
    } catch {
      mapFault.value = 'hrClock.mapUnavailable'
      onFailed()
    } finally {
      creating.value = false
    }
  }

  watch([point, sources, host], create)
  // Watches the map too, because the sources are usually there before it is. New data after a
  // retry clears the tile fault and lays the tiles again.
  watch([map, config.data], () => {
    if (!map.value || config.failed.value) return
    mapFault.value = undefined
    map.value.showTiles(sources.value)
  })
  // The radius is read only once there are both a point and a map; from then on a change in what
  // it reads redraws the overlay as well.
  watchEffect(() => point.value && map.value?.drawSiteOverlay(point.value, radius()))
  onScopeDispose(() => {
    isClosed = true
    map.value?.remove()
  })

  return {
    loading: computed(() => creating.value || config.loading.value),
    configFault,
    mapFault,
    centreOn: (centre) => map.value?.centreOn(centre),
    retry: config.reload,
  }
}
