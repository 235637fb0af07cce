/*
 * Brings dist up to date: when the build mark doesn't match, Vite builds in a child process, whose
 * failure throws and ends the run before the next step. The folder is precompressed even if
 * nothing had to be built.
 */
import { execFileSync } from 'node:child_process'
import { join, resolve } from 'node:path'
import { precompress } from '../demo-server/precompress.ts'
import { isBuilt } from './buildMark.ts'

const root = resolve(import.meta.dirname, '..')
const dist = join(root, 'dist')

/** Builds the client unless the last build is of the same sources. */
export async function buildWhenNeeded(): Promise<void> {
  if (!isBuilt(dist)) {
    console.log('Building the client, which takes about half a minute …')
    const vite = join(root, 'node_modules/vite/bin/vite.js')
    execFileSync(process.execPath, [vite, 'build', '--logLevel', 'warn'], { cwd: root, stdio: 'inherit' })
  }
  await precompress(dist)
}

if (process.argv[1] === import.meta.filename) await buildWhenNeeded()
