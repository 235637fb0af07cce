/*
 * Checks the message tables of both languages against each other and against the source code that
 * uses them. The tables are flattened to maps from dotted key to text, and the sources are
 * searched with regular expressions for the keys they name. The tests then compare the two sides:
 * keys missing, unused, misplaced or called without their values. The maps and patterns are built
 * while the module loads, so their order matters, whereas the test bodies run later and may use
 * named from further down.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { describe, expect, it } from 'vitest'
import { isChosenFile } from '../../scripts/selection.ts'

/**
 * Eager loading makes the tables plain objects at once, keyed by path; the constants below depend
 * on this.
 */
const tables = import.meta.glob<object>('./{zh-CN,en-US}/**/*.ts', { eager: true, import: 'default' })
const zh = textsOf('zh-CN')
const en = textsOf('en-US')
/**
 * The added dot matters for tables directly in the language folder: "portal." gives "portal",
 * while "portal" without a dot would be cut to "porta".
 */
const modules = [...new Set(Object.keys(tables).map((file) => moduleOf(`${tableOf(file).prefix}.`)))]
/**
 * Modules with at least one key of two parts, such as contractTemplate.title; namesPrintTemplate
 * relies on them.
 */
const flatModules = new Set([...zh.keys()].filter((key) => key.split('.').length === 2).map(moduleOf))

/** Server labels and menu names: each language lists only what it says differently from the server. */
const SERVER_NAMED = ['dict', 'menu']

/** English writes the month with two digits and Chinese doesn't, so their placeholders differ. */
const PERIOD_TEXTS = ['fin.finUtil.periodText', 'hr.common.periodText']

/** English names the part taken off (15% off), Chinese the part that is paid (8.5 折). */
const DISCOUNT_TEXT = 'scm.promotion.ruleDiscount'

