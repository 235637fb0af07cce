/*
 * Describes places and the functions that draw them, and reads places from loosely shaped input.
 * normalizeLocation accepts several field names and relies on readCoordinates, which gives null
 * unless both degrees are within range.
 */
import type { VNodeChild } from 'vue'
import { plainObject, textOf } from '../../engine/values'

export interface Coordinates {
  latitude: number
  longitude: number
}

/** Also the content of a "loc" message. */
export interface LocationRecord extends Coordinates {
  name: string
  address?: string
}

/** Tells where the user is. */
export type PositionSource = () => Coordinates | Promise<Coordinates>

/**
 * Each part is optional, so callers must expect any of them to be missing.
 */
export interface MapProvider {
  thumbnail?: (location: LocationRecord) => VNodeChild
  picker?: (select: (place: LocationRecord) => void, close: () => void) => VNodeChild
  preview?: (location: LocationRecord, close: () => void) => VNodeChild
}

export function normalizeLocation(value: unknown): LocationRecord | null {
  const raw = plainObject(value)
  const point = readCoordinates(raw.latitude ?? raw.lat, raw.longitude ?? raw.lng ?? raw.lon)
  if (!point) return null
  const name = textOf(raw.name ?? raw.title ?? raw.address).trim() || '位置'
  const address = textOf(raw.address ?? raw.formattedAddress ?? raw.matchedAddress).trim()
  return { ...point, name, ...(address && { address }) }
}

export function readCoordinates(rawLatitude: unknown, rawLongitude: unknown): Coordinates | null {
  const latitude = readDegrees(rawLatitude, 90)
  const longitude = readDegrees(rawLongitude, 180)
  // Compared with null because 0 is a valid degree.
  return latitude === null || longitude === null ? null : { latitude, longitude }
}

function readDegrees(value: unknown, limit: number): number | null {
  const text = textOf(value).trim()
  // Empty text is ruled out first, as Number('') would be 0. Text that isn't a number becomes NaN
  // and fails the comparison.
  return text && Math.abs(Number(text)) <= limit ? Number(text) : null
}
