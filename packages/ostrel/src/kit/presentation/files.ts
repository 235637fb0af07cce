/*
 * Works out from a message's fields what an attachment is called, which category it falls into and
 * how it can be previewed. The sender's name and MIME type both count. Preview and category are
 * decided separately, so a name ending in .svg previews as text yet belongs to the images.
 */
import { asText, FILE_NAME_KEYS, type Fields, firstPresent, urlKeys } from './content'

export type FilePreviewKind = 'text' | 'pdf' | 'image' | 'video' | 'audio' | 'download'

const ADDRESS_KEYS = [...urlKeys('', 'file', 'download', 'media'), 'path', 'filePath']
const TEXT_EXTENSIONS = 'txt log md csv json xml html htm svg css js ts dart py ini yaml yml'.split(' ')

/**
 * The first match wins, so order matters: report.pdf declared as image/png is an image.
 */
const CATEGORIES: [category: string, mime: RegExp | null, extensions: string][] = [
  ['image', /^image\//, 'bmp gif jpeg jpg png svg webp heic heif'],
  ['video', /^video\//, 'avi flv mkv mov mp4 m4v webm wmv'],
  ['audio', /^audio\//, 'aac amr flac m4a mp3 ogg wav wma'],
  ['pdf', /^application\/pdf$/, 'pdf'],
  ['document', null, 'doc docx rtf txt md java js ts dart py json xml html css'],
  ['spreadsheet', null, 'xls xlsx csv numbers'],
  ['presentation', null, 'ppt pptx key keynote'],
  ['apk', /^application\/vnd\.android\.package-archive$/, 'apk'],
]

export function declaredSize(content: Fields): unknown {
  return firstPresent(content, ['size', 'fileLength', 'fileSize', 'file_size'])
}

export function declaredMime(content: Fields): string {
  return asText(firstPresent(content, ['mime', 'mimeType', 'mime_type'])).toLowerCase()
}

/** A mark that turns the direction would make a program look like a document. */
export const readableName = (name: string): string => name.replace(/[\u202a-\u202e\u2066-\u2069]/g, '')

export function attachmentFileName(content: Fields, fallback = '文件'): string {
  const texts = (keys: string[]) =>
    keys.map((key) => content[key]).filter((value) => typeof value === 'string')
  // Name fields come before addresses, and the last path segment that isn't blank is taken.
  const paths = [...texts(FILE_NAME_KEYS), ...texts(ADDRESS_KEYS).map(decodedPath)]
  return paths.map((path) => readableName(path.split(/[\\/]/).at(-1)!).trim()).find(Boolean) ?? fallback
}

function decodedPath(address: string): string {
  try {
    // A malformed address or percent escape throws; the empty text then lets the next candidate
    // have its turn.
    return decodeURIComponent(new URL(address).pathname)
  } catch {
    return ''
  }
}

export function filePreviewKind(fileName: string, mimeType: string): FilePreviewKind {
  // The extension goes first, so page.html declared as image/png still previews as text.
  if (TEXT_EXTENSIONS.includes(extensionOf(fileName))) return 'text'
  if (/^(?:text\/|application\/(?:json|xml))/.test(mimeType)) return 'text'
  if (mimeType === 'application/pdf') return 'pdf'
  // The sender names the type, and a browser runs "…+xml" or a list of types as a page.
  const media = /^(image|video|audio)\/[\w.-]+$/.exec(mimeType)?.[1]
  return (media as FilePreviewKind | undefined) ?? 'download'
}

export function fileCategory(content: Fields, fileName: string): string {
  const type = declaredMime(content)
  const extension = extensionOf(fileName)
  const rule = CATEGORIES.find(
    ([, mime, extensions]) => mime?.test(type) || extensions.split(' ').includes(extension),
  )
  return rule?.[0] ?? 'other'
}

function extensionOf(fileName: string): string {
  // Gives gz for a.tar.gz, and empty text without a dot, which matches no list.
  return /\.([^.]*)$/.exec(fileName.toLowerCase())?.[1] ?? ''
}

export function safeDownloadName(fileName: string): string {
  // oxlint-disable-next-line no-control-regex
  const name = readableName(fileName).replace(/[\\/:*?"<>|\u0000-\u001f\u007f]/g, '_')
  // Trailing dots and spaces go last, so ".." shrinks to nothing and becomes "file".
  return name.replace(/[. ]+$/, '').trim() || 'file'
}
