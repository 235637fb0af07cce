/*
 * Decides which files may be handed over for extraction, and names and measures them for display.
 * A file is first given a kind, which then selects its size limit and whether the image limit
 * applies. Nothing is remembered between calls: the caller passes in the kinds already listed.
 */
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

export type ExtractFileKind = 'image' | 'pdf' | 'sheet' | 'text'

/**
 * An image counts towards both limits: after five images, the sixth file has to be of another
 * kind.
 */
export const MAX_FILES = 6
export const MAX_IMAGES = 5

const MEGABYTE = 1024 * 1024
const MAX_MEGABYTES: Record<ExtractFileKind, number> = { image: 5, pdf: 10, sheet: 10, text: 2 }

/**
 * The type or the extension is enough for images and PDFs, while sheets and texts go by the
 * extension alone.
 */
export function kindOfFile({ name, type }: File): ExtractFileKind | undefined {
  if (/^image\/(png|jpeg|webp)$/.test(type) || /\.(png|jpe?g|webp)$/i.test(name)) return 'image'
  if (type === 'application/pdf' || /\.pdf$/i.test(name)) return 'pdf'
  if (/\.xlsx$/i.test(name)) return 'sheet'
  return /\.(csv|txt|tsv)$/i.test(name) ? 'text' : undefined
}

/** Why a file can't join those that are listed; nothing when it can. */
export function refusalOfFile(file: File, listed: readonly ExtractFileKind[]): string | undefined {
  // The first failing check gives the message. When several files are added at once, each accepted
  // kind must join `listed` before the next file is judged.
  const { name } = file
  const kind = kindOfFile(file)
  if (!kind) return translate('ai.extract.unsupported', { name })
  const mb = MAX_MEGABYTES[kind]
  if (file.size > mb * MEGABYTE) return translate('ai.extract.tooLarge', { name, mb })
  if (listed.length >= MAX_FILES) return translate('ai.extract.tooManyFiles', { n: MAX_FILES })
  const images = listed.filter((each) => each === 'image').length
  return kind === 'image' && images >= MAX_IMAGES
    ? translate('ai.extract.tooManyImages', { n: MAX_IMAGES })
    : undefined
}

/** Browsers call every pasted screenshot "image.png". */
export function namePastedFile(file: File, index: number): File {
  if (file.name && file.name !== 'image.png') return file
  // image/jpeg gives "jpg", and a file without a type gives "png".
  const extension = (file.type.split('/')[1] || 'png').replace('jpeg', 'jpg')
  const name = `paste-${zonedDate().format('HHmmss')}${index ? `-${index}` : ''}.${extension}`
  return new File([file], name, { type: file.type })
}

export function formatExtractSize(bytes: number): string {
  // Anything under a megabyte shows at least 1 KB, even an empty file.
  return bytes >= MEGABYTE
    ? `${(bytes / MEGABYTE).toFixed(1)} MB`
    : `${Math.max(1, Math.round(bytes / 1024))} KB`
}

export const holdsImages = (files: readonly File[]) => files.some(({ type }) => type.startsWith('image/'))
