/*
 * Asks the GeoVis services for places, turns their differing answers into location records, and
 * builds tile addresses. findPlaces sends one or two requests through geoVisRequest; geoVisPlaces
 * then looks for the list inside the answer and keeps the entries with usable coordinates. A
 * failed request counts as an empty list unless the caller aborted it, in which case the failure
 * is passed on.
 */
import { isPlainObject, plainObject, textOf, type PlainObject } from '../../engine/values'
import { firstFilled } from '../presentation/content'
import { readCoordinates, type Coordinates, type LocationRecord } from './location'
import type { Tile } from './mercator'

const BASE_URL = 'https://api.open.geovisearth.com'
const NEARBY_PATH = '/pj/geo/v2/poi/circle'
const GEOCODING_PATH = '/pj/geo/v2/geocode/geo'
const FIRST_PAGE = { pageNum: 1, pageSize: 20 }
const LIST_KEYS = ['list', 'records', 'rows', 'pois', 'results', 'result', 'data']
const MAX_DEPTH = 7

type Query = Record<string, string | number>

export function tileUrl(token: string, zoom: number, { column, row }: Tile): string {
  return address(`/map/v1/vec/${zoom}/${column}/${row}`, { format: 'png', tmsIds: 'w', token })
}

/** The places near the centre, or those that match the keyword there and anywhere. A refused call gives none. */
export async function findPlaces(
  token: string,
  centre: Coordinates,
  keyword: string,
  signal: AbortSignal,
): Promise<LocationRecord[]> {
  // Longitude comes first: latitude 30 and longitude 120 give "120,30".
  const location = `${centre.longitude},${centre.latitude}`
  const ask = (path: string, query: Query) =>
    geoVisRequest(token, path, { ...query, ...FIRST_PAGE }, signal).then(geoVisPlaces, (failure) => {
      // Without this an aborted search would look like one that found nothing.
      if (signal.aborted) throw failure
      return []
    })
  if (!keyword) return ask(NEARBY_PATH, { location, radius: 3000 })
  const lists = await Promise.all([
    ask(NEARBY_PATH, { location, keyword, radius: 50_000 }),
    ask(GEOCODING_PATH, { keyword }),
  ])
  const keyOf = (place: LocationRecord) => `${place.longitude},${place.latitude}|${place.name}`
  // A repeated key keeps its first position but takes the later record, so the geocoded entry,
  // which may carry an address, replaces the nearby one.
  return [...new Map(lists.flat().map((place) => [keyOf(place), place])).values()]
}

export async function geoVisRequest(
  token: string,
  path: string,
  query: Query,
  signal?: AbortSignal,
): Promise<unknown> {
  const response = await fetch(address(path, { token, ...query }), {
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
    signal,
  })
  if (!response.ok) throw new Error(`GeoVis ${response.status}`)
  const body = plainObject(await response.json())
  // A refusal can arrive with a successful HTTP status, so the code in the body is checked as
  // well.
  if (!['0', '200'].includes(textOf(body.code))) {
    throw new Error(firstFilled(body, ['info', 'msg']) || 'GeoVis request failed')
  }
  return body.data
}

export function geoVisPlaces(answer: unknown): LocationRecord[] {
  return entriesOf(answer, 0)
    .filter(isPlainObject)
    .flatMap((entry) => {
      const point = coordinatesOf(entry)
      // The empty array vanishes in flatMap, which drops the entry.
      if (!point) return []
      const name = firstFilled(entry, ['name', 'title', 'formattedAddress', 'address']) || '位置'
      const where = firstFilled(entry, ['formattedAddress', 'matchedAddress', 'address'])
      return { ...point, name, ...(where && { address: where }) }
    })
}

/** Each service wraps its list in its own way. */
function entriesOf(value: unknown, depth: number): unknown[] {
  if (Array.isArray(value)) return value
  if (!isPlainObject(value) || depth > MAX_DEPTH) return []
  // The first key that holds entries wins, and an empty array ends the search too. For { result: {
  // pois: [...] } } the walk enters "result" at depth 1 and finds the array at depth 2.
  for (const key of LIST_KEYS) {
    const entries = entriesOf(value[key], depth + 1)
    if (entries.length || Array.isArray(value[key])) return entries
  }
  // An answer can be a single place without any list around it.
  return coordinatesOf(value) ? [value] : []
}

function coordinatesOf(entry: PlainObject): Coordinates | null {
  // A pair such as "120.1,30.2" splits into longitude, then latitude; an array of two numbers
  // turns into the same text.
  const pair = entry.location ?? entry.lnglat ?? entry.lonlat
  const [longitude, latitude] =
    pair == null ? [entry.lng ?? entry.lon ?? entry.longitude] : String(pair).split(',')
  return readCoordinates(latitude ?? entry.latitude, longitude)
}

/**
 * URLSearchParams escapes the values, so a keyword containing "&" stays one value.
 */
function address(path: string, query: Query): string {
  const pairs = Object.entries(query).map(([name, value]) => [name, String(value)])
  return `${BASE_URL}${path}?${new URLSearchParams(pairs)}`
}
