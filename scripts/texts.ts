import { resolve } from 'node:path'
import { normalizePath, runnerImport, type Plugin } from 'vite'
import type { Texts } from '../src/locales/tables.ts'
import { flatten, indexTexts } from './textUse.ts'

const source = normalizePath(resolve(import.meta.dirname, '../src'))
const TABLES = `${source}/locales/tables.ts`
const SECTION = 'virtual:texts/'

/** Lists every kind of printed document, and `fin.voucher` there doesn't mean the texts of that name. */
const PRINT_TEMPLATES = `${source}/composables/print/registry.ts`

function nest(entries: [key: string, text: string][]): Texts {
  const tree: Texts = {}
  for (const [key, text] of entries) {
    const path = key.split('.')
    const group = path.slice(0, -1).reduce((parent, name) => (parent[name] ??= {}) as Texts, tree)
    group[path.at(-1)!] = text
  }
  return tree
}

/**
 * Makes the texts that a file names imports of that file, so that they are there before its first line runs and land in
 * the same chunks as the code. Both languages travel together: a section is a few kilobytes, less than a request of its
 * own would cost, and the fallback and the names in printouts need the Chinese text anyway.
 */
export function texts(): Plugin {
  let languages: [locale: string, texts: Map<string, string>][]
  let index: ReturnType<typeof indexTexts>

  function adding(keys: string[]): string {
    const tables = languages.map(([locale, own]) => [
      locale,
      nest(keys.filter((key) => own.has(key)).map((key) => [key, own.get(key)!])),
    ])
    return `import { addTexts as __addTexts } from '@/utils/i18n';__addTexts(${JSON.stringify(Object.fromEntries(tables))});`
  }

  return {
    name: 'texts',
    apply: 'build',
    enforce: 'post',
    async buildStart() {
      const { module } = await runnerImport<{ default: Record<string, Texts> }>(TABLES)
      languages = Object.entries(module.default).map(([locale, all]) => [locale, new Map(flatten(all))])
      index = indexTexts(languages.flatMap(([, own]) => [...own.keys()]))
    },
    resolveId: { filter: { id: /^virtual:texts\// }, handler: (id) => `\0${id}` },
    load: {
      filter: { id: [new RegExp(`^\0${SECTION}`), TABLES] },
      handler: (id) => (id === TABLES ? 'export default {}' : adding(index.keysOf(id.split(SECTION)[1]!))),
    },
    transform: {
      filter: { id: { include: `${source}/**`, exclude: [/\/src\/locales\//, /\.css$/] } },
      handler(code, id) {
        const { sections, borrowed } = index.usedBy(code, { groups: id !== PRINT_TEMPLATES })
        const imports = sections.map((section) => `import '${SECTION}${section}';`).join('')
        return { code: imports + (borrowed.length ? adding(borrowed) : '') + code, map: null }
      },
    },
  }
}
