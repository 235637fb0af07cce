import { inflateSync } from 'node:zlib'
import { Refusal } from '../../../answers.ts'

const PREFIX = 'data:image/png;base64,'
const LONGEST_SIDE = 1600

/** Takes what a canvas exports and nothing else: the PDF library ends the process over a damaged picture. */
export function checkSignaturePicture(value: unknown): string {
  try {
    if (typeof value === 'string' && value.startsWith(PREFIX)) {
      if (isSound(Buffer.from(value.slice(PREFIX.length), 'base64'))) return value
    }
  } catch {
    // Cut off or not compressed.
  }
  throw new Refusal('手写签名无效，请重新签名', 'The signature is not valid; please sign again')
}

function isSound(png: Buffer): boolean {
  const data: Buffer[] = []
  const kinds: string[] = []
  for (let at = 8; at < png.length; at += 12 + png.readUInt32BE(at)) {
    kinds.push(png.toString('latin1', at + 4, at + 8))
    if (kinds.at(-1) === 'IDAT') data.push(png.subarray(at + 8, at + 8 + png.readUInt32BE(at)))
  }
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)]
  const isFramed = png.toString('latin1', 0, 4) === '\x89PNG' && kinds.lastIndexOf('IHDR') === 0
  // Eight bits for each of red, green, blue and alpha; not interlaced.
  const isPlain = png.toString('hex', 24, 29) === '0806000000'
  if (!isFramed || !isPlain || kinds.indexOf('IEND') !== kinds.length - 1) return false
  if (!width || !height || Math.max(width, height) > LONGEST_SIDE) return false

  const rowLength = width * 4 + 1
  const pixels = inflateSync(Buffer.concat(data), { maxOutputLength: rowLength * height })
  const filters = Array.from({ length: height }, (_, row) => pixels[row * rowLength]!)
  return pixels.length === rowLength * height && filters.every((filter) => filter <= 4)
}
