/*
 * Assembles a map provider whose components are loaded when first rendered. Its three functions
 * share the trimmed token, and thumbnail and preview draw nothing for a location that can't be
 * read.
 */
import { defineAsyncComponent, h } from 'vue'
import { normalizeLocation, type MapProvider, type PositionSource } from './location'

const OstrelGeoVisMap = defineAsyncComponent(() => import('./OstrelGeoVisMap.vue'))
const OstrelLocationPicker = defineAsyncComponent(() => import('./OstrelLocationPicker.vue'))
const OstrelLocationPreview = defineAsyncComponent(() => import('./OstrelLocationPreview.vue'))

/** Nothing without a token. */
export function createGeoVisMapProvider(
  geovisToken: string | null | undefined,
  currentLocationProvider?: PositionSource,
): MapProvider | undefined {
  const token = geovisToken?.trim()
  // A token of blanks counts as none.
  if (!token) return undefined
  return {
    thumbnail(input) {
      // The declared type doesn't hold at run time for content from elsewhere, so the input is
      // read again.
      const location = normalizeLocation(input)
      if (!location) return undefined
      const { latitude, longitude, name } = location
      return h(OstrelGeoVisMap, { token, latitude, longitude, interactive: false, label: `${name}地图` })
    },
    // Only the picker gets the position source; the other two are given their location.
    picker: (onSelect, onClose) =>
      h(OstrelLocationPicker, { token, currentLocationProvider, onSelect, onClose }),
    preview(input, onClose) {
      const location = normalizeLocation(input)
      return location ? h(OstrelLocationPreview, { token, location, onClose }) : undefined
    },
  }
}
