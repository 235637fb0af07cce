import type { ScanLine } from './scan'

export interface Held {
  qty: number | null
  serials: string[]
}

/** Goods that go to a location, which may be scanned after them. */
export interface StowLine extends ScanLine, Held {
  /** What the line held before goods came that still wait for their location. */
  before?: Held
}

/** To be called before goods are added whose location isn't known yet. */
export const awaitLocation = (line: StowLine): void =>
  void (line.before ??= { qty: line.qty, serials: [...line.serials] })

/** Without the goods that still wait for their location. */
export function keptOf({ qty, serials, serialEnabled, before }: StowLine): Held {
  if (!before) return { qty, serials }
  const kept = serials.filter((serial) => before.serials.includes(serial))
  return { qty: serialEnabled === 1 ? kept.length : before.qty, serials: kept }
}

/** A line has one location: what waits can't go elsewhere, and isn't counted then. */
export const isDivided = (line: StowLine, locationId: number | null): boolean =>
  Boolean(line.before && locationId && keptOf(line).qty)
