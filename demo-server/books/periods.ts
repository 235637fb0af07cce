// The months of the books. They are closed one after the other and reopened from the last.
import type { Actor } from '../access.ts'
import { Refusal } from '../answers.ts'
import { addDays, day, now, periodOf } from '../clock.ts'
import { booksBegin } from '../history.ts'
import { defineTable, type Database } from '../state.ts'

/** The id is the period; a month without a row is open. */
export const closedPeriods = defineTable<{ id: number; closeByName: string; closeTime: string }>()

export const monthText = (period: number) =>
  `${Math.floor(period / 100)}-${String(period % 100).padStart(2, '0')}`

export function firstOpenPeriod(db: Database): number {
  const last = db(closedPeriods).rows.at(-1)
  return last ? periodOf(addDays(`${monthText(last.id)}-01`, 31)) : db(booksBegin).period
}

export const isPeriodOpen = (db: Database, date = day()): boolean => periodOf(date) >= firstOpenPeriod(db)

/** Refuses a date in a closed month or before the books begin. */
export function checkPeriodOpen(db: Database, date: string): void {
  if (isPeriodOpen(db, date)) return
  const period = periodOf(date)
  const month = monthText(period)
  throw period < db(booksBegin).period
    ? new Refusal(`期间 ${month} 早于启用期间`, `The period ${month} is before the books begin`)
    : new Refusal(`期间 ${month} 已结账`, `The period ${month} is closed`)
}

/** The last step of closing a month, after its checks and its carry-forward. */
export function lockPeriod({ db, user }: Actor, period: number): void {
  checkPeriodOpen(db, monthText(period))
  const month = monthText(firstOpenPeriod(db))
  if (period !== firstOpenPeriod(db)) throw new Refusal(`请先结账 ${month}`, `Close ${month} first`)
  db(closedPeriods).insert({ id: period, closeByName: user.nickname, closeTime: now() })
}

export function unlockPeriod({ db }: Actor, period: number): void {
  if (db(closedPeriods).rows.at(-1)?.id !== period) {
    throw new Refusal('只能反结账最近一个已结账的期间', 'Only the period closed last can be reopened')
  }
  db(closedPeriods).remove([period])
}
