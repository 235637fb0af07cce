/*
 * Turns counts, JSON, times of day, sizes, durations and date ranges into display text. Greetings
 * and durations take their words from the translations. Sizes and durations share one check, so a
 * missing or negative value shows as a dash in both, while a missing count shows as 0.
 */
import { zonedDate, type DateInput } from './date'
import { translate } from './i18n'
import { formatNumber } from './number'

export function formatCount(value: number | null | undefined) {
  return formatNumber(value ?? 0, { max: 3 })
}

/**
 * Indents JSON; any other text stays as it is. The numbers are taken over as written, because ids of
 * 64 bits would lose their last digits as JavaScript numbers.
 */
export function formatJson(text: string | null | undefined) {
  if (!text) return ''
  try {
    // Only a check: the loop below tracks brackets by depth alone and relies on valid JSON.
    JSON.parse(text)
  } catch {
    return text
  }

  let printed = ''
  let depth = 0
  const newLine = () => '\n' + '  '.repeat(depth)
  // An empty pair such as [ ] is one token, so it opens no level and loses its blanks in the last
  // branch. A string is matched whole, which keeps brackets inside it from changing the depth.
  for (const [token] of text.matchAll(/[{[]\s*[}\]]|[{}[\],:]|"[^"\\]*(?:\\.[^"\\]*)*"|[^\s{}[\],:"]+/g)) {
    if (token === '{' || token === '[') {
      depth++
      printed += token + newLine()
    } else if (token === '}' || token === ']') {
      depth--
      printed += newLine() + token
    } else if (token === ',') printed += token + newLine()
    else if (token === ':') printed += ': '
    else if (token.startsWith('"')) printed += JSON.stringify(JSON.parse(token))
    else printed += token.replace(/\s/g, '')
  }
  return printed
}

const GREETINGS = [
  [6, 'components.greeting.lateNight'],
  [9, 'components.greeting.earlyMorning'],
  [12, 'components.greeting.morning'],
  [14, 'components.greeting.noon'],
  [18, 'components.greeting.afternoon'],
  [24, 'components.greeting.evening'],
] as const

export function getGreeting(date?: DateInput) {
  const hour = zonedDate(date).hour()
  // The limits ascend, and the first one above the hour wins: at 13 that is 14, noon.
  const [, key] = GREETINGS.find(([before]) => hour < before) ?? GREETINGS[0]
  return translate(key)
}

const FILE_SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB']

export function formatFileSize(bytes: number | null | undefined, decimals = 1) {
  if (!isMeasure(bytes)) return '-'
  let size = bytes
  let unit = 0
  while (size >= 1024 && unit < FILE_SIZE_UNITS.length - 1) {
    size /= 1024
    unit++
  }
  // Plain bytes are shown without decimals: 1536 gives 1.5 KB, but 1023 stays 1023 B.
  return `${unit ? size.toFixed(decimals) : size} ${FILE_SIZE_UNITS[unit]}`
}

export function formatDuration(seconds: number | null | undefined, short = false) {
  if (!isMeasure(seconds)) return '-'
  // The fraction goes before the split, so 59.9 shows as 59 seconds.
  const whole = Math.floor(seconds)
  const d = Math.floor(whole / 86400)
  const h = Math.floor((whole % 86400) / 3600)
  const m = Math.floor((whole % 3600) / 60)
  const s = whole % 60
  if (d)
    return short
      ? translate('components.duration.dh', { d, h })
      : translate('components.duration.dhm', { d, h, m })
  if (h) return translate('components.duration.hm', { h, m })
  if (m) return translate('components.duration.ms', { m, s })
  return translate('components.duration.s', { s })
}

/**
 * Zero is a measure; NaN isn't, as it fails the comparison.
 */
function isMeasure(value: number | null | undefined): value is number {
  return value !== null && value !== undefined && value >= 0
}

type Words = (string | false | 0 | null | undefined)[]

/** Those that there are. */
export const joinWords = (...words: Words): string => words.filter(Boolean).join(' ')
/**
 * A 0 is dropped just like an empty word.
 */
export const dotted = (...words: Words): string => words.filter(Boolean).join(' · ')

/** "2026-03-01 ~ 2026-03-31"; a side that isn't known stays open. */
export const dateSpan = (begin: string | null | undefined, end: string | null | undefined): string =>
  begin || end ? `${begin ?? ''} ~ ${end ?? ''}`.trim() : ''
