import type { AxiosProgressEvent } from 'axios'
import type { AppRelease } from '@/api/system/appRelease'

const MIB = 1024 ** 2

export const formatMiB = (bytes: number | null | undefined) => `${((bytes ?? 0) / MIB).toFixed(1)} MiB`

/** The message key of the reason why a file can't be a package. */
export function refusalOf({ name, size }: Pick<File, 'name' | 'size'>): string | undefined {
  if (!/\.apk$/i.test(name)) return 'appUpdate.invalidApk'
  return size > 0 && size <= 100 * MIB ? undefined : 'appUpdate.apkTooLarge'
}

/** Stops at `most`: the server still has work to do when all is sent. */
export const percentSent = ({ loaded, total }: AxiosProgressEvent, file: File, most: number) =>
  Math.min(most, Math.round((loaded / (total || file.size)) * 100))

export const isUnverified = ({ metadataVerified }: AppRelease) => metadataVerified === false

export const STATUS_COLORS: Record<string, string | undefined> = { PUBLISHED: 'green', WITHDRAWN: 'orange' }
