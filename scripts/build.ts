import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const stamp = join(root, 'dist/.built')
const sources = [
  'src',
  'packages',
  'public',
  'website',
  'index.html',
  'vite.config.ts',
  'package.json',
  'scripts',
]

function newest(path: string): number {
  if (!existsSync(path)) return 0
  const { mtimeMs } = statSync(path)
  if (!statSync(path).isDirectory()) return mtimeMs
  const entries = readdirSync(path).filter(
    (name) => name !== 'node_modules' && name !== 'components.gen.d.ts',
  )
  return Math.max(mtimeMs, ...entries.map((name) => newest(join(path, name))))
}

/** Builds the client unless the last build is newer than every source. */
export function buildWhenNeeded(): void {
  const built = existsSync(stamp) ? statSync(stamp).mtimeMs : 0
  if (sources.every((source) => newest(join(root, source)) < built)) return
  execFileSync(process.execPath, [join(root, 'node_modules/vite/bin/vite.js'), 'build'], {
    cwd: root,
    stdio: 'inherit',
  })
  execFileSync(process.execPath, [...process.execArgv, join(root, 'demo-server/precompress.ts')], {
    stdio: 'inherit',
  })
  writeFileSync(stamp, '')
}

if (process.argv[1] === import.meta.filename) buildWhenNeeded()