describe('message tables', () => {
  it('have the same keys with the same placeholders in both languages', () => {
    // Turns an entry into one line of key and sorted, distinct placeholders, such as
    // "fin.exchangeRate.convertBody {from} {rate} {to}". A placeholder that differs therefore
    // shows up as a difference on both sides, and repetition or word order doesn't count.
    const describeKeys = (texts: Map<string, string>) =>
      [...texts]
        .filter(
          ([key]) => !SERVER_NAMED.includes(moduleOf(key)) && ![...PERIOD_TEXTS, DISCOUNT_TEXT].includes(key),
        )
        .map(([key, text]) => [key, ...new Set(text.match(/\{\w+\}/g)?.sort())].join(' '))
    const [inZh, inEn] = [describeKeys(zh), describeKeys(en)]

    expect({ onlyZh: without(inZh, inEn), onlyEn: without(inEn, inZh) }).toEqual({ onlyZh: [], onlyEn: [] })
  })

  it('give each section in one place, a file directly in the folder of its module', () => {
    // A third part in the prefix means a folder too deep. Otherwise the section is looked up in
    // the module's own table, because the same section there would give its keys two homes.
    const misplaced = Object.keys(tables).filter((file) => {
      const { locale, prefix } = tableOf(file)
      const [module, section, deeper] = prefix.split('.')
      return deeper || (section && section in (tables[`./${locale}/${module}.ts`] ?? {}))
    })

    expect(misplaced).toEqual([])
  })

  it('hold nothing that the translator reads as syntax except named placeholders', () => {
    // Named placeholders are removed first, so what is left must be plain text. In vue-i18n a bare
    // | separates plural forms and @ starts a linked message. A numbered {0} is reported too,
    // since a name has to begin with a letter.
    const odd = [...zh, ...en].filter(([, text]) => /[|@{}]/.test(text.replace(/\{[A-Za-z]\w*\}/g, '')))

    expect(odd).toEqual([])
  })

  it('name every printed item uniquely in Chinese, since saved print settings refer to these names', () => {
    const names = [...zh].filter(([key]) => key.startsWith('print.name.')).map(([, text]) => text)

    // indexOf finds the first occurrence, so a repeated name is listed from its second one on.
    expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([])
  })

  it('hold every key that the code names', () => {
    // The Chinese dict table leaves out labels that equal the server's, so the English dict keys
    // are added to let beginnings such as "dict." be recognized.
    const known = [...zh.keys(), ...[...en.keys()].filter((key) => moduleOf(key) === 'dict')]
    // An open key passes once some known key starts with it; a complete key must stand in the
    // Chinese tables.
    const exists = (key: string, open: boolean) =>
      open ? known.some((other) => other.startsWith(key)) : zh.has(key)
    const missing = named
      .filter(({ key, open }) => !exists(key, open))
      .map(({ key, file }) => `${relative(process.cwd(), file)}: ${key}`)

    expect([...new Set(missing)].filter((line) => isChosenFile(line.split(':')[0]!))).toEqual([])
  })

  it('get each value that they name', () => {
    const lacking = sourceFiles(join(import.meta.dirname, '..')).flatMap((file) =>
      [...readFileSync(file, 'utf8').matchAll(CALL_WITH_VALUES)].flatMap(({ groups }) => {
        const { key = '', values = '' } = groups!
        // Splits at commas outside parentheses and brackets: "n: f(a, b), code" gives n and code.
        // A call without values gives no name, so its placeholders are all reported.
        const given = values.split(/,(?![^([]*[)\]])/).map((value) => /^\s*(\w+|\.{3})/.exec(value)?.[1])
        const wanted = zh.get(key)?.match(/(?<=\{)\w+(?=\})/g) ?? []
        // A spread may supply names that can't be seen here, so such a call is not checked.
        // Otherwise t('ai.importMap.duplicateField', { name }) is reported for {field}.
        const missing = given.includes('...') ? [] : wanted.filter((name) => !given.includes(name))
        return missing.map((name) => `${relative(process.cwd(), file)}: ${key} {${name}}`)
      }),
    )

    expect(lacking.filter((line) => isChosenFile(line.split(':')[0]!))).toEqual([])
  })

  it('hold no key that nothing names, not even by the beginning of a composed one', () => {
    const whole = new Set(named.map(({ key }) => key))
    // The dot after a complete key covers code that names a whole group: "crm.followup" keeps
    // crm.followup.target in use but not crm.followupModal.title.
    const beginnings = [...new Set(named.map(({ key, open }) => (open ? key : `${key}.`)))]
    const unused = [...zh.keys()].filter(
      (key) =>
        isChosenFile(key.replaceAll('.', '/')) &&
        !SERVER_NAMED.includes(moduleOf(key)) &&
        !whole.has(key) &&
        !beginnings.some((beginning) => key.startsWith(beginning)),
    )

    expect(unused).toEqual([])
  })

  it('are asked only for keys whose module stands in the code, since the build finds the texts by it', () => {
    // A call such as t(`${key}`) yields an empty beginning, which would match every key and blind
    // the test for unused ones.
    expect(named.filter(({ key, open }) => open && !key.includes('.'))).toEqual([])
  })
})

interface NamedKey {
  key: string
  file: string
  /** Only the key's beginning stands in the code; the rest is added when it runs. */
  open: boolean
}

/**
 * Alternatives of the module names for the patterns below. They are followed by a dot there, so
 * "ai" can't cut "aiColumn" short.
 */
const module = `(?:${modules.join('|')})`

