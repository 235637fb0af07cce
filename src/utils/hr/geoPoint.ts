/** WGS84 degrees. */
export interface GeoPoint {
  latitude: number
  longitude: number
}

/** As a form holds it. */
export interface TypedPoint {
  latitude?: number | null
  longitude?: number | null
}

/** About a tenth of a metre. */
export const COORDINATE_DECIMALS = 6

const isWithin = (degrees: unknown, limit: number) =>
  typeof degrees === 'number' && Math.abs(degrees) <= limit

export const isValidPoint = <Point extends TypedPoint>(point: Point): point is Point & GeoPoint =>
  isWithin(point.latitude, 90) && isWithin(point.longitude, 180)

export const roundPoint = ({ latitude, longitude }: GeoPoint): GeoPoint => ({
  latitude: Number(latitude.toFixed(COORDINATE_DECIMALS)),
  longitude: Number(longitude.toFixed(COORDINATE_DECIMALS)),
})

export const formatPoint = ({ latitude, longitude }: GeoPoint): string =>
  `${latitude.toFixed(COORDINATE_DECIMALS)}, ${longitude.toFixed(COORDINATE_DECIMALS)}`
