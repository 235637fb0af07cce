/*
 * Builds links that open a place in three public map services. The first takes longitude before
 * latitude, the other two the reverse.
 */
import type { LocationRecord } from './location'

/** Names the kit to the map pages that ask who links to them. */
const SOURCE_TAG = 'webapp.ostrel.kit'

export function mapNavigationLinks(place: LocationRecord): { name: string; url: string }[] {
  // Fixed decimals also keep tiny values out of exponent form: 1e-7 becomes "0.000000".
  const latitude = place.latitude.toFixed(6)
  const longitude = place.longitude.toFixed(6)
  // The coordinates are passed on unconverted, so the link names their system, here and in
  // coord_type below.
  const amap = new URLSearchParams({
    position: `${longitude},${latitude}`,
    name: place.name,
    coordinate: 'wgs84',
    callnative: '1',
    src: SOURCE_TAG,
  })
  const baidu = new URLSearchParams({
    location: `${latitude},${longitude}`,
    title: place.name,
    content: place.name,
    output: 'html',
    coord_type: 'wgs84',
    src: SOURCE_TAG,
  })
  return [
    { name: '高德地图', url: `https://uri.amap.com/marker?${amap}` },
    { name: '百度地图', url: `https://api.map.baidu.com/marker?${baidu}` },
    {
      name: 'Google 地图',
      url: `https://www.google.com/maps/dir/?api=1&destination=${latitude},${longitude}`,
    },
  ]
}
