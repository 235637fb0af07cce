import { zonedDate, type ZonedDate } from '@/utils/date'
import { narrow } from '@/utils/halfWidth'

type Reading = ZonedDate | undefined
export type DateKind = 'date' | 'datetime' | 'week' | 'month' | 'quarter' | 'year' | 'time'

interface Usual {
  /** What a day alone means. */
  time?: string
  /** What a day without a year means: the first such day from here on. Unless given, it is the one nearest to today. */
  from?: ZonedDate
  /** Where that day may not be chosen, but the same one a year before, this is meant. */
  isOpen?: (date: ZonedDate) => boolean
}

/**
 * Reads a date in any way that people write it. Null stands for an empty text, nothing for one that isn't plainly one
 * date: 05/01/2026 is the 5th of January here and the 1st of May there.
 */
export function readDate(text: string, kind: DateKind, usual: Usual = {}): ZonedDate | null | undefined {
  const plain = plainText(text)
  if (!plain) return null
  if (kind === 'time') return at(zonedDate(), readTime(plain))
  const [, day = '', time] = /^(.*?)(?:(?:T|\s+)(\S*\d:.*))?$/i.exec(plain)!
  const date = NAMES_ZONE.test(plain)
    ? zonedDate(plain)
    : at(readDay(day, kind, usual), time ? readTime(time) : (usual.time ?? '00:00:00'))
  return date?.isValid() ? date.startOf(UNITS[kind]) : undefined
}

const UNITS = {
  datetime: 'second',
  date: 'day',
  week: 'day',
  month: 'month',
  quarter: 'month',
  year: 'year',
} as const
const NAMES_ZONE = /\dT\d.*(?:Z|[+-]\d\d:?\d\d)$/i

/** In half-width characters, without marks that only place it, and with its parts set off as 2026-1-5 8:30. */
function plainText(text: string): string {
  return narrow(text)
    .replace(/[\u200b-\u200f\u202a-\u202e\ufeff]/g, '')
    .replace(/[‐-―−]/g, '-')
    .replace(/(?:星期|周)[一二三四五六日天]/, ' ')
    .replace(/\s*[年月]\s*/g, '-')
    .replace(/[日号]/, ' ')
    .replace(/([上下]午)\s+/, '$1')
    .replace(/(\d)\s*[点时]\s*/, '$1:')
    .replace(/:半/, ':30')
    .replace(/(\d)分/, '$1:')
    .replace(/[秒:\s]+$/, '')
    .trim()
}

const at = (date: Reading, time: string | undefined) =>
  date && time ? zonedDate(`${date.format('YYYY-MM-DD')} ${time}`) : undefined

function readTime(text: string): string | undefined {
  const parts = /^([上下]午)?(\d\d?)(?::?(\d\d)(?::?(\d\d)(?:\.\d+)?)?)?\s*([ap]m)?$/i.exec(text)
  if (!parts) return undefined
  const [, half, hour, minute = '00', second = '00', later] = parts
  const noon = half ? half === '下午' : later && /p/i.test(later)
  const hours = noon === undefined ? Number(hour) : (Number(hour) % 12) + (noon ? 12 : 0)
  const isTime = hours < 24 && minute < '60' && second < '60'
  return isTime ? `${String(hours).padStart(2, '0')}:${minute}:${second}` : undefined
}

function readDay(text: string, kind: DateKind, usual: Usual): Reading {
  const marked = text.replace(WITHOUT_MARKS[kind === 'month' ? 'month' : 'day'], '$1-$2-$3')
  const parts = marked.replace(/-$/, '').split(MARK)
  if (parts.length > 3 || !parts.every((part) => /^\d+$/.test(part))) return undefined
  const [a = '', b, c] = parts
  if (b && c) return clearest(dayOf(a, b, c), dayOf(c, a, b), dayOf(c, b, a))
  if (kind === 'year') return b ? undefined : dayOf(a)
  if (kind === 'month') return b ? clearest(dayOf(a, b), dayOf(b, a)) : likeliest(usual, a)
  return b ? likeliest(usual, a, b) : undefined
}

const MARK = /\s*[-/.]\s*|\s+/
const WITHOUT_MARKS = { day: /^(\d\d(?:\d\d)?)(\d\d)(\d\d)$/, month: /^(\d{4})(\d\d)(\d\d)?$/ }

const thisYear = () => zonedDate().format('YYYY')

/** A year has four digits, or two when it is near. */
function dayOf(year: string, month = '1', day = '1'): Reading {
  if (year.length !== 2 && year.length !== 4) return undefined
  const century = 2000 + Number(year) > Number(thisYear()) + 20 ? 1900 : 2000
  const fullYear = year.length === 2 ? century + Number(year) : Number(year)
  const date = zonedDate(`${fullYear}-${Number(month)}-${Number(day)}`, 'YYYY-M-D', true)
  return fullYear >= 1900 && date.isValid() ? date : undefined
}

/** Gives a day its year. */
function likeliest({ from, isOpen }: Usual, month: string, day?: string): Reading {
  const first = from ?? zonedDate().startOf('day').subtract(6, 'month')
  const begin = day ? first : first.startOf('month')
  const [before, same, after] = [-1, 0, 1].map((years) => dayOf(String(begin.year() + years), month, day))
  const [date, earlier] = same && !same.isBefore(begin) ? [same, before] : [after, same]
  return date && earlier && isOpen && !isOpen(date) && isOpen(earlier) ? earlier : date
}

/** The reading with the year in front, as people write here, unless another one is as likely. */
function clearest(yearFirst: Reading, ...others: Reading[]): Reading {
  const distance = (date: ZonedDate) => Math.abs(date.year() - Number(thisYear()))
  const found = [yearFirst, ...others].filter((date) => date !== undefined)
  if (found.every((date) => date.isSame(found[0]))) return found[0]
  const isNearest = yearFirst && found.every((date) => distance(yearFirst) <= distance(date))
  return isNearest && distance(yearFirst) <= 5 ? yearFirst : undefined
}
