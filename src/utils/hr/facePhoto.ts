export const FACE_PHOTO_TYPES = ['image/jpeg', 'image/png']

const MAX_BYTES = 5 * 1024 * 1024
const MAX_PIXELS = 12_000_000
const LONGEST_SIDE = 1024

const hasFittingSize = ({ size }: Blob) => size > 0 && size <= MAX_BYTES

/** The message key of what rules a file out for enrolment. */
export async function facePhotoFault(file: Blob): Promise<string | undefined> {
  if (!FACE_PHOTO_TYPES.includes(file.type)) return 'hrClock.facePhotoType'
  if (!hasFittingSize(file)) return 'hrClock.facePhotoSize'
  if (typeof createImageBitmap !== 'function') return undefined
  const image = await createImageBitmap(file).catch(() => undefined)
  if (!image) return 'hrClock.facePhotoInvalid'
  const pixels = image.width * image.height
  image.close()
  return pixels > 0 && pixels <= MAX_PIXELS ? undefined : 'hrClock.facePhotoPixels'
}

export function captureSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  return { width: scaled(width), height: scaled(height) }
}

/** What the video shows now, as a JPEG; nothing when that can't be had. */
export async function captureFrame(video: HTMLVideoElement): Promise<Blob | undefined> {
  if (!video.videoWidth || !video.videoHeight) return undefined
  const canvas = Object.assign(
    document.createElement('canvas'),
    captureSize(video.videoWidth, video.videoHeight),
  )
  const surface = canvas.getContext('2d')
  if (!surface) return undefined
  surface.drawImage(video, 0, 0, canvas.width, canvas.height)
  const photo = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.9))
  return photo && hasFittingSize(photo) ? photo : undefined
}

export function cameraFailureKey(error: unknown): string {
  const name = (error as Error | undefined)?.name ?? ''
  if (['NotAllowedError', 'PermissionDeniedError', 'SecurityError'].includes(name))
    return 'hrFace.cameraPermission'
  return ['NotFoundError', 'DevicesNotFoundError'].includes(name)
    ? 'hrFace.cameraNotFound'
    : 'hrFace.cameraUnavailable'
}
