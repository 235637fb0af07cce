/*
 * Checks how loose location input is read, how the projection and tile list behave at the edges of
 * the world, and how place searches are merged. The search test replaces the global fetch, which
 * is put back after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { findPlaces } from './geoVis'
import { normalizeLocation } from './location'
import { projectMercator, tilesAround, unprojectMercator } from './mercator'

afterEach(() => vi.unstubAllGlobals())

// Limits themselves are accepted. A blank name gives the default, not the title, because only null
// or undefined moves on to the next field.
it.each([
  [
    { lat: ' 90 ', lon: -180, title: '北极' },
    { latitude: 90, longitude: -180, name: '北极' },
  ],
  [
    { lat: 0, lng: 0, name: ' ', title: '不用', matchedAddress: '海上' },
    { latitude: 0, longitude: 0, name: '位置', address: '海上' },
  ],
  [{ latitude: '', longitude: 1 }, null],
  [{ latitude: 90.1, longitude: 1 }, null],
  [{ latitude: true, longitude: 1 }, null],
])('normalises %j', (input, record) => expect(normalizeLocation(input)).toEqual(record))

it('wraps the world at the antimeridian and ends it at the poles', () => {
  const edge = { latitude: 90, longitude: 179 }
  const { x, y } = projectMercator(edge, 2)
  for (const turns of [0, -5]) {
    // The world is 1024 pixels wide at zoom 2, so 256 pixels are 90 degrees: 179 + 90 = 269, which
    // wraps to -91.
    const panned = unprojectMercator({ x: x + 256 + turns * 1024, y }, 2)
    expect(panned.longitude).toBeCloseTo(-91)
    expect(panned.latitude).toBeCloseTo(85.05112878)
  }
  const tiles = tilesAround(edge, 2, 100, 100)
  // Columns 2 to 5 wrap to 2, 3, 0, 1; rows -2 and -1 lie beyond the pole and are dropped.
  expect(tiles.map(({ column, row }) => `${column}/${row}`).join(' ')).toBe('2/0 3/0 0/0 1/0 2/1 3/1 0/1 1/1')
})

it('lists a place once that both services know, and takes a refusal as no places', async () => {
  const nearby = { result: { pois: [{ name: '西湖', location: '120.1,30.2' }, { name: '无坐标' }] } }
  const geocoded = { name: '西湖', lng: 120.1, latitude: 30.2, formattedAddress: '杭州' }
  const search = () => findPlaces('t', { latitude: 30, longitude: 120 }, '西湖', new AbortController().signal)
  vi.stubGlobal('fetch', async (url: string) =>
    Response.json({ code: 200, data: url.includes('circle') ? nearby : geocoded }),
  )
  expect(await search()).toEqual([{ latitude: 30.2, longitude: 120.1, name: '西湖', address: '杭州' }])
  vi.stubGlobal('fetch', async () => Response.json({ code: 401, data: nearby }))
  expect(await search()).toEqual([])
})
