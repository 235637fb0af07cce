/*
 * Copies folders that the bundler doesn't handle into the build's output, once the bundle is
 * closed and its own files are written.
 */
import { cpSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Plugin } from 'vite'

const root = resolve(import.meta.dirname, '..')
/**
 * An absolute path, as the filter compares it with source paths that are absolute too. The
 * downloads are left out of `website` because they get a folder of their own.
 */
const downloads = resolve(root, 'website/downloads')

/** What the built site serves unchanged: the public pages, and the PDF renderer's character maps and fonts. */
const FILES = [
  { from: 'website', to: 'website', filter: (path: string) => !path.startsWith(downloads) },
  { from: 'website/downloads', to: 'downloads' },
  { from: 'node_modules/pdfjs-dist/cmaps', to: 'pdf/cmaps' },
  { from: 'node_modules/pdfjs-dist/standard_fonts', to: 'pdf/standard_fonts' },
]

export function staticFiles(): Plugin {
  let dist = ''
  return {
    name: 'static-files',
    apply: 'build',
    configResolved: (config) => {
      dist = resolve(config.root, config.build.outDir)
    },
    closeBundle() {
      for (const { from, to, filter } of FILES) {
        cpSync(resolve(root, from), resolve(dist, to), { recursive: true, filter })
      }
    },
  }
}
