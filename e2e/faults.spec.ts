/*
 * Walks the admin's pages with an outage walker, in portions of 32 that each become one test with
 * its own sign-in.
 */
import { test } from './fixtures'
import { OutageWalker } from './walk/outageWalker.ts'
import { pagesOf } from './walk/pages.ts'

/** Enough to be worth starting a server for. */
const PAGES_PER_TEST = 32

const pages = pagesOf('admin')

test.use({ screenshot: 'off' })

for (let first = 0; first < pages.length; first += PAGES_PER_TEST) {
  const portion = pages.slice(first, first + PAGES_PER_TEST)
  test(`pages from ${portion[0]!.file}`, async ({ page, demo }) => {
    test.setTimeout(60_000 * portion.length)
    await demo.signIn(page, 'admin')
    const walker = new OutageWalker(page, demo.server)
    await walker.start()
    for (const entry of portion) await walker.walk(entry)
    // Faults are gathered over the whole portion and thrown together, so one bad page doesn't hide
    // the next.
    if (walker.faults.length) throw Object.assign(new Error(`\n${walker.faults.join('\n')}`), { stack: '' })
  })
}