/** t('scm.order.title'), translate(`dict.${type}`) */
const CALL =
  /(?<![\w$])(?:\$?te?|translate|translateOr|hasMessage)\(\s*(?<quote>['"`])(?<key>.*?)\k<quote>(?<more>\s*\+)?/g

/** t('scm.order.title', { code }), with values that hold no braces of their own */
const CALL_WITH_VALUES =
  /(?<![\w$])(?:\$?t|translate)\(\s*'(?<key>[\w.]+)'(?:,\s*\{(?<values>[^{}]*)\})?,?\s*\)/g

/**
 * Finds keys that stand outside a translate call: in quoted strings, in template strings with a
 * filled-in part and in static attributes. Bound attributes such as :title don't match, because
 * the name has to begin with a letter. matchAll throws without the g flag.
 */
const MENTIONS = [
  // titleKey: 'scm.order.title', but neither the rule 'scm.order.limit': 5 nor rules['scm.order.limit']
  new RegExp(`(?<![\\w\\])]\\[)'(?<key>${module}(?:\\.\\w+)+\\.?)'(?!:)(?<more>\\s*\\+)?`, 'g'),
  new RegExp(`\`(?<key>${module}(?:\\.\\w*)+\\$\\{[^\`]*)\``, 'g'),
  // <i18n-t keypath="scm.order.title">
  new RegExp(`\\s(?!v-)[a-z][\\w-]*="(?<key>${module}(?:\\.\\w+)+)"`, 'g'),
]

/**
 * Runs while the module loads, so it has to stay below CALL, MENTIONS and flatModules, which
 * keysIn reads.
 */
const named = sourceFiles(join(import.meta.dirname, '..')).flatMap(keysIn)

/**
 * Collects the keys one source file names; the same key may come back more than once, which the
 * tests tolerate.
 */
function keysIn(file: string): NamedKey[] {
  const source = readFileSync(file, 'utf8')
  const find = (pattern: RegExp): NamedKey[] =>
    [...source.matchAll(pattern)].map(({ groups }) => {
      // Cuts at the first filled-in part: `dict.${type}` gives the key "dict." and counts as open,
      // as do 'scm.order.' and a string followed by +.
      const [key = '', ...filledIn] = groups!.key!.split('${')
      return { key, file, open: filledIn.length > 0 || groups!.more !== undefined || key.endsWith('.') }
    })
  // Only mentions are filtered, since a two-part string outside a call may name a print template,
  // while inside a call it is a key.
  return [...find(CALL), ...MENTIONS.flatMap(find).filter(({ key }) => !namesPrintTemplate(key))]
}

/** 'scm.salesOrder': a module whose texts all stand in groups has no keys of two parts. */
function namesPrintTemplate(key: string): boolean {
  return key.split('.').length === 2 && !flatModules.has(moduleOf(key))
}

/**
 * Lists the .ts and .vue files below a folder without tests and declarations. The locales folder
 * is left out so that strings in it don't count as uses of a key.
 */
function sourceFiles(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isFile() && /(?<!\.test|\.d)\.(?:ts|vue)$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => !file.startsWith(import.meta.dirname))
}

function textsOf(locale: string): Map<string, string> {
  const texts = new Map<string, string>()
  // Walks down to the strings and joins the names with dots, so employee.onboard in hr.ts becomes
  // hr.employee.onboard. An empty object adds nothing.
  const collect = (key: string, value: unknown): void => {
    if (typeof value === 'string') texts.set(key, value)
    else for (const [name, child] of Object.entries(value as object)) collect(`${key}.${name}`, child)
  }
  for (const [file, table] of Object.entries(tables)) {
    if (tableOf(file).locale === locale) collect(tableOf(file).prefix, table)
  }
  return texts
}

/** `./zh-CN/scm/order.ts` gives the keys that begin with `scm.order`. */
function tableOf(file: string): { locale: string; prefix: string } {
  // The path splits into ".", the language and the rest; the first part is skipped.
  const [, locale = '', ...path] = file.slice(0, -'.ts'.length).split('/')
  return { locale, prefix: path.join('.') }
}

/**
 * Expects a dot in the key; without one, indexOf gives -1 and the last letter is lost.
 */
function moduleOf(key: string): string {
  return key.slice(0, key.indexOf('.'))
}

/**
 * Looks in one direction only, so comparing two lists takes two calls with the arguments swapped.
 */
function without(keys: string[], others: string[]): string[] {
  const known = new Set(others)
  return keys.filter((key) => !known.has(key))
}
