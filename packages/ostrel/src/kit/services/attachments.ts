/*
 * Takes a file from its MIME type to the checked content of an attachment message. The type comes
 * first, because it decides both the kind of message and which media element can measure the file.
 * The measured length then tells a voice message from an ordinary sound file, and size and length
 * go into the content. Once the file is uploaded, the upload's answer and the file's own facts are
 * merged and validated, and what fails as picture, video or voice is built again as a file. For
 * older messages the same measurements are read from the stored content instead.
 */
import { validateAttachmentContent } from '../../engine/codecs'
import type { ImAttachmentFile } from '../../engine/config'
import { check, OstrelError } from '../../engine/errors'
import { LARGEST_AREA, LONGEST_PLAY, LONGEST_SIDE, PICTURE_BYTES } from '../../engine/limits'
import type { ImAttachmentContent } from '../../engine/recordTypes'
import { plainObject, textOf } from '../../engine/values'
import { boundedPositive, parseObject } from '../presentation/content'

export { validateAttachmentContent }

export type AttachmentKind = 'img' | 'video' | 'voice' | 'file'

export interface MediaMetadata {
  width?: number
  height?: number
  /** Whole seconds. */
  duration?: number
}

const UNKNOWN_TYPE = 'application/octet-stream'
const OFFICE = 'application/vnd.openxmlformats-officedocument'
const FRAME_GRAB = 'x-oss-process=video/snapshot,t_1000,f_jpg,m_fast,ar_auto'
/**
 * An element that fires neither a load nor an error event would otherwise keep the probe waiting
 * for good.
 */
const PROBE_MS = 10_000

/**
 * A Map has no inherited keys, so an extension such as "constructor" finds nothing.
 */
const TYPES_BY_EXTENSION = new Map(
  Object.entries({
    bmp: 'image/bmp',
    gif: 'image/gif',
    heic: 'image/heic',
    heif: 'image/heif',
    jpeg: 'image/jpeg',
    jpg: 'image/jpeg',
    png: 'image/png',
    svg: 'image/svg+xml',
    webp: 'image/webp',
    avi: 'video/x-msvideo',
    m4v: 'video/x-m4v',
    mkv: 'video/x-matroska',
    mov: 'video/quicktime',
    mp4: 'video/mp4',
    webm: 'video/webm',
    aac: 'audio/aac',
    amr: 'audio/amr',
    flac: 'audio/flac',
    m4a: 'audio/mp4',
    mp3: 'audio/mpeg',
    oga: 'audio/ogg',
    ogg: 'audio/ogg',
    opus: 'audio/opus',
    wav: 'audio/wav',
    pdf: 'application/pdf',
    rtf: 'application/rtf',
    doc: 'application/msword',
    docx: `${OFFICE}.wordprocessingml.document`,
    xls: 'application/vnd.ms-excel',
    xlsx: `${OFFICE}.spreadsheetml.sheet`,
    ppt: 'application/vnd.ms-powerpoint',
    pptx: `${OFFICE}.presentationml.presentation`,
  }),
)

export function fileMimeType(file: { name?: string; type?: string }): string {
  const declared = (file.type ?? '').trim().toLowerCase()
  // The two generic types tell nothing, so the extension decides: "a.PDF" without a type becomes
  // application/pdf, while a name without a dot keeps the generic type.
  if (declared && declared !== UNKNOWN_TYPE && declared !== 'binary/octet-stream') return declared
  const extension = /\.([^.]*)$/.exec(file.name ?? '')?.[1].toLowerCase() ?? ''
  return TYPES_BY_EXTENSION.get(extension) ?? (declared || UNKNOWN_TYPE)
}

/** What a file becomes. Only a recording comes with its length: a sound that was chosen has a name to keep. */
export function attachmentKind(file: File, metadata?: MediaMetadata): AttachmentKind {
  const [type] = fileMimeType(file).split('/')
  if (type === 'image') return file.size > PICTURE_BYTES ? 'file' : 'img'
  if (type === 'video') return 'video'
  return type === 'audio' && metadata?.duration ? 'voice' : 'file'
}

