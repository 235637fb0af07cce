import { demoAccounts } from '../demo-server/settings.ts'
import { expect, test } from './fixtures'
import { Newcomer } from './walk/newcomer.ts'
import { Onlooker } from './walk/onlooker.ts'
import { answerAsOtherRelease } from './walk/otherRelease.ts'
import { menusWithoutPage, pagesOf, pagesOfStaff, pagesWithoutWay, type PageEntry } from './walk/pages.ts'
import { Walker, type Tour } from './walk/walker.ts'

const others = demoAccounts.map(({ username }) => username).filter((username) => username !== 'admin')

/** They work on their feet. */
const withPhone = ['sales', 'warehouse']

/** Between them, the tours see both languages at all three widths without opening a page once more for it. */
const tours: Tour[] = [
  { name: 'desktop', username: 'admin', locale: 'en-US', width: 1280, axe: 'steps' },
  { name: 'phone', username: 'admin', locale: 'en-US', width: 360, axe: 'pages', otherRelease: true },
  { name: 'visitor desktop', locale: 'zh-CN', width: 1440, axe: 'steps' },
  { name: 'visitor phone', locale: 'en-US', width: 360, axe: 'pages' },
  ...others.map((username) => {
    const width = withPhone.includes(username) ? 390 : 1440
    return { name: username, username, locale: 'zh-CN', width } as const
  }),
]

const menusOfOthers = others.map((username) => ({ username, pages: pagesOf(username) }))

/** Of the other accounts, the first that has a page opens its tabs and forms, and so shows whether its rights suffice. */
function isThorough({ username, axe }: Tour, { route }: PageEntry): boolean {
  const first = menusOfOthers.find(({ pages }) => pages.some((entry) => entry.route === route))
  return Boolean(axe) || first?.username === username
}

/** Enough to be worth starting a server and the client for, and few enough to be shared among the workers. */
const portions = (pages: PageEntry[], size: number) =>
  pages.flatMap((_, first) => (first % size ? [] : [pages.slice(first, first + size)]))

function report(faults: string[]): void {
  // Without a stack, the report holds the faults and nothing else.
  if (faults.length) throw Object.assign(new Error(`\n${faults.join('\n')}`), { stack: '' })
}

test('every menu has its page, and every page a way to it', () => {
  expect([...menusWithoutPage(), ...pagesWithoutWay()]).toEqual([])
})

test.use({
  screenshot: 'off',
  // People's scrollbars take room from their tables.
  launchOptions: [
    ({ launchOptions }, use) => use({ ...launchOptions, ignoreDefaultArgs: ['--hide-scrollbars'] }),
    { scope: 'worker' },
  ],
})

for (const tour of tours) {
  test.describe(tour.name, () => {
    const { username, locale, width } = tour
    const isPhone = width < 768
    test.use({
      viewport: { width, height: isPhone ? 740 : 900 },
      hasTouch: isPhone,
      isMobile: isPhone,
      colorScheme: isPhone ? 'dark' : 'light',
      locale,
    })
    for (const pages of portions(pagesOf(username), tour.axe ? 16 : 32)) {
      test(`pages from ${pages[0]!.file}`, async ({ page, demo }) => {
        test.setTimeout(120_000 * pages.length)
        if (username) await demo.signIn(page, username, { locale })
        if (tour.otherRelease) await answerAsOtherRelease(page)
        const walker = new Walker(page, demo.server, tour)
        for (const entry of pages) await walker.walk(entry, isThorough(tour, entry))
        report(walker.faults)
      })
    }
  })
}

test.describe('few rights', () => {
  for (const pages of portions(pagesOfStaff(), 48)) {
    test(`each page with a role of its own, from ${pages[0]!.file}`, async ({ page, demo }) => {
      test.setTimeout(30_000 * pages.length)
      const newcomer = new Newcomer(demo.server.db)
      const { username } = newcomer
      await demo.signIn(page, username)
      const tour = { name: 'own role', username, locale: 'zh-CN', width: 1440, rights: true } as const
      const walker = new Walker(page, demo.server, tour)
      for (const entry of pages) {
        await walker.renewRights(() => newcomer.mayUse(entry))
        await walker.walk(entry, true)
      }
      report(walker.faults)
    })

    test(`somebody who may only look, from ${pages[0]!.file}`, async ({ page, demo }) => {
      test.setTimeout(30_000 * pages.length)
      const newcomer = new Newcomer(demo.server.db)
      newcomer.mayLook()
      await demo.signIn(page, newcomer.username)
      const onlooker = new Onlooker(page, demo.server)
      for (const entry of pages) if (newcomer.has(entry)) await onlooker.walk(entry)
      // What leads to other pages must go with them.
      for (const entry of onlooker.leading) {
        await onlooker.renewRights(() => newcomer.mayLookAt(entry))
        await onlooker.walk(entry)
      }
      report(onlooker.faults)
    })
  }
})
