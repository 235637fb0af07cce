// The stand-in keeps no timers: what waits for its day is done before the first request of that day.
import { actor } from './access.ts'
import { day } from './clock.ts'
import { announce, defineSignal } from './signals.ts'
import { defineState, type Database } from './state.ts'
import { forGood } from './undo.ts'

export const dayBegan = defineSignal<null>()

const latest = defineState(() => ({ day: day() }), { lasting: true })

export function beginDay(db: Database): void {
  const today = day()
  if (db(latest).day === today) return
  db(latest).day = today
  forGood(() => announce(actor(db, 1), dayBegan, null))
}
