/*
 * Prepares a search hit for display: its text split around the match, and its time.
 */
import { wallClock } from '../services/clock'
import type { UIKitConfig } from '../services/config'

/** The text before, at and after the first occurrence of the query, in any letter case. */
export function splitAtHit(text: string, query: string): [before: string, hit: string, after: string] {
  // Escapes the query's special characters, so '1.5' doesn't match '1x5'.
  const match = new RegExp(query.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'i').exec(text)
  return match
    ? [text.slice(0, match.index), match[0], text.slice(match.index + match[0].length)]
    : [text, '', '']
}

export function hitTime(sendTime: unknown, config: UIKitConfig): string {
  const time = Number(sendTime)
  // Smaller numbers are taken as seconds: 1,700,000,000 becomes 1,700,000,000,000 ms.
  const date = wallClock(time < 100_000_000_000 ? time * 1000 : time, config)
  // The negated test also catches NaN, along with zero and negative times.
  if (!(time > 0) || Number.isNaN(date.getTime())) return ''
  const isThisYear = date.getFullYear() === wallClock(Date.now(), config).getFullYear()
  return date.toLocaleString('zh-CN', {
    year: isThisYear ? undefined : 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  })
}
