import {
  currentLocale,
  DEFAULT_LOCALE,
  i18n,
  isZhLocale,
  textsVersion,
  translate,
  type Locale,
} from '@/utils/i18n'

/*
 * What a printed document holds is known by its canonical print name, the zh-CN text of a `print.name` key, in
 * every language: saved templates, uploaded designs and print jobs all refer to it.
 */

type Messages = { [key: string]: string | Messages }

const messagesOf = (locale: Locale) => i18n.global.getLocaleMessage(locale) as Messages
const canonicalNames = () => (messagesOf(DEFAULT_LOCALE).print as Messages).name as Record<string, string>

export function printFieldName(key: string): string | undefined {
  const names = canonicalNames()
  return Object.hasOwn(names, key) ? names[key] : undefined
}

let keysByName: Map<string, string> | undefined

/** A canonical name as the user reads it; any other text stays as it is. */
export function localizePrintName(text: string): string {
  if (isZhLocale()) return text
  keysByName ??= new Map(Object.entries(canonicalNames()).map(([key, name]) => [name, key]))
  const key = keysByName.get(text)
  return key ? translate(`print.name.${key}`) : text
}

/** Finds the canonical name behind a label that a page has built from its own, translated messages. */
export function matchPrintName(label: string, candidates: readonly string[]): string {
  if (!label || isZhLocale() || !candidates.length || candidates.includes(label)) return label
  const isCandidate = (name: string) => candidates.includes(name)
  if (messageIndex?.version !== textsVersion()) messageIndex = buildMessageIndex()
  return (
    candidates.find((name) => localizePrintName(name) === label) ??
    [...(messageIndex.exact.get(label) ?? [])].find(isCandidate) ??
    matchPattern(label, messageIndex, isCandidate) ??
    label
  )
}

interface MessagePattern {
  matcher: RegExp
  placeholders: string[]
  zhText: string
}

interface MessageIndex {
  version: number
  /** The zh-CN texts of the messages that read the same in the user's language. */
  exact: Map<string, Set<string>>
  patterns: MessagePattern[]
}

const PLACEHOLDER = /\{(\w+)\}/g
const MOST_COMBINATIONS = 50

/** Covers the loaded messages of two languages, so it is built only when a label needs it. */
let messageIndex: MessageIndex | undefined

function buildMessageIndex(): MessageIndex {
  const index: MessageIndex = { version: textsVersion(), exact: new Map(), patterns: [] }
  const own = messagesOf(currentLocale())
  const zh = messagesOf(DEFAULT_LOCALE)
  for (const module of Object.keys(own).sort()) addMessages(index, own[module], zh[module])
  return index
}

function addMessages(
  index: MessageIndex,
  own: Messages[string] | undefined,
  zh: Messages[string] | undefined,
): void {
  if (typeof own === 'string' && typeof zh === 'string') return addMessage(index, unescape(own), unescape(zh))
  if (typeof own !== 'object' || typeof zh !== 'object') return
  for (const key of Object.keys(own)) addMessages(index, own[key], zh[key])
}

function addMessage({ exact, patterns }: MessageIndex, text: string, zhText: string): void {
  const placeholders = [...text.matchAll(PLACEHOLDER)].map((match) => match[1]!)
  if (placeholders.length) {
    const pieces = text.split(/\{\w+\}/).map((piece) => piece.replace(/[.*+?^${}()|[\]\\/-]/g, '\\$&'))
    patterns.push({ matcher: new RegExp(`^${pieces.join('(.+?)')}$`), placeholders, zhText })
    return
  }
  const zhTexts = exact.get(text)
  if (zhTexts) zhTexts.add(zhText)
  else exact.set(text, new Set([zhText]))
}

/** Characters with a meaning in messages are written as {'@'}. */
const unescape = (text: string) => text.replace(/\{'(.)'\}/g, '$1')

function matchPattern(
  label: string,
  { exact, patterns }: MessageIndex,
  isCandidate: (name: string) => boolean,
): string | undefined {
  for (const { matcher, placeholders, zhText } of patterns) {
    const captured = matcher.exec(label)?.slice(1)
    if (!captured) continue
    let assignments: Record<string, string>[] = [{}]
    placeholders.forEach((placeholder, position) => {
      const text = captured[position]!
      const alternatives = [...(exact.get(text) ?? []), text]
      assignments = assignments
        .flatMap((assigned) =>
          alternatives.map((alternative) => ({ ...assigned, [placeholder]: alternative })),
        )
        .slice(0, MOST_COMBINATIONS)
    })
    for (const assigned of assignments) {
      const name = zhText.replace(PLACEHOLDER, (_, placeholder: string) => assigned[placeholder] ?? '')
      if (isCandidate(name)) return name
    }
  }
  return undefined
}
