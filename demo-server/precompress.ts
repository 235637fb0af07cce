/*
 * Walks a folder and writes brotli and gzip copies of its larger text files, leaving alone copies
 * that are at least as new as their source. Files are handled concurrently, the two formats of one
 * file in turn. Run as a script, it does this for the neighbouring dist folder.
 */
import { readdir, readFile, rename, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

/**
 * Anchored at the end, so the .br and .gz copies are not compressed again on the next run.
 */
const TEXT = /\.(html|js|mjs|css|json|svg|txt|wasm|webmanifest|bcmap)$/
/**
 * Bytes: 1023 is skipped, 1024 is compressed.
 */
const SMALL = 1024

const formats = {
  br: (data: Buffer) =>
    promisify(brotliCompress)(data, { params: { [constants.BROTLI_PARAM_SIZE_HINT]: data.length } }),
  gz: (data: Buffer) => promisify(gzip)(data, { level: 9 }),
}

/** Puts a compressed copy beside every text file that lacks a current one, so that serving costs nothing. */
export async function precompress(folder: string): Promise<void> {
  const names = await readdir(folder, { recursive: true })
  await Promise.all(
    names
      .filter((name) => TEXT.test(name))
      .map(async (name) => {
        const path = join(folder, name)
        const { size, mtimeMs } = await stat(path)
        if (size < SMALL) return
        for (const [ending, compress] of Object.entries(formats)) {
          // A missing copy gives null and is written.
          const copy = await stat(`${path}.${ending}`).catch(() => null)
          if (copy && copy.mtimeMs >= mtimeMs) continue
          // Renamed when complete: another server may be reading the folder.
          const draft = `${path}.${ending}.${process.pid}`
          await writeFile(draft, await compress(await readFile(path)))
          await rename(draft, `${path}.${ending}`)
        }
      }),
  )
}

if (process.argv[1] === import.meta.filename) await precompress(join(import.meta.dirname, '../dist'))
