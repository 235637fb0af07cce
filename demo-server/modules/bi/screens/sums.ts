/*
 * Small helpers that the screens share for dates, rates, grouping and dictionary labels.
 */
import { day } from '../../../clock.ts'
import { loadedModules } from '../../../module.ts'
import type { Database } from '../../../state.ts'

/** The rows of a live list. */
export const LATEST = 20

/**
 * Runs from thirteen days ago to today, oldest first, with both ends included.
 */
export const lastFortnight = (): string[] => Array.from({ length: 14 }, (_, index) => day(index - 13))

/**
 * A missing date is never in this month.
 */
export const isThisMonth = (date: string | null | undefined): boolean =>
  Boolean(date?.startsWith(day().slice(0, 7)))

/** To one decimal; null when there is no whole. */
export const percent = (part: number, whole: number): number | null =>
  whole ? Math.round((part * 1000) / whole) / 10 : null

/**
 * Groups come in the order their keys first appear, and none is empty.
 */
export function groups<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key): [Key, Item[]][] {
  const found = new Map<Key, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    // push returns the new length, at least 1, so the condition holds only when the key has no
    // list yet.
    if (!found.get(key)?.push(item)) found.set(key, [item])
  }
  return [...found]
}

/**
 * The first match among the loaded modules wins; an unknown value is shown as it is.
 */
export function labelOf(db: Database, type: string, value: string | null | undefined): string {
  const items = db(loadedModules).flatMap(({ dicts }) => dicts?.[type]?.items ?? [])
  return items.find((item) => item.value === value)?.label ?? value ?? ''
}
