import dayjs from 'dayjs'
import 'dayjs/locale/zh-cn'
import advancedFormat from 'dayjs/plugin/advancedFormat'
import customParseFormat from 'dayjs/plugin/customParseFormat'
import localeData from 'dayjs/plugin/localeData'
import utc from 'dayjs/plugin/utc'
import weekday from 'dayjs/plugin/weekday'
import weekOfYear from 'dayjs/plugin/weekOfYear'
import weekYear from 'dayjs/plugin/weekYear'
import { isZhLocale } from './i18n'

for (const plugin of [utc, customParseFormat, advancedFormat, weekday, localeData, weekOfYear, weekYear]) {
  dayjs.extend(plugin)
}
dayjs.locale(isZhLocale() ? 'zh-cn' : 'en')

const OFFSET_MINUTES = 480
const OFFSET_MS = OFFSET_MINUTES * 60_000

/** One instant with its wall clock at UTC+08:00, whatever zone the browser runs in. */
export type ZonedDate = dayjs.Dayjs
export type DateInput = dayjs.ConfigType

interface ZonedDateFunction extends Omit<typeof dayjs, 'unix'> {
  (input?: DateInput, format?: string | string[], strict?: boolean): ZonedDate
  unix(seconds: number | string): ZonedDate
}

function zoned(input?: DateInput, format?: string | string[], strict?: boolean): ZonedDate {
  if (input instanceof ZonedValue) return fromWall(input.wall.clone())
  if (typeof input !== 'string') return fromInstant(dayjs(input))
  if (Array.isArray(format)) return firstValid(input, format, strict)
  if (format) {
    return readsInstant(format)
      ? fromInstant(dayjs(input, format, strict))
      : fromWall(dayjs.utc(input, format, strict))
  }
  return hasZone(input) ? fromInstant(dayjs(input)) : fromWall(dayjs.utc(input))
}

export const zonedDate: ZonedDateFunction = Object.assign(zoned, dayjs, {
  unix: (seconds: number | string) => zoned(Number(seconds) * 1000),
})

export const getTodayDate = (): string => zonedDate().format('YYYY-MM-DD')

/** What begins today has begun. */
export const isFutureDay = (date: DateInput): boolean =>
  Boolean(date) && zonedDate(date).format('YYYY-MM-DD') > getTodayDate()

/** What ends today still holds. */
export const isPastDay = (date: DateInput): boolean =>
  Boolean(date) && zonedDate(date).format('YYYY-MM-DD') < getTodayDate()

/** For `show-time` of a picker: a day alone would mean its midnight. */
export const withUsualTime = (time: string) => ({ defaultOpenValue: zonedDate(time, 'HH:mm:ss') })

export const mondayOf = (date: ZonedDate): ZonedDate => date.subtract((date.day() + 6) % 7, 'day')

/** From the first of this month to today, for a range picker. */
export const getMonthToDate = (): [first: string, today: string] => [
  zonedDate().format('YYYY-MM-01'),
  getTodayDate(),
]

/** A list's filter as its request takes it: the chosen range as its first and its last day. */
export const withDates = <Filter extends { range?: [string, string] | null }>({
  range,
  ...others
}: Filter) => ({
  ...others,
  beginDate: range?.[0] || undefined,
  endDate: range?.[1] || undefined,
})

/** The library's own search through a list of formats leaves UTC mode, so each is tried here. */
function firstValid(input: string, formats: string[], strict?: boolean): ZonedDate {
  for (const format of formats) {
    const date = zoned(input, format, strict)
    if (date.isValid()) return date
  }
  return dayjs(null)
}

function hasZone(text: string) {
  return /(?:z|[+-]\d{2}:?\d{2})$/i.test(text)
}

/** Zones and epoch numbers count only where the format reads them: the end of 01-05-2024 is a year. */
function readsInstant(format: string) {
  return /[ZXx]/.test(format.replace(/\[[^\]]*\]/g, ''))
}

function fromWall(wall: dayjs.Dayjs): ZonedDate {
  return wall.isValid() ? (new ZonedValue(wall) as unknown as ZonedDate) : wall
}

function fromInstant(instant: dayjs.Dayjs): ZonedDate {
  return instant.isValid() ? fromWall(instant.utc().add(OFFSET_MS)) : instant
}

/**
 * The wall clock is kept as a library value in UTC mode, where no daylight saving interferes; the true
 * instant is that value minus the offset. The operations are added below.
 */
class ZonedValue {
  constructor(readonly wall: dayjs.Dayjs) {}
}

type Operation = (this: ZonedValue, ...args: never[]) => unknown

const instantOf = (value: ZonedValue) => value.wall.valueOf() - OFFSET_MS

const ownOperations: Record<string, Operation> & ThisType<ZonedValue> = {
  valueOf() {
    return instantOf(this)
  },
  unix() {
    return Math.floor(instantOf(this) / 1000)
  },
  toDate() {
    return new Date(instantOf(this))
  },
  toISOString() {
    return new Date(instantOf(this)).toISOString()
  },
  toJSON() {
    return new Date(instantOf(this)).toISOString()
  },
  toString() {
    return new Date(instantOf(this)).toUTCString()
  },
  utcOffset: () => OFFSET_MINUTES,
  isUTC: () => false,
  utc() {
    return dayjs.utc(instantOf(this)).locale(this.wall.locale())
  },
  local() {
    return dayjs(instantOf(this)).locale(this.wall.locale())
  },
  format(template = 'YYYY-MM-DDTHH:mm:ssZ') {
    return this.wall.format(
      template.replace(/\[[^\]]*\]|ZZ?|x|X/g, (token: string) => {
        if (token === 'Z') return '[+08:00]'
        if (token === 'ZZ') return '[+0800]'
        if (token === 'x') return `[${instantOf(this)}]`
        if (token === 'X') return `[${Math.floor(instantOf(this) / 1000)}]`
        return token
      }),
    )
  },
}

const COMPARISONS = new Set(['diff', 'isBefore', 'isAfter', 'isSame'])

function wallOperation(name: string): Operation {
  return function (...args: unknown[]) {
    const [first, ...rest] = args
    const plainArgs = COMPARISONS.has(name) ? [unwrap(zoned(first as DateInput)), ...rest] : args.map(unwrap)
    const operation = this.wall[name as keyof dayjs.Dayjs] as (...args: unknown[]) => unknown
    const result = operation.apply(this.wall, plainArgs)
    return dayjs.isDayjs(result) ? fromWall(result) : result
  }
}

function unwrap(value: unknown) {
  return value instanceof ZonedValue ? value.wall : value
}

// Inheriting from the library's prototype lets its own functions and the pickers recognise the values.
Object.setPrototypeOf(ZonedValue.prototype, dayjs.prototype)
for (const name of Object.getOwnPropertyNames(dayjs.prototype)) {
  if (name === 'constructor') continue
  Object.defineProperty(ZonedValue.prototype, name, { value: ownOperations[name] ?? wallOperation(name) })
}
// Keeps Vue from wrapping the values, which never change, in reactive proxies.
Object.defineProperty(ZonedValue.prototype, '__v_skip', { value: true })
