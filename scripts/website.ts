import { cpSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Plugin } from 'vite'

/** Puts the public website and the download page beside the built client, where their addresses expect them. */
export function website(): Plugin {
  let dist = ''
  const source = resolve(import.meta.dirname, '../website')
  return {
    name: 'website',
    apply: 'build',
    configResolved: ({ root, build }) => {
      dist = resolve(root, build.outDir)
    },
    closeBundle() {
      const downloads = resolve(source, 'downloads')
      cpSync(source, resolve(dist, 'website'), {
        recursive: true,
        filter: (path) => !path.startsWith(downloads),
      })
      cpSync(downloads, resolve(dist, 'downloads'), { recursive: true })
    },
  }
}
