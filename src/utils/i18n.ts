import { markRaw } from 'vue'
import { createI18n } from 'vue-i18n'
import tables, { type Texts } from '@/locales/tables'
import { singular } from './singular'
import { readStorage, writeStorage } from './storage'

export const LOCALES = [
  { value: 'zh-CN', label: '简体中文', short: '中' },
  { value: 'en-US', label: 'English', short: 'EN' },
] as const

export type Locale = (typeof LOCALES)[number]['value']

export const DEFAULT_LOCALE: Locale = 'zh-CN'

const STORAGE_KEY = 'kesto_erp_locale'

export function chooseLocale(stored: unknown, browserLanguage: string | undefined): Locale {
  const known = LOCALES.find(({ value }) => value === stored)
  if (known) return known.value
  return browserLanguage?.toLowerCase().startsWith('en') ? 'en-US' : DEFAULT_LOCALE
}

const locale = chooseLocale(readStorage<unknown>(STORAGE_KEY, null), navigator.language)

// A text never changes and is there before the code that shows it, so nothing needs to watch the tables.
const messages: Record<Locale, Texts> = { 'zh-CN': markRaw({}), 'en-US': markRaw({}) }

export const i18n = createI18n({
  legacy: false,
  globalInjection: true,
  locale,
  fallbackLocale: DEFAULT_LOCALE,
  messages,
  missing: codeOf,
  missingWarn: false,
  fallbackWarn: false,
  postTranslation: (message, key) =>
    locale === 'en-US' && typeof message === 'string' && message.includes('1 ')
      ? singular(message, textOf(key))
      : message,
})

document.documentElement.lang = locale

/**
 * Code and tables name the same texts, so what has none is a code that only a newer server knows, such as the status in
 * `fin.bill.status.FROZEN`. It is shown itself, and taken for no other.
 */
function codeOf(missingIn: string, key: string): string | undefined {
  const [, code] = /^[a-z]\w*(?:\.\w+)*\.(\w+)$/.exec(key) ?? []
  if (code && DEFAULT_LOCALE.startsWith(missingIn)) console.warn(`No text for ${key}`)
  return code
}

function textOf(key: string): string {
  let found: Texts | string | undefined = messages[locale]
  for (const name of key.split('.')) found = typeof found === 'object' ? found[name] : undefined
  return typeof found === 'string' ? found : ''
}

let additions = 0

function merge(into: Texts, texts: Texts): void {
  for (const [name, value] of Object.entries(texts)) {
    if (typeof value === 'string') into[name] = value
    else merge((Object.hasOwn(into, name) ? into[name] : (into[name] = {})) as Texts, value)
  }
}

/** The build calls this before each file that names texts (`scripts/texts.ts`). */
export function addTexts(texts: Partial<Record<Locale, Texts>>): void {
  for (const { value } of LOCALES) merge(messages[value], texts[value] ?? {})
  additions += 1
}

/** Changes whenever more texts have arrived. */
export function textsVersion(): number {
  return additions
}

// All of them in the dev server and in tests; none in the built client.
addTexts(tables)

type NameFiles = Record<Locale, () => Promise<Texts>>

let nameFiles: NameFiles
let serverNames: Promise<unknown> | undefined

export function namesComeFrom(files: NameFiles): void {
  nameFiles = files
}

/** Our words for the server's menus and dictionaries, which no code names. */
export function loadServerNames(): Promise<unknown> {
  serverNames ??= Promise.all([
    nameFiles['zh-CN']().then((names) => addTexts({ 'zh-CN': { ...names } })),
    locale === 'en-US' && nameFiles['en-US']().then((names) => addTexts({ 'en-US': { ...names } })),
  ]).catch((error: unknown) => {
    serverNames = undefined
    throw error
  })
  return serverNames
}

export function translate(key: string, values: Record<string, unknown> = {}): string {
  return i18n.global.t(key, values)
}

/** For texts that the server labels itself: only the current language counts. */
export function translateOr(key: string, fallback: string): string {
  return i18n.global.te(key, locale) ? i18n.global.t(key) : fallback
}

export function hasMessage(key: string): boolean {
  return i18n.global.te(key, locale) || i18n.global.te(key, DEFAULT_LOCALE)
}

export function currentLocale(): Locale {
  return locale
}

export function isZhLocale(): boolean {
  return locale === 'zh-CN'
}

export function switchLocale(value: string): void {
  writeStorage(STORAGE_KEY, value)
  location.reload()
}
