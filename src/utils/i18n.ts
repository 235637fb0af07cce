import { markRaw } from 'vue'
import { createI18n } from 'vue-i18n'
import zhShell from '@/locales/bundles/zhShell'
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

/** Message tables are plain texts with named placeholders, so their type says nothing more. */
type MessageTree = { [key: string]: string | MessageTree }

export const i18n = createI18n({
  legacy: false,
  globalInjection: true,
  locale,
  fallbackLocale: DEFAULT_LOCALE,
  messages: { 'zh-CN': {}, 'en-US': {} } as Record<Locale, MessageTree>,
  missingWarn: false,
  fallbackWarn: false,
})

document.documentElement.lang = locale

type Tables = Record<string, object>

function register(into: Locale, tables: Tables): void {
  const modules = Object.entries(tables).map(([file, table]) => [file.replace(/^.*\/|\.ts$/g, ''), table])
  // A table never changes, so its thousands of texts are neither copied nor watched.
  const all = { ...i18n.global.getLocaleMessage(into), ...Object.fromEntries(modules) }
  i18n.global.setLocaleMessage(into, markRaw(all))
}

register('zh-CN', zhShell)

/** The shell's own texts in the chosen language; the application starts after it. */
export async function loadShellMessages(): Promise<void> {
  if (locale === 'en-US') register('en-US', (await import('@/locales/bundles/enShell')).default)
}

let pageMessages: Promise<void> | undefined

/** Every other module's texts, fetched once; pages are shown only when they are there. */
export function loadPageMessages(): Promise<void> {
  pageMessages ??= Promise.all([
    import('@/locales/bundles/zhPages').then((bundle) => register('zh-CN', bundle.default)),
    locale === 'en-US' &&
      import('@/locales/bundles/enPages').then((bundle) => register('en-US', bundle.default)),
  ]).then(
    () => undefined,
    (error: unknown) => {
      pageMessages = undefined
      throw error
    },
  )
  return pageMessages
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
