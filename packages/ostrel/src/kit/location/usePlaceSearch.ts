/*
 * Supplies the places a picker offers, and the centre they are searched around. It first asks for
 * the user's position, keeps the default city if there is none, and runs a search without a
 * keyword. Each later search aborts the one before, whose result, toast and loading flag are then
 * ignored.
 */
import { onScopeDispose, ref, shallowRef } from 'vue'
import type { Kit } from '../services/context'
import { findPlaces } from './geoVis'
import { readCoordinates, type Coordinates, type LocationRecord, type PositionSource } from './location'

const DEFAULT_CITY: Coordinates = { latitude: 39.919926, longitude: 116.397245 }

/** The places that the picker offers: first those around the user, then what is searched for. */
export function usePlaceSearch(
  { t, toast }: Pick<Kit, 't' | 'toast'>,
  props: { token: string; currentLocationProvider?: PositionSource },
) {
  const centre = shallowRef(DEFAULT_CITY)
  const query = ref('')
  const loading = ref(true)
  const places = shallowRef<LocationRecord[]>([])
  const selected = ref(0)
  let running: AbortController | undefined
  let isOpen = true

  onScopeDispose(() => {
    isOpen = false
    running?.abort()
  })
  void locate()

  return { centre, query, loading, places, selected, search, choose }

  async function locate() {
    const source = props.currentLocationProvider
    const position = source && (await askPosition(source))
    // Aborting can't stop a wait for the position, so without this a search would start after the
    // scope has ended.
    if (!isOpen) return
    if (position) centre.value = position
    else toast(source ? '定位权限未开启，已展示默认城市附近地点' : '无法获取当前位置，已展示默认城市附近地点')
    await search()
  }

  async function search() {
    running?.abort()
    const { signal } = (running = new AbortController())
    const keyword = query.value.trim()
    loading.value = true
    try {
      const found = await findPlaces(props.token, centre.value, keyword, signal)
      if (signal.aborted) return
      // Without a keyword the list is never empty, as the centre itself stands in. A keyword
      // without matches leaves it empty.
      places.value = found.length || keyword ? found : [here()]
      selected.value = 0
    } catch {
      if (!signal.aborted) toast('位置加载失败，请稍后重试')
    } finally {
      // After an abort, loading belongs to the newer search.
      if (!signal.aborted) loading.value = false
    }
  }

  function choose(index: number) {
    selected.value = index
    // The next search runs around the chosen place. The index must lie within places, or the
    // centre is lost.
    centre.value = places.value[index]
  }

  function here(): LocationRecord {
    const { latitude, longitude } = centre.value
    const address = t(`纬度 ${latitude.toFixed(6)}，经度 ${longitude.toFixed(6)}`)
    return { latitude, longitude, name: t('当前位置'), address }
  }
}

/**
 * A refusal, a thrown error and coordinates out of range all end as null.
 */
async function askPosition(source: PositionSource): Promise<Coordinates | null> {
  try {
    const { latitude, longitude } = await source()
    return readCoordinates(latitude, longitude)
  } catch {
    return null
  }
}
