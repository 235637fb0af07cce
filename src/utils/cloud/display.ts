/*
 * Turns an entry's time and size into text for display, with a dash for a missing time and for the
 * size of a folder.
 */
import type { CloudEntry } from './recordTypes'
import { zonedDate } from '@/utils/date'
import { formatFileSize } from '@/utils/format'
import { isCloudFolder } from './cloudFiles'

export const FULL_TIME = 'YYYY-MM-DD HH:mm:ss'

export const cloudTime = (time: string | null | undefined, pattern = 'YYYY-MM-DD HH:mm'): string =>
  time ? zonedDate(time).format(pattern) : '—'

export const entrySize = (entry: Partial<CloudEntry>): string =>
  isCloudFolder(entry) ? '—' : formatFileSize(entry.sizeBytes)
