/*
 * Tells whether a built folder still matches its sources by comparing fingerprints. The plugin
 * takes a fingerprint as the build starts and stores it in the output folder once the bundle is
 * closed; isBuilt computes a new one and compares it with the stored one.
 */
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Plugin } from 'vite'

const root = resolve(import.meta.dirname, '..')
const MARK = '.built'

/** All that a build is made of. */
const SOURCES = [
  'src',
  'packages',
  'public',
  'website',
  'manuals',
  'demo-server/fonts',
  'patches',
  'scripts',
  'index.html',
  'vite.config.ts',
  'package-lock.json',
]
const NOT_BUILT = /^node_modules$|\.test\.ts$|^components\.gen\.d\.ts$/

function filesOf(path: string): string[] {
  if (!statSync(join(root, path)).isDirectory()) return [path]
  const names = readdirSync(join(root, path)).filter((name) => !NOT_BUILT.test(name))
  return names.flatMap((name) => filesOf(`${path}/${name}`))
}

function fingerprint(): string {
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  const hash = createHash('sha1').update(JSON.stringify(settings))
  // The path is hashed along with the content, so renaming a file also makes the build out of
  // date.
  for (const file of SOURCES.flatMap(filesOf)) hash.update(file).update(readFileSync(join(root, file)))
  return hash.digest('hex')
}

export function isBuilt(dist: string): boolean {
  const mark = join(dist, MARK)
  return existsSync(mark) && readFileSync(mark, 'utf8') === fingerprint()
}

/** Marks a finished build with the sources that it began with, so that `npm start` knows whether it is still current. */
export function buildMark(): Plugin {
  let dist = ''
  let sources = ''
  let isWritten = false
  return {
    name: 'build-mark',
    apply: 'build',
    configResolved: (config) => {
      dist = resolve(config.root, config.build.outDir)
    },
    buildStart() {
      // Taken at the start, so a source edited during the build leaves a mark that no longer
      // matches.
      sources = fingerprint()
    },
    writeBundle() {
      isWritten = true
    },
    closeBundle() {
      // A build that wrote no bundle gets no new mark.
      if (isWritten) writeFileSync(join(dist, MARK), sources)
    },
  }
}
