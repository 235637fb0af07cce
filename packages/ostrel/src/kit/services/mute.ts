/*
 * Reads the end of a mute from records that differ in field names and units.
 */
import { textOf, type PlainObject } from '../../engine/values'

/** When a mute ends, in milliseconds; infinity for one without end, null for none. */
export function muteExpiry(record: PlainObject | null | undefined): number | null {
  if (!record) return null
  const raw = textOf(record.muteUntil ?? record.muteEndTimestamp ?? record.muteEndTime ?? record.muteEndAt)
  // Without an end time, only the flag tells an endless mute from none.
  if (raw === '' || raw === '0') {
    return [record.muted, record.isMuted].some((flag) => /^(1|true)$/i.test(textOf(flag))) ? Infinity : null
  }
  if (raw === '-1') return Infinity
  const number = Number(raw)
  // Numbers below 1e12 are taken as seconds: 1700000000 becomes 1700000000000. Other text is
  // parsed as a date.
  const end = Number.isFinite(number) ? number * (number < 1e12 ? 1000 : 1) : Date.parse(raw)
  return Number.isFinite(end) ? end : null
}

export function muteRemainingText(record: PlainObject | null | undefined, now: number): string {
  const end = muteExpiry(record)
  if (end === Infinity) return '长期'
  return end === null || end <= now ? '' : `${Math.ceil((end - now) / 60_000)} 分钟`
}
