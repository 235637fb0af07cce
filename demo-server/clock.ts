// Dates as the API writes them, in the company's time zone (UTC+08:00). Seeds take them relative to today, so that the
// demo never looks old.

const DAY = 86_400_000
const ZONE = 8 * 3_600_000

let last = { time: 0, text: '1970-01-01T08:00:00.000Z' }

/** Seeds ask for the same moment over and over. */
function text(time: number): string {
  if (time !== last.time) last = { time, text: new Date(time + ZONE).toISOString() }
  return last.text
}

const parse = (time: string) => Date.parse(`${time.slice(0, 10)}T${time.slice(11) || '12:00:00'}+08:00`)

let shift = 0
let stopped: number | null = null

const instant = () => stopped ?? Date.now() + shift

/**
 * For tests and journeys: the clock runs on from "YYYY-MM-DD" (noon) or "YYYY-MM-DD HH:mm:ss"; null puts it right.
 * All servers of a process share it.
 */
export function setClock(time: string | null): void {
  shift = time === null ? 0 : parse(time) - Date.now()
}

/** Runs something with the clock standing at another time; null is the present. */
export function atTime<T>(time: string | null, act: () => T): T {
  const before = stopped
  stopped = time === null ? null : parse(time)
  try {
    return act()
  } finally {
    stopped = before
  }
}

export const addDays = (date: string, days: number): string => text(parse(date) + days * DAY).slice(0, 10)

/** The month of a date as the number YYYYMM. */
export const periodOf = (date: string): number => Number(date.slice(0, 4) + date.slice(5, 7))

/** Whether it is "YYYY-MM-DD" of a day that exists. */
export const isDate = (value: unknown): value is string =>
  typeof value === 'string' && !Number.isNaN(parse(value)) && addDays(value, 0) === value

/** "YYYY-MM-DD", as many days from today as given. */
export const day = (offset = 0): string => text(instant() + offset * DAY).slice(0, 10)

/** For a wanted day: nobody can keep one that is over, so it counts as none. */
export const unlessOver = (date: string | null): string | null => (date && date >= day() ? date : null)

/** "YYYY-MM-DD HH:mm:ss" of this moment. */
export const now = (): string => text(instant()).slice(0, 19).replace('T', ' ')

/** A time on another day, never in the future when that day is today or earlier. */
export function moment(offset: number, clock = '09:30:00'): string {
  const time = `${day(offset)} ${clock}`
  return offset <= 0 && time > now() ? now() : time
}

/** The month as the number YYYYMM, as many months from this one as given. */
export function period(offset = 0): number {
  const [year = 0, month = 1] = day().split('-').map(Number)
  const months = year * 12 + month - 1 + offset
  return Math.floor(months / 12) * 100 + (months % 12) + 1
}

/** A day of another month: `monthDay(-1, 5)` is the fifth of last month, and 31 is any month's last day. */
export function monthDay(offset: number, date: number): string {
  const month = String(period(offset))
  const last = new Date(Date.UTC(Number(month.slice(0, 4)), Number(month.slice(4)), 0)).getUTCDate()
  return `${month.slice(0, 4)}-${month.slice(4)}-${String(Math.min(date, last)).padStart(2, '0')}`
}

/** "YYYY-MM-01" of a month YYYYMM. */
export const firstDayOf = (month: number): string =>
  `${String(month).slice(0, 4)}-${String(month).slice(4)}-01`

/** The same day of a later month, or that month's last. */
export const addMonths = (date: string, months: number): string =>
  atTime(date, () => monthDay(months, Number(date.slice(8, 10))))
