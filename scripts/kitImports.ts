import { readFileSync, realpathSync } from 'node:fs'
import { resolve } from 'node:path'
import { normalizePath, type Plugin } from 'vite'

const PACKAGES = ['antdv-next', '@antdv-next/icons']
const STATEMENT = /\b(import|export)\s*\{([^}]*)\}\s*from\s*["'](antdv-next|@antdv-next\/icons)["'];?/g

/** `{ a, b as c }` gives `[a, a]` and `[b, c]`. */
const namesIn = (list: string) =>
  [...list.matchAll(/([\w$]+)(?:\s+as\s+([\w$]+))?/g)].map(
    ([, name, alias]) => [name!, alias ?? name!] as const,
  )

/** Where each export of a package's index comes from. */
function originsOf(name: string): Map<string, { name: string; file: string } | undefined> {
  const folder = realpathSync(resolve(import.meta.dirname, '../node_modules', name, 'dist'))
  const code = readFileSync(resolve(folder, 'index.js'), 'utf8')
  const imported = new Map<string, { name: string; file: string }>()
  for (const [, main, list = '', path] of code.matchAll(/^import (\w+)?,? ?(\{.*\})? from "(\..*)"/gm)) {
    const file = normalizePath(resolve(folder, path!))
    if (main) imported.set(main, { name: 'default', file })
    for (const [name, local] of namesIn(list)) imported.set(local, { name, file })
  }
  const exported = namesIn(/^export (\{.*\})/m.exec(code)![1]!)
  return new Map(exported.map(([local, name]) => [name, imported.get(local)]))
}

/**
 * Imports the kit's components and icons from their own files. Through the packages' indexes every page would seem to
 * need all of them, and `chunks.ts` couldn't tell the frame's from the rest.
 */
export function kitImports(): Plugin {
  const origins = new Map(PACKAGES.map((name) => [name, originsOf(name)]))
  const direct = (_statement: string, verb: string, list: string, from: string) =>
    namesIn(list)
      .map(([name, alias]) => {
        const origin = origins.get(from)!.get(name) ?? { name, file: from }
        return `${verb} { ${origin.name} as ${alias} } from ${JSON.stringify(origin.file)};`
      })
      .join('')
  return {
    name: 'kit-imports',
    apply: 'build',
    enforce: 'post',
    transform: {
      filter: { code: /["'](antdv-next|@antdv-next\/icons)["']/ },
      handler: (code) => ({ code: code.replace(STATEMENT, direct), map: null }),
    },
  }
}
