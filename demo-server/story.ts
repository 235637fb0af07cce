import type { Database } from './state.ts'
import type { Actor } from './user.ts'

/** The parts of a working day, in their order. */
export type Stage = 'open' | 'plan' | 'buy' | 'inspect' | 'make' | 'sell' | 'settle' | 'book' | 'close'

export type Act = (by: Actor) => void
type RepeatedAct = (by: Actor, turn: number) => void

/**
 * What a module's `history` gets. While an act runs, `day()`, `now()` and `period()` are those of its day. `who` is a
 * user name. What would happen after today is left out, so the newest documents are under way by themselves.
 */
export interface Story {
  db: Database
  /** The real day, also during an act. */
  today: string
  /** On a date, or so many days from today (-30). */
  on: (date: string | number, stage: Stage, who: string, act: Act) => void
  /** Within an act: so many days later; 0 needs the same or a later stage. */
  after: (days: number, stage: Stage, who: string, act: Act) => void
  /** Every so many days, the last time today. The turns and their distance from today are the same on any date. */
  every: (days: number, stage: Stage, who: string, act: RepeatedAct) => void
  /** On this day of each month; 31 is always the last one. */
  monthly: (date: number, stage: Stage, who: string, act: RepeatedAct) => void
  /** Chance that falls the same way at every start, whatever other modules draw. Both ends are included. */
  between: (least: number, most: number) => number
  pick: <T>(choices: readonly T[]) => T
}
