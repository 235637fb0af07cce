// Loaded only when a map is really drawn.
import L from 'leaflet'
import 'leaflet/dist/leaflet.css'
import type { GeoPoint } from '@/utils/hr/geoPoint'
import { translate } from '@/utils/i18n'
import { PROVIDER_HOME, type TileSource } from './tileLayers'

/**
 * What the caller can do with the map once it exists. None of these calls onPick, so a picked
 * point can be drawn without setting off another pick.
 */
export interface SiteMap {
  showTiles: (sources: TileSource[]) => void
  drawSiteOverlay: (point: GeoPoint, radius: number) => void
  centreOn: (point: GeoPoint) => void
  measure: () => void
  remove: () => void
}

/**
 * onPick reports a clicked or dragged-to place. A click doesn't move the marker by itself; that
 * takes a call of drawSiteOverlay with the point.
 */
interface MapEvents {
  onPick: (point: GeoPoint) => void
  onTileError: () => void
}

/**
 * The zoom to start with, and the least that centreOn goes to.
 */
const CLOSE_UP = 17
/** The tiles look the same in both themes. */
const BLUE = '#1677ff'
const PIN = `<svg viewBox="0 0 30 38" aria-hidden="true">
  <path d="M15 34 5.5 19.5a11.5 11.5 0 1 1 19 0z" fill="${BLUE}" stroke="#fff" stroke-width="2"/>
  <circle cx="15" cy="13" r="4" fill="#fff"/>
</svg>`

const toLatLng = ({ latitude, longitude }: GeoPoint) => L.latLng(latitude, longitude)

export function createMap(host: HTMLElement, centre: GeoPoint, { onPick, onTileError }: MapEvents): SiteMap {
  const start = toLatLng(centre)
  const map = L.map(host, { center: start, zoom: CLOSE_UP, minZoom: 3, maxZoom: 19 })
  const label = translate('hrClock.mapMarker')
  // The anchor is the tip of the pin, where its path starts at 15, 34. The empty class name drops
  // Leaflet's default box around the icon.
  const icon = L.divIcon({ html: PIN, className: '', iconSize: [30, 38], iconAnchor: [15, 34] })
  const marker = L.marker(start, { draggable: true, title: label, alt: label, icon }).addTo(map)
  // Not interactive, so that a click inside the circle still reaches the map and picks a place.
  const style = { color: BLUE, weight: 2, fillColor: BLUE, fillOpacity: 0.12, interactive: false }
  // Has no extent until drawSiteOverlay sets a radius.
  const circle = L.circle(start, { radius: 0, ...style }).addTo(map)
  let layers: L.TileLayer[] = []

  function pick(place: L.LatLng): void {
    // On a map moved past the date line longitudes run beyond 180; wrap turns 190 into -170.
    const { lat, lng } = place.wrap()
    onPick({ latitude: lat, longitude: lng })
  }

  function rebuildTileLayers(sources: TileSource[]): void {
    // The listener goes before the layer does, so a layer on its way out can't report an error any
    // more.
    for (const layer of layers) layer.off('tileerror', onTileError).remove()
    const credit = `<a href="${PROVIDER_HOME}" target="_blank" rel="noopener noreferrer">${translate('hrClock.mapProviderName')}</a>`
    layers = sources.map(({ url, options }, index) =>
      L.tileLayer(url, { ...options, attribution: index === 0 ? credit : undefined })
        .on('tileerror', onTileError)
        .addTo(map),
    )
  }

  map.attributionControl.setPrefix(false)
  map.on('click', ({ latlng }) => pick(latlng))
  // Waits for the end of the drag, so that one drag reports one point.
  marker.on('dragend', () => pick(marker.getLatLng()))

  return {
    showTiles: rebuildTileLayers,
    drawSiteOverlay(point, radius) {
      marker.setLatLng(toLatLng(point))
      circle.setLatLng(toLatLng(point)).setRadius(radius)
    },
    // Zooms in if needed but not out: from 15 it goes to 17, and at 19 it stays.
    centreOn: (point) => map.setView(toLatLng(point), Math.max(CLOSE_UP, map.getZoom()), { animate: false }),
    // Leaflet remembers the size of its host, so this is needed after the host was resized or
    // first shown.
    measure: () => map.invalidateSize({ pan: false }),
    remove() {
      // Rebuilding from an empty list takes the layers and their error listeners away before the
      // map itself goes.
      rebuildTileLayers([])
      map.remove()
    },
  }
}
