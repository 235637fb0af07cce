// Dates as the API writes them, in the company's time zone (UTC+08:00). Seeds take them relative to today, so that the
// demo never looks old.

const DAY = 86_400_000
const ZONE = 8 * 3_600_000

const text = (time: number) => new Date(time + ZONE).toISOString()

/** "YYYY-MM-DD", as many days from today as given. */
export const day = (offset = 0): string => text(Date.now() + offset * DAY).slice(0, 10)

/** "YYYY-MM-DD HH:mm:ss" of this moment. */
export const now = (): string => text(Date.now()).slice(0, 19).replace('T', ' ')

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

/** A day of another month: `monthDay(-1, 5)` is the fifth of last month. */
export function monthDay(offset: number, date: number): string {
  const month = String(period(offset))
  return `${month.slice(0, 4)}-${month.slice(4)}-${String(date).padStart(2, '0')}`
}
