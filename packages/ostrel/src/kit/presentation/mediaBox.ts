/*
 * Derives a bubble's width and height from the size that a message declares. messageMediaBox looks
 * the size up and mediaBox scales it; a size that sizeOf rejects leads to a fixed box.
 */
import { contentTypeName, type Fields, finiteNumber, type LooseMessage, parseObject } from './content'

/** The size of a picture's or video's bubble, known before it has loaded so that the list doesn't jump. */
export interface MediaBox {
  width: number
  height: number
}

const LONG_SIDE = 230

export function mediaBox(kind: string, width: unknown, height: unknown): MediaBox {
  const size = sizeOf({ width, height })
  if (!size) return { width: kind === 'video' ? 150 : 170, height: 220 }
  const minimum = kind === 'video' ? 130 : 110
  const shortest = Math.min(size.width, size.height)
  const ratio = Math.max(size.width, size.height) / shortest
  // A small picture grows until its short side reaches the minimum: 100 × 50 becomes 220 × 110.
  const long = Math.round(shortest < minimum ? Math.min(minimum * ratio, LONG_SIDE) : LONG_SIDE)
  // A large one follows its ratio down to the minimum: 1920 × 1080 as video gives 129, raised to
  // 130.
  const short = Math.round(shortest < minimum ? minimum : Math.max(LONG_SIDE / ratio, minimum))
  return size.width >= size.height ? { width: long, height: short } : { width: short, height: long }
}

export function messageMediaBox(
  message: LooseMessage,
  kind = contentTypeName(message.contentType),
): MediaBox {
  const size = sizeOf(parseObject(message.content)) ?? sizeOf(parseObject(message.ex ?? message.extra))
  return mediaBox(kind, size?.width, size?.height)
}

/** Some senders write 1 × 1 where they don't know. */
function sizeOf(fields: Fields | undefined): MediaBox | undefined {
  const width = finiteNumber(fields?.width) ?? 0
  const height = finiteNumber(fields?.height) ?? 0
  return width > 0 && height > 0 && !(width === 1 && height === 1) ? { width, height } : undefined
}
