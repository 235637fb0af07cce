/*
 * Reads the `.vue` sources as text and reports each `#cell.` slot whose name stands in quotes
 * neither in its own file nor in a module imported by path. Nothing is mounted.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isChosenFile } from '../../../scripts/selection.ts'

const SOURCES = join(import.meta.dirname, '../..')

/** Columns are defined beside their slots or in a module that the file imports. */
function textsWithColumns(file: string, source: string): string[] {
  // `./columns` becomes `columns.ts` beside the importing file, and `@/` starts at SOURCES;
  // packages don't match, as a slash must follow the `@` or the dots.
  const modules = [...source.matchAll(/from '(@|\.\.?)\/([^']+)'/g)].map(([, start, path]) =>
    join(start === '@' ? SOURCES : join(file, '..', start!), path!.endsWith('.vue') ? path! : `${path}.ts`),
  )
  // Paths that lead to no file are dropped, as reading them would throw.
  return [source, ...modules.filter((path) => existsSync(path)).map((path) => readFileSync(path, 'utf8'))]
}

test('every slot for cells bears the name of a column', () => {
  const files = readdirSync(SOURCES, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.vue'),
  )
  const nameless = files.filter(isChosenFile).flatMap((name) => {
    const file = join(SOURCES, name)
    const source = readFileSync(file, 'utf8')
    const slots = [...source.matchAll(/\s#cell\.(\w+)/g)].map(([, column]) => column!)
    const texts = slots.length ? textsWithColumns(file, source) : []
    return slots
      .filter((column) => !texts.some((text) => text.includes(`'${column}'`)))
      .map((column) => `${name}: ${column}`)
  })
  expect(nameless).toEqual([])
})
