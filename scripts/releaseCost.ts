import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import { build, type Plugin, type Rolldown } from 'vite'
import { buildWhenNeeded } from './build.ts'

/** The entry, which names all pages, and the page itself: gzipped about a quarter of this. */
const MOST_KILOBYTES = 150

/** The files of `chunks.ts` that hold no code of ours. */
const LIBRARY = /\/(framework|rolldown-runtime|[\w-]+-library)-[\w-]{8}\.js$/

const root = resolve(import.meta.dirname, '..')

/** One text of one page, as the next release may have it. */
function changedText(): Plugin {
  let isChanged = false
  return {
    name: 'changed-text',
    transform: {
      filter: { id: /virtual:texts\/hr\.position$/ },
      handler(code) {
        isChanged = true
        return { code: code.replace('职位', '岗位'), map: null }
      },
    },
    buildEnd(error) {
      if (!error && !isChanged) this.error('No text was changed.')
    },
  }
}

const sizeOf = (file: Rolldown.OutputChunk | Rolldown.OutputAsset) =>
  Buffer.byteLength(file.type === 'chunk' ? file.code : file.source)

/** Builds once more, with another text, and tells what everybody would have to fetch again. */
await buildWhenNeeded()
const before = new Set(readdirSync(join(root, 'dist/assets')))
const outDir = mkdtempSync(join(tmpdir(), 'tavora-release-'))
try {
  const { output } = (await build({
    root,
    logLevel: 'error',
    plugins: [changedText()],
    build: { outDir, write: false },
  })) as Rolldown.RolldownOutput
  const files = output.filter(({ fileName }) => fileName.startsWith('assets/'))
  const renamed = files.filter(({ fileName }) => !before.has(basename(fileName)))
  const kilobytes = (some: typeof files) =>
    Math.round(some.reduce((sum, file) => sum + sizeOf(file), 0) / 1000)
  console.log(
    `One changed text renames ${renamed.length} of ${files.length} files, ${kilobytes(renamed)} of ${kilobytes(files)} KB.`,
  )
  if (!renamed.length || kilobytes(renamed) > MOST_KILOBYTES) {
    console.log(renamed.map(({ fileName }) => fileName).join('\n'))
    process.exitCode = 1
  }
  for (const file of output) {
    if (file.type !== 'chunk' || !LIBRARY.test(file.fileName)) continue
    const own = file.imports.filter((name) => !LIBRARY.test(name))
    if (!own.length) continue
    console.log(`${file.fileName} would be new with our own code: it imports ${own.join(', ')}.`)
    process.exitCode = 1
  }
} finally {
  rmSync(outDir, { recursive: true, force: true })
}
