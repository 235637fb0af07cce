// The kit's texts are Chinese literals. Each folder keeps their English in its `en.ts`.
const tables = import.meta.glob<Record<string, string>>('./**/en.ts', { eager: true, import: 'default' })

/** "{p0}", "{p1}" stand for the variable parts of a text. */
export const KIT_TEXTS_EN: Readonly<Record<string, string>> = Object.assign({}, ...Object.values(tables))

const PLACEHOLDER = /\{p\d+\}/g
const MAX_DEPTH = 2

/** The variable parts that are texts of the kit themselves. All others are numbers or the users' words. */
const NESTED_PATTERN_NAMES: Readonly<Record<string, string[]>> = {
  '{p0}消息': ['{p0}'],
  '消息搜索{p0}': ['{p0}'],
  '{p0}，{p1}': ['{p0}', '{p1}'],
  '已禁言{p0}': ['{p0}'],
  ' · 剩余 {p0}': ['{p0}'],
  '你已被禁言，剩余 {p0}': ['{p0}'],
}

/** The most specific first. */
const KIT_TEXT_PATTERNS = Object.entries(KIT_TEXTS_EN)
  .filter(([source]) => source.search(PLACEHOLDER) >= 0)
  .map(([source, target]) => {
    const literals = source.split(PLACEHOLDER)
    const escaped = literals.map((literal) => literal.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
    return {
      source,
      target,
      names: [...source.match(PLACEHOLDER)!],
      regex: new RegExp(`^${escaped.join('(.*?)')}$`, 's'),
      weight: literals.join('').length,
    }
  })
  .sort((a, b) => b.weight - a.weight)

/** For the configuration's `formatText`. */
export function createKitTextTranslator(locale: string): (text: string) => string {
  return /^en/i.test(locale) ? (text) => toEnglish(text, 0) : (text) => text
}

function toEnglish(text: string, depth: number): string {
  if (Object.hasOwn(KIT_TEXTS_EN, text)) return KIT_TEXTS_EN[text]!
  for (const { source, target, names, regex } of KIT_TEXT_PATTERNS) {
    const parts = regex.exec(text)?.slice(1)
    if (!parts) continue
    return target.replace(PLACEHOLDER, (name) => {
      const part = parts[names.indexOf(name)] ?? ''
      const isNested = depth < MAX_DEPTH && NESTED_PATTERN_NAMES[source]?.includes(name)
      return isNested ? toEnglish(part, depth + 1) : part
    })
  }
  return text
}
