// As much of the ZIP format as office files need.
import { crc32, deflateRawSync, inflateRawSync } from 'node:zlib'

/**
 * Limit for one unpacked part; inflateRawSync throws beyond it, so a small archive can't fill the
 * memory.
 */
const LARGEST_PART = 50 * 1024 * 1024

/** Little-endian numbers of 16 bits; one of 32 is given as `...long(n)`. */
const words = (...values: number[]) => Buffer.from(Uint16Array.from(values).buffer)
/**
 * The lower half comes first: 0x12345678 becomes 0x5678, 0x1234.
 */
const long = (value: number) => [value & 0xffff, value >>> 16]

export function zip(parts: Record<string, string>): Buffer {
  const files: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const [path, text] of Object.entries(parts)) {
    const [name, data] = [Buffer.from(path), Buffer.from(text)]
    const packed = deflateRawSync(data)
    // The local header and the directory record have these fields in the same order, so one buffer
    // serves both. Sizes and checksum are known beforehand because the data is packed first.
    const header = words(
      20,
      0,
      8,
      0,
      33,
      ...[crc32(data), packed.length, data.length].flatMap(long),
      name.length,
      0,
    )
    const file = Buffer.concat([words(0x4b50, 0x0403), header, name, packed])
    files.push(file)
    directory.push(
      Buffer.concat([words(0x4b50, 0x0201, 20), header, words(0, 0, 0, 0, 0, ...long(offset)), name]),
    )
    // Must grow after the directory record is built, which needs the position where its own file
    // starts.
    offset += file.length
  }
  const listing = Buffer.concat(directory)
  const end = words(
    0x4b50,
    0x0605,
    0,
    0,
    files.length,
    files.length,
    ...long(listing.length),
    ...long(offset),
    0,
  )
  return Buffer.concat([...files, listing, end])
}

/** The XML parts by path. Throws for what is no archive. */
export function unzip(archive: Buffer): Map<string, string> {
  // Searched from the back, since the end record comes last and the same bytes may turn up by
  // chance in packed data.
  const end = archive.lastIndexOf(words(0x4b50, 0x0605))
  if (end < 0) throw new Error('Not an archive')
  const parts = new Map<string, string>()
  const short = (at: number) => archive.readUInt16LE(at)
  let at = archive.readUInt32LE(end + 16)
  for (let left = short(end + 10); left > 0; left--) {
    const path = archive.toString('utf8', at + 46, at + 46 + short(at + 28))
    if (path.endsWith('.xml')) {
      const file = archive.readUInt32LE(at + 42)
      // Name and extra field are measured in the local header, as their lengths there may differ
      // from the directory's. The packed size comes from the directory, because a local header may
      // leave it at zero.
      const start = file + 30 + short(file + 26) + short(file + 28)
      const data = archive.subarray(start, start + archive.readUInt32LE(at + 20))
      // Method 0 means the part was stored unpacked.
      parts.set(path, String(short(at + 10) ? inflateRawSync(data, { maxOutputLength: LARGEST_PART }) : data))
    }
    at += 46 + short(at + 28) + short(at + 30) + short(at + 32)
  }
  return parts
}
