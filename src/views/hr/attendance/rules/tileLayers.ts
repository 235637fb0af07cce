/*
 * Turns the map configuration into the tile layers that Leaflet draws, or into an empty list when
 * the configuration cannot be used.
 */
import type { TileLayerOptions } from 'leaflet'
import type { MapConfig } from '@/api/hr/clock'

export interface TileSource {
  url: string
  options: TileLayerOptions
}

export const PROVIDER_HOME = 'https://www.tianditu.gov.cn/'

/** The base map and its place names above it; none without a usable key. */
export function tiandituLayers({ provider, configured, webKey }: Partial<MapConfig>): TileSource[] {
  const key = typeof webKey === 'string' ? webKey.trim() : ''
  // The key goes into the URL unescaped, which works because nothing but 32 hex digits, in either
  // case, passes after trimming.
  if (provider !== 'TIANDITU' || configured !== true || !/^[\da-f]{32}$/i.test(key)) return []
  // The index sets the stacking: vec gets zIndex 1 and cva gets 2, so the names lie over the map.
  // At zoom 19 Leaflet enlarges the tiles of level 18.
  return ['vec', 'cva'].map((layer, index) => ({
    url:
      `https://t{s}.tianditu.gov.cn/${layer}_w/wmts?SERVICE=WMTS&REQUEST=GetTile&VERSION=1.0.0&LAYER=${layer}` +
      `&STYLE=default&TILEMATRIXSET=w&FORMAT=tiles&TILEMATRIX={z}&TILEROW={y}&TILECOL={x}&tk=${key}`,
    options: {
      subdomains: '01234567',
      minZoom: 1,
      maxNativeZoom: 18,
      maxZoom: 19,
      zIndex: index + 1,
      updateWhenIdle: true,
      detectRetina: false,
      referrerPolicy: 'strict-origin-when-cross-origin',
    },
  }))
}
