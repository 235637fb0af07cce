import type { Texts } from '../src/locales/tables.ts'

/** Named by the server, so no code says which are needed: they come per language with the first page. */
const SERVER_NAMED = ['dict', 'menu']

/** So few texts of a section are copied to the file that names them, which then doesn't need the section. */
const BORROWED = 3

export function flatten(texts: Texts, prefix = ''): [key: string, text: string][] {
  return Object.entries(texts).flatMap(([name, value]) =>
    typeof value === 'string' ? [[prefix + name, value]] : flatten(value, `${prefix}${name}.`),
  )
}

/** `scm.order` for `scm.order.line.price`; a module's loose keys are a section too. */
function sectionOf(key: string): string {
  const parts = key.split('.')
  return parts.slice(0, parts.length > 2 ? 2 : 1).join('.')
}

export interface TextUse {
  sections: string[]
  borrowed: string[]
}

/** Finds the texts that a piece of code may ask for: each string in it that is a key, or the beginning of keys. */
export function indexTexts(allKeys: Iterable<string>) {
  const keys = new Set([...allKeys].filter((key) => !SERVER_NAMED.includes(key.split('.')[0]!)))
  const sections = new Map<string, string[]>()
  for (const key of keys) {
    const section = sectionOf(key)
    if (!sections.has(section)) sections.set(section, [])
    sections.get(section)!.push(key)
  }
  const modules = new Set([...sections.keys()].map((section) => section.split('.')[0]))
  const literal = new RegExp(`["'\`]((?:${[...modules].join('|')})\\.[\\w.-]*)(\\$\\{|["'\`]\\s*\\+)?`, 'g')

  const sectionsBeginning = (start: string) =>
    [...sections].filter(([, own]) => own.some((key) => key.startsWith(start))).map(([section]) => section)

  function usedBy(code: string, { groups = true } = {}): TextUse {
    const whole = new Set<string>()
    const named = new Set<string>()
    for (const [, text = '', goesOn] of code.matchAll(literal)) {
      if (goesOn || text.endsWith('.')) for (const section of sectionsBeginning(text)) whole.add(section)
      else if (keys.has(text)) named.add(text)
      else if (groups) for (const section of sectionsBeginning(`${text}.`)) whole.add(section)
    }
    const counts = new Map<string, number>()
    for (const key of named) counts.set(sectionOf(key), (counts.get(sectionOf(key)) ?? 0) + 1)
    for (const [section, count] of counts) if (count > BORROWED) whole.add(section)
    return { sections: [...whole], borrowed: [...named].filter((key) => !whole.has(sectionOf(key))) }
  }

  return { usedBy, keysOf: (section: string) => sections.get(section) ?? [] }
}
