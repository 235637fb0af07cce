/*
 * Builds the address that opens one screen or a rotation of several, and the address of a share
 * link.
 */
import type { ScreenShareLink } from '@/api/bi/screenShare'
import { DEFAULT_INTERVAL, WORK_CENTER_SCREENS } from '@/utils/screen/screens'

export function screensAddress(
  keys: string[],
  interval?: number | null,
  workCenterId?: number | null,
): string {
  const query = new URLSearchParams()
  if (keys.length > 1) {
    query.set('rotate', keys.join().toLowerCase())
    query.set('interval', String(interval ?? DEFAULT_INTERVAL))
  }
  // One key that takes a work center is enough; an id of 0, null or undefined is left out.
  if (workCenterId && keys.some((key) => WORK_CENTER_SCREENS.includes(key))) {
    query.set('workCenterId', String(workCenterId))
  }
  return [`/screen/${keys[0]?.toLowerCase()}`, query.toString()].filter(Boolean).join('?')
}

export const shareLinkUrl = ({ token }: ScreenShareLink): string => `${location.origin}/screen-share/${token}`
