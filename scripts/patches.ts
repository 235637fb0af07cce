import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')

/** A patch's files, each with the pieces of code that it leaves there. */
function piecesOf(patch: string): { file: string; pieces: string[] }[] {
  return patch
    .split(/^diff --git .*\n/m)
    .slice(1)
    .map((part) => {
      const [head = '', ...hunks] = part.split(/^@@ .*\n/m)
      const pieces = hunks.map((hunk) => hunk.replace(/^([-\\].*\n?)/gm, '').replace(/^[ +]/gm, ''))
      return { file: /^\+\+\+ b\/(.*)$/m.exec(head)![1]!, pieces }
    })
}

/** Stops where packages lack the changes of `patches/`, which `npm ci` makes. */
export function checkPatches(): void {
  const folder = resolve(root, 'patches')
  const missing = readdirSync(folder).find((name) =>
    piecesOf(readFileSync(resolve(folder, name), 'utf8')).some(({ file, pieces }) => {
      const code = existsSync(resolve(root, file)) ? readFileSync(resolve(root, file), 'utf8') : ''
      // Patches leave out whether a file ends with a new line.
      return !pieces.every((piece) => code.includes(piece.trimEnd()))
    }),
  )
  if (!missing) return
  console.error(`patches/${missing} is not applied: run "npx patch-package", or "npm ci" if that fails.`)
  process.exit(1)
}
