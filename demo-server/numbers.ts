import { day } from './clock.ts'
import { defineState, type Database } from './state.ts'

const counters = defineState(() => new Map<string, number>())

/** The next document number: a prefix, the day and the day's count, such as PO20260110003. Seeds pass their own day. */
export function nextNo(db: Database, prefix: string, date = day()): string {
  const stem = prefix + date.slice(0, 10).replaceAll('-', '')
  const count = (db(counters).get(stem) ?? 0) + 1
  db(counters).set(stem, count)
  return stem + String(count).padStart(3, '0')
}
