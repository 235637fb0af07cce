/*
 * Converts between degrees and pixels of a square Web Mercator world, and lists the tiles around a
 * centre. Pixel 0,0 is the north-west corner, and the world doubles in size with each zoom level.
 * Longitude goes round while latitude ends, so columns wrap and rows outside the world are
 * dropped.
 */
import type { Coordinates } from './location'

export interface Point {
  x: number
  y: number
}

/** A tile of the world and where it stands in the view. */
export interface Tile extends Point {
  key: string
  column: number
  row: number
}

const TILE_SIZE = 256
/**
 * At this latitude the projected world is exactly square.
 */
const MAX_LATITUDE = 85.05112878

export const clampZoom = (zoom: number): number => Math.min(18, Math.max(2, Math.round(zoom)))

export function projectMercator({ latitude, longitude }: Coordinates, zoom: number): Point {
  const world = TILE_SIZE * 2 ** zoom
  // Unclamped, a latitude of 90 would divide by zero below.
  const sine = Math.sin((clampLatitude(latitude) * Math.PI) / 180)
  return {
    x: ((longitude + 180) / 360) * world,
    y: (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * world,
  }
}

export function unprojectMercator({ x, y }: Point, zoom: number): Coordinates {
  const world = TILE_SIZE * 2 ** zoom
  const latitude = (Math.atan(Math.sinh(Math.PI * (1 - (2 * y) / world))) * 180) / Math.PI
  // Longitude ends up from -180 up to but not including 180, so 180 itself comes back as -180.
  return { latitude: clampLatitude(latitude), longitude: wrap((x / world) * 360, 360) - 180 }
}

/** The tiles that cover the view, and one ring around it to drag into. */
export function tilesAround(centre: Coordinates, zoom: number, width: number, height: number): Tile[] {
  const count = 2 ** zoom
  const middle = projectMercator(centre, zoom)
  const left = middle.x - width / 2
  const top = middle.y - height / 2
  // Key and x use the unwrapped column: at zoom 2, columns 0 and 4 show the same tile but stand in
  // two places.
  return covering(top, height)
    .filter((row) => row >= 0 && row < count)
    .flatMap((row) =>
      covering(left, width).map((column) => ({
        key: `${zoom}/${column}/${row}`,
        column: wrap(column, count),
        row,
        x: column * TILE_SIZE - left,
        y: row * TILE_SIZE - top,
      })),
    )
}

function covering(start: number, length: number): number[] {
  // For start 300 and length 400 the view touches tiles 1 and 2, and the ring makes it 0 to 3.
  const first = Math.floor(start / TILE_SIZE) - 1
  const last = Math.floor((start + length) / TILE_SIZE) + 1
  return Array.from({ length: last - first + 1 }, (_, index) => first + index)
}

function clampLatitude(latitude: number): number {
  return Math.min(MAX_LATITUDE, Math.max(-MAX_LATITUDE, latitude))
}

function wrap(value: number, period: number): number {
  // The remainder keeps the sign of the value: -1 % 4 is -1, and adding 4 gives 3.
  return ((value % period) + period) % period
}