export async function probeMediaMetadata(file: File): Promise<MediaMetadata> {
  const mimeType = fileMimeType(file)
  const tag = (['image', 'video', 'audio'] as const).find((type) => mimeType.startsWith(`${type}/`))
  if (!tag) return {}
  const element = document.createElement(tag === 'image' ? 'img' : tag)
  // The slice holds the same bytes under the resolved type, which matters when the file itself
  // declares none.
  const address = URL.createObjectURL(file.slice(0, file.size, mimeType))
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    await new Promise((resolve, reject) => {
      const fail = () => reject(new OstrelError('media_metadata_unavailable'))
      timer = setTimeout(fail, PROBE_MS)
      element.onerror = fail
      element.onload = resolve
      if (element instanceof HTMLMediaElement) {
        element.preload = 'metadata'
        // Both events are needed: the metadata may first give an infinite duration, and the seek
        // then brings a durationchange with the real one. A readyState of 0 means that nothing is
        // known yet, so that event is ignored.
        element.onloadedmetadata = element.ondurationchange = (event) => {
          // A recorded stream doesn't state its length; seeking to its end makes the browser find it.
          if (element.duration === Infinity) element.currentTime = Number.MAX_SAFE_INTEGER
          else if (element.readyState) resolve(event)
        }
      }
      element.src = address
    })
    // Measured before the finally block runs, since that empties the element.
    return measure(element)
  } finally {
    clearTimeout(timer)
    element.onerror = element.onload = element.onloadedmetadata = element.ondurationchange = null
    if (element instanceof HTMLMediaElement) {
      element.pause()
      // Removing the source and loading again makes the element let go of the file; pausing alone
      // would not.
      element.removeAttribute('src')
      element.load()
    }
    URL.revokeObjectURL(address)
  }
}

function measure(element: HTMLImageElement | HTMLMediaElement): MediaMetadata {
  if (element instanceof HTMLImageElement)
    return { width: element.naturalWidth, height: element.naturalHeight }
  // Rounded up, so that a recording of 0.4 seconds counts as 1; a 0 would make `attachmentKind`
  // treat it as a file.
  const duration = Math.ceil(element.duration)
  if (!(element instanceof HTMLVideoElement)) return { duration }
  return { duration, width: element.videoWidth, height: element.videoHeight }
}

/** What the content of an older message tells, when that is all that such a message needs. */
export function storedMetadata(type: string, content: unknown): MediaMetadata | undefined {
  const fields = parseObject(content) ?? {}
  const width = boundedPositive(fields.width, LONGEST_SIDE)
  const height = boundedPositive(fields.height, LONGEST_SIDE)
  const duration = boundedPositive(fields.duration, LONGEST_PLAY)
  // Two sides within their limit can still make too large an area, so the product has its own.
  const hasSize = !!width && !!height && width * height <= LARGEST_AREA
  // A file needs no measurements, so the empty object means "complete", whereas undefined means
  // that the content doesn't tell enough.
  if (type === 'file') return {}
  if (type === 'img') return hasSize ? { width, height } : undefined
  if (type === 'video') return hasSize && duration ? { width, height, duration } : undefined
  return duration ? { duration } : undefined
}

/** The checked content of the message for an uploaded file. */
export function attachmentContent(
  kind: string,
  uploaded: unknown,
  file: Omit<ImAttachmentFile, 'data'>,
  { width, height, duration }: MediaMetadata = {},
): ImAttachmentContent {
  const answer = plainObject(uploaded)
  const ossId = textOf(answer.ossId ?? answer.attachmentId)
  // The id stays text, as 19 digits exceed what a number holds exactly. "0", "007" and an empty id
  // are refused.
  check(/^[1-9]\d{0,18}$/.test(ossId), 'invalid_attachment')
  const url = textOf(answer.url)
  const content: ImAttachmentContent = {
    ossId,
    url,
    name: textOf(answer.originalName ?? answer.fileName ?? answer.name ?? file.name),
    size: file.size,
    mime: file.mimeType ?? '',
    ...((kind === 'img' || kind === 'video') && { width, height }),
    ...((kind === 'voice' || kind === 'video') && { duration }),
    ...(kind === 'video' && { coverUrl: textOf(answer.coverUrl) || frameGrabOf(url) }),
  }
  // Throws on content that doesn't fit its kind, which `attachmentMessage` relies on to fall back
  // to a file.
  validateAttachmentContent(kind, content)
  return content
}

/** What this browser can't measure, or what is too large to show, goes as an ordinary file. */
export function attachmentMessage(
  kind: AttachmentKind,
  uploaded: unknown,
  file: Omit<ImAttachmentFile, 'data'>,
  metadata?: MediaMetadata,
): { contentType: AttachmentKind; content: ImAttachmentContent } {
  try {
    if (kind !== 'file')
      return { contentType: kind, content: attachmentContent(kind, uploaded, file, metadata) }
  } catch {
    // It is a file then.
  }
  // An invalid id fails here a second time, outside the try, and so reaches the caller.
  const isPicture = file.mimeType?.startsWith('image/')
  const content = { ...attachmentContent('file', uploaded, file), ...(isPicture && { isPlain: true }) }
  return { contentType: 'file', content }
}

function frameGrabOf(url: string): string {
  // "v.mp4" gets a "?" before the parameter, "v.mp4?a=1" an "&", and "v.mp4?" nothing, as its
  // separator is already there.
  if (/[?&]$/.test(url)) return url + FRAME_GRAB
  return `${url}${url.includes('?') ? '&' : '?'}${FRAME_GRAB}`
}
