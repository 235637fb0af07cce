/*
 * Checks that manuals and on-screen hints call pages and buttons what the client calls them. The
 * locale tables are flattened into one map per language, and a real server supplies the menus of a
 * signed-in user. Page names in the texts are then compared with those menus, and mismatches are
 * collected so that a failure lists them all.
 */
import { readdirSync } from 'node:fs'
import { basename } from 'node:path'
import { expect, it, vi } from 'vitest'
import { MANUALS, manualText } from '../scripts/manualPdf.ts'
import { flattenMenuPages, translateMenus, type MenuRecord } from '../src/utils/layout/menus.ts'
import { people } from './people.ts'
import { startServer } from './testing.ts'

const tables = import.meta.glob<object>('../src/locales/{zh-CN,en-US}/**/*.ts', {
  eager: true,
  import: 'default',
})
const [zh, en] = [textsOf('zh-CN'), textsOf('en-US')]
let shown = zh
// The mock reads `shown` at each call, so `startReading` can switch the language just before it
// translates the menus.
vi.mock('../src/utils/i18n.ts', () => ({
  translateOr: (key: string, name: string) => shown.get(key) ?? name,
}))

/** The names of all pages in somebody's menus, as the client shows them. */
async function startReading() {
  const { call, signIn } = await startServer()
  return async (username: string, language: 'zh-CN' | 'en-US' = 'zh-CN') => {
    await signIn(username)
    const { data } = await call<MenuRecord[]>('GET /auth/menus', undefined, language)
    shown = language === 'zh-CN' ? zh : en
    return flattenMenuPages(translateMenus(data)).map(({ title }) => title)
  }
}

it('a manual names pages as its readers’ menus do, and buttons as they are', async () => {
  const pagesOf = await startReading()
  // A button's text may end in a count, which the manuals leave out.
  const buttons = new Set([...zh.values()].map((text) => text.replace('（{n}）', '')))
  const manuals = readdirSync(MANUALS).flatMap((file) => (file.endsWith('.md') ? basename(file, '.md') : []))
  const wrong: string[] = []
  for (const manual of manuals) {
    const role = manual === 'common' ? 'staff' : manual
    const reader = people.find(({ roles }) => roles[0] === role && roles.length <= 2)!
    const pages = await pagesOf(reader.username)
    // Corner brackets mark a page and curly quotes a button, so just one of the two groups is
    // filled.
    for (const [, page, button] of manualText(manual).matchAll(/「(.+?)」|“(.+?)”/g)) {
      if (page ? !pages.includes(page) : !buttons.has(button!)) wrong.push(`${manual}: ${page ?? button}`)
    }
  }

  expect(manuals.length).toBeGreaterThan(10)
  expect(wrong).toEqual([])
})

it('a hint that sends people to a page calls it as the menus do, in both languages', async () => {
  const pagesOf = await startReading()
  const english = new Map<string, string>()
  for (const username of ['admin', 'supplier', 'dealer']) {
    const names = await pagesOf(username, 'en-US')
    // Pairs the names by position, which relies on the menus having the same order in both
    // languages.
    for (const [index, name] of (await pagesOf(username)).entries()) english.set(name, names[index]!)
  }
  const wrong = [...zh].flatMap(([key, hint]) =>
    [...hint.matchAll(/(?:在|到|见)「([^」{]+)」/g)].flatMap(([, path]) => {
      const steps = path!.split(/ [→/-] /)
      const name = english.get(steps.find((step) => english.has(step)) ?? '')
      // A name that no menu has may still be a tab, if a text of the same section reads exactly
      // so.
      const isTab = [...zh].some(([other, text]) => text === path && sectionOf(other) === sectionOf(key))
      if (!name) return isTab ? [] : `${key}: ${path}`
      return en.get(key)!.toLowerCase().includes(name.toLowerCase()) ? [] : `${key}: ${name}`
    }),
  )

  expect(wrong).toEqual([])
})

const sectionOf = (key: string) => key.split('.', 2).join('.')

function textsOf(locale: string): Map<string, string> {
  const texts = new Map<string, string>()
  const collect = (value: string | object, key: string): void => {
    if (typeof value === 'string') texts.set(key, value)
    else for (const [name, part] of Object.entries(value)) collect(part, `${key}.${name}`)
  }
  for (const [file, table] of Object.entries(tables)) {
    // '../src/locales/zh-CN/scm/order.ts' gives the prefix 'scm.order'; a file of the other
    // language has no second part and is skipped.
    const [, path] = file.split(`/${locale}/`)
    if (path) collect(table, path.slice(0, -'.ts'.length).replaceAll('/', '.'))
  }
  return texts
}
