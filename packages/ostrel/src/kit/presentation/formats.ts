/*
 * Turns untyped sizes and times into short display text. Unusable sizes and moments give empty
 * text, while a playback time that is negative or not a number shows as 00:00.
 */
import { finiteNumber, trimmedText } from './content'

const SIZE_UNITS = ['KB', 'MB', 'GB', 'TB', 'PB', 'EB']

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}

export function formatAttachmentSize(value: unknown): string {
  const text = trimmedText(value)
  let size = Number(text)
  if (!/^\d+$/.test(text) || !Number.isSafeInteger(size)) return ''
  if (size < 1024) return `${size} B`
  let unit = -1
  // The unit starts at -1 so that the first division lands on KB: 1048576 is divided twice and
  // reads 1.00 MB.
  for (; size >= 1024 && unit < SIZE_UNITS.length - 1; unit++) size /= 1024
  return `${size.toFixed(2)} ${SIZE_UNITS[unit]}`
}

/** The moment of a time in milliseconds; nothing for a time that is missing, not positive or out of range. */
export function dateOf(value: unknown): Date | undefined {
  const date = new Date(finiteNumber(value) ?? 0)
  return date.getTime() > 0 ? date : undefined
}

export function formatMessageTime(value: unknown): string {
  const date = dateOf(value)
  return date ? `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}` : ''
}

export function formatPlaybackTime(seconds: number): string {
  // Part of a second counts as a whole one, so 4.2 gives 00:05.
  const whole = Math.max(0, Math.ceil(seconds) || 0)
  return `${twoDigits(Math.floor(whole / 60))}:${twoDigits(whole % 60)}`
}
